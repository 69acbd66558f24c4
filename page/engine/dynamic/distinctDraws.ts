/*
 * Remembers for each case how many different draws its calculation rested on, and later uses these
 * counts to widen the sampling errors of its results. The counts live in a module-level map, so
 * they must be registered before a model is widened; a case without counts passes through
 * unchanged.
 */
import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import {
  type DrawCounts,
  distinctDrawCounts,
  widenedResult,
} from '../../../common/results/distinctDrawCounts';
import type { DbnStandIns } from './dbnStandIns';

/** By case id, as of the case's last calculation. */
const registered = new Map<string, DrawCounts>();

export function registerDistinctDraws(caseIds: string[], standIns: DbnStandIns): void {
  const counts = standIns.particlePriors.length
    ? distinctDrawCounts(standIns.model, standIns.particlePriors)
    : null;
  // A calculation without priors must delete the entry, or counts of an earlier one would widen
  // the new results.
  for (const id of caseIds) {
    if (counts) registered.set(id, counts);
    else registered.delete(id);
  }
}

/** The model with the sampling errors that so few different draws leave. */
export function widenErrorsByDistinctDraws(model: Model): Model {
  if (!model.networks.some(isDynamicNetwork)) return model;
  const dataSets = model.dataSets.map((each) => widenedCase(each, registered.get(each.id)));
  // Hands back the same object when nothing was widened, so callers can compare by identity.
  return dataSets.every((each, i) => each === model.dataSets[i]) ? model : { ...model, dataSets };
}

function widenedCase(each: Case, counts: DrawCounts | undefined): Case {
  if (!counts?.size) return each;
  const results = each.results.map((result) =>
    widenedResult(result, counts.get(`${result.network}|${result.node}`)),
  );
  return results.every((result, i) => result === each.results[i]) ? each : { ...each, results };
}
