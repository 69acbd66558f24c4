/*
 * Plays random editing sessions and collects a line of text for each one that goes wrong. The
 * number of a session seeds its own generator, from which the model, the length, the actions and
 * their operands are drawn in a fixed order. Around each action currentFigures reads from the
 * model what is shown as up to date, and a neutral action must keep the number of these figures.
 * At the end wrongFigures strips the results, calculates the same model again and compares both
 * sets within a margin that grows with their spread.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { engineCaps } from '../../engine/routes/engineCaps';
import { answerFor, hasCurrentAnswer } from '../../model/basis/resultBases';
import { networkHasResults } from '../../model/cases/caseCalcStatus';
import { tableReaders } from '../../model/dataTables/tableReaders';
import { parseModelText } from '../../model/document/readModelText';
import { serializeModel } from '../../model/document/writeModelText';
import { analysisCaseMissing, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import type { ModelStore } from '../../model/store/storeActions';
import { calculateCommand } from './calculateCommand';
import { calculateForAnalysis } from './calculateForAnalysis';
import { calculateWithAncestors } from './calculateWithAncestors';
import { SESSION_MODELS } from './testing/sessionModels';

/*
 * Sessions of a user who edits, observes, undoes, saves, opens again and calculates, against the real engine. Whatever
 * then counts as current must be what a new calculation of the same model gives; and what changes no figure must take
 * no result away. SESSIONS=5000 runs more of them, FIRST_SESSION=17 begins at another one, and with
 * SESSION_MODEL=drawn all have that model.
 */
const SESSIONS = Number(process.env.SESSIONS ?? 90);
const FIRST = Number(process.env.FIRST_SESSION ?? 1);
const MOST_STEPS = 14;

engineForTests();
beforeAll(async () => {
  for (const method of ['info', 'warn', 'error', 'log'] as const) vi.spyOn(console, method).mockReturnValue();
  await engineCaps();
});

/**
 * The operands of one step, drawn before its action runs. Network and node are objects of the
 * model as it was then, so after a change they still show the old names and tables. Further
 * choices must go through oneOf, which draws from the session's generator and so keeps the session
 * repeatable.
 */
interface Picks {
  network: Network;
  node: Node;
  caseId: string;
  oneOf<T>(items: readonly T[]): T;
}

/**
 * The store handed in is the state at the start of the step: its methods act on the live store,
 * but its model and past stay as they were. What an action has changed must be read from
 * useModelStore.getState().
 */
type Action = (store: ModelStore, picks: Picks) => unknown;

