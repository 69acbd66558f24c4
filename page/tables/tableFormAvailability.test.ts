/*
 * Checks which table forms a node is refused, and with what reason, by building small networks and
 * passing them to tableFormAvailability. The table of cases runs without an engine catalogue, so
 * only the node and its parents decide there. The last test adds a catalogue and looks at the
 * exact wording.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../common/document/documentTypes';
import type { TableForm } from '../../common/document/tableTypes';
import type { FunctionsMeta } from '../../common/routes/functionTypes';
import { childNetwork, nodeOf } from '../model/tables/testing/tableTestNetwork';
import { tableFormAvailability } from './tableFormAvailability';

const yesNo = nodeOf('yesNo', 'Boolean', ['False', 'True']);
const ranked = nodeOf('ranked', 'Ranked', ['Low', 'High']);
const simulated: Node = {
  ...nodeOf('simulated', 'ContinuousInterval', []),
  configuration: { type: 'ContinuousInterval', simulated: true },
};
const child = (type: Node['configuration']['type']) => nodeOf('child', type, ['a', 'b']);

// Each case lists the parents first and the node under test last; the third entry names the forms
// that must be refused.
test.each<[string, Node[], TableForm[]]>([
  ['a Boolean node with a Boolean parent', [yesNo, child('Boolean')], []],
  ['a labelled node without parents', [child('Labelled')], ['partitioned', 'boolean']],
  ['a ranked node with a parent', [ranked, child('Ranked')], ['asymmetric', 'boolean', 'rules']],
  ['a continuous node', [yesNo, child('ContinuousInterval')], ['asymmetric', 'boolean', 'rules']],
  [
    'a node with a simulated parent',
    [yesNo, simulated, child('Boolean')],
    ['manual', 'asymmetric', 'boolean'],
  ],
  ['a simulation node', [yesNo, { ...simulated, id: 'child' }], ['manual', 'asymmetric', 'boolean', 'rules']],
])('%s can’t take the forms %j', (_, nodes, missing) => {
  const { available, why } = tableFormAvailability(childNetwork(nodes), nodes.at(-1)!, null);
  // Array equality minds the order, so a case has to list its forms in the order in which
  // obstacles declares them, such as partitioned before boolean.
  expect(Object.keys(why)).toEqual(missing);
  expect(Object.entries(available).flatMap(([form, fits]) => (fits ? [] : form))).toEqual(missing);
});

test('a form that the engine doesn’t offer says so', () => {
  // This catalogue offers Boolean nodes only plain expressions. The first case above shows the
  // same two nodes with nothing refused, so the one reason expected here comes from the catalogue.
  const meta: FunctionsMeta = {
    functions: {},
    nodeTypes: { Boolean: { functions: [], tableTypes: ['Expression'] } },
  };
  const nodes = [yesNo, child('Boolean')];
  expect(tableFormAvailability(childNetwork(nodes), nodes[1], meta).why).toEqual({
    partitioned: 'the engine offers no partitioned expression for a Boolean node',
  });
});
