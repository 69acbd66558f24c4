import { dot } from '../numeric/linear';
import { type Column, type Parts, predictorTerms, withoutRounding } from './design';
import { numberText, sumText, type Term } from './writing';

/**
 * How effects of several factors go together. One effect alone is an amount on a logarithmic scale; `effects` has one
 * for each column of the design, and a row says which of them act in a case.
 */
export interface JointRule {
  /** What a case comes to on that scale; no number where the rule has nothing left. */
  at(row: ArrayLike<number>, effects: ArrayLike<number>): number;
  /** The column that counts in all cases, also where its row has 0. */
  home?: number;
  /** Whether the case is a plain sum of effects, whatever the others are. */
  isSum(row: ArrayLike<number>): boolean;
  /** Whether the factors leave something where each takes away the most that it does in these cases. */
  isPossible?(rows: ArrayLike<number>[], effects: ArrayLike<number>): boolean;
  /** Whether a factor may lower what others bring about though it changes nothing where there is nothing. */
  canHide?: true;
  /** The same as a formula, for all cases or those of one part. */
  terms(effects: ArrayLike<number>, part?: string, digits?: number): Term[];
}

/** Makes the rule for the columns of a design. */
export type JointRuleOf = (columns: Column[], parts?: Parts) => JointRule;

/** Each factor multiplies what the others leave. */
export const multiplied: JointRuleOf = (columns, parts) => {
  const terms: JointRule['terms'] = (effects, part, digits) => termsOf(columns, effects, part, digits);
  if (!columns.some(({ ofAmount }) => ofAmount)) return { at: dot, isSum: () => true, terms };
  const groups = actingGroups(columns, parts);
  return {
    home: groups.home,
    at: (row, effects) =>
      effectsIn(row, effects, groups, columns).reduce((a, b) => a + b, effects[groups.home]),
    isSum: (row) => isWhole(row, columns),
    terms,
  };
};

/** So much of the usual amount may be missing where all that lower it come together: nobody answers exactly. */
const OVERDRAWN = 0.2;

/** Amounts below this share of the usual one are none: what takes away more leaves so much. */
const NONE = 1e-6;

/** What is added up where several factors raise something. */
interface Addend {
  /** From the logarithmic scale, and back. */
  of(x: number): number;
  back(sum: number): number;
  text(x: string): string;
  backText(sum: string): string;
}

const AMOUNTS: Addend = {
  of: Math.exp,
  back: Math.log,
  text: (x) => `exp(${x})`,
  backText: (sum) => `ln(${sum})`,
};

/** Beyond this, odds and −ln(1 − p) are the same number. */
const CERTAIN = 30;

/** −ln(1 − p) of odds: that of independent causes adds up. */
export const HAZARDS: Addend = {
  of: (x) => (x > CERTAIN ? x : Math.log1p(Math.exp(x))),
  back: (sum) => (sum > CERTAIN ? sum : Math.log(Math.expm1(sum))),
  text: (x) => `ln(1 + exp(${x}))`,
  backText: (sum) => `ln(exp(${sum}) - 1)`,
};

/** Which factors take away what they lower, where others scale what is there. */
type Taking = 'none' | 'numbers' | 'all';

/**
 * Each factor acts on its own: what it adds to the usual case it adds whatever the others do, and where it lowers, it
 * scales what they bring about, or takes away.
 */
