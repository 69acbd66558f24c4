/*
 * Checks the text and data helpers of the export without drawing anything. Small literal models
 * and forms are passed straight to the functions, and the results are compared with exact lists,
 * sentences or patterns. The last test covers the spec hash, which an export stores with the nodes
 * it adds.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { constructSpecHash } from '../../engine/constructs/constructSpecHash';
import { categoricalCovariates } from './categoricalCovariates';
import { nodeEquations, regimeText } from './fittedFormTexts';
import { applyChosenInputFamilies } from './inputFamilies';

/**
 * The id doubles as the name, so the expected sentences can be read off the ids.
 */
const node = (id: string, table: Node['configuration']['table'], states?: string[]): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', table, states },
});

test('covariates are categorical by their stated type, else when they hold only 0 and 1', () => {
  const columns = ['flag', 'typed', 'part', 'one'];
  const rows = [
    ['0', '0', '0.5', '1'],
    [' 1', '1', '1', ''],
    ['', '1', '0', '1'],
  ];
  // The covariate x reaches the column flag through the map, while the others fall back to their
  // own names; gone has no column.
  const construct: LearningConstruct = {
    ...{ id: 'c', kind: 'glm', network: 'net', group: '' },
    spec: { covariates: ['x', 'typed', 'part', 'one', 'gone'] },
    dataTable: { id: 't', map: { 'x:x': 'flag' } },
  };
  const model: Model = {
    networks: [],
    constructs: [construct],
    dataTables: [{ id: 't', name: '', columns, rows, types: { typed: 'continuous' } }],
    dataSets: [],
  };
  // Only x passes: flag holds 0, 1 and a blank, which is dropped. Of the others, typed is stated
  // as continuous, part also holds 0.5, one holds a single value and gone isn't in the table.
  expect(categoricalCovariates(model, construct)).toEqual(['x']);
});

test('a law that was picked by hand is written in, with what was passed over', () => {
  const nodes = [node('age', { type: 'Expression', expressions: ['Normal(1, 2)'] })];
  const families = [
    { family: 'Normal', aic: 10, expression: 'Normal(1, 2)' },
    { family: 'Gamma', aic: 12.34, expression: 'Gamma(1, 2)' },
  ];
  const form = { nodes, inputFamilies: [{ node: 'age', chosen: 'Normal', families }] };
  // The pick replaces the expression of age and leaves a description with both AICs, 12.34 being
  // rounded to 12.3.
  const [picked] = applyChosenInputFamilies(form, { age: 'Gamma' });
  expect(picked.configuration.table!.expressions).toEqual(['Gamma(1, 2)']);
  expect(picked.description).toBe(
    'age: Gamma, chosen by hand (AIC 12.3) over the lowest-AIC Normal (AIC 10.0).',
  );
  // Picking the law that was chosen anyway changes nothing, so no description is added.
  expect(applyChosenInputFamilies(form, { age: 'Normal' })).toEqual(nodes);
});

test('a node in parts has an equation for each state of what parts it', () => {
  const site = node('site', { type: 'Manual' }, ['north', 'south']);
  const parted = node('y', { type: 'Partitioned', partitions: ['site'], expressions: ['1', '2'] });
  // Expressions pair with the states of site in order: the first with north, the second with
  // south.
  expect(nodeEquations(parted, [site, parted])).toEqual(['y given site north = 1', 'y given site south = 2']);
});

test('regimes are told in spells, at most twelve', () => {
  const text = (path: string, times?: string[]) =>
    regimeText(
      { nodes: [], links: [], fit: { n: 0, method: '', failures: [], notes: { regimePath: path } } },
      { times } as never,
    );
  // Steps 0 and 1 share a regime and merge into one spell; the last spell covers a single step, so
  // it has no "to".
  expect(text('[1, 1, 2]', ['May', 'June', 'July'])).toMatch(/: May to June: regime 1; July: regime 2\.$/);
  // Thirteen alternating steps make thirteen spells. Twelve are written and one is counted;
  // without times, the steps are numbered from 1.
  expect(text('[1,2,1,2,1,2,1,2,1,2,1,2,1]')).toMatch(/12: regime 2; and 1 more spells\.$/);
  expect(text('{')).toBeUndefined();
});

test('a fitted model is out of date only when the network would learn something else', () => {
  const hash = (spec: object) => constructSpecHash({ spec });
  const spec = { rows: [{ x: 1, y: 2 }], family: 'gaussian' };
  // Neither the order of keys nor the values to predict at may alter the hash; a changed data
  // value must.
  expect(hash({ family: 'gaussian', rows: [{ y: 2, x: 1 }], predict: { x: [3] } })).toBe(hash(spec));
  expect(hash({ ...spec, rows: [{ x: 1, y: 3 }] })).not.toBe(hash(spec));
});
