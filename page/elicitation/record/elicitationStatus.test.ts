/*
 * Checks how the status of an elicited node follows from what is stored on it, through answering,
 * fitting, writing, accepting and later edits. Each test puts a small family into the model store,
 * changes it through the helpers of `stored`, and reads the status afresh. Some fits come from the
 * engine, others are built by hand to reach one particular outcome. The steps within a test build
 * on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { fitElicitation, nextElicitationQuestion } from '../fit/elicitationClient';
import { fitRequest } from '../fit/fitRequest';
import { fitPartitioned } from '../fit/partitionedFit';
import { answered, elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { elicitationStatus, signOffRecord } from './elicitationStatus';
import { type ElicitationWriteFlags, writeElicitedTable } from './writeElicitedTable';

engineForTests();

/**
 * Everything off. Each test spreads this and turns on just what its write needs.
 */
const FLAGS: ElicitationWriteFlags = {
  rootNode: false,
  gridWrite: false,
  everyCase: false,
  partitioned: false,
  partsReady: false,
};

/** Puts the family into the store. The functions read and change the node there. */
function stored(child: Node, parents: Node[], changes: Partial<ElicitationRecord> = {}) {
  const { network, record } = elicitedFamily(child, parents, changes);
  const model: Model = {
    id: 'm',
    networks: [network],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  };
  useModelStore.setState({ model, activeNetworkId: network.id });
  // Read anew on each call, because writes replace the objects in the store and a network kept
  // from earlier would be stale.
  const networkNow = () => useModelStore.getState().model.networks[0];
  // Relies on the child being the first node of the network.
  const node = () => networkNow().nodes[0];
  const table = () => node().configuration.table!;
  return {
    network,
    record,
    node,
    table,
    status: () => elicitationStatus(networkNow(), node()),
    store: (next: ElicitationRecord) => useModelStore.getState().setElicitation(child.id, next, null, 'net'),
    // Signs off the record that is in the store at that moment, so a table with its elicitation
    // must have been written before.
    accept: () =>
      useModelStore
        .getState()
        .setElicitation(child.id, signOffRecord(networkNow(), node(), table().elicitation!), null, 'net'),
    // Changes the table directly in the store, past `setElicitation`, as a hand edit would. The
    // elicitation stays on the table unless the change replaces it.
    edit(changed: Partial<NodeTable>) {
      const [first, ...others] = networkNow().nodes;
      const edited = {
        ...first,
        configuration: { ...first.configuration, table: { ...table(), ...changed } },
      };
      useModelStore.setState({
        model: { ...model, networks: [{ ...networkNow(), nodes: [edited, ...others] }] },
      });
    },
  };
}

test('a prior is its answer; accepted and edited by hand it needs review', () => {
  const { record, node, table, status, store, accept, edit } = stored(labelled('mood', 'a', 'b', 'c'), []);
  const full = answered(record, {}, 0.2, 0.3, 0.5);
  expect(status().status).toBe('notStarted');
  store(full);
  // The answers are stored but no table has been written from them, so there is no edit to report
  // either.
  expect(status()).toEqual({ status: 'inProgress', reasons: [] });
  // A node without parents needs no fit: its answer becomes the single column of the table.
  writeElicitedTable('net', node(), full, undefined, {
    ...FLAGS,
    rootNode: true,
    rootAnswer: [0.2, 0.3, 0.5],
  });
  expect(table()).toMatchObject({ type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] });
  expect(status().status).toBe('coherent');
  accept();
  expect(status()).toEqual({ status: 'signedOff', reasons: [] });
  // The table is a grid without an expression, so the sign-off fingerprint stays equal. The edit
  // shows only because the table no longer matches the record.
  edit({ probabilities: [[0.1], [0.4], [0.5]] });
  const reasons = ['The table has been edited since it was accepted.'];
  expect(status()).toEqual({ status: 'needsReview', reasons });
  // The status is derived on each read, so putting the accepted numbers back restores it without a
  // new sign-off.
  edit({ probabilities: [[0.2], [0.3], [0.5]] });
  expect(status().status).toBe('signedOff');
});

