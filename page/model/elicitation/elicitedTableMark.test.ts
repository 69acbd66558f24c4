import { expect, test } from 'vitest';
import type { Network, NodeConfiguration } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { useModelStore } from '../store/modelStore';
import { answersFingerprint } from './answersFingerprint';
import { tableMatchesElicitation } from './elicitedTableMark';

const storm = { season: 'dry', worn: 'False' };
const node = (id: string, configuration: NodeConfiguration) => ({ id, name: id, configuration });
const record: ElicitationRecord = {
  version: 1,
  model: { link: 'auto' },
  parents: [
    { id: 'season', kind: 'discrete', reference: 'dry', coding: 'perState' },
    { id: 'worn', kind: 'discrete', reference: 'False', coding: 'perState' },
  ],
  interactions: [],
  phrasing: 'frequency',
  constraints: [],
  answers: [{ id: 'a1', role: 'baseline', config: storm, probabilities: [0.7, 0.2, 0.1], source: 'typed' }],
};

type Actions = ReturnType<typeof useModelStore.getState>;
const GRID = [
  [0.7, 0.6, 0.5, 0.4],
  [0.2, 0.2, 0.2, 0.2],
  [0.1, 0.2, 0.3, 0.4],
];
const EDITS: [string, (actions: Actions) => void][] = [
  ['a parent’s state is renamed', ({ setNodeStates }) => setNodeStates('season', ['arid', 'wet'], 'net')],
  ['a parent’s states change places', ({ setNodeStates }) => setNodeStates('season', ['wet', 'dry'], 'net')],
  ['its own states are renamed', ({ setNodeStates }) => setNodeStates('slip', ['none', 'b', 'c'], 'net')],
  ['its own states change places', ({ setNodeStates }) => setNodeStates('slip', ['b', 'a', 'c'], 'net')],
  ['its parents change places', ({ reorderParent }) => reorderParent('slip', 0, 1, 'net')],
];
const EXPRESSION = 'MultinomialLogit(-1 + 2 * Indicator(season, "wet"), -2 + Indicator(season, "dry"))';

test.each(
  EDITS.flatMap(([name, edit]) => [
    ['grid', name, edit, { manual: GRID }] as const,
    ['expression', name, edit, { compiled: EXPRESSION }] as const,
  ]),
)('an elicited %s is no edited one after %s', (_, __, edit, write) => {
  const network: Network = {
    id: 'net',
    name: 'Net',
    nodes: [
      node('slip', { type: 'Ranked', states: ['a', 'b', 'c'], table: {} }),
      node('season', { type: 'Labelled', states: ['dry', 'wet'] }),
      node('worn', { type: 'Boolean', states: ['No', 'Yes'] }),
    ],
    links: ['season', 'worn'].map((parent) => ({ parent, child: 'slip' })),
  };
  const dataSets = [{ id: 'Case 1', observations: [], results: [] }];
  useModelStore.setState({ model: { id: 'm', networks: [network], dataSets }, activeNetworkId: 'net' });
  const lastFit = { status: 'exact', conflicts: 0, missing: 0, outside: 0 } as const;
  const written = { ...record, lastFit: { ...lastFit, answers: answersFingerprint(record) } };
  const slip = () => useModelStore.getState().model.networks[0].nodes[0];
  useModelStore.getState().setElicitation('slip', written, write, 'net');
  const before = useModelStore.getState().model;
  edit(useModelStore.getState());
  expect(useModelStore.getState().model).not.toBe(before);
  expect(tableMatchesElicitation(slip())).toBe(true);
  const { elicitation } = slip().configuration.table!;
  expect(elicitation!.lastFit!.answers).toBe(answersFingerprint(elicitation!));
});
