import type { Law, RandomSource } from '../../common/laws/lawTypes';
import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import {
  massBetween,
  measureWindow,
  truncatedLogDensity,
  truncatedQuantile,
  type Window,
} from '../../common/laws/truncation';
import { quantileAt, quantileTable } from './quantileTable';

/** A law whose parameters are columns: one law for each draw. */
interface LawColumns {
  /** The quantile of each Φ(z): draws from standard normal ones, monotone in them. */
  fromNormal(out: Float64Array, z: Float64Array, count: number): void;
  /** The lowest and the highest normal number that leads to each x; on the number line both are one. */
  toNormal(low: Float64Array, high: Float64Array, x: Float64Array, count: number): void;
  /** Draws by the law's own sampler, which for some laws is much faster. */
  draw(out: Float64Array, source: RandomSource, count: number): void;
  /** Adds the logarithm of the density (the mass, for whole numbers) at each x to `sum`. */
  addLogDensity(sum: Float64Array, x: Float64Array, count: number): void;
  /** P(X ≤ x). */
  cdf(out: Float64Array, x: Float64Array, count: number): void;
}

export interface LawColumnsOptions {
  /** Parameters are followed by the bounds of a window. */
  window?: boolean;
  /** The node takes whole numbers: a continuous law gives each k the mass of k ± ½. */
  whole?: boolean;
  /** Where nothing of the law lies in the window, the nearest end of it is the value; else there is none. */
  nearest?: boolean;
}

/** Parameters that are the same for at least so many draws are worth a table of quantiles. */
const WORTH_A_TABLE = 1000;

/**
 * `parameters`: the results of the law's program, four columns and two more for a window. They may be refilled between
 * calls. Where the parameters make no law, the draw has no value.
 */
export function lawColumns(
  law: Law,
  parameters: readonly Float64Array[],
  { window = false, whole = false, nearest = false }: LawColumnsOptions = {},
): LawColumns {
  const row = lawRow(law, parameters, window, whole && law.kind === 'continuous', nearest);
  const { values, cut } = row;
  const rounds = row.rounds;
  /** The normal number below which as much lies as below x, for the draw that is loaded. */
  const normalAt = (x: number) => {
    const [a, b, c, d] = values;
    const between = (from: number, to: number) =>
      massBetween(law, window ? cut : undefined, from, to, a, b, c, d);
    const below = between(-Infinity, x);
    // Reckoned from the nearer tail, where small shares are not lost.
    return below < 0.5 ? standardNormalQuantile(below) : -standardNormalQuantile(between(x, Infinity));
  };

  return {
    fromNormal(out, z, count) {
      const direct = window ? undefined : OF_NORMAL[law.name];
      if (direct) {
        direct(out, z, parameters, count);
        if (rounds) for (let i = 0; i < count; i++) out[i] = Math.round(out[i]);
        return;
      }
      if (count >= WORTH_A_TABLE && !window && sameThroughout(parameters, count)) {
        const table = row.load(0)
          ? quantileTable(law, values[0], values[1], values[2], values[3])
          : undefined;
        if (table) {
          table(out, z, count);
          if (rounds) for (let i = 0; i < count; i++) out[i] = Math.round(out[i]);
          return;
        }
      }
      for (let i = 0; i < count; i++) {
        if (!row.load(i)) {
          out[i] = Number.NaN;
          continue;
        }
        const [a, b, c, d] = values;
        const x = window
          ? truncatedQuantile(law, cut, standardNormalCdf(z[i]), a, b, c, d, standardNormalCdf(-z[i]))
          : quantileAt(law, z[i], a, b, c, d);
        out[i] = rounds ? Math.round(x) : x;
      }
    },

    toNormal(low, high, x, count) {
      const half = rounds ? 0.5 : 0;
      const isWhole = rounds || law.kind === 'discrete';
      for (let i = 0; i < count; i++) {
        if (!row.load(i)) {
          low[i] = high[i] = Number.NaN;
          continue;
        }
        high[i] = normalAt(x[i] + half);
        low[i] = isWhole ? normalAt(x[i] - (half || 1)) : high[i];
      }
    },

    draw(out, source, count) {
      for (let i = 0; i < count; i++) {
        if (!row.load(i)) {
          out[i] = Number.NaN;
          continue;
        }
        const [a, b, c, d] = values;
        const x = window
          ? truncatedQuantile(law, cut, source.uniform(), a, b, c, d)
          : law.draw(source, a, b, c, d);
        out[i] = rounds ? Math.round(x) : x;
      }
    },

    addLogDensity(sum, x, count) {
      for (let i = 0; i < count; i++) {
        if (!row.load(i)) {
          sum[i] = Number.NaN;
          continue;
        }
        const [a, b, c, d] = values;
        if (rounds)
          sum[i] += Math.log(massBetween(law, window ? cut : undefined, x[i] - 0.5, x[i] + 0.5, a, b, c, d));
        else
          sum[i] += window
            ? truncatedLogDensity(law, cut, x[i], a, b, c, d)
            : law.logDensity(x[i], a, b, c, d);
      }
    },

    cdf(out, x, count) {
      for (let i = 0; i < count; i++) {
        if (!row.load(i)) {
          out[i] = Number.NaN;
          continue;
        }
        const [a, b, c, d] = values;
        out[i] = massBetween(
          law,
          window ? cut : undefined,
          -Infinity,
          rounds ? Math.floor(x[i]) + 0.5 : x[i],
          a,
          b,
          c,
          d,
        );
      }
    },
  };
}

