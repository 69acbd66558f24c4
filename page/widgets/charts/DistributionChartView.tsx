/*
 * Shows a numeric node's distribution for the chosen cases, with controls for options, cases,
 * percentile cursor, saving and export. The settings live in view and change through onChange;
 * this component derives the rest on each render. The focus case supplies the number scale, the
 * summary, the interval and the cursor, while main is the case that the chart is built on. One
 * drawn case gets an overlay and a line of figures; several get extra series, markers per case and
 * a table. Saving stores the view on the node, and exporting reads the SVG that is on the page.
 */
import { Button, makeStyles, Slider } from '@fluentui/react-components';
import { useEffect, useRef, useState } from 'react';
import { binsSummary } from '../../../common/results/binsSummary';
import { percentileAt, quantileAt } from '../../../common/results/percentileReading';
import {
  distributionScale,
  formatRelativeToScale,
  percentileReadText,
  quantileReadText,
} from '../../../common/results/resultTexts';
import { chartFileBase, exportChart, type PictureFormat } from '../../kit/charts/chartExport';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { useModelStore } from '../../model/store/modelStore';
import { boundsInCases } from '../../rules/entries/valueBounds';
import { CaseStatisticsTable } from './CaseStatisticsTable';
import { CompareStrip, ExportImageMenu } from './ChartPanelControls';
import { logRange, type ValueRange } from './chartAxis';
import { DistributionOptions } from './DistributionOptions';
import { MARGINAL_CHART_LABEL, MarginalChart } from './MarginalChart';
import type { ChartOverlay } from './marginalChartScales';
import type { ChartViewProps } from './NodeChartPanel';
import {
  chartToStore,
  chartWindow,
  type DrawnCase,
  drawnResult,
  isDrawn,
  isInteger,
  type ListedCase,
} from './nodeChartView';
import { CHART_MARKER_COLORS } from './numberFormats';
import { useInk } from './useInk';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '10px', fontSize: '12px', lineHeight: '16px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px 8px' },
  figures: { display: 'flex', flexWrap: 'wrap', gap: '4px 14px', fontVariantNumeric: 'tabular-nums' },
  figure: { display: 'inline-flex', alignItems: 'center', gap: '5px' },
  mark: { width: '2px', height: '10px', borderRadius: '1px' },
  label: { color: 'var(--colorNeutralForeground3)' },
  end: { marginLeft: 'auto', display: 'inline-flex', alignItems: 'center', gap: '4px' },
  strong: { fontWeight: 600 },
  nothing: { padding: '24px 12px', textAlign: 'center', color: 'var(--colorNeutralForeground3)' },
  hint: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  slider: { width: '100%', minWidth: 0 },
});

/**
 * Drops trailing zeros: 97.50 becomes 97.5 and 50.00 becomes 50.
 */
const twoDecimals = (percent: number) => String(Number(percent.toFixed(2)));

