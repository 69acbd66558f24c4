/*
 * Turns a node's expression into a column program: steps that run over columns of draws, with a
 * kind that tells how the results are to be read. One builder and one formula compiler, made at
 * the start of compileNode, serve the whole expression. The helpers below add steps to that
 * builder and hand each other column numbers, not values, until builder.program closes over the
 * chosen results. Expressions that end in states go through stateResult, which yields either one
 * position or a share for each state. What cannot be compiled, or does not fit the node's states,
 * ends in a FormulaError.
 */
import type { Formula } from '../../common/expressions/formula';
import { FormulaError } from '../../common/expressions/formula';
import type { Law } from '../../common/laws/lawTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { NodeStates } from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';
import { stateHolding, stateNamed } from '../document/states';
import { type ColumnProgram, choose, eachRow, greatest, least, lookUp, OPERATOR_LOOPS } from './columns';
import { type ColumnValue, formulaColumns, type ReadNode, type Scope } from './compile';
import { type ProgramBuilder, programBuilder } from './programBuilder';

/** A node's expression as a column program, and what its results are. */
export type CompiledExpression = {
  program: ColumnProgram;
} /** Results: the law's four parameters, then the bounds of its window when it has one. */ & (
  | { kind: 'law'; law: Law; window: boolean }
  /** Result: the value. */
  | { kind: 'value' }
  /** Result: the position of the state. */
  | { kind: 'state' }
  /** Results: the probability of each state. */
  | { kind: 'shares' }
  /** Results: `edges` rising edges, then the probability between each two. */
  | { kind: 'histogram'; edges: number }
);

/** Compiles what needs nothing but its parents; builders and generated calls are no such expressions. */
export function compileNode(expression: NodeExpression, node: ReadNode, scope: Scope): CompiledExpression {
  const builder = programBuilder();
  const formulas = formulaColumns(builder, scope);
  const numbers = (parts: Formula[]) => parts.map((part) => formulas.number(part));
  switch (expression.kind) {
    case 'law': {
      const { law, parameters, window } = expression;
      const given = numbers(parameters);
      const optional = law.optional ?? [];
      const required = law.parameters.length - optional.length;
      // Fills up to four, so that the bounds of a window stand in places five and six. With three
      // parameters of which one is optional, two given ones first take optional[0], then 0 for the
      // place that the law does not use.
      while (given.length < 4) given.push(builder.constant(optional[given.length - required] ?? 0));
      const results = [...given, ...numbers(window ?? [])];
      const problem = constantProblem(law, builder, results);
      if (problem) throw new FormulaError(problem, 0);
      return { kind: 'law', law, window: !!window, program: builder.program(results) };
    }
    case 'value':
      // Numbers suit a node without states or with states on the number line. Named states leave
      // the switch and meet the error below it.
      if (node.states && !node.states.lower) break;
      return { kind: 'value', program: builder.program([formulas.number(expression.formula)]) };
    case 'state': {
      const result = stateResult(expression.formula);
      return 'state' in result
        ? { kind: 'state', program: builder.program([result.state]) }
        : { kind: 'shares', program: builder.program(result.shares) };
    }
    case 'logit':
      return {
        kind: 'shares',
        program: builder.program(logitShares(builder, numbers(expression.predictors), node)),
      };
    case 'probit': {
      const [predictor, scale, ...cuts] = numbers([
        expression.predictor,
        expression.scale,
        ...expression.cuts,
      ]);
      return {
        kind: 'shares',
        program: builder.program(probitShares(builder, predictor, scale, cuts, node)),
      };
    }
    case 'histogram': {
      const results = numbers([...expression.edges, ...expression.shares]);
      return { kind: 'histogram', edges: expression.edges.length, program: builder.program(results) };
    }
  }
  // Only two sorts get here: a value for a node with named states, and the expressions without a
  // case above, which carry a call.
  if (expression.kind === 'value')
    throw new FormulaError('it gives a number, but the states of this node are names', 0);
  const { name } = expression.call;
  const drawn = node.states ? 'in a simulation node' : 'by TRAVEX';
  throw new FormulaError(`${name}(…) has no table: it is calculated from draws, ${drawn}`, 0);

  /** The state that a formula yields, or the probability of each where chance decides. */
  function stateResult(formula: Formula): StateResult {
    // Only the bare call without arguments is read this way. Four states get 0.25 each; a node
    // without states gets a single share of 1.
    if (formula.kind === 'call' && formula.name === 'DecisionUniform' && !formula.args.length) {
      const count = node.states?.labels.length ?? 1;
      return { shares: Array.from({ length: count }, () => builder.constant(1 / count)) };
    }
    if (formula.kind !== 'if') return stateOf(builder, node, formulas.value(formula), formula);
    const condition = formulas.truth(formula.condition);
    const known = builder.constantOf(condition);
    // A constant condition compiles just the branch it takes, so a label in the other one that is
    // no state of this node raises no error. A constant NaN decides nothing and keeps both
    // branches.
    if (known !== undefined && !Number.isNaN(known)) {
      return stateResult(known ? formula.whenTrue : formula.whenFalse);
    }
    const [a, b] = [stateResult(formula.whenTrue), stateResult(formula.whenFalse)];
    if ('state' in a && 'state' in b)
      return { state: builder.step('if', choose, condition, a.state, b.state) };
    // When just one branch is left to chance, the other is turned into shares too. With states A
    // and B, if(c, "B", DecisionUniform()) chooses between 0, 1 and 0.5, 0.5, state by state.
    const [first, second] = [sharesOf(builder, node, a), sharesOf(builder, node, b)];
    return { shares: first.map((share, i) => builder.step('if', choose, condition, share, second[i])) };
  }
}

