/*
 * Renders the classical estimates of a series: failures first, then the parameter table, the
 * likelihood line, the optional tests and the seasonal decomposition. Everything is read from one
 * fit object and no state is kept, so an optional part appears exactly when its field is filled.
 * The copied table and the drawn one are built separately from the same params, so a column
 * changed in one does not follow in the other.
 */
import type { ReactNode } from 'react';
import type { SeriesClassicalFit } from '../../../common/routes/seriesReportTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { capitalised } from '../../learning/results/fittedModelText';
import { fourSignificant, pValueText } from '../../widgets/charts/figureFormats';

/** The same series by maximum likelihood or least squares. */
export function ClassicalFitSection({ fit }: { fit: SeriesClassicalFit }) {
  // The coverage is a fraction and is shown below as a whole percentage: 0.912 reads as 91%.
  const { params, failures, logLik, n, aic, oneStepCoverage, ljungBox, ljungBoxSquared } = fit;
  // A function, so the rows are built when it is called and not at each render. It keeps the t and
  // p columns even when the drawn table drops them.
  const table = () =>
    tsvFromRows(
      ['parameter', 'estimate', 'standard error', 't', 'p'],
      params.map(({ name, estimate, se, t, p }) => [
        name,
        fourSignificant(estimate),
        fourSignificant(se),
        fourSignificant(t),
        pValueText(p),
      ]),
    );
  // Each failure text is its own React key, so the texts must differ, and the full stop is added
  // here, so they should come without one. With no params the table is left out whole, which
  // spares the reader a head without rows.
  return (
    <AnalysisSection
      title="Classical fit"
      copy={{ what: 'the classical estimates', tsv: table }}
      note={`${methodText(fit)}. The classical bands fix the parameters at their estimates, so on short series they are narrower than the Bayesian ones, which carry the parameters’ uncertainty.`}
    >
      {failures.map((text) => (
        <MutedText key={text}>{capitalised(text)}.</MutedText>
      ))}
      {params.length > 0 && <ParameterEstimates params={params} />}
      <div>
        Log-likelihood {fourSignificant(logLik)} on {n} values · AIC {fourSignificant(aic)}
        {isFiniteNumber(oneStepCoverage) &&
          ` · ${Math.round(100 * oneStepCoverage)}% of the values inside their one-step 90% band`}
      </div>
      {ljungBoxSquared && (
        <TestResult
          p={ljungBoxSquared.p}
          found="volatility the model has not captured is left in the errors."
          nothing="no volatility clustering left in the errors."
        >
          Ljung-Box test of the squared errors: p = {pValueText(ljungBoxSquared.p)}
        </TestResult>
      )}
      {fit.decomposition && <Decomposition of={fit.decomposition} />}
      {ljungBox && (
        <TestResult
          p={ljungBox.p}
          found="the errors are autocorrelated: the model has missed some structure (a higher order, a trend, a season?)."
          nothing="no sign of autocorrelation left in the errors."
        >
          Ljung-Box test of the one-step errors: Q = {fourSignificant(ljungBox.q)} on {ljungBox.df} degrees of
          freedom ({ljungBox.lags} lags), p = {pValueText(ljungBox.p)}
        </TestResult>
      )}
    </AnalysisSection>
  );
}

/** "Exponential smoothing — the same as … with smoothing weight α = 0.3" */
function methodText({ method, equivalent, alpha }: SeriesClassicalFit) {
  // A missing or empty equivalent adds nothing, not even the dash.
  const same = equivalent ? ` — the same as ${equivalent}` : '';
  // Compared with undefined because a weight of 0 is a value to print; a plain truth test would
  // drop it.
  const weight = alpha === undefined ? '' : ` with smoothing weight α = ${fourSignificant(alpha)}`;
  return capitalised(method) + same + weight;
}

/**
 * Draws one row for each parameter. The name is the row's key, so it must be unique within the
 * fit.
 */
function ParameterEstimates({ params }: Pick<SeriesClassicalFit, 'params'>) {
  const styles = useTableStyles();
  // One finite p is enough to give all rows both the t and the p column; without any, both go.
  // Head and body read this same flag, which keeps the cells under their headings.
  const isTested = params.some(({ p }) => isFiniteNumber(p));
  return (
    <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
      <table ref={alignFigures} className={styles.table}>
        <thead>
          <tr>
            <th>parameter</th>
            <th align="right">estimate</th>
            <th align="right">standard error</th>
            {isTested && (
              <>
                <th align="right">t</th>
                <th align="right">p</th>
              </>
            )}
          </tr>
        </thead>
        <tbody>
          {params.map(({ name, estimate, se, t, p }) => (
            <tr key={name}>
              <td>{name}</td>
              <td align="right">{fourSignificant(estimate)}</td>
              <td align="right">{fourSignificant(se)}</td>
              {isTested && (
                <>
                  <td align="right">{fourSignificant(t)}</td>
                  <td align="right">{pValueText(p)}</td>
                </>
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * Lays the effects out across the page in a single row, with the positions counted from 1: four
 * effects give columns 1 to 4. The index can serve as the key because a column is nothing more
 * than its position.
 */
function Decomposition({ of }: { of: NonNullable<SeriesClassicalFit['decomposition']> }) {
  const styles = useTableStyles();
  // The multiplicative flag changes the wording alone, and the numbers are printed as they come.
  // So 1.1 means 1.1 times the trend when it is set, and 1.1 added to the trend when it is not.
  const { method, multiplicative, effects } = of;
  return (
    <>
      <div>
        Classical decomposition ({method.toLowerCase()}): each position’s seasonal{' '}
        {multiplicative ? 'factor (× the trend)' : 'effect (+ the trend)'}.
      </div>
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>position</th>
              {effects.map((_, i) => (
                <th key={i} align="right">
                  {i + 1}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            <tr>
              <td>{multiplicative ? 'factor' : 'effect'}</td>
              {effects.map((effect, i) => (
                <td key={i} align="right">
                  {fourSignificant(effect)}
                </td>
              ))}
            </tr>
          </tbody>
        </table>
      </div>
    </>
  );
}

interface TestResultProps {
  /**
   * Held against 0.05 strictly, so a p of exactly 0.05 counts as nothing found.
   */
  p: number;
  /** What a small p says, and a large one. */
  found: string;
  nothing: string;
  children: ReactNode;
}

/**
 * Puts the verdict after the test's own figures, which come in as children. A p of 0.03 shows the
 * found text as a warning; 0.2 shows the other text plainly.
 */
function TestResult({ p, found, nothing, children }: TestResultProps) {
  return (
    <div>
      {children} — {p < 0.05 ? <WarningText>{found}</WarningText> : nothing}
    </div>
  );
}
