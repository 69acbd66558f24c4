/*
 * Shows what can be known about the data before learning: diagnostics, pairwise plots and a
 * ranking of candidate regressors. The diagnostics arrive as finished findings, while the plots
 * are fetched on request and held by `usePairwiseReport`, which also remembers the columns and
 * rows they were made from. The ranking sends a spec widened to the numeric candidates, and the
 * chosen shortlist goes back into the form through `change`. Both requests start from `makeSpec`,
 * so they need a form that is complete enough to give a spec.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { LightbulbRegular, ScanDashRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ConstructFinding, PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import { grouped } from '../../../common/text/countTexts';
import { fetchPairwise } from '../../engine/routes/constructRoutes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import type { DependencyCoefficient } from '../../widgets/charts/chartNumbers';
import { ConstructDiagnostics } from '../data/ConstructDiagnostics';
import { columnOutline, looksLikeRowId } from '../data/columnProfile';
import { PairwiseDataView } from '../pairwise/PairwiseDataView';
import { reportAtPlaces } from '../pairwise/rowPlaces';
import type { RegressionColumns } from './regressionColumns';
import { outcomeName } from './regressionSpec';
import type { RegressionStepProps } from './regressionStep';
import { learnedTable } from './rowsLearned';
import { SuggestRegressorsDialog } from './SuggestRegressorsDialog';
import { LARGE_DATA_ROWS } from './useRegressionChecks';

/** With fewer there is nothing to choose from. */
const FEWEST_TO_RANK = 3;

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

interface RegressionChecksStepProps extends RegressionStepProps {
  /** As the user sees them, also those not learned from. */
  allRows: readonly string[][];
  /**
   * Null means there is no result to show, whereas an empty list means the checks ran and found
   * nothing.
   */
  findings: ConstructFinding[] | null;
  /** Throws while something is missing. */
  makeSpec(): GlmSpec;
  /** The checks of large data were asked for. */
  isWanted: boolean;
  onWanted(): void;
}

/** What the data look like pair by pair, and what the engine finds odd, before anything is learned. */
export function RegressionChecksStep(props: RegressionChecksStepProps) {
  const { form, columns, table, change, findings, makeSpec, isWanted, onWanted } = props;
  const styles = useStyles();
  const [coefficient, setCoefficient] = useState<DependencyCoefficient>('pearson');
  const [isRanking, setRanking] = useState(false);
  const { report, isStale, plotting, error, plot } = usePairwiseReport(props);
  const { covariates, factors } = columns;
  // Without inputs a report made earlier is hidden but not discarded, so ticking an input shows it
  // again, with the warning if it is outdated.
  const hasInputs = covariates.length > 0 || factors.length > 0;
  const { length: rowCount } = table.rows;
  // Counts unticked columns too, since the ranking is there to choose among them. With two such
  // columns the button is absent; with three it appears.
  const ranked = numericColumns(columns, table);
  return (
    <div className={styles.step}>
      {hasInputs && !isWanted && rowCount >= LARGE_DATA_ROWS && (
        <div className={styles.row}>
          <Button size="small" onClick={onWanted}>
            Check these inputs
          </Button>
          <MutedText>
            On {grouped(rowCount)} rows the checks (diagnostics, standardisation) run when you ask; after the
            first, they follow your changes.
          </MutedText>
        </div>
      )}
      {!hasInputs && <div>Tick the inputs to include; the plots and checks use the ticked inputs.</div>}
      <div className={styles.row}>
        <AppTooltip
          content="Before building the network: each regressor with the outcome and with each other (Pearson, Spearman, mutual information), the scatter-plot matrix, regressors that are nearly copies of each other, and the rows a classical fit flags as outliers or influential."
          relationship="description"
        >
          <Button
            size="small"
            icon={plotting ? <Spinner size="extra-tiny" /> : <ScanDashRegular />}
            disabled={plotting || !hasInputs}
            onClick={plot}
          >
            {report ? 'Plot the data again' : 'Plot the data pair by pair'}
          </Button>
        </AppTooltip>
        {ranked.length >= FEWEST_TO_RANK && (
          <AppTooltip
            content="Many candidate regressors? Rank every numeric column by its link to the outcome, set aside near-copies, and tick a shortlist to use. A suggestion: you change any tick before using it, and the ones left out keep their values."
            relationship="description"
          >
            <Button size="small" icon={<LightbulbRegular />} onClick={() => setRanking(true)}>
              Suggest regressors…
            </Button>
          </AppTooltip>
        )}
        {(findings ? !findings.length : !rowCount) && <ConstructDiagnostics findings={findings} />}
      </div>
      {!!findings?.length && <ConstructDiagnostics findings={findings} />}
      {error && <div className={styles.error}>{error}</div>}
      {report && isStale && (
        <WarningText>
          The data or the columns have changed since these plots were made — plot again.
        </WarningText>
      )}
      {report && hasInputs && (
        <PairwiseDataView
          report={report}
          coefficient={coefficient}
          onCoefficient={setCoefficient}
          fileBase={`${outcomeName(form, columns) || 'regression'}-data`}
          showClassical
        />
      )}
      {isRanking && (
        <SuggestRegressorsDialog
          onClose={() => setRanking(false)}
          fetchReport={() => fetchPairwise('glm', specOfAll(makeSpec(), ranked, props))}
          onApply={(chosen, all) =>
            change({
              unused: [
                ...columns.unused.filter((name) => !all.includes(name)),
                ...all.filter((name) => !chosen.includes(name)),
              ],
              factors: columns.allFactors,
              limitNote: undefined,
            })
          }
        />
      )}
    </div>
  );
}

