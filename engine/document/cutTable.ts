import type { BinaryOperator, Formula } from '../../common/expressions/formula';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import { windowOf } from '../../common/laws/truncation';
import type { ModelNode, ModelTable } from './networkModel';
import type { NodeExpression } from './nodeExpression';

export type Ends = readonly [least: number, greatest: number];

const numberAt = (value: number): Formula => ({ kind: 'number', value, at: 0 });

/** A number that lies anywhere between two with the same chance. */
export function evenly([from, to]: Ends): NodeExpression {
  if (from === to) return { kind: 'value', formula: numberAt(from) };
  return { kind: 'law', law: lawOf('Uniform')!, parameters: [numberAt(from), numberAt(to)] };
}

/** The table with nothing beyond the node's ends. */
export function cutTable(table: ModelTable, { ends, type }: Pick<ModelNode, 'ends' | 'type'>): ModelTable {
  if (table.kind !== 'expressions' || !ends?.some(Number.isFinite)) return table;
  const expressions = table.expressions.map((each) => cutExpression(each, ends, type === 'IntegerInterval'));
  return expressions.every((each, i) => each === table.expressions[i]) ? table : { ...table, expressions };
}

function cutExpression(expression: NodeExpression, ends: Ends, whole: boolean): NodeExpression {
  if (expression.kind === 'value') return { kind: 'value', formula: within(expression.formula, ends) };
  if (expression.kind === 'law') return cutLaw(expression, ends, whole);
  return expression.kind === 'histogram' ? cutHistogram(expression, ends) : expression;
}

/** The formula's value, or the nearest end. */
function within(formula: Formula, [least, greatest]: Ends): Formula {
  const call = (name: string, value: Formula, end: number): Formula =>
    Number.isFinite(end) ? { kind: 'call', name, args: [value, numberAt(end)], at: 0 } : value;
  return call('min', call('max', formula, least), greatest);
}

/** Of a law that has less between the ends, nothing can be told there. */
const LEAST_HELD = 1e-100;

type LawExpression = Extract<NodeExpression, { kind: 'law' }>;

function cutLaw(expression: LawExpression, [least, greatest]: Ends, whole: boolean): NodeExpression {
  const { law, parameters, window } = expression;
  const known = lawParameters(law, parameters.map(numberIn));
  const [from, to] = [law.lower(...known), law.upper(...known)];
  const own = window?.map(numberIn) ?? [-Infinity, Infinity];
  const half = whole && law.kind === 'continuous' ? 0.5 : 0;
  // An end that isn't known yet is NaN, and may lie anywhere.
  if (Math.max(from, own[0]) >= least - half && Math.min(to, own[1]) <= greatest + half) return expression;
  const nearest = (end: number): NodeExpression => ({ kind: 'value', formula: numberAt(end) });
  if (Math.min(to, own[1]) < least) return nearest(least);
  if (Math.max(from, own[0]) > greatest) return nearest(greatest);
  const isFar =
    !known.some(Number.isNaN) && windowOf(law, least - 0.5, greatest + 0.5, ...known).mass < LEAST_HELD;
  if (isFar) return nearest(law.quantile(0.5, ...known) < least ? least : greatest);
  // What lies at the lower end of a window doesn't belong to it, which matters for counts.
  const lower = law.kind === 'discrete' ? least - 0.5 : least;
  const bounds: [Formula, Formula] = window
    ? [within(window[0], [lower, Infinity]), within(window[1], [-Infinity, greatest])]
    : [numberAt(lower), numberAt(greatest)];
  return { ...expression, window: bounds };
}

/** NaN for what is no plain number. */
function numberIn(formula: Formula): number {
  if (formula.kind === 'unary' && formula.operator === '-') return -numberIn(formula.operand);
  return formula.kind === 'number' ? formula.value : Number.NaN;
}

function binary(operator: BinaryOperator, left: Formula, right: Formula): Formula {
  return { kind: 'binary', operator, left, right, at: 0 };
}

/** Each piece keeps the part of its share that lies between the ends. */
function cutHistogram(
  expression: Extract<NodeExpression, { kind: 'histogram' }>,
  ends: Ends,
): NodeExpression {
  const edges = expression.edges.map((edge) => within(edge, ends));
  const shares = expression.shares.map((share, i): Formula => {
    const [from, to] = [expression.edges[i], expression.edges[i + 1]];
    const part = binary('/', binary('-', edges[i + 1], edges[i]), binary('-', to, from));
    // A piece without width is a single value.
    const isHeld = binary('==', edges[i], from);
    const single: Formula = { kind: 'if', condition: isHeld, whenTrue: share, whenFalse: numberAt(0), at: 0 };
    return {
      kind: 'if',
      condition: binary('==', from, to),
      whenTrue: single,
      whenFalse: binary('*', share, part),
      at: 0,
    };
  });
  return { ...expression, edges, shares };
}
