import type { RunJointLaw } from '../../common/document/resultTypes';
import type { RandomSource } from '../../common/laws/lawTypes';
import type { Stop } from '../work/stop';
import { linearSteps } from './linearSteps';
import type { LawRequest } from './passedLaws';
import { earlierValues } from './stepModel';
import type { StepRoute } from './stepRoute';

/** More values, or more random numbers in a run, would take too long and too much room. */
const [MOST_VALUES, MOST_NUMBERS] = [50, 2000];

/**
 * How the values that other networks read go together in an exact run of normal laws. Such a run is a sum of multiples of
 * its random numbers: it is drawn once for each of them, which alone is not 0.
 */
export function jointOfRun(
  { model, parameters, kind, core }: StepRoute,
  { endLaws = [], stepLaws = [] }: LawRequest,
  stop: Stop,
): RunJointLaw | undefined {
  const { changing, steps } = model;
  const values = [{ nodes: endLaws, step: steps }, ...stepLaws].flatMap(({ nodes, step }) =>
    nodes.flatMap((node) => {
      const place = changing.findIndex(({ id }) => id === node);
      return place >= 0 && step >= 1 && step <= steps ? [{ node, place, step }] : [];
    }),
  );
  const sizes = Array.from({ length: steps }, (_, step) => {
    const slice = model.sliceAt(step);
    return earlierValues(slice, changing, 1).length + slice.changing.length;
  });
  const numbers = sizes.reduce((sum, size) => sum + size, 0);
  const isNormal = kind.class === 'A' && kind.route === 'kalman' && kind.exact === 'exact' && !core;
  if (!isNormal || values.length < 2 || values.length > MOST_VALUES || numbers > MOST_NUMBERS)
    return undefined;
  const points = parameters.at([], 1);
  const { draws } = linearSteps(model, points, 1).solve(0, numbers + 1, oneByOne(sizes.toReversed()), stop);
  const columns = values.map(({ place, step }) => draws[place][step - 1]);
  const ways = columns.map(([mean, ...others]) => others.map((value) => value - mean));
  return {
    values: values.map(({ node, step }) => ({ node, step })),
    means: columns.map(([mean]) => mean),
    covariance: ways.map((a) => ways.map((b) => a.reduce((sum, way, i) => sum + way * b[i], 0))),
  };
}

/** The numbers of a first draw are all 0, of each further one all but the next. A step asks for those of all draws at once. */
function oneByOne(sizes: readonly number[]): RandomSource {
  const numbers = (function* () {
    const draws = 1 + sizes.reduce((sum, size) => sum + size, 0);
    let before = 1;
    for (const size of sizes) {
      for (let draw = 0; draw < draws; draw++)
        for (let i = 0; i < size; i++) yield Number(draw === before + i);
      before += size;
    }
  })();
  const normal = () => numbers.next().value ?? 0;
  return { normal, uniform: () => 0.5 };
}
