import type { Case, Model, Node, Observation } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode, stateCount } from '../../../common/document/nodePredicates';
import { type FoundEntry, type FoundRange, readFinding } from '../../../common/document/readFinding';
import type { Fact } from '../../../common/routes/comparisonRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { factWords, normaliseFactName, rangeFactLabel } from './factNames';

/** One observation, and the node that holds it in each of the networks. */
export interface ComparisonFact extends Fact {
  /** The networks word it differently; nobody has said that it is the same. */
  paired?: boolean;
}

type Membership = Fact['in'][string];

/** The finding of a node, if it is a single value or range: what is uncertain can't be told from a network's doubt. */
interface Finding {
  network: string;
  node: Node;
  kind: Fact['kind'];
  value: string | number;
  range?: FoundRange;
  /** The same for findings of nodes of one name that say the same. */
  key: string;
}

/**
 * The facts that a case holds of these networks. What is already set of a fact stays as long as the case still says
 * it; the rest is matched by names and values, and then by wording.
 */
export function caseFacts(
  model: Model,
  caseId: string,
  networkIds: readonly string[],
  known: readonly ComparisonFact[] = [],
): ComparisonFact[] {
  const observed = caseById(model, caseId);
  // Nothing tells what a case that is gone said.
  if (!observed) return [...known];
  const findings = networkIds.flatMap((id) => findingsIn(model, observed, id));
  const keys = new Map<ComparisonFact, Set<string>>();
  const fresh = new Set<string>();
  const facts = known.flatMap((fact) => {
    const held = findings.filter((finding) => isHeld(fact, finding));
    if (!held.length) return [];
    const isWhole = held.length === Object.keys(fact.in).length;
    const kept = isWhole
      ? fact
      : {
          ...heldBy(model, fact, Object.fromEntries(held.map(({ network }) => [network, fact.in[network]]))),
          ...(fact.paired && held.length > 1 && { paired: true }),
        };
    keys.set(kept, new Set(held.map(({ key }) => key)));
    return [kept];
  });
  for (const finding of findings) {
    if (facts.some((fact) => entryOf(fact.in, finding.network)?.node === finding.node.id)) continue;
    const place = facts.findIndex(
      (fact) => keys.get(fact)?.has(finding.key) && !entryOf(fact.in, finding.network),
    );
    const before = facts[place] ?? newFact(finding, facts);
    const { [finding.network]: _, ...ignored } = before.ignored ?? {};
    const fact = { ...before, in: { ...before.in, [finding.network]: membershipOf(finding) }, ignored };
    keys.set(fact, (keys.get(before) ?? new Set()).add(finding.key));
    if (place < 0) fresh.add(fact.id);
    facts.splice(place < 0 ? facts.length : place, 1, fact);
  }
  return pairFacts(facts)
    .filter(({ from, into }) => fresh.has(from) || fresh.has(into))
    .reduce<ComparisonFact[]>(
      (list, { from, into }) =>
        mergeFacts(list, from, into).map((fact) => (fact.id === into ? { ...fact, paired: true } : fact)),
      facts,
    );
}

function findingsIn(model: Model, { observations }: Case, network: string): Finding[] {
  const nodes = new Map(networkById(model, network)?.nodes.map((node) => [node.id, node]));
  return observations.flatMap((observation) => {
    const node = nodes.get(observation.node);
    const isOwn = !observation.network || observation.network === network;
    const found = node && isOwn && readFinding(node, observation);
    if (!found || found.kind === 'likelihood') return [];
    const told = toldBy(found, node, observation);
    const { kind, value, range } = told;
    const said = range ? [range.min, range.max].join(':') : normaliseFactName(String(value));
    return [{ network, node, ...told, key: `${normaliseFactName(node.name || node.id)}|${kind}:${said}` }];
  });
}

/** A state is told by its name, also one that is a range. */
function toldBy(
  found: FoundEntry,
  node: Node,
  { entries: [{ value }] }: Observation,
): Pick<Finding, 'kind' | 'value' | 'range'> {
  if (found.kind === 'value' && isContinuousNode(node)) return { kind: 'value', value: found.value };
  if (found.kind !== 'range' || found.state >= 0) return { kind: 'state', value: String(value) };
  const { kind, state: _, ...range } = found;
  return { kind, value: '', range };
}

/** Whether the fact is what the case says of its node in that network. */
function isHeld(fact: ComparisonFact, { network, node, kind, value, range }: Finding): boolean {
  const own = entryOf(fact.in, network);
  if (own?.node !== node.id) return false;
  if (kind === 'state') return own.state === value;
  if (own.state !== undefined || fact.kind !== kind) return false;
  const isSame = (ofFact: number | undefined, ofNode: number | undefined) =>
    ofFact === ofNode ||
    (isFiniteNumber(ofFact) &&
      isFiniteNumber(ofNode) &&
      Math.abs(ofFact / (own.scale || 1) - ofNode) <= 1e-9 * Math.abs(ofNode));
  return range
    ? isSame(fact.min, range.min) && isSame(fact.max, range.max)
    : isSame(fact.value, Number(value));
}

