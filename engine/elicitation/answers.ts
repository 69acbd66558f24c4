import { trueStateIndex } from '../../common/document/booleanStates';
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

/** Nothing that an expert says is certain: an answer of 0 or 1 stands for one in a thousand. */
const CERTAIN = 0.001;
const LEAST = 1e-7;

/** Probabilities above 0 that sum to 1. */
export function openShares(probabilities: number[]): number[] {
  const sum = probabilities.reduce((a, b) => a + b, 0);
  const open = probabilities.map((share) => (share > 0 ? Math.max(LEAST, share / sum) : CERTAIN));
  const whole = open.reduce((a, b) => a + b, 0);
  return open.map((share) => share / whole);
}

/** The weight of an answer about probabilities; a stated range says it better than a word. */
export function shareWeight(answer: FitAnswer, shares: number[], trueState: number): number {
  const [low, high] = (answer.range ?? []).map((share) => logit(Math.min(0.999, Math.max(0.001, share))));
  if (!(high > low)) return weightOf(answer);
  const p = Math.min(0.999, Math.max(0.001, shares[trueState]));
  return (3.29 / (high - low)) ** 2 / (p * (1 - p));
}

export function logit(p: number): number {
  return Math.log(p / (1 - p));
}

/** The state whose probability a yes/no question asks for. */
export function trueStateOf({ type, states = [] }: FitChild): number {
  return type === 'Boolean' ? Math.max(0, trueStateIndex(states)) : Math.min(1, states.length - 1);
}

export function caseKey(config: ElicitationCase, factors: FitFactor[]): string {
  return JSON.stringify(factors.map(({ id }) => String(config[id])));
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
  const words = factors.map((factor) => `${nameOf(factor)} is ${valueWords(factor, config[factor.id])}`);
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
  return factors.filter(({ id, reference }) => String(config[id]) !== String(reference));
}
