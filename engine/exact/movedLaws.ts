import { OPEN_BOUND } from '../../common/laws/truncation';

/** The parameters of a law after all its values were multiplied by a positive factor and moved by a shift. */
type Move = (parameters: number[], factor: number, shift: number) => number[] | undefined;

const placeAndSize: Move = ([place, size, ...rest], factor, shift) => [
  factor * place + shift,
  factor * size,
  ...rest,
];

/** Laws that begin at 0 stay in their family only there. */
const fromZero =
  (move: (parameters: number[], factor: number) => number[]): Move =>
  (parameters, factor, shift) =>
    shift === 0 ? move(parameters, factor) : undefined;

const secondGrows = fromZero(([a, b], factor) => [a, factor * b]);
const all: Move = (parameters, factor, shift) => parameters.map((each) => factor * each + shift);

const MOVES: Record<string, Move | undefined> = {
  Normal: ([mean, variance], factor, shift) => [factor * mean + shift, factor * factor * variance],
  Logistic: placeAndSize,
  Laplace: placeAndSize,
  Cauchy: placeAndSize,
  GEV: placeAndSize,
  GeneralisedPareto: placeAndSize,
  Uniform: all,
  Triangle: all,
  Beta: ([a, b, low, high], factor, shift) => [a, b, factor * low + shift, factor * high + shift],
  Exponential: fromZero(([rate], factor) => [rate / factor]),
  LogNormal: fromZero(([mean, spread], factor) => [mean + Math.log(factor), spread]),
  Gamma: secondGrows,
  Weibull: secondGrows,
  Pareto: fromZero(([least, shape], factor) => [factor * least, shape]),
};

/** The law of `factor` times a variable plus `shift`, with the bounds of its window; nothing where it has another name. */
export function movedLaw(
  name: string,
  parameters: number[],
  bounds: number[],
  factor: number,
  shift: number,
): number[] | undefined {
  if (factor === 1 && shift === 0) return [...parameters, ...bounds];
  const moved = factor > 0 ? MOVES[name]?.(parameters, factor, shift) : undefined;
  if (!moved) return undefined;
  const filled = Array.from({ length: 4 }, (_, i) => moved[i] ?? 0);
  return [
    ...filled,
    ...bounds.map((bound) => (Math.abs(bound) >= OPEN_BOUND ? bound : factor * bound + shift)),
  ];
}
