import type { Node, ParentLink } from '../../common/document/documentTypes';
import type { NodeTable } from '../../common/document/tableTypes';
import type { StepLaw, StepNode } from '../../common/routes/dynamicTypes';
import { readsOf, renamedReads } from '../expressions/stepText';
import { Refusal } from '../work/refusal';

/** Nodes and links of an ordinary network. */
interface NetworkPart {
  nodes: Node[];
  links: ParentLink[];
}

/** How a copy of a step's node is called, and what it calls the values that it reads. */
export interface Naming {
  id: string;
  /** The name of a value so many steps back; a number in its place is written into expressions. */
  read(id: string, lag: number): string | number;
  /** The node's own form at the first steps. */
  first: boolean;
}

/** A node of the step plan as it stands in an ordinary network; a mixture needs a second node, which chooses. */
export function ordinaryNodes(step: StepNode, { id, read, first }: Naming): NetworkPart {
  if (step.series)
    throw new Refusal(
      `${step.id} continues a learned series, which this engine cannot do in a dynamic network.`,
    );
  if (step.law && !first) return mixtureNodes(id, step.law);
  const { table, parents } = formOf(step, first);
  const rename = (text: string) =>
    renamedReads(text, (name, lag) => {
      const value = read(name, lag);
      return typeof value === 'number' ? `(${value})` : value;
    });
  const expressions = table.expressions?.map(rename);
  const partitions = table.partitions?.map(rename);
  const reads = readsOf([...(table.partitions ?? []), ...(table.expressions ?? [])])
    .map(({ id: name, lag }) => read(name, lag))
    .filter((name) => typeof name === 'string');
  const sources = parents ? parents.map(rename) : [...new Set(reads)];
  return {
    nodes: [nodeWith(step, id, { ...table, expressions, partitions })],
    links: sources.map((parent) => ({ parent, child: id })),
  };
}

/** A node whose law is known for one step. */
export function nodeOfLaw(step: StepNode, id: string, law: StepLaw): Node {
  if ('probabilities' in law)
    return nodeWith(step, id, { type: 'Manual', probabilities: law.probabilities.map((share) => [share]) });
  return nodeWith(step, id, { type: 'Expression', expressions: [lawText(law)] });
}

/** Whether the node has a form of its own for the first steps. */
export function hasFirstForm({ initial, initialExpressions }: StepNode): boolean {
  return initial !== undefined || !!initialExpressions?.length;
}

/** All texts in which the node reads others after the first steps. */
export function readTexts({
  expression,
  expressions = [],
  partitions = [],
  parents = [],
}: StepNode): string[] {
  return [...(expression === undefined ? [] : [expression]), ...expressions, ...partitions, ...parents];
}

/** At how many steps the node has its first form. `changes`: whether a name stands for another value at each step. */
export function firstSteps(node: StepNode, changes: (id: string) => boolean): number {
  if (!hasFirstForm(node)) return 0;
  return Math.max(1, ...readsOf(readTexts(node)).flatMap(({ id, lag }) => (changes(id) ? [lag] : [])));
}

export function lawText(law: Exclude<StepLaw, { probabilities: number[] }>): string {
  if ('bins' in law) return `Histogram(${[...law.bins.edges, ...law.bins.probs].join(', ')})`;
  const { family, params } = law;
  if (family === 'Normal' && !(params[1] > 0)) return `Arithmetic(${params[0]})`;
  return `${family}(${params.join(', ')})`;
}

export function nodeWith({ states, nodeType }: Partial<StepNode>, id: string, table: NodeTable): Node {
  return {
    id,
    name: id,
    configuration: states?.length
      ? { type: nodeType ?? 'Labelled', states, table }
      : { type: nodeType ?? 'ContinuousInterval', simulated: true, states: [], table },
  };
}

function formOf(step: StepNode, first: boolean): { table: NodeTable; parents?: string[] } {
  const { initial, initialExpressions, initialParents = [], partitions, expressions, expression } = step;
  if (first && Array.isArray(initial))
    return { table: { type: 'Manual', probabilities: initial }, parents: initialParents };
  if (first && initialExpressions)
    return { table: { type: 'Partitioned', partitions, expressions: initialExpressions } };
  if (first && typeof initial === 'string') return { table: { type: 'Expression', expressions: [initial] } };
  if (partitions?.length) return { table: { type: 'Partitioned', partitions, expressions } };
  if (expression !== undefined) return { table: { type: 'Expression', expressions: [expression] } };
  return { table: { type: 'Manual', probabilities: step.probabilities }, parents: step.parents ?? [] };
}

function mixtureNodes(id: string, { weights, means, covs }: NonNullable<StepNode['law']>): NetworkPart {
  const choice = `${id}__component`;
  const states = weights.map((_, i) => `c${i}`);
  const expressions = means.map(([mean], i) =>
    covs[i][0][0] > 0 ? `Normal(${mean}, ${covs[i][0][0]})` : `Arithmetic(${mean})`,
  );
  const probabilities = weights.map((weight) => [weight]);
  return {
    nodes: [
      nodeWith({ states, nodeType: 'Labelled' }, choice, { type: 'Manual', probabilities }),
      nodeWith({}, id, { type: 'Partitioned', partitions: [choice], expressions }),
    ],
    links: [{ parent: choice, child: id }],
  };
}
