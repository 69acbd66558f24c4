import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { changePlaces } from '../document/changePlaces';
import { networkById } from '../document/modelLookUps';
import { EXPRESSION_PLACES } from '../tables/expressionPlaces';
import type { NameNow } from './renamedColumns';

/**
 * The names of what reads a data table: learning networks, dynamic networks that run over it, and networks
 * whose expressions name it. A table without readers may be removed.
 */
export function tableReaders(model: Model, tableId: string): string[] {
  const name = model.dataTables?.find(({ id }) => id === tableId)?.name;
  const constructs = (model.constructs ?? []).filter(({ dataTable }) => dataTable?.id === tableId);
  const networks = model.networks.filter(
    ({ dbn, nodes }) =>
      dbn?.tableId === tableId ||
      (name !== undefined && nodes.some((node) => tablesNamedBy(node).includes(name))),
  );
  const nameOf = (network: Network) => network.name || network.id;
  return [
    ...new Set([
      ...constructs.map(({ id, network }) => {
        const owned = networkById(model, network);
        return owned ? nameOf(owned) : (network ?? id);
      }),
      ...networks.map(nameOf),
    ]),
  ];
}

const TABLE_CALL = /(\bAggregate(?:Loss|Count)\s*\(\s*)"((?:[^"\\]|\\.)*)"/g;
const unescaped = (name: string) => name.replace(/\\(.)/g, '$1');

/** The names of the data tables that the node's expressions read, those of forms set aside included. */
export function tablesNamedBy({ configuration: { table } }: Node): string[] {
  return textsOf(table).flatMap((text) =>
    [...(text ?? '').matchAll(TABLE_CALL)].map(([, , name]) => unescaped(name)),
  );
}

function textsOf(table: NodeTable | undefined): (string | undefined)[] {
  if (!table) return [];
  const {
    expressions = [],
    initialExpressions = [],
    partitionStash,
    expressionStash,
    formerTypes = {},
  } = table;
  const former = Object.values(formerTypes).flatMap((each) => textsOf(each.table));
  return [
    ...expressions,
    ...initialExpressions,
    ...(partitionStash?.expressions ?? []),
    expressionStash,
    ...former,
  ];
}

/** The networks with another name of the data table in their expressions. */
export function withTableNamed(networks: Network[], from: string, to: string): Network[] {
  return withCallsRewritten(networks, from, (text) =>
    text.replace(TABLE_CALL, (call, head: string, name: string) =>
      unescaped(name) === from ? head + quoted(to) : call,
    ),
  );
}

const COUNT_CALL = new RegExp(`${TABLE_CALL.source}(\\s*,\\s*)"((?:[^"\\\\]|\\\\.)*)"`, 'g');

/** The networks with other names of the columns whose units their expressions count. */
export function withCountsNamed(networks: Network[], table: string, nameNow: NameNow): Network[] {
  return withCallsRewritten(networks, table, (text) =>
    text.replace(COUNT_CALL, (call, head: string, name: string, comma: string, column: string) =>
      unescaped(name) === table ? `${head}"${name}"${comma}${quoted(nameNow(unescaped(column)))}` : call,
    ),
  );
}

const quoted = (name: string) => `"${name.replace(/["\\]/g, '\\$&')}"`;

/** Rewrites the expressions of the nodes that read the data table. */
function withCallsRewritten(networks: Network[], tableName: string, rewritten: (text: string) => string) {
  const places = ['', 'formerTypes.*.table.'].flatMap((of) =>
    EXPRESSION_PLACES.map((place) => `configuration.table.${of}${place}`),
  );
  const withCalls = (node: Node): Node =>
    tablesNamedBy(node).includes(tableName)
      ? changePlaces(node, places, (text) => rewritten((text as string) ?? ''))
      : node;
  return networks.map((network) => {
    const nodes = network.nodes.map(withCalls);
    return nodes.some((node, i) => node !== network.nodes[i]) ? { ...network, nodes } : network;
  });
}
