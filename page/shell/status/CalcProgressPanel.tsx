/*
 * Turns the progress records in the store into a floating panel, full or small. The outer
 * component chooses what to show and from when to count, the timed one runs the clock, waits out
 * the delay and remembers the chosen size, and `progressFigures` makes the texts from plain
 * numbers without touching any state. Both sizes cancel through the function in the store and show
 * no cancel button while there is none.
 */
import { Button, makeStyles, ProgressBar, Spinner } from '@fluentui/react-components';
import { DismissRegular, SubtractRegular } from '@fluentui/react-icons';
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import {
  remainingSeconds,
  type StageProgress,
  sequenceFraction,
} from '../../calculation/run/calculationStages';
import { workEntries, workPosition } from '../../engine/planning/workEstimate';
import { Banner } from '../../kit/blocks/Banner';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import type { CalcProgress } from '../../model/store/storeRecords';

/** Shorter calculations show no panel. */
const PROGRESS_PANEL_DELAY_MS = 1500;
const CLOCK_MS = 100;

/** Notices lie above what bears it. */
const PROGRESS_PANEL = { 'data-progress-panel': '' };

/**
 * Stands in when a stage is known but no progress has been reported. Its total of 0 is read as
 * "unknown", not as 0%.
 */
const EMPTY_PROGRESS: CalcProgress = { label: '', current: 0, total: 0 };

const useStyles = makeStyles({
  panel: {
    position: 'fixed',
    bottom: '40px',
    left: '50%',
    transform: 'translateX(-50%)',
    zIndex: 1200,
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    width: 'min(600px, calc(100vw - 32px))',
    boxSizing: 'border-box',
    padding: '12px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '8px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow28)',
  },
  small: {
    position: 'fixed',
    bottom: '40px',
    left: '16px',
    zIndex: 1200,
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    padding: '4px 6px 4px 10px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '8px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow28)',
    fontVariantNumeric: 'tabular-nums',
  },
  head: { display: 'flex', alignItems: 'flex-start', gap: '8px' },
  title: { flex: 1, minWidth: 0, minHeight: '32px', fontWeight: 600, overflowWrap: 'anywhere' },
  figures: {
    whiteSpace: 'nowrap',
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground2)',
  },
  message: {
    maxHeight: '180px',
    overflow: 'auto',
    whiteSpace: 'pre-wrap',
    color: 'var(--colorNeutralForeground2)',
  },
  place: {
    display: 'flex',
    justifyContent: 'space-between',
    gap: '12px',
    color: 'var(--colorNeutralForeground2)',
  },
  network: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  counts: { flexShrink: 0, fontVariantNumeric: 'tabular-nums' },
});

/** Floats above the foot of the window while a calculation lasts. */
export function CalcProgressPanel() {
  const stage = useModelStore((state) => state.calcStage as StageProgress | null);
  const shown = useModelStore((state) => state.calcProgress);
  const startedAt = useModelStore((state) => state.calcStartedAt);
  // Nobody waits for a calculation that started by itself.
  const isAuto = useModelStore((state) => state.calcIsAuto);
  const progress = shown ?? (stage && EMPTY_PROGRESS);
  if (!progress || isAuto) return null;
  // The start also serves as key. While the sequence keeps its start, the panel keeps its clock
  // and size from stage to stage; a new start mounts a fresh panel at full size.
  const base = stage?.seqStartedAt ?? startedAt ?? undefined;
  return <TimedPanel key={base} base={base} progress={progress} stage={stage} />;
}

interface TimedPanelProps {
  /** When the calculation began, on the page's clock. */
  base?: number;
  progress: CalcProgress;
  stage: StageProgress | null;
}