function newFact({ kind, node, value, range }: Finding, facts: readonly ComparisonFact[]): ComparisonFact {
  const name = node.name || node.id;
  const fact = { id: nextFactId(facts), label: name, kind, in: {}, ignored: {} };
  if (range) return { ...fact, label: rangeFactLabel(name, range), states: 2, ...range };
  return kind === 'value' ? { ...fact, value: Number(value) } : { ...fact, states: stateCount(node) || 2 };
}

function membershipOf({ kind, node, value }: Finding): Membership {
  return { node: node.id, ...(kind === 'state' && { state: String(value) }) };
}

function nextFactId(facts: readonly ComparisonFact[]): string {
  return `f${Math.max(0, ...facts.map(({ id }) => Number(id.slice(1)) || 0)) + 1}`;
}

/** Two facts that may be the same observation in other words. */
interface FactPair {
  from: string;
  into: string;
}

const LEAST_SHARED = 0.3;

/** The best pairs, by the words that their labels share: rare words count more. A fact is in one pair at most. */
export function pairFacts(facts: readonly ComparisonFact[]): FactPair[] {
  const words = facts.map(({ label }) => factWords(label));
  const weight = (word: string) => Math.log(1 + facts.length / words.filter((own) => own.has(word)).length);
  const sum = (some: Iterable<string>) => [...some].reduce((all, word) => all + weight(word), 0);
  const candidates = facts.flatMap((into, i) =>
    facts.slice(i + 1).flatMap((from, k) => {
      if (!canBeSame(into, from)) return [];
      const [a, b] = [words[i], words[i + 1 + k]];
      const shared = [...a].filter((word) => b.has(word));
      const score = sum(shared) / Math.max(1e-9, sum(new Set([...a, ...b])));
      return score >= LEAST_SHARED ? [{ from: from.id, into: into.id, score }] : [];
    }),
  );
  const taken = new Set<string>();
  return candidates
    .sort((a, b) => b.score - a.score)
    .flatMap(({ from, into }) => {
      if (taken.has(from) || taken.has(into)) return [];
      taken.add(from).add(into);
      return [{ from, into }];
    });
}

function canBeSame(a: ComparisonFact, b: ComparisonFact): boolean {
  if (Object.keys(a.in).some((network) => entryOf(b.in, network))) return false;
  const kinds = [a.kind, b.kind].sort().join();
  return kinds === 'range,state' || (a.kind === b.kind && (a.kind !== 'value' || a.value === b.value));
}

/** Makes two facts one, in the place of the second. */
export function mergeFacts(facts: readonly ComparisonFact[], from: string, into: string): ComparisonFact[] {
  const source = facts.find(({ id }) => id === from);
  const target = facts.find(({ id }) => id === into);
  if (!source || !target || source === target) return [...facts];
  const range = [target, source].find(({ kind }) => kind === 'range');
  const { min: _min, max: _max, ...rest } = target;
  const merged: ComparisonFact = {
    ...rest,
    ...(range && {
      kind: 'range',
      label: range.label,
      states: 2,
      ...(range.min !== undefined && { min: range.min }),
      ...(range.max !== undefined && { max: range.max }),
    }),
    in: { ...source.in, ...target.in },
    ignored: Object.fromEntries(
      Object.entries(target.ignored ?? {}).filter(([network]) => !entryOf(source.in, network)),
    ),
  };
  return facts.flatMap((fact) => (fact === source ? [] : fact === target ? merged : fact));
}

/** Gives the node of a network a row of its own, below the one it was in. */
export function splitFact(
  facts: readonly ComparisonFact[],
  factId: string,
  networkId: string,
  model: Model,
): ComparisonFact[] {
  const fact = facts.find(({ id }) => id === factId);
  const own = entryOf(fact?.in, networkId);
  if (!fact || !own || Object.keys(fact.in).length < 2) return [...facts];
  const { [networkId]: _, ...others } = fact.in;
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === own.node);
  const alone = heldBy(model, { ...fact, id: nextFactId(facts), ignored: {} }, { [networkId]: own });
  const name = node?.name || fact.label;
  const label = alone.kind === 'range' ? rangeFactLabel(name, alone) : name;
  return facts.flatMap((each) => (each === fact ? [heldBy(model, fact, others), { ...alone, label }] : each));
}

/** The fact with fewer nodes. A range whose nodes all say states is no longer one. */
function heldBy(model: Model, fact: ComparisonFact, nodes: Fact['in']): ComparisonFact {
  const { paired: _, ...rest } = { ...fact, in: nodes };
  const [[network, { node: nodeId }]] = Object.entries(nodes);
  if (fact.kind !== 'range' || Object.values(nodes).some(({ state }) => state === undefined)) return rest;
  const { min: _min, max: _max, ...state } = rest;
  const node = networkById(model, network)?.nodes.find(({ id }) => id === nodeId);
  return { ...state, kind: 'state', states: (node && stateCount(node)) || 2 };
}