interface LawRow {
  values: Float64Array;
  cut: Window;
  /** Values are rounded to whole numbers. */
  rounds: boolean;
  /** Puts the parameters of a draw into `values` and measures its window; false when they make no law. */
  load(i: number): boolean;
}

/** A smaller part of a law has no digits from which to tell what lies in it. */
const LEAST_MASS = 1e-300;

/** One record for all draws, so that none costs an object. Draws with equal parameters are checked once. */
export function lawRow(
  law: Law,
  parameters: readonly Float64Array[],
  window: boolean,
  rounds: boolean,
  nearest = false,
): LawRow {
  const [first, second, third, fourth, lower, upper] = parameters;
  const given = new Float64Array(6).fill(Number.NaN);
  const values = new Float64Array(4);
  const cut: Window = { lower: 0, upper: 0, below: 0, above: 0, mass: 0 };
  const uniform = law.name === 'Uniform';
  let usable = false;

  return {
    values,
    cut,
    rounds,
    load(i) {
      if (
        first[i] === given[0] &&
        second[i] === given[1] &&
        third[i] === given[2] &&
        fourth[i] === given[3] &&
        (!window || (lower[i] === given[4] && upper[i] === given[5]))
      ) {
        return usable;
      }
      given[0] = values[0] = first[i];
      given[1] = values[1] = second[i];
      given[2] = values[2] = third[i];
      given[3] = values[3] = fourth[i];
      if (rounds && uniform) {
        // a … b are equally likely, so both ends get a whole share.
        values[0] = Math.ceil(first[i]) - 0.5;
        values[1] = Math.floor(second[i]) + 0.5;
      }
      usable = law.check(values[0], values[1], values[2], values[3]) === null;
      if (window) {
        given[4] = lower[i];
        given[5] = upper[i];
        const half = rounds ? 0.5 : 0;
        const [a, b, c, d] = values;
        if (
          usable &&
          !(measureWindow(cut, law, lower[i] - half, upper[i] + half, a, b, c, d).mass > LEAST_MASS)
        ) {
          usable = nearest;
          // The lower bound of a count lies below the first whole number.
          const least = law.kind === 'discrete' ? Math.floor(lower[i]) + 1 : lower[i];
          const end = Math.min(upper[i], Math.max(least, law.quantile(0.5, a, b, c, d)));
          Object.assign(cut, { lower: end, upper: end, below: 0, above: 0, mass: 1 });
        }
      }
      return usable;
    },
  };
}

type DirectDraws = (
  out: Float64Array,
  z: Float64Array,
  parameters: readonly Float64Array[],
  count: number,
) => void;

/** Laws that are formulas of a normal draw. */
const OF_NORMAL: Record<string, DirectDraws | undefined> = {
  Normal(out, z, [mean, variance], count) {
    for (let i = 0; i < count; i++) {
      out[i] = variance[i] > 0 ? mean[i] + Math.sqrt(variance[i]) * z[i] : Number.NaN;
    }
  },
  LogNormal(out, z, [mean, deviation], count) {
    for (let i = 0; i < count; i++) {
      out[i] = deviation[i] > 0 ? Math.exp(mean[i] + deviation[i] * z[i]) : Number.NaN;
    }
  },
};

function sameThroughout(columns: readonly Float64Array[], count: number) {
  return columns.every((column) => {
    for (let i = 1; i < count; i++) if (column[i] !== column[0]) return false;
    return true;
  });
}
