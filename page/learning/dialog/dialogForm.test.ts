/*
 * Checks the path from form to spec and back, and the checks made on a form before learning.
 * `dialogSpec` turns a form into the spec that is stored, and `formOfConstruct` rebuilds a form
 * from it, so the two must agree for every case listed here. The other cases cover which priors
 * follow the data, which data or sizes are refused with what message, and how many nodes each
 * layout needs.
 */
import { expect, test } from 'vitest';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { checkDialogData, dialogProblem } from './dialogChecks';
import { type DialogForm, type DialogKind, FIRST_FORM, formForKind, withText } from './dialogForm';
import { dialogSpec } from './dialogSpec';
import { layoutNodesOf } from './layoutNodes';
import { formOfConstruct } from './storedForm';

const EMPTY = { networks: [], dataSets: [] };

/**
 * `changes` are laid over the kind's starting form, so a case that gives no rows or groups works
 * on the example data of that kind.
 */
const form = (kind: DialogKind, changes: Partial<DialogForm> = {}, preset?: string): DialogForm => ({
  ...formForKind(FIRST_FORM, kind, preset),
  ...changes,
});
const rows = (...cells: [group: string, a: string, b: string][]) =>
  cells.map(([group, a, b]) => ({ group, a, b }));
/**
 * The construct carries a spec and no data table, so whatever a reopened form shows has to come
 * from the spec.
 */
const stored = (kind: DialogKind, spec: object) => ({ id: 'c', kind, group: '', spec }) as LearningConstruct;

// Each case is a kind, an optional preset or family, and the settings that differ from the start.
// Together they cover typed ranges such as `15..30`, split columns, overridden laws and a blank
// row.
test.each<[DialogKind, string | undefined, Partial<DialogForm>]>([
  ['betaBinomial', 'failureOnDemand', {}],
  ['betaBinomial', undefined, { priorParam: 'meanSpread', priorTreatment: 'learned', pooling: 'perGroup' }],
  ['betaBinomial', undefined, { rows: rows(['A', '15..30', '≥4']), layout: 'rows' }],
  ['betaBinomial', undefined, { splitBy: ['site'], rows: [{ group: 'A', a: '9', b: '2', splits: ['Ems'] }] }],
  ['normal', undefined, { spreadForm: 'sd' }],
  ['normal', undefined, { withinVar: 'common', groups: [{ group: 'A', values: [1, 2] }] }],
  ['eventRate', 'unitRates', {}],
  ['eventRate', undefined, { overrides: { ratePrior: 'LogNormal(0.0, 1.0)' } }],
  ['lifetime', 'gamma', {}],
  ['lifetime', 'weibull', { pooling: 'perGroup', priorTreatment: 'learned' }],
  ['distributionFit', 'negbinr', {}],
  ['distributionFit', 'normalmix', { classes: '3' }],
  ['reliabilityGrowth', undefined, {}],
  ['multinomial', undefined, { rows: rows(['A', '2', ''], ['', '', '']) }],
])('what %s %s was learned from opens again and gives the same', (kind, preset, changes) => {
  const predict = { on: true, size: '7', group: '', age: kind === 'lifetime' ? '3' : '' };
  const spec = dialogSpec(form(kind, { ...changes, predict }, preset));
  // A form that held other things before shows no trace of them.
  const before = form('lifetime', {}, 'lognormal');
  // Reopening starts from a lognormal lifetime form, so a field that `formOfConstruct` failed to
  // reset would show up as a difference in the second spec.
  expect(dialogSpec(formOfConstruct(before, stored(kind, spec)))).toEqual(spec);
});

