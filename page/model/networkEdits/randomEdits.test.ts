/*
 * Puts a store through long random sequences of edits and checks after each that the model is
 * still sound and that results, analyses and dynamic answers still belong to it. A seeded number
 * generator chooses a network, nodes, a case and then an edit from a table, so a failing sequence
 * can be run again from its seed. The faults are gathered as texts, and an empty list means that
 * all is well. At the end the last model is saved and opened, everything is undone to the noted
 * start, and everything is redone.
 */
import { expect, test, vi } from 'vitest';
import type { DataTable, Model, Network, Node, NodeType } from '../../../common/document/documentTypes';
import { isDynamicNetwork, modelDefaultEngine } from '../../../common/document/engineChoice';
import { isReservedName, isValidIdentifier } from '../../../common/document/identifiers';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { linkedParents } from '../../../common/document/parentCombinations';
import type { DbnResult } from '../../../common/document/resultTypes';
import { basesIn, basisOf } from '../basis/basis';
import { NOTHING_REMEMBERED } from '../basis/ownFigures';
import { parseModelText } from '../document/readModelText';
import { serializeModel } from '../document/writeModelText';
import { reachesWithinStep } from '../dynamic/lagRules';
import { validateNetworkLink } from '../links/networkLinkRules';
import { findDanglingReferences } from '../networks/danglingReferences';
import { analysisCaseMissing, isAnalysisStale } from '../store/analysisStaleness';
import { draftAt } from '../store/drafts';
import { engineModeOf, inEngineMode } from '../store/engineModes';
import type { Step } from '../store/steps';
import type { ModelStore } from '../store/storeActions';
import { calculated, inputsOfNetworks, outdatedResults, withTextsOfNow } from '../store/testing/resultInputs';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';
import { isExpressionTable } from '../tables/compiledTables';

/** What an action may need, picked at random from what is there. */
interface Picks {
  /**
   * The active network when the edit runs, so edits that take no network id work on the same one
   * as those that do.
   */
  network: Network;
  node: Node;
  /**
   * From the same network, and it may be the very same node, so edits also meet a repeated id or a
   * link from a node to itself.
   */
  other: Node;
  caseId: string;
  /** From 0 up to, but not including, the limit. */
  below(limit: number): number;
  /**
   * Gives undefined for an empty list, in spite of its type; edits that may pass one have a
   * fallback.
   */
  oneOf<T>(items: readonly T[]): T;
}

