import type { ResultValue } from '../../../common/document/resultTypes';
import { binsPercentile, marginalBins } from '../../../common/results/marginalBins';
import { exactPercentile, hasPercentileGrid } from '../../../common/results/percentileReading';
import type { EvaluationState } from '../../tables/laws/engineEvaluation';
import {
  lawOf,
  marginalMean,
  type PercentFigures,
  percentOf,
  type StoredLaw,
  summariseMarginal,
} from './outcomeLaws';

/** What became of the outcome in the real world and in the other one. */
export interface CounterfactualRead {
  /** The outcome's key. */
  outcome: string;
  factualOutcome: StoredLaw;
  counterfactualOutcome: StoredLaw;
  /** Null for an outcome whose states are names. */
  meanFactual: number | null;
  meanCounterfactual: number | null;
  meanEffect: number | null;
  shift: StateShift[];
}

interface InBothWorlds {
  factual: number;
  counterfactual: number;
}

interface StateShift extends InBothWorlds {
  label: string;
  delta: number;
}

export interface QuantileEffect extends InBothWorlds {
  /** A share from 0 to 1. */
  tau: number;
  effect: number;
}

export function counterfactualRead(
  outcome: string,
  factualOutcome: StoredLaw,
  counterfactualOutcome: StoredLaw,
  integer = false,
): CounterfactualRead {
  const meanFactual = marginalMean(factualOutcome, integer);
  const meanCounterfactual = marginalMean(counterfactualOutcome, integer);
  return {
    outcome,
    factualOutcome,
    counterfactualOutcome,
    meanFactual,
    meanCounterfactual,
    meanEffect: meanFactual === null || meanCounterfactual === null ? null : meanCounterfactual - meanFactual,
    shift: stateShift(lawOf(factualOutcome)?.resultValues, lawOf(counterfactualOutcome)?.resultValues),
  };
}

/** The states of both worlds; one that a world does not have counts as impossible there. */
function stateShift(
  factual: readonly ResultValue[] = [],
  counterfactual: readonly ResultValue[] = [],
): StateShift[] {
  const labels = new Set([...factual, ...counterfactual].map(({ label }) => label));
  const shareOf = (values: readonly ResultValue[], label: string) =>
    values.find((each) => each.label === label)?.value ?? 0;
  return [...labels].map((label) => {
    const [before, after] = [shareOf(factual, label), shareOf(counterfactual, label)];
    return { label, factual: before, counterfactual: after, delta: after - before };
  });
}

const QUANTILES = [0.1, 0.25, 0.5, 0.75, 0.9];
const TAIL = [0.9, 0.95, 0.99];
/** All of them in per cent. */
const PERCENTS = [...new Set([...QUANTILES, ...TAIL])].map(percentOf);

interface EngineFigures {
  quantiles: PercentFigures;
  exceed?: number;
}

export interface DistributionContrasts {
  quantiles: QuantileEffect[];
  tail: QuantileEffect[];
  spread: { sd: InBothWorlds; iqr: InBothWorlds } | null;
  medianEffect: number | null;
}

type FiguresOfWorlds = Partial<Record<keyof InBothWorlds, EngineFigures>>;

/** How the whole distributions differ; `more` holds what the laws do not tell by themselves. */
export function distributionContrasts(
  { factualOutcome, counterfactualOutcome }: CounterfactualRead,
  integer = false,
  more: FiguresOfWorlds = {},
): DistributionContrasts {
  const before = summariseMarginal(factualOutcome, integer, more.factual?.quantiles);
  const after = summariseMarginal(counterfactualOutcome, integer, more.counterfactual?.quantiles);
  if (!before || !after) return { quantiles: [], tail: [], spread: null, medianEffect: null };
  const at = (tau: number): QuantileEffect => {
    const [factual, counterfactual] = [before.quantile(tau), after.quantile(tau)];
    return { tau, factual, counterfactual, effect: counterfactual - factual };
  };
  const iqrOf = ({ quantile }: typeof before) => quantile(0.75) - quantile(0.25);
  return {
    quantiles: QUANTILES.map(at),
    tail: TAIL.map(at),
    spread: {
      sd: { factual: before.std, counterfactual: after.std },
      iqr: { factual: iqrOf(before), counterfactual: iqrOf(after) },
    },
    medianEffect: at(0.5).effect,
  };
}

/** How likely the outcome exceeds a number in each world, in so far as that is known. */
export function exceedanceContrast(
  { factualOutcome, counterfactualOutcome }: CounterfactualRead,
  threshold: number,
  integer = false,
  more: FiguresOfWorlds = {},
): InBothWorlds & { delta: number } {
  const factual = exceedance(factualOutcome, threshold, integer) ?? more.factual?.exceed ?? Number.NaN;
  const counterfactual =
    exceedance(counterfactualOutcome, threshold, integer) ?? more.counterfactual?.exceed ?? Number.NaN;
  return { factual, counterfactual, delta: counterfactual - factual };
}

function exceedance(stored: StoredLaw, threshold: number, integer: boolean): number | undefined {
  const law = lawOf(stored);
  const bins = marginalBins(law?.resultValues, integer);
  return !bins || hasPercentileGrid(law?.summaryStatistics)
    ? undefined
    : 1 - binsPercentile(bins, threshold) / 100;
}

/** What the engine has to be asked of a law, as its own percentiles do not tell it. */
export function evaluateRequests(stored: StoredLaw, threshold: number | undefined) {
  const statistics = lawOf(stored)?.summaryStatistics;
  if (!statistics || !hasPercentileGrid(statistics)) return undefined;
  return {
    subject: { summaryStatistics: statistics },
    requests: {
      quantiles: PERCENTS.filter((percent) => exactPercentile(statistics, percent) === null),
      exceed: threshold === undefined ? [] : [threshold],
    },
  };
}

export function readEvaluateAnswer(state: EvaluationState): EngineFigures {
  if (state.status !== 'done') return { quantiles: {} };
  const { quantiles = [], exceed = [] } = state.results;
  const value = exceed[0]?.value;
  return {
    quantiles: Object.fromEntries(
      quantiles.flatMap((each) => (typeof each.value === 'number' ? [[each.p, each.value]] : [])),
    ),
    ...(typeof value === 'number' && { exceed: value }),
  };
}
