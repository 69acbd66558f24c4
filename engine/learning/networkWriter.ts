import type { Node, NodeConfiguration, ParentLink } from '../../common/document/documentTypes';
import { isReservedName, sanitizeIdentifier } from '../../common/document/identifiers';
import type { ConstructSubgraph, NodeRole } from '../../common/document/learningTypes';
import { formulaNames, parseFormula } from '../../common/expressions/formula';
import { Refusal } from '../work/refusal';

/** Larger networks can neither be shown nor handled. */
const MOST_NODES = 20_000;

export type BuiltNetwork = Required<
  Pick<ConstructSubgraph, 'nodes' | 'links' | 'observations' | 'nodeGroups' | 'nodeRoles' | 'notes'>
> & { outcomeStates?: Record<string, 'False' | 'True'> };

/** What is known of a data node: its value, or the least it can be. */
export type Found = number | { min?: number; max?: number };

interface NodeText {
  id: string;
  name: string;
  description?: string;
}

export type NetworkWriter = ReturnType<typeof networkWriter>;

/** Writes the nodes of a learning network one by one, parents first; links follow from the expressions. */
export function networkWriter() {
  const nodes: Node[] = [];
  const links: ParentLink[] = [];
  const observations: BuiltNetwork['observations'] = [];
  const nodeRoles: Record<string, NodeRole> = {};
  const notes: string[] = [];
  const taken = new Set<string>();
  const written = new Set<string>();

  const add = ({ id, name, description }: NodeText, configuration: NodeConfiguration, role: NodeRole) => {
    if (nodes.length >= MOST_NODES) {
      throw new Refusal(
        `This layout needs more than ${MOST_NODES.toLocaleString('en')} nodes. Choose Summary, which learns the same from a few.`,
      );
    }
    const parents = new Set([
      ...(configuration.table?.partitions ?? []),
      ...(configuration.table?.expressions ?? []).flatMap(namesIn),
    ]);
    for (const parent of parents) if (written.has(parent)) links.push({ parent, child: id });
    nodes.push({ id, name, ...(description && { description }), configuration });
    written.add(id);
    nodeRoles[id] = role;
    return id;
  };
  const numeric = (
    text: NodeText,
    expression: string,
    role: NodeRole,
    type: NodeConfiguration['type'] = 'ContinuousInterval',
  ) =>
    add(
      text,
      { type, simulated: true, states: [], table: { type: 'Expression', expressions: [expression] } },
      role,
    );

  return {
    /** An id for a node made of any text, never one that stands already. */
    id(text: string) {
      const base = sanitizeIdentifier(text, 'c_');
      let id = base;
      for (let n = 2; taken.has(id.toLowerCase()) || isReservedName(id); n++) id = `${base}_${n}`;
      taken.add(id.toLowerCase());
      return id;
    },
    /** A node on the number line with a law or `Arithmetic(…)`. */
    numeric,
    /** A node that holds data. */
    data(text: NodeText, expression: string, found: Found, type?: NodeConfiguration['type']) {
      numeric(text, expression, { role: 'likelihood', working: true }, type);
      const entry =
        typeof found === 'number'
          ? { value: String(found), weight: 1 }
          : { value: '', weight: 1, censoring: found };
      observations.push({ node: text.id, entries: [entry] });
    },
    /** One of several nodes by the state of a labelled one, or of several; the state of the last changes fastest. */
    chosen(text: NodeText, choices: string | string[], options: string[], role: NodeRole) {
      const expressions = options.map((option) => `Arithmetic(${option})`);
      const table = { type: 'Partitioned' as const, partitions: [choices].flat(), expressions };
      return add(text, { type: 'ContinuousInterval', simulated: true, states: [], table }, role);
    },
    /** A law for each combination of the states of other nodes. */
    partitioned(
      text: NodeText,
      partitions: string[],
      expressions: string[],
      role: NodeRole,
      type: NodeConfiguration['type'] = 'ContinuousInterval',
    ) {
      const table = { type: 'Partitioned' as const, partitions, expressions };
      return add(text, { type, simulated: true, states: [], table }, role);
    },
    /** A number that takes one of a few values. */
    discrete(text: NodeText, values: number[], shares: number[], role: NodeRole) {
      const table = { type: 'Manual' as const, probabilities: shares.map((share) => [share]) };
      return add(text, { type: 'DiscreteReal', states: values.map(String), table }, role);
    },
    /** A node with states and their shares. */
    labelled(text: NodeText, states: string[], shares: number[], role: NodeRole) {
      const table = { type: 'Manual' as const, probabilities: shares.map((share) => [share]) };
      return add(text, { type: 'Labelled', states, table }, role);
    },
    /** A node with states and an expression. */
    states(
      text: NodeText,
      type: 'Labelled' | 'Boolean',
      states: string[],
      expression: string,
      role: NodeRole,
    ) {
      return add(text, { type, states, table: { type: 'Expression', expressions: [expression] } }, role);
    },
    observe(node: string, value: string) {
      observations.push({ node, entries: [{ value, weight: 1 }] });
    },
    /** Named numbers of a node: the data that it holds. */
    constants(id: string, values: number[]) {
      const { configuration } = nodes.find((node) => node.id === id)!;
      configuration.variables = values.map((value, i) => ({ name: `d${i + 1}`, value }));
    },
    note(text: string) {
      notes.push(text);
    },
    finish: (label: string): BuiltNetwork => ({
      nodes,
      links,
      observations,
      nodeGroups: [{ label, memberKeys: nodes.map(({ id }) => id) }],
      nodeRoles,
      notes,
    }),
  };
}

const known = new Map<string, string[]>();

/** Most data nodes of a network share their expression. */
function namesIn(expression: string): string[] {
  let names = known.get(expression);
  if (!names) {
    if (known.size > 1000) known.clear();
    known.set(expression, (names = formulaNames(parseFormula(expression))));
  }
  return names;
}
