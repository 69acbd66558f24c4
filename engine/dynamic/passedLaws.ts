import type { DbnResult } from '../../common/document/resultTypes';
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

/** What the run hands on to other networks, from draws of it. States stand by their labels. */
export function lawsOfPaths(
  model: StepModel,
  paths: Paths,
  { endLaws, paths: wanted, stepLaws }: LawRequest,
): Partial<DbnResult> {
  const places = new Map(model.changing.map(({ id }, place) => [id, place]));
  const known = (ids: string[]) => ids.filter((id) => places.has(id));
  const valueAt = (id: string, step: number, draw: number) => {
    const place = places.get(id)!;
    const value = paths[place][step][draw];
    return model.changing[place].states?.labels[value] ?? value;
  };
  const draws = paths[0]?.[0]?.length ?? 0;
  const each = Array.from({ length: draws }, (_, draw) => draw);
  const lawAt = (ids: string[], step: number): DrawnLaw => {
    const nodes = known(ids);
    const values = each.map((draw) => nodes.map((id) => valueAt(id, step, draw)));
    return { nodes, form: 'particles', particles: { nodes, values, weights: [] } };
  };
  const steps = Array.from({ length: model.steps }, (_, step) => step);
  return {
    ...(endLaws?.length && { endLaws: lawAt(endLaws, model.steps - 1) }),
    ...(wanted?.length && {
      paths: {
        nodes: known(wanted),
        form: 'paths',
        steps: model.steps,
        draws,
        values: Object.fromEntries(
          known(wanted).map((id) => [id, each.map((draw) => steps.map((step) => valueAt(id, step, draw)))]),
        ) as Record<string, number[][]>,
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
