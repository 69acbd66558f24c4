import type { DataTable } from '../../../common/document/documentTypes';
import { mainFactors } from '../../../common/learning/regressionRows';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { readRows } from '../../model/dataTables/readRows';
import { levelsOf } from './groupingFactors';
import type { RegressionColumns } from './regressionColumns';

const known = new WeakMap<RegressionColumns, { table: DataTable; learned: DataTable }>();

/** The table with only the rows that the regression learns from, read as its network reads them when the data change. */
export function learnedTable(columns: RegressionColumns, table: DataTable): DataTable {
  const last = known.get(columns);
  if (last?.table === table) return last.learned;
  const { family, outcome, covariates, factors } = columns;
  const spec = { family, outcome, covariates, factors };
  const { positions } = readRows({ kind: 'glm' }, spec, table, columnsByRole(columns));
  const isWhole = positions.length === table.rows.length;
  const learned = isWhole ? table : { ...table, rows: positions.map((row) => table.rows[row]) };
  known.set(columns, { table, learned });
  return learned;
}

/** As the network is bound to the data. */
export function columnsByRole(columns: RegressionColumns): Record<string, string> {
  const { outcome, trials, exposure, candidates } = columns;
  const inputs = candidates.flatMap((name) => ['x', 'f'].map((role) => [`${role}:${name}`, name]));
  const others = Object.entries({ y: outcome, trials, exposure }).filter(([, name]) => name !== undefined);
  return Object.fromEntries([...others, ...inputs]);
}

interface LeftOutRows {
  /** With a blank. */
  incomplete: number;
  /** With a text where a number belongs. */
  unreadable: { cells: string[]; reason: string }[];
  /** With neither events nor exposure. */
  unexposed: number;
  /** What is learned from: so many rows, with these outcomes. */
  kept: { rows: number; outcomes: readonly string[] };
}

/** The rows that are left out, and why. */
export function leftOutRows(columns: RegressionColumns, table: DataTable): LeftOutRows {
  const { outcome, trials, exposure, covariates, factors } = columns;
  const learned = learnedTable(columns, table);
  const placesOf = (names: (string | undefined)[]) =>
    names.flatMap((name) => (name === undefined ? [] : [table.columns.indexOf(name)]));
  const numbers = placesOf([...(hasLabels(columns) ? [] : [outcome]), trials, exposure, ...covariates]);
  const read = [...numbers, ...placesOf([outcome, ...mainFactors({ factors }).map(({ name }) => name)])];
  const left: LeftOutRows = {
    ...{ incomplete: 0, unreadable: [], unexposed: 0 },
    kept: {
      rows: learned.rows.length,
      outcomes: outcome === undefined ? [] : levelsOf(learned, outcome),
    },
  };
  const kept = new Set(learned.rows);
  for (const cells of learned === table ? [] : table.rows) {
    if (kept.has(cells)) continue;
    const wrong = numbers.find((column) => cells[column]?.trim() && numberOrNull(cells[column]) === null);
    if (wrong !== undefined) {
      const reason = `${table.columns[wrong]}: “${cells[wrong].trim()}” is not a number`;
      left.unreadable.push({ cells, reason });
    } else if (read.every((column) => cells[column]?.trim())) left.unexposed++;
    else left.incomplete++;
  }
  return left;
}

/** The outcome holds labels, not numbers. */
export function hasLabels({ family }: Pick<RegressionColumns, 'family'>): boolean {
  return family === 'categorical' || family === 'ordinal' || family === 'bernoulli';
}