/** Every row is an edit that the user can make; it may be refused. */
const EDITS: Record<string, (store: ModelStore, picks: Picks) => unknown> = {
  addNode: (store) => store.addNode(),
  addSimulationNode: (store) => store.addSimulationNode(),
  deleteNodes: (store, { node }) => store.deleteNodes([node.id]),
  duplicateNodes: (store, { node, other }) => store.duplicateNodes([node.id, other.id]),
  // The actions look up the current state themselves, so the paste sees the cut although both are
  // called on the same snapshot. The snapshot's own model stays as it was before the cut.
  cutAndPaste(store, { node, other }) {
    store.cutNodes([node.id, other.id]);
    store.pasteNodes();
  },
  // Some of these are to be refused or made different: "b" and "B" count as the same id in
  // idFaults, which ignores case.
  changeNodeId: (store, { node, oneOf }) =>
    store.changeNodeId(node.id, oneOf(['a', 'b', 'B', 'if', '2x', 'Yes', `${node.id}_1`])),
  renameNode: (store, { node, oneOf }) => store.renameNode(node.id, oneOf(['Rain', 'Flood', 'a b'])),
  setNodeIO: (store, { network, node, oneOf }) =>
    store.setNodeIO(network.id, node.id, oneOf([{ input: true }, { output: true }, { output: false }])),
  changeNodeType: (store, { node, oneOf }) =>
    store.changeNodeType(node.id, oneOf<NodeType>(['Boolean', 'Labelled', 'Ranked', 'ContinuousInterval'])),
  setNodeStates(store, { node, oneOf }) {
    const states = node.configuration.states ?? [];
    // Another order, one state more, one fewer and other names each ask something different of
    // tables and evidence. A node with one state gives an empty list by slice(1), which is
    // filtered out below.
    const lists = [
      [...states].reverse(),
      [...states, 'More'],
      states.slice(1),
      ['Yes', 'No'],
      ['Low', 'High'],
    ];
    if (!isSimulationNode(node)) store.setNodeStates(node.id, oneOf(lists.filter(({ length }) => length)));
  },
  addLink: (store, { node, other }) => store.addLink(node.id, other.id),
  linkAll: (store, { network, node }) => {
    // Four at most, because columns multiply with every parent: four of two states already make
    // 16.
    for (const { id } of network.nodes.slice(0, 4))
      if (store.canLink(id, node.id)) store.addLink(id, node.id);
  },
  deleteLink: (store, { network, oneOf }) => {
    // Without links oneOf gives undefined, and taking parent and child from it would throw.
    if (!network.links.length) return;
    const { parent, child } = oneOf(network.links);
    store.deleteLink(parent, child);
  },
  // The last choice is unsorted and has a fraction; it comes to lags 1 and 2. Networks that aren't
  // dynamic ignore all of these.
  setLinkLags: (store, { node, other, oneOf }) =>
    store.setLinkLags(node.id, other.id, oneOf([[0], [1], [0, 1], [2, 1.5]])),
  reorderParent: (store, { node, oneOf }) => store.reorderParent(node.id, oneOf([0, 1]), oneOf([-1, 1])),
  setParentOrder: (store, { node, other }) => store.setParentOrder(node.id, [other.id]),
  // The row goes up to 2 and the column up to 4, so the cell may well lie outside the table.
  setNptProbability: (store, { node, below }) =>
    store.setNptProbability(node.id, below(3), below(5), below(10) / 10),
  setNodeVariables: (store, { node, oneOf }) =>
    store.setNodeVariables(
      node.id,
      oneOf([[], [{ name: 'p', value: 0.3 }], [{ name: 'p', value: 0.4 }], [{ name: 'q', value: 0.4 }]]),
    ),
  // The node need not have a constant of that name; a cell that names a missing one is a fault in
  // tableFaults.
  setNptCellConstant: (store, { node, below, oneOf }) =>
    store.setNptCellConstant(node.id, below(2), below(3), oneOf(['p', 'q'])),
  setNodeExpression: (store, { node, other }) => store.setNodeExpression(node.id, [other.id]),
  setPartitions(store, { network, node, below }) {
    // A parent read at two steps is listed once for each link, so repeated ids are removed before
    // the list is used. Then all parents are passed, or all but the first.
    const parents = linkedParents(network, node).map(({ id }) => id);
    store.setPartitions(node.id, [...new Set(parents)].slice(below(2)));
  },
  setTableType: (store, { node, oneOf }) => {
    if (!isSimulationNode(node)) store.setTableType(node.id, oneOf(['Manual', 'Expression']));
  },
  restoreManualStash: (store, { node }) => store.restoreManualStash(node.id),
  restorePartitionStash: (store, { node }) => store.restorePartitionStash(node.id),
  setBooleanNpt(store, { network, node, oneOf }) {
    const parents = linkedParents(network, node);
    // This form is only asked for where the node and all its parents have states to list.
    if ([node, ...parents].some(isSimulationNode)) return;
    store.setBooleanNpt(node.id, { fn: 'or', parentIds: oneOf([[], parents.map(({ id }) => id)]) });
  },
  setAsymmetricNpt(store, { network, node, below }) {
    const parents = linkedParents(network, node);
    if ([node, ...parents].some(isSimulationNode)) return;
    const probs = (node.configuration.states ?? []).map(() => 0.5);
    // Half the time the first chance is tied to the constant p, whether the node has one or not
    // and whatever its value is.
    const probRefs = below(2) ? ['p'] : undefined;
    const fragments = [{ id: 'f', name: 'F', probs, ...(probRefs && { probRefs }) }];
    store.setAsymmetricNpt(node.id, { fragments, rules: [], defaultFragmentId: 'f' });
  },
  // A node without states has nothing to pick from and gets the number 3 as its value.
  setObservation: (store, { node, caseId, oneOf }) =>
    store.setObservation(node.id, oneOf(node.configuration.states ?? []) ?? 3, caseId),
  // Two weights, however many states the node has.
  setSoftObservation: (store, { node, caseId }) => store.setSoftObservation(node.id, [0.2, 0.8], caseId),
  setConstantObservation: (store, { node, caseId }) =>
    store.setConstantObservation(node.id, 'p', 0.1, caseId),
  setIntervention: (store, { node, caseId }) => store.setIntervention(node.id, { value: 1 }, caseId),
  // One call carries one edit or two, and the second may clear a constant that was never set.
  applyObservationEdits: (store, { network, node, caseId, below }) =>
    store.applyObservationEdits([
      {
        dataSetId: caseId,
        networkId: network.id,
        nodeId: node.id,
        op: 'set-evidence',
        entries: [{ value: 1 }],
      },
      ...(below(2)
        ? [
            {
              dataSetId: caseId,
              networkId: network.id,
              nodeId: node.id,
              op: 'clear-const',
              constantName: 'p',
            } as const,
          ]
        : []),
    ]),
  addCrossLink(store, { network, node, oneOf }) {
    const target = oneOf(store.model.networks);
    // The first node without parents, since an input takes its value from another network and not
    // from a parent here.
    const input = target.nodes.find(({ id }) => !target.links.some(({ child }) => child === id));
    if (!input || target === network) return;
    store.setNodeIO(network.id, node.id, { output: true });
    store.setNodeIO(target.id, input.id, { input: true });
    const ends = [network.id, node.id, target.id, input.id] as const;
    const [sourceNetwork, sourceNode, targetNetwork, targetNode] = ends;
    if (validateNetworkLink(store.model, ...ends).ok)
      store.addCrossLink({ sourceNetwork, sourceNode, targetNetwork, targetNode });
  },
  clearObservation: (store, { node, caseId }) => store.clearObservation(node.id, caseId),
  // Clears all that the case holds in a single call; for a case without observations the list is
  // empty.
  clearObservations: (store, { caseId }) =>
    store.clearObservations(
      store.model.dataSets
        .find(({ id }) => id === caseId)!
        .observations.map(({ network, node }) => ({ dataSetId: caseId, network, node })),
    ),
  setObservationCensored: (store, { node, caseId, below }) =>
    store.setObservationCensored(node.id, { min: below(2) }, caseId),
  clearIntervention: (store, { node, caseId }) => store.clearIntervention(node.id, caseId),
  // For a node without evidence the second edit takes back all that the first one did.
  enterAndTakeBack(store, { node, caseId }) {
    store.setSoftObservation(node.id, [1], caseId);
    store.clearObservation(node.id, caseId);
  },
  addNetwork: (store, { oneOf }) =>
    store.addNetwork(oneOf(['', 'Road', 'road']), oneOf(['standard', 'dynamic'])),
  changeNetworkId: (store, { network, oneOf }) =>
    store.changeNetworkId(network.id, oneOf(['road', 'ROAD', 'town', 'a-b'])),
  duplicateNetwork: (store, { network }) => store.duplicateNetwork(network.id),
  deleteNetworks(store, { network, below }) {
    // With three networks or fewer, it deletes in only one of five draws, so that a sequence
    // seldom runs short of networks to edit.
    if (store.model.networks.length > 3 || !below(5)) store.deleteNetworks([network.id]);
  },
  addConfounder: (store, { network, node, other }) => store.addConfounder(network.id, node.id, other.id),
  setNetworkKind: (store, { network, oneOf }) =>
    store.setNetworkKind(network.id, oneOf(['standard', 'dynamic', 'causal'])),
  copyNetworks(store, { network, oneOf }) {
    store.copyNetworks([network.id, oneOf(store.model.networks).id]);
  },
  cutNetwork(store, { network }) {
    if (store.model.networks.length > 3) store.cutNetwork(network.id);
  },
  pasteNetwork(store, { oneOf }) {
    // The limit on the number of networks keeps the model, and with it each check, small;
    // importModel has one as well.
    if (store.model.networks.length < 8) store.pasteNetwork(oneOf([undefined, { x: 10, y: 10 }]));
  },
  moveNetwork: (store, { network, oneOf }) => store.moveNetwork(network.id, oneOf([-1, 1, 2])),
  createGroup: (store, { network, oneOf }) =>
    store.createGroup(undefined, oneOf([[], [network.id, store.model.networks[0].id]])),
  addToGroup: (store, { network, oneOf }) =>
    store.addToGroup(oneOf(store.model.groups ?? [])?.id ?? 'none', [network.id]),
  setGroupCollapsed: (store, { oneOf }) =>
    store.setGroupCollapsed(oneOf(store.model.groups ?? [])?.id ?? 'none', oneOf([true, false])),
  applyAutoGroups: (store, { oneOf }) => store.applyAutoGroups(oneOf(['add', 'replace'])),
  createNodeGroup: (store, { network, node, other }) =>
    store.createNodeGroup(network.id, undefined, [node.id, other.id]),
  addToNodeGroup: (store, { network, node }) => {
    const group = store.model.nodeGroups?.find((each) => each.network === network.id);
    store.addToNodeGroup(group?.id ?? 'none', [node.id]);
  },
  addCase: (store, { oneOf }) => store.addCase(oneOf(['', 'Case 1', 'Flood'])),
  cloneCase: (store, { caseId }) => store.cloneCase(caseId),
  deleteCase: (store, { caseId }) => store.deleteCase(caseId),
  renameCase: (store, { caseId, oneOf }) => store.renameCase(caseId, oneOf(['Case 1', 'Drought', ' '])),
  clearCase: (store, { caseId }) => store.clearCase(caseId),
  setActiveCase: (store, { caseId }) => store.setActiveCase(caseId),
  reorderCase: (store, { caseId, below }) => store.reorderCase(caseId, below(3)),
  applyGeneratedManualNpt(store, { network, node }) {
    // The product of the parents' state counts: 4 for two yes/no parents, 1 without parents. It is
    // 0 as soon as one parent has no states, and then no grid can be made.
    const columns = linkedParents(network, node).reduce((count, each) => count * stateCount(each), 1);
    if (isExpressionTable(node) && !isSimulationNode(node) && columns)
      store.applyGeneratedManualNpt(
        node.id,
        (node.configuration.states ?? []).map(() => Array(columns).fill(0.5)),
      );
  },
  leaveTableForm: (store, { node, oneOf }) => {
    // Passing null leaves the form; which of the two forms is left doesn't depend on the one that
    // the node has.
    if (!isSimulationNode(node)) oneOf([store.setBooleanNpt, store.setAsymmetricNpt])(node.id, null);
  },
  setModelSettings: (store, { oneOf }) =>
    store.setModelSettings(oneOf([{ sampleSizeRanked: 5 }, { sampleSizeRanked: 9 }, { convergence: 0.1 }])),
  setNetworkSettings: (store, { network, oneOf }) =>
    store.setNetworkSettings(oneOf([{ iterations: 7 }, { iterations: undefined }]), network.id),
  switchEngineMode: (store, { oneOf }) => store.switchEngineMode(oneOf(['dd', 'tpx', 'tpx+'])),
  setDbnResult: (store, { network }) => {
    // The answers are made from the model as it is now, so a later edit that changes the basis
    // also changes what answerOf would give.
    if (isDynamicNetwork(network))
      store.setDbnResult(network.id, answerOf(store, network.id, store.activeCaseId));
  },
  setDbnCaseResults: (store, { network, caseId }) => {
    if (isDynamicNetwork(network))
      store.setDbnCaseResults(network.id, {
        [caseId]: { result: answerOf(store, network.id, caseId), key: '' },
      });
  },
  importModel(store) {
    // A copy, so that the imported model shares no objects with the one in the store.
    if (store.model.networks.length < 5) store.importModel(structuredClone(store.model));
  },
  analyse(store, { caseId }) {
    const { model } = store;
    // An analysis that is there already is run again with its own scope, not with the case picked
    // here. If its case has been deleted, nothing is run.
    const scope = model.analyses?.[0]?.scope ?? { networkId: '*', dataSetId: caseId };
    const each = model.dataSets.find(({ id }) => id === scope.dataSetId);
    if (!each) return;
    const ids = model.networks.map(({ id }) => id);
    const id = model.analyses?.[0]?.id ?? store.addAnalysis({ kind: 'sensitivity', title: '', scope });
    // The inputs that were read are kept as the result itself, so that storeFaults can compare
    // them line by line with those of a later model.
    store.setAnalysisResult(id, inputsOfNetworks(model, each, ids), 'dd', { from: model });
  },
  /** Typed, pasted or discarded. */
  editData(store, { oneOf }) {
    // The edited rows may equal the saved ones. Two of the three choices write a draft and the
    // third discards it.
    const table = store.model.dataTables!.find(({ id }) => id === DATA)!;
    const edited = { ...table, rows: [[oneOf(['1', '2'])], [oneOf(['1', '2'])]] };
    store.setDraft({ table: DATA }, oneOf([edited, edited, undefined]), oneOf([true, false]));
  },
  saveData(store) {
    const edited = draftAt(store.drafts, { table: DATA }) as DataTable | undefined;
    if (edited) store.putDataTable(edited, { readers: [], draft: edited });
  },
  undo: (store) => store.undo(),
  redo: (store) => store.redo(),
  calculate,
  /** Likelier than others, so that there are results to lose. */
  calculateAgain: calculate,
  calculateMore: calculate,
};

