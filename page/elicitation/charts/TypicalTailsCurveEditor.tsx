/*
 * Shows an answer's three values as markers on the fitted curve of their case and lets the pointer
 * place and drag them. The component holds no copy of the answer: it computes a new value, passes
 * it to `onChange` and draws what comes back in `value`. A rough curve and the values settle the
 * axis, and only then can the exact curve be fetched over the axis range. The drag state freezes
 * the axis for as long as a marker is held. Positions are in units of the `viewBox`, so pointer
 * positions on the screen are converted before use.
 */
import { makeStyles } from '@fluentui/react-components';
import { type MouseEvent, type SVGAttributes, useRef, useState } from 'react';
import { clamp } from '../../kit/charts/scales';
import { MutedText } from '../../kit/text/MutedText';
import { useLawCurve } from '../../tables/laws/engineEvaluation';
import type { DrawnLaw } from '../../tables/laws/LawShapePreview';
import { useInk } from '../../widgets/charts/useInk';
import { formatThreeSignificant } from '../record/answerTexts';
import { ANSWER_COLOUR, BASELINE_COLOUR, FITTED_BAND, FITTED_COLOUR } from './answerColours';
import {
  markerForClick,
  numbersOf,
  perDecade,
  type TailMarker,
  type TailsAxis,
  type TypicalTails,
  typicalTailsAxis,
  withMarker,
} from './typicalTails';

/**
 * Units of the `viewBox`, not pixels: the picture shrinks with its place. The plot runs from 16 to
 * 544 across and from 14 down to 160, so it is 528 by 146.
 */
const WIDTH = 560;
const HEIGHT = 200;
const LEFT = 16;
const RIGHT = 544;
const TOP = 14;
const BASE = 160;
/** Of "1 in 10 below". */
const LABEL_ROOM = 68;
const TAIL_COLOUR = '#B4501E';
const INFERRED_BAND = 'rgba(47,111,224,0.07)';

/** In the order in which they are drawn. */
const MARKERS: Record<TailMarker, string> = {
  low10: '1 in 10 below',
  high10: '1 in 10 above',
  typical: 'typical',
};

const LEGENDS = {
  fitted: 'Fitted: the table’s curve for this case, through all the answers',
  near: 'Fitted: the table’s curve for this case, as near to the answers as it comes',
  inferred: 'Inferred: the table’s curve for this case, from the other answers (not yet answered)',
};

const useStyles = makeStyles({
  root: { display: 'flex', flexDirection: 'column', gap: '4px', fontSize: '12px', lineHeight: '16px' },
  picture: {
    display: 'block',
    width: '100%',
    maxWidth: `${WIDTH}px`,
    fontSize: '10px',
    fill: 'var(--colorNeutralForeground3)',
    userSelect: 'none',
    touchAction: 'none',
  },
  still: { pointerEvents: 'none' },
  axis: { stroke: 'var(--colorNeutralStroke1)' },
  prompt: { fontSize: '12px' },
  marker: { cursor: 'ew-resize' },
  // The line is there before the curve: the fields below must not move away from under the pointer.
  legend: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    height: '16px',
    whiteSpace: 'nowrap',
    '& > span': { overflow: 'hidden', textOverflow: 'ellipsis' },
  },
});

interface TypicalTailsCurveEditorProps {
  value: TypicalTails;
  /** Of the fitted table's curve for the case. */
  law?: DrawnLaw;
  /** An inferred curve comes from the other answers alone; a near one could not take on all three values. */
  curveKind?: keyof typeof LEGENDS;
  /** Shown while there is nothing else to scale by. */
  bounds?: readonly [number, number];
  /**
   * Asks for a logarithmic axis; whether there is one is read from `axis.isLog`.
   */
  log?: boolean;
  /** The values are whole numbers. */
  isCount?: boolean;
  /** `final` once the pointer has let go. */
  onChange(value: TypicalTails, final: boolean): void;
  /** The question. */
  label: string;
  /**
   * Also helps to scale the axis when it isn't shown, as long as the answer itself has fewer than
   * two numbers.
   */
  baseline?: TypicalTails;
  showBaseline?: boolean;
  /** The 1-in-100 value as the expert said it and as the table has it. */
  tail?: { stated?: number; fitted?: number };
}