/** A numeric node's distribution, with what the user wants to read of it. */
export function DistributionChartView(props: ChartViewProps & { focus: DrawnCase }) {
  const { network, node, listed, chosen, focus, view, onChange } = props;
  const styles = useStyles();
  const setNodeChart = useModelStore((state) => state.setNodeChart);
  const area = useRef<HTMLDivElement>(null);
  // The measured box is rendered even when no case is drawn, so its width is known before a chart
  // appears.
  const width = useWidth(area);

  // The choice may include cases that cannot be drawn. They are left out here, so the code below
  // can rely on each drawn case having what the chart needs.
  const drawn = chosen.filter(isDrawn);
  const comparing = drawn.length > 1;
  const summary = binsSummary(focus.bins, focus.statistics);
  const scale = distributionScale(summary);
  // All figures in the view share the focus case's scale, which keeps them comparable between
  // cases. A value that is not finite becomes a dash.
  const format = (value: number) => (Number.isFinite(value) ? formatRelativeToScale(value, scale, 5) : '—');
  // Falls back to the focus case, so a window and its options can be worked out even with no case
  // drawn.
  const shown = drawn.length ? drawn : [focus];
  const seen = chartWindow(view.range, shown, { ...view, integer: isInteger(node) });
  // The focus case if it is drawn, else the first drawn one. With a and b drawn and c in focus, a
  // becomes main; with none drawn it is the focus case again.
  const main = drawn.includes(focus) ? focus : (drawn[0] ?? focus);
  // Tells the options whether the values shown lie above zero. A zoomed window is judged by its
  // lower end, otherwise logRange has to find a range in the pictures.
  const positive = seen.zoomed ? seen.values[0] > 0 : !!logRange(shown.map(({ picture }) => picture));
  // A typed percentile stays when other figures or another case come.
  const chosenValue = view.percentile === undefined ? view.cursor : quantileAt(view.percentile, focus).x;
  // Takes the first finite value of the chosen one, the median and the mean, and 0 if none is, so
  // the slider and the texts below get a number.
  const cursor = [chosenValue, summary.median, summary.mean].find((value) => Number.isFinite(value)) ?? 0;
  const atCursor = percentileAt(cursor, focus);
  // A typed percentile is kept as typed rather than read back from the cursor, since several
  // percentiles can fall on the same whole number and the field would jump.
  const percentile = view.percentile ?? atCursor.pct;
  const reading = percentileReadText(atCursor.read, twoDecimals);
  // Holds the two ends in the order of view.interval; the overlay takes their positions and the
  // text their readings.
  const interval = view.interval.map((percent) => quantileAt(percent, focus));
  const intervalText = interval.map(({ read }) => quantileReadText(read, format)).join(' – ');

  // Looks up the chart by its label, which therefore has to be the one that MarginalChart puts on
  // its SVG. With no chart on the page nothing happens, and a failed export ends in a console
  // warning.
  const save = (format: PictureFormat) => {
    const picture = area.current?.querySelector(`svg[aria-label="${MARGINAL_CHART_LABEL}"]`);
    if (picture)
      exportChart(picture, chartFileBase(node.name || node.id), format).catch((error) =>
        console.warn('[chart] the picture was not saved', error),
      );
  };
  const name = (label: string, value: number, color: string) => (
    <Figure label={label} value={format(value)} color={color} />
  );
  // These match the markers by position, the first colour being skipped, so the order of the array
  // matters.
  const [, meanColor, medianColor, modeColor] = CHART_MARKER_COLORS;
  return (
    <div className={styles.panel}>
      <div className={styles.row}>
        <DistributionOptions {...props} seen={seen} positive={positive} />
        <CompareStrip listed={listed} chosen={view.cases} onChange={(cases) => onChange({ cases })} />
      </div>
      <div ref={area}>
        {drawn.length ? (
          <CasesChart
            {...{ network, node, view, drawn, main, width, percentile }}
            range={seen.zoomed ? seen.values : undefined}
            byCase={listed.length > 1}
            overlay={
              comparing
                ? undefined
                : {
                    ...(view.showStats && { mean: summary.mean, median: summary.median, mode: summary.mode }),
                    ...(view.showInterval && { band: [interval[0].x, interval[1].x] as const }),
                    ...(view.showPercentile && {
                      cursor,
                      cursorLabel: `${format(cursor)} · ${view.percentile === undefined ? reading : `${twoDecimals(view.percentile)}%`}`,
                    }),
                  }
            }
          />
        ) : (
          <div className={styles.nothing}>No cases selected — choose one or more cases above to display.</div>
        )}
      </div>
      {view.showStats && drawn.length === 1 && (
        <div className={styles.figures}>
          {name('mean', summary.mean, meanColor)}
          {name('median', summary.median, medianColor)}
          {name('mode', summary.mode, modeColor)}
          {view.showInterval && <Figure label={`P${view.interval.join('–P')}`} value={intervalText} />}
        </div>
      )}
      {view.showStats && comparing && (
        <CaseStatisticsTable
          cases={drawn}
          focusId={main.id}
          interval={view.showInterval ? view.interval : undefined}
          percentile={view.showPercentile ? percentile : undefined}
          format={format}
        />
      )}
      {view.showPercentile && drawn.length > 0 && (
        <CursorControls
          {...{ focus, drawn, cursor, percentile, reading, format, onChange }}
          whole={isInteger(node)}
        />
      )}
      <div className={styles.row}>
        <Button
          size="small"
          onClick={() => setNodeChart(node.id, chartToStore(view, cursor, seen), network.id)}
        >
          Save chart settings
        </Button>
        <ExportImageMenu onExport={save} />
        <span className={styles.hint}>
          Save keeps this whole view (settings + zoom) on the node; Export downloads it as SVG or PNG
        </span>
      </div>
    </div>
  );
}