/** As the runs do it; the analysis reads all networks. */
function calculate(store: ModelStore) {
  store.setModel(calculated(store.model));
  store.pruneModLog();
}

const DATA = 'data';

const SEQUENCES = 60;
/** Fewer than the undo history holds. */
const EDITS_EACH = 40;

/** They change texts that results rest on, and nothing that a calculation would notice. */
const RENAMES = ['changeNodeId', 'renameNode'];

/**
 * The seeds are 1 to 60, which makes 2400 edits in all. Each seed is a test of its own and is
 * named in its title.
 */
const seeds = Array.from({ length: SEQUENCES }, (_, i) => i + 1);

test.each(seeds)(
  'any edits leave a sound model with its own results, and can be undone and redone (%i)',
  (seed) => {
    // Refused links are told to the console.
    vi.spyOn(console, 'log').mockImplementation(() => {});
    // Picks and edits draw from this one sequence, so an extra draw anywhere changes all that
    // follows for the seed.
    const next = randomNumbers(seed);
    const store = storeWith(startModel());
    const done: string[] = [];
    // The message lists the edits so far, the last of which brought the fault about.
    const check = () => expect(storeFaults(store.getState()), `seed ${seed}: ${done.join(', ')}`).toEqual([]);
    calculate(store.getState());
    let oldest: Step | undefined;
    // A copy, so that an edit which alters an old model in place is noticed when the undone model
    // is compared with it.
    let first = structuredClone(startOf(store.getState()));
    for (let i = 0; i < EDITS_EACH; i++) {
      const picks = picksFrom(store.getState(), next);
      // Drawn by position, so adding or moving a row of the table gives each seed another
      // sequence.
      const name = picks.oneOf(Object.keys(EDITS));
      done.push(name);
      const { model } = store.getState();
      EDITS[name](store.getState(), picks);
      // A refused rename leaves the same model object and needs nothing. After one that went
      // through, the texts kept with the results are brought up to the new names, or they would
      // count as outdated although no figure has changed.
      if (RENAMES.includes(name) && store.getState().model !== model)
        store.setState({
          model: withTextsOfNow(store.getState().model),
          remembered: NOTHING_REMEMBERED,
        });
      check();
      const [earliest] = store.getState().past;
      // The earliest step changes when the first edit comes in, or when undo has emptied the
      // history and a new edit follows. Undoing everything then leads to another start, which is
      // noted here.
      if (earliest !== oldest) [oldest, first] = [earliest, structuredClone(startOf(store.getState()))];
    }
    // A sequence may end in the middle of the history. Going to its newest end first makes "last"
    // the state that the redo at the end must reach.
    while (store.getState().future.length) store.getState().redo();
    const { model: last, particle, drafts } = store.getState();
    const opened = parseModelText(serializeModel(last));
    expect(basesOf(opened), `seed ${seed}: ${done.join(', ')}, saved and opened`).toEqual(basesOf(last));
    done.push('undo all');
    while (store.getState().past.length) {
      store.getState().undo();
      check();
    }
    // The choice of the engine is no step.
    const expected = inEngineMode(first.model, engineModeOf(last, particle));
    expect(withoutFigures(store.getState().model), `seed ${seed}`).toEqual(withoutFigures(expected));
    expect(store.getState().drafts).toEqual(first.edits);
    while (store.getState().future.length) store.getState().redo();
    expect(withoutFigures(store.getState().model)).toEqual(withoutFigures(last));
    expect(store.getState().drafts).toEqual(drafts);
    check();
  },
);

