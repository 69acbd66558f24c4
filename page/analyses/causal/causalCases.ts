import type { Analysis } from '../../../common/document/analysisTypes';
import type { Case, Intervention, Model, Observation } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { ownCases } from '../../model/networks/ownedNetworks';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { type CausalSetting, networksThatCount } from './causalScope';

/** The cases that a causal analysis is asked of: all that the user has. */
export function analysisCases(model: Model): string[] {
  const own = ownCases(model);
  return (own.length ? own : model.dataSets.slice(0, 1)).map(({ id }) => id);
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
  if (byCase && Object.hasOwn(byCase, caseId)) return byCase[caseId];
  return own.caseId === caseId ? (own as unknown as Data) : undefined;
}

/** The analysis's data with that of one case; what it holds of other cases stays as long as they are there. */
export function withCaseData(model: Model, data: unknown, caseData: { caseId: string }): object {
  const cases = analysisCases(model);
  const known = cases.flatMap((id) => {
    const kept = id === caseData.caseId ? caseData : caseDataOf({ data }, id);
    return kept ? [[id, kept] as const] : [];
  });
  return cases.length > 1 ? { byCase: Object.fromEntries(known) } : caseData;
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
  /** "1 range and 1 soft observation are left out."; "" when everything is told. */
  leftOut: string;
}

export function caseFacts(model: Model, caseId: string, networkId: string): CaseFacts {
  const facts: CaseFacts = { caseId, observations: [], leftOut: '' };
  const left = { range: 0, 'soft observation': 0 };
  for (const { observation, reference, states } of findingsThatCount(model, caseId, networkId)) {
    const [entry, ...others] = observation.entries;
    const value = entry?.value ?? '';
    if (others.length) left['soft observation']++;
    else if (entry?.censoring) left.range++;
    else if (value === '') continue;
    else if (states.length) facts.observations.push({ ...reference, state: String(value) });
    else if (isFiniteNumber(Number(value))) facts.observations.push({ ...reference, value: Number(value) });
  }
  const parts = Object.entries(left).flatMap(([noun, count]) => (count ? [counted(count, noun)] : []));
  if (parts.length)
    facts.leftOut = `${parts.join(' and ')} ${left.range + left['soft observation'] > 1 ? 'are' : 'is'} left out.`;
  return facts;
}

function findingsThatCount(model: Model, caseId: string, networkId: string) {
  const findings = caseById(model, caseId)?.observations.filter(({ constantName }) => !constantName) ?? [];
  return settingsThatCount<Observation>(model, findings, networkId).map(({ setting, ...rest }) => ({
    observation: setting,
    ...rest,
  }));
}

/** What a case forces by do(), as far as it counts for a question about the network. */
export function caseInterventions(model: Model, caseId: string, networkId: string): CausalSetting[] {
  const { interventions = [] } = (caseById(model, caseId) ?? {}) as Partial<Case>;
  return settingsThatCount<Intervention>(model, interventions, networkId).flatMap(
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
      return node
        ? [{ setting, reference: { network, node: node.id }, states: node.configuration.states ?? [] }]
        : [];
    }),
  );
}