/** The width of an element, as far as it can hold a chart. */
function useWidth(element: { current: HTMLElement | null }) {
  // Used for the first render, before the observer has reported a size.
  const [width, setWidth] = useState(560);
  useEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => {
      // Widths of 120 or less are ignored and the last good one stays, for instance while the pane
      // is collapsed. Rounding avoids a new render for a change of a fraction: 640.2 and 640.4
      // both give 640.
      if (contentRect.width > 120) setWidth(Math.round(contentRect.width));
    });
    // Effects run after the element is attached, so the ref is set by then, provided the caller
    // renders it from the start.
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/**
 * The coloured mark ties a figure to its line in the chart, and is left out when no colour is
 * given.
 */
function Figure({ label, value, color }: { label: string; value: string; color?: string }) {
  const styles = useStyles();
  const ink = useInk();
  return (
    <span className={styles.figure}>
      {color && <span className={styles.mark} style={{ background: ink(color) }} />}
      <span className={styles.label}>{label}</span>
      <span className={styles.strong}>{value}</span>
    </span>
  );
}

interface CasesChartProps extends Pick<ChartViewProps, 'network' | 'node' | 'view'> {
  /** The cases can be told apart only by their own colours. */
  byCase: boolean;
  drawn: readonly DrawnCase[];
  /**
   * Has to be the same object as one in drawn, since it is taken out of the extra series by
   * identity; a copy would be drawn twice.
   */
  main: DrawnCase;
  width: number;
  /**
   * In a comparison each case gets a marker where it reaches this percentile, so the markers stand
   * at different values.
   */
  percentile: number;
  /** Chosen by the user. */
  range?: ValueRange;
  /**
   * Left undefined in a comparison, where the figures of one case would be mistaken for those of
   * all.
   */
  overlay?: ChartOverlay;
}

function CasesChart({
  network,
  node,
  view,
  byCase,
  drawn,
  main,
  width,
  percentile,
  range,
  overlay,
}: CasesChartProps) {
  const comparing = drawn.length > 1;
  // The node's own colour, or the brand blue, applies when the node has a single listed case;
  // otherwise the case's colour wins, so that it matches its pill.
  const { color = BRAND_BLUE, filled } = node.chart ?? {};
  const dataSets = useModelStore(({ model }) => model.dataSets);
  // Only the data sets of drawn cases count for the bounds, so a case that is not shown does not
  // affect the axis.
  const drawnCases = dataSets.filter(({ id }) => drawn.some((each) => each.id === id));
  const bounds = boundsInCases(network, node, drawnCases);
  // The height is 0.62 of the width, held between 300 and 520: a width of 560 gives 347, 400 gives
  // 300 and 1000 gives 520.
  return (
    <MarginalChart
      {...drawnResult(main)}
      mode={view.type}
      orientation={view.orientation}
      filled={filled}
      logX={view.logX}
      logY={view.logY}
      range={range}
      integer={isInteger(node)}
      color={byCase ? main.color : color}
      width={width}
      height={Math.max(300, Math.min(520, Math.round(0.62 * width)))}
      hover
      caption={node.name}
      axisMin={bounds?.min ?? undefined}
      axisMax={bounds?.max ?? undefined}
      overlay={overlay}
      series={
        comparing
          ? drawn
              .filter((each) => each !== main)
              .map((each) => ({ ...drawnResult(each), key: each.id, label: each.id, color: each.color }))
          : undefined
      }
      focusLabel={comparing && view.showLegend ? main.id : undefined}
      caseMarkers={
        comparing && view.showPercentile
          ? drawn.map((each) => ({ color: each.color, value: quantileAt(percentile, each).x }))
          : undefined
      }
    />
  );
}

