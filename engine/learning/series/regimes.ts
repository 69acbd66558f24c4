/*
 * Builds models of a series in which a hidden regime sets the level and spread of each value. The
 * parameters lie in one flat array, which read turns into levels, spreads and chances to stay. The
 * forward pass over the rows is the base of the likelihood, the smoothed chances, the likeliest
 * path, the one-step draws and the forecasts. With switching it also fills the gaps map of the
 * object it is given, row by row; density and valueIn look missing values up there, so the pass
 * must have gone by the rows they ask about.
 */
import { keptFor } from '../../../common/lists/keptFor';
import type { RandomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import { type Ahead, freely } from './ahead';
import { placed, type SeriesMaker, type SeriesParameter, short, spread } from './seriesModel';

/** What is known of how far a value lies from the level of its regime. */
interface Distance {
  /**
   * Measured from the regime's level, not from 0; a known value has variance 0.
   */
  mean: number;
  variance: number;
}

/**
 * Hidden regimes that last for a while, each with values of its own; with `switching` what is left of the last value's
 * distance from its regime's level stays too. One figure of the regimes is kept in order, so that they keep their names.
 * In the books: a hidden Markov model, and a Markov-switching autoregression (Hamilton, 1989).
 */
const regimes =
  (switching: boolean): SeriesMaker =>
  (spec, data) => {
    const { values, mean, deviation, horizon } = data;
    const [series] = values;
    const count = Math.max(2, Math.min(4, Math.round(spec.states ?? 2)));
    const isCount = spec.emission === 'poisson' && !switching;
    if (isCount && series.some((value) => !Number.isNaN(value) && !(value >= 0 && Number.isInteger(value))))
      throw new Refusal('Counts must be whole numbers, 0 or more.');
    const shared = !!spec.sharedSpread && !isCount;
    // Regimes can be ordered by spread only if each has its own. With a shared spread or counts
    // the levels are ordered instead, whatever the spec asks.
    const bySpread = spec.orderBy === 'spread' && !shared && !isCount;
    const each = <T>(make: (k: number) => T) => Array.from({ length: count }, (_, k) => make(k));

    const levels = each((k): SeriesParameter => {
      const id = `${isCount ? 'rate' : 'mu'}_${k + 1}`;
      const name = `${isCount ? 'Rate' : 'Level'} of regime ${k + 1}`;
      // The law shown is for the level itself, while `law` below may be for its rise over the
      // regime before. It belongs to the summed values that shown returns.
      const shownLaw = isCount
        ? `Gamma(1, ${short(mean + 0.1)})`
        : `Normal(${placed(mean, deviation)}, ${short(4 * deviation ** 2)})`;
      const free = bySpread || k === 0;
      // The first rate is a value, the later ones are rises, so all are positive and the rates
      // ascend. With two regimes and a mean of 9.9 the laws are Exponential(0.2) for the first and
      // Exponential(0.1) for the rise.
      if (isCount)
        return {
          id,
          name,
          support: 'positive',
          law: `Exponential(${short((count / 2 / (mean + 0.1)) * (k ? 1 : 2))})`,
          shownLaw,
        };
      if (!free)
        return { id, name, support: 'positive', law: `Exponential(${short(1 / deviation)})`, shownLaw };
      // When levels are ordered the first is the lowest, so its law is centred one deviation below
      // the mean.
      const start = bySpread ? mean : mean - deviation;
      return {
        id,
        name,
        support: 'real',
        law: `Normal(${placed(start, deviation)}, ${short(4 * deviation ** 2)})`,
        shownLaw,
      };
    });
    // Ordered by spread, the later figures are rises too, which is why their shown law differs
    // from the one used. Counts have no spread parameter at all.
    const spreads: SeriesParameter[] = isCount
      ? []
      : shared
        ? [spread('sigma', 'Noise (σ)', 3 * deviation)]
        : each((k) =>
            bySpread
              ? {
                  id: `sigma_${k + 1}`,
                  name: `Noise of regime ${k + 1} (σ)`,
                  support: 'positive' as const,
                  law: `Exponential(${short(1.5 / deviation)})`,
                  shownLaw: `Uniform(0.0, ${short(3 * deviation)})`,
                }
              : spread(`sigma_${k + 1}`, `Noise of regime ${k + 1} (σ)`, 3 * deviation),
          );
    const stays = each(
      (k): SeriesParameter => ({
        id: `stay_${k + 1}`,
        name: `Chance to stay in regime ${k + 1}`,
        support: 'unit',
        law: 'Beta(9, 1, 0, 1)',
      }),
    );
    const phi: SeriesParameter[] = switching
      ? [{ id: 'phi', name: 'Persistence (φ)', support: 'real', law: 'Uniform(-1.0, 1.0)' }]
      : [];
    // read, shown and the offsets in them rely on this order: levels, spreads, stays, then phi.
    const parameters = [...levels, ...spreads, ...stays, ...phi];

    const read = (own: ArrayLike<number>) => {
      const level = Array.from({ length: count }, (_, k) => own[k]);
      // Rises become levels by adding up: 2 and 3 stand for the levels 2 and 5. Without a fixed
      // order, swapping two regimes would describe the same series.
      if (!bySpread) for (let k = 1; k < count; k++) level[k] += level[k - 1];
      const sigma = each((k) => (isCount ? 0 : own[count + (shared ? 0 : k)]));
      if (bySpread) for (let k = 1; k < count; k++) sigma[k] += sigma[k - 1];
      const from = count + spreads.length;
      const phi = switching ? own[from + count] : 0;
      // Each call makes a new gaps map, so what one forward pass notes for missing values never
      // mixes with another set of parameters.
      return { level, sigma, stay: each((k) => own[from + k]), phi, gaps: new Map<number, Distance[]>() };
    };
    type Found = ReturnType<typeof read>;
    // What is left after staying is split evenly: with three regimes and a chance of 0.9 to stay,
    // each other regime gets 0.05.
    const move = ({ stay }: Pick<Found, 'stay'>, from: number, to: number) =>
      from === to ? stay[from] : (1 - stay[from]) / (count - 1);
    const density = (
      { level, sigma, phi: share, gaps }: Found,
      row: number,
      state: number,
      before: number,
    ) => {
      const value = series[row];
      // A missing value says nothing about the regime, so it leaves the chances as the moves made
      // them.
      if (Number.isNaN(value)) return 1;
      // Without the count's factorial, as for all counts.
      if (isCount) return Math.exp(value * Math.log(level[state]) - level[state]);
      const last = switching && row ? series[row - 1] : Number.NaN;
      const gap = gaps.get(row - 1)?.[before];
      // In the first row there is no distance to carry over. With a share of 0.5, a last value of
      // 12 in a regime at 10 moves the centre of a regime at 20 to 21.
      const rest = gap ? gap.mean : Number.isNaN(last) ? 0 : last - level[before];
      // The doubt about a missing last value widens the spread, by the part of it that carries
      // over.
      const spread = gap ? Math.sqrt(sigma[state] ** 2 + share ** 2 * gap.variance) : sigma[state];
      const z = (value - level[state] - share * rest) / spread;
      return Math.exp(-0.5 * z * z) / spread / Math.sqrt(2 * Math.PI);
    };
    /** What is known of a missing value's distance from its regime's level: it keeps a part of the one before. */
    const distancesAt = (found: Found, row: number, chances: number[]) =>
      each((to): Distance => {
        const { level, sigma, phi: share, gaps } = found;
        // The weights of the regimes the row may have come from. Dividing by their sum gives their
        // chances, given that the row is in `to`.
        const ways = each((from) => chances[from] * move(found, from, to));
        const all = ways.reduce((a, b) => a + b, 0);
        const last = row ? series[row - 1] : Number.NaN;
        const before = each(
          (from) => gaps.get(row - 1)?.[from] ?? { mean: row ? last - level[from] : 0, variance: 0 },
        );
        const average = (of: (distance: Distance) => number) =>
          ways.reduce((sum, way, from) => sum + (way / all) * of(before[from]), 0);
        const mean = average((distance) => distance.mean);
        // The variance of a mixture: the variances within plus the scatter of the means. Equal
        // ways with known distances 2 and 4 give mean 3 and variance 1; a share of 0.5 and a noise
        // of 1 turn these into 1.5 and 1.25. One mean and variance stand for the whole mixture
        // from here on.
        const variance = average((distance) => distance.variance + (distance.mean - mean) ** 2);
        return { mean: share * mean, variance: share ** 2 * variance + sigma[to] ** 2 };
      });
    /** The forward algorithm: the chance of each regime at the end, row after row. */
    const forward = (found: Found, show?: (row: number, chances: number[]) => void) => {
      let chances = new Array<number>(count).fill(1 / count);
      let logLikelihood = 0;
      for (let row = 0; row < series.length; row++) {
        // This must come while `chances` still describes the row before, and in ascending order,
        // as a run of missing values builds on the gap just noted.
        if (switching && Number.isNaN(series[row])) found.gaps.set(row, distancesAt(found, row, chances));
        const next = new Array<number>(count).fill(0);
        for (let to = 0; to < count; to++) {
          // The first row has no move behind it: the even chances meet its density directly.
          if (!row) next[to] = chances[to] * density(found, row, to, to);
          else if (switching)
            for (let from = 0; from < count; from++)
              next[to] += chances[from] * move(found, from, to) * density(found, row, to, from);
          else {
            // Here the density does not depend on the regime before, so it is taken out of the
            // sum.
            for (let from = 0; from < count; from++) next[to] += chances[from] * move(found, from, to);
            next[to] *= density(found, row, to, to);
          }
        }
        const sum = next.reduce((a, b) => a + b, 0);
        // Written this way the test also catches NaN. The pass ends early, and `show` is not
        // called for this row or the later ones.
        if (!(sum > 0)) return { logLikelihood: -Infinity, chances };
        logLikelihood += Math.log(sum);
        // Scaling to a sum of 1 in each row keeps long series from underflowing; the factors taken
        // out live on in the logarithm.
        chances = next.map((chance) => chance / sum);
        show?.(row, chances);
      }
      return { logLikelihood, chances };
    };
    /** Forward–backward: the chance of each regime in every row, given the whole series. */
    const chancesIn = (found: Found) => {
      const regimes = found.level.map((level) => ({ level, chances: new Float64Array(series.length) }));
      // Besides the chances up to each row, this pass leaves the gaps that density needs on the
      // way back.
      forward(found, (row, chances) => {
        regimes.forEach((regime, k) => {
          regime.chances[row] = chances[k];
        });
      });
      // What the rows after each say of its regimes.
      let later = new Array<number>(count).fill(1);
      for (let row = series.length - 1; row >= 0; row--) {
        const sum = regimes.reduce((all, { chances }, k) => all + chances[row] * later[k], 0);
        regimes.forEach(({ chances }, k) => {
          chances[row] *= later[k] / sum;
        });
        if (!row) break;
        const own = each((from) =>
          later.reduce(
            (all, next, to) => all + move(found, from, to) * density(found, row, to, from) * next,
            0,
          ),
        );
        // Only the proportions matter, because each row is divided by its own sum, so the largest
        // is set to 1 against underflow.
        const most = Math.max(...own);
        later = own.map((value) => value / most);
      }
      return regimes;
    };
    /** Viterbi's algorithm: each row keeps the best way to each of its regimes, and the last one leads back. */
    const likeliestPath = (found: Found) => {
      // Called only for the gaps it fills; its result is not used.
      forward(found);
      // All regimes are equally likely at the start, so that constant is left out of the heights.
      let heights = each((k) => Math.log(density(found, 0, k, k)));
      const ways: number[][] = [];
      for (let row = 1; row < series.length; row++) {
        const before = heights;
        const height = (from: number, to: number) =>
          before[from] + Math.log(move(found, from, to)) + Math.log(density(found, row, to, from));
        // A tie keeps the lower regime, because only a strictly greater height replaces it.
        const way = each((to) =>
          each((from) => from).reduce((a, b) => (height(b, to) > height(a, to) ? b : a)),
        );
        heights = way.map((from, to) => height(from, to));
        ways.push(way);
      }
      const path = [heights.indexOf(Math.max(...heights))];
      // Each entry of `ways` names the best regime one row earlier, so the path grows from its end
      // to the front.
      for (const way of ways.reverse()) path.unshift(way[path[0]]);
      return path.map((regime) => regime + 1);
    };
    const choose = (chances: number[], uniform: number) => {
      let state = 0;
      // Chances 0.2, 0.5, 0.3 and a uniform 0.6 leave 0.4 after the first, which gives state 1.
      // Stopping at the last regime absorbs rounding in the sum.
      for (let rest = uniform; state < count - 1 && rest > chances[state]; state++) rest -= chances[state];
      return state;
    };
    /** The value of a row that was in a regime; a missing one is drawn from what the row before it says. */
    const valueIn = ({ level, gaps }: Found, row: number, state: number, random: RandomStream) => {
      const gap = gaps.get(row)?.[state];
      return gap ? level[state] + gap.mean + Math.sqrt(gap.variance) * random.normal() : series[row];
    };
    /** Draws what comes after a value in a regime. */
    const follower =
      ({ level, sigma, phi: share, ...found }: Found, random: RandomStream, ahead: Ahead) =>
      (before: number, last: number, step: number) => {
        const state = choose(
          each((to) => move(found, before, to)),
          random.uniform(),
        );
        // Without switching `last` is ignored, so a NaN from a missing final row does no harm
        // there.
        const rest = switching ? share * (last - level[before]) : 0;
        const value = isCount
          ? ahead.poisson(step, level[state])
          : ahead.normal(step, level[state] + rest, sigma[state]);
        return { state, value };
      };
    // The gaps live in `found`, so it is kept together with the chances after the last row: draw
    // needs both.
    const end = keptFor((own: Float64Array) => {
      const found = read(own);
      return { found, chances: forward(found).chances };
    });
    return {
      parameters,
      closed: [],
      hasLevel: true,
      work: series.length * count * (count + 8) * 3,
      logLikelihood: (own) => forward(read(own)).logLikelihood,
      shown(own) {
        const { level, sigma } = read(own);
        return [
          ...level,
          ...(isCount ? [] : shared ? [sigma[0]] : sigma),
          ...Array.from(own).slice(count + spreads.length),
        ];
      },
      course: (own) => ({ regimes: chancesIn(read(own)) }),
      regimePath: (own) => likeliestPath(read(own)),
      oneStep(own, random) {
        const found = read(own);
        const next = follower(found, random, freely(random));
        const drawn = new Float64Array(series.length);
        let before = new Array<number>(count).fill(1 / count);
        forward(found, (row, chances) => {
          // `before` still holds the chances after the previous row, so the draw for a row uses no
          // later value. It is replaced only after the draw.
          const state = choose(before, random.uniform());
          // With no earlier value, the level itself serves as the last one and the distance is 0.
          const last = row ? valueIn(found, row - 1, state, random) : found.level[state];
          drawn[row] = next(state, last, 1).value;
          before = chances;
        });
        return drawn;
      },
      draw(own, random, ahead = freely(random)) {
        const { found, chances } = end(own);
        let state = choose(chances, random.uniform());
        // Taken before the forecast moves `state` on, so it is the level at the end of the known
        // rows.
        const level = found.level[state];
        const next = follower(found, random, ahead);
        let last = valueIn(found, series.length - 1, state, random);
        const forecast = Float64Array.from({ length: horizon }, (_, step) => {
          // Both regime and value feed the next step, so one forecast is a single connected path.
          ({ state, value: last } = next(state, last, step + 1));
          return last;
        });
        return { closed: [], forecasts: [forecast], level };
      },
    };
  };

export const hiddenMarkov = regimes(false);
export const regimeSwitching = regimes(true);