function TimedPanel({ base, progress, stage }: TimedPanelProps) {
  // Taken once at mount, and used as the start when the store knows none.
  const [appeared] = useState(() => performance.now());
  const [now, setNow] = useState(appeared);
  const [isSmall, setSmall] = useState(false);
  // The ticks redraw the panel even when no progress comes in, so the elapsed time keeps moving.
  // It is also what makes the panel appear once the delay is over.
  useEffect(() => {
    const timer = setInterval(() => setNow(performance.now()), CLOCK_MS);
    return () => clearInterval(timer);
  }, []);
  const start = base ?? appeared;
  // With a start at 1000 and a clock at 2400 nothing is drawn yet; from 2500 on the panel is
  // there. A start that already lies further back shows it at once.
  if (now - start < PROGRESS_PANEL_DELAY_MS) return null;
  const figures = progressFigures(progress, stage, { now, start });
  return isSmall ? (
    <SmallPanel text={figures.short} onEnlarge={() => setSmall(false)} />
  ) : (
    <FullPanel progress={progress} stage={stage} figures={figures} onMinimise={() => setSmall(true)} />
  );
}

interface Figures {
  /** How much is done; absent when nobody knows. */
  fraction?: number;
  /** Percentage, time and what is left. */
  text: string;
  /**
   * For the small panel: a percentage, or the elapsed seconds while no share is known.
   */
  short: string;
}

/** What the panel says of a calculation that began at `start`. */
export function progressFigures(
  { current, total, message }: CalcProgress,
  stage: StageProgress | null,
  { now, start }: { now: number; start: number },
): Figures {
  // The clock counts in milliseconds, the texts in seconds.
  const elapsed = (now - start) / 1000;
  // A total of 0 means that the extent is unknown, and the check also keeps the division below
  // from running on it.
  const isKnown = total > 0;
  const done = isKnown ? current / total : 0;
  const percent = (share: number) => `${Math.round(100 * share)}%`;
  const left = (seconds: number | null) => (seconds === null ? '' : ` · ~${seconds}s left`);
  // A share of 0.42 gives "Calculating 42%"; no share after 12.4 seconds gives "Calculating 12s".
  const shortOf = (share?: number) =>
    `Calculating ${share === undefined ? `${elapsed.toFixed(0)}s` : percent(share)}`;
  if (stage) {
    // An unknown share is passed on as undefined, so that `sequenceFraction` can tell it from a
    // stage that has just begun.
    const fraction = sequenceFraction(stage.index, stage.total, isKnown ? done : undefined);
    // The elapsed time counts from `start`, but the estimate of what is left is given the time
    // since this stage began.
    const time = `${elapsed.toFixed(1)}s${left(remainingSeconds(stage, (now - stage.startedAt) / 1000))}`;
    // An engine that says nothing of its progress does not stand at 0%.
    if (!fraction && !isKnown) return { short: shortOf(), text: time };
    return { fraction, short: shortOf(fraction), text: `${percent(fraction)} · ${time}` };
  }
  const short = shortOf(isKnown ? done : undefined);
  // From 99.5% on, rounding would show 100% while work goes on, so the text says "finishing". No
  // fraction is returned, which sets the bar to its indeterminate movement.
  if (message?.includes('Finishing') || (isKnown && done >= 0.995))
    return { short, text: `finishing · ${elapsed.toFixed(1)}s` };
  if (!isKnown) return { short, text: `${elapsed.toFixed(1)}s` };
  // Assumes a steady pace: 30 seconds for a quarter of the work leave 30 × 0.75 / 0.25 = 90
  // seconds. Up to 2% done there is no estimate, because dividing by so small a share would make
  // it jump.
  const seconds = done > 0.02 ? Math.ceil((elapsed * (1 - done)) / done) : null;
  return { fraction: done, short, text: `${percent(done)} · ${elapsed.toFixed(1)}s${left(seconds)}` };
}

interface FullPanelProps {
  progress: CalcProgress;
  stage: StageProgress | null;
  figures: Figures;
  onMinimise(): void;
}