/** The slider moves in steps of its own, as the kit marks every step that it is given. */
const SLIDER_STEPS = 1000;

interface CursorControlsProps extends Pick<ChartViewProps, 'focus' | 'onChange'> {
  drawn: readonly ListedCase[];
  cursor: number;
  /**
   * Typed by the user or read at the cursor, and shown for all drawn cases alike.
   */
  percentile: number;
  /**
   * The probability at the cursor as finished text, used when a single case is drawn.
   */
  reading: string;
  /** Only whole numbers have a probability. */
  whole: boolean;
  format(value: number): string;
}

/** Moves the cursor by its value or its percentile, and says what the cases read there. */
function CursorControls({
  focus,
  drawn,
  cursor,
  percentile,
  reading,
  whole,
  format,
  onChange,
}: CursorControlsProps) {
  const styles = useStyles();
  const ink = useInk();
  const comparing = drawn.length > 1;
  // The slider covers the range of the focus case even when several are drawn. The caller passes a
  // focus case that has bins.
  const { vmin, vmax } = focus.bins!;
  // The bins of whole numbers reach half a unit beyond the first and the last.
  const [from, to] = whole ? [Math.ceil(vmin), Math.floor(vmax)] : [vmin, vmax];
  // A range of a single value would give 0 and a division by it below, so 1 stands in.
  const width = to - from || 1;
  // For whole numbers one step is one unit: from 2 to 6 there are 4 steps, and step 3 gives 2 + 3
  // × 4 / 4 = 5. Otherwise the range is split into 1000 parts, so step 200 between 0 and 50 gives
  // 10.
  const steps = whole ? width : SLIDER_STEPS;
  // Moving the slider has to clear the percentile, because a typed one takes precedence over the
  // cursor and would hold it in place. Typed percentiles are held between 0 and 100, and the
  // cursor then follows from the focus case.
  return (
    <div>
      <div className={styles.row}>
        <span className={styles.strong}>{comparing ? 'Percentile' : 'Value cursor'}</span>
        {!comparing && <Figure label="value" value={format(cursor)} />}
        <span className={styles.end}>
          <span className={styles.label}>go to percentile</span>
          <CommitNumberField
            ariaLabel="Percentile of the cursor"
            value={Number(twoDecimals(percentile))}
            onCommit={(typed) => onChange({ percentile: Math.min(100, Math.max(0, typed)) })}
          />
          %
        </span>
      </div>
      <Slider
        size="small"
        className={styles.slider}
        aria-label="Value of the cursor"
        max={steps}
        value={(steps * (cursor - from)) / width}
        onChange={(_, { value }) =>
          onChange({ cursor: from + (value * width) / steps, percentile: undefined })
        }
      />
      {comparing ? (
        <div className={styles.figures}>
          <span className={styles.label}>{`P${twoDecimals(percentile)} →`}</span>
          {drawn.map((each) => (
            <span
              key={each.id}
              className={each === focus ? styles.strong : undefined}
              style={{ color: ink(each.color) }}
            >
              {each.id} {quantileReadText(quantileAt(percentile, each).read, format)}
            </span>
          ))}
        </div>
      ) : (
        <div>{`at ${format(cursor)} → P(X ≤ ${format(cursor)}) = ${reading}`}</div>
      )}
    </div>
  );
}
