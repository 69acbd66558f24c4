import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { FactMap } from '../../../common/routes/comparisonRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import { type ComparisonFact, caseFacts } from './comparisonFacts';
import type { ModelComparisonSettings } from './comparisonSettings';
import { normaliseFactName } from './factNames';

/** What a comparison by facts asks, with the defaults put in. */
export interface FactQuestion extends ModelComparisonSettings {
  dataSetId: string;
  /** Those that are there. */
  networkIds: string[];
  facts: ComparisonFact[];
  /** Chosen or found. */
  average: Record<string, string>;
}

/** The question as it is now: with what the case says today, unless the analysis is locked. */
export function factQuestion(
  model: Model,
  { settings, scope, locked }: Pick<Analysis, 'scope' | 'locked'> & { settings: ModelComparisonSettings },
): FactQuestion {
  const { facts: known = [], average = {} } = settings;
  const dataSetId = settings.dataSetId ?? scope.dataSetId ?? model.dataSets[0]?.id ?? '';
  const asked = [...new Set(settings.networkIds ?? scope.scopeNetworkIds ?? [])];
  const networkIds = asked.filter((id) => networkById(model, id));
  const facts = locked ? known : caseFacts(model, dataSetId, networkIds, known);
  const question = { ...settings, dataSetId, networkIds, facts };
  const isChosen = networkIds.some((id) => entryOf(average, id));
  return { ...question, average: isChosen ? average : hypothesisNodes(model, question) };
}

/** The question as the engine reads it. */
export function factMap(model: Model, question: FactQuestion): FactMap {
  const { networkIds, facts, priorsOn, condition, assertions = {}, average } = question;
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  const isCompared = ([network]: [string, unknown]) => networkIds.includes(network);
  const averaged = networkIds.find((id) => entryOf(average, id));
  return {
    networks: networkIds.map((id) => ({
      id,
      label: nameOf(id),
      ...(priorsOn && { prior: priorOf(question, id) }),
      ...(condition && entryOf(assertions, id)?.state && { assertion: entryOf(assertions, id) }),
    })),
    facts: facts.map(({ paired: _, ignored = {}, ...fact }) => ({
      ...fact,
      in: Object.fromEntries(Object.entries(fact.in).filter(isCompared)),
      ignored: Object.fromEntries(
        Object.entries(ignored).filter((entry) => isCompared(entry) && !entryOf(fact.in, entry[0])),
      ),
    })),
    chain: true,
    ...(averaged && { averageLabel: nodeName(model, averaged, average[averaged]) }),
  };
}

/** What the user believes of a network before; like of any other where nothing is said. */
export function priorOf({ networkIds, priors = [] }: FactQuestion, networkId: string): number {
  const own = Number(priors.find(({ network }) => network === networkId)?.value);
  return own > 0 ? own : 1 / Math.max(1, networkIds.length);
}

export function nodeName(model: Model, networkId: string, nodeId: string): string {
  return networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
}

/** The observation is a number that could lie anywhere: what a network gives it is a density, and depends on its unit. */
export function hasDensity(model: Model, { kind, in: nodes }: ComparisonFact): boolean {
  const isCounted = ([network, { node }]: [string, { node: string }]) =>
    networkById(model, network)?.nodes.find(({ id }) => id === node)?.configuration.type ===
    'IntegerInterval';
  return kind === 'value' && !Object.entries(nodes).every(isCounted);
}

/** Why the comparison can't run yet: the values without a range in a network that ignores them. */
export function factsWithoutRange({
  facts,
  networkIds,
}: Pick<FactQuestion, 'facts' | 'networkIds'>): ComparisonFact[] {
  return facts.filter(
    (fact) =>
      fact.kind === 'value' &&
      networkIds.some((id) => !entryOf(fact.in, id) && !isRange(entryOf(fact.ignored, id))),
  );
}

/** Why it can't be asked yet. */
export function obstacleOf(question: FactQuestion): string | undefined {
  if (question.networkIds.length < 2) return 'Choose at least two networks.';
  if (!question.facts.length) return 'The case has no observations on these networks.';
  const open = factsWithoutRange(question);
  return open.length
    ? `Give a range for each value a network ignores (${open.map(({ label }) => `“${label}”`).join(', ')}).`
    : undefined;
}

function isRange(ignored: NonNullable<ComparisonFact['ignored']>[string] | undefined): boolean {
  if (typeof ignored !== 'object') return false;
  return isFiniteNumber(ignored.lo) && isFiniteNumber(ignored.hi) && ignored.lo < ignored.hi;
}

/**
 * The nodes that may answer one question: those of the networks' own conclusions, else the first node that all
 * networks have alike and none has observed.
 */
function hypothesisNodes(
  model: Model,
  { networkIds, facts, assertions = {} }: Omit<FactQuestion, 'average'>,
): Record<string, string> {
  const networks = networkIds.flatMap((id) => networkById(model, id) ?? []);
  const sameName = (a: string, b: string) => normaliseFactName(a) === normaliseFactName(b);
  const first = networkIds.find((id) => entryOf(assertions, id)?.node);
  if (first) {
    const name = nodeName(model, first, assertions[first].node);
    const own = networks.map(
      ({ id, nodes }) => entryOf(assertions, id)?.node || nodes.find((node) => sameName(node.name, name))?.id,
    );
    if (own.every(Boolean)) return Object.fromEntries(networks.map(({ id }, i) => [id, own[i]!]));
  }
  if (networks.length < 2) return {};
  const open = networks.map(({ id, nodes }) =>
    nodes.filter(
      (node) =>
        node.configuration.states?.length && !facts.some((fact) => entryOf(fact.in, id)?.node === node.id),
    ),
  );
  for (const node of open[0]) {
    const states = node.configuration.states!.join('\0');
    const alike = open.map((nodes) =>
      nodes.find(
        (each) => sameName(each.name, node.name) && each.configuration.states!.join('\0') === states,
      ),
    );
    if (alike.every(Boolean)) return Object.fromEntries(networks.map(({ id }, i) => [id, alike[i]!.id]));
  }
  return {};
}