/** What the history goes back to. */
function startOf({ past, model, drafts }: ModelStore) {
  // Not every step holds a model. The first that does has the one from before all edits in the
  // history; if none does, the model hasn't changed and the present one is the start.
  return { model: past.find((step) => step.model)?.model ?? model, edits: past[0]?.edits ?? drafts };
}

/** What the figures of all networks rest on, in every case. */
function basesOf(model: Model) {
  return model.dataSets.map((each) => ({ ...basesIn(model, each) }));
}

/** Undo brings back a model, and with it whatever is known of its figures now. */
function withoutFigures({ networks, dataSets, ...model }: Model) {
  return {
    ...model,
    networks: networks.map(({ dbnResult, dbnCaseResults, ...network }) => network),
    dataSets: dataSets.map(({ results, bases, engine, ...each }) => each),
  };
}

/** Equal whenever a calculation would give the same. */
function answerOf({ model }: ModelStore, networkId: string, caseId: string): DbnResult {
  // Seven characters read in base 36 stay below 36 to the power 7, about 78 billion, which a
  // number holds exactly. The remainder then gives a step count below a million; unequal bases may
  // in rare cases share one.
  return { steps: Number.parseInt(basisOf(model, caseId, networkId)!.slice(1, 8), 36) % 1e6 };
}

