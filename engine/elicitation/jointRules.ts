import type { ElicitationFitRequest } from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { type Column, designColumns, type Parts, predictorTerms, rowOf, withoutRounding } from './design';
import { sumText, type Term } from './writing';

/**
 * How effects of several factors go together. One effect alone is an amount on a logarithmic scale; `effects` has one
 * for each column of the design, and a row says which of them act in a case.
 */
export interface JointRule {
  /** What a case comes to on that scale. */
  at(row: ArrayLike<number>, effects: ArrayLike<number>): number;
  /** How that changes with each effect. */
  slopes(row: ArrayLike<number>, effects: ArrayLike<number>): ArrayLike<number>;
  /** Whether no two factors act in the case, so that their effects add up whatever the rule is. */
  isSingle(row: ArrayLike<number>): boolean;
  /** The same as a formula, for all cases or those of one part. */
  terms(effects: ArrayLike<number>, part?: string, digits?: number): Term[];
}

/** Makes the rule for the columns of a design. */
export type JointRuleOf = (columns: Column[], parts?: Parts) => JointRule;

/** Each factor multiplies what the others leave. */
export const multiplied: JointRuleOf = (columns) => ({
  at: dot,
  slopes: (row) => row,
  isSingle: () => true,
  terms: (effects, part) => predictorTerms(columns, effects, part),
});

/**
 * Each factor acts on its own: what it adds to the usual case it adds whatever the others do, and where it lowers, it
 * scales what they bring about. Factors whose effects depend on each other act as one, and so does the part of a table.
 */
export const onTheirOwn: JointRuleOf = (columns, parts) => {
  const home = columns.findIndex(({ intercept, part }) => intercept && part === parts?.home);
  const intercepts = columns.flatMap(({ intercept }, i) => (intercept ? [i] : []));
  const groups = [intercepts, ...actingTogether(columns)];
  const logarithms = (row: ArrayLike<number>, effects: ArrayLike<number>) =>
    groups.map((group, g) =>
      group.reduce((sum, i) => sum + row[i] * effects[i], g === 0 ? -effects[home] : 0),
    );
  const raisedBy = (found: number[]) => found.reduce((sum, f) => sum + Math.expm1(Math.max(0, f)), 0);
  return {
    at(row, effects) {
      const found = logarithms(row, effects);
      const lowered = found.reduce((sum, f) => sum + Math.min(0, f), 0);
      return effects[home] + Math.log1p(raisedBy(found)) + lowered;
    },
    slopes(row, effects) {
      const found = logarithms(row, effects);
      const raised = 1 + raisedBy(found);
      const slopes = new Float64Array(columns.length);
      groups.forEach((group, g) => {
        const slope = found[g] < 0 ? 1 : Math.exp(found[g]) / raised;
        for (const i of group) slopes[i] = row[i] * slope;
        if (g === 0) slopes[home] += 1 - slope;
      });
      return slopes;
    },
    isSingle: (row) =>
      groups.filter((group, g) => group.some((i) => row[i] !== 0 && (g > 0 || i !== home))).length < 2,
    terms(fitted, part, digits) {
      const effects = withoutRounding(fitted);
      const ofPart = parts ? effects[columns.findIndex((column) => column.part === part)] - effects[home] : 0;
      const raising: Term[] = [{ factor: Math.exp(Math.max(0, ofPart)), text: '' }];
      const lowering: Term[] = ofPart < 0 ? [{ factor: ofPart, text: '' }] : [];
      let raisers = Number(ofPart > 0);
      for (const group of groups.slice(1)) {
        const pieces = predictorTerms(
          group.map((i) => columns[i]),
          group.map((i) => effects[i]),
        );
        if (isEitherOr(group.map((i) => columns[i]))) {
          raisers += Number(pieces.some(({ factor }) => factor > 0));
          for (const piece of pieces)
            if (piece.factor > 0) raising.push({ ...piece, factor: Math.expm1(piece.factor) });
            else lowering.push(piece);
        } else {
          const sum = sumText(pieces, digits);
          raisers++;
          raising.push({ factor: 1, text: `(exp(max(0, ${sum})) - 1)` });
          lowering.push({ factor: 1, text: `min(0, ${sum})` });
        }
      }
      // What one factor alone adds is the same as what it multiplies by.
      if (raisers < 2) return predictorTerms(columns, effects, part);
      const usual = Math.exp(effects[home]);
      const sum = raising.map((term) => ({ ...term, factor: term.factor * usual }));
      return [{ factor: 1, text: `ln(${sumText(sum, digits)})` }, ...lowering];
    },
  };
};

/** Whether an answer is about two factors at once: only such an answer tells which rule holds. */
export function hasJointAnswers(
  { parents, interactions = [], answers }: ElicitationFitRequest,
  parts?: Parts,
): boolean {
  const columns = designColumns(parents, interactions, { shapes: {}, codings: {} }, parts);
  const rule = onTheirOwn(columns, parts);
  return answers.some(({ config }) => !rule.isSingle(rowOf(columns, config)));
}

/** The columns of each factor, or of several that have joint effects. */
function actingTogether(columns: Column[]): number[][] {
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
  return groups.map((group) => group.columns);
}

/** The states of one factor: no two of the columns' formulas count at once. */
function isEitherOr(columns: Column[]) {
  return columns.every(({ parent, shape }) => parent && !shape && parent === columns[0].parent);
}
