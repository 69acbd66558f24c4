/*
 * Reduces a node's table to a tagged summary whose kind tells the reader which fields to expect.
 * The forms are tested in a fixed order and the first match wins: a simulated expression, a
 * Boolean function, an asymmetric table, a partitioned one, a formula, and last the grid of
 * probabilities. A grid is then given in full, as a prior or by its size alone, depending on its
 * parents and dimensions. The words for a Boolean function can also be asked for separately.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { parentStates } from '../../../common/document/parentCombinations';
import type { BooleanFunctionName, NodeTable } from '../../../common/document/tableTypes';
import { parentNodes, parentStateCombination } from '../../model/document/parentNodes';
import { lagSetWords, namedWithStep } from '../../model/dynamic/lagRules';
import { tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { booleanParents, functionOfParents, gateInputName } from '../../model/tables/booleanFunctions';
import { classifyTableForm } from '../../model/tables/tableForm';
import { tableShape } from '../../model/tables/tableShapes';

/** A node's table in short form, for cards and tips. */
export type NodeDefinitionSummary =
  | { kind: 'expression'; sim: boolean; lines: string[]; states: string[] }
  | { kind: 'boolean'; text: string }
  | { kind: 'asymmetric'; fragments: number; rules: number }
  /** `on`: the names of the partitioning parents; `more`: how many cells are left out. */
  | { kind: 'partitioned'; on: string[]; cells: { combo: string; expr: string }[]; more: number }
  | ({ kind: 'manual-prior'; states: string[]; probs: number[] } & Elicited)
  | ({
      /**
       * The rows of probs follow rowLabels and its columns colLabels. parentNames can carry a time
       * step, while the names in parents are plain.
       */
      kind: 'manual-grid';
      rowLabels: string[];
      colLabels: string[];
      probs: number[][];
      parentNames: string[];
      parents: { name: string; states: string[] }[];
    } & Elicited)
  | ({ kind: 'manual-summary'; parentNames: string[]; states: number; cols: number } & Elicited)
  | { kind: 'empty' };

/**
 * The field is absent, not zero, for a table that does not come from answers; gridSummary relies
 * on that difference.
 */
interface Elicited {
  /** How many expert answers the table was written from. */
  elicited?: number;
}

const MOST_CELLS = 8;
/**
 * Both limits are inclusive: a grid of 12 columns is shown in full, one of 13 only by its size.
 */
const MOST_GRID_COLUMNS = 12;
const MOST_GRID_STATES = 12;

export function nodeDefinitionSummary(node: Node, network: Network): NodeDefinitionSummary {
  const { table = {}, simulated, states = [] } = node.configuration;
  // Blank lines are dropped for display only. A partitioned table reads the unfiltered list
  // instead, because there the position tells the combination.
  const expressions = (table.expressions ?? []).filter((text) => text?.trim());
  const asExpression = (sim: boolean): NodeDefinitionSummary => ({
    kind: 'expression',
    sim,
    lines: expressions.length ? expressions : ['(no expression)'],
    states,
  });
  // A partitioned table keeps its own form even when simulated, so that its cells stay tied to
  // their combinations.
  if (simulated === true && table.type !== 'Partitioned') return asExpression(true);

  // The engine calculates by the type. A record of another form counts only while the table is still its own.
  const { storedForm, liveBooleanStash } = classifyTableForm(network, node);
  // A function that was chosen and has no input has not written the table.
  const isWritten = liveBooleanStash && functionOfParents(network, node, liveBooleanStash).parentIds.length;
  if (storedForm === 'boolean' && isWritten)
    return { kind: 'boolean', text: booleanFunctionSummary(node, network) };
  // Under the type Expression the asymmetric record is passed over, and the formula is shown
  // further down.
  if (storedForm === 'asymmetric' && table.asymmetric && table.type !== 'Expression') {
    const { fragments = [], rules = [] } = table.asymmetric;
    return { kind: 'asymmetric', fragments: fragments.length, rules: rules.length };
  }
  if (table.type === 'Partitioned') return partitionedSummary(table, network);

  // The grid beside a formula goes with every change; that of a node with states can always be calculated again.
  const hasGrid = !!table.probabilities?.length || isDiscreteNode(node);
  // An empty list of answers still counts as answers and gives a count of 0, which gridSummary
  // treats differently from no count.
  const answers = hasGrid && tableMatchesElicitation(node) && table.elicitation?.answers;
  // The answers must be tested first: a formula written from them is shown as their table and not
  // as an expression.
  if (!answers && table.type === 'Expression') return asExpression(false);
  return gridSummary(node, network, answers ? { elicited: answers.length } : {});
}

