import type { DbnNodeSeries, DbnParameter } from '../../common/document/resultTypes';
import { drawnFigures, type Figures } from './drawnFigures';
import type { ChangingNode, StepModel } from './stepModel';

/** More figures than this get no density curves: the answer is kept in the model's file. */
const MOST_CURVES = 600;

/** Whole runs: by changing node, then step, a number or the position of a state for each draw. */
export type Paths = ArrayLike<number>[][];

export function withCurves({ steps, changing }: StepModel): boolean {
  return steps * changing.filter(({ states }) => !states).length <= MOST_CURVES;
}

/** The series of a node with states. */
export function stateSeries(
  node: ChangingNode,
  probabilities: ArrayLike<number>[],
  filtered?: ArrayLike<number>[],
): DbnNodeSeries {
  const states = node.states!.labels;
  return {
    states,
    probabilities: probabilities.map((shares) => Array.from(shares)),
    ...(filtered && { filtered: filtered.map((shares) => Array.from(shares)) }),
    mostProbable: probabilities.map((shares) => states[likeliest(shares)]),
    ...observedSeries(node),
  };
}

/** The series of a node on the number line. */
export function numberSeries(node: ChangingNode, smoothed: Figures[], filtered?: Figures[]): DbnNodeSeries {
  return {
    ...figureColumns(smoothed),
    ...observedSeries(node),
    // Read in this form by those who know the engine's answers; the type holds it by steps.
    ...(filtered && { filtered: figureColumns(filtered) as unknown as number[][] }),
  };
}

/** The figures of all steps, one column for each kind. */
export function figureColumns(figures: Figures[]) {
  return {
    mean: figures.map(({ mean }) => mean),
    sd: figures.map(({ sd }) => sd),
    bands: figures.map(({ bands }) => bands),
    ...(figures.some(({ density }) => density) && {
      density: figures.map(({ density }): [number[], number[]] => density ?? [[], []]),
    }),
    ...(figures.some(({ cumulative }) => cumulative) && {
      cumulative: figures.map(({ cumulative = null }) => cumulative),
    }),
  };
}

/** What the time table gave; nothing for a node without any finding. */
function observedSeries({ observed, states }: ChangingNode): Pick<DbnNodeSeries, 'observed'> {
  if (observed.every(Number.isNaN)) return {};
  return {
    observed: Array.from(observed, (value) =>
      Number.isNaN(value) ? null : states ? states.labels[value] : value,
    ),
  };
}

/** A node with states that is fixed for the run: its probabilities stand at every step. */
export function fixedStateSeries(
  states: string[],
  shares: ArrayLike<number>,
  steps: number,
  errors?: number[],
): DbnNodeSeries {
  const list = Array.from(shares);
  const repeated = <T>(value: T) => Array.from({ length: steps }, () => value);
  return {
    states,
    fixed: true,
    probabilities: repeated(list),
    mostProbable: repeated(states[likeliest(list)]),
    ...(errors && { probabilitiesSe: repeated(errors) }),
  };
}

export function parameterOf(values: Float64Array, weights?: Float64Array): DbnParameter {
  return drawnFigures(values, weights, { curves: true });
}

/** How often each state stands among draws, by their weights. */
export function stateShares(
  positions: ArrayLike<number>,
  states: number,
  weights?: ArrayLike<number>,
): Float64Array {
  const shares = new Float64Array(states);
  for (let i = 0; i < positions.length; i++) shares[positions[i]] += weights ? weights[i] : 1;
  // Divided at the end, so that a certain state has a probability of just 1.
  const total = shares.reduce((sum, share) => sum + share, 0);
  return shares.map((share) => share / total);
}

function likeliest(shares: ArrayLike<number>) {
  let best = 0;
  for (let i = 1; i < shares.length; i++) if (shares[i] > shares[best]) best = i;
  return best;
}
