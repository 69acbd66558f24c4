import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { GroupAnswer, GroupTask, VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import type { Stop } from '../work/stop';
import type { Axis } from './bins';
import { binErrors, middleHalf, momentsOf, sumOf } from './refine';
import type { Endless } from './stepContext';
import type { StepTables } from './stepTables';

export const ROUTE = 'dynamic discretisation';

export interface Solved {
  logEvidence: number;
  marginals: Float64Array[];
  /** The axes as they were: their bins change in the next round. */
  axes: Axis[];
  joints?: Joints;
}

/** Joint tables of one variable with others, its own bins or states changing slowest. */
type Joints = (variable: number, others: readonly number[], stop: Stop) => Float64Array[];

/** It can tell how variables go together, by the bins that they ended with. */
export interface DiscretisedAnswer extends GroupAnswer {
  /** By variable. */
  axes: Axis[];
  joints: Joints;
}

export function answerOf(task: GroupTask, tables: StepTables, solved: Solved): DiscretisedAnswer {
  const { model, group } = task.group;
  const { settings } = model.networks[group.networks[0]];
  const formulaFound = tables.plan.steps.some(
    (step) => step.kind === 'expression' && step.value !== undefined && step.expressions[0].kind === 'value',
  );
  return {
    variables: task.group.variables.map((variable) => variableAnswer(task, tables, solved, variable)),
    logEvidence: solved.logEvidence,
    exactEvidence: false,
    mode: 'dd',
    route: ROUTE,
    axes: solved.axes,
    joints: solved.joints!,
    ...(formulaFound && { diagnostics: { evidenceTolerancePct: settings.tolerance } }),
  };
}

function variableAnswer(
  { feeds }: GroupTask,
  { plan, endless }: StepTables,
  solved: Solved,
  { index, node }: Variable,
): VariableAnswer {
  const known = plan.values.get(index);
  if (known !== undefined)
    return { marginal: { kind: 'value', value: known }, routing: { kind: 'observed' } };
  const seen = plan.observed.has(index) || plan.fixed.has(index);
  const routing = { kind: seen ? 'observed' : feeds.has(index) ? 'fed' : 'discretised' };
  const shares = solved.marginals[index];
  if (node.states) return { marginal: { kind: 'states', shares }, routing };
  const axis = solved.axes[index];
  return {
    marginal: { kind: 'bins', ...tidied(axis, shares) },
    routing,
    statistics: statisticsOf(axis, shares, endless.get(index)),
  };
}

function statisticsOf(axis: Axis, shares: Float64Array, endless?: Endless): SummaryStatistics {
  const moments = momentsOf(axis, shares);
  const { mean, variance } = moments;
  const entropyError = sumOf(binErrors(axis, shares, moments).entropy);
  if (!endless || !reachesFar(axis, shares))
    return { mean, variance, standardDeviation: Math.sqrt(variance), entropyError };
  const none = {
    variance: null,
    standardDeviation: null,
    momentsReason: `no finite ${endless}`,
    entropyError,
  };
  return endless === 'mean' ? { mean: null, ...none } : { mean, ...none };
}

/** Whether a tail without end is still there: findings or a formula may have cut it. */
function reachesFar(axis: Axis, shares: Float64Array): boolean {
  const told = Array.from(shares.keys()).filter((i) => shares[i] > 1e-13);
  const range = axis.upper![told[told.length - 1]] - axis.lower![told[0]];
  return range > FAR * middleHalf(axis, shares);
}

/** Beyond so many times the middle half there is only a tail without end. */
const FAR = 1e4;

/** What lies beyond this share on either side is told with the last bin before it. */
const TAIL = 1e-6;

/** The bins that are worth telling; whole numbers by their own ends. */
function tidied({ lower, upper, whole }: Axis, shares: Float64Array) {
  let first = 0;
  let last = shares.length - 1;
  let [below, above] = [0, 0];
  while (first < last && below + shares[first] <= TAIL) below += shares[first++];
  while (last > first && above + shares[last] <= TAIL) above += shares[last--];
  const half = whole ? 0.5 : 0;
  const told = shares.slice(first, last + 1);
  told[0] += below;
  told[told.length - 1] += above;
  // Single values that nothing is left of would only clutter the list.
  const kept = Array.from(told.keys()).filter((i) => told[i] > 0 || lower![first + i] < upper![first + i]);
  return {
    lower: Float64Array.from(kept, (i) => lower![first + i] + half),
    upper: Float64Array.from(kept, (i) => upper![first + i] - half),
    shares: Float64Array.from(kept, (i) => told[i]),
  };
}