function storeFaults({ model, particle, dbnResults }: ModelStore): string[] {
  const answered = model.networks.filter((network) => isDynamicNetwork(network) && network.dbnResult);
  // The answer shown for a network must be one that it still holds, either its own or that of one
  // of its cases. They are told apart by their step counts.
  const answers = answered.filter(({ id, dbnResult, dbnCaseResults = {} }) =>
    [dbnResult!, ...Object.values(dbnCaseResults)].some(
      ({ result }) => result.steps === dbnResults[id]?.result.steps,
    ),
  );
  // Only analyses that the model presents as up to date are examined; one that is stale or has
  // lost its case makes no claim to be right.
  const current = (model.analyses ?? []).filter(
    (analysis) =>
      analysis.computedAt && !isAnalysisStale(model, analysis) && !analysisCaseMissing(model, analysis),
  );
  const misjudged = current.filter(({ scope, provenance, data }) => {
    const each = model.dataSets.find(({ id }) => id === scope.dataSetId)!;
    // It may have read nodes that are gone since, as long as they said nothing about the others.
    const read = ['', ...(data as string).split('\n')];
    const now = inputsOfNetworks(model, each, Object.keys(provenance!.fp)).split('\n');
    return now.some((inputs) => !read.includes(inputs));
  });
  // The shown answers have to match in number too: each answered network has a matching one, and
  // no answer is left over for a network that lost its result.
  return [
    ...faultsOf(model),
    ...outdatedResults(model),
    ...misjudged.map(() => 'an analysis counts as current'),
    ...(particle === (modelDefaultEngine(model) === 'particle') ? [] : ['shows another engine']),
    ...(answers.length === answered.length && answered.length === Object.keys(dbnResults).length
      ? []
      : [`shows answers of ${Object.keys(dbnResults)} for ${answered.map(({ id }) => id)}`]),
  ];
}

