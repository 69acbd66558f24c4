import type { FactorValue } from '../../../common/document/tableTypes';
import { quoteState, unquoteState } from '../../../common/expressions/quotedStates';
import { renameIdentifiers } from '../tables/identifierRenames';

// Formulas that a fit wrote from an expert's answers test a parent as `Indicator(rain, "Wet")` or `rain == "True"`.

const STATE = String.raw`("(?:\\.|[^"\\])*"|[-\w.]+)`;
const TEST = new RegExp(
  `Indicator\\(\\s*(\\w+)\\s*,\\s*${STATE}\\s*\\)|(?<!\\w)(\\w+)\\s*==\\s*${STATE}`,
  'gs',
);

/** A term of a sum that has become 0, and a factor of 1. */
const NOTHING = / [-+] (?:[\d.]+(?:e[-+]?\d+)? \* )?0(?![\w.]| [*/^])/g;
const ONCE = / \* 1(?![\w.]| \^)/g;

/**
 * The formula with its tests of a parent changed: to another state, or to their answer where that is known. Nothing
 * leaves a test as it is.
 */
export function withTests(
  formula: string,
  parentId: string,
  change: (state: string) => FactorValue | boolean | undefined,
): string {
  let isAnswered = false;
  const changed = formula.replace(TEST, (test, counted, countedState, compared, comparedState) => {
    const text: string = countedState ?? comparedState;
    const now = (counted ?? compared) === parentId ? change(stateOf(text)) : undefined;
    if (now === undefined) return test;
    if (typeof now === 'boolean') {
      isAnswered = true;
      return String(counted ? Number(now) : now);
    }
    return counted ? `Indicator(${parentId}, ${stateText(now)})` : `${parentId} == ${stateText(now)}`;
  });
  return isAnswered ? changed.replace(ONCE, '').replace(NOTHING, '') : changed;
}

/** The states of the parent that the formula tests. */
export function testedStates(formula: string, parentId: string): Set<string> {
  const states = new Set<string>();
  withTests(formula, parentId, (state) => {
    states.add(state);
    return undefined;
  });
  return states;
}

/** The formula with a text in place of the parent's value, wherever it is not tested. */
export function withValue(formula: string, parentId: string, value: string): string {
  const renames = new Map([[parentId, value]]);
  let at = 0;
  let changed = '';
  for (const { 0: test, index } of formula.matchAll(TEST)) {
    changed += renameIdentifiers(formula.slice(at, index), renames) + test;
    at = index + test.length;
  }
  return changed + renameIdentifiers(formula.slice(at), renames);
}

export function stateText(state: FactorValue): string {
  return typeof state === 'number' ? String(state) : quoteState(state);
}

/** Numbers are states too, however they are written. */
function stateOf(text: string) {
  return unquoteState(text) ?? String(Number(text));
}
