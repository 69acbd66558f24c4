import type { MixtureComponent } from '../../common/document/resultTypes';
import { mixtureLaw } from '../../common/laws/exactMixture';
import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import { exactDistribution } from '../../common/results/exactForm';
import type { Marginal } from '../document/groupAnswer';
import { gridColumns, type VariableColumns } from '../expressions/variableColumns';

/** A law in pieces, of which rare ones may be drawn more often. */
export interface Pieces {
  shares: number[];
  /** Draws each piece as often as said, and adds to `weight` how much less it counts, as a logarithm. */
  drawOften(out: Float64Array, noise: Float64Array, often: readonly number[], weight: Float64Array): void;
}

/** What an earlier group passes on, as a variable without parents. Not for draws. */
export function fedColumns(
  marginal: Exclude<Marginal, { kind: 'draws' }>,
): VariableColumns & { pieces?: Pieces } {
  switch (marginal.kind) {
    case 'value':
      return piecesColumns([{ share: 1, quantile: () => marginal.value }], (x) =>
        Number(x === marginal.value),
      );
    case 'states':
      return gridColumns(marginal.shares, { labels: Array.from(marginal.shares, String) }, []);
    case 'bins': {
      const { lower, upper, shares } = marginal;
      const width = (i: number) => upper[i] - lower[i];
      return piecesColumns(
        Array.from(shares, (share, i) => ({ share, quantile: (part) => lower[i] + part * width(i) })),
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
          form.values.map((value, i) => ({ share: form.probs[i], quantile: () => value })),
          (x) => form.probs[form.values.indexOf(x)] ?? 0,
        );
      }
      const density = mixtureLaw(form)?.pdf ?? (() => 0);
      const pieces = form.components.filter(({ weight }) => weight > 0).map(componentPiece);
      return { ...piecesColumns(pieces, density), pieces: raisable(pieces) };
    }
  }
}

interface Piece {
  share: number;
  /** Where a share of the piece lies below. */
  quantile(part: number, rest: number): number;
}

/** A draw's noise first chooses the piece, and what is left of it the place inside. */
function piecesColumns(pieces: Piece[], likelihood: (x: number) => number): VariableColumns {
  const total = pieces.reduce((sum, { share }) => sum + share, 0);
  return {
    determined: false,
    draw(out, noise, _, count) {
      for (let i = 0; i < count; i++) {
        if (pieces.length === 1)
          out[i] = pieces[0].quantile(standardNormalCdf(noise[i]), standardNormalCdf(-noise[i]));
        else drawPiece(out, i, pieces, standardNormalCdf(noise[i]) * total, ({ share }) => share);
      }
    },
    addLogLikelihood(sum, values, _, count) {
      for (let i = 0; i < count; i++) sum[i] += Math.log(likelihood(values[i]) / total);
    },
  };
}

/** Draws from the piece in which `left` ends, where each takes the room that `often` says; gives its position. */
function drawPiece(
  out: Float64Array,
  i: number,
  pieces: readonly Piece[],
  left: number,
  often: (piece: Piece, k: number) => number,
): number {
  let k = 0;
  let room = often(pieces[0], 0);
  while (k < pieces.length - 1 && left >= room) {
    left -= room;
    k++;
    room = often(pieces[k], k);
  }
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
        const k = drawPiece(out, i, pieces, standardNormalCdf(noise[i]), (_, each) => often[each]);
        weight[i] += Math.log(shares[k] / often[k]);
      }
    },
  };
}

function componentPiece(component: MixtureComponent): Piece {
  const { family, params, weight, truncation } = component;
  if (family === 'Atom') return { share: weight, quantile: () => params[0] };
  if (family === 'Normal' && !truncation) {
    const spread = Math.sqrt(params[1]);
    return {
      share: weight,
      quantile: (part, rest) => params[0] + spread * standardNormalQuantile(part, rest),
    };
  }
  const { quantile } = exactDistribution({ kind: 'mixture', components: [{ ...component, weight: 1 }] });
  return { share: weight, quantile: (part) => quantile(part) };
}
