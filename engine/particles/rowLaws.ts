import type { Law } from '../../common/laws/lawTypes';
import type { Window } from '../../common/laws/truncation';
import type { Variable } from '../document/networkModel';
import { columnRunner } from '../expressions/columns';
import { lawRow } from '../expressions/lawColumns';
import { numbersRead, type ParentColumns } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { compileVariable } from '../expressions/variableTable';
import type { Sampling } from './sampling';

/** The laws that a variable on the number line has, one for each of its expressions, and one of them for each draw. */
export interface RowLaws {
  laws: Law[];
  /** Values are whole numbers. */
  whole: boolean;
  calculate(parents: readonly ParentColumns[], count: number): void;
  /** The parameters of all draws, where there is but one law and no window. */
  columns(): Float64Array[] | undefined;
  /** Which of the laws draw i has, its parameters now in `values`; -1 when they make no law. */
  load(i: number): number;
  values: Float64Array;
  /** The window that the law of the loaded draw is cut to. */
  window(): Window | undefined;
}

/** Nothing for a variable that has no laws of this kind. */
export function rowLaws({ group, setting, feeds }: Sampling, variable: Variable): RowLaws | undefined {
  const { node, copies, parents, index } = variable;
  const { table } = node;
  if (copies || node.states || feeds.has(index) || table.kind !== 'expressions') return undefined;
  if (!table.expressions.every(({ kind }) => kind === 'law')) return undefined;
  const whole = node.type === 'IntegerInterval';
  const sizes = table.partitions.map(
    (position) => group.variables[parents[position]].node.states?.labels.length ?? 1,
  );
  const pieces = table.expressions.map((expression) => {
    const compiled = compileVariable(group, variable, expression, setting, NOTHING_OUTSIDE);
    if (compiled.kind !== 'law') throw new Error('A law was expected.');
    return { ...compiled, run: columnRunner(compiled.program) };
  });
  let size = 0;
  let outs: Float64Array[][] = [];
  let rows: ReturnType<typeof lawRow>[] = [];
  let given: readonly ParentColumns[] = [];
  let loaded = -1;

  const laws: RowLaws = {
    laws: pieces.map(({ law }) => law),
    whole,
    values: new Float64Array(4),
    calculate(parentColumns, count) {
      given = parentColumns;
      if (count !== size) {
        size = count;
        outs = pieces.map(({ program }) => program.results.map(() => new Float64Array(count)));
        rows = pieces.map(({ law, window }, k) =>
          lawRow(law, outs[k], window, whole && law.kind === 'continuous', !!node.edges),
        );
      }
      const inputs = given.map((columns, k) => numbersRead(group.variables[parents[k]].node, columns));
      pieces.forEach(({ run }, k) => {
        run(inputs, outs[k], count);
      });
    },
    columns: () => (pieces.length === 1 && !pieces[0].window ? outs[0] : undefined),
    load(i) {
      let piece = 0;
      for (let k = 0; k < sizes.length; k++) {
        piece = piece * sizes[k] + (given[table.partitions[k]].states?.[i] ?? 0);
      }
      loaded = rows[piece]?.load(i) ? piece : -1;
      if (loaded >= 0) laws.values = rows[loaded].values;
      return loaded;
    },
    window: () => (pieces[loaded].window ? rows[loaded].cut : undefined),
  };
  return laws;
}
