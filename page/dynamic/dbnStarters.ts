/*
 * Turns a description of a time series into a dynamic network in the open model, by asking the
 * engine for its one-step form. A starter takes its series from the user's data if there is some
 * to analyse, else from a catalogue example; a matrix model brings its own spec. Both then go
 * through addSeriesStep, which waits for the engine, checks that the model is still the one it
 * began with, and applies the network and its table together. Failures reach the user as a notice
 * for a starter, but as a thrown error for a matrix model.
 */
import type { DataTable, Network } from '../../common/document/documentTypes';
import type { SeriesSpec } from '../../common/document/learningTypes';
import type { StateSpaceModel } from '../../common/learning/matricesText';
import { seriesKindEntry, type TimeSeriesKind } from '../../common/learning/timeSeriesCatalogue';
import { counted } from '../../common/text/countTexts';
import { seriesStep } from '../engine/routes/dbnRoutes';
import { ownStarterSeries } from '../learning/series/ownStarterSeries';
import { dataToAnalyse } from '../model/dataTables/dataToAnalyse';
import { networkById } from '../model/document/modelLookUps';
import { ensureNodePositions } from '../model/layout/nodePositions';
import { withGivenLaws } from '../model/learning/givenLaws';
import { calculationEnded, refusedWhileCalculating } from '../model/modelEdits/replaceModel';
import type { RollUp } from '../model/modelEdits/rollUpEdits';
import { notify } from '../model/notices/notifications';
import { useModelStore } from '../model/store/modelStore';
import { usageModeOf } from '../model/store/storeModelHelpers';
import { type MatrixDataChoice, stateSpaceSeriesSpec } from './stateSpace/stateSpaceSeriesSpec';

/** A dynamic network that is ready to be calculated and changed. */
export interface DbnStarter {
  /**
   * 'localLevel' and 'localTrend' are also kinds of series and are passed on as such;
   * 'intervention' is not, and becomes a local level with an input.
   */
  id: 'localLevel' | 'localTrend' | 'intervention' | 'matrices';
  label: string;
  description: string;
}

/**
 * The labels are data too: starterNetworkName cuts the network's name out of them, so a new label
 * needs the same "Your own model: " start and " (dynamic network)" end.
 */
export const DBN_STARTERS: readonly DbnStarter[] = [
  {
    id: 'localLevel',
    label: 'Your own model: a level (dynamic network)',
    description:
      'A starting dynamic network to change: a level carried from step to step with its noise, and each value the level plus its own noise. Replace the data in its time table, add nodes, change any expression.',
  },
  {
    id: 'localTrend',
    label: 'Your own model: a level and a trend (dynamic network)',
    description:
      'A starting dynamic network to change: a level that moves by a trend, the trend itself wandering, each value the level plus noise. Replace the data in its time table, add nodes, change any expression.',
  },
  {
    id: 'intervention',
    label: 'Your own model: a level with an input (dynamic network)',
    description:
      'A starting dynamic network to change: a level with noise, plus an input set each step from the time table (an intervention, a price, a dose) whose effect is learned, either sign. Replace the data and the input column in its time table.',
  },
  {
    id: 'matrices',
    label: 'Your own model: from its matrices (dynamic network)',
    description:
      'A linear-Gaussian state-space model written as its matrices in a guided editor: name the states and the measured series, fill T, Q, Z and H cell by cell (formulas over your parameters and the time gap dt), start from a template. It becomes a dynamic network calculated exactly (the Kalman filter, the parameters learned).',
  },
];

/**
 * Put on the network in place of the description the engine gave. It names the nodes as the user
 * will find them, so it has to change when their naming does.
 */
const MATRIX_NETWORK_DESCRIPTION =
  'A state-space model written from its matrices (T, Q, Z, H) as node expressions; the matrices themselves are not kept. ' +
  'Each state’s expression is its row of T, reading the states at the step before with Previous. ' +
  'Q is split into its Cholesky factor L (Q = L L’): one node for each entry of L, named Noise factor i,j and recalculated at each step when it reads dt, ' +
  'and standard Normal nodes named Driver 1, Driver 2 and so on (w1, w2, …), so that a state’s noise is its row of L times the drivers and the noises have exactly the covariance Q. ' +
  'Each measured series is its row of Z plus a Normal noise of variance H (correlated noises by their own factor and driver nodes). ' +
  'The first state is vague (around 0, ten times as wide as the largest value or more) unless its mean and covariance were given, and the data settle it. ' +
  'The learned parameters are the nodes fixed for the run.';

