/*
 * Picks out the diagnostics of a dynamic run that hold numbers and marks the steps where they
 * leave their bounds. The residuals of a node are compared with one fixed bound on both sides, the
 * joint measure of a step with the lower and upper bound of that same step. Both paths find their
 * steps through one helper, which passes over gaps.
 */
import type { Network } from '../../../common/document/documentTypes';
import type { DbnResidual, DbnSurprise } from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult } from '../../../common/document/resultTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { RESIDUAL_BOUND } from '../charts/seriesCharts';

/** "reading": of the observed values; "state": the changes entering the variable. */
export interface ResidualCheck {
  node: string;
  name: string;
  kind: 'reading' | 'state';
  residual: DbnResidual;
  /** Steps beyond the 95% lines, from 0. */
  outside: number[];
}

/** How surprising all readings of a step were together. */
export interface NisCheck extends DbnSurprise {
  dof: (number | null)[];
  /** Steps out of their range, from 0. */
  outside: number[];
  /** The bounds hold only roughly. */
  approximateBounds: boolean;
}

export function collectResidualChecks(
  result: DbnResult,
  { nodes }: Network,
): { residuals: ResidualCheck[]; nis: NisCheck | null } {
  const residuals = nodes.flatMap(({ id, name }) => {
    const { observationResidual, stateDisturbance } = entryOf(result.nodes, id) ?? {};
    const checks: ['reading' | 'state', DbnResidual | undefined][] = [
      ['reading', observationResidual],
      ['state', stateDisturbance],
    ];
    return checks.flatMap(([kind, residual]): ResidualCheck[] => {
      // A series without a single finite value gives no check, so a node adds none, one or two
      // entries.
      if (!residual?.standardised?.some(isFiniteNumber)) return [];
      const outside = stepsWhere(residual.standardised, (value) => Math.abs(value) > RESIDUAL_BOUND);
      return [{ node: id, name: name || id, kind, residual, outside }];
    });
  });
  return { residuals, nis: nisCheck(result) };
}

function nisCheck({ nis, route }: DbnResult): NisCheck | null {
  if (!nis?.value?.some(isFiniteNumber)) return null;
  const { value, dof = [], lower, upper, exact } = nis;
  // A bound that is missing at a step is not tested: 9 against an upper bound of 7 is outside even
  // without a lower one.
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

function stepsWhere(values: (number | null)[], test: (value: number, step: number) => boolean): number[] {
  // Positions count in the full series: with a bound of 2, [null, 3, 0.5] gives [1], not [0].
  return values.flatMap((value, step) => (isFiniteNumber(value) && test(value, step) ? [step] : []));
}
