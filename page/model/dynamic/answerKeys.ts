import type { Model } from '../../../common/document/documentTypes';
import { findObservationEntry } from '../cases/observationIndex';
import { activeOrFirstCaseId, caseById } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';
import { jsonKey } from './stepKeys';
import { dbnStepPlan } from './stepPlan';

/** Dynamic network id → new keys for the answer shown and for those of single cases. */
export type AnswerKeys = Record<string, { key?: string; byCase?: Record<string, string> }>;

type Answers = Pick<StoreState, 'model' | 'dbnResults'>;

/** The stored answers of dynamic networks under other keys, in the model and beside it. */
export function withAnswerKeys(
  { model, dbnResults, activeCaseId }: Answers & Pick<StoreState, 'activeCaseId'>,
  keys: AnswerKeys,
): Answers {
  const shown = Object.entries(keys).flatMap(([id, { key, byCase }]) => {
    const shownKey = key ?? byCase?.[activeCaseId];
    return shownKey === undefined ? [] : [[id, shownKey] as const];
  });
  const shownKeys = new Map(shown);
  const rekeyed = shown.filter(([id]) => dbnResults[id]);
  const networks = model.networks.map((network) => {
    const { byCase = {} } = keys[network.id] ?? {};
    const key = shownKeys.get(network.id);
    const { dbnResult, dbnCaseResults = {} } = network;
    const cases = Object.entries(dbnCaseResults);
    const changesCases = cases.some(([id, entry]) => byCase[id] !== undefined && byCase[id] !== entry.key);
    const changesShown = dbnResult && key !== undefined && key !== dbnResult.key;
    if (!changesCases && !changesShown) return network;
    return {
      ...network,
      ...(changesShown && { dbnResult: { ...dbnResult, key } }),
      ...(changesCases && {
        dbnCaseResults: Object.fromEntries(
          cases.map(([id, entry]) => [id, { ...entry, key: byCase[id] ?? entry.key }]),
        ),
      }),
    };
  });
  return {
    model: networks.every((each, i) => each === model.networks[i]) ? model : { ...model, networks },
    dbnResults: rekeyed.length
      ? {
          ...dbnResults,
          ...Object.fromEntries(rekeyed.map(([id, key]) => [id, { ...dbnResults[id], key }])),
        }
      : dbnResults,
  };
}

/**
 * The keys after a rename. A key tells the nodes of the plan that an answer was calculated for; a current
 * answer must not count as outdated because they have other names.
 */
export function keysAfterRename(before: Model, after: Model, activeCaseId: string): AnswerKeys {
  const answered = before.networks.filter(({ dbnResult, dbnCaseResults }) => dbnResult ?? dbnCaseResults);
  return Object.fromEntries(
    answered.map(({ id, dbnResult, dbnCaseResults = {} }) => {
      const renamed = (key: string, caseId: string) => {
        const [from, to] = [before, after].map((model) => stepKeyInCase(model, id, caseId));
        return from && key.startsWith(`${from} `) ? to + key.slice(from.length) : key;
      };
      const shownCase = activeOrFirstCaseId(before, activeCaseId);
      const byCase = Object.entries(dbnCaseResults).map(([caseId, { key }]) => [
        caseId,
        renamed(key, caseId),
      ]);
      return [
        id,
        {
          ...(dbnResult && { key: renamed(dbnResult.key, shownCase) }),
          byCase: Object.fromEntries(byCase) as Record<string, string>,
        },
      ];
    }),
  );
}

/** The plan that a run in the case would send, as text. */
function stepKeyInCase(model: Model, networkId: string, caseId: string): string {
  const results = caseById(model, caseId)?.results;
  const resultOf = (network: string, node: string) => findObservationEntry(results, network, node);
  return jsonKey(dbnStepPlan(model, networkId, resultOf, 'preview').step);
}
