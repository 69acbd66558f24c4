/*
 * Polls the engine while a dynamic network is calculated and shows the step, the percentage and
 * the seconds gone by, with a button to cancel. A timer drives both the clock and the questions:
 * each tick moves the clock on, then asks about the active run if it belongs to this network. What
 * the engine leaves out is left out of the line as well, so it can shrink to the seconds alone.
 */
import { Button, makeStyles, ProgressBar } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { activeDbnRun, cancelDynamicNetwork, progressIdsOf } from '../../engine/dynamicRun/activeDynamicRun';
import { type DbnProgress, dbnProgress } from '../../engine/routes/dbnRoutes';
import { AppTooltip } from '../../kit/controls/Tooltips';

const ASK_EVERY_MS = 500;

const useStyles = makeStyles({
  line: { display: 'inline-flex', alignItems: 'center', gap: '6px', fontVariantNumeric: 'tabular-nums' },
  bar: { width: '90px' },
});

/** How far the network's calculation is. It is drawn only while one runs. */
export function DbnProgressView({ networkId }: { networkId: string }) {
  const styles = useStyles();
  // Set once, when the view is mounted; the clock counts from here as long as the engine reports
  // no time of its own.
  const [started] = useState(() => performance.now());
  const [{ now, progress }, setState] = useState<{ now: number; progress: DbnProgress }>({
    now: started,
    progress: {},
  });
  useEffect(() => {
    // Answers can arrive after the view has gone or turned to another network; this flag keeps
    // them from being written into the state.
    let shown = true;
    const ask = async () => {
      // Comes before the questions, so the seconds go on even when the engine is slow to answer or
      // there is nothing to ask.
      setState((state) => ({ ...state, now: performance.now() }));
      const run = activeDbnRun();
      if (run?.networkId !== networkId) return;
      // A run can have several progress ids. A failed question counts as an empty answer, so it
      // does not spoil the others.
      const answers = await Promise.all(
        progressIdsOf(run).map((id) => dbnProgress(id).catch((): DbnProgress => ({}))),
      );
      // The first answer that says it is running wins. With none, the last known progress stays on
      // show.
      const running = answers.find((answer) => answer.running);
      if (shown && running) setState((state) => ({ ...state, progress: running }));
    };
    const timer = setInterval(ask, ASK_EVERY_MS);
    return () => {
      shown = false;
      clearInterval(timer);
    };
  }, [networkId]);
  const { step, steps, fraction } = progress;
  const elapsed = typeof progress.elapsedMs === 'number' ? progress.elapsedMs : now - started;
  // A fraction of 0.426 gives 43. Without a fraction the bar gets no value, which Fluent draws as
  // an indeterminate one.
  const percent = fraction === undefined ? undefined : Math.round(100 * fraction);
  const place = steps ? `Step ${step ?? 0} of ${steps}` : '';
  // Parts that are empty or false are filtered out when joined, as in "Step 3 of 12 · 43% · 8 s".
  // A percentage of 0 stays, because "0%" is a text that isn't empty.
  const text = [place, percent !== undefined && `${percent}%`, `${Math.round(elapsed / 1000)} s`];
  return (
    <span className={styles.line}>
      <AppTooltip content={progressTip(progress, place, percent)} relationship="description">
        <span className={styles.line}>
          <ProgressBar
            className={styles.bar}
            aria-label="Calculation progress"
            value={percent === undefined ? undefined : percent / 100}
          />
          {text.filter(Boolean).join(' · ')}
        </span>
      </AppTooltip>
      <AppTooltip
        relationship="description"
        content="Stop the calculation. The answers from the last calculation, if any, are kept."
      >
        <Button size="small" onClick={() => cancelDynamicNetwork()}>
          Cancel
        </Button>
      </AppTooltip>
    </span>
  );
}

/**
 * For the phase "Filtering" with 40 evaluations in step 3 of 12 at 43%: "Step 3 of 12: Filtering
 * (43% of this step). 40 passes over the time table so far."
 */
function progressTip({ phase, evaluations }: DbnProgress, place: string, percent: number | undefined) {
  if (!phase) return 'Calculating: the engine has not reported how far it has got.';
  const part =
    percent === undefined
      ? ' (its length is not known in advance: it stops when the values settle).'
      : ` (${percent}% of this step).`;
  const passes = evaluations ? ` ${evaluations} passes over the time table so far.` : '';
  return `${place && `${place}: `}${phase}${part}${passes}`;
}
