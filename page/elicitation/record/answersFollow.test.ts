/*
 * Checks what stays of a table that an expert accepted once the model around it is edited. The
 * helper accepted answers the planned questions, has them fitted, writes the table and signs it
 * off; a test then edits through the store's actions, and tableNow generates the table again where
 * numbers are compared. All of this goes through the one model store, so a test replaces the model
 * before it edits, and what it reads from the store has to be read again after an edit.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import { parentStates, statePositions } from '../../../common/document/parentCombinations';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { generateNpt } from '../../engine/routes/analysisRoutes';
import { alignElicitationParents } from '../../model/elicitation/elicitationRecord';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { ModelStore } from '../../model/store/storeActions';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { fitElicitation } from '../fit/elicitationClient';
import { fitRequest } from '../fit/fitRequest';
import { tableReadiness } from '../pages/tableReadiness';
import { elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { acceptElicitation, canAccept } from './acceptElicitation';
import { setAnswer } from './answers';
import { elicitationStatus } from './elicitationStatus';
import { planAllQuestions } from './questionPlan';
import { writeElicitedTable } from './writeElicitedTable';

engineForTests();

/**
 * One row for each planned question and one count for each state, so a plan may have four
 * questions at most. Of the first row, delay takes 10, 3, 4 and 5 of 22, and grade, with three
 * states, 10, 3 and 4 of 17.
 */
const SAID = [
  [10, 3, 4, 5],
  [10, 5, 2, 4],
  [10, 2, 5, 3],
  [10, 4, 3, 2],
];

/** Puts the node into the store with a table that an expert has accepted. */
async function accepted(node: Node, parents: Node[], changes: Partial<ElicitationRecord> = {}) {
  // The node stands first in the family's network; the readers below count on that when they take
  // the first node.
  const { network, record } = elicitedFamily(node, parents, { checks: false, ...changes });
  const dataSets = [{ id: 'Case 1', observations: [], results: [] }];
  useModelStore.setState({ model: { id: 'm', networks: [network], dataSets }, activeNetworkId: 'net' });
  const answers = planAllQuestions(network, node, record).reduce((each, question, i) => {
    const counts = SAID[i].slice(0, node.configuration.states!.length);
    const sum = counts.reduce((all, count) => all + count, 0);
    return setAnswer(each, question, { probabilities: counts.map((count) => count / sum), source: 'typed' });
  }, record);
  const fit = await fitElicitation(fitRequest(network, node, answers, { table: true }));
  // The table must be in the store before it is accepted: acceptElicitation reads the node from
  // there and quietly does nothing unless its status is coherent.
  writeElicitedTable('net', node, answers, fit, tableReadiness(network, node, answers, fit, false));
  acceptElicitation('net', node.id);
}

/** The shares of the node's states in each case, by their labels. A yes/no parent is named by its place. */
async function tableNow() {
  const { model } = useModelStore.getState();
  const [network] = model.networks;
  const [node] = network.nodes;
  const grid = (await generateNpt(model, { node: node.id, network: 'net' }))!;
  const parents = parentStates(network, node);
  return new Map(
    grid[0].map((_, column) => {
      const places = statePositions(column, parents);
      // The labels of night could differ after its type changes, but its places 0 and 1 still
      // match the old cases.
      const words = parents.map(({ id, states }, i) => [id, id === 'night' ? places[i] : states[places[i]]]);
      const shares = node.configuration.states!.map((state, row) => [state, grid[row][column]] as const);
      return [caseName(Object.fromEntries(words)), new Map(shares)];
    }),
  );
}

/**
 * Sorting makes the name independent of the order of the parents, which may differ once a cause is
 * linked again.
 */
const caseName = (values: object) => JSON.stringify(Object.entries(values).sort());

/**
 * Kept as one object, because a test below recognises this node by identity.
 */
const delay = labelled('delay', 'None', 'Short', 'Long', 'Off');
const grade = nodeOfType('grade', { type: 'Ranked', states: ['Low', 'Mid', 'High'] });
const season = () => labelled('season', 'Summer', 'Autumn', 'Winter');
const skill = () => nodeOfType('skill', { type: 'Ranked', states: ['Low', 'Mid', 'High'] });

