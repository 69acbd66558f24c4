/*
 * Draws the curves of a node's cases on one shared axis, above a key that names them. The cases'
 * figures settle the axis first; then a probe per case fetches its law's curve over the axis range
 * and hands it up into the `series` state, keyed by question. The drawing reads that state back,
 * so it fills in curve by curve as results come. Lines and key entries take colour and dash from
 * the same case, which is how a reader matches them. As long as the figures give no range there is
 * no axis, and a sentence stands in place of the chart.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Fragment, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { clamp, type Scale } from '../../kit/charts/scales';
import { MutedText } from '../../kit/text/MutedText';
import { type LawCurveSeries, useLawCurve } from '../../tables/laws/engineEvaluation';
import type { DrawnLaw } from '../../tables/laws/LawShapePreview';
import { useInk } from '../../widgets/charts/useInk';
import { partHeadings } from '../answers/partHeadings';
import { questionLabel } from '../fit/answerVerdicts';
import type { AnswersFit } from '../fit/elicitationClient';
import { formatThreeSignificant } from '../record/answerTexts';
import type { ElicitationQuestion } from '../record/questionCases';
import { questionColour } from './answerColours';
import { countAxis, linearAxis, logAxis } from './chartAxes';
import { type CaseCurve, caseCurves, fittedCurvesRange } from './fittedCurves';
import { perDecade } from './typicalTails';

/**
 * The number of points asked for in each case's curve.
 */
const CURVE_POINTS = 160;
/**
 * In pixels of the drawing: `side` is taken off twice, left and right, and the ticks' labels stand
 * in the space below the base line.
 */
const MARGIN = { side: 12, top: 6, bottom: 18 };

const useStyles = makeStyles({
  root: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
  chart: { display: 'block' },
  tick: { fontSize: '12px', fill: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  base: { stroke: 'var(--colorNeutralStroke1)' },
  key: { listStyle: 'none', margin: 0, padding: 0, display: 'flex', flexDirection: 'column', gap: '1px' },
  heading: {
    padding: '6px 4px 2px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    textTransform: 'uppercase',
    letterSpacing: '0.06em',
    color: 'var(--colorNeutralForeground3)',
  },
  entry: { display: 'flex', alignItems: 'center', gap: '8px', padding: '2px 4px', borderRadius: '3px' },
  current: { background: 'var(--colorBrandBackground2)', fontWeight: 600 },
  number: { minWidth: '16px', textAlign: 'right', fontVariantNumeric: 'tabular-nums' },
  label: { flexGrow: 1, minWidth: 0, overflowWrap: 'anywhere' },
  figure: { fontVariantNumeric: 'tabular-nums' },
});

interface FittedCurvesChartProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  fit: AnswersFit | undefined;
  plan: ElicitationQuestion[];
  /** The question whose curve stands out. */
  current: string | undefined;
  /**
   * A wish rather than a promise: the axis falls back to a plain one when the range doesn't begin
   * above zero.
   */
  log: boolean;
}

/** What the fitted table has for every case, as curves on one scale. */
export function FittedCurvesChart({
  network,
  node,
  record,
  fit,
  plan,
  current,
  log,
}: FittedCurvesChartProps) {
  const styles = useStyles();
  const [frame, width] = useMeasuredWidth();
  const cases = useMemo(() => caseCurves(record, plan, fit), [record, plan, fit]);
  const axis = useMemo(() => {
    // The figures of all cases go into one range, since curves can be compared by eye only when
    // they share a scale.
    const range = fittedCurvesRange(
      cases.map(({ figures }) => figures),
      log,
    );
    if (!range) return undefined;
    // Zero and negative values have no logarithm. From here on `axis.isLog` is what the children
    // go by, not the `log` property.
    const isLog = log && range[0] > 0;
    // A node of whole numbers gets the axis for counts. The logarithmic axis takes the range
    // alone; the other two are also given 4.
    const plainAxis = node.configuration.type === 'IntegerInterval' ? countAxis : linearAxis;
    return { ...(isLog ? logAxis(...range) : plainAxis(...range, 4)), isLog };
  }, [cases, log, node.configuration.type]);
  // Entries are added or replaced but not removed when a case goes. That does no harm to the
  // drawing, which looks up the keys of the present cases and passes over the rest.
  const [series, setSeries] = useState<Record<string, LawCurveSeries | undefined>>({});
  // The identity must stay the same between drawings, because the probes' effects depend on it.
  // Returning `now` itself for a curve that is already held lets React skip the update; a fresh
  // object each time would draw everything again for nothing.
  const keep = useCallback(
    (id: string, curve: LawCurveSeries | undefined) =>
      setSeries((now) => (entryOf(now, id) === curve ? now : { ...now, [id]: curve })),
    [],
  );
  return (
    <div ref={frame} className={styles.root}>
      {!axis && <MutedText>The curves appear here as the answers come in and the table is fitted.</MutedText>}
      {axis && (
        <>
          {cases.map(({ question, law }) => (
            <CurveSeriesProbe
              key={question.key}
              id={question.key}
              law={law}
              range={axis.range}
              log={axis.isLog}
              onSeries={keep}
            />
          ))}
          <Curves node={node} cases={cases} axis={axis} series={series} current={current} width={width} />
          <CurvesKey network={network} record={record} cases={cases} current={current} />
          <MutedText>
            Each case’s curve in the table, on one scale, numbered as the questions are; the figure is its
            typical value. Solid: fitted through the expert’s answer. Dashed: inferred from the other answers,
            not yet asked.
          </MutedText>
        </>
      )}
    </div>
  );
}

