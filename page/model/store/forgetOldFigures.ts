import type { NodeResult } from '../../../common/document/resultTypes';
import { withoutResults } from '../modelEdits/caseEdits';
import { type FiledResults, withEngineResults } from './filedResults';
import type { StoreTools } from './storeActions';

export interface OldFigureActions {
  /**
   * Forgets the oldest figures that the model does not show any more, where they take much room: Undo then brings the
   * model back without them. `most` is how many numbers stay.
   */
  forgetOldFigures(most?: number): void;
}

/** Some 230 MB: what six calculations of 360 numeric nodes in 12 cases leave. */
const MOST_NUMBERS = 15_000_000;

export function oldFigureActions({ get, guardedUpdate }: StoreTools): OldFigureActions {
  return {
    forgetOldFigures(most = MOST_NUMBERS) {
      const { model, particle, remembered, past, future } = get();
      // What was calculated with the other engines is as current, and files hold it too.
      const filed = withEngineResults(model, particle, remembered).dataSets.flatMap(
        ({ results, engineResults = {} }) => [
          { results },
          ...(Object.values(engineResults) as FiledResults[]),
        ],
      );
      const seen = new Set(filed.flatMap(({ results }) => results));
      let left = most;
      const hasRoom = (results: readonly NodeResult[]) => {
        const others = results.filter((result) => !seen.has(result));
        if (!others.length) return true;
        for (const result of others) left -= numbersIn(result);
        if (left < 0) return false;
        for (const result of others) seen.add(result);
        return true;
      };

      const sets = Object.values(remembered.results).flatMap((ofCase) => Object.values(ofCase));
      const kept = new Set<object>();
      for (let age = 0; sets.some((set) => age < set.length); age++)
        for (const set of sets) if (set[age] && hasRoom(set[age].results)) kept.add(set[age]);
      for (const step of [...past.toReversed(), ...future])
        if (step.model && !hasRoom(step.model.dataSets.flatMap(({ results }) => results)))
          // It stays the same step: who began at one looks for it again.
          step.model = { ...step.model, dataSets: step.model.dataSets.map(withoutResults) };
      if (left >= 0) return;
      const results = Object.fromEntries(
        Object.entries(remembered.results).map(([key, ofCase]) => [
          key,
          Object.fromEntries(
            Object.entries(ofCase).map(([id, set]) => [id, set.filter((each) => kept.has(each))]),
          ),
        ]),
      );
      guardedUpdate({ remembered: { ...remembered, results } });
    },
  };
}

function numbersIn({ resultValues, smoothCurve, summaryStatistics }: NodeResult): number {
  const { percentiles = {}, densityCurve, picture } = summaryStatistics ?? {};
  return (
    resultValues.length +
    2 * (smoothCurve?.length ?? 0) +
    2 * (densityCurve?.x.length ?? 0) +
    2 * (picture ? picture.points.length + picture.curve.length : 0) +
    // The errors of the percentiles too.
    2 * Object.keys(percentiles).length
  );
}
