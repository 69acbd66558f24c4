import type { NodeType } from '../../common/document/documentTypes';
import { isLabelType } from '../../common/document/nodeTypeClasses';
import { type Formula, type FormulaCall, FormulaError, parseFormula } from '../../common/expressions/formula';
import { lawOf, parameterCounts } from '../../common/laws/lawTable';
import type { Law } from '../../common/laws/lawTypes';
import { LEARNING_FUNCTIONS_WITH_REGRESSION } from '../../common/learning/learningFunctionNames';
import type { ModelTable, Variable } from './networkModel';

/** The whole expression of a node, taken apart. */
export type NodeExpression =
  /** A law, with the bounds of its window when it is truncated. */
  | { kind: 'law'; law: Law; parameters: Formula[]; window?: [lower: Formula, upper: Formula] }
  /** `Arithmetic(formula)`: the value itself. */
  | { kind: 'value'; formula: Formula }
  /** `Comparative(formula)`: the state that the formula yields. */
  | { kind: 'state'; formula: Formula }
  /** `MultinomialLogit(…)`: one predictor for each state but the first. */
  | { kind: 'logit'; predictors: Formula[] }
  /** `Probit(…)`: predictor, scale and the cut-points between the states. */
  | { kind: 'probit'; predictor: Formula; scale: Formula; cuts: Formula[] }
  /** `Histogram(…)`: edges, then the probability between each two. */
  | { kind: 'histogram'; edges: Formula[]; shares: Formula[] }
  /** Calls that read other nodes as whole laws. */
  | { kind: 'builder'; name: BuilderName; call: FormulaCall }
  /** Calls of generated learning networks: TimeSeries, Regression … */
  | { kind: 'generated'; call: FormulaCall };

type BuilderName = keyof typeof BUILDERS;

/** The number of arguments, and the positions of those that name a node whose whole law is read. */
const BUILDERS = {
  CompoundSum: { count: 2, laws: [0] },
  nFold: { count: 2, laws: [0] },
  CountTrue: { count: 3, laws: [1] },
  AggregateCount: { count: 4, laws: [2] },
  AggregateLoss: { count: 5, laws: [2, 4] },
  pointAvailability: { count: 3, laws: [0, 1] },
};

/** Reads the expression of a node of that type, or throws a FormulaError. */
export function readExpression(text: string, type: NodeType): NodeExpression {
  const formula = parseFormula(text);
  if (formula.kind !== 'call') return bare(formula, type);
  const { name, args } = formula;
  const law = lawOf(name);
  if (law) return lawExpression(law, formula);
  if (isBuilder(name)) {
    expectArguments(formula, BUILDERS[name].count);
    for (const position of BUILDERS[name].laws) nodeNamed(args[position]);
    return { kind: 'builder', name, call: formula };
  }
  if (LEARNING_FUNCTIONS_WITH_REGRESSION.has(name)) return { kind: 'generated', call: formula };
  switch (name) {
    case 'Arithmetic':
      expectArguments(formula, 1);
      return bare(args[0], type);
    case 'Comparative':
      expectArguments(formula, 1);
      return { kind: 'state', formula: args[0] };
    case 'MultinomialLogit':
      return { kind: 'logit', predictors: args };
    case 'Probit':
      if (args.length < 3)
        throw new FormulaError('Probit needs a predictor, a scale and cut-points.', formula.at);
      return { kind: 'probit', predictor: args[0], scale: args[1], cuts: args.slice(2) };
    case 'Histogram': {
      if (args.length < 3 || args.length % 2 === 0) {
        throw new FormulaError('Histogram needs one edge more than it has probabilities.', formula.at);
      }
      const edges = (args.length + 1) / 2;
      return { kind: 'histogram', edges: args.slice(0, edges), shares: args.slice(edges) };
    }
    default:
      return bare(formula, type);
  }
}

/** The formulas of an expression, for whoever looks for the names in it. */
export function formulasOf(expression: NodeExpression): Formula[] {
  switch (expression.kind) {
    case 'law':
      return [...expression.parameters, ...(expression.window ?? [])];
    case 'value':
    case 'state':
      return [expression.formula];
    case 'logit':
      return expression.predictors;
    case 'probit':
      return [expression.predictor, expression.scale, ...expression.cuts];
    case 'histogram':
      return [...expression.edges, ...expression.shares];
    case 'builder':
    case 'generated':
      return expression.call.args;
  }
}

/** The ids of nodes that a builder reads as whole laws, in the order of its arguments. */
export function lawNodesOf(expression: NodeExpression): string[] {
  if (expression.kind !== 'builder') return [];
  const { args } = expression.call;
  return BUILDERS[expression.name].laws.map((position) => nodeNamed(args[position]));
}

/** The id of the node of which a builder counts how often it is in a state. */
export function countedNodeOf(expression: NodeExpression): string | undefined {
  const isCount = expression.kind === 'builder' && COUNTS.includes(expression.name);
  return isCount ? lawNodesOf(expression)[0] : undefined;
}

const COUNTS: readonly BuilderName[] = ['CountTrue', 'AggregateCount', 'AggregateLoss'];

/** The formulas of which an expression reads the values: all but the names of nodes that a builder reads as laws. */
export function valueFormulasOf(expression: NodeExpression): Formula[] {
  const laws: number[] = expression.kind === 'builder' ? BUILDERS[expression.name].laws : [];
  return formulasOf(expression).filter((_, position) => !laws.includes(position));
}

/** The table belongs to a variable that reads other nodes as whole laws, which takes draws. */
export function isBuilt(table: ModelTable): boolean {
  return table.kind === 'expressions' && table.expressions.some(({ kind }) => kind === 'builder');
}

/** A variable reads other nodes as whole laws. One that copies another has no table of its own. */
export function readsLaws({ copies, node }: Pick<Variable, 'copies' | 'node'>): boolean {
  return !copies && isBuilt(node.table);
}

/** The node that an argument names, in quotes or without. */
function nodeNamed(argument: Formula): string {
  if (argument.kind === 'name') return argument.name;
  if (argument.kind === 'text') return argument.value;
  throw new FormulaError('A node is needed here, not a formula', argument.at);
}

/** A formula that stands alone gives the node's value, or its state where the states are labels. */
function bare(formula: Formula, type: NodeType): NodeExpression {
  return { kind: isLabelType(type) ? 'state' : 'value', formula };
}

function lawExpression(law: Law, call: FormulaCall): NodeExpression {
  const { args, name, at } = call;
  const [least, most] = parameterCounts(law);
  if (law.truncatable && args.length === most + 2) {
    return { kind: 'law', law, parameters: args.slice(0, most), window: [args[most], args[most + 1]] };
  }
  if (args.length >= least && args.length <= most) return { kind: 'law', law, parameters: args };
  const counts = least === most ? `${most}` : `${least} to ${most}`;
  const cut = law.truncatable ? `, or ${most + 2} with the bounds of a window` : '';
  throw new FormulaError(
    `${name} takes ${counts} ${most === 1 ? 'parameter' : 'parameters'} (${law.parameters.join(', ')})${cut}, not ${args.length}.`,
    at,
  );
}

function expectArguments({ name, args, at }: FormulaCall, count: number) {
  if (args.length === count) return;
  const noun = count === 1 ? 'argument' : 'arguments';
  throw new FormulaError(`${name} takes ${count} ${noun}, not ${args.length}.`, at);
}

function isBuilder(name: string): name is BuilderName {
  return Object.hasOwn(BUILDERS, name);
}