/**
 * Gives a ref to attach and the width of that element's content, kept up to date as it is resized.
 * 424 serves until the observer first reports. The effect runs once, after mounting, so the
 * element must be there from the first drawing on: the root `div` is, even when there is no axis
 * yet.
 */
function useMeasuredWidth() {
  const frame = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(424);
  useEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => setWidth(contentRect.width));
    observer.observe(frame.current!);
    return () => observer.disconnect();
  }, []);
  return [frame, width] as const;
}

interface CurveSeriesProbeProps {
  id: string;
  law: DrawnLaw;
  range: readonly [number, number];
  log: boolean;
  onSeries(id: string, series: LawCurveSeries | undefined): void;
}

/** Draws nothing: fetches a law's curve and hands it over. */
function CurveSeriesProbe({ id, law, range, log, onSeries }: CurveSeriesProbeProps) {
  // A hook can't be called in a loop whose length changes, so each case has a component of its own
  // to call it from.
  const { status, curve, series } = useLawCurve(law, range, CURVE_POINTS, log ? 'log' : undefined);
  // The series is a new object at each drawing; the curve that it is made of is not.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // The last curve stays until the new one is there.
    if (status !== 'pending') onSeries(id, series ?? undefined);
  }, [id, status, curve, onSeries]);
  return null;
}

interface CurvesProps {
  node: Node;
  cases: CaseCurve[];
  axis: Scale & { isLog: boolean };
  series: Record<string, LawCurveSeries | undefined>;
  current: string | undefined;
  /** Of the place that the chart has. */
  width: number;
}

