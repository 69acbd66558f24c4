import type { ElicitationFitRequest, FitFactor, FitTerm } from '../../common/routes/elicitationRouteTypes';
import type { Parts } from './design';
import { nameOf, valueWords } from './expertAnswers';
import { HAZARDS } from './jointRules';
import { numberText } from './writing';

/** What brings a yes/no node about by itself, and how likely. */
export interface Cause {
  /** None for all that is no factor. */
  factor?: FitFactor;
  /** The state in which the factor is a cause. */
  state: string;
  chance: number;
}

/** Whether each factor can bring the node about by itself: all are yes/no, and nothing ties the factors together. */
export function canBeCauses(
  { child, parents, interactions = [] }: ElicitationFitRequest,
  parts?: Parts,
): boolean {
  const happens = [child, ...parents].every(({ type }) => type === 'Boolean');
  return happens && parents.length > 0 && !interactions.length && !parts;
}

/**
 * The causes of a noisy-or (Pearl, 1988) behind effects on the odds, first all that is no factor. What lowers the node takes away a cause that is
 * usually there; nothing where more would have to go than there is.
 */
export function independentCauses(
  parents: FitFactor[],
  [usual, ...effects]: ArrayLike<number> & Iterable<number>,
): Cause[] | undefined {
  const strengths = effects.map((effect) => HAZARDS.of(usual + effect) - HAZARDS.of(usual));
  const rest = strengths.reduce((sum, strength) => sum + Math.min(0, strength), HAZARDS.of(usual));
  if (!(rest > 0)) return undefined;
  const chance = (strength: number) => -Math.expm1(-Math.abs(strength));
  const causes = parents.map((factor, i): Cause => {
    const isUsual = strengths[i] < 0;
    const state = ['False', 'True'].find((each) => (each === factor.reference) === isUsual)!;
    return { factor, state, chance: chance(strengths[i]) };
  });
  return [{ state: '', chance: chance(rest) }, ...causes];
}

export function causeTerm({ factor, state, chance }: Cause, isOpen: boolean): FitTerm {
  return {
    key: factor?.id ?? 'intercept',
    label: factor ? `${nameOf(factor)}: ${valueWords(factor, state)}` : 'Baseline',
    kind: factor ? 'effect' : 'intercept',
    value: chance,
    ...(factor && { parent: factor.id, state }),
    ...(isOpen && { identified: false }),
  };
}

export function causesExpression([rest, ...causes]: Cause[]): string {
  // A bare name would be true in the state called Yes, which need not be the second one.
  const present = causes.flatMap(({ factor, state, chance }) => [
    `${factor!.id} == "${state}"`,
    numberText(chance),
  ]);
  return `Comparative(noisyor(${[...present, numberText(rest.chance)].join(', ')}))`;
}
