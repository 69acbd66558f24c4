import { type BinaryOperator, type Formula, partsOf } from '../../common/expressions/formula';
import { withParts } from '../document/changedFormulas';

/*
 * Bins know little of what two values have in common, and a difference of the two may be narrower than either's bins. So
 * what they share is taken out of a formula: max(d + a, d + b) - (d + a) is max(a, b) - a.
 */

/** A sum: each part so many times, and a number. */
interface Sum {
  parts: Map<string, { part: Formula; times: number }>;
  number: number;
}

/** Functions that give one of their arguments, whatever is added to all of them. */
const PICKS = new Set(['min', 'max', 'orgate', 'andgate']);
const COMPARISONS = new Set<BinaryOperator>(['<', '<=', '>', '>=', '==', '!=']);

/** The same formula where nothing is shared. `isSure`: a part always has a value, so that it may be left out. */
export function withoutSharedTerms(formula: Formula, isSure: (part: Formula) => boolean): Formula {
  let isChanged = false;
  return changed(formula);

  /** Other parts stay as they are written: another order of steps may round to the other side of a limit. */
  function changed(part: Formula): Formula {
    const before = isChanged;
    isChanged = false;
    const found = withoutShared(part);
    const own = isChanged;
    isChanged ||= before;
    return own ? found : part;
  }

  function withoutShared(part: Formula): Formula {
    if (part.kind !== 'binary' || !COMPARISONS.has(part.operator)) return formulaOf(sumOf(part), part.at);
    const sides = [sumOf(part.left), sumOf(part.right)];
    takeOut(sides, isSure);
    const [left, right] = sides.map((side) => formulaOf(side, part.at));
    return { ...part, left, right };
  }

  function sumOf(part: Formula): Sum {
    if (part.kind === 'number') return { parts: new Map(), number: part.value };
    if (part.kind === 'unary' && part.operator === '-') return joined([[sumOf(part.operand), -1]]);
    if (part.kind === 'call' && part.name === 'sum') return joined(part.args.map((arg) => [sumOf(arg), 1]));
    if (part.kind === 'binary') {
      const { operator } = part;
      if (operator === '+' || operator === '-')
        return joined([
          [sumOf(part.left), 1],
          [sumOf(part.right), operator === '+' ? 1 : -1],
        ]);
      const [left, right] = [part.left, part.right].map(constantOf);
      if (right && (operator === '*' || operator === '/'))
        return joined([[sumOf(part.left), operator === '*' ? right : 1 / right]]);
      if (left && operator === '*') return joined([[sumOf(part.right), left]]);
    }
    if (part.kind === 'call' && PICKS.has(part.name) && part.args.length > 1) {
      const args = part.args.map(sumOf);
      const common = takeOut(args, () => true);
      const rest = { ...part, args: args.map((arg) => formulaOf(arg, part.at)) };
      return joined([
        [common, 1],
        [alone(rest), 1],
      ]);
    }
    const isLeaf = part.kind === 'name' || part.kind === 'text' || part.kind === 'truth';
    return alone(
      isLeaf
        ? part
        : part.kind === 'binary' && COMPARISONS.has(part.operator)
          ? changed(part)
          : withParts(part, changed),
    );
  }

  /** The number that a part is, whatever else is known. */
  function constantOf(part: Formula): number | undefined {
    if (!readsNothing(part)) return undefined;
    const { parts, number } = sumOf(part);
    return parts.size ? undefined : number;
  }

  function joined(sums: readonly (readonly [Sum, number])[]): Sum {
    const all: Sum = { parts: new Map(), number: 0 };
    for (const [{ parts, number }, factor] of sums) {
      all.number += factor * number;
      for (const [words, { part, times }] of parts) {
        const before = all.parts.get(words);
        if (before) isChanged = true;
        const now = (before?.times ?? 0) + factor * times;
        if (now || !isSure(part)) all.parts.set(words, { part, times: now });
        else all.parts.delete(words);
      }
    }
    return all;
  }

  /** Takes from sums what is the same in all of them. */
  function takeOut(sums: readonly Sum[], mayGo: (part: Formula) => boolean): Sum {
    const common: Sum = { parts: new Map(), number: 0 };
    for (const [words, { part, times }] of sums[0].parts) {
      if (!sums.every(({ parts }) => parts.get(words)?.times === times) || !mayGo(part)) continue;
      isChanged = true;
      common.parts.set(words, { part, times });
      for (const { parts } of sums) parts.delete(words);
    }
    if (common.parts.size && sums.every(({ number }) => number === sums[0].number)) {
      common.number = sums[0].number;
      for (const sum of sums) sum.number = 0;
    }
    return common;
  }
}

function readsNothing(part: Formula): boolean {
  const parts = partsOf(part);
  return part.kind === 'number' || (parts.length > 0 && parts.every(readsNothing));
}

function alone(part: Formula): Sum {
  return { parts: new Map([[wordsOf(part), { part, times: 1 }]]), number: 0 };
}

function formulaOf({ parts, number }: Sum, at: number): Formula {
  const value = (amount: number): Formula => ({ kind: 'number', value: amount, at });
  const binary = (operator: BinaryOperator, left: Formula, right: Formula): Formula => {
    return { kind: 'binary', operator, left, right, at };
  };
  // What is added stands before what is taken off.
  const terms = [...parts.values()].sort((a, b) => Number(a.times < 0) - Number(b.times < 0));
  const sum = terms.reduce((before: Formula | undefined, { part, times }) => {
    const amount = Math.abs(times);
    const divisor = Math.round(1 / amount);
    const multiple = () =>
      1 / divisor === amount ? binary('/', part, value(divisor)) : binary('*', value(amount), part);
    const term = amount === 1 ? part : multiple();
    if (before) return binary(times < 0 ? '-' : '+', before, term);
    return times < 0 ? binary('-', value(0), term) : term;
  }, undefined);
  if (!sum) return value(number);
  return number ? binary(number < 0 ? '-' : '+', sum, value(Math.abs(number))) : sum;
}

/** The same for formulas that say the same. */
export function wordsOf(formula: Formula): string {
  return JSON.stringify(formula, (key, value) => (key === 'at' ? undefined : value));
}
