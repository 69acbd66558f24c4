import { MATH_FUNCTIONS, MATH_GROUP_ORDER, type MathFunction } from '../../../common/functions/mathFunctions';
import { LEARNING_FUNCTIONS_WITH_REGRESSION } from '../../../common/learning/learningFunctionNames';
import type { EngineFunctionInfo } from '../../../common/routes/functionTypes';
import { mathToPlainText } from '../../kit/text/mathMarkup';

/** The catalogue's functions whose name, call, help or further names hold the typed text. */
export function searchMathFunctions(query: string): readonly MathFunction[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return MATH_FUNCTIONS;
  return MATH_FUNCTIONS.filter(({ name, sig, summary, aliases = [] }) =>
    [name, sig, mathToPlainText(summary), ...aliases].some((text) => text.toLowerCase().includes(wanted)),
  );
}

/** Entries without a group first, then by the order of the groups; groups that have none come last. */
export function sortByGroupOrder<Entry extends { group?: string }>(entries: readonly Entry[]): Entry[] {
  const rank = ({ group }: Entry) => (group ? (MATH_GROUP_ORDER[group] ?? 900) : -1);
  return entries.toSorted((a, b) => rank(a) - rank(b));
}

/** What people read for an engine function. */
export function engineCategoryLabel(key: string): string {
  return { Arithmetic: 'Formula', Comparative: 'Conditional' }[key] ?? key;
}

/** Without the functions that only learned networks write. */
export function hideLearnedNodeFunctions(
  keys: readonly string[],
  functions: Readonly<Record<string, EngineFunctionInfo>>,
): string[] {
  return keys.filter((key) => !LEARNING_FUNCTIONS_WITH_REGRESSION.has(functions[key]?.token ?? key));
}
