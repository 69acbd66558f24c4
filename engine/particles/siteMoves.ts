import type { RandomStream } from '../numeric/random';
import type { Target } from './moves';
import { calculate, isLoose, type Population } from './population';
import type { Draws } from './sampling';
import type { Step } from './steps';

/** A variable that moves alone, with what follows it and what keeps its value; positions of steps. */
interface Site {
  follows: number[];
  keeps: number[];
  /** How far it moves, as a share of how far its draws lie apart. */
  stride: number;
}

/** Variables that more than so many follow are left to the common moves, unless some can keep their values. */
const MOST_FOLLOWING = 4;
/** Of a weight beyond this, changes leave too few digits behind. */
const MOST_CHANGED = 1e8;

/**
 * Moves the variables of a population one after another (Metropolis within Gibbs). `proposed` lends its columns. What stands
 * below follows by its noise or keeps its value: the non-centred or the centred form of a hierarchical model.
 */
export function siteMoves(
  steps: Step[],
  population: Population,
  proposed: Population,
  random: RandomStream,
): (target: Target, moved: Uint8Array) => void {
  const { draws, noise, coordinates } = population;
  const { count, stop } = draws;
  const sites = coordinates.length > 1 ? sitesOf(steps) : [];
  const stale = new Set<number>();
  const shares = new Float64Array(count);
  const chances = new Float64Array(count);
  const added = new Float64Array(count);
  const before = localDraws(draws);
  const after = localDraws(draws);

  const refresh = (position: number) => {
    if (!stale.delete(position)) return;
    random.fillUniform(shares);
    steps[position].keeping!()!.findNoise(noise[position][0], draws, shares);
  };

  return (target, moved) => {
    let isCoarse = false;
    for (const site of sites) {
      stop.check();
      const [own] = site.follows;
      for (const position of site.follows) refresh(position);
      const bonus = new Float64Array(count);
      noise[own].forEach((column, k) => {
        random.fillNormal(added);
        propose(column, proposed.noise[own][k], added, site.stride, bonus);
      });
      const lent = draws.columns.slice();
      for (const position of site.follows) {
        const { index } = steps[position].variable;
        lent[index] = proposed.draws.columns[index];
      }
      before.columns = draws.columns;
      after.columns = lent;
      for (const side of [before, after]) {
        side.weight.fill(0);
        side.outside.fill(0);
        side.kept.fill(0);
        for (const position of site.follows) {
          steps[position].run(
            side,
            side === after && position === own ? proposed.noise[own] : noise[position],
          );
        }
        for (const position of site.keeps) steps[position].keeping!()!.addLogLikelihood(side.kept, side);
      }
      const [now, then] = [target(before), target(after)];
      random.fillUniform(chances);
      let accepted = 0;
      const takes = new Uint8Array(count);
      for (let i = 0; i < count; i++) {
        const gain = then[i] - now[i] + after.kept[i] - before.kept[i] + bonus[i];
        if (!(Math.log(chances[i]) < gain)) continue;
        takes[i] = moved[i] = 1;
        accepted++;
        isCoarse ||= Math.abs(draws.weight[i]) > MOST_CHANGED;
        draws.weight[i] += after.weight[i] - before.weight[i];
        // Rounding must not leave a draw outside.
        const outside = draws.outside[i] + after.outside[i] - before.outside[i];
        draws.outside[i] = outside > 1e-9 ? outside : 0;
      }
      for (const position of site.follows) {
        const { index } = steps[position].variable;
        const [to, from] = [draws.columns[index], lent[index]];
        take(to.numbers, from.numbers, takes);
        if (to.states && to.states !== to.numbers) take(to.states, from.states!, takes);
      }
      noise[own].forEach((column, k) => {
        take(column, proposed.noise[own][k], takes);
      });
      for (const position of site.keeps) stale.add(position);
      site.stride = Math.min(1, Math.max(0.01, site.stride * Math.exp((accepted / count - 0.4) / 2)));
    }
    for (const position of [...stale]) refresh(position);
    if (isCoarse) calculate(population, steps);
  };
}

/** About so many columns are gone through to calculate a variable. */
export function columnsOf({ reads }: Step): number {
  return 1 + reads.length;
}

/** The same for moving all variables one after another. */
export function columnsMoved(steps: Step[]): number {
  return sitesOf(steps).reduce((sum, { follows, keeps }) => {
    const calculated = [...follows, ...keeps].reduce((all, at) => all + columnsOf(steps[at]), 0);
    return sum + 2 * calculated + PROPOSED;
  }, 0);
}

/** Columns that it takes to propose values of one variable and to choose among them. */
const PROPOSED = 8;

/** The same draws with weights of their own, for what one site changes. */
function localDraws(draws: Draws): Draws & { kept: Float64Array } {
  const { count } = draws;
  return {
    ...draws,
    weight: new Float64Array(count),
    outside: new Float64Array(count),
    kept: new Float64Array(count),
  };
}

function take(to: Float64Array, from: Float64Array, takes: Uint8Array) {
  for (let i = 0; i < takes.length; i++) if (takes[i]) to[i] = from[i];
}

/** A step that leaves the normal law of the draws' own mean and spread as it is; `bonus`: what the way there adds. */
function propose(
  from: Float64Array,
  to: Float64Array,
  added: Float64Array,
  stride: number,
  bonus: Float64Array,
) {
  const count = from.length;
  const mean = from.reduce((sum, each) => sum + each, 0) / count;
  const spread = 1.5 * Math.sqrt(from.reduce((sum, each) => sum + (each - mean) ** 2, 0) / count + 1e-10);
  const kept = Math.sqrt(1 - stride * stride);
  for (let i = 0; i < count; i++) {
    const place = (from[i] - mean) / spread;
    const next = kept * place + stride * added[i];
    to[i] = mean + spread * next;
    bonus[i] += 0.5 * (next * next - to[i] * to[i] - place * place + from[i] * from[i]);
  }
}

/**
 * Values that hang on a variable can keep their places when it moves, or follow it. The first is fast where they are
 * well known, the second where they are not, so both are done.
 */
function sitesOf(steps: Step[]): Site[] {
  return steps.flatMap((step, own) => {
    if (!step.noises || step.apart || isLoose(steps, own)) return [];
    const following = siteOf(steps, own, false);
    if (!following) return [];
    const keeping = siteOf(steps, own, true)!;
    if (keeping.keeps.length) return [keeping, following];
    return following.follows.length <= MOST_FOLLOWING ? [following] : [];
  });
}

/** Nothing where something below is apart: it takes long, or other draws. */
function siteOf(steps: Step[], own: number, keeping: boolean): Site | undefined {
  const changed = new Set([steps[own].variable.index]);
  const site: Site = { follows: [own], keeps: [], stride: 0.9 };
  for (let position = own + 1; position < steps.length; position++) {
    const step = steps[position];
    if (!step.reads.some((each) => changed.has(each))) continue;
    if (step.apart) return undefined;
    if (keeping && step.keeping?.()) site.keeps.push(position);
    else {
      site.follows.push(position);
      changed.add(step.variable.index);
    }
  }
  return site;
}
