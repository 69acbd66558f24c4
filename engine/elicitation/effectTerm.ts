import type { EffectKind, FitTerm } from '../../common/routes/elicitationRouteTypes';
import type { Column } from './design';

/** What an effect says per step of its factor, by the factor's shape. */
const BY_SHAPE: Record<string, EffectKind> = { log: 'perDoubling', linear: 'perUnit', loglog: 'elasticity' };

/** A column's coefficient for people. `plain`: what its effect is without a shape; what shifts a value always does. */
export function effectTerm(
  { key, label, parent, state, intercept, shape = 'piecewise' }: Column,
  value: number,
  isOpen: boolean,
  plain: EffectKind,
): FitTerm {
  const kind = plain === 'shift' ? plain : (BY_SHAPE[shape] ?? plain);
  const isFactor = kind !== 'shift' && kind !== 'elasticity';
  return {
    key,
    label,
    kind: intercept ? 'intercept' : 'effect',
    value,
    ...(!intercept && { effect: { kind, value: isFactor ? Math.exp(value) : value } }),
    ...(parent && { parent }),
    ...(state !== undefined && { state }),
    ...(isOpen && { identified: false }),
  };
}

/** The same for log-odds against the first state: one list of coefficients for each other state. */
export function oddsTerms(
  columns: Column[],
  coefficients: ArrayLike<number>[],
  isOpen: boolean[],
  trueState: number,
  states: string[],
): FitTerm[] {
  // With two states the odds need no name, unless they are those against the state that is asked about.
  const isNamed = states.length > 2 || trueState !== 1;
  return coefficients.flatMap((effects, s) =>
    columns.map((column, i) => {
      const key = isNamed ? `${column.key}@${states[s + 1]}` : column.key;
      return effectTerm({ ...column, key }, effects[i], isOpen[i], 'oddsRatio');
    }),
  );
}