function Curves({ node, cases, axis, series, current, width }: CurvesProps) {
  const styles = useStyles();
  const ink = useInk();
  // The whole drawing is held between 260 and 600 wide, margins included. A place of 424 leaves
  // 424 - 24 = 400 for the plot; one of 900 leaves 600 - 24 = 576.
  const plotWidth = Math.round(clamp(width, 260, 600)) - 2 * MARGIN.side;
  // A plot 500 wide is 180 high. One of 400 would come to 144 and is raised to 150; one of 576
  // would come to 207 and is cut to 200.
  const plotHeight = Math.round(clamp(plotWidth * 0.36, 150, 200));
  const base = MARGIN.top + plotHeight - 6;
  const [low, high] = axis.range;
  // A case whose curve hasn't come yet has no entry and so no points. Such cases, and those with a
  // single point in the range, are left out here because a line needs two; the count in the
  // drawing's label is therefore of curves shown, not of cases.
  const drawn = cases
    .map((each) => ({
      ...each,
      points: perDecade(entryOf(series, each.question.key)?.points ?? [], axis.isLog).filter(
        ({ x }) => x >= low && x <= high && (!axis.isLog || x > 0),
      ),
    }))
    .filter(({ points }) => points.length > 1);
  // An infinite height must not become the peak, or every finite one would be divided down to
  // zero. `placeY` then cuts an infinite height to the peak, so it reaches the top of the plot.
  const heights = drawn.flatMap(({ points }) => points.map(({ y }) => y)).filter(Number.isFinite);
  // One peak for all curves keeps their heights comparable. The tiny starting value keeps the
  // division in `placeY` away from zero when there are no heights or all are zero.
  const peak = heights.reduce((most, y) => Math.max(most, y), 1e-300);
  const placeX = (x: number) => MARGIN.side + axis.to(x) * plotWidth;
  // With a plot 150 high the base is at 150: height zero lies there, the peak at 150 - 132 = 18,
  // and half the peak at 84.
  const placeY = (y: number) => base - (Math.max(0, Math.min(y, peak)) / peak) * (base - MARGIN.top - 12);
  const path = (points: { x: number; y: number }[]) =>
    points.map(({ x, y }) => `${placeX(x).toFixed(1)},${placeY(y).toFixed(1)}`).join(' ');
  // Looked up among the drawn curves, so it is undefined while the current question's curve is
  // still on its way. The others are drawn first and this one last, since later SVG elements cover
  // earlier ones.
  const now = drawn.find(({ question }) => question.key === current);
  const name = `${drawn.length} fitted curves of ${node.name}, one per case`;
  return (
    <svg
      role="img"
      aria-label={now ? `${name}; the current question’s is bold` : name}
      width={plotWidth + 2 * MARGIN.side}
      height={plotHeight + MARGIN.top + MARGIN.bottom}
      className={styles.chart}
    >
      {drawn
        .filter((each) => each !== now)
        .map(({ question, index, points, inferred }) => (
          <polyline
            key={question.key}
            points={path(points)}
            fill="none"
            stroke={ink(questionColour(index))}
            strokeWidth={1.75}
            strokeDasharray={inferred ? '6 4' : undefined}
            opacity={0.9}
          />
        ))}
      {now && (
        <>
          <polygon
            points={`${placeX(now.points[0].x)},${base} ${path(now.points)} ${placeX(now.points.at(-1)!.x)},${base}`}
            fill={ink(questionColour(now.index))}
            opacity={0.14}
          />
          <polyline
            points={path(now.points)}
            fill="none"
            stroke={ink(questionColour(now.index))}
            strokeWidth={3}
            strokeDasharray={now.inferred ? '7 4' : undefined}
          />
        </>
      )}
      <line x1={MARGIN.side} x2={MARGIN.side + plotWidth} y1={base} y2={base} className={styles.base} />
      {axis.ticks
        .filter(({ value }) => value >= low && value <= high)
        .map(({ value, label }) => (
          <text
            key={value}
            x={placeX(value)}
            y={base + 18}
            textAnchor={tickAnchor(placeX(value) - MARGIN.side, plotWidth)}
            className={styles.tick}
          >
            {label}
          </text>
        ))}
    </svg>
  );
}

/** A label at an edge doesn't stand over it. */
function tickAnchor(place: number, width: number) {
  // Within 4 pixels of an end the label starts or ends at its tick; centred there, half of it
  // would reach past the plot.
  if (place <= 4) return 'start';
  return place >= width - 4 ? 'end' : 'middle';
}

interface CurvesKeyProps {
  network: Network;
  record: ElicitationRecord;
  cases: CaseCurve[];
  current: string | undefined;
}

function CurvesKey({ network, record, cases, current }: CurvesKeyProps) {
  const styles = useStyles();
  const ink = useInk();
  // One heading per place in `cases`, read back by the same position below. An empty one means
  // that the entry follows on under the heading before it.
  const headings = partHeadings(
    network,
    record,
    cases.map(({ question }) => question),
  );
  // Lists all cases, also those whose curve isn't drawn. Number and colour come from the case's
  // own `index` and not from its position in this list, so they agree with the lines in the chart.
  return (
    <ol aria-label="Key" className={styles.key}>
      {cases.map(({ question, index, figures, inferred }, i) => {
        const isCurrent = question.key === current;
        return (
          <Fragment key={question.key}>
            {headings[i] && <li className={styles.heading}>{headings[i]}</li>}
            <li className={mergeClasses(styles.entry, isCurrent && styles.current)}>
              <span className={styles.number}>{index + 1}</span>
              <svg aria-hidden width={24} height={8}>
                <line
                  x1={0}
                  x2={24}
                  y1={4}
                  y2={4}
                  stroke={ink(questionColour(index))}
                  strokeWidth={isCurrent ? 4 : 2.5}
                  strokeDasharray={inferred ? '5 3' : undefined}
                />
              </svg>
              <span className={styles.label}>{questionLabel(network, record, question)}</span>
              <span className={styles.figure}>
                {figures.typical !== undefined && formatThreeSignificant(figures.typical)}
              </span>
              {inferred && <i>inferred</i>}
            </li>
          </Fragment>
        );
      })}
    </ol>
  );
}
