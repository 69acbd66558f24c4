import type { DbnNodeSeries } from '../../common/document/resultTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import type { RandomKey } from '../numeric/random';
import { isLinear } from '../particles/linearForms';
import { valuesOf } from '../particles/sampling';
import type { Run } from '../work/taskContext';
import type { Origins } from './givenDraws';
import type { Points } from './parameters';
import { filterParticles } from './particleSteps';
import { sampledSeries } from './sampledSeries';
import { type Paths, withCurves } from './series';
import type { StepModel } from './stepModel';

/**
 * The plan without nodes that only follow from the others: an exact route may take what is left. Each plan leaves out
 * the ids given with it; the one that leaves out least comes first.
 */
export function plansOfCore(model: StepModel): { plan: DbnStepPlan; followers: string[] }[] {
  const { changing, slices, plan } = model;
  const readers = readersOf(model);
  const curved = changing.map((_, node) =>
    slices.some(({ sampling, changing: own }) =>
      own.some((each) => each.node === node && !isLinear(sampling, each.variable)),
    ),
  );
  const starts = [curved, changing.map(({ states }) => !states)];
  return starts
    .flatMap((isLeft) => {
      const left = new Set(changing.flatMap((_, node) => (isLeft[node] ? [node] : [])));
      for (const node of left) for (const reader of readers[node]) left.add(reader);
      const found = [...left].some((node) => !changing[node].observed.every(Number.isNaN));
      if (found || !left.size || left.size === changing.length) return [];
      const followers = [...left].map((node) => changing[node].id);
      const nodes = plan.nodes.filter(({ id }) => !followers.includes(id));
      return [{ plan: { ...plan, nodes, forecastNodes: undefined }, followers }];
    })
    .sort((a, b) => a.followers.length - b.followers.length);
}

/** By changing node: those that read it, at the same step or later. */
function readersOf({ changing, slices }: StepModel): Set<number>[] {
  const readers = changing.map(() => new Set<number>());
  for (const { changing: own, earlier } of slices) {
    const nodeOf = new Map([...own, ...earlier].map(({ variable, node }) => [variable.index, node]));
    for (const { variable, node } of own) {
      for (const parent of variable.parents) {
        const source = nodeOf.get(parent);
        if (source !== undefined) readers[source].add(node);
      }
    }
  }
  return readers;
}

/** How much `follow` does, in the unit of its run: the draws, and their figures. */
export const workOfFollowing = ({ steps }: StepModel) => 2 * steps;

/** The series of the nodes that follow from draws of the others, and draws of all. */
export function follow(
  model: StepModel,
  core: StepModel,
  { paths, points, origins }: { paths: Paths; points: Points; origins?: readonly Origins[] },
  key: RandomKey,
  run: Run,
): { nodes: Record<string, DbnNodeSeries>; errors: Float64Array[]; paths: Paths } {
  const count = paths[0][0].length;
  const places = model.changing.map(({ id }) => core.changing.findIndex((each) => each.id === id));
  const known = (node: number, step: number) =>
    places[node] < 0 ? undefined : Float64Array.from(paths[places[node]][step]);
  run.report({ phase: 'drawing what follows' });
  const { steps } = filterParticles(model, points, count, key, run, { known });
  const columnOf = (node: number, step: number) => valuesOf(steps[step].values[node]);
  const size = Math.ceil(count / GROUPS);
  const curves = withCurves(model);
  const followers = places.filter((place) => place < 0).length;
  const sampled = model.changing.flatMap((node, at) => {
    if (places[at] >= 0) return [];
    run.stop.check();
    run.done(model.steps / followers);
    const groups = steps.map((_, step) =>
      Array.from({ length: GROUPS }, (__, group) =>
        columnOf(at, step).subarray(group * size, (group + 1) * size),
      ),
    );
    return [{ id: node.id, ...sampledSeries(node, groups, curves, { origins }) }];
  });
  return {
    nodes: Object.fromEntries(sampled.map(({ id, series }) => [id, series])),
    errors: sampled.map(({ errors }) => errors),
    paths: model.changing.map((_, node) => steps.map((__, step) => columnOf(node, step))),
  };
}

/** Parts of the draws whose differences tell the errors. */
export const GROUPS = 8;
