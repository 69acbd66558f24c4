import type { ExactForm } from '../../common/document/resultTypes';
import type { Law } from '../../common/laws/lawTypes';
import type { Variable } from '../document/networkModel';
import { closedForm } from '../exact/closedLaws';
import type { BatchFunction } from '../numeric/optimise';
import { type RandomKey, type RandomStream, randomStream } from '../numeric/random';
import { calculate, emptyPopulation, isLoose, renewNoise, type Surroundings } from '../particles/population';
import { type RowLaws, rowLaws } from '../particles/rowLaws';
import { columnsFor, constantValue, type Sampling, valuesOf } from '../particles/sampling';
import type { Step } from '../particles/steps';
import { logLikelihoods } from '../particles/temper';
import type { Stop } from '../work/stop';
import { MOST_ON_GRID } from './gridDraws';
import { mergedData } from './mergedData';
import { columnsOf, posteriorPlaces, type Sought, seek } from './posteriorPlaces';

/** Cells of columns that are calculated at once. */
const CELLS_AT_ONCE = 4_000_000;
const PILOT = 2000;
/** Random numbers of the places drawn, and of the search for them. */
const [PLACES, SEARCH] = [-4, -6];

/** Parameters and data that belong together, with what the data leave of the parameters. */
export interface SolvedPart {
  /** Parameters that are neither closed nor certain. */
  dimensions: number;
  /** Variables whose law is known once those parameters are. */
  learned: number[];
  /** Without such parameters: the laws themselves. */
  forms: Map<number, ExactForm>;
  /** Joint draws of equal weight, with the logarithm of the evidence that they show. */
  draw(
    count: number,
    key: RandomKey,
  ): {
    columns: Map<number, Float64Array>;
    logEvidence: number;
    /** How many independent draws these are worth. */
    effective: number;
  };
}

/** Nothing where draws around the posterior's highest place don't do it justice. */
export function solvedPart(
  sampling: Sampling,
  every: Step[],
  constants: { variable: Variable; value: number }[],
  stop: Stop,
): SolvedPart | undefined {
  const steps = mergedData(sampling, every);
  const atOnce = Math.max(64, Math.min(8192, Math.floor(CELLS_AT_ONCE / (steps.length + 1))));
  const shared: Surroundings['shared'] = [];
  const alike = new Map<number, Float64Array>();
  for (const { variable, value } of constants) {
    if (!alike.has(value)) alike.set(value, new Float64Array(atOnce).fill(value));
    shared[variable.index] = columnsFor(sampling.group, variable, alike.get(value)!);
  }
  const around = (key: RandomKey): Surroundings => ({ sampling, shared, key, stop, first: 0 });
  const [{ variable: head }] = steps;
  const free = steps.filter((step, i) => step.noises && !isLoose(steps, i));
  const dimensions = free.reduce((sum, { noises }) => sum + noises, 0);
  const learned = steps.flatMap((step) => (step.learned ? [step.variable.index] : []));

  /** Calculates draws at given places, piece by piece; without a key only what they weigh. */
  const runner =
    (centred: ReadonlyMap<Step, Centring>) =>
    (
      places: readonly Float64Array[],
      count: number,
      key?: RandomKey,
      take?: (first: number, population: ReturnType<typeof emptyPopulation>) => void,
      own = steps,
    ) => {
      const weights = new Float64Array(count);
      for (let first = 0; first < count; first += atOnce) {
        const size = Math.min(atOnce, count - first);
        const population = emptyPopulation(own, size, around(key ?? { seed: 0 }));
        population.draws.weighing = !take;
        if (key) renewNoise(population, own, first / atOnce);
        let place = 0;
        own.forEach((step, i) => {
          if (free.includes(step))
            for (const column of population.noise[i])
              column.set(places[place++].subarray(first, first + size));
        });
        if (!centred.size) calculate(population, own);
        else {
          stop.check();
          own.forEach((step, i) => {
            const centring = centred.get(step);
            if (centring) centring.run(population.draws, population.noise[i][0]);
            else step.run(population.draws, population.noise[i]);
          });
        }
        weights.set(logLikelihoods(population.draws), first);
        take?.(first, population);
      }
      return weights;
    };

  const plain = runner(new Map());
  const random = randomStream({ seed: 0, node: head.index, purpose: SEARCH });
  let run = plain;
  let sought: Sought | undefined;
  if (dimensions) {
    const start =
      dimensions > MOST_ON_GRID ? firstPlace(plain, dimensions, random) : new Float64Array(dimensions);
    if (!start) return undefined;
    sought = seek(plain, start, random, stop, { terms: 4 * steps.length });
    // Where the data say much of each group, its parameter is better sought by its value than by its place in a law
    // that is itself uncertain.
    const centred = new Map(free.flatMap((step) => centringOf(sampling, step, free) ?? []));
    if (dimensions > MOST_ON_GRID && centred.size && !(sought && sought.worth > 0.5)) {
      const other = runner(centred);
      const values = start.slice();
      plain(
        Array.from(start, (each) => Float64Array.of(each)),
        1,
        { seed: 0 },
        (_, { draws }) => {
          free.forEach((step, k) => {
            const centring = centred.get(step);
            if (centring) values[k] = centring.placeOf(valuesOf(draws.columns[step.variable.index])[0]);
          });
        },
      );
      const found = seek(other, values, random, stop, { terms: 4 * steps.length });
      if (found && !(sought && sought.worth >= found.worth)) [run, sought] = [other, found];
    }
    if (!sought) return undefined;
  }

  return {
    dimensions,
    learned,
    forms: dimensions ? new Map() : formsOf(steps, around({ seed: 0 })),
    draw(count, key) {
      const stream = randomStream({ ...key, node: head.index, purpose: PLACES });
      const found = sought && posteriorPlaces(sought, dimensions, count, stream);
      const wanted = steps.filter(({ variable }) => constantValue(sampling, variable) === undefined);
      const columns = new Map(wanted.map(({ variable }) => [variable.index, new Float64Array(count)]));
      const take = (first: number, { draws }: ReturnType<typeof emptyPopulation>) => {
        for (const [index, column] of columns) column.set(valuesOf(draws.columns[index]), first);
      };
      // The places are chosen already, so the data need not be weighed again.
      const weights = run(found?.places ?? [], count, key, take, found ? wanted : steps);
      return {
        columns,
        logEvidence: found ? found.logEvidence : weights[0],
        effective: found?.effective ?? count,
      };
    },
  };
}