function FullPanel({ progress, stage, figures, onMinimise }: FullPanelProps) {
  const styles = useStyles();
  const cancel = useModelStore((state) => state.calcCancel);
  const warning = useModelStore((state) => state.calcWarning);
  // A stage names itself and takes precedence over the label of the progress record.
  const title = stage
    ? `Stage ${stage.index} of ${stage.total} · ${stage.what}${stage.detail ? ` · ${stage.detail}` : ''}`
    : progress.label;
  // A message takes the place of the likely position. The position is left out too while the total
  // is 0, since `WorkPlace` divides by it.
  return (
    <section className={styles.panel} {...PROGRESS_PANEL} aria-label="Calculation progress">
      <div className={styles.head}>
        <Spinner size="tiny" />
        <span className={styles.title}>{title}</span>
        <span className={styles.figures}>{figures.text}</span>
        <IconButton
          icon={<SubtractRegular />}
          name="Minimise"
          tip="Minimise — keep calculating in the background"
          onClick={onMinimise}
        />
        {cancel && (
          <AppTooltip content="Cancel calculation" relationship="description">
            <Button size="small" onClick={cancel}>
              Cancel
            </Button>
          </AppTooltip>
        )}
      </div>
      <ProgressBar value={figures.fraction} thickness="large" />
      {warning && (
        <Banner intent={warning.level === 'block' ? 'error' : 'warning'}>
          {warning.message} If you cancel, the engine stops at the next safe point and any memory it was using
          may take a little while to be released.
        </Banner>
      )}
      <NeverLower>
        {progress.message ? (
          <div className={styles.message}>{progress.message}</div>
        ) : (
          // A dynamic network says itself where it is.
          progress.total > 0 && !stage?.detail && <WorkPlace progress={progress} />
        )}
      </NeverLower>
    </section>
  );
}

/** Keeps the greatest height that it had, so that the panel does not jump with every message. */
function NeverLower({ children }: { children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);
  // Has no dependency list, so it measures after each render, before the browser paints. It ends
  // by itself: the height is set only when it grows, and the measured height includes the minimum.
  // Contents of 20, 60 and again 20 pixels leave the area at 60. Minimising the panel unmounts
  // this and forgets the height.
  useLayoutEffect(() => {
    const { offsetHeight } = area.current!;
    if (offsetHeight > height) setHeight(offsetHeight);
  });
  return (
    <div ref={area} style={{ minHeight: height }}>
      {children}
    </div>
  );
}

/** Where the calculation is likely to be. */
function WorkPlace({ progress: { current, total, networkIds, cases = 1 } }: { progress: CalcProgress }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // The clock redraws the panel ten times a second; the memo keeps the entries from being built
  // anew each time.
  const entries = useMemo(() => workEntries(model, networkIds), [model, networkIds]);
  // The share of work done is laid over the planned entries, so the place is an estimate and not a
  // report from the engine.
  const place = workPosition(entries, current / total);
  if (!place) return null;
  const { entry, index, count, nodeInNetwork } = place;
  // `index` counts from 0 and is raised by one for the reader; the node number is shown as it
  // comes.
  return (
    <div className={styles.place}>
      <AppTooltip content={entry.name} relationship="description">
        <span className={styles.network}>{entry.name}</span>
      </AppTooltip>
      <span className={styles.counts}>
        node {nodeInNetwork}/{entry.nodeCount} · network {index + 1}/{count}
        {cases > 1 && ` · ${cases} cases`}
      </span>
    </div>
  );
}

function SmallPanel({ text, onEnlarge }: { text: string; onEnlarge(): void }) {
  const styles = useStyles();
  const cancel = useModelStore((state) => state.calcCancel);
  // Bears the same data attribute as the full panel, so notices find either size.
  return (
    <section className={styles.small} {...PROGRESS_PANEL} aria-label="Calculation progress">
      <Spinner size="tiny" />
      {text}
      <Button size="small" appearance="subtle" onClick={onEnlarge}>
        Show progress
      </Button>
      {cancel && <IconButton icon={<DismissRegular />} tip="Cancel calculation" onClick={cancel} />}
    </section>
  );
}