/** The input of the example is on from this row, counted from 0. */
const INPUT_STARTS = 70;
/**
 * Also the length of the example's future inputs, since each forecast step needs an input value of
 * its own.
 */
const EXAMPLE_HORIZON = 12;

/** The example series that a starter is built from. */
export function starterSeriesSpec(starter: string): SeriesSpec {
  // The input starter borrows the change point example for its values, but is modelled as a local
  // level.
  const withInput = starter === 'intervention';
  const rows = csvRows(seriesKindEntry(withInput ? 'changePoint' : starter)?.example ?? '');
  // The times stay text while the values become numbers. With the input, row 69 gets x = [0] and
  // row 70 gets x = [1]; the 120 rows of the example thus give 70 steps off and 50 on, and the
  // future holds twelve times [1] to keep it on.
  return {
    model: withInput ? 'localLevel' : (starter as TimeSeriesKind),
    timeName: 'month',
    times: rows.map(([time]) => time),
    valueName: 'value',
    series: rows.map(([, value], row) => ({
      y: Number(value),
      ...(withInput && { x: [Number(row >= INPUT_STARTS)] }),
    })),
    horizon: EXAMPLE_HORIZON,
    ...(withInput && {
      covariates: ['after'],
      future: Array.from({ length: EXAMPLE_HORIZON }, () => [1]),
    }),
  };
}

/**
 * The horizon passed here is what the forecast gets when the table has no rows after its last
 * value; with such rows, their number and their inputs are used.
 */
function ownSeriesSpec(starter: string, table: DataTable): SeriesSpec {
  const withInput = starter === 'intervention';
  const kind = withInput ? 'localLevel' : (starter as TimeSeriesKind);
  return ownStarterSeries(kind, table, { horizon: EXAMPLE_HORIZON, withInput });
}

/** The cells of a text without quotes, its header line left out. */
function csvRows(text: string): string[][] {
  // Accepts both kinds of line ending. "month,value", "1,5" and "2,7" on three lines give
  // [["1","5"],["2","7"]]; a text with a header alone gives no rows.
  const [, ...lines] = text.trim().split(/\r?\n/);
  return lines.map((line) => line.split(','));
}

/** Adds a ready dynamic network; it takes the place of `replaceEmpty` when that is still empty. */
export async function startDbnStarter(starter: string, replaceEmpty?: string): Promise<void> {
  if (refusedWhileCalculating()) return;
  try {
    // Building the spec lies inside the try as well, so a table that can't be used is reported in
    // the same way as a refusal by the engine.
    const own = dataToAnalyse(useModelStore.getState());
    const { name } = await addSeriesStep(
      own ? ownSeriesSpec(starter, own) : starterSeriesSpec(starter),
      starterNetworkName(starter),
      replaceEmpty,
    );
    const holds = own ? `the data of “${own.name}”,` : 'example data - replace it with yours -';
    tellAdded(
      name,
      `One time step: each node’s expression says how it follows the step before (Previous) and what it reads now. Its time table holds ${holds} and Calculate on its bar runs it exactly (a Kalman filter, the parameters learned).`,
    );
  } catch (error) {
    // The error ends here: the promise resolves although nothing was added, so a caller can't tell
    // success from failure by awaiting it.
    notify({
      intent: 'error',
      timeout: 0,
      title: 'The dynamic network was not added',
      body: (error as Error).message,
    });
  }
}

