/*
 * Checks how groups of networks and nodes are cleaned on reading, shown in the case grid, tied to
 * constructs and suggested from names. Small builders make the models, and a constant is addressed
 * as “node constant”, so “n k” is the constant k of node n.
 */
import { describe, expect, it } from 'vitest';
import type { Model, Network, NodeGroup } from '../../../common/document/documentTypes';
import { constructOfNode, constructsOfNetwork } from './constructLookups';
import { commonNamePrefix, filterNetworksByPattern, suggestNetworkGroups } from './groupSuggestions';
import {
  nextNetworkGroupId,
  nodeGroupOfMember,
  nodeGroupSections,
  normalizeNetworkGroups,
  normalizeNodeGroups,
} from './groups';

/**
 * Each node is a list with its id first and the names of its constants behind it.
 */
const network = (id: string, name = id, ...nodes: [id: string, ...constants: string[]][]): Network => ({
  id,
  name,
  links: [],
  nodes: nodes.map(([node, ...constants]) => ({
    id: node,
    name: node,
    configuration: {
      type: 'Boolean',
      variables: constants.map((constant) => ({ name: constant, value: 1 })),
    },
  })),
});
const modelOf = (more: Partial<Model>): Model => ({ networks: [], dataSets: [], ...more });
/**
 * Ids follow the position, n0, n1 and so on, so they can't be confused with the names under test.
 */
const named = (...names: string[]) => modelOf({ networks: names.map((name, i) => network(`n${i}`, name)) });
const group = (id: string, members: string[], more = {}) => ({ id, label: id, members, ...more });

it('takes the first free number for a new group', () => {
  // The gap at 2 isn't filled: the new number comes after 3.
  expect(nextNetworkGroupId([group('grp-1', []), group('grp-3', [])])).toBe('grp-4');
  expect(nextNetworkGroupId(undefined)).toBe('grp-1');
});

describe('groups read from a file', () => {
  it('hold existing networks, each once', () => {
    // The null entry and the second “a” go, and an empty label falls back to the id. Group b goes
    // because a already holds its only member, while “to fill” stays because it was empty from the
    // start.
    const groups = [
      null as never,
      group('a', ['x', 'gone'], { color: 'red', label: '' }),
      group('a', ['y']),
      group('b', ['x']),
      group('c', ['x', 'y']),
      group('to fill', []),
    ];
    expect(normalizeNetworkGroups(modelOf({ networks: [network('x'), network('y')], groups }))).toEqual([
      { id: 'a', label: 'a', members: ['x'], color: 'red' },
      group('c', ['y']),
      group('to fill', []),
    ]);
  });

  it('hold nodes and constants of their own network', () => {
    // Group 2 loses n to group 1, but group 3 keeps its n, since membership is exclusive only
    // within a network. Group 4 goes with its missing network.
    const nodeGroups = [
      group('1', ['n', 'n k', 'n gone'], { network: 'x' }),
      group('2', ['n', 'm'], { network: 'x' }),
      group('3', ['n'], { network: 'y' }),
      group('4', ['n'], { network: 'gone' }),
    ] as NodeGroup[];
    const networks = [network('x', 'x', ['n', 'k'], ['m']), network('y', 'y', ['n'])];
    expect(normalizeNodeGroups(modelOf({ networks, nodeGroups })).map(({ members }) => members)).toEqual([
      ['n', 'n k'],
      ['m'],
      ['n'],
    ]);
  });
});

it('the case grid shows a node’s constants right after it, and last what no group holds', () => {
  const own = network('x', 'x', ['n', 'k', 'j'], ['m', 'k'], ['o']);
  const nodeGroups = [
    group('1', ['n k', 'gone', 'n'], { network: 'x' }),
    group('2', ['m k'], { network: 'x' }),
  ] as NodeGroup[];
  const model = modelOf({ networks: [own], nodeGroups });
  // The unlisted constant j follows its node n, while k keeps the place that the group gives it.
  // Holding “m k” doesn't draw in m itself, which lands in the last section.
  expect(nodeGroupSections(model, own)).toEqual([
    { group: nodeGroups[0], keys: ['n k', 'n', 'n j'] },
    { group: nodeGroups[1], keys: ['m k'] },
    { keys: ['m', 'o'] },
  ]);
  expect(nodeGroupOfMember(model, 'x', 'n j')?.id).toBe('1');
  expect(nodeGroupOfMember(model, 'x', 'm')).toBeUndefined();
});

it('a node belongs to the construct of its group', () => {
  const nodeGroups = [
    group('1', ['n'], { network: 'x' }),
    group('2', ['n k'], { network: 'x' }),
  ] as NodeGroup[];
  const construct = { id: 'construct1', kind: 'normal' as const, group: '2', spec: {} };
  const model = modelOf({ nodeGroups, constructs: [{ ...construct, group: '' }, construct] });
  // Node n is in group 1 as well, which has no construct; its constant in group 2 is what leads to
  // this one.
  expect(constructOfNode(model, 'n')).toBe(construct);
  expect(constructsOfNetwork(model, 'x')).toEqual([construct]);
  expect(constructsOfNetwork(model, undefined)).toEqual([]);
});

it('suggests groups of names that differ in a year or "total"', () => {
  const model = named(
    'Sales 2023',
    'sales-2024',
    'Sales total',
    'Costs',
    '2025',
    'Dam Y1 north',
    'Dam Y2 north',
  );
  // “Dam Y1 north” loses its middle and becomes “Dam north”. “2025” would have nothing left, so it
  // keeps its name and stays alone, like “Costs”. The label takes the first spelling found, and
  // ids are numbered after the single ones are gone.
  expect(suggestNetworkGroups(model)).toEqual([
    { id: 'grp-1', label: 'Sales', members: ['n0', 'n1', 'n2'] },
    { id: 'grp-2', label: 'Dam north', members: ['n5', 'n6'] },
  ]);
});

// A pattern may match anywhere and in either case, so “net?” finds “subnet22”, but not “net”,
// which has no character left for the question mark. The bracket is taken literally, and a blank
// pattern keeps everything.
it.each([
  ['net?', ['net1', 'subnet22']],
  ['A*c', ['abc', 'xabcz']],
  ['(b', ['a(b']],
  [' ', ['net1', 'subnet22', 'abc', 'xabcz', 'a(b', 'net']],
])('the pattern "%s" keeps %j', (pattern, kept) => {
  const model = named('net1', 'subnet22', 'abc', 'xabcz', 'a(b', 'net');
  expect(filterNetworksByPattern(model, pattern).map(({ name }) => name)).toEqual(kept);
});

// The first pair shares “Plant Nor”, which ends inside a word and is cut back to the last space.
// In the second, the empty name is ignored and the trailing underscore is stripped.
it.each([
  [['Plant North 2023', 'Plant Norway 2023'], 'Plant'],
  [['Plant_1', '', 'plant_2'], 'Plant'],
  [['Dam', 'Dam'], 'Dam'],
  [['Dam', 'Lock'], ''],
  [[' '], ''],
])('%j begin with "%s"', (names, prefix) => expect(commonNamePrefix(names)).toBe(prefix));