test('answers are fitted, written and accepted; what changes after that is told', async () => {
  const parents = [yesNo('worn'), labelled('season', 'dry', 'wet')];
  const { network, record, node, table, status, store, accept, edit } = stored(yesNo('slip'), parents);
  const two = answered(answered(record, {}, 0.9, 0.1), { worn: 'True' }, 0.7, 0.3);
  // The usual case and worn True are answered, which leaves season wet, asked with worn at its
  // usual False.
  const next = await nextElicitationQuestion(fitRequest(network, node(), two));
  expect(next.config).toEqual({ worn: 'False', season: 'wet' });
  const full = answered(two, { season: 'wet' }, 0.8, 0.2);
  const provenance = { elicitedOn: '2020-01-01' };
  const fit = await fitElicitation(fitRequest(network, node(), full, { table: true }));
  writeElicitedTable('net', node(), { ...full, provenance }, fit, FLAGS);
  expect(table()).toMatchObject({ type: 'Expression', nptCompiled: true, elicitation: { provenance } });
  // The row of the second state, with season changing fastest. The first three cells repeat the
  // answers; the last was never asked and is filled in by the fit: 1 − 0.7 × 0.8 / 0.9 = 0.378.
  expect(table().probabilities![1].map((cell) => cell.toFixed(3))).toEqual([
    '0.100',
    '0.200',
    '0.300',
    '0.378',
  ]);
  expect(status().status).toBe('coherent');
  // A write marked as behind must not pass for one made from the current answers. The next write,
  // without the flag, brings the table up to date before it is accepted.
  writeElicitedTable('net', node(), full, fit, { ...FLAGS, isBehind: true });
  expect(status().reasons).toEqual(['Answers changed since the table was written.']);
  writeElicitedTable('net', node(), { ...full, provenance }, fit, FLAGS);
  accept();
  const accepted = table().elicitation!;
  // The order of the answers is no part of the fingerprint, while the confidence of an answer,
  // changed next, is.
  store({ ...accepted, answers: [...accepted.answers].reverse() });
  expect(status().status).toBe('signedOff');
  store({ ...accepted, answers: accepted.answers.map((answer) => ({ ...answer, confidence: 'low' })) });
  expect(status().reasons).toEqual(['The answers have changed since it was accepted.']);
  // Back to the accepted record, so that the checks below see only their own change.
  store(accepted);
  const { model } = useModelStore.getState();
  const [child, worn, season] = model.networks[0].nodes;
  const relabelled = {
    ...season,
    configuration: { ...season.configuration, states: ['dry', 'damp', 'icy'] },
  };
  // Handed straight to `elicitationStatus` and not stored, so the later edit still starts from the
  // accepted network.
  const changed = { ...model.networks[0], nodes: [child, worn, relabelled] };
  expect(elicitationStatus(changed, child).reasons).toEqual([
    'SEASON has new states damp, icy.',
    'SEASON no longer has wet.',
  ]);
  // A grid typed by hand keeps the old expression aside.
  edit({ type: 'Manual', nptCompiled: undefined });
  // The compiled text is the same as when accepted, so it is the mismatch of table and record that
  // asks for a review.
  expect(status().status).toBe('needsReview');
});

test('parts are written as one expression each, also when all of them have one outcome', async () => {
  // Both parts are fixed, so no question is left and the record can go on without answers.
  const parts = { dry: { fixed: { state: 'No' } }, wet: { fixed: { state: 'Yes' } } };
  const parents = [yesNo('worn'), labelled('season', 'dry', 'wet')];
  const { network, record, node, table, status, edit } = stored(yesNo('slip'), parents, {
    partitionBy: ['season'],
    parts,
  });
  const request = fitRequest(network, node(), record, { table: true });
  const fit = await fitPartitioned(network, node(), record, request, new AbortController().signal);
  // The fit is there, but until the parts are ready nothing may be written.
  writeElicitedTable('net', node(), record, fit, { ...FLAGS, partitioned: true });
  expect(table()).toBeUndefined();
  writeElicitedTable('net', node(), record, fit, { ...FLAGS, partitioned: true, partsReady: true });
  // One expression for each state of season, in the order of its states: dry gives No, wet gives
  // Yes.
  expect(table()).toMatchObject({
    type: 'Partitioned',
    partitions: ['season'],
    expressions: ['Comparative("No")', 'Comparative("Yes")'],
  });
  expect(status().status).toBe('coherent');
  // Splitting by another factor breaks the match with the record. Nothing was accepted, so the
  // node falls back to in progress and not to review.
  edit({ partitions: ['worn'] });
  expect(status().status).toBe('inProgress');
});

