/*
 * Sets the dependence of each regressor with the outcome in the data beside the range that the
 * network's replicates give, followed by what the network leaves unexplained. Bold type carries
 * the findings: a figure turns bold when the report flags it as outside its band. If some
 * regressors were left out and the caller can compare networks, one more column offers a button
 * for those that still tell something. The same rows feed the copied table, which is built on
 * request from the unformatted numbers.
 */
import { Button } from '@fluentui/react-components';
import type { DependenceBand, FitDependence } from '../../../common/routes/learningRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip, TipOnDemand } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { figureText, fitPValueText, intervalText } from '../../widgets/charts/figureFormats';

/**
 * Begins with a space because it is glued straight on to the last sentence of the main note.
 */
const LEFT_OUT_NOTE =
  ' The regressors left out of the regression are screened the same way, adjusted among themselves: one in bold still tells about what the network misses - bring it back and compare.';

interface DependenceSectionProps {
  /**
   * The regressor's name serves as the React key, so a name must not occur twice in the list.
   */
  rows: readonly FitDependence[];
  onCompareWith?(regressor: string): void;
}

/** What each regressor tells of the outcome, in the data and in what the network makes. */
export function DependenceSection({ rows, onCompareWith }: DependenceSectionProps) {
  const styles = useTableStyles();
  const hasLeftOut = rows.some(({ leftOut }) => leftOut);
  // Settles the extra column for the whole table. The heading cell depends on it and the rows get
  // the callback only when it is true, so headings and rows keep the same number of cells: seven
  // with the column, six without.
  const canCompare = hasLeftOut && !!onCompareWith;
  return (
    <AnalysisSection
      title="Data versus model"
      note={`Each regressor’s dependence with the outcome in the data, against its 95% range in the network’s replicates. The last columns ask what the network leaves unexplained: the information the regressor still shares with each row’s predictive score, against a permutation band. A curve, a threshold or an interaction the regression’s form misses shows there, even when the correlation is reproduced.${hasLeftOut ? LEFT_OUT_NOTE : ''}`}
      copy={{ what: 'data versus model', tsv: () => dependenceTsv(rows) }}
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>Regressor</th>
              <th align="right">Pearson</th>
              <th align="right">Spearman</th>
              <th align="right">MI (bits)</th>
              <th align="right">Left unexplained (bits)</th>
              <th align="right">p (Holm)</th>
              {canCompare && <th />}
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => (
              <DependenceCheckRow
                key={row.regressor}
                row={row}
                onCompareWith={canCompare ? onCompareWith : undefined}
              />
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

interface DependenceCheckRowProps {
  row: FitDependence;
  /**
   * Its presence adds the cell. The button in it also needs a regressor that was left out and
   * whose `unexplained.outside` is set, so the other rows keep an empty cell and the columns stay
   * aligned.
   */
  onCompareWith?(regressor: string): void;
}

function DependenceCheckRow({ row, onCompareWith }: DependenceCheckRowProps) {
  const { regressor, leftOut, pearson, spearman, mi, unexplained } = row;
  // One flag sets the weight of both the information figure and its adjusted p, so the two cells
  // can't disagree; undefined leaves the table's own weight in force.
  const weight = unexplained.outside ? 600 : undefined;
  return (
    <tr>
      <td>
        {regressor}
        {leftOut && <MutedText> (left out)</MutedText>}
      </td>
      <BandCell band={pearson} />
      <BandCell band={spearman} />
      <BandCell band={mi} />
      <td align="right" style={{ fontWeight: weight }}>
        {figureText(unexplained.mi)} (up to {figureText(unexplained.hi)} by chance)
      </td>
      <td align="right" style={{ fontWeight: weight }}>
        {fitPValueText(unexplained.pAdjusted)}
      </td>
      {onCompareWith && (
        <td>
          {leftOut && unexplained.outside && (
            <AppTooltip
              content={`Make a version of this regression with ${regressor} back in (its values were kept) and compare the two by their evidence, in the Analyses section.`}
              relationship="description"
            >
              <Button size="small" style={{ whiteSpace: 'nowrap' }} onClick={() => onCompareWith(regressor)}>
                Compare with it
              </Button>
            </AppTooltip>
          )}
        </td>
      )}
    </tr>
  );
}

function BandCell({ band }: { band: DependenceBand }) {
  // `outside` comes with the band and isn't worked out again here, so the bold type follows the
  // report even where rounding makes a figure look equal to a limit.
  const { data, lo, hi, median, outside } = band;
  return (
    <TipOnDemand
      content={`Data ${figureText(data)}; the network’s replicates ${intervalText(band)} (median ${figureText(median)})`}
    >
      <td align="right">
        <span style={{ fontWeight: outside ? 600 : undefined }}>{figureText(data)}</span> (
        {intervalText({ lo, hi })})
      </td>
    </TipOnDemand>
  );
}

function dependenceTsv(rows: readonly FitDependence[]) {
  // Three measures times three parts give nine headings, grouped by measure: 'Pearson data',
  // 'Pearson 2.5%', 'Pearson 97.5%', then the same for Spearman and MI.
  const measures = ['Pearson', 'Spearman', 'MI'].flatMap((name) =>
    ['data', '2.5%', '97.5%'].map((part) => `${name} ${part}`),
  );
  // Twelve columns in all: the regressor, the nine above and two more. The rows must spread data,
  // lo and hi in the same order of measures as the headings, or figures would land under the wrong
  // name.
  return tsvFromRows(
    ['regressor', ...measures, 'MI left unexplained', 'p (Holm)'],
    rows.map(({ regressor, pearson, spearman, mi, unexplained }) => [
      regressor,
      ...[pearson, spearman, mi].flatMap(({ data, lo, hi }) => [data, lo, hi]),
      unexplained.mi,
      unexplained.pAdjusted,
    ]),
  );
}
