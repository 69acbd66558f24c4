/*
 * Turns the stored observations and interventions of a case into findings, do() settings and
 * constants, keyed by node. An observation that names no constant passes through `findingOf`,
 * which reads its entries and settles on one state or value, on weights over the states, or on
 * bare ranges. Interventions end as one state or value, or are dropped. Text that a numeric node
 * can't read ends the whole reading with a `Refusal`, raised through a callback that knows the
 * case and the node.
 */
import type { Case, Intervention, Observation, ObservationEntry } from '../../common/document/documentTypes';
import { endsFound, type FoundEntry, readEntry } from '../../common/document/readFinding';
import { Refusal } from '../work/refusal';
import { records } from './foreignRecords';
import { piecesFound } from './foundRanges';
import type { CaseSetting, EngineModel, Finding, HardFinding, ModelNode, NodeStates } from './networkModel';
import { nodeKey } from './networkModel';
import { constantValue } from './readModel';
import { stateHolding, stateNamed } from './states';

/**
 * What a case sets on the nodes of a model. Records for unknown networks, nodes and states count for nothing;
 * a text that cannot be a value of its node is refused.
 */
export function readCase(model: EngineModel, data: Pick<Case, 'id'> & Partial<Case>): CaseSetting {
  const findings = new Map<string, Finding>();
  const interventions = new Map<string, HardFinding>();
  const constants = new Map<string, Map<string, number | string>>();
  // Keys of the nodes whose finding came from a record that names its network.
  const tagged = new Set<string>();
  for (const observation of records(data.observations)) {
    for (const node of nodesNamed(model, observation)) {
      const key = nodeKey(node);
      const { constantName } = observation;
      if (constantName) {
        // Only the first entry counts for a constant, and the record never becomes a finding on
        // the node itself.
        const value = constantValue(records(observation.entries)[0]?.value);
        constants.set(
          key,
          (constants.get(key) ?? new Map<string, number | string>()).set(constantName, value),
        );
        continue;
      }
      // A record that names the network wins over one that holds everywhere.
      if (!observation.network && tagged.has(key)) continue;
      const finding = findingOf(node, observation, () => unreadable(model, data.id, node, observation));
      if (!finding) continue;
      findings.set(key, finding);
      // Marked only once a finding was made, so a record for this network that yields nothing
      // leaves a general one in force.
      if (observation.network) tagged.add(key);
    }
  }
  // No precedence here: of several usable interventions on a node the last one stands, whether or
  // not it names a network.
  for (const intervention of records(data.interventions)) {
    for (const node of nodesNamed(model, intervention)) {
      const finding = interventionOf(node, intervention);
      if (finding) interventions.set(nodeKey(node), finding);
    }
  }
  return { id: data.id, findings, interventions, constants };
}

/** The node in the network named, or in every network that has it. */
function nodesNamed(model: EngineModel, { network, node }: Observation | Intervention): ModelNode[] {
  // An unknown node id gives position -1, where an array holds nothing, and the empty list then
  // drops it.
  return model.networks
    .filter(({ id }) => !network || id === network)
    .flatMap(({ nodes, positions }) => nodes[positions.get(node) ?? -1] ?? []);
}

type Range = { lower: number; upper: number };
/**
 * `found` stays undefined for an entry that couldn't be read; it is kept because the number of
 * entries decides between a hard finding and weights.
 */
type Given = { found: FoundEntry | undefined; weight: number };