/**
 * The numbers are columns of the builder: one that holds positions of states, or one for each
 * state in the order of the labels.
 */
type StateResult = { state: number } | { shares: number[] };

/** The child's state that a value means. */
function stateOf(builder: ProgramBuilder, node: ReadNode, value: ColumnValue, formula: Formula): StateResult {
  const { states } = node;
  if (!states) throw new FormulaError('This node has no states that the expression could yield', formula.at);
  if (value.kind === 'text') {
    // Unlike in a comparison, "True" is the state of that name here, wherever it stands.
    const state = stateNamed(node, value.text);
    if (state < 0) throw new FormulaError(`“${value.text}” is not a state of this node`, formula.at);
    return { state: builder.constant(state) };
  }
  if (value.kind === 'label') {
    const { trueState } = value.node.states;
    const truths = trueState !== undefined && states.trueState !== undefined;
    // Two nodes that both have a true state are matched by truth, not by name. A parent with No,
    // Yes (true state 1) read by a node with True, False (true state 0) gives [1, 0]: No becomes
    // False, Yes becomes True.
    const own = value.node.states.labels.map((label, i) =>
      truths ? (i === trueState ? states.trueState! : falseState(states)) : stateNamed(node, label),
    );
    // A single label without a counterpart refuses the formula at compile time, whether or not a
    // draw would ever take that state.
    const missing = own.indexOf(-1);
    if (missing >= 0) {
      const label = value.node.states.labels[missing];
      throw new FormulaError(
        `“${value.node.id}” can be “${label}”, which is not a state of this node`,
        formula.at,
      );
    }
    return { state: builder.step(`states ${own}`, lookUp(own), value.column) };
  }
  if (states.lower) {
    // States on the number line: the one that holds the value.
    const holding = eachRow((x) => {
      const state = stateHolding(states, x);
      // A negative position would pass for a state further on, so a value that no state holds
      // becomes NaN.
      return state < 0 ? Number.NaN : state;
    }, 1);
    return { state: builder.step('state of', holding, value.column) };
  }
  const { trueState } = states;
  if (trueState === undefined) {
    throw new FormulaError(
      'This node needs one of its states, as in if(a > 1, "High", "Low"), not a number',
      formula.at,
    );
  }
  const otherState = falseState(states);
  // A truth is 0 or 1 and serves as the index: with true state 0 the table is [1, 0], so 1 leads
  // to position 0.
  if (value.truth)
    return { state: builder.step(`truth ${trueState}`, lookUp([otherState, trueState]), value.column) };
  // Any other number is the chance of the true state, as noisyor gives it.
  const zero = builder.constant(0);
  const one = builder.constant(1);
  // Keeps the chance between 0 and 1: 1.3 counts as 1 and leaves 0 for the other state. States
  // besides these two get 0.
  const chance = builder.step('least', least, one, builder.step('greatest', greatest, zero, value.column));
  const rest = builder.step('-', OPERATOR_LOOPS['-'], one, chance);
  return { shares: states.labels.map((_, i) => (i === trueState ? chance : i === otherState ? rest : zero)) };
}

