import type { Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { RESIDUAL_BOUND } from '../charts/seriesCharts';

type Figures = (number | null | undefined)[];

/** What a model leaves unexplained at each step. */
export interface Residual {
  standardised: Figures;
  mean?: Figures;
  sd?: Figures;
  exact?: boolean;
}

/** "reading": of the observed values; "state": the changes entering the variable. */
export interface ResidualCheck {
  node: string;
  name: string;
  kind: 'reading' | 'state';
  residual: Residual;
  /** Steps beyond the 95% lines, from 0. */
  outside: number[];
}

/** How surprising all readings of a step were together. */
export interface NisCheck {
  value: Figures;
  /** How many readings each step had. */
  dof: Figures;
  lower?: Figures;
  upper?: Figures;
  exact?: boolean;
  outside: number[];
  /** The bounds hold only roughly. */
  approximateBounds: boolean;
}

export function collectResidualChecks(
  result: DbnResult,
  { nodes }: Network,
): { residuals: ResidualCheck[]; nis: NisCheck | null } {
  const residuals = nodes.flatMap(({ id, name }) => {
    const { observationResidual, stateDisturbance } = result.nodes?.[id] ?? {};
    const checks = [
      ['reading', observationResidual],
      ['state', stateDisturbance],
    ] as ['reading' | 'state', Residual | undefined][];
    return checks.flatMap(([kind, residual]): ResidualCheck[] => {
      if (!residual?.standardised?.some(isFiniteNumber)) return [];
      const outside = stepsWhere(residual.standardised, (value) => Math.abs(value) > RESIDUAL_BOUND);
      return [{ node: id, name: name || id, kind, residual, outside }];
    });
  });
  return { residuals, nis: nisCheck(result) };
}

function nisCheck({ nis, route }: DbnResult): NisCheck | null {
  const given = nis as (Partial<NisCheck> & Pick<NisCheck, 'value'>) | undefined;
  if (!given?.value?.some(isFiniteNumber)) return null;
  const { value, dof = [], lower, upper, exact } = given;
  const isBeyond = (x: number, step: number) => {
    const [low, high] = [lower?.[step], upper?.[step]];
    return (isFiniteNumber(high) && x > high) || (isFiniteNumber(low) && x < low);
  };
  return {
    value,
    dof,
    lower,
    upper,
    exact,
    outside: stepsWhere(value, isBeyond),
    approximateBounds: !!route?.startsWith('sequential') && dof.some((count) => (count ?? 0) > 1),
  };
}

function stepsWhere(values: Figures, test: (value: number, step: number) => boolean): number[] {
  return values.flatMap((value, step) => (isFiniteNumber(value) && test(value, step) ? [step] : []));
}
