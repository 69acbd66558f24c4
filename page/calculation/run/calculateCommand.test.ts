/*
 * The tests drive the real commands against a real engine and the global store, then read back
 * figures, notes, errors and the requests that the engine received. Most of them open a small
 * model, start a command, sometimes edit or cancel while it runs, and check that the store is
 * unlocked at the end. Two models carry them: a quick one whose figures can be worked out by hand,
 * and a sampled one whose particle count sets how long it runs. Store, engine and recorded
 * requests are shared by all tests, so each begins with the notes and requests emptied and opens
 * its own model.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { setLinkedFileReader } from '../../model/dataTables/linkedFiles';
import { parseModelText } from '../../model/document/readModelText';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { calculateCommand } from './calculateCommand';
import { calculateWithAncestors } from './calculateWithAncestors';
import { smoothCurves } from './engineRun';

/**
 * One engine serves the whole file, which is why its list of requests is emptied in place before
 * each test.
 */
const engine = engineForTests();
beforeEach(() => {
  dismissAllNotes();
  engine.requests.length = 0;
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

const store = () => useModelStore.getState();
/**
 * Other routes, such as the one for samples, are left out, so the counts below are of calculations
 * alone.
 */
const calculations = () => engine.requests.filter(({ route }) => route === 'calculate/stream');
const titles = () => shownNotes().map(({ title }) => title);

function yesNo(id: string, yes: number[], input = false): Node {
  // One row per state and one column per state of the parent: [0.1, 0.9] becomes No = [0.9, 0.1]
  // and Yes = [0.1, 0.9].
  const probabilities = [yes.map((p) => 1 - p), yes];
  return {
    id,
    name: id,
    configuration: {
      type: 'Boolean',
      states: ['No', 'Yes'],
      input,
      table: { type: 'Manual', probabilities },
    },
  };
}

const newCase = (id: string): Case => ({ id, observations: [], results: [] });

/** Rain wets the grass; "garden" reads from "weather" whether it does. */
function gardenModel(changes: Partial<Model> = {}): Model {
  // By hand: wet is 0.8 × 0.1 + 0.2 × 0.9 = 0.26. The link hands that to grass, whose own 0.5
  // gives way to it, and slip is 0.74 × 0.01 + 0.26 × 0.3 = 0.0854.
  return {
    id: 'garden',
    networks: [
      {
        id: 'weather',
        name: 'Weather',
        nodes: [yesNo('rain', [0.2]), yesNo('wet', [0.1, 0.9])],
        links: [{ parent: 'rain', child: 'wet' }],
      },
      {
        id: 'garden',
        name: 'Garden',
        nodes: [yesNo('grass', [0.5], true), yesNo('slip', [0.01, 0.3])],
        links: [{ parent: 'grass', child: 'slip' }],
      },
    ],
    links: [
      {
        sourceNetwork: 'weather',
        sourceNode: 'wet',
        targetNetwork: 'garden',
        targetNode: 'grass',
        type: 'Marginals',
      },
    ],
    dataSets: [newCase('Case 1'), newCase('Case 2')],
    settings: { engine: 'dd' },
    ...changes,
  };
}

/** So many particles for an observed chain of sums and products, which only sampling can solve. */
function slowModel(count: number): Model {
  const node = (id: string, expression: string): Node => ({
    id,
    name: id,
    configuration: {
      type: 'ContinuousInterval',
      simulated: true,
      table: { type: 'Expression', expressions: [expression] },
    },
  });
  const nodes = [
    node('a', 'Normal(5, 1)'),
    node('b', 'Gamma(2, 3)'),
    node('c', 'Normal(a * b, 1 + abs(a))'),
    node('d', 'Normal(sqrt(abs(c)) * a, 1)'),
  ];
  // Each pair reads "parent child". The names have to match those inside the expressions: c is
  // computed from a and b, d from c and a.
  const links = ['a c', 'b c', 'a d', 'c d'].map((pair) => {
    const [parent, child] = pair.split(' ');
    return { parent, child };
  });
  // The finding sits at the end of the chain, so it bears on everything above it.
  const finding = { network: 'n', node: 'd', entries: [{ value: 12 }] };
  return {
    id: 'slow',
    networks: [{ id: 'n', name: 'Slow', nodes, links }],
    dataSets: [{ id: 'Case 1', observations: [finding], results: [] }],
    settings: { engine: 'particle', particle: { count } },
  };
}

function open(model: Model) {
  // The clone keeps the test's own object apart from the store, so it can be spread or compared
  // again later.
  expect(store().setModel(structuredClone(model), {})).toBe(true);
}

/**
 * Undefined when the node has no result in that case, which is how a test tells a dropped answer
 * from a wrong one.
 */
function chance(caseId: string, node: string, network = 'weather') {
  const found = store().nodeResultFor(network, node, caseId);
  return found?.resultValues.find(({ label }) => label === 'Yes')?.value;
}

/**
 * Resolves once the first calculation has reached the engine, polling each millisecond so that a
 * test can act while it still runs. It expects exactly one request, so it suits only the first
 * calculation of a test.
 */
const started = () => vi.waitFor(() => expect(calculations()).toHaveLength(1), { interval: 1 });

/**
 * The fields that a calculation sets while it runs have to be back at rest however it ended; one
 * left over would keep the buttons or the progress display busy.
 */
function expectUnlocked() {
  const { calculating, calcSequence, calcCancel, calcProgress, calcStage } = store();
  expect({ calculating, calcSequence, calcCancel, calcProgress, calcStage }).toEqual({
    calculating: false,
    calcSequence: false,
    calcCancel: null,
    calcProgress: null,
    calcStage: null,
  });
}

test('a warning holds as long as the figures that it is about', async () => {
  const model = gardenModel({ links: [], dataSets: [newCase('Case 1')] });
  const [rain] = model.networks[0].nodes;
  // The column adds up to 0.7 instead of 1, which is what the warning is about.
  rain.configuration.table!.probabilities = [[0.5], [0.2]];
  const scaled = [expect.stringContaining('The table of rain')];
  open(model);
  await calculateCommand();
  expect(store().calcWarnings).toEqual(scaled);

  // This finding is in the other network, and no link joins the two here. The second calculation
  // therefore gives no reason to drop a warning about rain, whose figures still stand.
  store().setObservation('slip', 'Yes', 'Case 1', 'garden');
  await calculateCommand();
  expect(calculations()).toHaveLength(2);
  expect(store().calcWarnings).toEqual(scaled);

  // Now the column adds up to 1, and the calculation that replaces the figures takes the warning
  // away with them.
  store().applyGeneratedManualNpt('rain', [[0.8], [0.2]], 'weather');
  await calculateCommand();
  expect(store().calcWarnings).toEqual([]);
});

test('a finding changes the posterior, and only its case is calculated again', async () => {
  open(gardenModel());
  await calculateCommand();
  expect(chance('Case 1', 'rain')).toBeCloseTo(0.2);
  expect(chance('Case 2', 'slip', 'garden')).toBeCloseTo(0.74 * 0.01 + 0.26 * 0.3);
  expect(store().model.runHistory).toMatchObject([
    { source: 'Calculate', engine: 'dd', scope: 'all', cases: 2 },
  ]);
  // Results and run history are written into the model, yet they don't count as changes that the
  // user has to save.
  expect(store().dirty).toBe(false);

  store().setObservation('wet', 'Yes', 'Case 2', 'weather');
  await calculateCommand();
  // Bayes by hand: rain and wet together are 0.2 × 0.9 = 0.18, wet alone is 0.26, so rain given
  // wet is about 0.69. The other case keeps its 0.2.
  expect(chance('Case 2', 'rain')).toBeCloseTo(0.18 / 0.26);
  expect(chance('Case 1', 'rain')).toBeCloseTo(0.2);
  const sent = calculations().map(({ params }) => (params.dataSets as Case[]).map(({ id }) => id));
  expect(sent).toEqual([['Case 1', 'Case 2'], ['Case 2']]);
  expectUnlocked();

  // With nothing left to do the command only leaves a note. Forcing it sends the third request,
  // although no figure is out of date.
  await calculateCommand();
  expect(titles()).toEqual(['Already calculated']);
  await calculateCommand({ force: true });
  expect(calculations()).toHaveLength(3);
});

test('a calculation that waits for a file without end keeps no other model from its own', async () => {
  // The reader's promise never settles, so the first command can't get past reading its files by
  // itself.
  setLinkedFileReader(() => new Promise(() => {}));
  open(gardenModel());
  const waiting = calculateCommand();
  // The reader is exchanged before the other model opens, so the second command finds one that
  // answers. Opening that model has to release the first command, which ends as "busy" without a
  // request.
  setLinkedFileReader(async () => {});
  open(gardenModel({ id: 'other' }));
  expect(await waiting).toBe('busy');
  expect(calculations()).toEqual([]);
  expect(await calculateCommand()).toBe('ok');
});

test('waiting for a file is shown and can be cancelled, also where it began by itself', async () => {
  setLinkedFileReader(() => new Promise(() => {}));
  const link = { absPath: '/data/log.parquet', format: 'parquet' };
  const log = { id: 'log', name: 'Log', columns: [], rows: [], link };
  open(gardenModel({ dataTables: [log] as never }));
  // The first request starts by itself and waits for the file; the second is the user's and comes
  // while that wait is on. The wait then has to show, and one Cancel ends both.
  const asked = [{ auto: true }, {}].map((request) => calculateCommand(request));
  await vi.waitFor(() => expect(store().calcProgress?.label).toBe('Reading data files…'));
  store().calcCancel!();
  expect(await Promise.all(asked)).toEqual(['busy', 'busy']);
  setLinkedFileReader(async () => {});
  expect(store()).toMatchObject({ calcProgress: null, calcCancel: null, calcIsAuto: false });
  expect(calculations()).toEqual([]);
});

test('a double click calculates once', async () => {
  open(gardenModel());
  // All three are called before any of them can finish. The first takes the lock, and the others,
  // one of them from a different command, add no request of their own.
  await Promise.all([calculateCommand(), calculateCommand(), calculateWithAncestors('garden')]);
  expect(calculations()).toHaveLength(1);
  // Once the lock is free again a forced run goes through, so the count of 1 above did not come
  // from a lock that stayed shut.
  await calculateCommand({ force: true });
  expect(calculations()).toHaveLength(2);
});

test('who asks while a calculation runs by itself gets his own after it', async () => {
  store().setModel(gardenModel(), {});
  const outcomes = [{ auto: true }, { force: true }, { force: true }].map((request) =>
    calculateCommand(request),
  );
  // The automatic run finishes, the first forced one waits for it and then runs, and the second
  // forced one finds that place taken and is turned away.
  expect(await Promise.all(outcomes)).toEqual(['ok', 'ok', 'busy']);
  expect(store().calcIsAuto).toBe(false);
});

test('an answer for findings that have changed meanwhile is dropped, and the later stages with it', async () => {
  const model = gardenModel();
  const generated = { ...model.networks[1], id: 'copy', name: 'Copy' };
  // A case derived for the copied network makes the plan more than one stage long, so that there
  // is a later stage to be given up.
  const ofCopy = { ...newCase('copy case'), derivedFor: { network: 'copy' } };
  open({ ...model, networks: [...model.networks, generated], dataSets: [...model.dataSets, ofCopy] });
  const running = calculateCommand();
  await started();
  // The answer on its way was computed without this finding, so storing it would show figures that
  // don't belong to the case.
  store().setObservation('rain', 'Yes', 'Case 1', 'weather');
  await running;
  expect(chance('Case 1', 'wet')).toBeUndefined();
  // Still one request: the stage of the copy was not started after the first was dropped, and the
  // note names it as waiting.
  expect(calculations()).toHaveLength(1);
  expect(shownNotes()).toMatchObject([
    { body: MODEL_CHANGED_MEANWHILE },
    { title: 'Not calculated', body: expect.stringContaining('Copy is waiting on') },
  ]);
  expect(store().lastRunFailure?.reason).toContain('changed meanwhile');
  expectUnlocked();

  dismissAllNotes();
  await calculateCommand();
  // With rain observed as Yes, wet is the second entry of its table, 0.9. The success also clears
  // the recorded failure.
  expect(chance('Case 1', 'wet')).toBeCloseTo(0.9);
  expect(store().lastRunFailure).toBeNull();
});

test('a calculation that started by itself gives way to an edit', async () => {
  // So many particles keep the engine at work long enough for the edit to arrive in the middle.
  open(slowModel(20_000_000));
  const running = calculateCommand({ auto: true });
  await started();
  store().renameNetwork('n', 'Slower');
  await running;
  expect(store()).toMatchObject({ model: { networks: [{ name: 'Slower' }] }, calcIsAuto: false });
  // The user did not ask for this run, so giving it up is not worth a note.
  expect(shownNotes()).toEqual([]);
  expectUnlocked();
});

test('a long calculation ends with Cancel, also in the engine', async () => {
  open(slowModel(20_000_000));
  const running = calculateCommand();
  // The label shows that the calculation is really under way; cancelling earlier would test only
  // the preparation. The 5000 is the longest wait in milliseconds.
  await vi.waitFor(() => expect(store().calcProgress?.label).toBe('Calculating all networks…'), 5000);
  const cancelled = performance.now();
  store().calcCancel!();
  await running;
  // The command has to return soon after Cancel, whatever the engine is still doing. The small run
  // below then shows that the engine itself stopped.
  expect(performance.now() - cancelled).toBeLessThan(1000);
  expect(store().model.dataSets[0].results).toEqual([]);
  expect(store().calcError).toBeNull();
  expectUnlocked();

  open(slowModel(1000));
  await calculateCommand();
  // The engine would not be free otherwise.
  expect(performance.now() - cancelled).toBeLessThan(8000);
  expect(store().model.dataSets[0].results).toHaveLength(4);
});

test('a run to precision climbs, notes what it reached, and leaves the settings alone', async () => {
  open(slowModel(200));
  await calculateCommand();
  // The run may climb from 200 particles up to 4000 in search of a precision of 0.05. The test
  // asks only that it went beyond 200, since where sampling stops varies.
  await calculateCommand({ refine: { startCount: 200, target: 0.05 }, maxParticles: 4000 });
  const { precision } = store().model.runHistory!.at(-1)!;
  expect(precision).toMatchObject({ target: 0.05, max: 4000 });
  expect(precision!.reached).toBeGreaterThan(200);
  const [{ id, precisionReport }] = store().model.dataSets;
  expect(precisionReport?.reached).toMatchObject([{ case: id, precision: expect.any(Number) }]);
  expect(store().lastAccuracyRun).toMatchObject({ target: 0.05, max: 4000, startCount: 200 });
  // The higher counts belong to that run alone: the settings still say 200, and the model does not
  // become dirty.
  expect(store().model.settings).toEqual(slowModel(200).settings);
  expect(store().dirty).toBe(false);

  // What it reached is not what an ordinary calculation after it gives.
  await calculateCommand({ force: true });
  expect(store().lastAccuracyRun).toBeNull();
  expect(store().model.dataSets[0]).not.toHaveProperty('runStopReason');
});

test('findings that contradict each other are told with their case', async () => {
  const model = gardenModel();
  // Wet can't be Yes while rain is No. The two findings set below have probability 0 together, so
  // no posterior exists for Case 2, while Case 1 stays solvable.
  model.networks[0].nodes[1] = yesNo('wet', [0, 0.9]);
  open(model);
  store().setObservation('rain', 'No', 'Case 2', 'weather');
  store().setObservation('wet', 'Yes', 'Case 2', 'weather');
  await calculateCommand();
  expect(store().calcError).toContain(
    'Likely cause:\n• Case "Case 2": the observations are mutually inconsistent',
  );
  expect(Object.keys(store().caseCalcErrors)).toEqual(['Case 2']);
  expectUnlocked();

  // Without the finding on wet the case can be solved again, and the next calculation clears both
  // the general message and the one kept for the case.
  store().clearObservation('wet', 'Case 2', 'weather');
  await calculateCommand();
  expect(store().calcError).toBeNull();
  expect(store().caseCalcErrors).toEqual({});

  // The figures come back with an undo, and nothing is left to calculate.
  store().setObservation('wet', 'Yes', 'Case 2', 'weather');
  await calculateCommand();
  expect(store().calcError).toBeTruthy();
  // The undo restores the model but not the error fields. The command after it finds nothing to
  // calculate and has to clear them all the same.
  store().undo();
  await calculateCommand();
  expect([store().calcError, store().caseCalcErrors]).toEqual([null, {}]);
});

test('a model with errors is not sent', async () => {
  const model = gardenModel();
  // The link names a parent that the network doesn't have. That is found before anything is sent,
  // so the engine sees no request.
  model.networks[0].links.push({ parent: 'gone', child: 'wet' });
  open(model);
  await calculateCommand();
  expect(store().calcError).toMatch(/^Cannot calculate — fix \d problems? first \(see the Problems tab\)\.$/);
  expect(calculations()).toHaveLength(0);
  expectUnlocked();
});

test('a part is calculated with what it reads, and what is up to date is not calculated again', async () => {
  const model = gardenModel();
  const apart = { id: 'apart', name: 'Apart', nodes: [yesNo('x', [0.4])], links: [] };
  open({ ...model, networks: [...model.networks, apart] });
  // The garden reads wet from the weather, so both are calculated and the history counts 2
  // networks. The third has no link to them and stays without results.
  await calculateWithAncestors('garden');
  expect(chance('Case 1', 'slip', 'garden')).toBeCloseTo(0.0854);
  expect(store().nodeResultFor('apart', 'x', 'Case 1')).toBeNull();
  expect(store().model.runHistory).toMatchObject([
    { source: 'Calculate with ancestors · Garden', networks: 2 },
  ]);

  // A finding in the garden leaves the weather up to date. Only the garden is sent, and the engine
  // reads the weather's stored results for it.
  store().setObservation('slip', 'Yes', 'Case 1', 'garden');
  await calculateWithAncestors('garden');
  expect(calculations().at(-1)!.params.networkIds).toEqual(['garden']);
  // Grass and slip together are 0.26 × 0.3 = 0.078; divided by 0.0854 for slip that gives about
  // 0.91. It comes out right only if the stored 0.26 was used.
  expect(chance('Case 1', 'grass', 'garden')).toBeCloseTo((0.26 * 0.3) / 0.0854);
});

/** Counts the beds in which somebody slips. */
function addBeds(garden: Network) {
  // The expression names both the data set and its column n, so the network can't be calculated
  // without the rows of "Beds".
  const table = { type: 'Expression' as const, expressions: ['AggregateCount("Beds", "n", slip, "Yes")'] };
  const configuration = { type: 'IntegerInterval' as const, simulated: true, table };
  garden.nodes.push({ id: 'beds', name: 'beds', configuration });
  garden.links.push({ parent: 'slip', child: 'beds' });
}

test('figures of saved data are not told to be those of data that are being edited', async () => {
  const beds = { id: 't', name: 'Beds', columns: ['n'], rows: [['3']] };
  const model = gardenModel({ dataTables: [beds], settings: { engine: 'particle' } });
  addBeds(model.networks[1]);
  open(model);
  await calculateCommand();
  // The draft has 4 where the saved table has 3. The figures come from the saved one, and the note
  // has to say so.
  store().setDraft({ table: 't' }, { ...beds, rows: [['4']] });
  await calculateCommand();
  expect(shownNotes().at(-1)!.body).toMatch(/^The figures are those of the saved data: “Beds” has/);
});

test('a network is not calculated from a linked data file that is missing; the others are', async () => {
  const link = { absPath: '/gone.csv', format: 'csv', fingerprint: { size: 1, modified: 1, hash: 'h' } };
  const model = gardenModel({
    dataTables: [{ id: 't', name: 'Beds', columns: ['n'], rows: [], link }],
    settings: { engine: 'particle' },
  });
  const [, garden] = model.networks;
  // Otherwise the two are calculated as one.
  model.links![0].type = 'MarginalForward';
  addBeds(garden);
  open(model);
  await calculateCommand();
  expect(store().calcError).toMatch('The file of the data set “Beds” is missing: /gone.csv.');
  expect(calculations()).toHaveLength(0);
  expectUnlocked();
  // The weather doesn't read the missing file and nothing above it does, so it can be calculated
  // when asked for by itself.
  await calculateWithAncestors('weather');
  expect(chance('Case 1', 'rain')).toBeCloseTo(0.2);
});

test('more particles than the memory holds are refused, with a way out', async () => {
  // The count alone is beyond the memory. The message has to reach the user with advice, not as a
  // bare failure of the engine.
  open(slowModel(4e9));
  await calculateCommand();
  expect(store().calcError).toMatch(/exceeds available heap.*\n\nUse fewer particles/);
});

test('a card that is moved while curves come takes none of them away', async () => {
  const model = slowModel(2000);
  const [first] = model.dataSets;
  open({ ...model, dataSets: [first, { ...first, id: 'Case 2' }] });
  await calculateCommand();
  // As other engines answer, which don't tell what a law looks like.
  const { model: answered } = store();
  // Without the picture the results don't say what their curves look like, so smoothCurves has to
  // ask the engine for samples.
  const untold = ({ summaryStatistics, ...result }: NodeResult): NodeResult => ({
    ...result,
    summaryStatistics: { ...summaryStatistics, picture: undefined },
  });
  store().setModel({
    ...answered,
    dataSets: answered.dataSets.map((each) => ({ ...each, results: each.results.map(untold) })),
  });
  void smoothCurves();
  const sampled = () => engine.requests.filter(({ route }) => route === 'tools/samples').length;
  const ofFirst = store().model.dataSets[0].results.length;
  // More requests than the first case has results means that the work has gone on to the second
  // case, so the move below falls between curves already stored and curves still to come.
  await vi.waitFor(() => expect(sampled()).toBeGreaterThan(ofFirst), { interval: 1 });
  store().setNodePositions({ a: { x: 1, y: 7 } });
  const isSmooth = ({ smoothCurve, curveShape }: NodeResult) => !!smoothCurve || curveShape !== undefined;
  await vi.waitFor(() =>
    expect(store().model.dataSets.map(({ results }) => results.filter(isSmooth).length)).toEqual([4, 4]),
  );
});

// These words are found on every plain object through its prototype. A lookup by id without a
// check for own keys would find a function or the prototype itself where nothing was stored.
test.each([
  ['constructor', 'toString', 'valueOf', 'hasOwnProperty'],
  ['__proto__', 'constructor', '__proto__', '__proto__'],
])('words that every object knows are names like others: %s', async (weather, garden, rain, dry) => {
  const figures = async (model: Model) => {
    open(model);
    const { networks, dataSets } = store().model;
    // The ids are read back from the store, so the same steps serve the plain model and the
    // renamed one.
    store().setObservation(networks[0].nodes[0].id, 'Yes', dataSets[1].id, networks[0].id);
    await calculateCommand();
    expect([store().calcError, store().caseCalcErrors]).toEqual([null, {}]);
    return store().model.dataSets.map(({ results }) => results.map(({ resultValues }) => resultValues));
  };
  const words: Record<string, string> = { weather, garden, rain, 'Case 2': dry };
  // Only whole quoted strings are exchanged, so ids and the links that refer to them change
  // together. Going through text matters: parsed JSON makes "__proto__" an ordinary key, whereas
  // an object literal would set the prototype.
  const named = JSON.stringify(gardenModel()).replace(/"(weather|garden|rain|Case 2)"/g, (_, word) =>
    JSON.stringify(words[word]),
  );
  const plain = await figures(gardenModel());
  expect(plain.map(({ length }) => length)).toEqual([4, 4]);
  // The figures are compared by position, without names, so renaming must not change a single one.
  expect(await figures(parseModelText(named))).toEqual(plain);
});

test('an engine that ends in the middle is told, and leaves the model free', async () => {
  open(slowModel(20_000_000));
  const running = calculateCommand();
  await started();
  // The request has been received by now; the pause lets the engine get into the work before it is
  // killed.
  await new Promise((resolve) => setTimeout(resolve, 300));
  engine.kill();
  await running;
  expect(store().calcError).toBeTruthy();
  expect(Object.keys(store().caseCalcErrors)).toEqual(['Case 1']);
  expectUnlocked();
});