function startModel(): Model {
  const model = linkedModel();
  const [weather, road] = model.networks;
  // A link between networks needs an output at its source and an input at its target, or faultsOf
  // would object to the start itself.
  weather.nodes[1].configuration.output = true;
  road.nodes[0].configuration.input = true;
  // Several edits name the constant p, so one node has it from the beginning.
  weather.nodes[1].configuration.variables = [{ name: 'p', value: 0.2 }];
  // One node reads itself a step back, and the other reads the same parent at two steps, so loops
  // over time and repeated parents are there from the first edit. The last argument of yesNoNode
  // equals the number of links to the node.
  const dynamic: Network = {
    id: 'tank',
    name: 'Tank',
    kind: 'dynamic',
    nodes: [yesNoNode('full', 'Full', 1), yesNoNode('alarm', 'Alarm', 2)],
    links: [
      { parent: 'full', child: 'full', lag: 1 },
      { parent: 'full', child: 'alarm' },
      { parent: 'full', child: 'alarm', lag: 1, label: 'late' },
    ],
  };
  return {
    ...model,
    dataSets: model.dataSets.map((each) => ({ ...each, results: [] })),
    networks: [weather, road, dynamic],
    dataTables: [{ id: DATA, name: 'Pumps', columns: ['a'], rows: [['1'], ['1']] }],
    groups: [{ id: 'grp-1', label: 'All', members: ['weather', 'road'] }],
    nodeGroups: [{ id: 'ngrp-1', network: 'weather', label: 'Water', members: ['rain', 'wet'] }],
  };
}

