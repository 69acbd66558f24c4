import { trueStateIndex } from '../../common/document/booleanStates';
import type { Distribution } from '../../common/results/distribution';
import type { ModelNode } from '../document/networkModel';
import { stateNamed } from '../document/states';

/** What is known of a node when another one reads a figure of it. */
export interface ReadableNode {
  node: ModelNode;
  /** The probability of each state. */
  shares?: ArrayLike<number>;
  /** Absent for labels. */
  distribution?: Distribution;
}

type Figure = (read: ReadableNode, ...args: (number | string)[]) => number;

/** The figure that a statistic function such as percentile(X, 95) reads; NaN when the node has none. */
export function figureOf(read: ReadableNode, name: string, args: readonly (number | string)[]): number {
  return FIGURES[name]?.(read, ...args) ?? Number.NaN;
}

const FIGURES: Record<string, Figure | undefined> = {
  mean: ({ distribution }) => distribution?.mean ?? Number.NaN,
  median: ({ distribution }) => distribution?.quantile(0.5) ?? Number.NaN,
  mode: ({ distribution }) => distribution?.mode ?? Number.NaN,
  variance: ({ distribution }) => distribution?.variance ?? Number.NaN,
  sd: ({ distribution }) => Math.sqrt(distribution?.variance ?? Number.NaN),
  percentile: atShare(100, (distribution, share) => distribution.quantile(share)),
  valueAtRisk: atShare(1, (distribution, share) => distribution.quantile(share)),
  condValueAtRisk: atShare(1, (distribution, share) => distribution.tailMean(share)),
  pgt: ({ distribution }, x) => distribution?.above(Number(x)) ?? Number.NaN,
  plt: ({ distribution }, x) => below(distribution, Number(x)),
  // Neither end belongs to it.
  pbetween: ({ distribution }, from, to) =>
    distribution ? Math.max(0, below(distribution, Number(to)) - distribution.cdf(Number(from))) : Number.NaN,
  nps: ({ distribution }) => (distribution ? 1 - below(distribution, 9) - distribution.cdf(6) : Number.NaN),
  pstate: ({ node, shares }, state) => {
    const labels = node.states?.labels ?? [];
    const text = String(state);
    const position = typeof state === 'number' ? state : stateNamed(node, text);
    const anyCase = labels.findIndex((label) => label.trim().toLowerCase() === text.trim().toLowerCase());
    return shares?.[position >= 0 ? position : anyCase] ?? Number.NaN;
  },
  pTrue: trueShare,
  pFalse: (read) => 1 - trueShare(read),
};

/** NaN where the argument is no share of `whole`, as when 95 is written for 0.95. */
function atShare(whole: number, figure: (distribution: Distribution, share: number) => number): Figure {
  return ({ distribution }, level) => {
    const share = Number(level) / whole;
    return distribution && share >= 0 && share <= 1 ? figure(distribution, share) : Number.NaN;
  };
}

/** NaN for a node without a true state. */
function trueShare({ node, shares }: ReadableNode) {
  return shares?.[trueStateIndex(node.states?.labels ?? [])] ?? Number.NaN;
}

function below(distribution: Distribution | undefined, x: number) {
  if (!distribution) return Number.NaN;
  const least = Math.abs(x) * 1e-12 + Number.MIN_VALUE;
  return distribution.cdf(x - least);
}
