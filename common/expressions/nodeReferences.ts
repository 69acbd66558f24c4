import { matchingParenthesis, parseExpressionCall, splitTopLevelArguments } from './expressionCall';

/** Functions that read the result of another node, which their first argument names. */
export const STATISTIC_FUNCTIONS = [
  'pstate',
  'pTrue',
  'pFalse',
  'pgt',
  'plt',
  'pbetween',
  'nps',
  'mean',
  'median',
  'mode',
  'sd',
  'variance',
  'percentile',
  'valueAtRisk',
  'condValueAtRisk',
];

/** Calls that alone make a node a summary of others. */
export const SUMMARY_TOKENS = [...STATISTIC_FUNCTIONS, 'pointAvailability'];

/** Whole expressions with arguments that name nodes: their positions, from 0. */
export const NODE_ARGUMENT_POSITIONS: Readonly<Record<string, number[]>> = {
  CompoundSum: [0],
  nFold: [0],
  pointAvailability: [0, 1, 2],
};

/** The nodes that an expression reads as a whole, not by their value: each once, in the order found. */
export function expressionNodeReferences(expression: string | null | undefined): string[] {
  if (!expression) return [];
  const call = parseExpressionCall(expression);
  const positions =
    (call && Object.hasOwn(NODE_ARGUMENT_POSITIONS, call.token) && NODE_ARGUMENT_POSITIONS[call.token]) || [];
  const named = positions.map((position) => call!.args[position] ?? '');
  const read = STATISTIC_FUNCTIONS.flatMap((name) => firstArguments(expression, name));
  return [...new Set([...named, ...read].map(unquoted).filter(Boolean))];
}

/** The first argument of every call of the function, also of calls inside others. */
function firstArguments(expression: string, name: string) {
  const found: string[] = [];
  const calls = new RegExp(`(?<!\\w)${name}\\s*\\(`, 'g');
  for (let match = calls.exec(expression); match; match = calls.exec(expression)) {
    const open = calls.lastIndex - 1;
    const close = matchingParenthesis(expression, open);
    if (close < 0) continue;
    found.push(splitTopLevelArguments(expression.slice(open + 1, close))[0]);
    calls.lastIndex = close + 1;
  }
  return found;
}

function unquoted(argument: string) {
  return argument.trim().replace(/^(["'])(.*)\1$/s, '$2');
}