/** The three values of an answer, placed and dragged on the curve of their case. */
export function TypicalTailsCurveEditor(props: TypicalTailsCurveEditorProps) {
  const { value, law, curveKind = 'fitted', bounds, log = false, isCount, onChange, label } = props;
  const { baseline, showBaseline, tail } = props;
  const styles = useStyles();
  const ink = useInk();
  const svg = useRef<SVGSVGElement>(null);
  // The axis is kept from the moment of pressing. Otherwise it would be worked out again from each
  // dragged value, and the scale would shift under the pointer. `moved` tells a drag from a mere
  // press.
  const [drag, setDrag] = useState<{ marker: TailMarker; axis: TailsAxis; moved: boolean }>();
  const isInferred = curveKind === 'inferred';

  const own = numbersOf(value);
  // One number gives a place but no width to scale by, so the baseline's numbers join in until the
  // answer has two. A baseline that is shown must fit on the axis too.
  const values = showBaseline || own.length < 2 ? [...own, ...numbersOf(baseline)] : own;
  // A single value at or below zero rules the logarithm out. With no values yet the test passes,
  // and `log` alone decides.
  const asksLog = log && values.every((each) => each > 0);
  const rough = perDecade(useRoughCurve(law, asksLog), asksLog);
  const axis =
    drag?.axis ?? typicalTailsAxis({ values, curve: rough, inferred: isInferred, bounds, log, isCount });
  // Needs the settled range, hence this second request after the rough one. Until it is answered
  // the rough curve is drawn in its place.
  const exact = useLawCurve(law, axis.range, 240, axis.isLog ? 'log' : undefined).series?.points;
  const [low, high] = axis.range;
  // Points outside the axis must go: `placeX` holds every position within the plot, so they would
  // pile up into an upright line at its edge.
  const curve = (exact ? perDecade(exact, axis.isLog) : rough).filter(({ x }) => x >= low && x <= high);

  const placeX = (x: number) => LEFT + clamp(axis.to(x), 0, 1) * (RIGHT - LEFT);
  // Turns a pointer position into a value, to four significant digits. If the picture is 280
  // pixels wide, a pointer 70 pixels from its left edge is at 70 * 560 / 280 = 140, which is (140
  // - 16) / 528 = 0.235 of the way along the axis. Outside the plot, the nearest end counts.
  const valueAt = ({ clientX }: MouseEvent) => {
    const box = svg.current!.getBoundingClientRect();
    const x = clamp(((clientX - box.left) * WIDTH) / box.width, LEFT, RIGHT);
    const found = Number(axis.from((x - LEFT) / (RIGHT - LEFT)).toPrecision(4));
    return isCount ? Math.round(found) : found;
  };
  // A click is complete in itself, so it is reported as final at once. `markerForClick` picks
  // which of the three values it sets.
  const place = (event: MouseEvent) => {
    const x = valueAt(event);
    onChange(withMarker(value, markerForClick(value, x), x), true);
  };
  return (
    <div className={styles.root}>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set can't be a drawing */}
      <svg
        ref={svg}
        viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
        role="group"
        aria-label={label}
        className={styles.picture}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the boxes beside the picture take the values by keyboard */}
        <rect
          x={LEFT}
          y={TOP}
          width={RIGHT - LEFT}
          height={BASE - TOP}
          fill="transparent"
          cursor="crosshair"
          onClick={place}
        />
        <g className={styles.still}>
          <Curve points={curve} placeX={placeX} isInferred={isInferred} />
          <line x1={LEFT} x2={RIGHT} y1={BASE} y2={BASE} className={styles.axis} />
          {axis.ticks
            .filter(({ value: at }) => at >= low && at <= high)
            .map(({ value: at, label }) => (
              <text key={at} x={placeX(at)} y={BASE + 18} textAnchor="middle">
                {label}
              </text>
            ))}
          {showBaseline && baseline && <BaselineMarkers baseline={baseline} placeX={placeX} />}
          {tail && <TailMarkers tail={tail} axis={axis} placeX={placeX} />}
        </g>
        {(Object.keys(MARKERS) as TailMarker[]).map((marker) => {
          // A value not given yet has no marker to drag; it is placed by a click on the plot.
          const x = value[marker];
          if (x === undefined) return null;
          return (
            <g
              key={marker}
              data-marker={marker}
              className={styles.marker}
              onPointerDown={(event) => {
                // Only the main button starts a drag, not the one that opens a menu.
                if (event.button !== 0) return;
                // With the pointer captured, its moves and its release keep coming to this marker
                // even when it runs ahead of it or leaves the picture.
                event.currentTarget.setPointerCapture(event.pointerId);
                setDrag({ marker, axis, moved: false });
              }}
              onPointerMove={(event) => {
                // Moves also arrive when the pointer merely passes over a marker; without a drag
                // of this very marker they mean nothing.
                if (drag?.marker !== marker) return;
                // Each move builds on the latest `value`, so the owner has to pass the unfinished
                // values back in for the marker to follow the pointer.
                onChange(withMarker(value, marker, valueAt(event)), false);
                if (!drag.moved) setDrag({ ...drag, moved: true });
              }}
              onPointerUp={(event) => {
                // A press without a move reports nothing. It would otherwise replace the value by
                // the one under the pointer, which can be some units off the marker's middle.
                if (drag?.moved) onChange(withMarker(value, marker, valueAt(event)), true);
                // Lets go of the frozen axis, which is now worked out afresh from the new values.
                setDrag(undefined);
              }}
              onPointerCancel={() => setDrag(undefined)}
            >
              <Marker marker={marker} x={placeX(x)} typicalX={placeX(value.typical ?? x)} figure={x} />
            </g>
          );
        })}
        {value.typical === undefined && (
          <text
            x={WIDTH / 2}
            y={(TOP + BASE) / 2}
            textAnchor="middle"
            className={`${styles.still} ${styles.prompt}`}
          >
            Click where the typical value is
          </text>
        )}
      </svg>
      <div className={styles.legend}>
        {curve.length > 1 && (
          <>
            <svg aria-hidden width={24} height={8}>
              <line
                x2={24}
                y1={4}
                y2={4}
                stroke={ink(FITTED_COLOUR)}
                strokeWidth={2}
                strokeDasharray={isInferred ? '6 4' : undefined}
              />
            </svg>
            <MutedText>{LEGENDS[curveKind]}</MutedText>
          </>
        )}
      </div>
    </div>
  );
}

