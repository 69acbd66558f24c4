import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import type { ResultValue, SummaryStatistics } from '../../../common/document/resultTypes';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import { type ExpressionCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { distributionSupport } from '../../../common/laws/lawCdf';
import { percentileGrid } from '../../../common/results/percentileGrid';
import { valueAtPercentile } from '../../../common/results/percentileReading';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';

/** Null: open on that side. */
export interface ValueBounds {
  min: number | null;
  max: number | null;
}

/** Where bounds come from: the node's definition, the user, data, or a calculated result. */
export type BoundsSource = 'structural' | 'manual' | 'calibrated' | 'marginal';

/** One end of a result's label. */
function parseLabelEnd(text: string): number {
  const end = text.trim();
  if (/^-?infinity$/i.test(end)) return end.startsWith('-') ? -Infinity : Infinity;
  return Number(end);
}

/** The ends of a label "lo - hi", or twice its one number. */
function stateLabelRange(label: string): [low: number, high: number] {
  const parts = label.split(' - ');
  return [parseLabelEnd(parts[0]), parseLabelEnd(parts[parts.length - 1])];
}

export function resultValueRange(
  resultValues: readonly ResultValue[] | null | undefined,
): { min: number; max: number } | null {
  if (!resultValues?.length) return null;
  const [min] = stateLabelRange(resultValues[0].label);
  const [, max] = stateLabelRange(resultValues[resultValues.length - 1].label);
  return Number.isFinite(min) && Number.isFinite(max) && max > min ? { min, max } : null;
}

/** The case whose results say what is to be expected in the network. */
export function referenceCaseId(
  { dataSets }: Model,
  network: Pick<Network, 'entryValidation'> | null | undefined,
): string | undefined {
  const chosen = network?.entryValidation?.referenceCase;
  return (dataSets.find(({ id }) => id === chosen) ?? dataSets[0])?.id;
}

interface ReferenceMarginal {
  caseId: string;
  values: ResultValue[];
  statistics?: SummaryStatistics;
}

/** The node's result in that case; none for a node that is observed there. */
export function referenceCaseMarginal(
  model: Model,
  network: Network | null | undefined,
  nodeId: string,
): ReferenceMarginal | null {
  const caseId = referenceCaseId(model, network);
  const reference = model.dataSets.find(({ id }) => id === caseId);
  if (!reference || !network) return null;
  if (findFindingEntry(reference.observations, network.id, nodeId)?.entries.length) return null;
  const result = findObservationEntry(reference.results, network.id, nodeId);
  if (!result?.resultValues.length) return null;
  return { caseId: reference.id, values: result.resultValues, statistics: result.summaryStatistics };
}

/** Quantiles (0 to 1) of a result; null when they cannot all be read. */
export function resultQuantiles(
  values: readonly ResultValue[],
  probabilities: readonly number[],
  statistics?: SummaryStatistics | null,
): number[] | null {
  if (percentileGrid(statistics).length) {
    const read = probabilities.map((p) => valueAtPercentile(100 * p, { statistics }).value);
    return read.every((value) => typeof value === 'number') ? (read as number[]) : null;
  }
  const intervals = values
    .map(({ label, value }) => {
      const [low, high] = stateLabelRange(label);
      return { low, high, mass: Math.max(0, value) };
    })
    .filter(({ low, high }) => Number.isFinite(low) && Number.isFinite(high));
  const total = intervals.reduce((sum, { mass }) => sum + mass, 0);
  if (!(total > 0)) return null;
  return probabilities.map((q) => {
    let before = 0;
    for (const { low, high, mass } of intervals) {
      const share = mass / total;
      if (before + share >= q) return share ? low + ((q - before) / share) * (high - low) : low;
      before += share;
    }
    return intervals[intervals.length - 1].high;
  });
}

function finiteOrNull(value: number | undefined): number | null {
  return value !== undefined && Number.isFinite(value) ? value : null;
}

/** A simulated node may keep states that say nothing of its values. */
function hasRanges(node: Node) {
  return !!node.configuration.states?.length && !isSimulationNode(node);
}

/** The boundaries that the node's states set, open where they are infinite. */
function stateBounds({ configuration: { states = [], type } }: Node): ValueBounds {
  const integer = type === 'IntegerInterval';
  const boundaries = intervalBoundaries(states, integer);
  // The last whole number lies one below the boundary.
  const end = boundaries.at(-1);
  return {
    min: finiteOrNull(boundaries[0]),
    max: finiteOrNull(integer && end !== undefined ? end - 1 : end),
  };
}

/** The range outside which the node has no values at all. */
export function structuralEntryBounds(node: Node): ValueBounds | null {
  if (!isContinuousNode(node)) return null;
  if (hasRanges(node)) return stateBounds(node);
  // A partitioned table has a law for each combination of parent states.
  const laws = (node.configuration.table?.expressions ?? [])
    .filter((each) => each?.trim())
    .map((each) => lawRange(node, parseExpressionCall(each)));
  if (!laws.length || !laws.flat().every(Number.isFinite)) return null;
  const min = Math.min(...laws.map(([low]) => low));
  const max = Math.max(...laws.map(([, high]) => high));
  return max > min ? { min, max } : null;
}

/** The same for a node that is shown in several cases, which may give its constants other values. */
export function boundsInCases(
  network: Network,
  node: Node,
  cases: readonly Pick<Case, 'observations'>[],
): ValueBounds | null {
  const [first, ...others] = new Set(cases.map((each) => nodeInCase(network, node, each)));
  return others.reduce(
    (widest, each) => widerBounds(widest, structuralEntryBounds(each)),
    structuralEntryBounds(first ?? node),
  );
}

function widerBounds(a: ValueBounds | null, b: ValueBounds | null): ValueBounds | null {
  if (!a || !b) return null;
  return {
    min: a.min === null || b.min === null ? null : Math.min(a.min, b.min),
    max: a.max === null || b.max === null ? null : Math.max(a.max, b.max),
  };
}

/** The values that a law can take; open for any other call, and where an argument that sets an end is no number. */
function lawRange(node: Node, call: ExpressionCall | undefined): Range {
  if (!call) return OPEN;
  return distributionSupport(
    call.token,
    call.args.map((arg) => argumentNumber(node, arg) ?? Number.NaN),
  );
}

/** An argument of a law: a number, or the value of the node’s constant of that name. */
export function argumentNumber({ configuration }: Node, text: string | undefined): number | null {
  const name = text?.trim();
  if (!name) return null;
  const value = configuration.variables?.find((each) => each.name === name)?.value ?? name;
  return String(value).trim() ? finiteOrNull(Number(value)) : null;
}

/** References to other nodes are followed this deep, also around a circle. */
const MOST_STEPS = 8;

type Resolve = (node: Node, network: Network, depth: number) => ValueBounds | null;

/** The range that a node's values can take, through the nodes that its expressions read. */
export function nodeValueBounds(
  node: Node,
  network?: Network,
  depth = 0,
  resolve: Resolve = nodeValueBounds,
): ValueBounds | null {
  if (!isContinuousNode(node)) return null;
  if (hasRanges(node)) return stateBounds(node);
  const expressions = (node.configuration.table?.expressions ?? []).filter((each) => each?.trim());
  if (!expressions.length) return null;
  const read = (id: string) => {
    const other = depth < MOST_STEPS ? network?.nodes.find((each) => each.id === id) : undefined;
    return other && other !== node ? resolve(other, network!, depth + 1) : null;
  };
  const ranges = expressions.map((each) => expressionRange(node, parseExpressionCall(each), read));
  const min = Math.min(...ranges.map(([low]) => low));
  const max = Math.max(...ranges.map(([, high]) => high));
  return { min: finiteOrNull(min), max: finiteOrNull(max) };
}

/** Infinite where open. */
type Range = [low: number, high: number];
type ReadBounds = (nodeId: string) => ValueBounds | null;

const OPEN: Range = [-Infinity, Infinity];

function expressionRange(node: Node, call: ExpressionCall | undefined, read: ReadBounds): Range {
  if (!call) return OPEN;
  const { token, args } = call;
  if (token === 'CompoundSum' || token === 'nFold') {
    const severity = read(args[0] ?? '');
    return [
      (severity?.min ?? -1) >= 0 ? 0 : -Infinity,
      severity && severity.max !== null && severity.max <= 0 ? 0 : Infinity,
    ];
  }
  return token === 'Arithmetic' && args.length === 1 ? sumRange(node, args[0], read) : lawRange(node, call);
}

/** A sum of products of numbers, constants and nodes. */
function sumRange(node: Node, text: string, read: ReadBounds): Range {
  const single = argumentNumber(node, text);
  if (single !== null) return [single, single];
  if (!/^[\w. +*]+$/.test(text)) return OPEN;
  const terms = text.split('+').map((term) =>
    term
      .split('*')
      .map((factor): Range => {
        const value = argumentNumber(node, factor);
        if (value !== null) return [value, value];
        const bounds = read(factor.trim());
        return [bounds?.min ?? -Infinity, bounds?.max ?? Infinity];
      })
      .reduce(productRange),
  );
  return terms.reduce(([low, high], term) => [low + term[0], high + term[1]]);
}

function productRange(a: Range, b: Range): Range {
  // Nothing times infinitely much is nothing here.
  const products = a.flatMap((x) => b.map((y) => (x === 0 || y === 0 ? 0 : x * y)));
  return [Math.min(...products), Math.max(...products)];
}

/** The same for a node of the model, whose values may come from another network. */
export function modelValueBounds(
  model: Model,
  node: Node,
  network: Network | undefined = model.networks.find(({ nodes }) => nodes.includes(node)),
  depth = 0,
): ValueBounds | null {
  if (node.configuration.input && network && depth < MOST_STEPS) {
    const source = sourceOf(model, node, network);
    if (source) return modelValueBounds(model, source.node, source.network, depth + 1);
  }
  return nodeValueBounds(node, network, depth, (other, home, next) =>
    modelValueBounds(model, other, home, next),
  );
}

function sourceOf({ links = [], networks }: Model, node: Node, network: Network) {
  for (const { targetNetwork, targetNode, sourceNetwork, sourceNode, type = 'Marginals' } of links) {
    if (targetNetwork !== network.id || targetNode !== node.id) continue;
    if (type !== 'Marginals' && type !== 'MarginalForward') continue;
    const home = networks.find(({ id }) => id === sourceNetwork);
    const source = home?.nodes.find(({ id }) => id === sourceNode);
    if (source && source !== node) return { node: source, network: home! };
  }
  return undefined;
}

/** The bounds that hold for typed values, and where they come from. */
export function entryBounds(
  node: Node,
  resultValues?: readonly ResultValue[] | null,
): (ValueBounds & { source: BoundsSource }) | null {
  if (!isContinuousNode(node)) return null;
  const hard = hardBounds(node);
  if (hard) return hard;
  const seen = resultValueRange(resultValues) ?? node.currentBounds;
  if (seen) return { min: seen.min, max: seen.max, source: 'marginal' };
  return node.entryBounds ? { ...node.entryBounds, source: 'calibrated' } : null;
}

/** The bounds that no value may pass. */
export function hardBounds(node: Node): (ValueBounds & { source: 'manual' | 'structural' }) | null {
  if (node.entryBounds?.source === 'manual') return { ...node.entryBounds, source: 'manual' };
  const structural = structuralEntryBounds(node);
  return structural && { ...structural, source: 'structural' };
}

/** Where values usually lie. An end close to that of the fixed range is taken for it. */
export function expectedRange(node: Node, resultValues?: readonly ResultValue[] | null): ValueBounds | null {
  const seen = resultValueRange(resultValues) ?? node.currentBounds;
  if (!seen) {
    const { entryBounds: stored } = node;
    return stored && stored.source !== 'manual' ? { min: stored.min, max: stored.max } : null;
  }
  const fixed = structuralEntryBounds(node);
  if (!fixed || fixed.min === null || fixed.max === null || !(fixed.max > fixed.min))
    return { min: seen.min, max: seen.max };
  const near = 0.01 * (fixed.max - fixed.min);
  const min =
    seen.min !== null && seen.min > fixed.min && seen.min - fixed.min <= near ? fixed.min : seen.min;
  const max =
    seen.max !== null && seen.max < fixed.max && fixed.max - seen.max <= near ? fixed.max : seen.max;
  return { min, max };
}