const onTheirOwn =
  ({ of, back, text, backText }: Addend, taking: Taking = 'none'): JointRuleOf =>
  (columns, parts) => {
    const groups = actingGroups(columns, parts);
    const { home } = groups;
    const takes = groups.all.map(
      (group) => taking === 'all' || (taking === 'numbers' && group.some((i) => columns[i].shape)),
    );
    const isBounded = taking === 'numbers' && takes.includes(true);
    /** Factors that change the amount itself. */
    const areLines = groups.all.map((group, g) => takes[g] && group.every((i) => columns[i].ofAmount));
    /** What such a factor adds, as a share of the usual amount. */
    const lineIn = (row: ArrayLike<number>, effects: ArrayLike<number>, g: number) =>
      groups.all[g].reduce((sum, i) => sum + row[i] * Math.expm1(effects[i]), 0);
    return {
      home,
      canHide: true,
      at(row, effects) {
        const usual = effects[home];
        let sum = of(usual);
        let lowered = 0;
        effectsIn(row, effects, groups, columns).forEach((effect, g) => {
          if (areLines[g]) sum += of(usual) * lineIn(row, effects, g);
          else if (effect > 0 || takes[g]) sum += of(usual + effect) - of(usual);
          else lowered += effect;
        });
        return back(isBounded ? Math.max(sum, NONE * of(usual)) : sum) + lowered;
      },
      isSum: (row) => actingIn(row, groups).length < 2 && isWhole(row, columns),
      isPossible(rows, effects) {
        if (!isBounded) return true;
        const left = takes.map((isTaking, g) => {
          const added = (row: ArrayLike<number>) =>
            areLines[g] ? lineIn(row, effects, g) : Math.expm1(effectsIn(row, effects, groups, columns)[g]);
          return isTaking ? Math.min(0, ...rows.map(added)) : 0;
        });
        const isAsked = rows.some((row) => actingIn(row, groups).length > 1);
        return left.reduce((a, b) => a + b, 1) > (isAsked ? -OVERDRAWN : 0);
      },
      terms(fitted, part, digits) {
        const effects = withoutRounding(fitted);
        const usual = effects[home];
        const ofPart = parts ? effects[columns.findIndex((column) => column.part === part)] - usual : 0;
        const raising: Term[] = [{ factor: of(usual + Math.max(0, ofPart)), text: '' }];
        const lowering: Term[] = ofPart < 0 ? [{ factor: ofPart, text: '' }] : [];
        let raisers = Number(ofPart > 0);
        groups.all.forEach((group, g) => {
          if (g === 0) return;
          const own = group.map((i) => columns[i]);
          const ownEffects = group.map((i) => effects[i]);
          if (isEitherOr(own)) {
            const pieces = predictorTerms(own, ownEffects);
            raisers += Number(pieces.some(({ factor }) => factor > 0));
            for (const piece of pieces)
              if (piece.factor > 0) raising.push({ ...piece, factor: of(usual + piece.factor) - of(usual) });
              else lowering.push(piece);
            return;
          }
          raisers++;
          if (areLines[g]) {
            raising.push(...lineTerms(own, ownEffects, of(usual)));
            return;
          }
          const changes = termsOf(own, ownEffects, undefined, digits);
          const sum = sumText(changes, digits);
          const raise = takes[g] ? changes : [{ factor: 1, text: `max(0, ${sum})` }];
          const raised = sumText([{ factor: usual, text: '' }, ...raise], digits);
          raising.push({ factor: 1, text: text(raised) }, { factor: -of(usual), text: '' });
          if (!takes[g]) lowering.push({ factor: 1, text: `min(0, ${sum})` });
        });
        // What one factor alone adds is the same as what it multiplies by.
        if (raisers < 2 && !areLines.includes(true)) return termsOf(columns, effects, part, digits);
        const sum = sumText(raising, digits);
        const bounded = isBounded ? `max(${numberText(NONE * of(usual), 1)}, ${sum})` : sum;
        return [{ factor: 1, text: backText(bounded) }, ...lowering];
      },
    };
  };

/** Numbers add up, so that a cost may be a price and a fee; what else lowers an amount scales it. */
export const numbersAdded = onTheirOwn(AMOUNTS, 'numbers');
/** What raises adds up, and whatever lowers scales it: also numbers that together would take away more than there is. */
export const raisesAdded = onTheirOwn(AMOUNTS);
export const causesAdded = onTheirOwn(HAZARDS);
/** What lowers takes away a cause that is usually there. */
export const usualCauses = onTheirOwn(HAZARDS, 'all');

/** The rule for effects on the odds of what it speaks of, given effects on those against it. */
export const mirrored =
  (ruleOf: JointRuleOf): JointRuleOf =>
  (columns, parts) => {
    const rule = ruleOf(columns, parts);
    const turned = (effects: ArrayLike<number>) => Array.from(effects, (effect) => -effect);
    return { ...rule, at: (row, effects) => -rule.at(row, turned(effects)) };
  };

/** Of several factors the one that raises most and the one that lowers most: spreads that multiplied would explode. */
export const widest: JointRuleOf = (columns, parts) => {
  const groups = actingGroups(columns, parts);
  return {
    at(row, effects) {
      const own = effectsIn(row, effects, groups, columns);
      return effects[groups.home] + Math.max(0, ...own) + Math.min(0, ...own);
    },
    isSum: (row) => actingIn(row, groups).length < 2,
    terms(effects, _, digits) {
      if (groups.all.length < 3) return predictorTerms(columns, effects);
      const sums = groups.all.slice(1).map((group) =>
        sumText(
          predictorTerms(
            group.map((i) => columns[i]),
            group.map((i) => effects[i]),
          ),
          digits,
        ),
      );
      const ends = ['max', 'min'].map((end) => ({ factor: 1, text: `${end}(0, ${sums.join(', ')})` }));
      return [{ factor: effects[groups.home], text: '' }, ...ends];
    },
  };
};