// The last value of a row tells whether the record can still be accepted after the edit; it is
// checked for delay only.
test.each<[string, Node, Node[], (store: ModelStore) => void, boolean]>([
  ['a cause is deleted', delay, [season(), yesNo('night')], (store) => store.deleteNodes(['night']), true],
  [
    'a cause is unlinked and linked again',
    delay,
    [season(), yesNo('night')],
    (store) => {
      store.deleteLink('season', 'delay');
      store.addLink('season', 'delay');
    },
    true,
  ],
  [
    'a cause has lost a state',
    delay,
    [season(), yesNo('night')],
    (store) => store.setNodeStates('season', ['Summer', 'Autumn']),
    true,
  ],
  [
    'a cause has lost its usual state',
    delay,
    [season(), yesNo('night')],
    (store) => store.setNodeStates('season', ['Winter', 'Autumn']),
    true,
  ],
  [
    'nobody was asked about a cause’s new state',
    delay,
    [season(), yesNo('night')],
    (store) => store.setNodeStates('season', ['Summer', 'Mud', 'Autumn', 'Winter']),
    false,
  ],
  [
    'a yes/no cause is a labelled one now',
    delay,
    [season(), yesNo('night')],
    (store) => store.changeNodeType('night', 'Labelled'),
    true,
  ],
  [
    'it has lost a state itself',
    delay,
    [season(), yesNo('night')],
    (store) => store.setNodeStates('delay', ['None', 'Short', 'Off']),
    true,
  ],
  [
    'nobody was asked about its own new state',
    delay,
    [season(), yesNo('night')],
    (store) => store.setNodeStates('delay', ['New', 'None', 'Short', 'Long', 'Off']),
    false,
  ],
  [
    'a grade’s cause is deleted',
    grade,
    [skill(), yesNo('night')],
    (store) => store.deleteNodes(['night']),
    true,
  ],
  [
    'a grade’s cause has another grade',
    grade,
    [skill(), yesNo('night')],
    (store) => store.setNodeStates('skill', ['Low', 'Mid', 'High', 'Top']),
    false,
  ],
])('an accepted table keeps its numbers when %s', async (_, node, parents, edit, isWhole) => {
  await accepted(node, parents);
  const before = await tableNow();
  edit(useModelStore.getState());
  const after = await tableNow();
  let compared = 0;
  for (const [words, shares] of after) {
    // With night deleted, a case has no night in its name, so it is compared with the old case at
    // night's first place. A case with a new state of a cause matches neither and is skipped.
    const old =
      before.get(words) ?? before.get(caseName({ ...Object.fromEntries(JSON.parse(words)), night: 0 }));
    if (!old) continue;
    // Shares of states that went are spread over the rest in proportion: 10, 3, 4 and 5 of 22
    // without the 4 leave 18, so the first becomes 10 / 18 = 0.556. A new state had no share and
    // must get 0.
    const kept = [...shares.keys()].reduce((sum, state) => sum + (old.get(state) ?? 0), 0);
    for (const [state, share] of shares) expect(share).toBeCloseTo((old.get(state) ?? 0) / kept, 2);
    compared++;
  }
  // Guards against a loop that skipped nearly every case; with night deleted, the three states of
  // season are just enough.
  expect(compared).toBeGreaterThan(2);
  const { model } = useModelStore.getState();
  // Only errors are ruled out; a lesser problem, such as that of a lost parent, may stand.
  expect(findModelProblems(model).filter(({ severity }) => severity === 'error')).toEqual([]);
  const [network] = model.networks;
  const { elicitation } = network.nodes[0].configuration.table!;
  if (node === delay) expect(canAccept(network, network.nodes[0], elicitation)).toBe(isWhole);
  for (const { probabilities } of elicitation!.answers)
    expect(probabilities!.reduce((sum, share) => sum + share, 0)).toBeCloseTo(1);
});

test('a table that lost a cause is told to be that of its usual case, until it is accepted again', async () => {
  await accepted(delay, [season(), yesNo('night')]);
  const problems = () => findModelProblems(useModelStore.getState().model).map(({ code }) => code);
  const { deleteNodes, undo } = useModelStore.getState();
  dismissAllNotes();
  deleteNodes(['night']);
  expect(shownNotes().map(({ title }) => title)).toEqual(['“DELAY” lost a parent']);
  expect(problems()).toEqual(['npt.lost-parent']);
  // Accepting the smaller table clears the problem, and it is itself one step that can be undone.
  acceptElicitation('net', 'delay');
  expect(problems()).toEqual([]);
  dismissAllNotes();
  deleteNodes(['season']);
  expect(shownNotes().map(({ title }) => title)).toEqual(['“DELAY” lost a parent']);
  // Three steps go back: the deletion of season, the acceptance and the deletion of night, which
  // brings back the table as first accepted.
  undo();
  undo();
  undo();
  expect(problems()).toEqual([]);
});