function partitionedSummary(
  { partitions = [], expressions = [] }: NodeTable,
  network: Network,
): NodeDefinitionSummary {
  // Ids that match no node in the network drop out here.
  const parents = partitions.flatMap((id) => network.nodes.find((node) => node.id === id) ?? []);
  // Each keeps its own combination, also after one that is still empty.
  const cells = expressions.flatMap((expr, i) =>
    expr?.trim() ? { combo: parentStateCombination(i, parents), expr } : [],
  );
  // Only filled cells are counted: eleven of them give eight cells and 3 more, and eight or fewer
  // give 0.
  return {
    kind: 'partitioned',
    on: parents.map(({ name }) => name),
    cells: cells.slice(0, MOST_CELLS),
    more: Math.max(0, cells.length - MOST_CELLS),
  };
}

function gridSummary(node: Node, network: Network, elicited: Elicited): NodeDefinitionSummary {
  const { table, states = [] } = node.configuration;
  const probs = table?.probabilities ?? [];
  // A table from answers goes on without probabilities, since its size can still be told.
  if (!probs.length && elicited.elicited === undefined) return { kind: 'empty' };
  const parents = parentNodes(network, node);
  const parentNames = parentStates(network, node).map(({ name, lag }) =>
    lag && isDynamicNetwork(network) ? `${name} (${lagSetWords([lag])})` : name,
  );
  // The first row tells the width when there is a grid; otherwise it comes from the shape the
  // parents imply, or is 0.
  const cols = probs[0]?.length ?? tableShape(network, node)?.cols ?? 0;
  // A state without a row of its own gets the probability 0, so probs is always as long as states.
  if (probs.length && !parents.length && cols === 1)
    return { kind: 'manual-prior', states, probs: states.map((_, i) => probs[i]?.[0] ?? 0), ...elicited };
  if (!probs.length || cols < 1 || cols > MOST_GRID_COLUMNS || states.length > MOST_GRID_STATES)
    return { kind: 'manual-summary', parentNames, states: states.length, cols, ...elicited };
  return {
    kind: 'manual-grid',
    rowLabels: states,
    colLabels: Array.from({ length: cols }, (_, i) => parentStateCombination(i, parents, ' · ')),
    probs,
    parentNames,
    parents: parents.map(({ name, configuration }) => ({ name, states: configuration.states ?? [] })),
    ...elicited,
  };
}

/**
 * M-of-N is not listed because its words need the numbers; a function without an entry is called
 * "Boolean function of".
 */
const FUNCTION_WORDS: Partial<Record<BooleanFunctionName, string>> = {
  and: 'AND of',
  or: 'OR of',
  xor: 'XOR of',
  noisyor: 'NoisyOR of',
  noisyand: 'NoisyAND of',
};

/** The table's Boolean function in words: "AND of Pump, Valve". */
export function booleanFunctionSummary(node: Node, network: Network): string {
  const spec = node.configuration.table?.boolean;
  if (!spec) return 'Boolean function';
  // Lost parents are already left out of parentIds here, so the count and the list of names agree.
  const { fn, parentIds, m, leak } = functionOfParents(network, node, spec);
  const inputs = namedWithStep(network, node.id, booleanParents(network, node));
  // Each id left in parentIds has to be among the inputs, as the lookup does not allow for a
  // missing one. Both are taken from the same node and network.
  const parents = parentIds.map((id) => gateInputName(inputs.find((each) => each.id === id)!)).join(', ');
  if (fn === 'mfromn') return `At least ${m ?? '?'} of ${parentIds.length}: ${parents}`;
  const isNoisy = fn === 'noisyor' || fn === 'noisyand';
  // The leak is shown for the two noisy functions only, and a zero is left out, also when written
  // as text. A leak of 0.05 gives "NoisyOR of A, B (leak 0.05)".
  const leakWords = isNoisy && leak && Number(leak) !== 0 ? ` (leak ${leak})` : '';
  return `${FUNCTION_WORDS[fn] ?? 'Boolean function of'} ${parents || 'no parent'}${leakWords}`;
}
