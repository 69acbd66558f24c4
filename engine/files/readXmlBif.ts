/*
 * Reads an XML network in two passes: the variables become nodes with states and positions, then
 * the definitions give these nodes their parents and tables. The order matters, since a table is
 * laid out by the states of all its parents, wherever they are declared. Both passes meet in the
 * map of nodes by name, and the second changes the nodes in place.
 */
import {
  cellsFrom,
  type FileNetwork,
  type FileNode,
  nodesByName,
  type Reading,
  refuseAt,
} from './fileNetwork';
import { positionIn } from './readBif';
import { childrenNamed, childText, readXml, wordsIn, type XmlElement } from './xml';

/** `.xmlbif` and `.xml`: `VARIABLE` and `DEFINITION` inside `BIF/NETWORK`. */
export function readXmlBif(reading: Reading): FileNetwork[] {
  const root = readXml(reading);
  // A file whose root has no `NETWORK` child is read as if the root were the network.
  const network = childrenNamed(root, 'NETWORK')[0] ?? root;
  const nodes = childrenNamed(network, 'VARIABLE').flatMap((element) => variableOf(reading, element) ?? []);
  const byName = nodesByName(reading, nodes);
  // Either element name is accepted. `PROBABILITY` elements are read last, so where both describe
  // a node, their parents replace the earlier ones.
  const definitions = [...childrenNamed(network, 'DEFINITION'), ...childrenNamed(network, 'PROBABILITY')];
  for (const definition of definitions) readDefinition(reading, definition, byName);
  return [{ title: childText(network, 'NAME'), nodes }];
}

function variableOf(reading: Reading, element: XmlElement): FileNode | undefined {
  const id = childText(element, 'NAME') ?? refuseAt(reading, element.at, 'the variable has no name.');
  const kind = element.attributes.TYPE ?? 'nature';
  if (kind === 'utility') {
    reading.warnings.push(`\`${id}\` was left out: utility nodes have no counterpart.`);
    // The caller's `flatMap` turns this into no entry at all.
    return undefined;
  }
  if (kind === 'decision') {
    reading.warnings.push(`The decision \`${id}\` became an ordinary node whose states are equally likely.`);
  }
  // States may be given under either name; their order here is the order in which the table lists
  // them.
  const outcomes = [...childrenNamed(element, 'OUTCOME'), ...childrenNamed(element, 'VALUE')];
  const properties = childrenNamed(element, 'PROPERTY').map(({ text }) => text);
  return {
    id,
    at: element.at,
    states: outcomes.map(({ text }) => text.trim()),
    parents: [],
    position: positionIn(properties.join('\n')),
  };
}

/** The node's own states change fastest, the first `GIVEN` slowest. */
function readDefinition(reading: Reading, definition: XmlElement, nodes: Map<string, FileNode>) {
  const [name, ...more] = childrenNamed(definition, 'FOR').map(({ text }) => text.trim());
  if (more.length) refuseAt(reading, definition.at, 'a table for several nodes cannot be read.');
  const node = nodes.get(name);
  // This passes over the definitions of utilities, which were left out above, and of any other
  // name without a variable.
  if (!node) return;
  node.parents = childrenNamed(definition, 'GIVEN').map(({ text }) => text.trim());
  const table = childText(definition, 'TABLE');
  // Without a table the parents are kept and the cells stay unset.
  if (table) node.cells = cellsFrom(reading, node, nodes, wordsIn(table), definition.at);
}
