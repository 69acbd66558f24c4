/*
 * Puts a whole model in place of the open one, and builds the model that a file keeps. An incoming
 * model first goes through a chain of repairs. It then either refreshes the open model and leaves
 * the rest of the state alone, or starts a new state when it counts as another model. On both ways
 * in, the engines' results are taken out of the model and held beside it as remembered figures,
 * which the way out joins to it again. Runs that wait in the state are written into the history
 * when saving or reloading.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { NOTHING_REMEMBERED, type RememberedFigures } from '../basis/ownFigures';
import { ensureConstructDataTables, repairRegressionOutcomes } from '../dataTables/constructTables';
import { withFramedGrids } from '../document/framedGrids';
import { assignCaseUids } from '../document/modelTemplate';
import { PARTS_DO_NOT_FIT } from '../document/readModelText';
import { ensureNodePositions, layoutUnplacedNetworks } from '../layout/nodePositions';
import { attachConstructNetworks } from '../learning/attachConstructNetworks';
import { repairDynamicNames } from '../links/linkedNameRepairs';
import { fillMissingNames } from '../networks/networkIdRepair';
import { modelOpensOn, userNetworks } from '../networks/ownedNetworks';
import { withBasesOfOlderFiles } from '../store/basesOfOlderFiles';
import { withEngineResults, withoutEngineResults } from '../store/filedResults';
import { freshModelState } from '../store/modelState';
import { storedAnswers } from '../store/shownAnswers';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId, withoutNetworkSeeds } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';
import { booleanStateOrder } from '../tables/stateReorders';

export interface LoadActions {
  /**
   * Puts a whole model in place; false when a calculation runs, and then nothing has changed. The same model
   * with new content (results, a rewrite) keeps the user's place and history. With the record of an opened
   * file it always counts as another one.
   */
  setModel(model: Model, opened?: object): boolean;
  /** The model as a file keeps it, with the results of the engines not shown. */
  buildSaveModel(): Model;
}

const KEPT_RUNS = 50;

export function loadActions({ get, silentUpdate }: StoreTools): LoadActions {
  return {
    setModel(incoming, opened) {
      const state = get();
      if (state.calculating) return false;
      // An opened file keeps its own history, even where its id equals that of the open model. The
      // repairs may throw, and as they run before any update, the state is then still as it was.
      const repaired = repairedModel(opened ? incoming : withPendingRuns(incoming, state));
      if (!opened && isSameModel(state.model, repaired))
        return silentUpdate(reloaded(state, repaired), { dirty: state.dirty });
      // The pages about a model would leave it open which one is there now.
      const showsPage = opened && state.workspace !== 'network' && state.workspace !== 'model';
      // The workspace that replaced() reads from the model comes last and so wins over the
      // fallback to 'network'.
      const update = { ...(showsPage && { workspace: 'network' as const }), ...replaced(repaired) };
      return silentUpdate(update, { dirty: update.openRepairs.length > 0 });
    },
    buildSaveModel() {
      const { particle, remembered, ...state } = get();
      const model = withPendingRuns(state.model, state);
      // Results are left out on an explicit false; a model without settings is saved with them.
      // The run history is in the model either way.
      return model.settings?.saveResults === false ? model : withEngineResults(model, particle, remembered);
    },
  };
}

/** What files of older versions lack or hold in another form. Throws a sentence for the user where it is damaged. */
function repairedModel(model: Model): Model {
  // Each repair works on the result of the one before, so the data tables are made for constructs
  // that already have their current form.
  const repairs = [
    fillMissingNames,
    assignCaseUids,
    attachConstructNetworks,
    withCurrentConstructs,
    ensureConstructDataTables,
    repairRegressionOutcomes,
  ];
  try {
    return repairs.reduce((repaired, repair) => repair(repaired), model);
  } catch (cause) {
    throw new Error(PARTS_DO_NOT_FIT, { cause });
  }
}

