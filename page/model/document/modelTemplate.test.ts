/*
 * Checks the small helpers that name, place, link and describe parts of a model, each against a
 * model just large enough for the case. The two builders give a network named by its id and a
 * model without cases, and the tests add the members that matter. Where a helper answers with a
 * changed model, `toBe` on a second call proves that the same object comes back when nothing is
 * left to do, so callers may compare by reference.
 */
import { describe, expect, it } from 'vitest';
import type { Model, Network, Position } from '../../../common/document/documentTypes';
import { hasVisibleWorkingNodes, hiddenNodeIds, workingLikelihoodNodes } from '../learning/workingNodes';
import {
  assignCaseUids,
  ensureModelId,
  networkNameProblem,
  newModelTemplate,
  uniqueNetworkName,
} from './modelTemplate';
import { newNodePlacement } from './nodePlacement';
import { NODE_TYPES, nodeTypeInfo } from './nodeTypes';
import { defaultLinkTypeFrom, ownedNetworkView } from './ownedNetworkView';
import { parentStateCombination } from './parentNodes';
import { isPlaceholderName, meaningfulName } from './placeholderNames';
import { ensureTimeTable, timeTableColumns, timeTableOf } from './timeTable';

const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [],
  links: [],
  ...more,
});
const modelOf = (...networks: Network[]): Model => ({ networks, dataSets: [] });

it('cases and the analyses that read them get lasting ids, once', () => {
  const model = newModelTemplate();
  const analysis = {
    id: 'a',
    kind: 'risk' as const,
    title: '',
    scope: { networkId: 'net', dataSetId: 'gone' },
  };
  // The first analysis names its case in the settings, which win over the scope: `Case 1` is found
  // although the scope says `gone`. The second has only `gone`, which no case bears, so it stays
  // without a uid.
  const analyses = [
    { ...analysis, settings: { dataSetId: 'Case 1' } },
    { ...analysis, settings: {} },
  ];
  const assigned = assignCaseUids({ ...model, analyses });
  expect(assigned.dataSets[0].uid).toMatch(/^[0-9a-f-]{36}$/);
  expect(assigned.analyses!.map(({ scope }) => scope.dataSetUid)).toEqual([
    assigned.dataSets[0].uid,
    undefined,
  ]);
  expect(assignCaseUids(assigned)).toBe(assigned);
  expect(ensureModelId(model)).toBe(model.id);
});

it('network names differ by more than letter case', () => {
  const model = modelOf(network('a', { name: 'Alarm' }), network('b', { name: 'Alarm 2' }));
  expect(networkNameProblem(model, ' alarm ')).toBe(
    'Another network is already called “alarm”. Choose a different name.',
  );
  // A network may keep its own name, as the one whose id is passed is skipped, and a blank name is
  // not reported as taken.
  expect([networkNameProblem(model, 'ALARM', 'a'), networkNameProblem(model, ' ')]).toEqual([null, null]);
  // `alarm` clashes with `Alarm` and `alarm 2` with `Alarm 2`, so counting goes on to 3.
  expect(uniqueNetworkName(model, 'alarm')).toBe('alarm 3');
});

describe('a new node', () => {
  const at = (...positions: Position[]) =>
    network('a', {
      nodes: positions.map((position, i) => ({
        id: `n${i}`,
        name: '',
        configuration: { type: 'Boolean' },
        graphics: { graph: { position } },
      })),
    });
  const view = {
    netViewports: { a: { x: -100, y: 0, zoom: 0.5 } },
    netCanvasSize: { width: 460, height: 400 },
  };

  it('takes the middle of the view, and moves off what lies there', () => {
    const middle = newNodePlacement(view, at({ x: 5000, y: 0 }));
    const { position } = middle;
    const { x, y } = position;
    expect(middle.inView).toBe(true);
    expect(newNodePlacement(view, at(position)).position).toEqual({ x: x + 144, y: y + 144 });
    // Neighbours 184 to the right and 126 above leave enough room, so the place is kept; a node on
    // the very spot, as in the check before, shifts it by 144 both ways.
    expect(newNodePlacement(view, at({ x: x + 184, y }, { x, y: y - 126 })).position).toEqual(position);
  });

  it('goes to the right of all nodes while the view is unknown', () => {
    // Without a canvas size there is no middle to take: x becomes 720, which is 220 beyond the
    // node at 500.
    const unknown = { ...view, netCanvasSize: null };
    expect(newNodePlacement(unknown, at({ x: 500, y: 0 }))).toEqual({
      position: { x: 720, y: 70 },
      inView: false,
    });
  });
});

it('a network that becomes dynamic gets one empty time table and the particle engine', () => {
  const model = {
    ...modelOf(network('a')),
    dataTables: [{ id: 'dt', name: 'a time table', columns: [], rows: [] }],
  };
  const dynamic = ensureTimeTable(model, 'a');
  expect(timeTableOf(dynamic, dynamic.networks[0])).toEqual({
    id: expect.stringMatching(/^dt_[0-9a-z]{8}$/),
    name: 'a time table 2',
    columns: [],
    rows: [],
  });
  expect(dynamic.networks[0]).toMatchObject({ settings: { engine: 'particle' }, dbn: { horizon: 0 } });
  expect(ensureTimeTable(dynamic, 'a')).toBe(dynamic);
});

