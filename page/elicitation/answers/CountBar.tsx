/*
 * Draws a count from 0 to 100 as a horizontal slider, with optional marks for the baseline and the
 * fitted value. It holds no count itself: it reports through onDrag while the pointer is down and
 * through onSet once the value is settled, and the parent passes the new count back. Pointer
 * capture doubles as the record of whether a drag is going on.
 */
import { makeStyles } from '@fluentui/react-components';
import type { KeyboardEvent, PointerEvent } from 'react';
import { clamp } from '../../kit/charts/scales';
import { useInk } from '../../widgets/charts/useInk';
import { ANSWER_COLOUR, BASELINE_COLOUR, LAVENDER_MARK } from '../charts/answerColours';

/**
 * The children ignore the pointer, so events land on the bar itself, and touchAction stops a touch
 * drag from scrolling the page.
 */
const useStyles = makeStyles({
  bar: {
    position: 'relative',
    height: '22px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground1)',
    cursor: 'ew-resize',
    touchAction: 'none',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
    '& > *': { position: 'absolute', pointerEvents: 'none' },
  },
  guide: { top: 0, bottom: 0, borderLeft: '1px dashed var(--colorNeutralStroke2)' },
  compare: { left: 0, bottom: 0, height: '5px' },
  fitted: { top: '-4px', bottom: '-4px', width: '4px', marginLeft: '-2px', borderRadius: '2px' },
  value: { left: 0, top: '3px', bottom: '3px', opacity: 0.85 },
  handle: {
    top: '-1px',
    bottom: '-1px',
    width: '6px',
    marginLeft: '-3px',
    borderRadius: '2px',
    background: 'var(--colorNeutralForeground1)',
  },
});

interface CountBarProps {
  name: string;
  count: number | undefined;
  /** The baseline's count, and what the table has where it can't match the answer. */
  compare?: number;
  fitted?: number;
  /**
   * Called on the press and on each move, so it may run many times before a single onSet.
   */
  onDrag(count: number): void;
  /** The count is as the expert wants it. */
  onSet(count: number): void;
}

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 };

/** From 0 to 100, to be dragged or moved by the arrow keys. */
export function CountBar({ name, count, compare, fitted, onDrag, onSet }: CountBarProps) {
  const styles = useStyles();
  const ink = useInk();
  const drag = (event: PointerEvent<HTMLElement>) => {
    // A pointer merely passing over has not been captured and changes nothing.
    if (event.currentTarget.hasPointerCapture(event.pointerId)) onDrag(countAt(event));
  };
  const move = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    // Keys outside STEPS, Tab among them, keep their usual effect.
    if (!step) return;
    event.preventDefault();
    // A key press has no drag phase, so it sets the count at once. A missing count starts from 0,
    // and Shift makes the step 5: from 98, Shift with the right arrow gives 103, held to 100.
    onSet(clamp((count ?? 0) + step * (event.shiftKey ? 5 : 1), 0, 100));
  };
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={name}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={count ?? 0}
      aria-valuetext={count === undefined ? 'not given' : undefined}
      className={styles.bar}
      onPointerDown={(event) => {
        // Only the main button, a touch or a pen contact starts a drag.
        if (event.button !== 0) return;
        // Keeps the moves and the release coming to the bar even when the pointer leaves it.
        event.currentTarget.setPointerCapture(event.pointerId);
        onDrag(countAt(event));
      }}
      onPointerMove={drag}
      onPointerUp={(event) => {
        if (event.currentTarget.hasPointerCapture(event.pointerId)) onSet(countAt(event));
      }}
      onKeyDown={move}
    >
      {[25, 50, 75].map((at) => (
        <span key={at} className={styles.guide} style={{ left: `${at}%` }} />
      ))}
      {compare !== undefined && (
        <span className={styles.compare} style={{ width: `${compare}%`, background: ink(BASELINE_COLOUR) }} />
      )}
      {count !== undefined && (
        <span className={styles.value} style={{ width: `${count}%`, background: ink(ANSWER_COLOUR) }} />
      )}
      {fitted !== undefined && (
        <span className={styles.fitted} style={{ left: `${fitted}%`, background: ink(LAVENDER_MARK) }} />
      )}
      {count !== undefined && <span className={styles.handle} style={{ left: `${count}%` }} />}
    </div>
  );
}

/** To the nearest half. */
function countAt({ currentTarget, clientX }: PointerEvent<HTMLElement>) {
  const { left, width } = currentTarget.getBoundingClientRect();
  // Doubling before rounding and halving after gives steps of 0.5: 75.3 px along a 200 px bar is
  // 37.65, doubled 75.3, rounded 75, so 37.5. Positions past either end are held to 0 or 100.
  return Math.round(clamp(((clientX - left) / width) * 100, 0, 100) * 2) / 2;
}
