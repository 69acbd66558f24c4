import type { Node, NodeConfiguration, ParentLink } from '../../common/document/documentTypes';
import { isReservedName, sanitizeIdentifier } from '../../common/document/identifiers';
import type { ConstructSubgraph, NodeRole } from '../../common/document/learningTypes';
import { formulaNames, parseFormula } from '../../common/expressions/formula';
import { lawOf } from '../../common/laws/lawTable';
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

interface StatesGiven {
  type?: 'Labelled' | 'DiscreteReal';
  states: string[];
  parents: string[];
  shares: number[][];
}

export type NetworkWriter = ReturnType<typeof networkWriter>;

/**
 * How data that are too many for nodes of their own are written: all in one node, each in its own all the same, or those
 * of one law in one node, with the values beside it.
 */
type ManyValues = 'together' | 'apart' | 'byLaw';

/** Values that a node of their law stands for. */
export interface HeldValues {
  node: string;
  values: Float64Array;
  /** It is only known that they are above. */
  above: boolean;
}

/** Writes the nodes of a learning network one by one, parents first; links follow from the expressions. */
export function networkWriter(manyValues: ManyValues = 'together') {
  const nodes: Node[] = [];
  const links: ParentLink[] = [];
  const observations: BuiltNetwork['observations'] = [];
  const nodeRoles: Record<string, NodeRole> = {};
  const notes: string[] = [];
  let outcomeStates: BuiltNetwork['outcomeStates'];
  const taken = new Set<string>();
  const written = new Set<string>();
  const held: HeldValues[] = [];
  const heldLaws: string[] = [];

  const add = ({ id, name, description }: NodeText, configuration: NodeConfiguration, role: NodeRole) => {
    if (nodes.length >= MOST_NODES && manyValues !== 'apart') {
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

  /**
   * A node with states whose shares depend on those of others; `shares`: by the combination of their states, that of the
   * last changing fastest.
   */
  const given = (
    text: NodeText,
    { type = 'Labelled', states, parents, shares }: StatesGiven,
    role: NodeRole,
  ) => {
    const probabilities = states.map((_, state) => shares.map((column) => column[state]));
    const id = add(text, { type, states, table: { type: 'Manual', probabilities } }, role);
    for (const parent of parents) links.push({ parent, child: id });
    return id;
  };

  const idFor = (text: string) => {
    const base = sanitizeIdentifier(text, 'c_');
    let id = base;
    for (let n = 2; taken.has(id.toLowerCase()) || isReservedName(id); n++) id = `${base}_${n}`;
    taken.add(id.toLowerCase());
    return id;
  };
  const data = (text: NodeText, expression: string, found: Found, type?: NodeConfiguration['type']) => {
    numeric(text, expression, { role: 'likelihood', working: true }, type);
    const entry =
      typeof found === 'number'
        ? { value: String(found), weight: 1 }
        : { value: '', weight: 1, censoring: found };
    observations.push({ node: text.id, entries: [entry] });
  };

  return {
    /** An id for a node made of any text, never one that stands already. */
    id: idFor,
    /** A node on the number line with a law or `Arithmetic(…)`. */
    numeric,
    /** What a prediction is made for: a number, a formula, or a law of its own. */
    input(text: NodeText, entry: string | number, type?: NodeConfiguration['type']) {
      return numeric(text, isLaw(`${entry}`) ? `${entry}` : `Arithmetic(${entry})`, { role: 'input' }, type);
    },
    /** A node that holds data. */
    data,
    /** Values of one law, `many` where `holder` is to hold them; `name` of the one at a position. */
    values(
      id: string,
      name: (position: number) => string,
      law: string,
      found: (number | { min: number })[],
      { many, type }: { many: boolean; type?: NodeConfiguration['type'] },
    ) {
      if (!many || manyValues === 'apart') {
        found.forEach((each, i) => {
          data({ id: idFor(`${id}_${i + 1}`), name: name(i) }, law, each, type);
        });
        return;
      }
      if (manyValues === 'together') {
        heldLaws.push(law);
        return;
      }
      const numbers = found.filter((each) => typeof each === 'number');
      const ends = found.flatMap((each) => (typeof each === 'number' ? [] : [each.min]));
      for (const [values, above] of [
        [numbers, false],
        [ends, true],
      ] as const) {
        if (!values.length) continue;
        const text = { id: idFor(id), name: name(0) };
        data(text, law, above ? { min: values[0] } : values[0], type);
        held.push({ node: text.id, values: Float64Array.from(values), above });
      }
    },
    /** The one node for all values that are too many. `token`: their text, which takes time to write. */
    holder(text: NodeText, token: () => string) {
      if (!heldLaws.length) return;
      const names = [...new Set(heldLaws.flatMap(namesIn))];
      const expression = `Regression("${token()}"${names.map((each) => `, ${each}`).join('')})`;
      numeric({ ...text, id: idFor(text.id) }, expression, { role: 'regression', working: true });
    },
    held,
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
    /** A node with states and their shares. */
    labelled: (text: NodeText, states: string[], shares: number[], role: NodeRole) =>
      given(text, { states, parents: [], shares: [shares] }, role),
    /** A node with states whose shares depend on the state of another; `shares`: by that state. */
    transition: (text: NodeText, states: string[], parent: string, shares: number[][], role: NodeRole) =>
      given(text, { states, parents: [parent], shares }, role),
    given,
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
    /** Which of the outcome's labels the yes/no nodes hold as True. */
    outcomeStates(states: BuiltNetwork['outcomeStates']) {
      outcomeStates = states;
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
      ...(outcomeStates && { outcomeStates }),
    }),
  };
}

function isLaw(text: string): boolean {
  const formula = parseFormula(text);
  return formula.kind === 'call' && !!lawOf(formula.name);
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
