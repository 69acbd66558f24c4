import type { Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { renameIdentifiers } from '../tables/identifierRenames';
import { lagOf } from './lagRules';

/** A dynamic network written out by the engine: the node x at step 3 is "x_3", from 0. */
export interface UnrolledNetwork {
  nodes: Node[];
  links: ParentLink[];
}

interface StepCopy {
  /** The node of the dynamic network. */
  base: string;
  step: number;
}

export interface WrittenOnce extends UnrolledNetwork {
  /** By node id; a node without an entry holds for the whole run. */
  copies: Map<string, StepCopy>;
  /** Nodes that stand for all their copies. */
  once: Set<string>;
  /** Id of a dropped copy → the id of the one that stands for it. */
  aliases: Map<string, string>;
}

/** The nodes that are the same at every step keep their first copy, which the others' readers read instead. */
export function writeEqualStepsOnce(
  network: Network,
  unrolled: UnrolledNetwork,
  observed: readonly string[],
): WrittenOnce {
  const copies = stepCopies(network, unrolled.nodes);
  const baseOf = (id: string) => copies.get(id)?.base;
  const same = sameAtEveryStep(network, new Set(observed.map((id) => baseOf(id) ?? id)));
  const repeated = [...copies].filter(([, { base }]) => same.has(base));
  const aliases = new Map(
    repeated.filter(([, { step }]) => step > 0).map(([id, { base }]) => [id, `${base}_0`]),
  );
  const links = new Map(
    unrolled.links
      .filter(({ child }) => !aliases.has(child))
      .map((link) => ({ ...link, parent: aliases.get(link.parent) ?? link.parent }))
      .map((link) => [`${link.parent} ${link.child}`, link]),
  );
  return {
    nodes: unrolled.nodes.filter(({ id }) => !aliases.has(id)).map((node) => readingInstead(node, aliases)),
    links: [...links.values()],
    copies,
    once: new Set(repeated.map(([id]) => id)),
    aliases,
  };
}

function stepCopies({ nodes }: Network, written: readonly Node[]) {
  const bases = new Set(nodes.map(({ id }) => id));
  const writtenIds = new Set(written.map(({ id }) => id));
  const copies = new Map<string, StepCopy>();
  for (const { id } of written) {
    const [, base, step] = /^(.+)_(\d+)$/.exec(id) ?? [];
    // A node that is itself called x_12, and has no copies of its own, is no copy of x.
    const isItself = bases.has(id) && !writtenIds.has(`${id}_0`);
    if (bases.has(base) && !isItself) copies.set(id, { base, step: Number(step) });
  }
  return copies;
}

/** The nodes whose value can't differ between steps: fixed ones, and what is computed from them alone. */
function sameAtEveryStep(network: Network, observed: ReadonlySet<string>): Set<string> {
  const same = new Set(network.nodes.filter(({ timeRole }) => timeRole === 'static').map(({ id }) => id));
  const candidates = network.nodes.filter(
    (node) => (node.timeRole ?? 'dynamic') === 'dynamic' && !observed.has(node.id) && isPlainArithmetic(node),
  );
  const parents = (id: string) => network.links.filter(({ child }) => child === id);
  for (let known = -1; known < same.size; ) {
    known = same.size;
    for (const { id } of candidates)
      if (parents(id).every((link) => lagOf(link) === 0 && same.has(link.parent))) same.add(id);
  }
  return same;
}

/** Nothing in the node's formulas depends on the step. */
function isPlainArithmetic({ configuration: { table } }: Node) {
  const { type, expressions = [], initialExpressions, initialProbabilities } = table ?? {};
  if (type === 'Manual' || initialExpressions?.length || initialProbabilities?.length) return false;
  return (
    expressions.length > 0 &&
    expressions.every(
      (expression) =>
        parseExpressionCall(expression)?.token === 'Arithmetic' &&
        !/\bPrevious\s*\(|\b(?:dt|t)\b/.test(expression),
    )
  );
}

function readingInstead(node: Node, aliases: ReadonlyMap<string, string>): Node {
  const { table } = node.configuration;
  if (!table || !aliases.size) return node;
  const { expressions, initialExpressions, partitions } = table;
  const renamed = (each: string) => renameIdentifiers(each, aliases);
  return {
    ...node,
    configuration: {
      ...node.configuration,
      table: {
        ...table,
        ...(expressions && { expressions: expressions.map(renamed) }),
        ...(initialExpressions && { initialExpressions: initialExpressions.map(renamed) }),
        ...(partitions && { partitions: partitions.map((id) => aliases.get(id) ?? id) }),
      },
    },
  };
}
