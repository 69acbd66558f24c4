/*
 * Checks what standInsOf makes of a dynamic network's stored run when an ordinary network reads
 * it. A fixture holds one small exact run, and each test varies only the links that read it. The
 * results looked at are the particle priors, which tell whether draws or an assumed error were
 * needed, and the types of the links that remain.
 */
import { expect, test } from 'vitest';
import type { Model, NetworkLink, Node } from '../../common/document/documentTypes';
import { standInsOf } from './standIns';

const number = (id: string): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: ['Normal(0, 1)'] } },
});

/** What reads the exact run of “level”, at its end or at a step. */
function readersOf(...links: Partial<NetworkLink>[]): Model {
  // Each shift is one draw over both steps: [0, 2], [1, 3] and [2, 4], which average to the means
  // 1 and 3.
  const paths = { values: { x: [-1, 0, 1].map((shift) => [1 + shift, 3 + shift]) } };
  const result = {
    steps: 2,
    route: 'kalman',
    nodes: { x: { mean: [1, 3], sd: [1, 2], exact: true } },
    paths,
  };
  // Fields of a given link override the defaults; a third link must name its own target node, as
  // 'ab'[2] is undefined.
  return {
    id: 'm',
    networks: [
      {
        id: 'level',
        name: 'Level',
        kind: 'dynamic',
        nodes: [number('x')],
        links: [],
        dbnResult: { result, key: '' },
      },
      { id: 'o', name: 'Reader', nodes: [number('a'), number('b')], links: [] },
    ],
    links: links.map((link, i) => ({
      sourceNetwork: 'level',
      sourceNode: 'x',
      targetNetwork: 'o',
      targetNode: 'ab'[i],
      ...link,
    })),
    dataSets: [],
  } as unknown as Model;
}

test('only distributions that are read together need the draws of a run', () => {
  const priors = (...links: Partial<NetworkLink>[]) => standInsOf(readersOf(...links)).particlePriors.length;
  expect(priors({ type: 'Mean' }, { type: 'Variance', step: 1 })).toBe(0);
  expect(priors({}, { type: 'Variance', step: 1 })).toBe(0);
  // Without a step the end is read, so two distributions of one run meet here and share one prior
  // of joint draws.
  expect(priors({}, { step: 1 })).toBe(1);
});

test('values that go together are solved along with their reader, unless that learns from data', () => {
  const model = readersOf({ type: 'MarginalForward' }, { type: 'MarginalForward', step: 1 });
  // Step 2 comes first here, so places must be found by node and step; the variances 4 and 1 are
  // the squared sds.
  model.networks[0].dbnResult!.result.jointLaw = {
    values: [
      { node: 'x', step: 2 },
      { node: 'x', step: 1 },
    ],
    means: [3, 1],
    covariance: [
      [4, 1],
      [1, 1],
    ],
  };
  const typesIn = (given: Model) => standInsOf(given).model.links!.map(({ type }) => type);
  expect(typesIn(model)).toEqual(['Marginals', 'Marginals']);
  // A reader that learns from data keeps its one-way links.
  const learning = { ...model, constructs: [{ network: 'o' }] } as Model;
  expect(typesIn(learning)).toEqual(['MarginalForward', 'MarginalForward']);
});

test('a run counts as unsure where its reader knows otherwise of what the run reads', () => {
  const weather = { id: 'weather', name: 'Weather', nodes: [number('rain')], links: [] };
  const rain = { sourceNetwork: 'weather', sourceNode: 'rain' };
  const priors = (link: Partial<NetworkLink>, ...others: Partial<NetworkLink>[]) => {
    const model = readersOf(link, ...others);
    return standInsOf({ ...model, networks: [...model.networks, weather] }).particlePriors;
  };
  const above = { ...rain, targetNetwork: 'level', targetNode: 'x' };
  expect(priors({}, above)).toEqual([]);
  expect(priors({ type: 'Mean' }, { ...rain }, above)).toEqual([]);
  // Both the run and its reader depend on “rain”, so the error is set to 1 and counts as 1 ** -2 =
  // 1 independent draw.
  expect(priors({}, { ...rain }, above)).toMatchObject([{ nodes: ['x'], independent: 1 }]);
});
