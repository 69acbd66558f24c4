import type { Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import type { ReadableNode } from '../expressions/expressionDiagnostic';

/** A network as the checks of its nodes look things up. */
interface NetworkIndex {
  nodeById: ReadonlyMap<string, Node>;
  /** Child id → its links, in their order; only those whose parent exists. */
  linksInto: ReadonlyMap<string, readonly ParentLink[]>;
  readable: ReadonlyMap<string, ReadableNode>;
  idsByName: ReadonlyMap<string, string>;
}

/** Made once for each network object. */
export const networkIndex = keptFor(indexOf);

function indexOf({ nodes, links }: Network): NetworkIndex {
  const nodeById = new Map(nodes.map((node) => [node.id, node]));
  const linksInto = new Map<string, ParentLink[]>();
  for (const link of links) {
    if (!nodeById.has(link.parent)) continue;
    const others = linksInto.get(link.child);
    if (others) others.push(link);
    else linksInto.set(link.child, [link]);
  }
  const readable = new Map(
    nodes.map(({ id, configuration: { type, states = [] } }) => [id, { type, states }]),
  );
  const idsByName = new Map(nodes.map(({ id, name }) => [name, id]));
  return { nodeById, linksInto, readable, idsByName };
}
