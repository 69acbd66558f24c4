/*
 * Draws the results of several cases of one node together, so that they can be compared on one
 * scale. For a continuous node, `overlaidCases` sorts the cases into observed markers, plotted
 * distributions and missing results, and the component then chooses between a chart, a plain list
 * and a hint to calculate. Any other node gets bars of its state probabilities. Cases without a
 * result are listed by name under whatever else is drawn.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { memo, useMemo } from 'react';
import type { NodeChartSettings } from '../../../common/document/documentTypes';
import { SOFT_OBSERVATION } from '../../../common/document/readFinding';
import { marginalBins } from '../../../common/results/marginalBins';
import { resultPicture } from '../../../common/results/resultPicture';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import type { ValueBounds } from '../../rules/entries/valueBounds';
import { MarginalChart } from '../../widgets/charts/MarginalChart';
import type { ChartSeries, MarginalChartProps } from '../../widgets/charts/marginalChartScales';
import { chartLook } from '../../widgets/charts/nodeChartInput';
import { StateProbabilityBars } from '../../widgets/charts/StateProbabilityBars';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import type { CanvasNodeCase } from '../network/canvasProjection';

/**
 * `smoothCurve` and `curveShape` are not named again below: they reach `resultPicture` through the
 * rest spread in `overlaidCases`.
 */
type OverlaidCase = Pick<
  CanvasNodeCase,
  | 'id'
  | 'color'
  | 'failed'
  | 'observed'
  | 'rawMarginals'
  | 'numbers'
  | 'smoothCurve'
  | 'curveShape'
  | 'summaryStatistics'
>;

interface CaseOverlayChartProps {
  cases: readonly OverlaidCase[];
  continuous: boolean;
  integer: boolean;
  chart?: NodeChartSettings;
  axisBounds?: ValueBounds;
  width: number;
  height?: number;
}

const useStyles = makeStyles({
  column: { display: 'flex', flexDirection: 'column', gap: '2px', fontSize: '11px', lineHeight: '15px' },
  missing: { marginTop: '4px' },
  line: { display: 'flex', alignItems: 'center', gap: '5px', minWidth: 0 },
  name: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  note: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '3px',
    flexShrink: 0,
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
  failed: { color: 'var(--colorStatusDangerForeground1)' },
});

/** The results of several cases of one node in one chart. */
export const CaseOverlayChart = memo(function CaseOverlayChart(props: CaseOverlayChartProps) {
  const { cases, continuous, width, height = 84 } = props;
  const styles = useStyles();
  const ink = useInk();
  // A redraw that starts in a hook of this component keeps the same props object, so the bins and
  // pictures are not worked out again.
  const drawn = useMemo(() => (props.continuous ? overlaidCases(props) : null), [props]);
  if (!continuous || !drawn) return <StateProbabilityBars cases={cases.map(barsOf)} />;

  const { chart, markers, missing } = drawn;
  // Is `false` when nothing is missing. React draws nothing for that, and the test for the hint
  // below relies on it too.
  const missingList = missing.length > 0 && <MissingCases cases={missing} />;
  if (chart)
    return (
      <>
        <MarginalChart {...chart} width={width} height={height} compact hover />
        {missingList && <div className={styles.missing}>{missingList}</div>}
      </>
    );
  // Reached with no cases at all, or when the cases have marginals from which no picture could be
  // made.
  if (!markers.length && !missingList)
    return <span className={styles.note}>Calculate to see distributions</span>;
  // Without a distribution there is no axis to put markers on, so observed values are written out
  // as text.
  return (
    <div className={styles.column}>
      {markers.map(({ id, value, color }) => (
        <span key={id} className={styles.line}>
          <span style={{ color: ink(color) }}>◆</span>
          {value}
        </span>
      ))}
      {missingList}
    </div>
  );
});

const barsOf = ({ id, color, rawMarginals }: OverlaidCase) => ({ id, color, marginals: rawMarginals });

/**
 * A long case name is cut with an ellipsis; the tooltip gives it in full, with the reason why
 * there is no result.
 */
function MissingCases({ cases }: { cases: readonly OverlaidCase[] }) {
  const styles = useStyles();
  return (
    <div className={styles.column}>
      {cases.map(({ id, color, failed }) => (
        <DelayedTooltip key={id} content={`${id}: ${failed ? 'calculation failed' : 'not calculated'}`}>
          <span className={styles.line}>
            <ColorSwatch color={color} size={7} />
            <span className={styles.name}>{id}</span>
            {failed ? (
              <span className={mergeClasses(styles.note, styles.failed)}>
                <WarningRegular aria-hidden />
                failed
              </span>
            ) : (
              <span className={styles.note}>not calculated</span>
            )}
          </span>
        </DelayedTooltip>
      ))}
    </div>
  );
}

/** What the chart draws of the cases, all on one scale; no chart when none has a distribution. */
export function overlaidCases({ cases, integer, chart = {}, axisBounds }: CaseOverlayChartProps) {
  // A case observed at a plain number becomes a marker and is not plotted, even if it has
  // marginals. With one case observed at 4, one calculated and one not calculated, the outcome is
  // one marker, one series and one missing case.
  const markers = cases.flatMap(({ id, color, observed }) => {
    const value = observedNumber(observed);
    return value === null ? [] : [{ id, color, value }];
  });
  // Cases observed as a range or a likelihood stay here, so their distribution is drawn like that
  // of an unobserved case.
  const others = cases.filter(({ observed }) => observedNumber(observed) === null);
  const missing = others.filter(({ rawMarginals }) => !rawMarginals?.length);
  // A case that has marginals but yields no bins or picture is dropped quietly: it is neither
  // plotted nor listed as missing.
  const plotted = others.flatMap(({ id, color, rawMarginals, ...each }): ChartSeries[] => {
    // The bins come from `numbers` when the case has them, while the picture is given the
    // marginals as its result values.
    const bins = marginalBins(each.numbers ?? rawMarginals, integer)?.bins;
    const picture = bins && resultPicture({ resultValues: rawMarginals!, ...each }, integer);
    return picture
      ? [{ key: id, label: id, color, picture, bins, summaryStatistics: each.summaryStatistics }]
      : [];
  });
  // Leaving `chart` out is what makes the component fall back to text.
  if (!plotted.length) return { markers, missing };

  // The first plotted case becomes the chart's own data and the others its series, so the order of
  // `cases` decides which one leads. `key` is taken off because the chart's props are spread into
  // JSX, where React keeps that name for itself.
  const [{ key: _, ...main }, ...series] = plotted;
  // Later entries win: the node's chart settings go over the leading case, and the fields after
  // them over both. The leading case is labelled only when there are others to tell it from. Open
  // bounds may be null, which `??` turns into undefined.
  const drawn: Omit<MarginalChartProps, 'width' | 'height'> = {
    ...main,
    ...chartLook(chart),
    integer,
    series,
    focusLabel: series.length ? main.label : undefined,
    observed: markers,
    axisMin: axisBounds?.min ?? undefined,
    axisMax: axisBounds?.max ?? undefined,
  };
  return { markers, missing, chart: drawn };
}

/** Only a plain number has a place on the axis, not a range or a likelihood. */
function observedNumber(observed: OverlaidCase['observed']): number | null {
  // Blank text needs its own test, since `Number('')` is 0 and would put a marker at zero.
  if (observed === null || observed === SOFT_OBSERVATION || !String(observed).trim()) return null;
  // '3.5' gives 3.5. Text that is not a number gives NaN, and 'Infinity' is not finite; both end
  // as null.
  const value = Number(observed);
  return Number.isFinite(value) ? value : null;
}
