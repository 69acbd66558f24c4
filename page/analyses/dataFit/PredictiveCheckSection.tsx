/*
 * Tabulates statistics of the data beside the range that the same statistics take when the network
 * is right, with a p for each. The figures arrive finished in the report; what is added here is
 * their formatting, the bold type for a small p and a mark on those that are exact.
 */
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { figureText, fitPValueText, intervalText } from '../../widgets/charts/figureFormats';

interface PredictiveCheckSectionProps {
  /**
   * `statistic` is the React key of a table row, so each name should occur once in the list.
   */
  checks: FitCheckReport['checks'];
  /**
   * Changes just the explanation above the table: a dynamic network is judged by its forecast
   * scores, others by replicate data sets. The columns are the same for both.
   */
  isDynamic: boolean;
}

/** Figures of the data beside the same figures of what the network makes. */
export function PredictiveCheckSection({ checks, isDynamic }: PredictiveCheckSectionProps) {
  const styles = useTableStyles();
  // A p strictly below 0.05 is set in bold, so 0.049 is and 0.05 isn't. The test uses the number
  // itself and not its printed form, which might round to the limit.
  return (
    <AnalysisSection
      title="Posterior predictive check"
      note={
        isDynamic
          ? 'Each statistic of the values’ one-step-ahead normal scores against its range when the network is right. A small p (two-sided) says it is not: scores that follow one another mean the step misses something in time; too wide or too narrow a spread means its forecasts are too sure or not sure enough.'
          : 'Each statistic of the data against the same statistic of the replicate data sets. A small p (two-sided) says the network seldom makes data like these in that respect.'
      }
      copy={{
        what: 'the predictive check',
        // Being a function, it builds the text when it is called and not on every render. It adds
        // the median, which the table leaves out, and omits the `exact` mark; values must follow
        // the order of the headings.
        tsv: () =>
          tsvFromRows(
            ['statistic', 'data', 'replicates 2.5%', 'median', '97.5%', 'p'],
            checks.map(({ statistic, observed, lo, median, hi, p }) => [
              statistic,
              observed,
              lo,
              median,
              hi,
              p,
            ]),
          ),
      }}
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>Statistic</th>
              <th align="right">Data</th>
              <th align="right">Replicates (95%)</th>
              <th align="right">p</th>
            </tr>
          </thead>
          <tbody>
            {checks.map(({ statistic, observed, lo, hi, p, exact }) => (
              <tr key={statistic}>
                <td>{statistic}</td>
                <td align="right">{figureText(observed)}</td>
                <td align="right">{intervalText({ lo, hi })}</td>
                <td align="right">
                  <span style={{ fontWeight: p < 0.05 ? 600 : undefined }}>{fitPValueText(p)}</span>
                  {exact && (
                    <ExactMark tip="Exact: this statistic's distribution in the replicates is known in closed form, averaged over the particles - not counted among replicate data sets" />
                  )}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}
