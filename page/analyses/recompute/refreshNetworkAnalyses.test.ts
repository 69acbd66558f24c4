/*
 * Runs the refresh of a learned network through the real store and the engine set up for tests.
 * One test follows a single network through three stages: a first refresh, a refresh after the
 * engine forgot the model, and an undo while a refresh is running.
 */
import { expect, test } from 'vitest';
import type { BetaBinomialSpec } from '../../../common/document/learningTypes';
import { calculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { forgetModelToken } from '../../engine/client/modelToken';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { hasDependentWork, refreshNetworkWithCancel } from './refreshNetworkAnalyses';

engineForTests();

const store = useModelStore.getState;
const beta = {
  parameter: 'p',
  pooling: 'shared',
  priorTreatment: 'fixed',
  priorParam: 'ab',
  alpha: 1,
  beta: 1,
};
/**
 * Only `x` varies, so two specs differ in their data alone.
 */
const specOf = (x: number) =>
  ({ ...beta, compact: true, rows: [{ group: 'A', n: 20, x }] }) as unknown as BetaBinomialSpec;

test('what follows on a learned network is no step, and comes only while the network is the same', async () => {
  const built = (x: number) => buildConstructSubgraph({ construct: 'betaBinomial', spec: specOf(x) });
  const id = store().applyConstruct(await built(12), 'betaBinomial', specOf(12), 'Pumps');
  const { network } = store().model.constructs![0];
  const refresh = () => refreshNetworkWithCancel(network!, () => false);
  const results = () => store().model.analyses?.map(({ data }) => data);
  const isUpToDate = () => !hasDependentWork(store().model, network!, store().activeCaseId);
  await calculateWithAncestors(network!);
  // Kept to show that refreshing adds no undo step: `past` must equal this afterwards.
  const { past } = store();
  await refresh();
  expect([store().past, isUpToDate()]).toEqual([past, true]);

  // As after opening the file: the results are there, and the engine holds no draws.
  const first = results();
  forgetModelToken();
  await refresh();
  // Every analysis must hold a new data object, which shows that results were computed again and
  // not left in place.
  expect(results()!.every((data, i) => data && data !== first![i])).toBe(true);

  const before = results();
  store().updateConstruct(id, await built(3), specOf(3));
  await calculateWithAncestors(network!);
  // Not awaited, so that the undo below happens while the refresh is under way.
  const running = refresh();
  store().undo();
  await running;
  // The undo brings back the results for x = 12, leaves one step to redo, and the interrupted
  // refresh neither overwrites them nor shows a note.
  expect([results(), isUpToDate(), store().future.length, shownNotes()]).toEqual([before, true, 1, []]);
}, 60_000);
