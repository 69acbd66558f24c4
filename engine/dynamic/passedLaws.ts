import type { DbnResult } from '../../common/document/resultTypes';
import { valuesOf } from '../particles/sampling';
import type { Points } from './parameters';
import type { Paths } from './series';
import type { StepModel } from './stepModel';

/** Nodes whose laws other networks read: at the end of the run, at every step, or at one of them. */
export interface LawRequest {
  endLaws?: string[];
  paths?: string[];
  pathDraws?: number;
  /** Steps count from 1. */
  stepLaws?: { nodes: string[]; step: number }[];
}

/** Joint draws of some nodes at one step: a row for each draw. */
export interface DrawnLaw {
  nodes: string[];
  form: 'particles';
  particles: { nodes: string[]; values: (number | string)[][]; weights: number[] };
}

/** What the run hands on to other networks, from draws of it, all in one order. States stand by their labels. */
export function lawsOfPaths(
  model: StepModel,
  drawn: DrawnRun,
  { endLaws, paths: wanted, stepLaws }: LawRequest,
): Partial<DbnResult> {
  // Nothing may change from step to step.
  const [fixed] = drawn.points.values();
  const draws = drawn.paths[0]?.[0]?.length ?? (fixed ? valuesOf(fixed).length : 0);
  const each = Array.from({ length: draws }, (_, draw) => draw);
  const known = (ids: string[]) => ids.flatMap((id) => drawnNode(model, drawn, id) ?? []);
  const lawAt = (ids: string[], step: number): DrawnLaw => {
    const read = known(ids);
    const nodes = read.map(({ id }) => id);
    const values = each.map((draw) => read.map(({ valueAt }) => valueAt(step, draw)));
    return { nodes, form: 'particles', particles: { nodes, values, weights: [] } };
  };
  const steps = Array.from({ length: model.steps }, (_, step) => step);
  return {
    ...(endLaws?.length && { endLaws: lawAt(endLaws, model.steps - 1) }),
    ...(wanted?.length && {
      paths: {
        nodes: known(wanted).map(({ id }) => id),
        form: 'paths',
        steps: model.steps,
        draws,
        values: Object.fromEntries(
          known(wanted).map(({ id, valueAt }) => [
            id,
            each.map((draw) => steps.map((step) => valueAt(step, draw))),
          ]),
        ),
      },
    }),
    ...(stepLaws?.length && {
      stepLaws: stepLaws.map(({ nodes, step }) =>
        step >= 1 && step <= model.steps
          ? { step, ...lawAt(nodes, step - 1) }
          : { step, nodes, unavailable: `the run has no step ${step}` },
      ),
    }),
  };
}

/** Draws of whole runs, with the nodes that are fixed for each. */
interface DrawnRun {
  paths: Paths;
  points: Points;
}

interface DrawnNode {
  id: string;
  valueAt(step: number, draw: number): number | string;
}

function drawnNode(
  { changing, slices, plan, rows }: StepModel,
  { paths, points }: DrawnRun,
  id: string,
): DrawnNode | undefined {
  const forecast = plan.forecastNodes?.find((each) => each.id === id);
  const place = changing.findIndex((each) => each.id === (forecast?.of ?? id));
  const fixed = points.get(id);
  const states = changing[place]?.states ?? slices[0].fixed.find(({ node }) => node.id === id)?.node.states;
  const labelled = (value: number) => states?.labels[value] ?? value;
  if (forecast && place >= 0) {
    const column = paths[place][rows + forecast.step - 1];
    return column && { id, valueAt: (_, draw) => labelled(column[draw]) };
  }
  if (place >= 0) return { id, valueAt: (step, draw) => labelled(paths[place][step][draw]) };
  return fixed && { id, valueAt: (_, draw) => labelled(valuesOf(fixed)[draw]) };
}
