import { quantileOf } from './fitChecks';
import type { FittedRow } from './fittedRows';

/** Places at which survival curves are held against each other. */
const PLACES = 60;

interface Unit {
  time: number;
  failed: boolean;
}

/** Units still working, in the data and in fleets that the network would make; `lives`: by unit, of each fleet. */
export function survivalOf(group: string, rows: readonly FittedRow[], lives: readonly Float64Array[]) {
  const units = rows.map(({ value, open }): Unit => ({ time: value, failed: !open }));
  const longest = Math.max(...units.map(({ time }) => time));
  // Who still works was watched until then; the others would have been until the end.
  const limits = units.map(({ time, failed }) => (failed ? longest : time));
  const fleets = Array.from({ length: lives[0].length }, (_, fleet) =>
    units.map((_unit, i): Unit => {
      const life = lives[i][fleet];
      return { time: Math.min(life, limits[i]), failed: life <= limits[i] };
    }),
  );
  const times = [...new Set(units.filter(({ failed }) => failed).map(({ time }) => time))].sort(
    (a, b) => a - b,
  );
  const own = stillWorking(units, times);
  const made = fleets.map((fleet) => stillWorking(fleet, times));
  const failures = units.filter(({ failed }) => failed).length;
  const grid = Array.from({ length: PLACES }, (_, i) => ((i + 1) * longest) / PLACES);
  const [{ law }] = rows;
  const misfit = (curve: { share: number }[], fleet: number) =>
    curve.reduce((most, { share }, i) => Math.max(most, Math.abs(share - (1 - law.cdf(grid[i], fleet)))), 0);
  const seen = stillWorking(units, grid);
  const points = times.map((time, i) => {
    const { share, error } = own[i];
    const fitted = Float64Array.from(made, (each) => each[i].share).sort();
    return {
      time,
      observed: share,
      observedLo: Math.max(0, share - 1.96 * error),
      observedHi: Math.min(1, share + 1.96 * error),
      fitted: quantileOf(fitted, 0.5),
      fittedLo: quantileOf(fitted, 0.025),
      fittedHi: quantileOf(fitted, 0.975),
    };
  });
  return {
    plot: {
      ...(group && { group }),
      units: units.length,
      failures,
      censored: units.length - failures,
      points,
    },
    failures: {
      observed: failures,
      made: fleets.map((fleet) => fleet.filter(({ failed }) => failed).length),
    },
    /** The largest distance between each curve and the survival that its parameters say, by fleet. */
    misfit: {
      observed: fleets.map((_, fleet) => misfit(seen, fleet)),
      made: fleets.map((fleet, i) => misfit(stillWorking(fleet, grid), i)),
    },
    total: { observed: totalTime(units), made: fleets.map(totalTime) },
  };
}

function totalTime(units: Unit[]) {
  return units.reduce((sum, { time }) => sum + time, 0);
}

/** Kaplan and Meier's curve: the product of the shares that outlive each failure, with Greenwood's error. */
function stillWorking(units: Unit[], times: number[]) {
  const sorted = [...units].sort((a, b) => a.time - b.time || Number(b.failed) - Number(a.failed));
  let [share, sum, at] = [1, 0, 0];
  return times.map((time) => {
    while (at < sorted.length && sorted[at].time <= time) {
      const left = sorted.length - at;
      if (sorted[at].failed) {
        share *= 1 - 1 / left;
        if (left > 1) sum += 1 / (left * (left - 1));
      }
      at++;
    }
    return { share, error: share * Math.sqrt(sum) };
  });
}
