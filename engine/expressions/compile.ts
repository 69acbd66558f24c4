/*
 * Turns parsed formulas into steps of a column program, which then calculates all draws together.
 * `value` walks down a formula and gives a number column, a text or a column of state positions;
 * `number` and `truth` narrow that to a column that a loop can read, or throw a FormulaError with
 * the place in the formula. The parts of a formula are built before the step that reads them,
 * because the runner takes the steps in order. Names and figures of other nodes come from the
 * `Scope`, and all functions add to the one builder they are given.
 */
import { BOOLEAN_STATE_NAMES, truthState } from '../../common/document/booleanStates';
import type { NodeType } from '../../common/document/documentTypes';
import { calledFunction } from '../../common/expressions/evaluateFormula';
import {
  type BinaryOperator,
  type Formula,
  type FormulaCall,
  FormulaError,
} from '../../common/expressions/formula';
import type { FormulaFunction } from '../../common/functions/functionLookup';
import type { NodeStates } from '../document/networkModel';
import { stateHolding, stateNamed } from '../document/states';
import {
  type ColumnLoop,
  choose,
  eachList,
  eachRow,
  greatest,
  least,
  negative,
  not,
  OPERATOR_LOOPS,
} from './columns';
import type { ProgramBuilder } from './programBuilder';

/** A node that formulas read. Its column holds state positions where the states are labels, else numbers. */
export interface ReadNode {
  id: string;
  type: NodeType;
  /**
   * Without states, or with states that have numeric ends, the node is read as plain numbers.
   */
  states?: NodeStates;
}

/** What a name in a formula stands for. */
export type Named =
  | { kind: 'constant'; value: number | string }
  /** A column of the caller's list; without `node` it holds plain numbers. */
  | { kind: 'column'; position: number; node?: ReadNode };

/** A call such as percentile(Claims, 95): one figure from the result of another node. */
export interface FigureRequest {
  function: string;
  node: string;
  numbers: number[];
  /** The state that `pstate` names. */
  state?: string;
}

export interface Scope {
  named(name: string): Named | undefined;
  /** The parents that functions such as sumParents() go through. */
  parents: Named[];
  /**
   * Asked while the formula is compiled, not for each draw: the answer becomes a constant of the
   * program.
   */
  figure(request: FigureRequest): number;
}

/** Formulas of one scope as columns of one program. They throw a FormulaError for what cannot be read. */
interface FormulaColumns {
  /** A column of numbers; no value is NaN. */
  number(formula: Formula): number;
  /** A column of 1 and 0. */
  truth(formula: Formula): number;
  /** What the formula yields where it need not be a number. */
  value(formula: Formula): ColumnValue;
}

/**
 * A text has no column: it exists only while compiling and must be used up by a comparison,
 * `Indicator` or a figure request. Where a number is needed, `asNumber` rejects texts and labels.
 */
export type ColumnValue =
  /** `truth`: the numbers are 1 and 0 for true and false. */
  | { kind: 'number'; column: number; truth: boolean }
  | { kind: 'text'; text: string }
  | { kind: 'label'; column: number; node: ReadNode & { states: NodeStates } };

/**
 * The column numbers returned belong to this builder alone. Several formulas may be compiled into
 * it before its program is made, and the positions that `scope` gives must match the list of
 * inputs with which the program is run.
 */