/** The columns that act as one, by position: the intercepts, then those of each factor. */
export interface ActingGroups {
  /** The intercept of the usual case. */
  home: number;
  all: number[][];
}

/** Factors whose effects depend on each other act as one, and so does the part of a table. */
export function actingGroups(columns: Column[], parts?: Parts): ActingGroups {
  const home = columns.findIndex(({ intercept, part }) => intercept && part === parts?.home);
  const intercepts = columns.flatMap(({ intercept }, i) => (intercept ? [i] : []));
  let groups: { factors: string[]; columns: number[] }[] = [];
  columns.forEach(({ intercept, moved }, i) => {
    if (intercept) return;
    const factors = Object.keys(moved);
    const joined = groups.filter((group) => group.factors.some((id) => factors.includes(id)));
    groups = groups.filter((group) => !joined.includes(group));
    groups.push({
      factors: [...new Set([...joined.flatMap((group) => group.factors), ...factors])],
      columns: [...joined.flatMap((group) => group.columns), i],
    });
  });
  return { home, all: [intercepts, ...groups.map((group) => group.columns)] };
}

/** The groups that make a case differ from the usual one. */
export function actingIn(row: ArrayLike<number>, { home, all }: ActingGroups): number[][] {
  return all.filter((group) => group.some((i) => row[i] !== 0 && i !== home));
}

/** What each group adds to the usual case on the logarithmic scale. */
function effectsIn(
  row: ArrayLike<number>,
  effects: ArrayLike<number>,
  { home, all }: ActingGroups,
  columns: Column[],
) {
  return all.map((group, g) => {
    let sum = g === 0 ? -effects[home] : 0;
    const amounts = new Map<string, number>();
    for (const i of group) {
      if (row[i] === 0) continue;
      const { ofAmount, parent = '' } = columns[i];
      if (ofAmount) amounts.set(parent, (amounts.get(parent) ?? 1) + row[i] * Math.expm1(effects[i]));
      else sum += row[i] * effects[i];
    }
    for (const amount of amounts.values()) sum += Math.log(Math.max(NONE, amount));
    return sum;
  });
}

/** Whether a row has every change of an amount whole or not at all, so that logarithms add up. */
function isWhole(row: ArrayLike<number>, columns: Column[]) {
  return columns.every(
    ({ ofAmount, shape }, i) => !ofAmount || row[i] === 0 || (row[i] === 1 && shape !== 'straight'),
  );
}

/** The terms of what the factors multiply by, in one part. */
function termsOf(columns: Column[], effects: ArrayLike<number>, part?: string, digits?: number): Term[] {
  const all = Array.from(effects);
  const plain = columns.flatMap(({ ofAmount }, i) => (ofAmount ? [] : [i]));
  const factors = new Set(columns.flatMap(({ ofAmount, parent }) => (ofAmount ? parent! : [])));
  return [
    ...predictorTerms(
      plain.map((i) => columns[i]),
      plain.map((i) => all[i]),
      part,
    ),
    ...[...factors].flatMap((factor): Term[] => {
      const own = columns.flatMap(({ ofAmount, parent }, i) => (ofAmount && parent === factor ? [i] : []));
      const lines = lineTerms(
        own.map((i) => columns[i]),
        own.map((i) => all[i]),
        1,
      );
      // A line through 0 is the factor itself times a number.
      const size = (own.length === 1 && Math.abs(lines[0].factor)) || 1;
      const terms = [{ factor: 1, text: '' }, ...lines].map((term) => ({
        ...term,
        factor: term.factor / size,
      }));
      return [
        { factor: Math.log(size), text: '' },
        { factor: 1, text: `ln(max(${numberText(NONE / size, 1)}, ${sumText(terms, digits)}))` },
      ];
    }),
  ];
}

/** What a factor adds to an amount. */
function lineTerms(columns: Column[], effects: number[], amount: number): Term[] {
  return columns.flatMap(({ pieces }, i) =>
    pieces.map(({ factor, text }) => ({ factor: factor * amount * Math.expm1(effects[i]), text })),
  );
}

/** The states of one factor: no two of the columns' formulas count at once. */
function isEitherOr(columns: Column[]) {
  return columns.every(({ parent, shape }) => parent && !shape && parent === columns[0].parent);
}
