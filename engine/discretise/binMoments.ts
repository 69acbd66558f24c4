import { type Axis, finiteBins, type Moment, mayLack, placeIn, shapeOf } from './bins';

export interface Moments {
  mean: number;
  variance: number;
}

/** Mean and variance of the finite values. */
export function momentsOf(axis: Axis, shares: ArrayLike<number>): Moments {
  return momentsIn(bodyOf(axis, shares));
}

/** All that is told of an axis: where the values may have no mean, a tail without end is left out. */
export function bodyOf(axis: Axis, shares: ArrayLike<number>): Body {
  return mayLack(axis, 'mean') ? withoutTails(axis, shares, RARE) : { axis, shares };
}

/** With the density running on from bin to bin, not level in each. */
function momentsIn({ axis, shares }: Body): Moments {
  const { slope, bend } = shapeOf(axis, shares);
  const lower = axis.lower!;
  const upper = axis.upper!;
  const finite = finiteBins(axis).filter((i) => shares[i] > 0);
  let total = 0;
  let mean = 0;
  for (const i of finite) {
    total += shares[i];
    mean += shares[i] * ((lower[i] + upper[i]) / 2 + ((upper[i] - lower[i]) * slope[i]) / 6);
  }
  mean /= total;
  let variance = 0;
  for (const i of finite) {
    const half = (upper[i] - lower[i]) / 2;
    const distance = (lower[i] + upper[i]) / 2 - mean;
    const inside = axis.whole ? ((2 * half) ** 2 - 1) / 12 : half ** 2 * (1 / 3 + (bend[i] * 4) / 45);
    variance += (shares[i] / total) * (distance ** 2 + (2 * distance * half * slope[i]) / 3 + inside);
  }
  return { mean, variance: Math.max(0, variance) };
}

/** A moment that changes by more than this with a tail ten times as rare has no limit. */
const UNSETTLED = 0.1;

/** The first moment that an axis lacks: findings or a formula may have cut a tail without end. */
export function missingMoment(axis: Axis, shares: ArrayLike<number>): Moment | undefined {
  if (!mayLack(axis, 'variance')) return undefined;
  const [less, all] = [10 * RARE, RARE].map((tail) => {
    const body = withoutTails(axis, shares, tail);
    const { mean, variance } = momentsIn(body);
    return { variance, away: distanceFrom(mean, body) };
  });
  const grows = (before: number, after: number) => after - before > UNSETTLED * after;
  if (mayLack(axis, 'mean') && grows(less.away, all.away)) return 'mean';
  return grows(less.variance, all.variance) ? 'variance' : undefined;
}

/** How far the values lie from a place, on average: tails on both sides don't make up for one another. */
function distanceFrom(place: number, { axis: { lower, upper }, shares }: Body): number {
  return lower!.reduce((sum, from, i) => {
    return shares[i] > 0 ? sum + shares[i] * Math.abs((from + upper![i]) / 2 - place) : sum;
  }, 0);
}

/** The bins of an axis with the share of each. */
interface Body {
  axis: Axis;
  shares: ArrayLike<number>;
}

/** So large a share on either side may have its tail left out. */
const RARE = 1e-6;

/** The bins without so small a share of the finite values on either side. */
function withoutTails(axis: Axis, shares: ArrayLike<number>, tail: number): Body {
  const finite = finiteBins(axis);
  const total = finite.reduce((sum, i) => sum + shares[i], 0);
  const [lower, upper, kept] = [axis.lower!.slice(), axis.upper!.slice(), Float64Array.from(shares)];
  for (const [bins, end] of [
    [finite, lower],
    [finite.toReversed(), upper],
  ] as const) {
    let rest = tail * total;
    for (const i of bins) {
      const cut = Math.min(rest, kept[i]);
      if (cut < kept[i]) {
        const place = placeIn(axis, lower[i], upper[i], end === lower ? cut / kept[i] : 1 - cut / kept[i]);
        // Bins of whole numbers end between two of them.
        end[i] = axis.whole ? Math.floor(place) + 0.5 : place;
      }
      kept[i] -= cut;
      rest -= cut;
    }
  }
  return { axis: { ...axis, lower, upper }, shares: kept };
}