export function formulaColumns(builder: ProgramBuilder, scope: Scope): FormulaColumns {
  const numeric = (column: number, truth = false): ColumnValue => ({ kind: 'number', column, truth });
  const constantValue = (value: number | string): ColumnValue =>
    typeof value === 'string' ? { kind: 'text', text: value } : numeric(builder.constant(value));

  function value(part: Formula): ColumnValue {
    switch (part.kind) {
      case 'number':
      case 'text':
        return constantValue(part.value);
      case 'truth':
        return numeric(builder.constant(Number(part.value)), true);
      case 'name':
        return named(part.name, part.at);
      case 'if': {
        const condition = truth(part.condition);
        // With a condition known by now, only the branch taken is compiled. So if(true, 1, other)
        // is 1 even if `other` is unknown, and the branch may also be a text or label. A condition
        // of NaN goes on to `choose`, which gives NaN.
        const known = builder.constantOf(condition);
        if (known !== undefined && !Number.isNaN(known)) return value(known ? part.whenTrue : part.whenFalse);
        // Otherwise both branches are calculated for every draw and `choose` picks between them,
        // so both must be numbers.
        const [a, b] = [value(part.whenTrue), value(part.whenFalse)];
        const column = builder.step(
          'if',
          choose,
          condition,
          asNumber(a, part.whenTrue),
          asNumber(b, part.whenFalse),
        );
        // Only two truths make a truth: if(x > 1, true, 2) is a plain number.
        return numeric(column, a.kind === 'number' && a.truth && b.kind === 'number' && b.truth);
      }
      case 'unary':
        // The negative of a truth is a plain number, as -true is -1, while `not` gives a truth
        // again.
        return part.operator === '-'
          ? numeric(builder.step('negative', negative, number(part.operand)))
          : numeric(builder.step('not', not, truth(part.operand)), true);
      case 'binary':
        return binary(part.operator, part.left, part.right, part.at);
      case 'call':
        return called(part);
    }
  }

  function named(name: string, at: number): ColumnValue {
    const found = scope.named(name);
    if (!found) {
      throw new FormulaError(
        `The name “${name}” is neither a parent nor a constant of this node, nor a value that a link passes to it`,
        at,
      );
    }
    if (found.kind === 'constant') return constantValue(found.value);
    return columnOf(found);
  }

  function columnOf({ position, node }: Extract<Named, { kind: 'column' }>): ColumnValue {
    const column = builder.input(position);
    // State positions are labels only where the states have no numeric ends. For ranges the column
    // holds the number itself, with which formulas can calculate.
    const labelled = node?.states && !node.states.lower;
    return labelled ? { kind: 'label', column, node: { ...node, states: node.states! } } : numeric(column);
  }

  function binary(operator: BinaryOperator, left: Formula, right: Formula, at: number): ColumnValue {
    if (operator === '&&' || operator === '||') {
      return numeric(builder.step(operator, OPERATOR_LOOPS[operator], truth(left), truth(right)), true);
    }
    // Labels and texts must be handled before the general case, where `number` would reject them.
    // Two numbers give nothing here and go on to the loop below.
    if (operator === '==' || operator === '!=') {
      const equal = compared(value(left), value(right), at);
      if (equal !== undefined) {
        // Turning the equality around keeps a missing value missing, since `not` gives NaN for
        // NaN.
        return numeric(operator === '==' ? equal : builder.step('not', not, equal), true);
      }
    }
    const column = builder.step(operator, OPERATOR_LOOPS[operator], number(left), number(right));
    // The mark lets a comparison stand against a Boolean node, as in Node == (x > 2).
    return numeric(column, '== != < <= > >='.split(' ').includes(operator));
  }

  /** Whether a label or text equals the other side; nothing where both are numbers. */
  function compared(left: ColumnValue, right: ColumnValue, at: number): number | undefined {
    // A label is accepted only on the left. An unknown text becomes state -1, so the comparison is
    // 0 for each draw whose state is known.
    if (left.kind === 'label') {
      if (right.kind === 'text') return inState(left, comparedState(left.node, right.text));
      if (right.kind === 'number' && right.truth) {
        return builder.step('==', OPERATOR_LOOPS['=='], truthColumn(left, at), right.column);
      }
    }
    // What is left with a label cannot be compared: a text on the left, a plain number, or two
    // labels.
    const label = [left, right].find((side) => side.kind === 'label');
    if (label) {
      const { node } = label;
      throw new FormulaError(
        `“${node.id}” has named states: compare it with one of them, on its right, as in ${node.id} == "${node.states.labels[0]}"`,
        at,
      );
    }
    // From here at least one side is a text, so the answer is the same for all draws: equal texts
    // give 1, a text and a number give 0.
    if (left.kind === 'number' && right.kind === 'number') return undefined;
    return builder.constant(
      Number(left.kind === 'text' && right.kind === 'text' && left.text === right.text),
    );
  }

  function inState({ column }: Extract<ColumnValue, { kind: 'label' }>, state: number) {
    return builder.step('==', OPERATOR_LOOPS['=='], column, builder.constant(state));
  }

  function called(call: FormulaCall): ColumnValue {
    const found = calledFunction(call);
    const { name, reads } = found;
    // These kinds come first because their arguments are not ordinary columns: they name a node
    // and a state or a figure of it.
    if (reads === 'state') return numeric(indicator(call), true);
    if (reads === 'marginal') return numeric(builder.constant(scope.figure(figureRequest(call))));
    if (reads === 'counts') {
      throw new FormulaError(`${name}(…) is a law: it must be the whole expression of a node`, call.at);
    }
    // Arguments of gates go through `truth`, so a Boolean node may stand there alone; elsewhere it
    // needs Indicator(…).
    const gate = GATES.has(name);
    const args =
      reads === 'parents'
        ? scope.parents.map((parent) => parentNumber(parent, call))
        : call.args.map((argument) => (gate ? truth(argument) : number(argument, name)));
    // The noisy gates give plain numbers, so their results are not marked as true or false.
    return numeric(applied(found, args), gate && !name.startsWith('noisy'));
  }

  function applied({ name, evaluate, evaluateList }: FormulaFunction, args: number[]) {
    // Long lists of these are common; as steps of two columns they run much faster.
    const pairwise = PAIRWISE[name];
    // Without arguments `reduce` would throw, so an empty list goes to the function itself. avg(2,
    // 3, 7) becomes 2 + 3 = 5, 5 + 7 = 12 and 12 / 3 = 4; a single argument of sum is its own
    // column, without a step.
    if (pairwise && args.length) {
      const joined = args.reduce((a, b) => builder.step(pairwise.name, pairwise.loop, a, b));
      return name.startsWith('avg')
        ? builder.step('/', OPERATOR_LOOPS['/'], joined, builder.constant(args.length))
        : joined;
    }
    const loop = evaluate ? eachRow(evaluate, args.length) : eachList(evaluateList!);
    return builder.step(name, loop, ...args);
  }

  function parentNumber(parent: Named, call: FormulaCall) {
    // A parent with named states throws here, with the place of the call, as it has none of its
    // own in the formula.
    const read = parent.kind === 'column' ? columnOf(parent) : constantValue(parent.value);
    return asNumber(read, call, call.name);
  }

  /** 1 where a node is in the state named, or in the one that holds the number. */
  function indicator({ args, at }: FormulaCall) {
    const [subject, state] = args;
    const node = subject.kind === 'name' ? scope.named(subject.name) : undefined;
    const read = node?.kind === 'column' ? node.node : undefined;
    if (!read?.states)
      throw new FormulaError('Indicator needs a parent that has states, and one of them', at);
    // Read as a formula, so that a constant of the scope can name the state as well as a quoted
    // text.
    const wanted = value(state);
    const text = wanted.kind === 'text' ? wanted.text : undefined;
    const number = wanted.kind === 'number' ? builder.constantOf(wanted.column) : undefined;
    if (text === undefined && number === undefined) {
      throw new FormulaError(`Indicator needs a state of “${read.id}”, not a formula`, at);
    }
    const column = builder.input((node as { position: number }).position);
    const { lower, upper } = read.states;
    if (!lower || !upper) {
      // A number matches no label: it becomes -1, which gives 0 wherever the state is known.
      const named =
        text === undefined ? -1 : read.type === 'Boolean' ? truthState(text, 2) : stateNamed(read, text);
      return builder.step('==', OPERATOR_LOOPS['=='], column, builder.constant(named));
    }
    // With ranges 0 to 2 and 2 to 5, the number 3 means position 1: a draw of 4 then gives 1 and a
    // draw of 1 gives 0.
    const position = text === undefined ? stateHolding(read.states, number!) : stateNamed(read, text);
    // No such state: 0 for all draws, even those without a value.
    if (position < 0) return builder.constant(0);
    const states = read.states;
    return builder.step(
      `in ${position}`,
      eachRow((x) => (Number.isNaN(x) ? x : Number(stateHolding(states, x) === position)), 1),
      column,
    );
  }

  function figureRequest({ name, args, at }: FormulaCall): FigureRequest {
    const [subject, ...rest] = args;
    const node = subject.kind === 'name' ? subject.name : subject.kind === 'text' ? subject.value : undefined;
    if (!node) throw new FormulaError(`${name} needs a node as its first argument`, at);
    const request: FigureRequest = { function: name, node, numbers: [] };
    // Texts and numbers are told apart by kind, not by place: percentile(Claims, 95) gives
    // `numbers` [95] and no state. Of several texts the last one counts. Numbers must be known
    // now, because the figure is asked for once.
    for (const argument of rest) {
      const read = value(argument);
      if (read.kind === 'text') request.state = read.text;
      else {
        const number = read.kind === 'number' ? builder.constantOf(read.column) : undefined;
        if (number === undefined)
          throw new FormulaError(`${name} needs plain numbers after the node`, argument.at);
        request.numbers.push(number);
      }
    }
    return request;
  }

  function number(part: Formula, within?: string): number {
    return asNumber(value(part), part, within);
  }

  function asNumber(read: ColumnValue, part: Formula, within?: string): number {
    // The one way from a value to a number column; `within` only adds the function's name to the
    // message.
    if (read.kind === 'number') return read.column;
    const place = within ? ` in ${within}(…)` : '';
    if (read.kind === 'text') {
      throw new FormulaError(`“${read.text}” is a text, and a number is needed${place}`, part.at);
    }
    const { id, type, states } = read.node;
    const state = type === 'Boolean' ? BOOLEAN_STATE_NAMES[0] : states.labels[0];
    throw new FormulaError(
      `“${id}” has named states, and a number is needed${place}. Write Indicator(${id}, "${state}") or partition on it`,
      part.at,
    );
  }

  /** A Boolean node that stands alone is true in its true state; any other number than 0 is true as well. */
  function truth(part: Formula): number {
    // Only labels are converted. A number column passes unchanged, so 5 stays 5: the loops that
    // read truths test for 0 and NaN.
    const read = value(part);
    return read.kind === 'label' ? truthColumn(read, part.at) : asNumber(read, part);
  }

  function truthColumn(read: Extract<ColumnValue, { kind: 'label' }>, at: number) {
    const { id, states } = read.node;
    // Compared with undefined because the true state may be at position 0.
    if (states.trueState === undefined) {
      throw new FormulaError(
        `“${id}” is neither true nor false: compare it, as in ${id} == "${states.labels[0]}"`,
        at,
      );
    }
    return inState(read, states.trueState);
  }

  return { value, truth, number };
}

