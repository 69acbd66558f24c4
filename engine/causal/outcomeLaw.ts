import type { Distribution } from '../../common/results/distribution';
import type { LawRecord } from '../../common/routes/causalRouteTypes';
import type { GroupAnswer, JointDraws, Marginal } from '../document/groupAnswer';
import type { ModelNode, Variable } from '../document/networkModel';
import { equalWeightIndex } from '../results/equalWeights';
import { drawnShares, replicatesOf } from '../results/errors';
import { distributionOf, sharesOf, variableResult } from '../results/nodeResult';

/** What becomes of a node in one world. */
export interface OutcomeLaw {
  variable: Variable;
  answer: GroupAnswer;
}

/** The variable by one of its nodes: joined ones may call their states differently. */
export function variableAs(variable: Variable, node: ModelNode): Variable {
  return { ...variable, as: [node], node: { ...node, states: variable.node.states && node.states } };
}

/** Enough for a smooth curve. */
const SAMPLES_TOLD = 2000;

/** The law that draws of a node tell; `exact`: they are all that can be, weighed by their probabilities. */
export function drawnLaw(
  variable: Variable,
  column: Float64Array,
  { draws, exact }: { draws: JointDraws; exact?: boolean },
): OutcomeLaw {
  const columns: Float64Array[] = [];
  columns[variable.index] = column;
  const variables: GroupAnswer['variables'] = [];
  const marginal: Marginal = exact
    ? { kind: 'states', shares: drawnShares(column, variable.node.states!.labels.length, draws.weights) }
    : { kind: 'draws' };
  variables[variable.index] = { marginal, routing: { kind: exact ? 'closed' : 'sampled' } };
  return {
    // The state of a number is read from its draws.
    variable: { ...variable, state: undefined },
    answer: {
      variables,
      logEvidence: 0,
      exactEvidence: !!exact,
      draws: { ...draws, columns },
      mode: 'sampled',
      route: 'worlds on the same noise',
    },
  };
}

export function lawRecord({ variable, answer }: OutcomeLaw): LawRecord {
  const { resultValues, numbers, summaryStatistics } = variableResult(variable, answer);
  const samples =
    isDrawn({ variable, answer }) && !variable.node.states && samplesOf(answer.draws!, variable);
  return {
    resultValues,
    ...(numbers && { numbers }),
    summaryStatistics,
    ...(samples && { samples: { samples } }),
  };
}

function samplesOf(draws: JointDraws, { index }: Variable): number[] {
  const column = draws.columns[index];
  const places = equalWeightIndex(draws, 1, 0);
  const step = Math.max(1, draws.count / SAMPLES_TOLD);
  const samples: number[] = [];
  for (let at = 0; at < draws.count; at += step) {
    const i = Math.floor(at);
    const value = column[places ? places[i] : i];
    if (Number.isFinite(value)) samples.push(value);
  }
  return samples;
}

export function isDrawn({ variable, answer }: OutcomeLaw): boolean {
  return answer.variables[variable.index].marginal.kind === 'draws';
}

const NUMERIC = ['ContinuousInterval', 'IntegerInterval', 'DiscreteReal'];

/** The law on the number line; nothing for a node whose states are names. */
export function numbersOf({ variable, answer }: OutcomeLaw): Distribution | undefined {
  return NUMERIC.includes(variable.node.type) ? distributionOf(variable, answer) : undefined;
}

/** How likely the true state is, or the last one. */
export function eventShare({ variable, answer }: OutcomeLaw): number {
  const { labels, trueState = labels.length - 1 } = variable.node.states!;
  return sharesOf(answer, variable.index, labels.length)[trueState];
}

/** The law as each independent run of the draws tells it; the law itself where it is exact. */
export function runsOfLaw(law: OutcomeLaw): OutcomeLaw[] {
  const { variable, answer } = law;
  const { draws } = answer;
  if (!draws || !isDrawn(law)) return [law];
  return replicatesOf(draws).map(([from, to]) =>
    drawnLaw(variable, draws.columns[variable.index].subarray(from, to), {
      draws: {
        count: to - from,
        columns: [],
        weights: draws.weights?.subarray(from, to),
        replicates: 1,
      },
    }),
  );
}
