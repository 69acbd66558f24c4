/*
 * Works on fitted tables as grids with one row for each state of the node and one column for each
 * combination of parent states. It checks that a fit's table is complete enough to use, and joins
 * the tables of separately fitted parts into one. A cell that nobody could fill is null there, and
 * a single null makes the table partial, which keeps it from being taken as a finished grid.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { nodeParents, statePositions } from '../../../common/document/parentCombinations';
import { isTableTooLarge } from '../../../common/document/tableSize';
import type { ElicitationPartSettings, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase, ElicitationFit } from '../../../common/routes/elicitationRouteTypes';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import { isPartFixed, partitionFactors } from '../../model/elicitation/partitionFactors';
import { stateLiteralExpression } from '../../model/tables/clauseRules';
import { hasOnlyDiscreteParents, tableColumnCount } from '../record/answeredColumns';
import { type ElicitationPart, partKeyOf } from '../record/elicitationParts';

type FixedOutcome = NonNullable<ElicitationPartSettings['fixed']>;
type FittedTable = NonNullable<ElicitationFit['table']>;

/** The whole table that a fit gives; nothing while a cell is open. */
export function fittedGrid(fit: Pick<ElicitationFit, 'table'> | undefined): number[][] | undefined {
  const { table } = fit ?? {};
  if (!table || table.partial) return undefined;
  // The flag alone isn't relied on: a null, NaN or infinite cell also rejects the table, which is
  // what makes the cast to numbers below hold.
  const isFilled = table.probabilities.every((row) => row.every((cell) => Number.isFinite(cell)));
  return isFilled ? (table.probabilities as number[][]) : undefined;
}

/** Whether the node's table can be read as one effect for each state of each parent. */
export function canFitMainEffects(network: Network, node: Node): boolean {
  return (
    elicitationKind(node) !== 'ranked' &&
    hasOnlyDiscreteParents(network, node) &&
    nodeParents(network, node).length > 0
  );
}

/** The expression of a part that always has the same outcome. */
export function answerPointExpression(fixed: FixedOutcome): string {
  return 'state' in fixed ? stateLiteralExpression(fixed.state) : `Arithmetic(${fixed.value})`;
}

/** The node's whole table from those of its parts; nothing when it can't be written as a grid. */
export function assemblePartitionedTable(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  parts: { part: ElicitationPart; fit?: Pick<ElicitationFit, 'table'> }[],
): FittedTable | undefined {
  // The order of the parents matters, since the positions of a column are matched to them by
  // index.
  const parents = nodeParents(network, node).map((parent) => ({
    id: parent.id,
    states: parent.configuration.states ?? [],
    values: nodeStateValues(parent),
  }));
  if (isTableTooLarge(network, node) || !hasOnlyDiscreteParents(network, node)) return undefined;
  const split = new Set(partitionFactors(record).map(({ id }) => id));
  // A part without a fit gets undefined here, so its cells stay null unless a fixed state fills
  // them.
  const tables = new Map(parts.map(({ part, fit }) => [part.key, fit?.table?.probabilities]));
  const states = node.configuration.states ?? [];
  const columns = tableColumnCount(network, node);
  const probabilities = states.map(() => new Array<number | null>(columns).fill(null));
  for (let column = 0; column < columns; column++) {
    const positions = statePositions(column, parents);
    const config: ElicitationCase = {};
    // Column within the part's own table, counted over the parents that don't split, the last one
    // running fastest. With a splitting parent and two others of 3 and 2 values, positions 1, 2, 1
    // give 2 and then 2 * 2 + 1 = 5. The lower limit of 1 keeps a parent without values from
    // wiping out the count so far.
    let inner = 0;
    for (const [i, { id, values }] of parents.entries()) {
      if (split.has(id)) config[id] = values[positions[i]];
      else inner = inner * Math.max(1, values.length) + positions[i];
    }
    const key = partKeyOf(record, config);
    const fixed = isPartFixed(record, key);
    for (const [row, state] of states.entries()) {
      // A fixed state needs no fit: its row gets 1 and the other rows 0, so the column sums to 1.
      if (fixed && 'state' in fixed) probabilities[row][column] = state === fixed.state ? 1 : 0;
      else probabilities[row][column] = tables.get(key)?.[row]?.[inner] ?? null;
    }
  }
  return { probabilities, partial: probabilities.some((row) => row.includes(null)) };
}