/**
 * The state that stands for false: the first, or the second when the first is the true one. The
 * minimum keeps the position in range where there is only one label.
 */
function falseState({ trueState, labels }: NodeStates) {
  return trueState === 0 ? Math.min(1, labels.length - 1) : 0;
}

function sharesOf(builder: ProgramBuilder, { states }: ReadNode, result: StateResult): number[] {
  if ('shares' in result) return result.shares;
  // State 1 of three becomes 0, 1, 0. A result with a state has passed stateOf, which refuses
  // nodes without states, so states exist here.
  return states!.labels.map((_, i) =>
    builder.step('==', OPERATOR_LOOPS['=='], result.state, builder.constant(i)),
  );
}

/** e^η over the sum of all, the first state's η being 0. */
function logitShares(builder: ProgramBuilder, predictors: number[], { states }: ReadNode): number[] {
  expectStates(
    states?.labels.length,
    predictors.length + 1,
    'MultinomialLogit needs a predictor for each state but the first',
  );
  const all = [builder.constant(0), ...predictors];
  // Subtracting the highest predictor keeps every exponent at or below 0. Predictors 800 and 799
  // would overflow to Infinity / Infinity; this way the powers are about 0, 1 and 0.368, and the
  // shares 0, 0.731 and 0.269.
  const highest = all.reduce((a, b) => builder.step('greatest', greatest, a, b));
  // An infinite predictor leaves nothing to the others.
  const power = eachRow((each: number, most: number) => (each === most ? 1 : Math.exp(each - most)), 2);
  const powers = all.map((each) => builder.step('power', power, each, highest));
  // The highest predictor contributes exactly 1, so the sum of numeric predictors cannot be 0.
  const sum = powers.reduce((a, b) => builder.step('+', OPERATOR_LOOPS['+'], a, b));
  return powers.map((power) => builder.step('/', OPERATOR_LOOPS['/'], power, sum));
}

/** Differences of Φ((cut − predictor) / scale); a cut-point below the one before it leaves no room between them. */
function probitShares(
  builder: ProgramBuilder,
  predictor: number,
  scale: number,
  cuts: number[],
  { states }: ReadNode,
) {
  expectStates(states?.labels.length, cuts.length + 1, 'Probit needs a cut-point between each two states');
  const below = [builder.constant(0)];
  for (const cut of cuts) {
    const distance = builder.step('-', OPERATOR_LOOPS['-'], cut, predictor);
    const share = builder.step('cut', eachRow(cutShare, 2), distance, scale);
    // The running maximum keeps shares from turning negative: with predictor 0 and scale 1, cuts 1
    // and then 0 give 0.841 and 0.5, and the second is raised to 0.841.
    below.push(builder.step('greatest', greatest, below[below.length - 1], share));
  }
  below.push(builder.constant(1));
  // Each entry loses the one before it, since slice(1) shifts the list by one. Cuts −1 and 1 with
  // predictor 0 and scale 1 make 0, 0.159, 0.841, 1, hence shares of about 0.159, 0.683 and 0.159.
  return below.slice(1).map((upper, i) => builder.step('-', OPERATOR_LOOPS['-'], upper, below[i]));
}

function cutShare(distance: number, scale: number) {
  // A scale of zero, below zero or NaN gives no value instead of a misleading share.
  return scale > 0 ? standardNormalCdf(distance / scale) : Number.NaN;
}

function expectStates(states: number | undefined, wanted: number, rule: string) {
  // A node without states fails as well, since undefined equals no wanted count. Later steps rely
  // on one share for each label.
  if (states !== wanted) throw new FormulaError(`${rule}: this node has ${states ?? 'no'} states`, 0);
}

/** What is wrong with a law whose parameters are all constant; others are checked draw by draw. */
function constantProblem(law: Law, builder: ProgramBuilder, results: number[]): string | null {
  const values = results.map((column) => builder.constantOf(column));
  if (values.some((value) => value === undefined)) return null;
  const [a, b, c, d, lower, upper] = values as number[];
  const problem = law.check(a, b, c, d);
  // The law's own complaint comes first. Without a window there are just four values, so lower is
  // undefined and the bounds are not compared; equal or NaN bounds are refused.
  if (problem || lower === undefined) return problem;
  return lower < upper
    ? null
    : `${law.name}: its lower bound ${lower} must lie below its upper bound ${upper}.`;
}
