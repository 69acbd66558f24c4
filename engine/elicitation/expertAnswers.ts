import { trueStateIndex } from '../../common/document/booleanStates';
import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  FactorValue,
  FitAnswer,
  FitChild,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';

/** Of how many cases an answer speaks, by how sure the expert is. */
const CASES = { low: 10, medium: 40, high: 160 };

export function weightOf({ confidence }: FitAnswer): number {
  return CASES[confidence ?? 'medium'] ?? CASES.medium;
}

/** An answer's standard error, in units of what separates cases. */
export function errorOf(answer: FitAnswer): number {
  return 2 / Math.sqrt(weightOf(answer));
}

/** An answer is held while the table is not further off, in standard errors. */
export const HELD = 2;

const LEAST = 1e-7;

/**
 * The answers' probabilities, each above 0. Nothing that an expert says is certain: 0 stands for one in a thousand, or
 * for a fifth of the least chance that was named.
 */
export function openShares(answers: FitAnswer[]): number[][] {
  const shares = answers.map(({ probabilities }) => summingToOne(probabilities!));
  const named = shares.flat().filter((share) => share > 0);
  const none = Math.min(0.001, ...named.map((share) => share / 5));
  return shares.map((own) => summingToOne(own.map((share) => Math.max(LEAST, share || none))));
}

function summingToOne(values: number[]) {
  const sum = values.reduce((a, b) => a + b, 0);
  return values.map((value) => value / sum);
}

export function logit(p: number): number {
  return Math.log(p / (1 - p));
}

/** The state whose probability a yes/no question asks for. */
export function trueStateOf({ type, states = [] }: FitChild): number {
  return type === 'Boolean' ? Math.max(0, trueStateIndex(states)) : Math.min(1, states.length - 1);
}

export function caseKey(config: ElicitationCase, factors: FitFactor[]): string {
  return JSON.stringify(factors.map(({ id }) => String(entryOf(config, id))));
}

/** Answers that speak of one case and differ; `differ` compares two of them. */
export function contradictions(
  answers: FitAnswer[],
  factors: FitFactor[],
  differ: (a: FitAnswer, b: FitAnswer) => boolean,
): { message: string; answers: string[] }[] {
  const cases = new Map<string, FitAnswer[]>();
  for (const answer of answers) {
    const key = caseKey(answer.config, factors);
    cases.set(key, [...(cases.get(key) ?? []), answer]);
  }
  return [...cases.values()]
    .filter((same) => same.some((answer) => differ(same[0], answer)))
    .map((same) => ({
      message: `There are ${same.length} different answers for one case: ${caseWords(same[0].config, factors)}.`,
      answers: same.map(({ id }) => id),
    }));
}

export function caseWords(config: ElicitationCase, factors: FitFactor[]): string {
  const words = factors.map(
    (factor) => `${nameOf(factor)} is ${valueWords(factor, entryOf(config, factor.id))}`,
  );
  return words.join(', ') || 'in general';
}

/** What a person calls the factor. */
export function nameOf({ id, name }: Pick<FitFactor, 'id' | 'name'>): string {
  return name || id;
}

/** What a person calls the factor's value. */
export function valueWords({ states = [], labels }: FitFactor, value: FactorValue | undefined): string {
  return labels?.[states.findIndex((state) => String(state) === String(value))] ?? String(value);
}

/** The factors that an answer moves away from their reference. */
export function movedFactors(config: ElicitationCase, factors: FitFactor[]): FitFactor[] {
  return factors.filter(({ id, reference }) => String(entryOf(config, id)) !== String(reference));
}
