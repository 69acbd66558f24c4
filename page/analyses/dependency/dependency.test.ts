import { afterEach, expect, test, vi } from 'vitest';
import type { DependencyReport } from '../../../common/routes/pairReportTypes';
import { forgetModelToken, rememberModelToken } from '../../engine/client/modelToken';
import { answeringEngine } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { pairTitle } from '../../widgets/charts/DependencyHeatMap';
import { dependencyMatrix } from '../../widgets/charts/dependencyReport';
import { exactnessNote } from './DependencyPage';
import { readDependencyMatrix } from './dependencyRead';
import { openPairBivariate } from './openPairBivariate';
import { sampledPairs, withError } from './SampledPairsTable';

/**
 * Three pairs in three different states: 0-1 has only its Pearson marked as exact, 2-0 is exact
 * but has no Pearson, and 1-2 shares no block. The second has its higher index first, so the
 * matrix has to place a cell whichever way round it comes.
 */
const report: DependencyReport = {
  nodes: ['a', 'b', 'c'].map((node) => ({ node, network: 'n' })),
  cells: [
    {
      a: 0,
      b: 1,
      pearson: 0.5,
      spearman: 0.4,
      mi: 0.2,
      normalisedMi: 0.3,
      sameBlock: true,
      pearsonExact: true,
    },
    { a: 2, b: 0, mi: 0.1, normalisedMi: 0.2, sameBlock: true, exact: true },
    { a: 1, b: 2, pearson: 0.9, normalisedMi: 0.9, sameBlock: false },
  ],
  reportSummary: { nodesNotCoveredDetail: [{ node: 'd', reason: 'no particles' }] },
};

// Global stubs and the model token outlive a test, so both are cleared before the next one sets
// its own.
afterEach(() => {
  vi.unstubAllGlobals();
  forgetModelToken();
});

test('a matrix shows each pair on both sides of its diagonal, and what is exact of it', () => {
  const pearson = dependencyMatrix(report, 'pearson');
  const mi = dependencyMatrix(report, 'mi');
  expect(pearson[1][0]).toMatchObject({ value: 0.5, exact: 'shown' });
  // The matrix of MI shows the normalised figure, 0.3, and not the 0.2 bits of the same cell.
  expect(mi[0][1]).toMatchObject({ value: 0.3, exact: 'only' });
  expect(pearson[0][2]).toMatchObject({ value: undefined, together: true });
  expect(pairTitle(pearson[0][2], 'a', 'c', 'pearson')).toBe(
    'a × c\nnot defined for this pair\nMI = 0.1 bits',
  );
  expect(pairTitle(pearson[1][2], 'b', 'c', 'pearson')).toContain('no joint particles');
  expect(pairTitle(mi[2][0], 'c', 'a', 'mi')).toContain(
    'Normalised MI = 0.2\nMI = 0.1 bits\nExact — closed form',
  );
  expect(exactnessNote(report)).toMatch(
    /^1 of 2 pairs are exact .* 1 pair has its .* Not covered: d \(no particles\)\.$/,
  );
});

// Node 2 is constant in both of its pairs, once with an MI of 0 and once with no figures at all.
// Only 0-1 remains.
test('sampled pairs with a node that never varies are left out', () => {
  const sampled = { sampledFromExactLaw: true };
  const cells = [
    { a: 0, b: 1, mi: 0.2, miSe: 0.01, ...sampled },
    { a: 0, b: 2, mi: 0, ...sampled },
    { a: 1, b: 2, ...sampled },
  ];
  expect(sampledPairs({ ...report, cells })).toMatchObject({ still: [2], listed: [cells[0]] });
  expect([withError(0.123456, 0.001), withError(0, null), withError(null, 1)]).toEqual([
    '0.12346 ± 0.001',
    '0',
    '—',
  ]);
});

// The columns are the test's name, the estimated seconds, the user's answer and the number of
// requests. Without seconds the engine returns the report to the first request, so there is no
// second. An undefined answer means that no dialog is expected.
test.each([
  ['a quick answer is taken as it is', undefined, undefined, 1],
  ['ten seconds are not worth a question', 10, undefined, 2],
  ['a long read that is wanted', 10.4, true, 2],
  ['a long read that is declined', 10.4, false, 1],
])('%s', async (_, seconds, answer, requestCount) => {
  const { model } = useModelStore.getState();
  rememberModelToken('', '{}', 'token', model.id);
  const requests = answeringEngine({
    'tools/dependency': ({ config }: { config: { estimate?: boolean } }) => ({
      status: 'success',
      results: seconds && config.estimate ? { estimate: { seconds, pairs: 1200, particles: 64000 } } : report,
    }),
  });
  // Not awaited here: a long read waits for the dialog, which is answered further down, so
  // awaiting it now would never end.
  const reading = readDependencyMatrix({ model, signal: new AbortController().signal }, { nodes: [] });
  if (answer !== undefined) {
    await vi.waitFor(() => expect(useModelStore.getState().appDialog).toBeTruthy());
    // The message rounds 10.4 to 10 seconds, while the decision to ask uses the unrounded number.
    // That is why 10 passes without a question and 10.4 does not.
    expect(useModelStore.getState().appDialog!.message).toBe(
      'It reads 1,200 pairs over 64,000 particles: about 10 seconds. You can cancel while it runs.',
    );
    useModelStore.getState().closeAppDialog(answer);
  }
  expect(await reading).toEqual(answer === false ? undefined : report);
  expect(requests).toHaveLength(requestCount);
});

test('a pair opens its one bivariate analysis', () => {
  useModelStore.getState().newModel();
  const node = (id: string) => ({ node: id, network: 'n' });
  const opened = (first: string, second: string, dataSetId = 'A') => {
    openPairBivariate([node(first), node(second)], { networkId: 'n', dataSetId });
    return useModelStore.getState().openAnalysisId;
  };
  const first = opened('a', 'b');
  expect(first).toBeTruthy();
  expect(opened('b', 'a')).toBe(first);
  expect(opened('a', 'c')).not.toBe(first);
  expect(opened('a', 'b', 'B')).not.toBe(first);
  // The three are a-b and a-c in case A, and a-b in case B; b-a reused the first.
  expect(useModelStore.getState().model.analyses).toHaveLength(3);
});
