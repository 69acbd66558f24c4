import type { Analysis } from '../../../common/document/analysisTypes';
import type { Case, Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { stateCount } from '../../../common/document/nodePredicates';
import { endsFound, readFinding } from '../../../common/document/readFinding';
import { groupedBy } from '../../../common/lists/groupedBy';
import { counted } from '../../../common/text/countTexts';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { type CausalSetting, networksThatCount } from './causalScope';

/** The cases that a causal analysis is asked of: all that the user has. */
export function analysisCases(model: Model): string[] {
  const own = ownCases(model);
  return (own.length ? own : model.dataSets.slice(0, 1)).map(({ id }) => id);
}

/** The cases to ask about a network, the shown one first. Those that know the same of it have one answer. */
export function casesToAsk(model: Model, networkId: string, shown: string): string[][] {
  const counting = networksThatCount(model, networkId);
  const told = (settings: readonly { network?: string }[] = []) =>
    settings
      .filter(({ network }) => !network || counting.has(network))
      .map((each) => JSON.stringify(each))
      .sort();
  const cases = analysisCases(model);
  const ordered = [...cases.filter((id) => id === shown), ...cases.filter((id) => id !== shown)];
  const known = (id: string) => {
    const { observations, interventions } = caseById(model, id)!;
    return JSON.stringify([told(observations), told(interventions)]);
  };
  return [...groupedBy(ordered, known).values()];
}

/** The case whose result the page shows: the one chosen there, else the active one. "" without any. */
export function displayedCaseId(
  model: Model,
  { settings }: { settings: { caseId?: unknown } },
  activeCaseId: string,
): string {
  const cases = analysisCases(model);
  return [settings.caseId as string, activeCaseId].find((id) => cases.includes(id)) ?? cases[0] ?? '';
}

/** What the analysis holds of one case: in a model of one case its whole data. */
export function caseDataOf<Data extends { caseId?: string }>(
  { data }: Pick<Analysis, 'data'>,
  caseId: string,
): Data | undefined {
  const { byCase, ...own } = (data ?? {}) as Data & { byCase?: Record<string, Data> };
  if (byCase && Object.hasOwn(byCase, caseId)) return entryOf(byCase, caseId);
  return own.caseId === caseId ? (own as unknown as Data) : undefined;
}

/** The analysis's data with that of some cases; what it holds of others stays as long as they are there. */
export function withCaseData(model: Model, data: unknown, changed: readonly { caseId: string }[]): object {
  const cases = analysisCases(model);
  const byId = new Map(changed.map((each) => [each.caseId, each]));
  const known = cases.flatMap((id) => {
    const kept = byId.get(id) ?? caseDataOf({ data }, id);
    return kept ? [[id, kept] as const] : [];
  });
  return cases.length > 1 ? { byCase: Object.fromEntries(known) } : changed[0];
}

/** Ends the ids of networks that are generated for one case: "case_Case_1". */
export function caseSuffix(model: Model, caseId: string): string {
  const suffixOf = (id: string) => `case_${id.replace(/[^A-Za-z0-9]+/g, '_')}`;
  const suffix = suffixOf(caseId);
  // "Age < 50" and "Age > 50" differ in nothing that an id can hold.
  const alike = model.dataSets.filter(({ id }) => suffixOf(id) === suffix);
  const place = alike.findIndex(({ id }) => id === caseId);
  return place > 0 ? `${suffix}__${place + 1}` : suffix;
}

/** What is known of the real world in a case, as far as it counts for a question about a network. */
export interface CaseFacts {
  caseId: string;
  observations: CausalSetting[];
  /** "1 soft observation is left out."; "" when everything is told. */
  leftOut: string;
}

export function caseFacts(model: Model, caseId: string, networkId: string): CaseFacts {
  const facts: CaseFacts = { caseId, observations: [], leftOut: '' };
  let left = 0;
  const { observations = [] } = (caseById(model, caseId) ?? {}) as Partial<Case>;
  for (const { setting, reference, node } of settingsThatCount(model, observations, networkId)) {
    const found = readFinding(node, setting);
    if (found?.kind === 'likelihood') left++;
    else if (found?.kind === 'range' && found.state < 0)
      facts.observations.push({ ...reference, state: endsFound(found).join(' - ') });
    else if (found?.kind === 'value' && !stateCount(node))
      facts.observations.push({ ...reference, value: found.value });
    else if (found && stateCount(node))
      facts.observations.push({ ...reference, state: String(setting.entries[0].value) });
  }
  if (left) facts.leftOut = `${counted(left, 'soft observation')} ${left > 1 ? 'are' : 'is'} left out.`;
  return facts;
}

/** What a case forces by do(), as far as it counts for a question about the network. */
export function caseInterventions(model: Model, caseId: string, networkId: string): CausalSetting[] {
  const { interventions = [] } = (caseById(model, caseId) ?? {}) as Partial<Case>;
  return settingsThatCount(model, interventions, networkId).flatMap(
    ({ setting: { state, value }, reference }): CausalSetting[] => {
      if (state !== undefined) return [{ ...reference, state }];
      const isNumber = value !== undefined && String(value).trim() && isFiniteNumber(Number(value));
      return isNumber ? [{ ...reference, value: Number(value) }] : [];
    },
  );
}

/** Each with its node's full name; in older files it holds in every network that has the node. */
function settingsThatCount<Setting extends { network?: string; node: string }>(
  model: Model,
  settings: readonly Setting[],
  networkId: string,
) {
  const counting = [...networksThatCount(model, networkId)];
  return settings.flatMap((setting) =>
    (setting.network ? counting.filter((id) => id === setting.network) : counting).flatMap((network) => {
      const node = networkById(model, network)?.nodes.find(({ id }) => id === setting.node);
      return node ? [{ setting, reference: { network, node: node.id }, node }] : [];
    }),
  );
}
