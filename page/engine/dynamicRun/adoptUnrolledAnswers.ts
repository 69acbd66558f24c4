/*
 * Carries answers from the written-out view of a dynamic network back to that network. For each
 * dynamic network it takes the results of the active case that belong to its views, checks that
 * they answer the step as now planned, and stores them as the network's own result. The stored
 * result notes the case and a signature, by which a later call sees that there is nothing new to
 * adopt.
 */
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { NodeResult } from '../../../common/document/resultTypes';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { dbnResultKey, jsonKey } from '../../model/dynamic/stepKeys';
import { unrolledViewsOf } from '../../model/dynamic/writeOutNetworks';
import { resultFromWrittenOut, writtenOutClash } from '../../model/dynamic/writtenOutResult';
import { useModelStore } from '../../model/store/modelStore';
import { plannedStepNow } from './dynamicStepKeys';

/** Gives a dynamic network the answers of its view, once that was calculated as ordinary networks. */
export function adoptUnrolledAnswers(): void {
  const { model: before } = useModelStore.getState();
  // The store is read anew for each network, since adopting an answer writes to it.
  for (const network of before.networks)
    if (isDynamicNetwork(network) && !network.unrolledFrom) adoptAnswers(network.id);
}

function adoptAnswers(networkId: string) {
  const { model, activeCaseId, dbnResults, setDbnResult } = useModelStore.getState();
  const shown = caseById(model, activeCaseId);
  const views = unrolledViewsOf(model, networkId);
  const { step } = plannedStepNow(networkId);
  if (!views.length || !shown?.results.length || !step || writtenOutClash(step)) return;
  const key = jsonKey(step);
  // One view that was written out from another step, or still needs calculation, holds back the
  // whole adoption.
  if (views.some((view) => view.unrolledFrom!.key !== key || networkNeedsCalc(view, shown))) return;
  const isOfView = ({ network }: { network?: string }) => views.some(({ id }) => id === network);
  // The table's values are findings of the view; without them it answers another question.
  if (step.table.rows.length && !shown.observations.some(isOfView)) return;
  const results = shown.results.filter(isOfView);
  if (!results.length) return;

  const resultKey = dbnResultKey(step, model.settings?.particle);
  const stored = entryOf(dbnResults, networkId);
  const sig = signatureOf(results);
  const adopted = stored?.result.writtenOut;
  // A current answer of the network's own is at least as good, and others have been calculated from it.
  const isOwn = adopted?.from === undefined;
  const isCurrent = hasCurrentAnswer(model, networkById(model, networkId)!, shown);
  // An adopted answer is kept only if it came from this same case with the same signature;
  // switching to another case therefore adopts again.
  if (isCurrent && (isOwn || (adopted.from === shown.id && adopted.sig === sig))) return;
  const origin = {
    class: stored?.result.class ?? 'E',
    route: 'unrolled',
    method: `its unrolled view, calculated in ${shown.id}`,
  };
  // The class of the stored result is carried over, with 'E' where there was none.
  const answer = resultFromWrittenOut(step, origin, results);
  const writtenOut = { ...answer.writtenOut!, from: shown.id, sig };
  setDbnResult(networkId, { ...answer, writtenOut }, resultKey);
}

/**
 * Sorted, so the order of the results does not matter. A node x of view V with mean 3 and no curve
 * gives 'V|x|3|0'; other changes in a result go unnoticed.
 */
function signatureOf(results: NodeResult[]) {
  return results
    .map(
      ({ network, node, summaryStatistics, smoothCurve }) =>
        `${network}|${node}|${summaryStatistics?.mean ?? ''}|${smoothCurve?.length ?? 0}`,
    )
    .sort()
    .join(';');
}
