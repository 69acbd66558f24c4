import type { Case, Intervention, Observation, ObservationEntry } from '../../common/document/documentTypes';
import { Refusal } from '../work/refusal';
import { records } from './foreignRecords';
import { piecesFound } from './foundRanges';
import type { CaseSetting, EngineModel, Finding, HardFinding, ModelNode, NodeStates } from './networkModel';
import { nodeKey } from './networkModel';
import { constantValue } from './readModel';
import { rangeOf, stateHolding, stateNamed } from './states';

/**
 * What a case sets on the nodes of a model. Records for unknown networks, nodes and states count for nothing;
 * a text that cannot be a value of its node is refused.
 */
export function readCase(model: EngineModel, data: Pick<Case, 'id'> & Partial<Case>): CaseSetting {
  const findings = new Map<string, Finding>();
  const interventions = new Map<string, HardFinding>();
  const constants = new Map<string, Map<string, number | string>>();
  const tagged = new Set<string>();
  for (const observation of records(data.observations)) {
    for (const node of nodesNamed(model, observation)) {
      const key = nodeKey(node);
      const { constantName } = observation;
      if (constantName) {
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
      if (observation.network) tagged.add(key);
    }
  }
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
  return model.networks
    .filter(({ id }) => !network || id === network)
    .flatMap(({ nodes, positions }) => nodes[positions.get(node) ?? -1] ?? []);
}

type Entry = Pick<ObservationEntry, 'value' | 'censoring'>;
type Range = { lower: number; upper: number };

function findingOf(node: ModelNode, { entries }: Observation, refuse: () => never): Finding | undefined {
  const given = records(entries).map((entry) => ({ ...entry, weight: weightOf(entry) }));
  if (!given.length) return undefined;
  const named = node.states && given.every(({ value }) => stateNamed(node, String(value ?? '')) >= 0);
  if (node.states && (named || !node.states.lower)) return namedStates(node, node.states, given);
  const ranges = given.flatMap((entry) => {
    const range = valueRange(node, entry, refuse);
    return range ? [{ ...range, weight: entry.weight }] : [];
  });
  if (!ranges.length) return undefined;
  const { states } = node;
  const [first] = ranges;
  const single = ranges.length === 1 && first.lower === first.upper;
  if (!states) return single ? { kind: 'value', value: first.lower } : { kind: 'ranges', ranges };
  if (single) {
    const state = stateHolding(states, first.lower);
    return state < 0 ? undefined : { kind: 'state', state, value: first.lower };
  }
  const weights = Float64Array.from(states.labels, (_, i) =>
    piecesFound(node, states, i, ranges).reduce((sum, { share }) => sum + share, 0),
  );
  // As a single value that is in no state.
  return weights.some((weight) => weight > 0) ? { kind: 'likelihood', weights, ranges } : undefined;
}

function weightOf({ weight = 1 }: ObservationEntry) {
  return weight > 0 && weight < Infinity ? weight : 0;
}

function namedStates(node: ModelNode, states: NodeStates, entries: (Entry & { weight: number })[]) {
  const known = entries
    .map(({ value, weight }) => ({ state: stateNamed(node, String(value)), weight }))
    .filter(({ state }) => state >= 0);
  if (!known.length) return undefined;
  if (entries.length === 1) return { kind: 'state' as const, state: known[0].state };
  const weights = new Float64Array(states.labels.length);
  for (const { state, weight } of known) weights[state] += weight;
  return { kind: 'likelihood' as const, weights };
}

/** The range that an entry on a numeric node names; a number is one without width. */
function valueRange(node: ModelNode, { value, censoring }: Entry, refuse: () => never): Range | undefined {
  if (censoring && !String(value ?? '').trim()) {
    const { min, max } = censoring;
    const range = { lower: finiteOr(min, -Infinity), upper: finiteOr(max, Infinity) };
    return range.lower <= range.upper ? range : refuse();
  }
  if (typeof value === 'number') return Number.isNaN(value) ? refuse() : { lower: value, upper: value };
  const text = String(value ?? '');
  const state = node.states ? stateNamed(node, text) : -1;
  if (state >= 0) return { lower: node.states!.lower![state], upper: node.states!.upper![state] };
  const [lower, upper] = rangeOf(text);
  if (lower <= upper) return { lower, upper };
  // A ranked node's levels are names: one that it doesn't have is as unknown as a label.
  return node.type === 'Ranked' ? undefined : refuse();
}

function finiteOr(value: unknown, otherwise: number) {
  return typeof value === 'number' && !Number.isNaN(value) ? value : otherwise;
}

function interventionOf(node: ModelNode, { state, value }: Intervention): HardFinding | undefined {
  const named = state === undefined ? -1 : stateNamed(node, String(state));
  if (named >= 0) return { kind: 'state', state: named };
  const number = Number(value ?? state);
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
