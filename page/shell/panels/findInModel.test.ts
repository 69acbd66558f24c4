/*
 * Pins down the order of search results over all kinds, and where snippets of descriptions are
 * cut. The fixture model is extended so that one query meets names, ids, labels and a description.
 */
import { expect, test } from 'vitest';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { findInModel, findSnippet } from './findInModel';

test('names come before descriptions in each kind', () => {
  const { networks } = linkedModel();
  const described = { ...yesNoNode('sea', 'Sea'), description: 'What the risk\n of flooding depends on' };
  // Found by its name alone: the description 'New node' counts as a placeholder, which the last
  // expectation checks.
  const untouched = { ...yesNoNode('new', 'Risk'), description: 'New node' };
  const model = linkedModel({
    networks: [
      { ...networks[0], nodes: [described, yesNoNode('risk_level', 'Level'), untouched] },
      { ...networks[1], name: 'Risk of slipping' },
    ],
    groups: [{ id: 'g', label: 'Risks', members: ['road'] }],
    nodeGroups: [{ id: 'n', network: 'weather', label: 'At risk', members: ['sea', 'sea rate', 'new'] }],
  });
  const found = findInModel(model, ' RISK ');
  expect(found.map(({ key, secondary }) => [key, secondary])).toEqual([
    ['weather:risk_level', 'risk_level · Weather'],
    ['weather:new', 'new · Weather'],
    ['weather:sea', 'sea · Weather'],
    ['road', 'road'],
    ['mg:g', '1 network'],
    ['ng:n', 'Weather'],
  ]);
  expect(found[2].via).toMatchObject({
    before: 'What the ',
    match: 'risk',
    after: ' of flooding depends on',
  });
  // 'sea' and 'sea rate' lead to the same node, which is listed once.
  expect(found[5]).toMatchObject({ nodeIds: ['sea', 'new'] });
  expect(findInModel(model, 'new node')).toEqual([]);
});

test('a snippet is cut at words', () => {
  const text = `${'before '.repeat(20)}Match${' after'.repeat(20)}`;
  const { before, match, after } = findSnippet(text, 'match', 'Description')!;
  // The match starts at 140, so 24 characters back is 116, inside a word; the cut moves on to 119
  // and leaves three whole words.
  expect([before, match, after]).toEqual(['…before before before ', 'Match', `${' after'.repeat(8)}…`]);
  // Without blanks the cut falls at 48 characters, and the ellipsis makes 49.
  expect(findSnippet('unbroken'.repeat(20), 'unbroken', 'Description')!.after).toHaveLength(49);
});
