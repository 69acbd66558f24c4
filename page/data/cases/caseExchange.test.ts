/*
 * Checks that findings survive the way from a model to text and back, and that text which does not
 * fit is refused with a reason. The longer tests build a model with awkward names, write it in one
 * of the layouts, import the text and look at the resulting edits and summary. Importing only
 * proposes edits, so the round trips apply them to a store before comparing. The shared model is
 * built anew for each test, because several tests change it.
 */
import { describe, expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { linkedModel, storeWith } from '../../model/store/testing/storeFixture';
import { parseObservationCell } from './caseCells';
import { cellsToCaseEdits, importCasesText, structuredTableEdits } from './caseImport';
import {
  caseTableRows,
  parseCaseTable,
  splitRow,
  writeCasesLayout,
  writeCaseTable,
  writeLegacyCasesFile,
} from './caseTables';

const node = (type: Node['configuration']['type'], states?: string[]): Node => ({
  id: 'n',
  name: 'N',
  configuration: { type, states },
});
/**
 * The last state has outer spaces, a bar, a tab and quotes, which all mean something to one of the
 * layouts. The one before it starts like a formula.
 */
const level = node('Labelled', ['Low', 'High', '=odd', ' a|b\t"c" ']);
/**
 * "10:30" also reads as a state "10" with weight 30, so a whole state name has to be tried before
 * weighted pairs.
 */
const time = node('Labelled', ['10:30', 'Ratio 1:2']);
const wet = node('Boolean', ['Dry', 'Wet']);
/**
 * An interval node accepts plain numbers, open or closed ranges, and range text of the kind its
 * states are named by.
 */
const amount = node('ContinuousInterval', ['0 - 10', '10 - Infinity']);

describe('one cell', () => {
  const one = (value: string | number) => ({ kind: 'hard', entries: [{ value, weight: 1 }] });
  // A typed range is kept as censoring beside an empty value, unlike the text of an interval,
  // which becomes the value itself.
  const range = (censoring: object) => ({ kind: 'hard', entries: [{ value: '', censoring, weight: 1 }] });
  // Pairs of weight zero are dropped, so "High:0|Low:0" leaves no entry and clears the cell. A
  // weight takes no sign, so "High:-1" is looked up as a whole name. A stray bar makes the text
  // one piece, which is why "High:0.5|" is refused rather than read as 0.5. The last colon divides
  // a pair: "ratio 1:2:1e-7" is the state "Ratio 1:2" with weight 1e-7. Reversed ends are put in
  // order, so "5..2" runs from 2 to 5.
  test.each([
    [level, ' ', { kind: 'clear' }],
    [level, 'high', one('High')],
    [level, 'High:0|Low:0', { kind: 'clear' }],
    [
      level,
      'high:.7|Low:0.3',
      {
        kind: 'soft',
        entries: [
          { value: 'High', weight: 0.7 },
          { value: 'Low', weight: 0.3 },
        ],
      },
    ],
    [level, 'Medium:1', { kind: 'invalid', reason: 'no state "Medium"' }],
    [level, 'High:-1', { kind: 'invalid', reason: 'no state "High:-1"' }],
    [level, '|', { kind: 'invalid', reason: 'no state "|"' }],
    [level, 'High:0.5|', { kind: 'invalid', reason: 'no state "High:0.5|"' }],
    [wet, 'yes', one('Wet')],
    [wet, '0', one('Dry')],
    [time, '10:30', one('10:30')],
    [time, 'ratio 1:2:1e-7', { kind: 'soft', entries: [{ value: 'Ratio 1:2', weight: 1e-7 }] }],
    [amount, '1e3', one(1000)],
    [amount, '>=1e-7', range({ min: 1e-7 })],
    [amount, '5..2', range({ min: 2, max: 5 })],
    [amount, '>= 3', range({ min: 3 })],
    [amount, '-10 - ∞', one('-10 - ∞')],
    [amount, 'abc', { kind: 'invalid', reason: 'not a number: "abc"' }],
  ])('%#: %s', (each, text, expected) => {
    expect(parseObservationCell(text as string, each as Node)).toEqual(expected);
  });
});

/** Findings of every kind, a constant, and names that spreadsheets and separators would change. */
function observedModel(): Model {
  // Weather gains two nodes, and its Rain node a constant p. The first node of the road network
  // becomes an input, which closes it to observations; later tests count on that refusal.
  const model = linkedModel();
  const [weather, road] = model.networks;
  weather.nodes.push({ ...level, id: 'level', name: '=Level, "of" it' }, { ...amount, id: 'amount' });
  weather.nodes[0].configuration.variables = [{ name: 'p', value: 0.5 }];
  road.nodes[0].configuration.input = true;
  // The constant's name is added only when given, so a plain observation has no such key at all.
  const found = (id: string, entries: object[], constantName?: string) => ({
    ...{ network: 'weather', node: id, entries: entries as [] },
    ...(constantName && { constantName }),
  });
  // Rain appears twice, once with its state and once with its constant p, told apart by the
  // constant's name alone.
  model.dataSets[0].observations = [
    found('rain', [{ value: 'Yes', weight: 1 }]),
    found('rain', [{ value: 0.25, weight: 1 }], 'p'),
    found('level', [{ value: '=odd', weight: 1 }]),
  ];
  // The weights 0.5, 2 and 1 do not add up to 1 and must come back as they are. The range of
  // amount is open at the top.
  model.dataSets[1].observations = [
    found('level', [
      { value: 'Low', weight: 0.5 },
      { value: 'High', weight: 2 },
      { value: ' a|b\t"c" ', weight: 1 },
    ]),
    found('amount', [{ value: '', censoring: { min: -4 }, weight: 1 }]),
  ];
  return model;
}

const observations = (model: Model) => model.dataSets.map((each) => each.observations);
/**
 * Sorts the findings within each case, so that the comparison does not depend on the order in
 * which edits are applied.
 */
const byNode = (model: Model) =>
  observations(model).map((list) => list.toSorted((a, b) => keyOf(a).localeCompare(keyOf(b))));
/**
 * Gives "rain " for the node's observation and "rain p" for its constant. The network is left out,
 * as the findings compared all lie in weather.
 */
const keyOf = ({ node, constantName = '' }: { node: string; constantName?: string }) =>
  `${node} ${constantName}`;

test.each([
  ['the copied table', (model: Model) => writeCaseTable(caseTableRows(model)), 'app'],
  ['the file of cases', writeCasesLayout, 'cases'],
])('%s brings every finding back into a model without any', (_, write, mode) => {
  const model = observedModel();
  const text = write(model);
  // No cell may begin with an equals sign, even inside quotes, because a spreadsheet would take it
  // for a formula.
  expect(text).not.toMatch(/(^|[\t,"])=/m);
  // The store starts with its cases emptied, so whatever it holds at the end came from the text.
  const store = storeWith({
    ...model,
    dataSets: model.dataSets.map((each) => ({ ...each, observations: [] })),
  });
  const read = importCasesText(store.getState().model, text, 'Case 1');
  // Three findings in the first case and two in the second make five.
  expect(read).toMatchObject({ mode, summary: { set: 5, skipped: 0 } });
  store.getState().applyObservationEdits(read.edits);
  expect(byNode(store.getState().model)).toEqual(byNode(model));
});

test.each([writeCasesLayout, (model: Model) => writeLegacyCasesFile(model, 'Case 1')])(
  'a file of cases holds no network that an analysis made: %#',
  (write) => {
    const model = observedModel();
    // The twin has the same nodes and names as weather. If it were written too, the text would
    // differ from that of the model without it.
    const twin = { ...model.networks[0], id: 'twin', derivedFrom: { analysisId: 'what if' } };
    const analyses = [{ id: 'what if', kind: 'counterfactual', title: 'What if', settings: {} }];
    const analysed = { ...model, networks: [...model.networks, twin], analyses } as Model;
    expect(write(analysed)).toBe(write(model));
  },
);

test('a name that several nodes have is refused with their ids, unless one alone can be observed', () => {
  const model = observedModel();
  const [weather, road] = model.networks;
  // This copy shares the names and ids of weather but belongs to a learning construct. It must
  // neither be offered as a choice nor make a name ambiguous.
  const learned = { ...weather, id: 'learned', ownedBy: 'learning' };
  const twins = weather.nodes.map((each) => ({ ...each, id: `${each.id}_2` }));
  // Wet is left out of the town, so its name leads to weather alone, while Rain is found in both
  // networks.
  const town = { ...weather, id: 'town', name: 'Town', nodes: twins.toSpliced(1, 1) };
  const analysed = {
    ...model,
    networks: [learned, weather, road, town],
    constructs: [{ id: 'fit', network: 'learned' }],
  } as unknown as Model;
  const text = 'Case,Rain,Wet,Wet road\nCase 1,Yes,Yes,Yes';
  const { edits, summary } = importCasesText(analysed, text, 'Case 1');
  expect(edits.map(({ networkId, nodeId }) => `${networkId}.${nodeId}`)).toEqual(['weather.wet']);
  expect(summary.reasons).toEqual([
    'several nodes are called "Rain", so name one by its id: weather.rain, town.rain_2',
    'Wet road takes no observations',
  ]);
  // So are they in a template, which names a network too.
  const namesakes = { ...road, nodes: [...road.nodes, { ...road.nodes[1], id: 'skid' }] };
  // The seventh cell names the node and the eighth its network. Naming the network does not help
  // here, as both nodes called "Slip" are in it.
  const template = importCasesText({ ...model, networks: [namesakes] }, ',,,Yes,,,Slip,Road,,,', 'Case 1');
  expect(template.edits).toEqual([]);
  expect(template.summary.reasons[0]).toContain('slip, skid');
});

test('a desktop template fills one case, and clears nothing in it', () => {
  const model = observedModel();
  const text = writeLegacyCasesFile(model, 'Case 2');
  // The state name is quoted twice over. Its own quotes are doubled once because the name holds a
  // bar, and all quotes are doubled again for the comma-separated cell, so one quote around c ends
  // as four. The apostrophe keeps the node's name from starting with an equals sign.
  expect(text).toContain(
    `,,,"Soft Evidence {Low=0.5|High=2|"" a|b\t""""c"""" ""=1}","'=Level, ""of"" it",,level,Weather,,,`,
  );
  const store = storeWith(model);
  // Written from the second case but read into the first, which already has findings of its own.
  const read = importCasesText(model, text, 'Case 1');
  expect(read).toMatchObject({ mode: 'java', summary: { set: 2, cleared: 0 } });
  store.getState().applyObservationEdits(read.edits);
  // Level is replaced and amount is added, while both findings on rain stay although the template
  // has no value for them.
  expect(observations(store.getState().model)[0].map(keyOf).sort()).toEqual([
    'amount ',
    'level ',
    'rain ',
    'rain p',
  ]);
});

test('a template sets nothing where the model takes no observations', () => {
  const model = observedModel();
  const { edits, summary } = importCasesText(model, ',,,Yes,,,wet,road,,,', 'Case 1');
  expect(edits).toEqual([]);
  expect(summary).toMatchObject({ set: 0, skipped: 1, reasons: ['Wet road takes no observations'] });
});

test('a node called “Case” does not stop the reading of the file that was written', () => {
  const model = observedModel();
  // The first column of the file is headed "Case" as well, so the header now holds that word in
  // two roles.
  model.networks[0].nodes[0].name = 'Case';
  const { mode, summary } = importCasesText(model, writeCasesLayout(model), 'Case 1');
  expect([mode, summary.skipped]).toEqual(['cases', 0]);
});

test.each(['Date,Flow\n2024,3', 'Case,river.flow\nCase 1,3', 'a,b,c,d,e,f,g,h,i\n1,2,3,4,5,6,7,8,9'])(
  'a file of no known layout is told what was expected: %s',
  (text) => {
    const { edits, summary, mode } = importCasesText(observedModel(), text, 'Case 1');
    // A text whose layout is not recognised counts no cell as skipped; the one sign of failure is
    // the reason, which quotes its first line.
    expect([edits, mode, summary.skipped]).toEqual([[], 'app', 0]);
    expect(summary.reasons[0]).toContain(`“Case,weather.rain”; it is “${text.split('\n')[0]}”`);
  },
);

test('a file of cases may be written with semicolons and decimal commas', () => {
  // With semicolons between cells the comma is free to be a decimal sign, so "1,5" reads as 1.5.
  // The line break at the end adds no row.
  const text = 'Case;weather.rain;weather.amount\r\nCase 2;No;1,5\r\n';
  const { edits, mode } = importCasesText(observedModel(), text, 'Case 1');
  expect(mode).toBe('cases');
  expect(edits.map(({ dataSetId, entries }) => [dataSetId, entries?.[0].value])).toEqual([
    ['Case 2', 'No'],
    ['Case 2', 1.5],
  ]);
});

test('what does not fit is told once for each reason, and the rest is read', () => {
  const model = observedModel();
  const head = 'network\tNetworkId\tNode\tNodeId\tConstant\tCase 1\tCase 9';
  // The columns for names stay empty, so the rows are found by their ids alone.
  const row = (networkId: string, nodeId: string, constant: string, cells: string) =>
    ['', networkId, '', nodeId, constant, cells].join('\t');
  const text = [
    head,
    row('weather', 'rain', '', 'No\tYes'),
    row('gone', 'rain', '', 'No'),
    row('weather', 'gone', '', 'No'),
    row('weather', 'rain', 'q', '1'),
    row('road', 'wet', '', 'Yes'),
  ].join('\r\n');
  const { edits, summary } = importCasesText(model, text, '');
  expect(edits).toHaveLength(1);
  // The five skipped are the cell under "Case 9" and the single cells of the four rows after the
  // first. Only "No" for rain in Case 1 is set.
  expect(summary).toEqual({
    ...{ set: 1, cleared: 0, skipped: 5 },
    reasons: [
      'unknown case "Case 9"',
      'unknown network "gone"',
      'unknown node "gone" in Weather',
      'unknown constant "q" on Rain',
      'Wet road takes no observations',
    ],
  });
  const parsed = parseCaseTable(text);
  // The given cases replace those of the header by position, so the column of the unknown "Case 9"
  // now goes to Case 1.
  const moved = parsed?.kind === 'structured' && cellsToCaseEdits(model, parsed, ['Case 2', 'Case 1']);
  expect((moved || undefined)?.edits.map(({ dataSetId }) => dataSetId)).toEqual(['Case 2', 'Case 1']);
});

test('plain values go to rows and cases in order; those past the end are dropped', () => {
  const [network] = observedModel().networks;
  const targets = network.nodes.slice(0, 2).map((each) => ({ network, node: each }));
  // With two targets and one case, the second "No" lies past the last case and the third row past
  // the last node. Neither counts as skipped, while the empty cell clears Wet.
  const { edits, summary } = structuredTableEdits(targets, ['Case 2'], [['Yes', 'No'], [''], ['No']]);
  expect(edits.map(({ nodeId, op }) => `${nodeId} ${op}`)).toEqual([
    'rain set-evidence',
    'wet clear-evidence',
  ]);
  expect(summary).toMatchObject({ set: 1, cleared: 1, skipped: 0 });
});

test('quotes keep a separator inside a cell', () => {
  expect(splitRow('a\t"b\tc"\td', '\t')).toEqual(['a', 'b\tc', 'd']);
  // Quotes may open in the middle of a cell, an empty pair vanishes, and a separator at the end
  // leaves one more empty cell.
  expect(splitRow('a,b "x,y" ""z,', ',')).toEqual(['a', 'b x,y z', '']);
});

test.each([',', '\t'])(
  'a remark of two lines leaves the findings behind it in their case (%j)',
  (separator) => {
    // The line break within the quoted remark must not end the row, or the "No" behind it would
    // lose its case. The remark column matches no node and yields no edit.
    const text = [
      ['Case', 'Remark', 'weather.rain'],
      ['Case 1', '"Seen by Dr. A\nand ""Dr. B"""', 'No'],
      ['Case 2', 'ok', 'Yes'],
    ]
      .map((cells) => cells.join(separator))
      .join('\r\n');
    // No case is given to fall back on, so each edit has to take its case from the first column.
    const { edits } = importCasesText(observedModel(), text, '');
    expect(edits).toMatchObject([
      { dataSetId: 'Case 1', nodeId: 'rain', entries: [{ value: 'No' }] },
      { dataSetId: 'Case 2', nodeId: 'rain', entries: [{ value: 'Yes' }] },
    ]);
  },
);