/** The plots, and whether they still show the data and the columns as they are. */
function usePairwiseReport({ form, columns, table, allRows, makeSpec }: RegressionChecksStepProps) {
  // Report, key and rows are set in one go, so a report can't be judged against the key of another
  // one.
  const [made, setMade] = useState<{ report: PairwiseDataReport; key: string; rows: string[][] }>();
  const [plotting, setPlotting] = useState(false);
  const [error, setError] = useState('');
  const { outcome, trials, trialsEach, exposure, covariates, factors, family, levels } = columns;
  // Compared as text, because the lists are new objects after each change even when their content
  // is the same. Ticking another covariate or changing the link alters the key; changing a prior
  // does not, so the plots then stay valid. Factors count by name and effect alone.
  const key = JSON.stringify([
    ...[outcome, trials, trialsEach, exposure, covariates, family, form.link, levels],
    factors.map(({ name, effect }) => [name, effect]),
  ]);
  // The button is disabled while `plotting` is true, which keeps a second request from starting
  // and overtaking the first.
  const plot = async () => {
    setPlotting(true);
    setError('');
    try {
      // Stands inside the `try` because it throws while something is missing; its message is then
      // shown like that of a failed request.
      const spec = makeSpec();
      const { rows } = learnedTable(columns, table);
      // Maps each row object to its place in the user's table. The report knows just the learned
      // rows: if the middle one of three rows is not learned from, `places` becomes [0, 2], and
      // the plots can refer to the rows the user sees.
      const placeOf = new Map(allRows.map((row, i) => [row, i]));
      const report = await fetchPairwise('glm', spec);
      // Relies on the learned rows being the same array objects as in `allRows`; a copy would have
      // no place, and the `!` would hide that from the type checker.
      const places = rows.map((row) => placeOf.get(row)!);
      // Key and rows are those from when the plot was requested. If the user edits something
      // during the wait, the report is marked as outdated as soon as it arrives.
      setMade({ report: reportAtPlaces(report, places), key, rows: table.rows });
    } catch (problem) {
      // The earlier report is kept, so a failed attempt does not take away plots already on
      // screen.
      setError((problem as Error).message);
    } finally {
      setPlotting(false);
    }
  };
  // Rows are compared by reference, which is cheap on large tables but requires that the array is
  // replaced, not altered in place, when data change.
  const isStale = !!made && (made.key !== key || made.rows !== table.rows);
  return { report: made?.report, isStale, plotting, error, plot };
}

/** The columns of numbers without a blank that are neither groups nor names of the rows, ticked or not. */
function numericColumns(
  { candidates, factors }: RegressionColumns,
  table: RegressionStepProps['table'],
): string[] {
  // Each test removes columns whose numbers would mislead a ranking: a factor's codes name groups,
  // and a row id merely counts the rows.
  return candidates.filter((name) => {
    if (factors.some((factor) => factor.name === name)) return false;
    const outline = columnOutline(table, name);
    return !outline.label && !looksLikeRowId(outline, table.rows.length) && outline.isWhole;
  });
}

/** The regression with all these columns as regressors, to see how each goes with the outcome. */
function specOfAll(spec: GlmSpec, names: string[], { columns, table }: RegressionStepProps): GlmSpec {
  // Positions are looked up once and then used for every row. With names at positions 2 and 4,
  // each `x` holds the cells 2 and 4 in that order, matching `covariates`.
  const places = names.map((name) => table.columns.indexOf(name));
  // Must yield the same rows in the same order as the spec, because `rows[i]` below supplies the
  // regressors for the outcome in `spec.rows[i]`.
  const { rows } = learnedTable(columns, table);
  // Both settings belong to the regression as ticked. They are dropped so that the ranking covers
  // the whole list of names.
  const { leftOut: _left, selection: _selection, ...rest } = spec;
  return {
    ...rest,
    covariates: names,
    rows: spec.rows.map((row, i) => ({
      ...row,
      x: places.map((column) => numberOrNull(rows[i][column]) ?? 0),
    })),
  };
}
