import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { expressionNodeReferences } from '../../../common/expressions/nodeReferences';
import { keptFor } from '../../../common/lists/keptFor';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { DRAWN_FUNCTIONS } from '../expressions/expressionScan';
import { statisticReaderSource } from '../expressions/statisticReaders';
import { networkIndex } from './networkIndex';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode } from './problemTypes';

// A node can read a figure of another one, such as its mean. The figure is taken one-way, so no finding may
// flow back through the reader.

/** Findings below a reader that would change the figure it reads. */
export function checkEvidenceBackFlow(model: Model, network: Network): NetworkProblem[] {
  const readers = network.nodes.filter((node) => referencesOf(node).all.length);
  const observed = readers.length ? observingCases(model, network) : new Map<string, string[]>();
  if (!observed.size) return [];
  const { nodeById } = networkIndex(network);
  const edges = network.links.filter(({ parent, child }) => {
    const reader = nodeById.get(child);
    return nodeById.has(parent) && reader && !referencesOf(reader).first.includes(parent);
  });
  const children = neighbours(edges.map(({ parent, child }) => [parent, child]));
  const parents = neighbours(edges.map(({ parent, child }) => [child, parent]));
  const name = (id: string) => nodeById.get(id)?.name || id;
  return readers.flatMap((reader) => {
    const below = [...reachedFrom([reader.id], children)].slice(1);
    return referencesOf(reader).all.flatMap((read) => {
      if (read === reader.id || !nodeById.has(read)) return [];
      const dependent = reachedFrom(reachedFrom([read], parents), children, reader.id);
      const blocked = below.find((id) => dependent.has(id) && observed.has(id));
      if (blocked === undefined) return [];
      const cases = model.dataSets.length > 1 ? ` (${observed.get(blocked)!.join(', ')})` : '';
      const { expressions = [] } = reader.configuration.table ?? {};
      const isDrawn = expressions.some((text) =>
        DRAWN_FUNCTIONS.includes(parseExpressionCall(text)?.token ?? ''),
      );
      const names = { reader: name(reader.id), read: name(read), observed: name(blocked), cases, isDrawn };
      return readerProblem('reader.evidence-back-flow', reader, PROBLEM_TEXTS.evidenceBackFlow(names));
    });
  });
}

/** Findings on nodes that only sum up another one. */
export function checkObservedReaders(model: Model, network: Network): NetworkProblem[] {
  const readers = network.nodes.filter((node) => referencesOf(node).all.length);
  const observed = readers.length ? observingCases(model, network) : new Map<string, string[]>();
  return readers.flatMap((node) => {
    const caseIds = observed.get(node.id);
    const read = caseIds && statisticReaderSource(network, node);
    if (!read) return [];
    const source = networkIndex(network).nodeById.get(read.source)?.name || read.source;
    const message = PROBLEM_TEXTS.observedReader(node.name || node.id, source, read.token, caseIds);
    return readerProblem('reader.observed', node, message);
  });
}

function readerProblem(code: string, node: Node, message: string): NetworkProblem {
  return { code, severity: 'error', message, ...onNode(node), target: { kind: 'expression', index: 0 } };
}

interface References {
  /** Of the first expression. */
  first: readonly string[];
  all: readonly string[];
}

const referencesOf = keptFor((node: Node): References => {
  // Expressions of earlier days may lie beside a grid.
  const { expressions = [] } = (isExpressionTable(node) && node.configuration.table) || {};
  const [first = [], ...others] = expressions.map(expressionNodeReferences);
  return { first, all: [...new Set([...first, ...others.flat()])] };
});

/** Node id → the cases with a finding on it. */
export function observingCases({ dataSets }: Model, { id, nodes }: Network): Map<string, string[]> {
  const own = new Set(nodes.map((node) => node.id));
  const cases = new Map<string, string[]>();
  for (const { id: caseId, observations } of dataSets)
    for (const { network, node, constantName } of observations) {
      if (constantName || !own.has(node) || (network && network !== id)) continue;
      const others = cases.get(node) ?? [];
      if (!others.includes(caseId)) cases.set(node, [...others, caseId]);
    }
  return cases;
}

type Neighbours = ReadonlyMap<string, readonly string[]>;

export function neighbours(pairs: string[][]): Neighbours {
  const next = new Map<string, string[]>();
  for (const [from, to] of pairs) {
    const others = next.get(from);
    if (others) others.push(to);
    else next.set(from, [to]);
  }
  return next;
}

/** The starts and all that can be reached from them without entering `barrier`, the nearest first. */
export function reachedFrom(starts: Iterable<string>, next: Neighbours, barrier?: string): Set<string> {
  // A set also goes through what is added to it on the way.
  const reached = new Set(starts);
  for (const id of reached) for (const other of next.get(id) ?? []) if (other !== barrier) reached.add(other);
  return reached;
}