function findingOf(node: ModelNode, { entries }: Observation, refuse: () => never): Finding | undefined {
  const { type, states } = node;
  const given = records(entries).map(
    (entry): Given => ({
      found: readEntry({ configuration: { type, states: states?.labels } }, entry),
      weight: weightOf(entry),
    }),
  );
  if (!given.length) return undefined;
  // States without bounds can only be found by name. With bounds, one entry that is no name sends
  // all of them down the range path, where a named state stands for its own range.
  if (states && (!states.lower || given.every(isNamed))) return namedStates(states, given);
  const ranges = given.flatMap(({ found, weight }) => {
    const range = valueRange(node, found, refuse);
    return range ? [{ ...range, weight }] : [];
  });
  if (!ranges.length) return undefined;
  const [first] = ranges;
  const single = ranges.length === 1 && first.lower === first.upper;
  // Without states, one entry with equal ends is a plain value; 3 and 5 as two entries stay two
  // ranges with their weights.
  if (!states) return single ? { kind: 'value', value: first.lower } : { kind: 'ranges', ranges };
  if (single) {
    const state = stateHolding(states, first.lower);
    return state < 0 ? undefined : { kind: 'state', state, value: first.lower };
  }
  // A state's weight is the part of it that the ranges cover, times their weights. On a continuous
  // node with states 0–10 and 10–20, the range 5–20 of weight 1 gives 0.5 and 1.
  const weights = Float64Array.from(states.labels, (_, i) =>
    piecesFound(node, states, i, ranges).reduce((sum, { share }) => sum + share, 0),
  );
  // As a single value that is in no state.
  return weights.some((weight) => weight > 0) ? { kind: 'likelihood', weights, ranges } : undefined;
}

/**
 * Only a missing weight becomes 1; negative, infinite and NaN weights become 0, so they add
 * nothing to a sum.
 */
function weightOf({ weight = 1 }: ObservationEntry) {
  return weight > 0 && weight < Infinity ? weight : 0;
}

function isNamed(given: Given): given is Given & { found: FoundEntry } {
  return !!given.found && given.found.state >= 0;
}

function namedStates({ labels }: NodeStates, given: Given[]): Finding | undefined {
  const known = given.filter(isNamed);
  if (!known.length) return undefined;
  // A lone entry is certain, whatever its weight. With more entries the result is weights, even if
  // only one of them names a known state.
  if (given.length === 1) return { kind: 'state', state: known[0].found.state };
  const weights = new Float64Array(labels.length);
  // Entries for the same state add up: state 0 with 1, state 2 with 3 and state 0 with 1 again
  // give 2, 0, 3 over three states.
  for (const { found, weight } of known) weights[found.state] += weight;
  return { kind: 'likelihood', weights };
}

/** The range that an entry on a numeric node names; a number is one without width. */
function valueRange(
  { type, states }: ModelNode,
  found: FoundEntry | undefined,
  refuse: () => never,
): Range | undefined {
  // The bounds exist here, because `findingOf` has already sent states without them to
  // `namedStates`.
  if (found && found.state >= 0)
    return { lower: states!.lower![found.state], upper: states!.upper![found.state] };
  // A ranked node's levels are names: one that it doesn't have is as unknown as a label.
  if (!found || found.kind === 'state') return type === 'Ranked' ? undefined : refuse();
  const [lower, upper] = endsFound(found);
  // Ends in the wrong order fail this test, and so does NaN, which compares false with everything.
  return lower <= upper ? { lower, upper } : refuse();
}

/**
 * Tries `state` as a label first, so a label “2” means that state and not the number 2. Otherwise
 * `value`, or failing that `state`, is read as a number, which on a node with states must lie in
 * one of them.
 */
function interventionOf(node: ModelNode, { state, value }: Intervention): HardFinding | undefined {
  const named = state === undefined ? -1 : stateNamed(node, String(state));
  if (named >= 0) return { kind: 'state', state: named };
  const number = Number(value ?? state);
  // `Number` makes 0 of blank text, so without the test for it an empty field would set the node
  // to 0.
  if (String(value ?? state ?? '').trim() === '' || Number.isNaN(number)) return undefined;
  if (!node.states) return { kind: 'value', value: number };
  const holding = stateHolding(node.states, number);
  return holding < 0 ? undefined : { kind: 'state', state: holding, value: number };
}

function unreadable(model: EngineModel, dataSet: string, node: ModelNode, { entries }: Observation): never {
  const network = model.networks[node.network];
  const value = String(entries[0]?.value ?? '');
  throw new Refusal(
    `The finding “${value}” on “${node.name}” in “${network.name}” is neither a number nor a range of numbers.`,
    { reason: 'observation_unreadable', observation: { dataSet, network: network.id, node: node.id } },
  );
}
