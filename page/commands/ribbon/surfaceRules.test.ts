/*
 * Checks the pure rules behind the ribbon and the palette: how labels break into two lines, which
 * commands a query finds and in what order, and which sections a narrow ribbon drops first.
 * Commands are built by a small factory and the results compared by id, label or position, so no
 * component or store is needed.
 */
import { CursorRegular } from '@fluentui/react-icons';
import { expect, test } from 'vitest';
import type { Command } from '../../widgets/commands/command';
import { paletteCommands } from './commandSearch';
import { ribbonRuns, sectionPriority, twoLineLabel } from './ribbonRules';

/**
 * Defaults put a command in the Network tab's Canvas section with its id as label; a test
 * overrides just what its rule depends on.
 */
const command = (id: string, more: Partial<Command> = {}): Command => ({
  id,
  label: id,
  group: 'Network',
  section: 'Canvas',
  icon: CursorRegular,
  run() {},
  ...more,
});

// The break goes where the longer line is shortest. The first label has 30 letters and spaces:
// breaking at position 18 leaves 18 and 11, while position 10 leaves 10 and 19, so 18 wins.
test.each([
  ['Export the network as an image', ['Export the network', 'as an image']],
  ['Save graph layout', ['Save graph', 'layout']],
  ['Calculate', ['Calculate']],
])('%s stands on lines as even as can be', (label, lines) => expect(twoLineLabel(label)).toEqual(lines));

test('the palette finds words in any order and place, and shows what all tabs carry once', () => {
  const commands = [
    command('network.grid', { label: 'Show background grid', keywords: ['dots'] }),
    command('network.calculate', { label: 'Calculate' }),
    command('data.calculate', { label: 'Calculate', group: 'Data' }),
    command('gallery.causal', { label: 'Add network: Causal', searchOnly: true }),
    command('network.report', { label: 'Report', ribbonOnly: true }),
  ];
  const found = (query: string) => paletteCommands(commands, query).map(({ id }) => id);
  expect(found('GRID  dot')).toEqual(['network.grid']);
  expect(found('grid nowhere')).toEqual([]);
  // A blank query leaves out the example, which is `searchOnly`, and the second Calculate, whose
  // id ends like the first. The report is `ribbonOnly` and is not found by any query.
  expect(found('  ')).toEqual(['network.grid', 'network.calculate']);
  // The Data tab's Calculate is missing because neither its label nor its tab mentions the word.
  // The example ranks 3 against 2 for the others, hence last.
  expect(found('network')).toEqual(['network.grid', 'network.calculate', 'gallery.causal']);
});

test('who types a command’s name runs that one, not an earlier one that only mentions it', () => {
  const labels = ['About this model', 'Model notes of all', 'Model notes'];
  const commands = labels.map((label) => command(label, { label, keywords: ['model notes'] }));
  // With no workspace given, the exact label ranks 0.5, the one that begins with the query 1.5,
  // and the one that matches through its keywords 2, which reverses the list.
  expect(paletteCommands(commands, 'model notes').map(({ label }) => label)).toEqual(labels.toReversed());
});

test('of commands with one name that of the shown workspace comes first', () => {
  const commands = (['Model', 'Network'] as const).map((group) =>
    command(group, { label: 'Add note', group }),
  );
  // Both labels begin with the query, so the tab decides: 1 for the shown workspace and 1.5 for
  // the other.
  const first = (workspace: string) => paletteCommands(commands, 'add no', workspace)[0].id;
  expect(['network', 'model'].map(first)).toEqual(['Network', 'Model']);
});

test('commands come before the many examples that mention the same words', () => {
  const commands = [
    command('library.flood', { label: 'Risk of floods', searchOnly: true }),
    command('analysis.risk', { label: 'Tail and risk analysis' }),
  ];
  // The example's label begins with the query, yet `searchOnly` fixes its rank at 3, behind the 2
  // of a label that merely contains the word.
  expect(paletteCommands(commands, 'risk').map(({ id }) => id)).toEqual(['analysis.risk', 'library.flood']);
});

test('a narrow ribbon gives up the tools of the canvas first, and from the right', () => {
  const runs = ribbonRuns(
    (['History', 'Create node', 'Calculate', 'Panels', 'Canvas', 'Panels'] as const).map((section, i) =>
      command(`${i}`, { section }),
    ),
    'Network',
  );
  const sections = runs.map(({ section }) => section);
  // Calculate is dropped, and Panels appears twice because Canvas stands between its two commands.
  expect(sections).toEqual(['History', 'Create node', 'Panels', 'Canvas', 'Panels']);
  const given = sections
    .map((section, i) => ({ i, stays: sectionPriority(section, i, sections.length) }))
    .sort((a, b) => a.stays - b.stays);
  // With five runs the priorities are 5, 9, 8, 2 and 6. Canvas and History go first as early
  // sections, then the rest from right to left.
  expect(given.map(({ i }) => i)).toEqual([3, 0, 4, 2, 1]);
});
