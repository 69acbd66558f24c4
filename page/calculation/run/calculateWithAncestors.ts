/*
 * Finds the named networks and the networks they read, and calculates these together in the cases
 * where one of them needs it. A scope with a dynamic network or a common source goes to the
 * general command instead. Otherwise, under the calculation lock, networks unrolled from another
 * are answered first, and runScope takes what is left with a freshly read model. It picks the
 * cases, puts a refusal in the store or hands the run to runInEngine.
 */
import type { Model } from '../../../common/document/documentTypes';
import { ddLinkedToParticleOnly, isDynamicNetwork } from '../../../common/document/engineChoice';
import { commonSourceIds } from '../../engine/commonSources/sharedHubs';
import { problemRefusal } from '../../engine/planning/calculationRefusal';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { networkById } from '../../model/document/modelLookUps';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { caseAppliesToNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { calculateScopeWithAncestors } from './ancestorScope';
import { calculateCommand } from './calculateCommand';
import { withCalculationLock } from './calculationLock';
import { ddNetworksAmong, prepareCheck } from './calculationScope';
import { runInEngine } from './engineRun';
import { answerViewsFirst, casesPart, logReused } from './runCalculation';

/** The command "Calculate with ancestors", for a view; always the same function. */
export function useCalculateWithAncestors(): typeof calculateWithAncestors {
  return calculateWithAncestors;
}

/** Calculates some networks with those that they read, in the cases that need it. */
export async function calculateWithAncestors(ids: string | readonly string[], label?: string): Promise<void> {
  const { model } = useModelStore.getState();
  const targetIds = [ids].flat().filter((id) => networkById(model, id));
  if (!targetIds.length) return;
  const scope = withAncestors(model, targetIds);
  const name = targetIds.length > 1 ? `${targetIds.length} networks` : networkById(model, targetIds[0])!.name;
  const together = commonSourceIds(model);
  // On the first path the label and the targets play no part, as the command is called without a
  // request.
  await (scope.some((id) => isDynamicNetwork(networkById(model, id)) || together.includes(id))
    ? calculateCommand()
    : withCalculationLock(async () => {
        await prepareCheck();
        const views = scope.flatMap((id) => networkById(model, id)!.unrolledFrom?.network ?? []);
        // An empty set is truthy, so having no views does not end the run below.
        const answered = views.length ? await answerViewsFirst({}, new Set(views)) : NONE;
        if (!answered) return;
        // The model is read again, since the waiting above may have left the first one outdated.
        const { model: open } = useModelStore.getState();
        const left = targetIds.filter((id) => !answered.has(id));
        // Ancestors are sought anew from the targets left: those that only an answered target
        // reads drop out. With no target left, the scope is empty and runScope returns at once.
        const rest = withAncestors(open, left).filter((id) => !answered.has(id));
        await runScope(open, left, rest, label ?? (name || targetIds[0]));
      }));
}

const NONE: ReadonlySet<string> = new Set();

function withAncestors(model: Model, targetIds: readonly string[]): string[] {
  return [...new Set(targetIds.flatMap((id) => [id, ...upstreamNetworks(model, id)]))];
}

async function runScope(model: Model, targetIds: string[], scope: string[], label: string): Promise<void> {
  const networks = model.networks.filter(({ id }) => scope.includes(id));
  // One network that needs it is enough to take in a case, and then the whole scope is passed for
  // that case.
  const caseIds = model.dataSets
    .filter((each) =>
      networks.some(
        (network) => caseAppliesToNetwork(model, network, each) && networkNeedsCalc(network, each),
      ),
    )
    .map(({ id }) => id);
  if (!caseIds.length) return;
  const { particle, setCalcError } = useModelStore.getState();
  const refusal = problemRefusal(model, scope) ?? ddLinkedToParticleOnly(model, particle);
  if (refusal) {
    setCalcError(refusal);
    return;
  }
  await runInEngine({
    model,
    caseIds,
    networkIds: scope,
    log: '[local calc]',
    label: `Calculating ${label} + ancestors${casesPart(caseIds, model.dataSets)}…`,
    source: `Calculate with ancestors · ${label}`,
    // Under the particle engine the calculation itself finds out.
    ddNetworks: particle ? [] : ddNetworksAmong(model, scope),
    async calculate(options) {
      // The case ids come after the spread, so they win over those in the options.
      const answer = await calculateScopeWithAncestors(model, { ...options, targetIds, dataSetIds: caseIds });
      logReused('[local calc]', answer.scope, answer.reused);
      return answer.results;
    },
  });
}
