/*
 * Pins down how the facts about a stored result turn into a status, and how a recalculation is put
 * into words. The table gives for each case only the facts that differ from the defaults, and
 * `toMatchObject` checks only the status fields that are listed.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { assessAnalysisStatus, describeParticleRecalc } from './analysisRunStatus';

/**
 * The least that makes a result current; the rows below spread it and add one thing that went
 * wrong.
 */
const CURRENT = { hasReport: true, caseReady: true };

test.each([
  ['no result yet', {}, { needsAction: true, tone: 'warn', buttonAppearance: 'primary' }],
  ['a current result', CURRENT, { needsAction: false, tone: 'neutral', buttonAppearance: 'secondary' }],
  ['a changed model', { ...CURRENT, stale: true }, { needsAction: true, tone: 'warn' }],
  [
    'only the particles gone',
    { ...CURRENT, mustCalc: true },
    { swarmOnly: true, needsAction: false, tone: 'neutral' },
  ],
  [
    'a network left out of the last calculation',
    { ...CURRENT, mustCalc: true, notInLastCalc: true },
    { swarmOnly: false, needsAction: true },
  ],
  [
    'a locked result, whatever changed',
    { locked: true, stale: true, mustCalc: true, ready: false },
    { authoritative: true, needsAction: false, tone: 'neutral', buttonAppearance: 'secondary' },
  ],
  ['too little chosen', { ...CURRENT, ready: false }, { needsAction: false, tone: 'warn' }],
])('%s', (_, facts, status) => expect(assessAnalysisStatus(facts)).toMatchObject(status));

test('a recalculation is told with its size, its seed and how linked networks are combined', () => {
  // Five networks without links and without settings, so the seed falls back to 7 and nothing is
  // joined.
  const networks = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ id, name: id, nodes: [], links: [] }));
  const link = (sourceNetwork: string, targetNetwork: string) => ({
    ...{ sourceNetwork, targetNetwork, sourceNode: 'x', targetNode: 'y' },
    type: 'Marginals',
  });
  const model = { id: 'm', networks, links: [], dataSets: [] } as unknown as Model;
  // The full stop right before `$` also shows that no remark about the last calculation's count
  // follows.
  expect(describeParticleRecalc(model)).toMatch(
    /1,000 particles, seed 7, each network calculated on its own\.$/,
  );
  // The links join a with b, and c with d and e: 2 + 3 = 5 networks in 2 calculations.
  const joined = { ...model, links: [link('a', 'b'), link('c', 'd'), link('d', 'e')] } as Model;
  expect(describeParticleRecalc(joined, { scoped: true })).toMatch(
    /^This recalculates these networks for this case .* 5 networks combined into 2 calculations by their Combined links\.$/,
  );
});