test('a fit that leaves points open is written with them, and every case only as it was asked', () => {
  const { record, node, table, status } = stored(yesNo('slip'), [yesNo('worn')], { everyCase: true });
  const full = answered(answered(record, {}, 0.9, 0.1), { worn: 'True' }, 0.7, 0.3);
  // Built by hand with two conflicts and one check outside the range, while its status alone would
  // count as coherent.
  const fit = {
    status: 'fitted' as const,
    expression: null,
    missing: [],
    conflicts: [
      { message: '', answers: [] },
      { message: '', answers: [] },
    ],
    answers: [{ id: 'a1', fitted: {}, outside: true, residual: 3 }],
    table: {
      probabilities: [
        [0.9, 0.7],
        [0.1, 0.3],
      ],
      partial: false,
    },
  };
  const flags = { ...FLAGS, gridWrite: true, everyCase: true, partitioned: true };
  writeElicitedTable('net', node(), full, fit, flags);
  // The write asks for every case, but this fit doesn't say that it was made that way, so the
  // table stays unwritten. The same fit marked `everyCase` goes through.
  expect(table()).toBeUndefined();
  writeElicitedTable('net', node(), full, { ...fit, everyCase: true }, flags);
  expect(table()).toMatchObject({
    type: 'Manual',
    probabilities: [
      [0.9, 0.7],
      [0.1, 0.3],
    ],
  });
  // The open points hold the status at written. The two counts also cover the plural and the
  // singular wording.
  expect(status()).toEqual({
    status: 'written',
    reasons: ['2 answers in conflict.', '1 check outside the expert’s range.'],
  });
});

test('a grade filled as a grid of odds keeps the odds model as its expression, where there is one', () => {
  const grade = nodeOfType('grade', { type: 'Ranked', states: ['Low', 'High'] });
  const { record, node, table } = stored(grade, [yesNo('worn')], { model: { link: 'logit' } });
  const probabilities = [
    [0.5, 0.25],
    [0.5, 0.75],
  ];
  const rest = { status: 'exact' as const, missing: [], conflicts: [], answers: [] };
  const write = (expression: string | null, partial = false) => {
    const fit = { ...rest, expression, table: { probabilities, partial } };
    writeElicitedTable('net', node(), record, fit, { ...FLAGS, gridWrite: true });
  };
  // Neither an expression nor a full grid: nothing is written.
  write(null, true);
  expect(table()).toBeUndefined();
  // The odds model is kept as the expression, with the grid as its compiled probabilities. The
  // TNormal after it is no odds model, so there the grid is written as a manual table.
  write('MultinomialLogit(Indicator(worn, "True"))');
  expect(table()).toMatchObject({ type: 'Expression', probabilities, nptCompiled: true });
  write('TNormal(worn, 0.1, 0, 1)');
  expect(table()).toMatchObject({ type: 'Manual', probabilities });
});

test('a table whose answers say nothing of a new parent is not coherent', () => {
  const { network, record, node, status } = stored(yesNo('slip'), [yesNo('worn')]);
  const full = answered(answered(record, {}, 0.9, 0.1), { worn: 'True' }, 0.7, 0.3);
  const expression = 'MultinomialLogit(Indicator(worn, "True"))';
  const fit = { status: 'exact' as const, expression, missing: [], conflicts: [], answers: [] };
  writeElicitedTable('net', node(), full, fit, FLAGS);
  expect(status().status).toBe('coherent');
  // The family gains the parent night after the write, while the stored record still knows worn
  // alone.
  const nodes = [node(), yesNo('worn'), yesNo('night')];
  const links = [...network.links, { parent: 'night', child: 'slip' }];
  // One sentence only, though the expression doesn't read night either: a parent that no answer
  // mentions is not reported a second time as unread.
  const reasons = ['NIGHT is a new parent: the answers say nothing about it.'];
  expect(elicitationStatus({ ...network, nodes, links }, node())).toEqual({ status: 'inProgress', reasons });
});