/** Goes to one of the networks and picks from it. */
function picksFrom(store: ModelStore, next: () => number): Picks {
  const { networks, dataSets } = store.model;
  const below = (limit: number) => Math.floor(next() * limit);
  const oneOf = <T>(items: readonly T[]) => items[below(items.length)];
  // Empty networks are passed over as long as another has nodes, since most edits need one.
  const filled = networks.filter(({ nodes }) => nodes.length);
  const network = oneOf(filled.length ? filled : networks);
  // Edits such as addLink look up the active network. The test reads the state again after this
  // call, so the edit gets a state in which the change is in force.
  store.setActiveNetwork(network.id);
  // An empty network is asked for nodes that it doesn't have.
  const nodes = network.nodes.length ? network.nodes : [yesNoNode('nobody', 'Nobody')];
  return { network, node: oneOf(nodes), other: oneOf(nodes), caseId: oneOf(dataSets).id, below, oneOf };
}

/** A repeatable sequence of numbers from 0 up to 1. */
function randomNumbers(seed: number) {
  let state = seed;
  return () => {
    // The sum is brought back to 32 bits, so the state stays a whole number that the bit
    // operations can work on exactly.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    // The shift by 0 makes the value unsigned. At most it is 2^32 - 1, so the quotient stays below
    // 1 and below(limit) stays under its limit.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

function faultsOf(model: Model): string[] {
  const entries = model.dataSets.flatMap((each) => [
    ...each.observations,
    ...each.results,
    ...(each.interventions ?? []),
  ]);
  // An entry is lost when its network is gone as well as when only its node is.
  const lost = entries.filter(({ network, node }) => {
    const found = model.networks.find(({ id }) => id === network);
    return !found?.nodes.some(({ id }) => id === node);
  });
  const wrongEnds = (model.links ?? []).filter((link) => {
    const end = (network: string, node: string) =>
      model.networks.find(({ id }) => id === network)?.nodes.find(({ id }) => id === node)?.configuration;
    // For a node or network that is gone the configuration is undefined, so a link to nothing is
    // reported here too.
    return (
      !end(link.sourceNetwork, link.sourceNode)?.output || !end(link.targetNetwork, link.targetNode)?.input
    );
  });
  // Members of all groups are put in one list, so an id counts as repeated both across groups and
  // within one. Nodes get their network in front, because two networks may use the same node id.
  return [
    ...idFaults(model.networks),
    ...repeated(model.dataSets.map(({ id }) => id)).map((id) => `two cases are called ${id}`),
    ...repeated((model.groups ?? []).flatMap(({ members }) => members)).map((id) => `${id} is in two groups`),
    ...repeated(
      (model.nodeGroups ?? []).flatMap(({ network, members }) => members.map((key) => `${network}.${key}`)),
    ).map((key) => `${key} is in two groups`),
    ...findDanglingReferences(model).map(({ where, missing }) => `${where} names ${missing}`),
    ...lost.map(({ network, node }) => `a case names ${network}.${node}`),
    ...wrongEnds.map(({ sourceNode, targetNode }) => `${sourceNode} to ${targetNode} joins other nodes`),
    ...model.networks.flatMap((network) => [
      ...idFaults(network.nodes),
      ...linkFaults(network),
      ...network.nodes.flatMap((node) => tableFaults(network, node).map((fault) => `${node.id} ${fault}`)),
    ]),
  ];
}

function repeated(texts: string[]) {
  // Returns every copy after the first: a, b, a, a gives a, a.
  return texts.filter((text, i) => texts.indexOf(text) !== i);
}

function idFaults(items: { id: string }[]) {
  const ids = items.map(({ id }) => id);
  const lowerCased = ids.map((id) => id.toLowerCase());
  // Of two ids that differ only in case, the later one is reported.
  return ids.filter(
    (id, i) => !isValidIdentifier(id) || isReservedName(id) || lowerCased.indexOf(lowerCased[i]) !== i,
  );
}

function linkFaults({ kind, nodes, links, confounders = [] }: Network) {
  const ids = new Set(nodes.map(({ id }) => id));
  // In a dynamic network only links within the step can close a loop; elsewhere all links are
  // looked at.
  const within = links.filter(({ lag = 0 }) => kind !== 'dynamic' || lag === 0);
  const keys = links.map(({ parent, child, lag = 0 }) => `${parent}→${child} at ${kind ? lag : 0}`);
  // Each link is tested against the others alone: it closes a loop if they already lead from its
  // child back to its parent. So every link of a loop is reported, not just one.
  return [
    ...links
      .filter(({ parent, child }) => !ids.has(parent) || !ids.has(child))
      .map(() => 'a link to nowhere'),
    ...confounders.filter(({ a, b }) => !ids.has(a) || !ids.has(b)).map(() => 'a mark on nothing'),
    ...keys.filter((key, i) => keys.indexOf(key) !== i),
    ...within
      .filter((link) =>
        reachesWithinStep(
          within.filter((each) => each !== link),
          link.parent,
          link.child,
        ),
      )
      .map(({ parent, child }) => `${parent}→${child} closes a loop`),
  ];
}

function tableFaults(network: Network, node: Node): string[] {
  const { table = {}, variables = [] } = node.configuration;
  const { probabilities = [], cellRefs = {} } = table;
  const parents = linkedParents(network, node);
  // A parent counts once for each link, so one of two states read at two steps gives 4 columns.
  // One without states counts as 1 here, and a grid over it is reported separately below.
  const columns = parents.reduce((count, parent) => count * Math.max(1, stateCount(parent)), 1);
  const isConstant = (name: string) => variables.some((constant) => constant.name === name);
  const unbound = Object.entries(cellRefs).filter(([cell, name]) => {
    const [row, column] = cell.split(',').map(Number);
    const value = variables.find((constant) => constant.name === name)?.value;
    // Both tests are needed: with the constant gone and the cell outside the grid, both values are
    // undefined and would pass as equal.
    return !isConstant(name) || probabilities[row]?.[column] !== value;
  });
  // An expression table must hold no grid at all, so the shape and the cells are not looked at.
  if (isExpressionTable(node)) return probabilities.length ? ['keeps a grid beside its expression'] : [];
  // One row for each state and one column for each combination of the parents' states. With a
  // state count of 0, an empty grid fits.
  const fits =
    probabilities.length === stateCount(node) && probabilities.every((row) => row.length === columns);
  return [
    ...(fits
      ? []
      : [`has a table of ${probabilities.length} × ${probabilities[0]?.length}, not × ${columns}`]),
    ...(parents.some(isSimulationNode) ? ['has a grid over a parent without states'] : []),
    ...unbound.map(([cell, name]) => `shows ${name} in ${cell}`),
  ];
}