/** The best of some places that the priors find likely. */
function firstPlace(likelihood: BatchFunction, dimensions: number, random: RandomStream) {
  const places = columnsOf(dimensions, PILOT);
  for (const column of places) {
    random.fillNormal(column);
    column[0] = 0;
  }
  const values = likelihood(places, PILOT);
  for (const column of places) for (let i = 0; i < PILOT; i++) values[i] -= 0.5 * column[i] ** 2;
  let best = 0;
  for (let i = 1; i < PILOT; i++) if (values[i] > values[best]) best = i;
  return values[best] > -Infinity ? Float64Array.from(places, (column) => column[best]) : undefined;
}

/** A parameter found by its value, in place of the share of its law that lies below. */
interface Centring {
  /** Takes values on a line without ends, and weighs them by the law against a standard normal one. */
  run(draws: Parameters<Step['run']>[0], places: Float64Array): void;
  placeOf(value: number): number;
}

const LINES = {
  real: { valueOf: (u: number) => u, placeOf: (x: number) => x, logSlope: () => 0 },
  positive: { valueOf: Math.exp, placeOf: Math.log, logSlope: (u: number) => u },
};

/** For a parameter whose law depends on others that are sought too. */
function centringOf(sampling: Sampling, step: Step, free: Step[]): [[Step, Centring]] | undefined {
  const { variable } = step;
  const uncertain = free.some(
    (other) => other !== step && dependsOn(sampling, variable, other.variable.index),
  );
  const laws: RowLaws | undefined = uncertain ? rowLaws(sampling, variable) : undefined;
  const line = laws?.laws.length === 1 && laws.laws[0].line && LINES[laws.laws[0].line];
  if (!laws || !line || laws.whole || sampling.known[variable.index].ranges) return undefined;
  const [law]: Law[] = laws.laws;
  return [
    [
      step,
      {
        placeOf: line.placeOf,
        run({ columns, count, weight }, places) {
          const out = valuesOf(columns[variable.index]);
          laws.calculate(
            variable.parents.map((parent) => columns[parent]),
            count,
          );
          for (let i = 0; i < count; i++) {
            const u = places[i];
            out[i] = line.valueOf(u);
            const usable = laws.load(i) >= 0 && !laws.window();
            const [a, b, c, d] = laws.values;
            weight[i] += usable
              ? law.logDensity(out[i], a, b, c, d) +
                line.logSlope(u) +
                0.5 * u * u +
                0.5 * Math.log(2 * Math.PI)
              : Number.NaN;
          }
        },
      },
    ],
  ];
}

function dependsOn(sampling: Sampling, { parents }: Variable, index: number): boolean {
  return parents.some(
    (parent) => parent === index || dependsOn(sampling, sampling.group.variables[parent], index),
  );
}

/** The laws that findings leave of single variables. */
function formsOf(steps: Step[], around: Surroundings): Map<number, ExactForm> {
  const { draws, noise } = emptyPopulation(steps, 1, around);
  const forms = new Map<number, ExactForm>();
  for (const [i, step] of steps.entries()) {
    const found = step.learned?.(draws);
    if (!found) {
      // Findings may be read through it, as those on a prediction are through its number of trials.
      step.run(draws, noise[i]);
      continue;
    }
    const values = found.parameters.map(([value]) => value);
    const form = closedForm([{ law: found.law, values, weight: 1 }], false);
    if (form) forms.set(step.variable.index, form);
  }
  return forms;
}
