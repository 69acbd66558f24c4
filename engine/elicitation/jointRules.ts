import { dot } from '../numeric/linear';
import { type Column, type Parts, predictorTerms, withoutRounding } from './design';
import { sumText, type Term } from './writing';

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
  /** Whether a factor may lower what others bring about though it changes nothing where there is nothing. */
  canHide?: true;
  /** The same as a formula, for all cases or those of one part. */
  terms(effects: ArrayLike<number>, part?: string, digits?: number): Term[];
}

/** Makes the rule for the columns of a design. */
export type JointRuleOf = (columns: Column[], parts?: Parts) => JointRule;

/** Each factor multiplies what the others leave. */
export const multiplied: JointRuleOf = (columns) => ({
  at: dot,
  isSum: () => true,
  terms: (effects, part) => predictorTerms(columns, effects, part),
});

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

/**
 * Each factor acts on its own: what it adds to the usual case it adds whatever the others do, and where it lowers, it
 * scales what they bring about. `takesAway`: what lowers takes away a cause that is usually there.
 */
const onTheirOwn =
  ({ of, back, text, backText }: Addend, takesAway = false): JointRuleOf =>
  (columns, parts) => {
    const groups = actingGroups(columns, parts);
    const { home } = groups;
    return {
      home,
      canHide: true,
      at(row, effects) {
        const usual = effects[home];
        let sum = of(usual);
        let lowered = 0;
        for (const effect of effectsIn(row, effects, groups))
          if (takesAway || effect > 0) sum += of(usual + effect) - of(usual);
          else lowered += effect;
        return back(sum) + lowered;
      },
      isSum: (row) => actingIn(row, groups).length < 2,
      terms(fitted, part, digits) {
        const effects = withoutRounding(fitted);
        const usual = effects[home];
        const ofPart = parts ? effects[columns.findIndex((column) => column.part === part)] - usual : 0;
        const raising: Term[] = [{ factor: of(usual + Math.max(0, ofPart)), text: '' }];
        const lowering: Term[] = ofPart < 0 ? [{ factor: ofPart, text: '' }] : [];
        let raisers = Number(ofPart > 0);
        for (const group of groups.all.slice(1)) {
          const pieces = termsOf(group, columns, effects);
          if (isEitherOr(group.map((i) => columns[i]))) {
            raisers += Number(pieces.some(({ factor }) => factor > 0));
            for (const piece of pieces)
              if (piece.factor > 0) raising.push({ ...piece, factor: of(usual + piece.factor) - of(usual) });
              else lowering.push(piece);
          } else {
            const sum = sumText(pieces, digits);
            const raised = sumText(
              [
                { factor: usual, text: '' },
                { factor: 1, text: `max(0, ${sum})` },
              ],
              digits,
            );
            raisers++;
            raising.push({ factor: 1, text: text(raised) }, { factor: -of(usual), text: '' });
            lowering.push({ factor: 1, text: `min(0, ${sum})` });
          }
        }
        // What one factor alone adds is the same as what it multiplies by.
        if (raisers < 2) return predictorTerms(columns, effects, part);
        return [{ factor: 1, text: backText(sumText(raising, digits)) }, ...lowering];
      },
    };
  };

export const amountsAdded = onTheirOwn(AMOUNTS);
export const causesAdded = onTheirOwn(HAZARDS);
export const usualCauses = onTheirOwn(HAZARDS, true);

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
      const own = effectsIn(row, effects, groups);
      return effects[groups.home] + Math.max(0, ...own) + Math.min(0, ...own);
    },
    isSum: (row) => actingIn(row, groups).length < 2,
    terms(effects, _, digits) {
      if (groups.all.length < 3) return predictorTerms(columns, effects);
      const sums = groups.all.slice(1).map((group) => sumText(termsOf(group, columns, effects), digits));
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
function effectsIn(row: ArrayLike<number>, effects: ArrayLike<number>, { home, all }: ActingGroups) {
  return all.map((group, g) =>
    group.reduce((sum, i) => sum + row[i] * effects[i], g === 0 ? -effects[home] : 0),
  );
}

function termsOf(group: number[], columns: Column[], effects: ArrayLike<number>) {
  return predictorTerms(
    group.map((i) => columns[i]),
    group.map((i) => effects[i]),
  );
}

/** The states of one factor: no two of the columns' formulas count at once. */
function isEitherOr(columns: Column[]) {
  return columns.every(({ parent, shape }) => parent && !shape && parent === columns[0].parent);
}
