import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, FormulaError } from '../../common/expressions/formula';
import type { GroupAnswer } from '../document/groupAnswer';
import type { CaseSetting, Finding, HardFinding, ModelNode, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import type { ReadNumber } from '../document/preparedGroup';
import { stateHolding } from '../document/states';
import { figureOf, type ReadableNode } from '../results/figures';
import { distributionOf, sharesOf } from '../results/nodeResult';
import { Refusal } from '../work/refusal';

/** A variable as others read figures of it. */
export function readableVariable(variable: Variable, answer: GroupAnswer): ReadableNode {
  const { node, index } = variable;
  const distribution = distributionOf(variable, answer);
  // The node's own figures may be closer than those of its bins.
  const { mean, variance } = answer.variables[index].statistics ?? {};
  return {
    node,
    shares: node.states && sharesOf(answer, index, node.states.labels.length),
    distribution: distribution && {
      ...distribution,
      ...(mean !== undefined && { mean: mean ?? Number.NaN }),
      ...(variance !== undefined && { variance: variance ?? Number.NaN }),
    },
  };
}

/** The case with a number that a node takes from another: as a constant, or as the node's own value. */
export function withNumber(
  setting: CaseSetting,
  { figure, target, name }: ReadNumber,
  read: ReadableNode,
): CaseSetting {
  const args = figure.args.map((arg) => argumentOf(arg, setting, target));
  const value = figureOf(read, figure.function, args);
  if (Number.isNaN(value)) {
    const reads = `“${target.name}” reads the ${WORDS[figure.function] ?? figure.function}`;
    throw new Refusal(
      typeof args[0] === 'string'
        ? `${reads} “${args[0]}” of “${read.node.name}”, which has no such state.`
        : `${reads} of “${read.node.name}”, which has none.`,
    );
  }
  const key = nodeKey(target);
  if (name === undefined) {
    if (isNumberFound(target, setting.findings.get(key)) || setting.interventions.has(key)) return setting;
    return { ...setting, interventions: new Map(setting.interventions).set(key, fixedAt(target, value)) };
  }
  const constants = new Map(setting.constants);
  constants.set(key, new Map(constants.get(key)).set(name, value));
  return { ...setting, constants };
}

/** A number found of the node itself takes the place of the one passed; a range only says whether that can be. */
function isNumberFound({ states }: ModelNode, finding: Finding | undefined): boolean {
  if (finding?.kind !== 'state') return finding?.kind === 'value';
  const { state, value } = finding;
  return value !== undefined || states?.lower?.[state] === states?.upper?.[state];
}

const WORDS: Record<string, string> = {
  sd: 'standard deviation',
  pstate: 'probability of the state',
  pTrue: 'probability of a true state',
  pFalse: 'probability of a false state',
  pgt: 'probability of greater values',
  plt: 'probability of smaller values',
  pbetween: 'probability of a range',
  valueAtRisk: 'value at risk',
  condValueAtRisk: 'conditional value at risk',
  nps: 'Net Promoter Score',
};

function fixedAt({ states, name }: ModelNode, value: number): HardFinding {
  if (!states) return { kind: 'value', value };
  const state = stateHolding(states, value);
  if (state >= 0) return { kind: 'state', state, value };
  throw new Refusal(
    `“${name}” takes the value ${value} from another network, but none of its states holds it.`,
  );
}

function argumentOf(formula: Formula, { constants }: CaseSetting, target: ModelNode): number | string {
  const named = Object.fromEntries([...target.constants, ...(constants.get(nodeKey(target)) ?? [])]);
  try {
    return evaluateFormula(formula, named);
  } catch (error) {
    if (!(error instanceof FormulaError)) throw error;
    throw new Refusal(`The node “${target.name}” cannot be calculated: ${error.message}`);
  }
}
