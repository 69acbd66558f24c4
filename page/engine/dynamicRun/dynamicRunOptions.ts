import type { Model } from '../../../common/document/documentTypes';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import { linksReadTogether } from '../../../common/document/valuesReadTogether';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { KEPT_PATH_NUMBERS } from '../../model/dynamic/dbnResult';
import { endLawOutputs, outputsByStep, stepLinkedOutputs } from '../dynamic/dbnHandover';
import { type DbnCalcOptions, mustMeetNodes } from '../routes/dbnRoutes';

/** The fewest joint draws of its nodes that a dynamic network hands to the networks that read it. */
const FEWEST_DRAWS = 1000;

/** The most numbers that an answer brings of them, of which not all are kept. */
const MOST_NUMBERS = 20 * KEPT_PATH_NUMBERS;

/** What is asked of a run: the laws that other networks read, and how far it must go. */
export function dynamicRunOptions(
  model: Model,
  networkId: string,
  step: DbnStepPlan,
  runId: string,
  precision?: DbnPrecisionRequest,
): DbnCalcOptions {
  const changing = changingNodes(step);
  for (const { id, perStepLink } of step.nodes) if (perStepLink) changing.add(id);
  const isChanging = (id: string) => changing.has(id);
  const together = [...linksReadTogether(model)].filter(({ sourceNetwork }) => sourceNetwork === networkId);
  // What has one value for the whole run comes with its end, whatever step is read.
  const withEnd = together.filter(({ sourceNode, step: at }) => at === undefined || !isChanging(sourceNode));
  const ends = [
    ...endLawOutputs(model, networkId).filter(isChanging),
    ...withEnd.map(({ sourceNode }) => sourceNode),
  ];
  const endLaws = [...new Set(ends)];
  const paths = stepLinkedOutputs(model, networkId).filter(isChanging);
  const byStep = outputsByStep(model, networkId)
    .map((law) => ({ ...law, nodes: law.nodes.filter(isChanging) }))
    .filter(({ nodes }) => nodes.length);
  const ofSteps = byStep.reduce((sum, { nodes }) => sum + nodes.length, 0);
  const stepLaws = ofSteps * FEWEST_DRAWS <= KEPT_PATH_NUMBERS ? byStep : [];
  const settings = model.settings?.particle;
  const ofPaths = paths.length * (step.table.rows.length + (step.horizon ?? 0));
  // Where few steps are read, the whole paths are dropped.
  const kept = endLaws.length + (stepLaws.length ? ofSteps : ofPaths);
  // Readers are no more precise than these, so that they get as many as they have particles.
  const particles = precision?.maxParticles ?? particleCountOf(settings);
  const draws = Math.min(particles, KEPT_PATH_NUMBERS / kept, MOST_NUMBERS / (kept + ofPaths));
  return {
    ...(endLaws.length && { endLaws }),
    ...(paths.length && { paths }),
    ...(stepLaws.length && { stepLaws }),
    ...(kept && { pathDraws: Math.max(FEWEST_DRAWS, Math.floor(draws)) }),
    ...(precision
      ? { precision: withMustMeet(precision, model, networkId, step) }
      : { particles: particleCountOf(settings) }),
    runId,
    network: networkId,
    ...particleSeedOption(settings),
  };
}

/** The nodes that have a value of their own at every step. */
export function changingNodes({ nodes }: DbnStepPlan): Set<string> {
  return new Set(nodes.filter(({ role = 'dynamic' }) => role === 'dynamic').map(({ id }) => id));
}

/** Those that have one value for the whole run. */
export function fixedNodes({ nodes }: DbnStepPlan): string[] {
  return nodes.filter(({ role }) => role === 'static' || role === 'link').map(({ id }) => id);
}

function withMustMeet(precision: DbnPrecisionRequest, model: Model, networkId: string, step: DbnStepPlan) {
  const mustMeet = mustMeetNodes(model, networkId, step);
  return { ...precision, ...(mustMeet.length && { mustMeet }) };
}