/** The curve where the law has its weight, before the axis is settled. */
function useRoughCurve(law: DrawnLaw | undefined, log: boolean) {
  // Tries the logarithmic spread first, if it is asked for. Both hooks run at every drawing, as
  // hooks must; an undefined law is how either one is left without work.
  const spread = useLawCurve(log ? law : undefined, 'auto', 200, 'log');
  // The plain curve is requested only after the first request has ended without a curve, or when
  // there was none. While it is pending the law isn't handed on, which spares a second evaluation.
  const isWithoutLog = !spread.series && spread.status !== 'pending';
  const plain = useLawCurve(isWithoutLog ? law : undefined);
  return (spread.series ?? plain.series)?.points ?? [];
}

type PlaceX = (x: number) => number;

interface CurveProps {
  points: { x: number; y: number }[];
  placeX: PlaceX;
  isInferred: boolean;
}

function Curve({ points, placeX, isInferred }: CurveProps) {
  const ink = useInk();
  if (points.length < 2) return null;
  // Scaled to its own peak, so the curve fills the plot whatever its height. The tiny start keeps
  // the divisor above zero for a curve that is flat at zero.
  const peak = points.reduce((most, { y }) => Math.max(most, y), 1e-300);
  // The peak lies at 14, the top, and height zero at 160; half the peak is at 14 + 0.5 * 146 = 87.
  const line = points
    .map(({ x, y }) => `${placeX(x).toFixed(1)},${(TOP + (1 - y / peak) * (BASE - TOP)).toFixed(1)}`)
    .join(' ');
  return (
    <>
      <polygon
        points={`${placeX(points[0].x)},${BASE} ${line} ${placeX(points.at(-1)!.x)},${BASE}`}
        fill={isInferred ? INFERRED_BAND : FITTED_BAND}
      />
      <polyline
        points={line}
        fill="none"
        stroke={ink(FITTED_COLOUR)}
        strokeWidth={2}
        strokeDasharray={isInferred ? '6 4' : undefined}
      />
    </>
  );
}

interface MarkerProps {
  marker: TailMarker;
  x: number;
  typicalX: number;
  figure: number;
}

function Marker({ marker, x, typicalX, figure }: MarkerProps) {
  const colour = useInk()(ANSWER_COLOUR);
  const isTypical = marker === 'typical';
  const outwards = marker === 'low10' ? -1 : 1;
  // A tail closer than 44 units to the typical value has its figure moved outwards to 24 units
  // from the typical one, with the text running away from it. With the typical value at 200, a low
  // tail at 180 has its figure end at 176; one at 150 keeps it under its own line.
  const awayFromTypical = outwards < 0 ? 'end' : 'start';
  // The figures below the plot must not run into one another.
  const isNear = !isTypical && Math.abs(x - typicalX) < 44;
  // The first line can't be seen but is 10 units wide, which makes the thin marker easier to
  // catch. The typical value has a solid line and a filled handle, the tails dashed lines and open
  // handles.
  return (
    <>
      <line x1={x} x2={x} y1={TOP} y2={BASE} stroke="transparent" strokeWidth={10} />
      <line
        x1={x}
        x2={x}
        y1={TOP}
        y2={BASE}
        stroke={colour}
        strokeWidth={isTypical ? 2.5 : 1.5}
        strokeDasharray={isTypical ? undefined : '4 3'}
      />
      <rect
        x={x - 7}
        y={BASE - 7}
        width={14}
        height={14}
        rx={2}
        fill={isTypical ? colour : 'var(--colorNeutralBackground1)'}
        stroke={colour}
        strokeWidth={1.5}
      />
      <text {...labelPlace(marker, x, typicalX)} fill={colour}>
        {MARKERS[marker]}
      </text>
      <text
        {...(isNear
          ? { x: typicalX + 24 * outwards, textAnchor: awayFromTypical }
          : { x, textAnchor: anchorAt(x) })}
        y={BASE + 34}
        fontSize={12}
        fontWeight={isTypical ? 700 : 400}
        fill={colour}
      >
        {formatThreeSignificant(figure)}
      </text>
    </>
  );
}

