/*
 * Draws a posterior at full size, with the prior as a second series where one can be drawn. The
 * prior's expression is evaluated over the range the chart covers, and its curve is turned into
 * bins and a picture like any other series. Whether that series is empty also decides the
 * posterior's own label and the prior's entry in the legend, so chart and legend change together
 * when the curve arrives.
 */
import { makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { LawPicture } from '../../../common/document/resultTypes';
import { piecesOf } from '../../../common/results/lawPicture';
import { marginalBins } from '../../../common/results/marginalBins';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { plainLawExpression } from '../../kit/text/lawText';
import { useLawCurve } from '../../tables/laws/engineEvaluation';
import { CompactMarginalChart } from '../../widgets/charts/CompactMarginalChart';
import { fullRange } from '../../widgets/charts/chartAxis';
import type { ChartFrame, ChartSeries } from '../../widgets/charts/marginalChartScales';
import type { NodeChartInput } from '../../widgets/charts/nodeChartInput';
import { ChartNotes } from './ChartNotes';
import { parameterLegendItems } from './parameterLegend';

const WIDTH = 600;
/**
 * The band's mark in the legend is this same colour, 58, 96, 196 in decimal, at low opacity.
 * Change both together, or the legend's line and band drift apart.
 */
const POSTERIOR = '#3A60C4';
/**
 * Used for the prior's series and for its mark in the legend, so that the two match.
 */
const PRIOR = '#8a8a8a';

const useStyles = makeStyles({
  column: { display: 'flex', flexDirection: 'column', gap: '4px', maxWidth: `${WIDTH}px` },
  legend: { display: 'flex', flexWrap: 'wrap', gap: '4px 18px', margin: 0, padding: 0, listStyle: 'none' },
  item: { display: 'flex', alignItems: 'center', gap: '6px' },
  mark: { flexShrink: 0, width: '16px', height: '2px', background: POSTERIOR },
});

/** How a legend's mark differs from the posterior's line. */
const MARKS: Record<string, object> = {
  prior: { background: PRIOR },
  median: { width: 2, height: 10, background: '#BA7517' },
  band: { width: 14, height: 9, background: 'rgba(58, 96, 196, 0.18)' },
  point: { width: 6, height: 6, borderRadius: '50%' },
};

interface ParameterDetailChartProps {
  input: NodeChartInput;
  /** The law of the node before the data. */
  prior?: string;
  overlay: { median?: number; band?: readonly [number, number] };
  /** Names the picture when it is saved. */
  baseName: string;
  frame: ChartFrame | null;
  /** Of the band: "95%". */
  level: string;
}

/** A learned figure in full: its distribution after the data, and before them where that is a plain law. */
export function ParameterDetailChart({
  input,
  prior,
  overlay,
  baseName,
  frame,
  level,
}: ParameterDetailChartProps) {
  const styles = useStyles();
  // The prior is evaluated over the frame if there is one, else over the full range of the
  // posterior's picture, so that both curves cover the same stretch of the axis.
  const priorSeries = usePriorSeries(
    prior,
    ...(frame ? ([frame.lo, frame.hi] as const) : fullRange([input.picture])),
  );
  // A key loses its trailing digits before its mark is looked up, so "point2" would take the mark
  // of "point". A key that MARKS does not hold keeps the plain posterior line.
  const items = parameterLegendItems({
    ...overlay,
    level,
    prior: priorSeries.length > 0,
    points: input.picture.points.map(([x, mass]) => ({ x, mass })),
  });
  return (
    <div className={styles.column}>
      <ChartImageMenu baseName={baseName} maxWidth={WIDTH}>
        <CompactMarginalChart
          input={input}
          width={WIDTH}
          height={210}
          compact={false}
          overlay={overlay}
          series={priorSeries}
          focusLabel={priorSeries.length ? 'After the data' : undefined}
          frame={frame ?? undefined}
        />
      </ChartImageMenu>
      <ChartNotes frame={frame} input={input} />
      <ul className={styles.legend}>
        {items.map(({ key, label }) => (
          <li key={key} className={styles.item}>
            <span className={styles.mark} style={MARKS[key.replace(/\d+$/, '')]} />
            {label}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * One shared array, so that the series keep their identity when one unusable curve follows
 * another.
 */
const NONE: ChartSeries[] = [];

/** The prior as a further distribution of the chart; none until the engine has drawn it. */
function usePriorSeries(expression: string | undefined, lo: number, hi: number): ChartSeries[] {
  // A missing expression or one that is not a plain law leads to a null request. The hook below is
  // still called then, because React needs the same hooks on each render.
  const law = plainLawExpression(expression ?? '');
  const { curve } = useLawCurve(law ? { expression: law } : null, [lo, hi]);
  return useMemo(() => {
    // Pieces lie between neighbouring points, so a curve with fewer than two has none to turn into
    // bins.
    if (!curve?.points || curve.points.length < 2) return NONE;
    const picture: LawPicture = { points: [], curve: curve.points };
    // Each piece of the curve becomes a labelled range such as "0 - 1", with its share of the
    // probability as the value; the bins are made from these.
    const ranges = piecesOf(picture).map(({ from, to, share }) => ({
      label: `${from} - ${to}`,
      value: share,
    }));
    const bins = marginalBins(ranges)!.bins;
    return [{ key: 'prior', label: 'Before the data (prior)', color: PRIOR, bins, picture }];
  }, [curve]);
}
