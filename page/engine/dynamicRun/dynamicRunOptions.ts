import type { Model } from '../../../common/document/documentTypes';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { endLawOutputs, singleStepOutputs, stepLinkedOutputs } from '../dynamic/dbnHandover';
import { type DbnCalcOptions, mustMeetNodes } from '../routes/dbnRoutes';

/** How many joint draws of its nodes a dynamic network hands to the networks that read single steps. */
const PATH_DRAWS = 1000;

/** What is asked of a run: the laws that other networks read, and how far it must go. */
export function dynamicRunOptions(
  model: Model,
  networkId: string,
  step: DbnStepPlan,
  runId: string,
  precision?: DbnPrecisionRequest,
): DbnCalcOptions {
  const changing = changingNodes(step);
  const isChanging = (id: string) => changing.has(id);
  const endLaws = endLawOutputs(model, networkId).filter(isChanging);
  const paths = stepLinkedOutputs(model, networkId).filter(isChanging);
  const stepLaws = singleStepOutputs(model, networkId)
    .map((law) => ({ ...law, nodes: law.nodes.filter(isChanging) }))
    .filter(({ nodes }) => nodes.length);
  const settings = model.settings?.particle;
  return {
    ...(endLaws.length && { endLaws }),
    ...(paths.length && { paths, pathDraws: PATH_DRAWS }),
    ...(stepLaws.length && { stepLaws }),
    ...(precision
      ? { precision: withMustMeet(precision, model, networkId, step) }
      : { particles: particleCountOf(settings) }),
    runId,
    network: networkId,
    ...particleSeedOption(settings),
  };
}

/** The nodes that have a value of their own at every step. */
export function changingNodes({ nodes }: DbnStepPlan): ReadonlySet<string> {
  return new Set(nodes.filter(({ role = 'dynamic' }) => role === 'dynamic').map(({ id }) => id));
}

function withMustMeet(precision: DbnPrecisionRequest, model: Model, networkId: string, step: DbnStepPlan) {
  const mustMeet = mustMeetNodes(model, networkId, step);
  return { ...precision, ...(mustMeet.length && { mustMeet }) };
}
