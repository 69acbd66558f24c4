import type { DataTable, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import { groupedBy } from '../../../common/lists/groupedBy';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { networkById } from '../../model/document/modelLookUps';
import { timeTableOf } from '../../model/document/timeTable';
import { networkName } from '../../model/dynamic/stepPlanSources';
import { noticeInTurn } from '../../model/files/dialogTurns';
import { changedLaws, startedSeries } from '../../model/learning/givenLaws';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { seriesStep } from '../routes/dbnRoutes';
import { reasonOf } from '../routes/routeClient';
import { specWithPredictionInputs } from './predictionInputs';
import { failedToBuild, tryAllAgain, unbuiltConstruct, unbuiltSeries } from './unbuiltNetworks';

/*
 * Networks follow their data as figures follow the model: by themselves, and nobody waits for the engine. What is still to
 * be built stands in the model, so that Undo and files bring it with them.
 */

/** What became of a learned network whose data have changed. */
export interface FollowedData {
  network: string;
  table?: DataTable;
  /** Why the network stays as it was. */
  problem?: string;
}

const store = useModelStore.getState;

/** Whether there are networks that do not follow their data yet. */
export const hasUnbuiltNetworks = () => !!(unbuiltConstruct(store().model) || unbuiltSeries(store().model));

let building: Promise<FollowedData[]> | undefined;
let outcomes: FollowedData[] = [];

/**
 * Ends when every network follows its data, or cannot. `refused` are those that their new data do not fit: the user
 * learns of all of them together.
 */
export function networksBuilt(refused: FollowedData[] = []): Promise<FollowedData[]> {
  outcomes.push(...refused);
  if (!building) tryAllAgain();
  return goOn();
}

function goOn() {
  building ??= buildAll();
  return building;
}

useModelStore.subscribe(({ model, opening }, before) => {
  if (opening !== before.opening) outcomes = [];
  if (model !== before.model && hasUnbuiltNetworks()) void goOn();
});

async function buildAll(): Promise<FollowedData[]> {
  // Until then the model takes no answer.
  await calculationEnded();
  while (hasUnbuiltNetworks()) {
    const construct = unbuiltConstruct(store().model);
    const series = unbuiltSeries(store().model);
    if (construct) await build(construct, construct.next!);
    else if (series) await renewLaws(series);
  }
  const ended = outcomes;
  building = undefined;
  outcomes = [];
  tellProblems(ended);
  return ended;
}

async function build(construct: LearningConstruct, next: LearningSpec): Promise<void> {
  const { kind } = construct;
  const { model } = store();
  const outcome = {
    network: networkName(model, construct.network ?? ''),
    table: dataTableOfConstruct(model, construct),
  };
  try {
    const asked = newCaseOf(construct);
    const spec = specWithPredictionInputs(model, construct);
    const isAsked = () => {
      const now = store().model.constructs?.find((each) => each.next === next);
      // What is typed for the new case meanwhile is built too, not written over.
      return !!now && newCaseOf(now) === asked;
    };
    const subgraph = await answerWhile(isAsked, (signal) =>
      buildConstructSubgraph({ construct: engineConstructKind(kind), spec }, { signal }),
    );
    if (subgraph && store().networkBuilt(next, { subgraph, spec })) outcomes.push(outcome);
  } catch (error) {
    await calculationEnded();
    if (isStillOwed(error, next) || store().networkBuilt(next))
      outcomes.push({ ...outcome, problem: (error as Error).message });
  }
}

/** Only a refusal ends what a network is owed. */
function isStillOwed(error: unknown, owed: object): boolean {
  if (reasonOf(error) !== 'engine_ended') return false;
  failedToBuild(owed);
  return true;
}

/** As it stands on the network. */
function newCaseOf({ next: _, ...construct }: LearningConstruct) {
  const { predict, future, futureInputs } = specWithPredictionInputs(store().model, construct);
  return JSON.stringify([predict, future, futureInputs]);
}

/** When the engine knows no laws for the new rows, the network keeps those that it has. */
async function renewLaws({ id, dbn }: Network): Promise<void> {
  const { lawsRenewed } = store();
  const networkNow = () => networkById(store().model, id);
  const tableNow = () => timeTableOf(store().model, networkNow());
  try {
    const table = tableNow();
    const spec = table && startedSeries(networkNow()!, table);
    const isAsked = () => !!networkNow()?.dbn?.outdatedLaws && tableNow() === table;
    if (!spec) throw new Error('The table holds no series.');
    const step = await answerWhile(isAsked, (signal) =>
      seriesStep<{ network: Network }>(spec, undefined, signal),
    );
    if (step) lawsRenewed(id, changedLaws(networkNow()!, step.network));
  } catch (error) {
    await calculationEnded();
    if (!isStillOwed(error, dbn!)) lawsRenewed(id, []);
  }
}

/**
 * What the engine answers, when the model can take it. Nothing as soon as nobody asks for it any more: what Undo or another
 * model brings does not wait behind long work.
 */
async function answerWhile<Answer>(
  isAsked: () => boolean,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer | undefined> {
  const controller = new AbortController();
  let stop = () => {};
  const dropped = new Promise<undefined>((resolve) => {
    stop = useModelStore.subscribe(({ model }, before) => {
      if (model === before.model || isAsked()) return;
      controller.abort();
      resolve(undefined);
    });
  });
  try {
    const answer = await Promise.race([ask(controller.signal), dropped]);
    await calculationEnded();
    return isAsked() ? answer : undefined;
  } finally {
    stop();
  }
}

/** Linked files have a place of their own where this is told. */
function tellProblems(ended: FollowedData[]): void {
  const own = ended.filter(({ table }) => table && !table.link);
  for (const readers of groupedBy(own, ({ table }) => table!.id).values()) {
    const { changed, failed } = toldOf(readers);
    const updated = changed.length ? ` Updated: ${changed.join(', ')}.` : '';
    // A question that is open stays.
    const tell = store().appDialog ? noticeInTurn : store().showNotice;
    if (failed) tell(`Data set “${readers.at(-1)!.table!.name}”`, `${failed}${updated}`);
  }
}

/** The names of the networks that were built again, and a sentence of the others. */
export function toldOf(readers: FollowedData[]): { changed: string[]; failed: string } {
  const problems = readers.flatMap(({ network, problem }) => {
    if (problem === undefined) return [];
    return `${network}: ${problem.replace(/\.$/, '')}`;
  });
  return {
    changed: readers.flatMap(({ network, problem }) => (problem === undefined ? network : [])),
    failed: problems.length ? `Could not update ${problems.join('; ')}.` : '',
  };
}