// Each row gives the nodes as `id:name`, the columns set for nodes so far, and the expected pairs
// as `node=column`. An id match comes before a name match, names are compared without letter case
// and outer blanks, and a column feeds one node at most: with `a` set to `y`, the node `y` goes
// without.
it.each([
  ['id, then name', ['y:Sales', 'z: COST', 't:t'], {}, 'y=y z=Cost '],
  ['one node alone', ['y:Y', 'x:Sales', 'v:sales'], {}, 'y=y x=Sales'],
  ['the node that had the name', ['a:Reading', 'y:Sales', 'v:Sales'], { a: 'Sales' }, 'a=Sales y=y'],
  ['the node that had the id', ['a:A', 'y:Y'], { a: 'y' }, 'a=y'],
  ['two that changed places', ['y:Y', 'Sales:S'], { y: 'Sales', Sales: 'y' }, 'y=Sales Sales=y'],
])('a column feeds %s', (_, nodes, columns, fed) => {
  // `t` holds the time, so the node `t` of the first row is fed by no column although its id and
  // name match.
  const own = network('a', {
    nodes: nodes.map((each) => {
      const [id, name] = each.split(':');
      return { id, name, configuration: { type: 'Boolean' } };
    }),
    dbn: { timeColumn: 't', columns },
  });
  const table = { id: 'dt', name: '', columns: ['t', 'Sales', 'y', 'Cost '], rows: [] };
  expect([...timeTableColumns(own, table)].map((pair) => pair.join('=')).join(' ')).toBe(fed);
});

it('networks of an analysis are shown inside it', () => {
  const view = network('v', { ownedBy: 'learning', seriesViewOf: { network: 'series' } });
  const twin = network('t', { derivedFrom: { analysis: 'an' } });
  const model: Model = {
    ...modelOf(view, twin),
    analyses: [{ id: 'an', kind: 'risk', title: '', scope: { networkId: 'a' }, settings: {} }],
  };
  expect(ownedNetworkView(model, view)).toMatchObject({
    analysePage: { networkId: 'series' },
    openAnalysisId: null,
    ownedNetworkShown: 'v',
  });
  expect(ownedNetworkView(model, twin)).toMatchObject({
    analysePage: null,
    openAnalysisId: 'an',
    ownedNetworkShown: 't',
  });
  expect(ownedNetworkView({ ...model, analyses: [] }, twin)).toBeNull();
  expect(['t', 'v'].map((id) => defaultLinkTypeFrom(model, id))).toEqual(['MarginalForward', 'Marginals']);
});

it('working nodes of a construct that hold its data are told from the rest', () => {
  // The three roles tell the two marks apart: `obs` is working and a likelihood, `help` only
  // working, `shown` only a likelihood. A node without a `visible` value counts as visible.
  const construct = {
    id: 'construct1',
    kind: 'normal' as const,
    network: 'a',
    group: '',
    spec: {},
    roles: {
      obs: { role: 'likelihood', working: true },
      help: { working: true },
      shown: { role: 'likelihood' },
    },
  };
  const node = (id: string, visible?: boolean) => ({
    id,
    name: id,
    configuration: { type: 'Boolean' as const },
    graphics: { visible },
  });
  const own = network('a', { nodes: [node('obs', false), node('help', false), node('shown')] });
  const model = { ...modelOf(own), constructs: [construct] };
  expect([...workingLikelihoodNodes(construct)]).toEqual(['obs']);
  expect(hiddenNodeIds(own, ['help', 'shown'])).toEqual(['help']);
  expect(hasVisibleWorkingNodes(model, 'a')).toBe(false);
  expect(hasVisibleWorkingNodes({ ...model, networks: [{ ...own, nodes: [node('help')] }] }, 'a')).toBe(true);
});

it('an unknown node type counts as Labelled, and default states may be changed by who gets them', () => {
  // `constructor` is a name that plain objects inherit, so a bare look-up in the types would find
  // a function instead of falling back.
  expect([nodeTypeInfo('constructor'), nodeTypeInfo(undefined)]).toEqual([
    NODE_TYPES.Labelled,
    NODE_TYPES.Labelled,
  ]);
  // The list must be made anew for each call; a shared one would keep `Maybe` for later Boolean
  // nodes.
  NODE_TYPES.Boolean.defaultStates().push('Maybe');
  expect(NODE_TYPES.Boolean.defaultStates()).toEqual(['False', 'True']);
});

it('a description that is a default or repeats the name says nothing', () => {
  expect([' New NODE ', 'Rain ', '', null].map((text) => isPlaceholderName(text, ' Rain'))).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(meaningfulName(' Wet days ', 'Rain')).toBe('Wet days');
});

it('reads the parents’ states behind a column', () => {
  const parent = (...states: string[]) => ({
    id: '',
    name: '',
    configuration: { type: 'Labelled' as const, states },
  });
  const parents = [parent('a1', 'a2'), parent(), parent('b1', 'b2', 'b3')];
  // The last parent changes fastest: with 2 and 3 states, column 4 is 1 × 3 + 1, hence `a2` and
  // `b2`. The parent without states counts as having one, shown as `?`, and does not shift the
  // others.
  expect([0, 4].map((column) => parentStateCombination(column, parents))).toEqual(['a1, ?, b1', 'a2, ?, b2']);
});
