import type { Node } from '../../../common/document/documentTypes';
import type { ResultValue } from '../../../common/document/resultTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { EvaluationState } from '../../tables/laws/engineEvaluation';
import { distributionOf, lawOf, type StoredLaw } from './outcomeLaws';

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
  percent: number;
  effect: number;
}

export function counterfactualRead(
  outcome: string,
  factualOutcome: StoredLaw,
  counterfactualOutcome: StoredLaw,
  node: Node,
): CounterfactualRead {
  const [meanFactual, meanCounterfactual] = [factualOutcome, counterfactualOutcome].map((law) => {
    const mean = distributionOf(law, node)?.mean;
    return isFiniteNumber(mean) ? mean : null;
  });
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

const QUANTILES = [10, 25, 50, 75, 90];
const TAIL = [90, 95, 99];
/** All of them in per cent. */
export const CONTRASTED = [...new Set([...QUANTILES, ...TAIL])];

export interface DistributionContrasts {
  quantiles: QuantileEffect[];
  tail: QuantileEffect[];
  iqr: InBothWorlds;
}

/** How the whole distributions differ, from the percentiles of both. */
export function distributionContrasts(
  factual: EvaluationState,
  counterfactual: EvaluationState,
): DistributionContrasts {
  const at = (percent: number): QuantileEffect => {
    const [before, after] = [factual, counterfactual].map((state) => percentileIn(state, percent));
    return { percent, factual: before, counterfactual: after, effect: after - before };
  };
  const [low, high] = [25, 75].map(at);
  return {
    quantiles: QUANTILES.map(at),
    tail: TAIL.map(at),
    iqr: {
      factual: high.factual - low.factual,
      counterfactual: high.counterfactual - low.counterfactual,
    },
  };
}

/** NaN as long as it is not known. */
function percentileIn(state: EvaluationState, percent: number): number {
  const found = state.status === 'done' && state.results.quantiles?.find(({ p }) => p === percent);
  return found ? (found.value ?? Number.NaN) : Number.NaN;
}
