/*
 * Turns the marginal that an earlier group has found into something that can be drawn, narrowed to
 * ranges and given a likelihood. Values, bins and closed forms become lists of pieces, each with a
 * share and a quantile function, while shares of states go to the grid columns. One normal noise
 * serves a whole draw: its place in the normal law picks the piece, and the remainder the place
 * inside it. Shares need not add up to one, as the pieces are measured against their total.
 * Mixtures can also draw pieces at other rates, with log weights that make up for it.
 */
import type { MixtureComponent } from '../../common/document/resultTypes';
import { mixtureLaw } from '../../common/laws/exactMixture';
import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import { exactDistribution } from '../../common/results/exactForm';
import type { Marginal } from '../document/groupAnswer';
import { gridColumns, type VariableColumns } from '../expressions/variableColumns';
import type { WeighedRange } from './knowledge';

/** A law in pieces, of which rare ones may be drawn more often. */
export interface Pieces {
  /**
   * Scaled to add up to one, in the order that `often` has to follow.
   */
  shares: number[];
  /** Draws each piece as often as said, and adds to `weight` how much less it counts, as a logarithm. */
  drawOften(out: Float64Array, noise: Float64Array, often: readonly number[], weight: Float64Array): void;
}

/** Draws a law within ranges; `total`: what they weigh. */
interface Within {
  total: number;
  draw(out: Float64Array, noise: Float64Array, count: number): void;
}

/** What an earlier group passes on, as a variable without parents. Not for draws. */
export function fedColumns(
  marginal: Exclude<Marginal, { kind: 'draws' }>,
): VariableColumns & { pieces?: Pieces; within?(ranges: readonly WeighedRange[]): Within } {
  switch (marginal.kind) {
    case 'value':
      return piecesColumns([pointPiece(1, marginal.value)], (x) => Number(x === marginal.value));
    case 'states':
      return gridColumns(marginal.shares, { labels: Array.from(marginal.shares, String) }, []);
    case 'bins': {
      const { lower, upper, shares } = marginal;
      const width = (i: number) => upper[i] - lower[i];
      return piecesColumns(
        Array.from(shares, (share, i) => {
          // A bin without width is a single value, and the division below would fail on it.
          if (!width(i)) return pointPiece(share, lower[i]);
          // Held between 0 and 1 for numbers outside the bin: in a bin from 2 to 6, 3 gives 0.25
          // and 9 gives 1.
          const below = (x: number) => Math.min(1, Math.max(0, (x - lower[i]) / width(i)));
          const quantile = (part: number) => lower[i] + part * width(i);
          return { share, quantile, below, above: (x) => 1 - below(x) };
        }),
        (x) => {
          const i = lower.findIndex((from, k) => x >= from && (x < upper[k] || from === upper[k]));
          return i < 0 ? 0 : shares[i] / (width(i) || 1);
        },
      );
    }
    case 'form': {
      const { form } = marginal;
      if (form.kind === 'pmf') {
        return piecesColumns(
          form.values.map((value, i) => pointPiece(form.probs[i], value)),
          (x) => form.probs[form.values.indexOf(x)] ?? 0,
        );
      }
      const density = mixtureLaw(form)?.pdf ?? (() => 0);
      // Atoms at the same number add up. Where there is one, its probability is used in place of
      // the density.
      const shareOf = (x: number) =>
        form.components.reduce(
          (sum, { family, params, weight }) => sum + (family === 'Atom' && params[0] === x ? weight : 0),
          0,
        );
      // Positions in `pieces` count only components with weight, not all those of the form.
      const pieces = form.components.filter(({ weight }) => weight > 0).map(componentPiece);
      return { ...piecesColumns(pieces, (x) => shareOf(x) || density(x)), pieces: raisable(pieces) };
    }
  }
}

interface Piece {
  share: number;
  /** Where a share of the piece lies below. */
  quantile(part: number, rest: number): number;
  /** Its shares on both sides of a number; absent for a single value. */
  below?(x: number): number;
  /**
   * Kept apart from `below`, since one minus a share close to 1 has lost its digits.
   */
  above?(x: number): number;
}

function pointPiece(share: number, value: number): Piece {
  // Leaving out `below` and `above` is what marks a single value for `pieceWithin`.
  return { share, quantile: () => value };
}

/** What ranges leave of a piece. */
function pieceWithin(piece: Piece, ranges: readonly WeighedRange[]): Piece[] {
  const { share, quantile, below, above } = piece;
  if (!below || !above) {
    const value = quantile(0.5, 0.5);
    // Both ends of a range count as inside, and a value in several ranges gets the sum of their
    // weights.
    const weight = ranges.reduce(
      (sum, range) => (range.lower <= value && value <= range.upper ? sum + range.weight : sum),
      0,
    );
    return weight > 0 ? [{ ...piece, share: share * weight }] : [];
  }
  return ranges.flatMap(({ lower, upper, weight }) => {
    // For a standard normal between 9 and 10 both shares below round to 1 and would leave nothing,
    // while the shares above still give about 1e-19.
    const [before, after] = [below(lower), above(upper)];
    // Far out only the smaller share has its digits.
    const mass = before > 0.5 ? above(lower) - after : below(upper) - before;
    if (!(mass > 0)) return [];
    // Maps 0 to 1 onto the range, from both sides. With 0.2 before, 0.5 after and so a mass of
    // 0.3, the middle is asked for as 0.35 and 0.65. The new piece has no `below`, so it serves
    // for drawing and cannot be narrowed again.
    const place = (part: number, rest: number) => quantile(before + part * mass, after + rest * mass);
    return { share: share * weight * mass, quantile: place };
  });
}