/** Above the plot, or inside it where the typical value's label has the room above. */
function labelPlace(marker: TailMarker, x: number, typicalX: number): SVGAttributes<SVGTextElement> {
  const above = { x, y: TOP - 4, textAnchor: anchorAt(x) } as const;
  // From 70 units on, two labels fit side by side above the plot. Closer than that, the typical
  // value keeps the place and the tail gives way.
  if (marker === 'typical' || Math.abs(x - typicalX) >= 70) return above;
  if (marker === 'high10') return { x: x + 5, y: TOP + 12, textAnchor: 'start' };
  // Inside the plot the low tail's label ends just left of its line, which needs room there. At
  // 40, with the typical value at 95, it goes above the plot instead, starting at the picture's
  // edge; with the typical value at 80 it would meet that label, so it stays inside.
  const isCut = x < LABEL_ROOM;
  return isCut && typicalX > LABEL_ROOM + 20
    ? { ...above, x: 0, textAnchor: 'start' }
    : { x: x - 5, y: TOP + 12, textAnchor: 'end' };
}

/** A text at the edge of the picture stays inside it. */
function anchorAt(x: number) {
  // A centred text needs about 30 units on either side, so it is turned inwards below 46 and above
  // 514.
  if (x < LEFT + 30) return 'start';
  return x > RIGHT - 30 ? 'end' : 'middle';
}

function BaselineMarkers({ baseline, placeX }: { baseline: TypicalTails; placeX: PlaceX }) {
  const colour = useInk()(BASELINE_COLOUR);
  // The baseline's lines start about a third of the way down, at 65, which sets them apart from
  // the answer's full-height markers.
  const top = TOP + 0.35 * (BASE - TOP);
  return (Object.keys(MARKERS) as TailMarker[]).map((marker) => {
    const value = baseline[marker];
    if (value === undefined) return null;
    const x = placeX(value);
    return (
      <g key={marker}>
        <line
          x1={x}
          x2={x}
          y1={top}
          y2={BASE}
          stroke={colour}
          strokeWidth={1.5}
          strokeDasharray={marker === 'typical' ? undefined : '2 3'}
        />
        {marker === 'typical' && (
          <text x={x} y={top - 4} textAnchor={anchorAt(x)}>
            baseline
          </text>
        )}
      </g>
    );
  });
}

interface TailMarkersProps {
  tail: { stated?: number; fitted?: number };
  axis: TailsAxis;
  placeX: PlaceX;
}

function TailMarkers({ tail, axis, placeX }: TailMarkersProps) {
  const colour = useInk()(TAIL_COLOUR);
  // The second name is cut to "fitted" when the stated row above already says which tail is meant.
  const rows = [
    { value: tail.stated, name: '1 in 100 · stated', dash: '4 3' },
    { value: tail.fitted, name: tail.stated === undefined ? '1 in 100 · fitted' : 'fitted', dash: undefined },
  ];
  return rows.map(({ value, name, dash }, row) => {
    // The row number still counts when the stated value is missing, so the fitted one keeps its
    // height and doesn't jump once both are there.
    if (value === undefined || !Number.isFinite(value)) return null;
    const x = placeX(value);
    const y = TOP + 30 + row * 14;
    // `placeX` holds a value beyond the axis at its edge, where the line alone would mislead. The
    // arrow and the figure say that the true place lies further out.
    const beyond = value > axis.range[1] ? ' → ' : value < axis.range[0] ? ' ← ' : '';
    // The line of the row above runs down past this row's name.
    const above = row && tail.stated !== undefined ? placeX(tail.stated) - x : 0;
    // The name goes to the left of its line near the right edge, or where the stated line would
    // cut through it. With the fitted value at 300 and the stated one at 320, the gap of 20 is
    // under 40 and the name ends at 296.
    const isRight = x > RIGHT - 110 || (above > 0 && above < 40);
    return (
      <g key={name}>
        <line x1={x} x2={x} y1={y + 3} y2={BASE} stroke={colour} strokeWidth={1.5} strokeDasharray={dash} />
        <text x={x + (isRight ? -4 : 4)} y={y} textAnchor={isRight ? 'end' : 'start'} fill={colour}>
          {name}
          {beyond && beyond + formatThreeSignificant(value)}
        </text>
      </g>
    );
  });
}
