import { useEffect, useRef, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ConstructDescription } from '../../../common/routes/learningRouteTypes';
import { describeConstruct } from '../../engine/routes/constructRoutes';
import type { RegressionColumns } from './regressionColumns';
import type { RegressionForm } from './regressionForm';

/** So long must the form rest before the engine is asked, in milliseconds. */
const DELAY = 2000;

/** From so many rows on the engine is asked only when the user wants it. */
export const LARGE_DATA_ROWS = 10_000;

interface CheckedState {
  form: RegressionForm;
  columns: RegressionColumns;
  table: DataTable;
  /** Throws while something is missing. */
  makeSpec(): GlmSpec;
  /** Nothing is asked meanwhile. */
  busy: boolean;
  /** The user wants the checks of large data too. */
  isWanted: boolean;
}

type Checks = Pick<ConstructDescription, 'diagnostics' | 'standardisation'>;

/** What the engine finds odd about the regression, a moment after each change; null while it does not know. */
export function useRegressionChecks(state: CheckedState): Checks | null {
  const { form, columns, table, busy, isWanted } = state;
  const { covariates, factors } = columns;
  const [checked, setChecked] = useState<{ key: string; rows: DataTable['rows']; checks: Checks }>();
  const makeSpec = useRef(state.makeSpec);
  makeSpec.current = state.makeSpec;
  const { rows } = table;
  const isLarge = rows.length >= LARGE_DATA_ROWS && !isWanted;
  const hasInputs = covariates.length > 0 || factors.length > 0;
  const isAsked = hasInputs && !isLarge;
  // All that changes the answer; the data go by the identity of their rows.
  const key = JSON.stringify([
    ...[columns.family, form.link, form.intercept, form.standardise, form.selection, form.coefficients],
    ...[columns.outcome, columns.trials, columns.trialsEach, columns.exposure, columns.levels],
    ...[covariates, factors],
  ]);
  useEffect(() => {
    if (!isAsked || busy) return;
    const stop = new AbortController();
    const timer = setTimeout(async () => {
      try {
        const checks = await describeConstruct('glm', makeSpec.current(), { signal: stop.signal });
        if (!stop.signal.aborted) setChecked({ key, rows, checks });
      } catch {
        if (!stop.signal.aborted) setChecked(undefined);
      }
    }, DELAY);
    return () => {
      clearTimeout(timer);
      stop.abort();
    };
  }, [isAsked, busy, key, rows]);
  if (!isAsked || !checked) return null;
  // What was found stays until the next answer has come, but not the figures that belong to each covariate.
  const isCurrent = checked.key === key && checked.rows === rows;
  return isCurrent ? checked.checks : { diagnostics: checked.checks.diagnostics };
}