const EDITS: Record<string, Action> = {
  // The two expressions lie far apart, 9 against -9, so a figure wrongly kept from before the edit
  // falls well outside the margin of wrongFigures.
  editTable(store, { network, node, oneOf }) {
    const { table } = node.configuration;
    if (table?.type === 'Manual')
      store.setNptProbability(node.id, 1, 0, oneOf([0.02, 0.5, 0.98]), network.id);
    else store.setNodeExpression(node.id, [oneOf(['Normal(9, 1)', 'Normal(-9, 1)'])], network.id);
  },
  observe: (store, { network, node, caseId, oneOf }) =>
    store.setObservation(node.id, observable(node, oneOf), caseId, network.id),
  // A node with states gets weights for two states, a numeric node a bound on one side.
  observeSoftly: (store, { network, node, caseId, oneOf }) =>
    node.configuration.states
      ? store.setSoftObservation(
          node.id,
          oneOf([
            [1, 9],
            [9, 1],
          ]),
          caseId,
          network.id,
        )
      : store.setObservationCensored(node.id, oneOf([{ min: 4 }, { max: 2 }]), caseId, network.id),
  clear: (store, { network, node, caseId }) => store.clearObservation(node.id, caseId, network.id),
  setDo(store, { network, node, caseId, oneOf }) {
    const value = observable(node, oneOf);
    // The type of the drawn value tells the kind of node: observable gives a string only for a
    // node with states.
    store.setIntervention(
      node.id,
      typeof value === 'string' ? { state: value } : { value },
      caseId,
      network.id,
    );
  },
  clearDo: (store, { network, node, caseId }) => store.clearIntervention(node.id, caseId, network.id),
  changeLink(store, { oneOf }) {
    // Links with a step are left out of the choice here and in readOther.
    const ordinary = store.model.links!.filter(({ step }) => step === undefined);
    if (ordinary.length) store.setCrossLinkType(oneOf(ordinary), oneOf(['Marginals', 'MarginalForward']));
  },
  removeLink(store, { oneOf }) {
    if (store.model.links!.length) store.removeCrossLink(oneOf(store.model.links!));
  },
  readOther(store, { network, oneOf }) {
    const ordinary = store.model.links!.filter(({ step }) => step === undefined);
    if (!ordinary.length) return;
    const link = oneOf(ordinary);
    const { id: sourceNetwork } = network;
    // The link keeps its source node id, so the new source network must have a node of that id; a
    // network that is the source already would change nothing.
    if (link.sourceNetwork === sourceNetwork || !network.nodes.some(({ id }) => id === link.sourceNode))
      return;
    store.removeCrossLink(link);
    store.addCrossLink({ ...link, sourceNetwork });
  },
  unlink(store, { network }) {
    const [first] = network.links;
    if (first && !first.lag) {
      // deleteLink takes no network id and works on the active network, which therefore has to be
      // set first. The same goes for the other actions that call setActiveNetwork.
      store.setActiveNetwork(network.id);
      store.deleteLink(first.parent, first.child);
    }
  },
  switchEngine(store, { oneOf }) {
    if (!store.model.networks.some(isDynamicNetwork)) store.switchEngineMode(oneOf(['dd', 'tpx', 'tpx+']));
  },
  otherSeed: (store, { oneOf }) =>
    store.setModelSettings({ particle: { ...store.model.settings?.particle, seed: oneOf([7, 11]) } }),
  changeData(store, { oneOf }) {
    const [table] = store.model.dataTables ?? [];
    // Each row has one cell. The second may be empty, which makes a time without an observation.
    if (table?.columns.length) store.putDataTable({ ...table, rows: [['4'], [oneOf(['5', '8', ''])]] });
  },
  addNode(store, { network }) {
    store.setActiveNetwork(network.id);
    if (!isDynamicNetwork(network)) store.addNode();
  },
  setConstant: (store, { network, node, caseId, oneOf }) =>
    store.setConstantObservation(node.id, 'k', oneOf([-5, 1, 12]), caseId, network.id),
  otherHorizon: (store, { network, oneOf }) =>
    isDynamicNetwork(network) && store.setDbnSettings(network.id, { horizon: oneOf([0, 1, 3]) }),
  deleteNode(store, { network, node }) {
    store.setActiveNetwork(network.id);
    // The last node stays, because each later step draws a node from the network it picked and
    // would find none.
    if (network.nodes.length > 1) store.deleteNodes([node.id]);
  },
  copyNetwork(store, { network }) {
    // A model with five networks can still grow to six, then copying stops, which keeps the later
    // calculations small.
    if (store.model.networks.length > 5) return;
    store.copyNetwork(network.id);
    store.pasteNetwork();
  },
  restoreVersion(store, { oneOf }) {
    // Entries of the history without a model, or with another number of networks, are passed over.
    // The chosen version goes through text, as if it were read from a file.
    const versions = store.past.flatMap(({ model }) =>
      model?.networks.length === store.model.networks.length ? model : [],
    );
    if (versions.length) store.setModel(parseModelText(serializeModel(oneOf(versions))));
  },
  addCase: (store) => void (store.model.dataSets.length < 4 && store.addCase()),
  changeStates(store, { network, node, oneOf }) {
    const { states } = node.configuration;
    // The states are copied before they are reversed, since reverse would change the node's own
    // array in place. Reversing matters to the check because shownFigures reads the share of the
    // last state.
    if (states) store.setNodeStates(node.id, oneOf([[...states].reverse(), ['Never', 'Ever']]), network.id);
  },
  linkNodes(store, { network, node, oneOf }) {
    store.setActiveNetwork(network.id);
    if (!isDynamicNetwork(network)) store.addLink(oneOf(network.nodes).id, node.id);
  },
};