test('priors follow the data until the user types into them', () => {
  const lives = form('lifetime', { rows: rows(['A', '100', '1'], ['A', '300', '0']) }, 'exponential');
  // The times 100 and 300 average 200, which gives the rate 1/200. With a learned prior the upper
  // limit 0.025 is five times that rate.
  expect(dialogSpec(lives)).toMatchObject({ mean: 1 / 200 });
  expect(dialogSpec({ ...lives, priorTreatment: 'learned' })).toMatchObject({
    meanPrior: 'Uniform(0.0, 0.025)',
  });
  const typed = withText(lives, 'typicalLife', '250');
  // The typed life of 250 becomes the rate 1/250 = 0.004 and holds even though the rows now
  // contain a single life of 9.
  expect(dialogSpec({ ...typed, rows: rows(['A', '9', '1']) })).toMatchObject({ mean: 0.004 });
  const reopened = formOfConstruct(FIRST_FORM, stored('lifetime', dialogSpec(typed)));
  expect(reopened.texts).toEqual({ typicalLife: '250' });
  // What nobody typed follows other data also after the settings were opened again.
  const average = form('normal');
  const again = formOfConstruct(FIRST_FORM, stored('normal', dialogSpec(average)));
  // These are the example rows times 1000. A prior frozen at reopening would stay near 8, whereas
  // one that follows the data centres on 8000, the middle estimate.
  const moved = { rows: rows(['A', '28000', '15000'], ['B', '8000', '10000'], ['C', '-3000', '16000']) };
  expect(dialogSpec({ ...again, ...moved })).toMatchObject({
    meanPrior: expect.stringMatching(/^Normal\(8000.0, /),
    betweenSpread: { typical: expect.closeTo(7880, -2), weight: 1 },
  });
  // The prior of one analysis is none for the next.
  const probability = withText(form('betaBinomial'), 'alpha', '50');
  // `formForKind` carries over nothing but the network's name, so the typed 50 is gone even though
  // the kind is the same.
  expect(dialogSpec(formForKind(probability, 'betaBinomial'))).toMatchObject({ alpha: 1 });
});

test('a field that was emptied means what the data say, and the spec stays the same object', () => {
  const rates = form('eventRate');
  const usual = dialogSpec(rates);
  expect(dialogSpec(withText(rates, 'mean', '0.5'))).toMatchObject({ mean: 0.5, strength: 1 });
  // A field holding just a space counts as emptied, not as a number or a typing error.
  expect(dialogSpec(withText(rates, 'mean', ' '))).toEqual(usual);
  const named = dialogSpec({ ...rates, name: 'Fall' });
  // `toBe` compares identity: the name is no part of the spec, so typing it must return the very
  // same object, and code that compares specs by reference sees no change.
  expect(dialogSpec({ ...rates, name: 'Falls' })).toBe(named);
});

// An empty message means that the data are accepted. Trials of `10..20` allow 15 successes because
// the range reaches that far, and a blank status in reliability growth is allowed while an unknown
// word is not.
test.each<[DialogKind, Partial<DialogForm>, string]>([
  ['betaBinomial', { rows: rows(['A', '12', '15']) }, 'Group A: successes (15) cannot exceed trials (12).'],
  ['betaBinomial', { rows: rows(['A', '10..20', '15'], ['B', '≥15', '5']) }, ''],
  [
    'betaBinomial',
    { rows: rows(['A', '9', '1']), pooling: 'perGroup', priorTreatment: 'learned' },
    'one group (A)',
  ],
  ['betaBinomial', { rows: [], pooling: 'perGroup', priorTreatment: 'learned' }, 'one group (all)'],
  ['eventRate', { rows: rows(['A', '2', '0']) }, '2 events over no exposure is impossible'],
  [
    'normal',
    { pooling: 'shared', rows: rows(['A', '2', '0']) },
    'Group A: the standard error must be above 0.',
  ],
  ['reliabilityGrowth', { rows: rows(['X', '5', 'maybe']) }, 'System X: the status “maybe” should be 1'],
  ['reliabilityGrowth', { rows: rows(['X', '5', '']) }, ''],
  ['lifetime', { rows: rows(['A', '5', 'not working']) }, 'the status “not working” should be 1 (failed)'],
  [
    'distributionFit',
    { family: 'gamma', groups: [{ group: 'A', values: [1, -2] }] },
    '1 of 2 values are not (the first: -2).',
  ],
])('%s refuses data that it cannot learn from', (kind, changes, problem) => {
  const said = checkDialogData(form(kind, changes)) ?? '';
  // Every string contains the empty one, so accepted data need the exact comparison; `toContain`
  // would pass whatever was said.
  if (problem) expect(said).toContain(problem);
  else expect(said).toBe('');
});

test('a typing error or a network that is too large is told before the engine is asked', () => {
  const problemOf = (changed: DialogForm) =>
    dialogProblem({ form: changed, editId: null, userData: false }, EMPTY);
  expect(problemOf(withText(form('betaBinomial'), 'alpha', '1,5'))).toContain('“1,5” is not a number');
  const trials = form('betaBinomial', { rows: rows(['A', '30000', '5']) });
  expect(problemOf(trials)).toBeUndefined();
  // The same 30,000 trials fit in the summary layout, but one node per trial is too many.
  expect(problemOf({ ...trials, layout: 'rows' })).toContain('30,000 nodes');
  // One node holds many lives, unless they are in many groups.
  const livesOf = (groups: number) =>
    rows(...Array.from({ length: 20_001 }, (_, i): [string, string, string] => [`${i % groups}`, '5', '1']));
  expect(problemOf(form('lifetime', { rows: livesOf(2) }, 'weibull'))).toBeUndefined();
  expect(problemOf(form('lifetime', { rows: livesOf(60) }, 'weibull'))).toContain('Read fewer rows.');
  const predict = { on: true, size: '0', group: '', age: '' };
  // A size of 0 is a valid number, yet no exposure to predict over.
  expect(problemOf(form('eventRate', { predict }))).toContain('exposure to predict over');
});

test('the nodes of each layout are counted', () => {
  // The observed counts 5, 3 and 2 make the ten rows; the prior counts add none.
  expect(layoutNodesOf(form('multinomial'))).toMatchObject({ summaryNodes: 2, rowNodes: 15, rows: 10 });
  const ranges = rows(['A', '15..30', '4'], ['B', '10', '4']);
  // Only B's exact ten trials count as rows, since the range in A does not say how many there are.
  expect(layoutNodesOf(form('betaBinomial', { rows: ranges }))).toMatchObject({ rowNodes: 12, rows: 10 });
});