/** A draw's noise first chooses the piece, and what is left of it the place inside. */
function piecesColumns(pieces: Piece[], likelihood: (x: number) => number): ReturnType<typeof fedColumns> {
  const total = pieces.reduce((sum, { share }) => sum + share, 0);
  return {
    determined: false,
    within(ranges) {
      const left = pieces.flatMap((piece) => pieceWithin(piece, ranges));
      const sum = left.reduce((all, { share }) => all + share, 0);
      // `total` is relative to the whole law, whereas the draws need the sum of what is left.
      return { total: sum / total, draw: (out, noise, count) => drawPieces(out, noise, count, left, sum) };
    },
    draw: (out, noise, _, count) => drawPieces(out, noise, count, pieces, total),
    addLogLikelihood(sum, values, _, count) {
      // A number the law does not allow has likelihood 0 and adds minus infinity.
      for (let i = 0; i < count; i++) sum[i] += Math.log(likelihood(values[i]) / total);
    },
  };
}

function drawPieces(out: Float64Array, noise: Float64Array, count: number, pieces: Piece[], total: number) {
  for (let i = 0; i < count; i++) {
    // Happens when the ranges leave nothing of the law.
    if (!pieces.length) out[i] = Number.NaN;
    else if (pieces.length === 1)
      out[i] = pieces[0].quantile(standardNormalCdf(noise[i]), standardNormalCdf(-noise[i]));
    else drawPiece(out, i, pieces, standardNormalCdf(noise[i]) * total, ({ share }) => share);
  }
}

/** Draws from the piece in which `left` ends, where each takes the room that `often` says; gives its position. */
function drawPiece(
  out: Float64Array,
  i: number,
  pieces: readonly Piece[],
  left: number,
  often: (piece: Piece, k: number) => number,
): number {
  // With shares 0.2, 0.5 and 0.3, a `left` of 0.6 passes the first piece, keeps 0.4 and ends in
  // the second at 0.4 / 0.5 = 0.8. The last piece takes whatever rounding leaves over.
  let k = 0;
  let room = often(pieces[0], 0);
  while (k < pieces.length - 1 && left >= room) {
    left -= room;
    k++;
    room = often(pieces[k], k);
  }
  // Stays strictly between 0 and 1, as the ends of a law without bounds lie at infinity.
  const part = Math.min(1 - 2 ** -53, Math.max(2 ** -60, left / room));
  out[i] = pieces[k].quantile(part, 1 - part);
  return k;
}

function raisable(pieces: readonly Piece[]): Pieces {
  const total = pieces.reduce((sum, { share }) => sum + share, 0);
  const shares = pieces.map(({ share }) => share / total);
  return {
    shares,
    drawOften(out, noise, often, weight) {
      for (let i = 0; i < out.length; i++) {
        // The noise is not scaled here, so `often` has to add up to one.
        const k = drawPiece(out, i, pieces, standardNormalCdf(noise[i]), (_, each) => often[each]);
        // A piece with share 0.01 that is drawn with 0.25 counts 0.04 times, added as a logarithm.
        weight[i] += Math.log(shares[k] / often[k]);
      }
    },
  };
}

function componentPiece(component: MixtureComponent): Piece {
  const { family, params, weight, truncation } = component;
  if (family === 'Atom') return pointPiece(weight, params[0]);
  if (family === 'Normal' && !truncation) {
    // The second parameter is a variance.
    const spread = Math.sqrt(params[1]);
    return {
      share: weight,
      quantile: (part, rest) => params[0] + spread * standardNormalQuantile(part, rest),
      below: (x) => standardNormalCdf((x - params[0]) / spread),
      // Mirrored around the mean instead of taken from one, which keeps the digits far above it.
      above: (x) => standardNormalCdf((params[0] - x) / spread),
    };
  }
  // Weight 1 gives the law of this component alone; its real weight goes into `share`.
  const { quantile, quantileAbove, cdf, above } = exactDistribution({
    kind: 'mixture',
    components: [{ ...component, weight: 1 }],
  });
  // In the upper half the rest is the smaller number and the more precise one, so the quantile is
  // sought from above.
  const place = (part: number, rest: number) => (part > 0.5 ? quantileAbove!(rest) : quantile(part));
  return { share: weight, quantile: place, below: cdf, above };
}
