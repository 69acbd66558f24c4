import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { Variable } from '../document/networkModel';
import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { emptyDraws } from '../particles/particlePlan';
import { columnsFor, type Draws, readsPlace, valuesOf } from '../particles/sampling';
import { type Step, stepOf } from '../particles/steps';
import { neverStop } from '../work/stop';
import { type OriginsOf, originsOfDraws } from './givenDraws';
import type { StepModel } from './stepModel';

/** Values of the nodes that are fixed for the run: by id a column with one cell for each point. */
export type Points = ReadonlyMap<string, ParentColumns>;

export interface Parameters {
  /** Ids of the nodes whose value is certain, and those values. */
  known: ReadonlyMap<string, number>;
  uncertain: Variable[];
  /** How many standard normal numbers a point is made of. */
  dimensions: number;
  /**
   * The values at some points; `normal` holds a column for each dimension. Point i takes the given draw i with `inOrder`,
   * else one at random.
   */
  at(normal: readonly Float64Array[], count: number, inOrder?: boolean): Points;
  /** Where another network gave draws. */
  originsOf?: OriginsOf;
  /** All points that are possible with their probabilities, where there are few. */
  listed?: { points: Points; weights: Float64Array };
}

/** Sets these random numbers apart from all others. */
const POINTS = 1006;
/** More combinations than this are sampled. */
const MOST_LISTED = 1024;

export function parametersOf(model: StepModel): Parameters {
  const { sampling, fixed } = model.slices[0];
  const { group } = sampling;
  const prior = model.plan.particlePrior;
  const drawn = new Map(
    (prior?.names ?? []).map((id, place) => [id, Float64Array.from(prior!.draws, (row) => row[place])]),
  );
  const draws = prior?.draws.length ?? 0;
  const isDrawn = ({ node }: Variable) => drawn.has(node.id);
  const steps = new Map(
    fixed.filter((variable) => !isDrawn(variable)).map((variable) => [variable, stepOf(sampling, variable)]),
  );

  const certain = new Set<number>();
  for (const variable of fixed) {
    const values = drawn.get(variable.node.id);
    const single = values ? values.every((value) => value === values[0]) : isDetermined(steps.get(variable)!);
    if (single && (values || variable.parents.every((parent) => certain.has(parent))))
      certain.add(variable.index);
  }
  const uncertain = fixed.filter(({ index }) => !certain.has(index));
  const chosen = uncertain.some(isDrawn);

  const run = (
    count: number,
    rows: ArrayLike<number>,
    noiseOf: (step: Step, noises: number) => Float64Array[],
  ) => {
    const place: Draws = emptyDraws(count, { seed: 0 }, neverStop, 0);
    for (const variable of fixed) {
      const columns = columnsFor(group, variable, new Float64Array(count));
      place.columns[variable.index] = columns;
      const given = drawn.get(variable.node.id);
      const step = steps.get(variable);
      if (given) for (let i = 0; i < count; i++) valuesOf(columns)[i] = given[rows[i]];
      else step!.run(place, noiseOf(step!, step!.noises));
    }
    return new Map(fixed.map(({ index, node }) => [node.id, place.columns[index]]));
  };
  const noNoise = (count: number) => (_: Step, noises: number) =>
    Array.from({ length: noises }, () => new Float64Array(count));
  const single = run(1, [0], noNoise(1));
  const known = new Map(
    fixed
      .filter(({ index }) => certain.has(index))
      .map(({ node }) => [node.id, valuesOf(single.get(node.id)!)[0]]),
  );

  const noisy = uncertain.filter((variable) => !isDrawn(variable) && steps.get(variable)!.noises > 0);
  const dimensions = noisy.reduce((sum, variable) => sum + steps.get(variable)!.noises, chosen ? 1 : 0);
  return {
    known,
    uncertain,
    dimensions,
    at(normal, count, inOrder) {
      const rows = new Int32Array(count);
      if (chosen)
        for (let i = 0; i < count; i++)
          rows[i] = inOrder ? i : Math.floor(standardNormalCdf(normal[0][i]) * draws);
      let next = chosen ? 1 : 0;
      return run(count, rows, (_, noises) => normal.slice(next, (next += noises)));
    },
    listed: listedPoints(),
    ...(chosen && { originsOf: originsOfDraws(prior!, new Set(fixed.map(({ node }) => node.id))) }),
  };

  /** The draws that are given, times the states of nodes that have nothing but states above them. */
  function listedPoints(): Parameters['listed'] {
    const sizes = noisy.map((variable) =>
      readsPlace(group, variable) ? Infinity : (variable.node.states?.labels.length ?? Infinity),
    );
    const count = sizes.reduce((product, size) => product * size, chosen ? draws : 1);
    if (!(count <= MOST_LISTED)) return undefined;
    const logs = new Float64Array(count);
    const rows = Int32Array.from({ length: count }, (_, i) => (chosen ? i % draws : 0));
    let inner = chosen ? draws : 1;
    const place: Draws = emptyDraws(count, { seed: 0 }, neverStop, 0);
    for (const variable of fixed) {
      const columns = columnsFor(group, variable, new Float64Array(count));
      const values = valuesOf(columns);
      place.columns[variable.index] = columns;
      const given = drawn.get(variable.node.id);
      const step = steps.get(variable);
      if (given) for (let i = 0; i < count; i++) values[i] = given[rows[i]];
      else if (!noisy.includes(variable)) step!.run(place, noNoise(count)(step!, step!.noises));
      else {
        const size = variable.node.states!.labels.length;
        for (let i = 0; i < count; i++) values[i] = Math.floor(i / inner) % size;
        inner *= size;
        const parents = variable.parents.map((parent) => place.columns[parent]);
        sampling.law(variable).addLogLikelihood(logs, values, parents, count);
      }
    }
    const weights = logs.map((log) => Math.exp(log) / (chosen ? draws : 1));
    return { points: new Map(fixed.map(({ index, node }) => [node.id, place.columns[index]])), weights };
  }
}

/** Values of the fixed nodes from their prior, one for each particle. */
export function priorPoints(
  { dimensions, at }: Parameters,
  count: number,
  key: RandomKey,
  inOrder?: boolean,
): Points {
  const normal = Array.from({ length: dimensions }, (_, node) => {
    const column = new Float64Array(count);
    randomStream({ ...key, node, purpose: POINTS }).fillNormal(column);
    return column;
  });
  return at(normal, count, inOrder);
}

function isDetermined({ noises, apart }: Step) {
  return !noises && !apart;
}