/** They change no figure, so that nothing may have to be calculated again. */
const NEUTRAL: Record<string, Action> = {
  renameNode: (store, { network, node, oneOf }) =>
    store.renameNode(node.id, `${node.id} ${oneOf(['one', 'two'])}`, network.id),
  changeNodeId: (store, { network, node }) => store.changeNodeId(node.id, `${node.id}x`, network.id),
  changeNetworkId: (store, { network }) => store.changeNetworkId(network.id, `${network.id}x`),
  moveNetwork: (store, { network, oneOf }) => store.moveNetwork(network.id, oneOf([-1, 1, 2])),
  renameCase: (store, { caseId }) => store.renameCase(caseId, `${caseId}!`),
  move(store, { network, node }) {
    store.setActiveNetwork(network.id);
    store.setNodePosition(node.id, { x: 5, y: 5 });
  },
  saveAndOpen(store) {
    const text = serializeModel(store.buildSaveModel());
    store.setModel(parseModelText(text), {});
  },
  observeAndClear(store, { network, node, caseId, oneOf }) {
    const { observations, interventions = [] } = store.model.dataSets.find(({ id }) => id === caseId)!;
    const isSet = [...observations, ...interventions].some(
      (each) => each.network === network.id && each.node === node.id,
    );
    // A node that is observed or set already is left alone: the clear below would take the earlier
    // observation with it, and that does change figures.
    if (isSet) return;
    store.setObservation(node.id, observable(node, oneOf), caseId, network.id);
    store.clearObservation(node.id, caseId, network.id);
  },
  /** Columns of the time table go by names. */
  swapNames(store, { network, node, oneOf }) {
    const other = oneOf(network.nodes);
    // What one node is no longer called may be a column still, which a copy of the network reads.
    if (other === node || tableReaders(store.model, 'units').length > 1) return;
    // The swap takes three steps, so that two nodes do not bear one name in between. With a and b,
    // a becomes "a for now", b becomes a, and the first becomes b. This relies on node and other
    // still holding the names from before the step.
    store.renameNode(node.id, `${node.name} for now`, network.id);
    store.renameNode(other.id, node.name!, network.id);
    store.renameNode(node.id, other.name!, network.id);
  },
  cutAndPaste(store, { network, node }) {
    store.setActiveNetwork(network.id);
    store.cutNodes([node.id]);
    store.pasteNodes();
  },
  linkAndUnlink(store, { network, node, oneOf }) {
    const { id } = oneOf(network.nodes);
    store.setActiveNetwork(network.id);
    if (isDynamicNetwork(network) || !store.canLink(id, node.id)) return;
    store.addLink(id, node.id);
    store.deleteLink(id, node.id);
  },
  addAndRemoveState(store, { network, node }) {
    const { states } = node.configuration;
    if (!states) return;
    store.setNodeStates(node.id, [...states, 'More'], network.id);
    store.setNodeStates(node.id, states, network.id);
  },
  editAndUndo(store, picks) {
    const { past } = store;
    EDITS.editTable(store, picks);
    // An edit that added nothing to the history leaves past the same array. An undo would then
    // take back an earlier step of the session, which may well change figures.
    if (useModelStore.getState().past !== past) store.undo();
  },
};

const RUNS: Record<string, Action> = {
  calculate: () => calculateCommand(),
  /** Likelier than others, so that there are results to lose. */
  calculateAgain: () => calculateCommand(),
  calculateMore: () => calculateCommand(),
  automatically: () => calculateCommand({ auto: true }),
  // Edits while a calculation is under way. The wait is in real time, so how far the calculation
  // has come by then is not fixed by the session number. It is awaited at the end, so that it does
  // not run on into the next step.
  async editMeanwhile(_, picks) {
    const running = calculateCommand();
    await new Promise((done) => setTimeout(done, picks.oneOf([0, 3, 10, 30])));
    const name = picks.oneOf(['observe', 'setDo', 'editTable', 'changeData', 'otherSeed', 'clear']);
    // The state is read anew here, because the calculation may have changed it since the step
    // began.
    await EDITS[name](useModelStore.getState(), picks);
    await running;
  },
  async undoMeanwhile(_, { oneOf }) {
    const running = calculateCommand();
    await new Promise((done) => setTimeout(done, oneOf([0, 3, 10, 30])));
    useModelStore.getState().undo();
    await running;
  },
  withAncestors: (_, { network }) => calculateWithAncestors(network.id),
  // A dynamic network is not named but leaves networkIds undefined. A rejection is swallowed, as
  // faultsOfSession would otherwise count it as a fault of the session.
  forAnalysis: (_, { network, caseId }) =>
    calculateForAnalysis([caseId], {
      networkIds: isDynamicNetwork(network) ? undefined : [network.id],
      source: 'Session',
      calcId: 'session',
      signal: new AbortController().signal,
    }).catch(() => {}),
  /** What an analysis found is kept by it, however the model goes on. */
  analyse({ model, addAnalysis, setAnalysisResult }, { network, caseId }) {
    const each = model.dataSets.find(({ id }) => id === caseId)!;
    // The figures shown now are stored as the findings of an analysis, in the form that
    // currentFigures reads back. As long as the analysis does not count as stale, they are
    // compared with the new calculation at the end like the model's own.
    const figures = shownFigures(model, network, each);
    if (!figures.length) return;
    const engine = model.settings?.engine === 'dd' ? 'dd' : 'tpx';
    const scope = { networkId: network.id, dataSetId: caseId };
    setAnalysisResult(addAnalysis({ kind: 'risk', title: '', scope }), figures, engine, { from: model });
  },
  undo: (store) => store.undo(),
  redo: (store) => store.redo(),
};

