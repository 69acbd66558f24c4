/*
 * Draws one answer as a group that can take the focus and is announced as a vertical slider, with
 * whiskers and a top value where they apply. A press on a circle is reported with the name of its
 * handle, and pointerValue tells which field a new value for that handle changes. Ends without a
 * value get a faint handle at a fixed distance, shown while the point is active, so that there is
 * something to drag. The component keeps no state: position, activity and wording come from the
 * chart.
 */
import { makeStyles } from '@fluentui/react-components';
import type { KeyboardEvent, PointerEvent } from 'react';
import { useInk } from '../../widgets/charts/useInk';
import { ANSWER_COLOUR, OUT_OF_LINE_COLOUR } from './answerColours';
import type { ChartPoint, PointPatch } from './answersAcrossFactor';

/** The point itself, the ends of its whiskers, and the 1-in-100 value. */
export type PointHandle = 'y' | 'lo' | 'hi' | 'top';

/** What a handle's new value changes: the values keep their order. */
export function pointerValue(handle: PointHandle, { y, hi }: ChartPoint, value: number): PointPatch {
  // An end stops at the value it would cross: with y at 40, dragging lo to 55 gives 40. The top
  // value stops at hi, or at y while hi is not set.
  if (handle === 'lo') return { lo: Math.min(value, y) };
  if (handle === 'hi') return { hi: Math.max(value, y) };
  return handle === 'top' ? { top: Math.max(value, hi ?? y) } : { y: value };
}

/** Where an end is drawn that has no value yet. */
const UNSET = 22;

/**
 * The outline is off, so the ring found by its data-ring attribute is what shows the keyboard
 * focus.
 */
const useStyles = makeStyles({
  point: {
    outline: 'none',
    '&:focus-visible [data-ring]': { stroke: 'var(--colorStrokeFocus2)', strokeWidth: 2 },
  },
  ring: { fill: 'none', stroke: 'none' },
  mark: { stroke: 'var(--colorNeutralBackground1)', strokeWidth: 2, cursor: 'move' },
  handle: { stroke: 'var(--colorNeutralBackground1)', strokeWidth: 1.5, cursor: 'ns-resize' },
});

interface ChartPointMarkProps {
  point: ChartPoint;
  whiskers: 'range' | 'quantiles' | 'none';
  /**
   * Already in drawing units, unlike the x of the point, which is a value of the factor.
   */
  x: number;
  placeY(value: number): number;
  words(value: number): string;
  range: readonly [number, number];
  /** Hovered, selected or dragged. */
  isActive: boolean;
  onPress(event: PointerEvent, handle: PointHandle): void;
  onHover(isOver: boolean): void;
  onSelect(): void;
  onKeyDown(event: KeyboardEvent): void;
  onDoubleClick(): void;
}

export function ChartPointMark(props: ChartPointMarkProps) {
  const { point, whiskers, x, placeY, words, range, isActive, onPress, onHover, onSelect } = props;
  const { y, lo, hi, top, allowTop, label, flagged } = point;
  const styles = useStyles();
  const colour = useInk()(flagged ? OUT_OF_LINE_COLOUR : ANSWER_COLOUR);
  const middle = placeY(y);
  // Drawing units grow downwards, so the low end is added and the high end subtracted. With the
  // point at 100 and nothing set, the ends lie at 122 and 78 and the top at 56.
  const low = lo === undefined ? middle + UNSET : placeY(lo);
  const high = hi === undefined ? middle - UNSET : placeY(hi);
  const above = top === undefined ? high - UNSET : placeY(top);
  // One end that is set brings out both handles, the other one faint; with neither set they wait
  // until the point is active.
  const showsWhiskers = whiskers !== 'none' && (lo !== undefined || hi !== undefined || isActive);
  const showsTop = whiskers === 'quantiles' && allowTop && (top !== undefined || isActive);
  // The faint look is all that sets an unset handle apart: it takes a press like the others.
  const handle = (name: PointHandle, at: number, isSet: boolean) => (
    <circle
      cx={x}
      cy={at}
      r={4.5}
      fill={colour}
      opacity={isSet ? 1 : 0.4}
      className={styles.handle}
      data-handle={name}
      onPointerDown={(event) => onPress(event, name)}
    />
  );
  // Enter and leave are heard on the group, so going from the point over the wide transparent line
  // to a handle doesn't count as leaving. The point itself comes last and takes the press where a
  // handle lies under it.
  return (
    <g
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuemin={range[0]}
      aria-valuemax={range[1]}
      aria-valuenow={y}
      aria-valuetext={words(y)}
      className={styles.point}
      onPointerEnter={() => onHover(true)}
      onPointerLeave={() => onHover(false)}
      onFocus={onSelect}
      onKeyDown={props.onKeyDown}
    >
      {showsWhiskers && (
        <g opacity={isActive && lo === undefined ? 0.4 : 1}>
          {/* So wide that the pointer gets from the point to its handles. */}
          <line x1={x} x2={x} y1={low} y2={high} stroke="transparent" strokeWidth={16} />
          {whiskers === 'range' ? (
            <line x1={x} x2={x} y1={low} y2={high} stroke={colour} strokeWidth={1.5} />
          ) : (
            <rect
              x={x - 7}
              y={Math.min(low, high)}
              width={14}
              height={Math.abs(low - high)}
              fill="none"
              stroke={colour}
              strokeWidth={1.5}
            />
          )}
        </g>
      )}
      {showsTop && (
        <>
          <line x1={x} x2={x} y1={high} y2={above} stroke="transparent" strokeWidth={16} />
          <line x1={x} x2={x} y1={high} y2={above} stroke={colour} opacity={top === undefined ? 0.4 : 1} />
          {handle('top', above, top !== undefined)}
        </>
      )}
      {showsWhiskers && handle('lo', low, lo !== undefined)}
      {showsWhiskers && handle('hi', high, hi !== undefined)}
      <circle data-ring cx={x} cy={middle} r={11} className={styles.ring} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the group around it takes the keys */}
      <circle
        cx={x}
        cy={middle}
        r={isActive ? 7.5 : 6.5}
        fill={colour}
        className={styles.mark}
        data-handle="y"
        onPointerDown={(event) => onPress(event, 'y')}
        onDoubleClick={props.onDoubleClick}
      />
    </g>
  );
}