/**
 * The state of a label node that a text in an expression means; -1, which no draw has, for none. "False" and "True"
 * are the first and the second state of a Boolean node, whatever their labels.
 */
export function comparedState(node: ReadNode, text: string) {
  // Position goes before label: on a Boolean node "True" means the second state even if another
  // label reads the same.
  const byPosition = node.type === 'Boolean' ? truthState(text, node.states?.labels.length ?? 0) : -1;
  return byPosition >= 0 ? byPosition : stateNamed(node, text);
}

/** Functions whose arguments may be Boolean nodes. */
const GATES = new Set(['and', 'or', 'not', 'nand', 'nor', 'xor', 'xnor', 'mfromn', 'noisyor', 'noisyand']);

/**
 * The same step names and loops as the operators use, so sum(x, y) asks the builder for the same
 * step as x + y.
 */
const ADD = { name: '+', loop: OPERATOR_LOOPS['+'] };
const MULTIPLY = { name: '*', loop: OPERATOR_LOOPS['*'] };
const LEAST = { name: 'least', loop: least };
const GREATEST = { name: 'greatest', loop: greatest };
/**
 * Only functions that can be joined two at a time from the left belong here. An average can,
 * because `applied` divides by the count afterwards, for names that start with "avg".
 */
const PAIRWISE: Record<string, { name: string; loop: ColumnLoop } | undefined> = {
  sum: ADD,
  avg: ADD,
  product: MULTIPLY,
  min: LEAST,
  max: GREATEST,
  sumParents: ADD,
  avgParents: ADD,
  productParents: MULTIPLY,
  minParents: LEAST,
  maxParents: GREATEST,
};