/**
 * The names must differ across the three groups: in a merge the later group would replace the
 * earlier action, and NEUTRAL is looked up by the name alone.
 */
const ACTIONS = { ...EDITS, ...NEUTRAL, ...RUNS };

function observable({ configuration: { states } }: Node, oneOf: Picks['oneOf']) {
  return states ? oneOf(states) : oneOf([-6, 1, 8]);
}

test('what is shown as current is what a new calculation gives, and nothing else has to be calculated', async () => {
  const faults: string[] = [];
  // A session gives one fault at most, so the loop ends at nine and the assertion then prints them
  // all.
  for (let session = FIRST; session < FIRST + SESSIONS && faults.length < 9; session++)
    faults.push(...(await faultsOfSession(session)));
  expect(faults).toEqual([]);
}, 3_600_000);

/**
 * Gives an empty list, or one text that names the session, its model and each step taken up to the
 * fault. The order of the draws is part of what a session number means: one draw more or less
 * changes all that follow.
 */
async function faultsOfSession(session: number): Promise<string[]> {
  const next = randomNumbers(session);
  const oneOf = <T>(items: readonly T[]) => items[Math.floor(next() * items.length)];
  // A model given by the environment skips this draw and shifts the later ones. A session found
  // without SESSION_MODEL therefore has to be repeated without it.
  const kind = process.env.SESSION_MODEL ?? oneOf(Object.keys(SESSION_MODELS));
  const now = () => useModelStore.getState();
  now().setModel({ ...SESSION_MODELS[kind](), id: `session ${session}` }, {});
  const done = [`session ${session}: ${kind}`];
  // The draw lies below 1, so with MOST_STEPS at 14 this gives 4 + 0 up to 4 + 10 steps.
  const steps = 4 + Math.floor(next() * (MOST_STEPS - 3));
  for (let i = 0; i < steps; i++) {
    const { model } = now();
    const network = oneOf(model.networks);
    const [node, { id: caseId }] = [oneOf(network.nodes), oneOf(model.dataSets)];
    // The first step calculates, so that the later ones have results to keep or lose. The other
    // operands are drawn before the name, also for this step.
    const name = i === 0 ? 'calculate' : oneOf(Object.keys(ACTIONS));
    // Noted before the action runs, so that an action that throws is named in the fault too.
    done.push(`${name} ${network.id}.${node.id} ${caseId}`);
    const before = currentFigures(model);
    try {
      await ACTIONS[name](now(), { network, node, caseId, oneOf });
    } catch (error) {
      return [`${done.join(', ')}: ${error}`];
    }
    const left = currentFigures(now().model);
    // Only the number is compared, since changeNetworkId and renameCase alter the keys themselves.
    // Whether the values are right is left to wrongFigures.
    if (NEUTRAL[name] && left.length !== before.length)
      return [`${done.join(', ')}: ${before.length} figures before, ${left.length} after`];
  }
  // This replaces the model in the store and so can only come after the last step.
  const wrong = await wrongFigures();
  return wrong.length ? [`${done.join(', ')}: ${wrong.slice(0, 3).join('; ')}`] : [];
}

/**
 * The error is the spread of the quantity itself, such as its standard deviation, and 0 for a
 * figure that is taken as exact.
 */
type Figure = { value: number; error: number };

/** "<case> <network> <place of the node> <step>" → what the model, or an analysis of it, says without a mark. */
function currentFigures(model: Model): [string, Figure][] {
  const places = model.dataSets.flatMap((each) => model.networks.map((network) => ({ each, network })));
  // Whatever is not dd counts as tpx. The analyse action stores its engine by the same rule, so a
  // switch between dd and the others leaves its figures out here.
  const engine = model.settings?.engine === 'dd' ? 'dd' : 'tpx';
  const analyses = (model.analyses ?? []).filter(
    (analysis) =>
      analysis.computedAt &&
      analysis.engine === engine &&
      !analysisCaseMissing(model, analysis) &&
      !isAnalysisStale(model, analysis),
  );
  return [
    ...places.flatMap(({ each, network }) => placed(each.id, network.id, shownFigures(model, network, each))),
    ...analyses.flatMap(({ scope, data }) => {
      // The case is there, as analyses whose case is gone were filtered out above.
      const each = model.dataSets.find(({ uid }) => uid === scope.dataSetUid)!;
      return placed(each.id, scope.networkId, data as [string, Figure][]);
    }),
  ];
}

