/*
 * Runs the causal actions against the real model store and checks what they leave in it. Each test
 * starts from one causal network of three nodes and one case, put in place by openWith, and then
 * reads the outcome back from the store. The prompt is answered through the store too, so no
 * dialog has to be drawn.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Intervention } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { askInterventionValue, clearInterventions, hasCommonCause, toggleCommonCause } from './causalActions';

const { getState, setState } = useModelStore;
const node = (id: string) => ({ id, name: id, configuration: { type: 'ContinuousInterval' as const } });
const level = { node: node('level'), networkId: 'net', caseId: 'Case 1' };
const interventions = () => getState().model.dataSets[0].interventions ?? [];
const network = () => getState().model.networks[0];

function openWith(present: Intervention[]) {
  setState({
    activeNetworkId: 'net',
    activeCaseId: 'Case 1',
    model: {
      networks: [
        { id: 'net', name: 'Net', kind: 'causal', links: [], nodes: ['level', 'rain', 'pump'].map(node) },
      ],
      dataSets: [{ id: 'Case 1', observations: [], results: [], interventions: present }],
    },
  });
}

beforeEach(() => openWith([]));

// Number('  ') is 0, so without the trim check a blank answer would set the node to 0. The null
// row stands for a prompt closed without an answer.
test.each([
  ['2.5', 2.5],
  ['abc', undefined],
  ['  ', undefined],
  [null, undefined],
])('the answer %j sets the node to %j', async (answer, value) => {
  // Not awaited yet: the promise settles only once the next line has answered the prompt.
  const asked = askInterventionValue(level);
  getState().closeAppDialog(answer);
  await asked;
  expect(interventions().map((each) => each.value)).toEqual(value === undefined ? [] : [value]);
});

test("only the selected node's setting is taken away when it has one, else all of the network", () => {
  const set = [
    { network: 'net', node: 'level', value: 1 },
    // As older files have it.
    { node: 'rain', value: 2 },
    { network: 'other', node: 'rain', value: 3 },
  ];
  openWith(set);
  clearInterventions('net', 'Case 1', 'level');
  expect(interventions()).toEqual(set.slice(1));
  // The first clearing changed the store, so the full list is put back. The pump has no setting,
  // so both entries that count for 'net' go, the one without a network included.
  openWith(set);
  clearInterventions('net', 'Case 1', 'pump');
  expect(interventions()).toEqual(set.slice(2));
});

test('a common cause is found and removed in either order of its nodes', () => {
  toggleCommonCause(network(), 'rain', 'pump');
  expect(hasCommonCause(network(), 'pump', 'rain')).toBe(true);
  toggleCommonCause(network(), 'pump', 'rain');
  expect(hasCommonCause(network(), 'rain', 'pump')).toBe(false);
});
