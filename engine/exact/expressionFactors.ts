/*
 * Turns the expressions of one variable into factors for the clique solver, by one of two ways. A
 * single formula that amounts to a condition on states is followed down through nested gates: each
 * input becomes a variable that is false or true, a chain of small tables joins them, and a last
 * table maps the outcome to the node's states. Whatever does not fit that pattern ends in one
 * table over the parents that are read. The functions inside share the variable, its scope and its
 * case, and pass along a list of factors that grows as inputs are resolved.
 */
import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, type FormulaCall, formulaNames, partsOf } from '../../common/expressions/formula';
import type { CalculationGroup, CaseSetting, ModelTable, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { formulasOf } from '../document/nodeExpression';
import { stateNamed } from '../document/states';
import type { ReadNode } from '../expressions/compile';
import { tableOf } from '../expressions/tableOf';
import { NOTHING_OUTSIDE, readNode, variableScope } from '../expressions/variableScope';
import { inWords } from '../expressions/variableTable';
import { Refusal } from '../work/refusal';
import type { Factor } from './factors';
import { type Gate, type GateKind, gateFactors } from './gates';

/** Gates of this many inputs and more are taken apart. */
const CHAINED_INPUTS = 4;
/**
 * The order matters: gate tables take state 0 for false and state 1 for true.
 */
const TRUTH: ReadNode['states'] = { labels: ['False', 'True'], trueState: 1 };

type Expressions = Extract<ModelTable, { kind: 'expressions' }>;

/**
 * The tables of a variable whose expression reads variables with states. A gate of many inputs becomes a chain of
 * small ones, for which `addVariable` makes the variables in between.
 */
export function expressionFactors(
  group: CalculationGroup,
  variable: Variable,
  setting: CaseSetting,
  addVariable: (states: number) => number,
): Factor[] {
  const { node, index } = variable;
  const table = node.table as Expressions;
  const scope = variableScope(group, variable, setting, NOTHING_OUTSIDE);
  const [expression] = table.expressions;
  return inWords(node, () => {
    // With several expressions, the partitions decide which one counts, so no single condition
    // describes the node.
    const choice =
      table.expressions.length === 1 && expression.kind === 'state' && choiceOf(expression.formula);
    if (choice) {
      const factors: Factor[] = [];
      // When this gives nothing, `factors` is still empty and no variable has been added:
      // `gateResult` gives up before it changes either. The table below can therefore stand alone.
      const result = gateResult(choice.condition, factors);
      if (result !== undefined) return [...factors, resultFactor(result, choice)];
    }
    return [tabled(table, { ...readNode(node), states: node.states! }, index)];
  });

  /** The states of the node that a condition chooses between; nothing for a formula that does something else. */
  function choiceOf(formula: Formula): Choice | undefined {
    const { trueState, labels } = node.states!;
    if (formula.kind === 'if') {
      const [whenTrue, whenFalse] = [formula.whenTrue, formula.whenFalse].map((each) =>
        each.kind === 'text' ? stateNamed(node, each.value) : -1,
      );
      // Both branches must name states of this node. An `if` with another kind of branch, such as
      // a nested `if`, is left to the whole table.
      return whenTrue < 0 || whenFalse < 0
        ? undefined
        : { condition: formula.condition, whenTrue, whenFalse };
    }
    if (trueState === undefined) return undefined;
    // A bare condition names no state for false, so the first state that is not the true one
    // stands in: with the true state at 0 that is 1, with it at 2 it is 0. A node with a single
    // state gets 0 for both.
    const whenFalse = trueState === 0 ? Math.min(1, labels.length - 1) : 0;
    return { condition: formula, whenTrue: trueState, whenFalse };
  }

  /** A variable that is false or true as the gate is; nothing for a formula that is no gate of many inputs. */
  function gateResult(formula: Formula, factors: Factor[]): number | undefined {
    const call = gateCall(formula);
    if (!call) return undefined;
    const kind = call.name as GateKind;
    const read = GATES[kind](call, constantOf);
    // A gate of three inputs stays within one table.
    if (!read || read.inputs.length < CHAINED_INPUTS || sharesRange(read.inputs)) return undefined;
    const child = addVariable(2);
    const parents = read.inputs.map((input) => truthVariable(input, factors));
    // An `or` of ten inputs takes ten tables of at most 8 cells, 76 in all, where one table would
    // need 2 × 2^10 = 2048.
    factors.push(...gateFactors({ ...read.gate, kind, child, parents }, addVariable));
    return child;
  }

  /** Several inputs compare the same number, of which a state tells only the range: apart they would forget that. */
  function sharesRange(inputs: Formula[]): boolean {
    // Names are made unique within each input but not across them, so a name that remains twice is
    // read by two inputs. In `x > 3 || x < 1 || a || b`, `x` appears twice; if its states are
    // ranges, the gate is not taken apart.
    const names = inputs.flatMap((input) => [...new Set(formulaNames(input))]);
    const ranged = names.filter((name) => {
      const { lower, upper } =
        group.variables[variable.parents[variable.names.get(name) ?? -1]]?.node.states ?? {};
      // A state whose bounds coincide is a single number and loses nothing when inputs are
      // separated.
      return lower?.some((from, state) => from < upper![state]);
    });
    return new Set(ranged).size < ranged.length;
  }

  /** A parent itself where its second state is the true one, else a variable that is true when the formula is. */
  function truthVariable(formula: Formula, factors: Factor[]): number {
    const position = formula.kind === 'name' ? variable.names.get(formula.name) : undefined;
    if (position !== undefined) {
      const parent = variable.parents[position];
      const { states } = group.variables[parent].node;
      if (states?.labels.length === 2 && states.trueState === 1) return parent;
    }
    // An input may be a large gate itself, as the first one in `(a || b || c || d) && e && f &&
    // g`; it gets its own chain.
    const gate = gateResult(formula, factors);
    if (gate !== undefined) return gate;
    const child = addVariable(2);
    // Wrapped in an `and` of one argument, so that the table holds the formula's truth and not its
    // value.
    const truthOf: Formula = { kind: 'call', name: 'and', args: [formula], at: formula.at };
    const only: Expressions = {
      kind: 'expressions',
      partitions: [],
      expressions: [{ kind: 'state', formula: truthOf }],
    };
    factors.push(tabled(only, { id: node.id, type: 'Boolean', states: TRUTH! }, child));
    return child;
  }

  function constantOf(formula: Formula): number | undefined {
    // What depends on a parent differs from column to column and cannot serve as one number for
    // the gate.
    if (formulaNames(formula).some((name) => variable.names.has(name))) return undefined;
    // Later entries win: the constants of the case replace the node's own.
    const constants = Object.fromEntries([
      ...node.constants,
      ...(setting.constants.get(nodeKey(node)) ?? []),
    ]);
    const value = evaluateFormula(formula, constants);
    return typeof value === 'number' ? value : undefined;
  }

  /** From false and true to the states of the node. */
  function resultFactor(result: number, { whenTrue, whenFalse }: Choice): Factor {
    // Row 0 is for false, row 1 for true. With three states, `whenFalse` 0 and `whenTrue` 2, the
    // cells are 1 0 0, 0 0 1; each row sums to 1, as `child` promises.
    const count = node.states!.labels.length;
    const cells = new Float64Array(2 * count);
    cells[whenFalse] = 1;
    cells[count + whenTrue] = 1;
    return { variables: [result, index], table: cells, child: index };
  }

  function tabled(expressions: Expressions, child: ReadNode & { states: object }, at: number): Factor {
    const read = parentsRead(expressions, variable);
    const parents = variable.parents.map((parent, position): ReadNode => {
      const own = readNode(group.variables[parent].node);
      // Parents that are not read keep their place, since positions must still match, but without
      // states they add no axis.
      return read.has(position) ? own : { ...own, states: undefined };
    });
    const axes = variable.parents.filter((_, position) => read.has(position));
    const columns = parents.reduce((product, { states }) => product * (states?.labels.length ?? 1), 1);
    // Checked before any cell is calculated. Read parents of 10 and 4 states and a child of 3 make
    // 120 cells; unread parents count as 1.
    if (columns * child.states!.labels.length > NPT_CELL_LIMIT) {
      const size = (columns * child.states!.labels.length).toLocaleString('en');
      throw new Refusal(
        `The table of “${node.name}” would have ${size} cells (at most ${NPT_CELL_LIMIT.toLocaleString('en')}): give it or its parents fewer states, or split it over several nodes.`,
        { tooLarge: 'table' },
      );
    }
    const { sampleSizeRanked } = group.model.settings;
    const cells = tableOf({ node: child, parents, table: expressions, scope, points: sampleSizeRanked });
    return { variables: [...axes, at], table: cells, child: at };
  }
}

/** Positions of the parents that expressions read, by name or by functions of all parents. */
export function parentsRead(
  { partitions, expressions }: Expressions,
  { names, node }: Variable,
): Set<number> {
  const read = new Set(partitions);
  const visit = (formula: Formula) => {
    const position = formula.kind === 'name' ? names.get(formula.name) : undefined;
    if (position !== undefined) read.add(position);
    // Such functions name no parent, so the node's own parents all count as read.
    if (formula.kind === 'call' && formula.name.endsWith('Parents')) {
      for (let i = 0; i < node.parents.length; i++) read.add(i);
    }
    partsOf(formula).forEach(visit);
  };
  expressions.flatMap(formulasOf).forEach(visit);
  return read;
}

/** Positions of states. */
interface Choice {
  condition: Formula;
  whenTrue: number;
  whenFalse: number;
}

/** The gate that a formula is, also where it is written with operators. */
function gateCall(formula: Formula): FormulaCall | undefined {
  // `hasOwn` keeps names that every object inherits, such as `toString`, from passing as gates.
  if (formula.kind === 'call') return Object.hasOwn(GATES, formula.name) ? formula : undefined;
  if (formula.kind !== 'binary' || (formula.operator !== '||' && formula.operator !== '&&')) return undefined;
  const { operator, at } = formula;
  // Flattens runs of the same operator, so that `a || b || c && d || e` counts as four inputs,
  // with `c && d` as one of them.
  const inputs = (part: Formula): Formula[] =>
    part.kind === 'binary' && part.operator === operator
      ? [...inputs(part.left), ...inputs(part.right)]
      : [part];
  return { kind: 'call', name: operator === '||' ? 'or' : 'and', args: inputs(formula), at };
}

type Inputs = { inputs: Formula[]; gate: Pick<Gate, 'strengths' | 'leak' | 'least'> } | undefined;
type GateReader = (call: FormulaCall, constantOf: (formula: Formula) => number | undefined) => Inputs;

const plain: GateReader = ({ args }) => ({ inputs: args, gate: {} });

/** Pairs of an input and its probability, then the leak. */
const noisy: GateReader = ({ args }, constantOf) => {
  // For `noisyor(a, 0.8, b, 0.6, 0.1)` the inputs are `a` and `b`, the strengths 0.8 and 0.6. The
  // fifth argument has no partner and is the leak; with an even number of arguments the leak is 0.
  const inputs = args.filter((_, i) => i % 2 === 0 && i + 1 < args.length);
  const strengths = inputs.map((_, i) => constantOf(args[2 * i + 1]));
  const leak = args.length % 2 ? constantOf(args[args.length - 1]) : 0;
  const chances = [...strengths, leak];
  // A probability that varies with a parent or lies outside 0 to 1 makes the gate unreadable here,
  // which leaves the formula to a whole table.
  if (!chances.every((chance) => chance !== undefined && chance >= 0 && chance <= 1)) return undefined;
  return { inputs, gate: { strengths: strengths as number[], leak } };
};

const GATES: Record<GateKind, GateReader> = {
  and: plain,
  or: plain,
  nand: plain,
  nor: plain,
  xor: plain,
  xnor: plain,
  noisyor: noisy,
  noisyand: noisy,
  mfromn({ args: [count, ...inputs] }, constantOf) {
    // Counts are whole, so at least 2.3 means 3. A count that is not constant becomes NaN, which
    // fails both comparisons below and gives nothing.
    const least = Math.ceil(constantOf(count) ?? Number.NaN);
    return least >= 1 && least <= inputs.length ? { inputs, gate: { least } } : undefined;
  },
};