test.each<[string, (store: ModelStore) => void, (store: ModelStore) => void]>([
  [
    'is linked again',
    (store) => store.deleteLink('night', 'delay'),
    (store) => store.addLink('night', 'delay'),
  ],
  [
    'was a number for a while',
    (store) => store.changeNodeType('night', 'ContinuousInterval'),
    (store) => store.changeNodeType('night', 'Boolean'),
  ],
])(
  'a table that was asked case by case is the accepted one again when its cause %s',
  async (_, edit, back) => {
    await accepted(delay, [yesNo('night')], { everyCase: true });
    const nodeNow = () => useModelStore.getState().model.networks[0].nodes[0];
    const { probabilities } = nodeNow().configuration.table!;
    edit(useModelStore.getState());
    const [network] = useModelStore.getState().model.networks;
    // The edit alone must put the table up for review; going back must restore the same numbers
    // and the sign-off without a new fit or acceptance.
    expect(elicitationStatus(network, nodeNow()).status).toBe('needsReview');
    back(useModelStore.getState());
    expect(nodeNow().configuration.table!.probabilities).toEqual(probabilities);
    expect(elicitationStatus(useModelStore.getState().model.networks[0], nodeNow()).status).toBe('signedOff');
  },
);

test('a part that always had a state which is gone is open, and the table cannot be accepted', async () => {
  const parts = { Winter: { fixed: { state: 'Off' } } };
  await accepted(delay, [season(), yesNo('night')], { partitionBy: ['season'], parts });
  const nodeNow = () => useModelStore.getState().model.networks[0].nodes[0];
  // Winter is the third season, hence expression 2; it is constant because its part is fixed to
  // Off.
  expect(nodeNow().configuration.table!.expressions![2]).toBe('Comparative("Off")');
  useModelStore.getState().setNodeStates('delay', ['None', 'Short', 'Long']);
  const { expressions, elicitation } = nodeNow().configuration.table!;
  // With Off gone the part loses its fixed state and its expression is empty, which leaves the
  // table with an open part.
  expect([expressions![2], elicitation!.parts]).toEqual(['', { Winter: {} }]);
  expect(canAccept(useModelStore.getState().model.networks[0], nodeNow(), elicitation)).toBe(false);
});

test('answers about a cause that is a number now count neither for the fit nor for accepting', async () => {
  await accepted(delay, [season(), yesNo('night')]);
  useModelStore.getState().changeNodeType('season', 'ContinuousInterval');
  const [network] = useModelStore.getState().model.networks;
  const [node] = network.nodes;
  const record = alignElicitationParents(network, node, node.configuration.table!.elicitation!);
  const fit = await fitElicitation(fitRequest(network, node, record));
  // The old answers name season by labels that a number does not have, so none is left to fit.
  expect([fit.status, fit.answers]).toEqual(['underdetermined', []]);
  expect(canAccept(network, node, record)).toBe(false);
});

test('what an expert gave to a state that went is shared out, and an answer that knew nothing else is asked again', () => {
  const { network, record } = elicitedFamily(delay, [yesNo('night')]);
  const [usual, atNight] = planAllQuestions(network, delay, record);
  const answers = setAnswer(record, usual, { probabilities: [0.2, 0.25, 0.3, 0.25], source: 'typed' });
  const elicitation = setAnswer(answers, atNight, { probabilities: [0, 0, 1, 0], source: 'typed' });
  const child = nodeOfType('delay', { ...delay.configuration, table: { type: 'Manual', elicitation } });
  const nodes = [child, ...network.nodes.slice(1)];
  useModelStore.setState({
    model: { id: 'm', networks: [{ ...network, nodes }], dataSets: [] },
    activeNetworkId: 'net',
  });
  useModelStore.getState().setNodeStates('delay', ['None', 'Off', 'Short']);
  const said = () => useModelStore.getState().model.networks[0].nodes[0].configuration.table!.elicitation!;
  // Without Long's 0.3 the first answer has 0.7 left: 0.2 / 0.7 = 0.286 and 0.25 / 0.7 = 0.357
  // twice, in the new order of states. The second answer had nothing besides Long, so there is
  // nothing to scale and it goes.
  expect(said().answers.map(({ probabilities }) => probabilities!.map((share) => share.toFixed(3)))).toEqual([
    ['0.286', '0.357', '0.357'],
  ]);
  useModelStore.getState().setNodeStates('delay', ['None', 'Off', 'Late', 'Short']);
  // Late gets 0 at its place in the answer, and newStates keeps that nobody was asked about it.
  expect(said()).toMatchObject({ newStates: ['Late'], answers: [{ probabilities: { 2: 0 } }] });
});
