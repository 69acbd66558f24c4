import type { Model, Network, Node } from '../../../common/document/documentTypes';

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
        const owned = model.networks.find((each) => each.id === network);
        return owned ? nameOf(owned) : (network ?? id);
      }),
      ...networks.map(nameOf),
    ]),
  ];
}

const TABLE_CALL = /\bAggregate(?:Loss|Count)\s*\(\s*"((?:[^"\\]|\\.)*)"/g;

/** The names of the data tables that the node's expressions read, those of forms set aside included. */
export function tablesNamedBy({ configuration: { table } }: Node): string[] {
  const texts = [table?.expressions, table?.initialExpressions, table?.partitionStash?.expressions].flat();
  return texts.flatMap((text) =>
    [...(text ?? '').matchAll(TABLE_CALL)].map(([, name]) => name.replace(/\\(.)/g, '$1')),
  );
}
