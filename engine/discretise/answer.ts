/*
 * Turns the solved bins of a group into the answer that the rest of the engine reads: a marginal,
 * a routing and statistics for each variable, with joint tables and draws on demand. An axis may
 * end with an extra bin for cases without a value. That bin is taken out of axes, state shares and
 * joint tables alike, and its share is reported as `undefined` in the statistics instead.
 */
import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { GroupAnswer, GroupTask, VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import type { Stop } from '../work/stop';
import { binDraws } from './binDraws';
import { type Moments, missingMoment, momentsOf } from './binMoments';
import { type Axis, finiteBins } from './bins';
import { binErrors, sumOf } from './refine';
import { type StepTables, UNTOLD } from './stepTables';
import { toldRanges } from './toldRanges';

export const ROUTE = 'dynamic discretisation';

export interface Solved {
  logEvidence: number;
  marginals: Float64Array[];
  /** The axes as they were: their bins change in the next round. */
  axes: Axis[];
  joints?: Joints;
  /** Joint draws of the bins and states of all axes. */
  drawBins?(count: number, uniforms: (variable: number) => Float64Array): Int32Array[];
}

/** Joint tables of one variable with others, its own bins or states changing slowest. */
type Joints = (variable: number, others: readonly number[], stop: Stop) => Float64Array[];

/** It can tell how variables go together, by the bins that they ended with. */
export interface DiscretisedAnswer extends GroupAnswer {
  /** By variable. */
  axes: Axis[];
  /**
   * Fits `axes`: the bin for cases without a value is gone from both, so that row and column
   * numbers agree.
   */
  joints: Joints;
}

export function answerOf(task: GroupTask, tables: StepTables, solved: Solved): DiscretisedAnswer {
  const { model, group } = task.group;
  const { settings } = model.networks[group.networks[0]];
  // The tolerance is told only where an observed value belongs to a formula, since the evidence
  // then depends on how near counts as a hit.
  const formulaFound = tables.plan.steps.some(
    (step) => step.kind === 'expression' && step.value !== undefined && step.expressions[0].kind === 'value',
  );
  return {
    variables: task.group.variables.map((variable) => variableAnswer(task, tables, solved, variable)),
    logEvidence: solved.logEvidence,
    exactEvidence: false,
    mode: 'dd',
    route: ROUTE,
    axes: solved.axes.map((axis) => ({
      ...axis,
      size: axis.size - Number(axis.valueless),
      valueless: false,
    })),
    joints: jointsWithValues(solved),
    drawRoughly: (count) => binDraws(task, solved, tables.plan.values, count),
    ...(formulaFound && { diagnostics: { evidenceTolerancePct: settings.tolerance } }),
  };
}

/** Whoever asks how variables go together asks for the cases in which they have a value. */
function jointsWithValues({ axes, joints }: Solved): Joints {
  return (variable, others, stop) => {
    const rows = axes[variable];
    return joints!(variable, others, stop).map((table, i) => {
      const columns = axes[others[i]];
      if (!rows.valueless && !columns.valueless) return table;
      // A cell's number is row × columns.size + column. With 3 rows, the last without a value, and
      // 2 full columns, cells 0 to 3 stay: 3 / 2 = 1.5 lies below lastRow = 2, while 4 / 2 = 2
      // doesn't. The rest is scaled to sum to 1.
      const lastRow = rows.size - Number(rows.valueless);
      const lastColumn = columns.size - Number(columns.valueless);
      const kept = table.filter(
        (_, cell) => cell / columns.size < lastRow && cell % columns.size < lastColumn,
      );
      const sum = kept.reduce((all, share) => all + share, 0);
      return kept.map((share) => share / sum);
    });
  };
}

function variableAnswer(
  { feeds }: GroupTask,
  { plan }: StepTables,
  solved: Solved,
  { index, node }: Variable,
): VariableAnswer {
  // A variable with one known value needs no bins, so this comes before its axis is read.
  const known = plan.values.get(index);
  if (known !== undefined)
    return { marginal: { kind: 'value', value: known }, routing: { kind: 'observed' } };
  const seen = plan.observed.has(index) || plan.fixed.has(index);
  const routing = { kind: seen ? 'observed' : feeds.has(index) ? 'fed' : 'discretised' };
  const shares = solved.marginals[index];
  const axis = solved.axes[index];
  if (node.states) {
    // Shares become those among cases with a value: 0.3, 0.5 and 0.2 without one give 0.375 and
    // 0.625. If no case has a value the divisor would be 0, and `|| 1` leaves zeros instead of
    // NaN.
    const without = axis.valueless ? shares[axis.size - 1] : 0;
    return {
      marginal: {
        kind: 'states',
        shares: axis.valueless ? shares.slice(0, -1).map((share) => share / (1 - without || 1)) : shares,
      },
      routing,
      statistics: { ...(without > UNTOLD && { undefined: without }) },
    };
  }
  const moments = momentsOf(axis, shares);
  return {
    marginal: {
      kind: 'bins',
      ...toldRanges(axis, shares, moments, node.edges),
      ...(missingMoment(axis, shares) && { tail: axis.tail }),
    },
    routing,
    statistics: statisticsOf(axis, shares, moments),
  };
}

function statisticsOf(axis: Axis, shares: Float64Array, moments: Moments): SummaryStatistics {
  const finite = finiteBins(axis);
  // What is missing from 1 lies outside the finite bins; it is reported as undefined once it
  // exceeds UNTOLD.
  const share = finite.reduce((sum, i) => sum + shares[i], 0);
  // Rounding must not make a number of a median that is “never”.
  const [first, last] = [0, axis.upper!.length - 1].map((i) =>
    Math.abs(axis.upper![i]) === Infinity ? shares[i] : 0,
  );
  const without = 1 - share > UNTOLD && { undefined: Math.min(1, 1 - share) };
  const { mean, variance } = moments;
  const entropyError = sumOf(binErrors(axis, shares, moments).entropy);
  const told = share > 0 && { mean, variance, standardDeviation: Math.sqrt(variance) };
  const none = missingMoment(axis, shares);
  // The order of the spreads counts, as later ones win: nulls first, then the moments if any
  // finite share exists, then nulls again for moments that aren't finite. The median is null when
  // an infinite first or last bin holds half of the share, less UNTOLD.
  return {
    mean: null,
    variance: null,
    standardDeviation: null,
    // The ranges have no moments where a value is infinite.
    momentsReason: undefined,
    ...told,
    ...(none && { variance: null, standardDeviation: null, momentsReason: `no finite ${none}` }),
    ...(none === 'mean' && { mean: null }),
    ...(Math.max(first, last) >= 0.5 - UNTOLD && { median: null }),
    ...without,
    entropyError,
  };
}
