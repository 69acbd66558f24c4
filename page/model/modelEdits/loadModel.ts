import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { ensureConstructDataTables, repairRegressionOutcomes } from '../dataTables/constructTables';
import { assignCaseUids } from '../document/modelTemplate';
import { storedDbnResults } from '../dynamic/dbnResult';
import { ensureNodePositions, layoutUnplacedNetworks } from '../layout/nodePositions';
import { attachConstructNetworks } from '../learning/attachConstructNetworks';
import { repairDynamicNames } from '../links/linkedNameRepairs';
import { fillMissingNames } from '../networks/networkIdRepair';
import { modelOpensOn, userNetworks } from '../networks/ownedNetworks';
import {
  type EngineMode,
  type EngineResultCache,
  engineModeOf,
  parkedResults,
  parkedResultsFit,
  parkingKey,
  shownModeOf,
  takeOutEngineResults,
  withEngineResults,
  withParkedResults,
} from '../store/engineModes';
import type { StoreTools } from '../store/storeActions';
import { withoutNetworkSeeds } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';
import { booleanStateOrder } from '../tables/stateReorders';
import { freshModelState } from './freshModelState';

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

export function loadActions({ get, guardedUpdate }: StoreTools): LoadActions {
  return {
    setModel(incoming, opened) {
      const state = get();
      if (state.calculating) return false;
      const repaired = repairedModel(opened ? incoming : withPendingRuns(incoming, state));
      return guardedUpdate(
        !opened && isSameModel(state.model, repaired) ? reloaded(state, repaired) : replaced(repaired),
      );
    },
    buildSaveModel() {
      const { particle, engineResultCache, ...state } = get();
      const model = withPendingRuns(state.model, state);
      if (model.settings?.saveResults === false) return model;
      const shown = engineModeOf(model, particle);
      const dataSets = model.dataSets.map((each) => withEngineResults(model, each, engineResultCache, shown));
      return dataSets.every((each, i) => each === model.dataSets[i]) ? model : { ...model, dataSets };
    },
  };
}

/** What files of older versions lack or hold in another form. */
function repairedModel(model: Model): Model {
  return [
    fillMissingNames,
    assignCaseUids,
    attachConstructNetworks,
    withCurrentConstructs,
    ensureConstructDataTables,
    repairRegressionOutcomes,
  ].reduce((repaired, repair) => repair(repaired), model);
}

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
  const { model, cache } = takeOutEngineResults(placed, state.engineResultCache);
  return { model, engineResultCache: cache, dirty: state.dirty, showWelcome: false, pendingRuns: [] };
}

function replaced(incoming: Model): Partial<StoreState> {
  const withResults = incoming.dataSets.find(({ results }) => results?.length);
  const ordered = [
    withoutRefineSettings,
    booleanStateOrder,
    withoutNetworkSeeds,
    layoutUnplacedNetworks,
  ].reduce((changed, change) => change(changed), incoming);
  const { model: named, repairs } = repairDynamicNames(ordered);
  const taken = takeOutEngineResults(named, {});
  const fresh = freshModelState(taken.model);
  const { model, cache } = showingMode(taken, engineModeOf(taken.model, fresh.particle));
  const {
    opensOn,
    showNodeTypes = false,
    showExactMarkers = true,
    showExpressions = false,
  } = model.view ?? {};
  return {
    ...fresh,
    model,
    dirty: repairs.length > 0,
    openRepairs: repairs,
    engineResultCache: cache,
    dbnResults: storedDbnResults(model),
    activeNetworkId: (userNetworks(model)[0] ?? model.networks[0])?.id ?? '',
    activeCaseId: (withResults ?? model.dataSets[0])?.id ?? '',
    ...(modelOpensOn(model) === 'analyses' && { workspace: 'analyses' as const }),
    ...(opensOn === 'model' && { workspace: 'model' as const }),
    showNodeTypes,
    showExactMarkers,
    showExpressions,
  };
}

/** Every case shows its results of the mode; those of another one are kept for a change of the engine. */
function showingMode({ model, cache }: { model: Model; cache: EngineResultCache }, mode: EngineMode) {
  const kept = { ...cache };
  const dataSets = model.dataSets.map((each) => {
    const shown = shownModeOf(model, each, mode);
    if (shown === mode) return each;
    if (each.results?.length) kept[parkingKey(each.id, shown)] ??= parkedResults(model, each);
    const parked = kept[parkingKey(each.id, mode)];
    const fits = parked && parkedResultsFit(model, each.id, parked);
    return withParkedResults(each, fits ? parked : undefined, mode);
  });
  return { model: { ...model, dataSets }, cache: kept };
}

function withPendingRuns(
  model: Model,
  { model: open, pendingRuns }: Pick<StoreState, 'model' | 'pendingRuns'>,
) {
  if (!pendingRuns.length || model.id !== open.id) return model;
  return { ...model, runHistory: [...(model.runHistory ?? []), ...pendingRuns].slice(-KEPT_RUNS) };
}

/** The target of a run to precision holds only as long as its model is open. */
function withoutRefineSettings(model: Model): Model {
  const { refineTarget, refineMax, ...particle } = model.settings?.particle ?? {};
  if (refineTarget === undefined && refineMax === undefined) return model;
  return { ...model, settings: { ...model.settings, particle } };
}