/**
 * Turns { kind: 'mvnFactor', dataShare: 1 } into { kind: 'factorModel' } and leaves the other
 * members alone. Constructs with nothing to change keep their identity, which the comparison below
 * relies on to return the very same model.
 */
function withCurrentConstructs(model: Model): Model {
  const constructs = model.constructs?.map((construct) => {
    const { dataShare, ...rest } = construct as LearningConstruct & { dataShare?: unknown };
    const older = (construct.kind as string) === 'mvnFactor';
    if (!older && !('dataShare' in construct)) return construct;
    return { ...rest, ...(older && { kind: 'factorModel' as const }) };
  });
  const same = !constructs || constructs.every((each, i) => each === model.constructs![i]);
  return same ? model : { ...model, constructs };
}

/**
 * The order of the networks counts too: ['a', 'b'] against ['b', 'a'] is another model, and so is
 * any model without an id.
 */
function isSameModel(open: Model, model: Model) {
  return (
    !!model.id &&
    model.id === open.id &&
    model.networks.length === open.networks.length &&
    model.networks.every(({ id }, i) => id === open.networks[i].id)
  );
}

function reloaded(state: StoreState, incoming: Model): Partial<StoreState> {
  const placed = ensureNodePositions(incoming, state.activeNetworkId || userNetworks(incoming)[0]?.id);
  const activeCaseId = activeOrFirstCaseId(placed, state.activeCaseId);
  // The waiting runs are in the history of the incoming model by now. Left in the state, they
  // would be added a second time at the next save.
  return {
    ...withOwnFiguresOfFile(placed, state.remembered),
    activeCaseId,
    showWelcome: false,
    pendingRuns: [],
  };
}

function replaced(incoming: Model) {
  // Looked up before withOwnFiguresOfFile takes the results out of the model.
  const withResults = incoming.dataSets.find(({ results }) => results?.length);
  const ordered = [
    withoutRefineSettings,
    booleanStateOrder,
    withoutNetworkSeeds,
    layoutUnplacedNetworks,
  ].reduce((changed, change) => change(changed), incoming);
  const { model: named, repairs } = repairDynamicNames(ordered);
  // Starts from nothing remembered, so no figures of the model open before reach this one.
  const { model, remembered } = withOwnFiguresOfFile(named, NOTHING_REMEMBERED);
  const activeCaseId = (withResults ?? model.dataSets[0])?.id ?? '';
  return {
    ...freshModelState(model),
    opens: true,
    remembered,
    openRepairs: repairs,
    dbnResults: Object.fromEntries(storedAnswers(model.networks, activeCaseId)),
    activeNetworkId: (userNetworks(model)[0] ?? model.networks[0])?.id ?? '',
    activeCaseId,
    ...(modelOpensOn(model) === 'analyses' && { workspace: 'analyses' as const }),
    ...(model.view?.opensOn === 'model' && { workspace: 'model' as const }),
  };
}

function withOwnFiguresOfFile(incoming: Model, known: RememberedFigures) {
  const { model, remembered } = withoutEngineResults(withBasesOfOlderFiles(incoming), known);
  return { model: withFramedGrids(model), remembered };
}

function withPendingRuns(
  model: Model,
  { model: open, pendingRuns }: Pick<StoreState, 'model' | 'pendingRuns'>,
) {
  if (!pendingRuns.length || model.id !== open.id) return model;
  // The oldest runs fall out: 48 filed and 5 waiting make 53, of which the first 3 go.
  return { ...model, runHistory: [...(model.runHistory ?? []), ...pendingRuns].slice(-KEPT_RUNS) };
}

/** The target of a run to precision holds only as long as its model is open. */
function withoutRefineSettings(model: Model): Model {
  // Without either member the same model comes back, so no empty settings are added to it.
  const { refineTarget, refineMax, ...particle } = model.settings?.particle ?? {};
  if (refineTarget === undefined && refineMax === undefined) return model;
  return { ...model, settings: { ...model.settings, particle } };
}