/** "Your own model: a level (dynamic network)" gives "A level". */
function starterNetworkName(starter: string) {
  // An id that is not in the list gives an empty name. Otherwise the fixed start and end are cut
  // off and the first letter is raised: "a level with an input" becomes "A level with an input".
  const { label = '' } = DBN_STARTERS.find(({ id }) => id === starter) ?? {};
  const name = label.replace(/^Your own model: /, '').replace(/ \(dynamic network\)$/, '');
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** Adds the network of a model written as its matrices and answers its id; throws an error in words, and when stopped. */
export async function startMatrixModel(
  model: StateSpaceModel,
  data: MatrixDataChoice,
  forecastSteps: number,
  name: string,
  replaceEmpty?: string,
  signal?: AbortSignal,
): Promise<string> {
  const tables = useModelStore.getState().model.dataTables;
  // Runs before the first await, and an error thrown here rejects the promise without the engine
  // being asked.
  const spec = stateSpaceSeriesSpec(model, data, forecastSteps, tables);
  // Gives the engine's numbered states the names from the matrix editor. Nodes are matched by
  // name, so this depends on the engine calling them "State 1", "State 2" and so on.
  const adapted = (network: Network): Network => ({
    ...network,
    description: MATRIX_NETWORK_DESCRIPTION,
    nodes: network.nodes.map((node) => {
      // The numbers count from 1 and the array from 0: "State 2" takes model.states[1]. For a node
      // with another name, place is undefined, the index becomes NaN and the lookup finds nothing,
      // so the node keeps its name. The same holds for a number beyond the last state.
      const [, place] = /^State (\d+)$/.exec(node.name ?? '') ?? [];
      return { ...node, name: model.states[Number(place) - 1] ?? node.name };
    }),
  });
  const added = await addSeriesStep(spec, name, replaceEmpty, { adapted, signal });
  const { states, series } = model;
  tellAdded(
    added.name,
    `${counted(states.length, 'state')} and ${series.length} measured series, as your matrices say, translated into node expressions: each state's expression is its row of T, Q is the Noise factor nodes times the Drivers, each series its row of Z plus its noise H. The matrices themselves are not kept. Calculate on its bar runs it exactly (the Kalman filter, the parameters learned from the data).`,
  );
  return added.id;
}

function tellAdded(name: string, body: string) {
  notify({ intent: 'success', timeout: 9000, title: `${name} added as a dynamic network`, body });
}

/**
 * Asks the engine for the network, then adds it in one edit. Everything after the awaits works on
 * the state read anew, because the user can go on editing meanwhile. Throws when the engine
 * refuses, the signal was aborted, another model was opened or the store did not take the change.
 */
async function addSeriesStep(
  spec: SeriesSpec,
  name: string,
  replaceEmpty: string | undefined,
  {
    adapted = (network) => network,
    signal,
  }: { adapted?(network: Network): Network; signal?: AbortSignal } = {},
): Promise<{ id: string; name: string }> {
  const { getState } = useModelStore;
  // Remembered before the first await, to notice afterwards that another model has been opened.
  const { id: modelId } = getState().model;
  const { network: built, dataTable } = await seriesStep<Pick<RollUp, 'network' | 'dataTable'>>(
    spec,
    name,
    signal,
  );
  // A calculation may have been started while the engine was answering; the change waits until it
  // is over. The checks below come after this wait, as it leaves time for a stop or another model
  // too.
  await calculationEnded();
  // The request had the signal as well, but a stop can also come once the answer is there.
  signal?.throwIfAborted();
  const { model, applyRollUp } = getState();
  if (model.id !== modelId) throw new Error('Another model was opened meanwhile, so nothing was added.');
  // Without fromSeries the network no longer carries the mark of the series it was built from, and
  // stands as a network of its own.
  const { fromSeries: _, ...own } = built;
  // The renaming comes first, so withGivenLaws receives the nodes under their final names.
  const network = withGivenLaws(adapted(own), spec);
  // The positions are worked out in a copy of the model that holds the new network alone, which is
  // why networks[0] is the one to add.
  const { networks } = ensureNodePositions({ ...model, networks: [network] }, network.id);
  // Someone may have drawn in the empty network while the engine was at work.
  const isEmpty = replaceEmpty !== undefined && networkById(model, replaceEmpty)?.nodes.length === 0;
  // When the network to replace has been deleted meanwhile, the lookup gives undefined, which is
  // not 0, so nothing is replaced and the new one is simply added.
  const replaces = isEmpty ? [replaceEmpty] : [];
  const id = applyRollUp({ network: networks[0], dataTable, links: [], replaces }, true);
  // No id back means that the store did not make the change, so the caller must not announce a
  // network.
  if (!id) throw new Error('The model could not be changed. Try again.');
  showWhereItIsBuilt();
  return { id, name: built.name };
}

/** Nobody would see the network among data or analyses; the map shows it too. */
function showWhereItIsBuilt() {
  // Read after the network was applied, so the mode is judged by the model that already contains
  // it.
  const { usageMode, model, workspace, setAppMode, setWorkspace } = useModelStore.getState();
  if (usageModeOf(usageMode, model) === 'analyse') setAppMode('build');
  if (workspace !== 'model') setWorkspace('network');
}