function placed(caseId: string, networkId: string, figures: [string, Figure][]) {
  return figures.map(([node, figure]): [string, Figure] => [`${caseId} ${networkId} ${node}`, figure]);
}

/** Nodes may get other ids, but keep their places. */
function shownFigures(model: Model, network: Network, each: Case): [string, Figure][] {
  // A renamed id thus leads to the same key. A node deleted or moved within the list shifts the
  // places of others.
  const placeOf = (node: string) => network.nodes.findIndex(({ id }) => id === node);
  if (!isDynamicNetwork(network)) {
    if (!networkHasResults(network, each)) return [];
    return each.results
      .filter((result) => result.network === network.id)
      .map(({ node, resultValues, summaryStatistics: { mean, standardDeviation, exact } = {} }) => {
        // Without a mean, the share of the last state stands for the node, or 0 if there are no
        // values. A share of 0.3 has the spread sqrt(0.3 * 0.7), about 0.46; Math.max keeps a
        // share rounded slightly above 1 from giving NaN.
        const share = resultValues.at(-1)?.value ?? 0;
        const value = mean ?? share;
        const spread = standardDeviation ?? Math.sqrt(Math.max(0, share * (1 - share)));
        return [`${placeOf(node)}`, { value, error: exact || each.engine === 'dd' ? 0 : spread }];
      });
  }
  if (!hasCurrentAnswer(model, network, each)) return [];
  return Object.entries(answerFor(network, each.id)!.result.nodes ?? {}).flatMap(
    ([node, { mean, sd, probabilities, sampled }]) => {
      // One share for each time step, again that of the last state. Sampled shares get their
      // spread from the share itself; otherwise sd is used, and where that has no entry the error
      // is 0.
      const shares = probabilities?.map((states) => states?.at(-1) ?? 0);
      const spreads = shares && sampled ? shares.map((share) => Math.sqrt(share * (1 - share))) : sd;
      return (shares ?? mean ?? []).map((value, step): [string, Figure] => [
        `${placeOf(node)} ${step}`,
        { value: value ?? 0, error: spreads?.[step] ?? 0 },
      ]);
    },
  );
}

/** What is shown without a mark although a calculation from nothing gives something else. */
async function wrongFigures(): Promise<string[]> {
  const { model } = useModelStore.getState();
  const shown = currentFigures(model);
  // Both copies drop all that earlier calculations left, on the networks and on the cases, so that
  // the new figures cannot be taken from them.
  const networks = model.networks.map(({ dbnResult, dbnCaseResults, ...network }) => network);
  const dataSets = model.dataSets.map(({ results, bases, diagnostics, ...each }) => ({
    ...each,
    results: [],
  }));
  useModelStore.getState().setModel({ ...model, id: `${model.id} afresh`, networks, dataSets }, {});
  await calculateCommand();
  // Analyses are left out: their stored figures have the same keys and would replace the new ones
  // in the map.
  const afresh = new Map(currentFigures({ ...useModelStore.getState().model, analyses: [] }));
  return shown.flatMap(([place, { value, error }]) => {
    const now = afresh.get(place);
    // A place for which the new calculation shows no figure has nothing to be compared with.
    if (!now) return [];
    // Two figures with a spread of 1 around the value 2 may differ by 6 * sqrt(2 / 300) + 0.0003,
    // about 0.49; two exact ones only by the 0.0003. A difference that is NaN fails the comparison
    // below and is reported.
    const allowed = 6 * Math.sqrt((error ** 2 + now.error ** 2) / 300) + 1e-4 * (1 + Math.abs(value));
    return Math.abs(now.value - value) <= allowed ? [] : [`${place}: ${value}, afresh ${now.value}`];
  });
}

/** A repeatable sequence of numbers from 0 up to 1. */
function randomNumbers(seed: number) {
  // The state belongs to the returned function, so a session draws the same numbers whether or not
  // others ran before it.
  let state = Math.imul(seed, 0x9e3779b1);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    // The unsigned shift turns the signed 32-bit result into 0 up to 2 ** 32 - 1. The quotient
    // stays below 1, so the index that oneOf makes from it stays within the list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
