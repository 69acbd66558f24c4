/*
 * Draws the controls under which a calculated dynamic network is read step by step: arrows, slider
 * and list for the step, a choice of view, and a button for the dialog over time. The shown step
 * and the view live in the model store under the network's id, so a click writes to the store and
 * the row redraws from what it reads back. The row itself holds just whether the dialog is open.
 * Step indices count from 0, with the data steps first and the forecast after them.
 */
import { Button, Dropdown, makeStyles, Option, Slider } from '@fluentui/react-components';
import { ChevronLeftRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult } from '../../../common/document/resultTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { dataStepCount, dbnStepCount, stepLabels } from '../../model/dynamic/dbnResult';
import { shownStep } from '../../model/dynamic/shownStep';
import { useModelStore } from '../../model/store/modelStore';
import { OverTimeDialog } from './OverTimeDialog';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '2px 6px' },
  slider: { width: '150px', minWidth: '60px' },
  slices: { minWidth: '110px' },
  old: { color: 'var(--colorStatusWarningForeground1)' },
});

/** Of a longer run those around the shown step are listed: thousands take seconds to open. */
const MOST_LISTED = 600;

interface StepRowProps {
  model: Model;
  network: Network;
  result: DbnResult;
  /** The network has changed since. */
  outdated: boolean;
}

/** Chooses the step that the cards on the canvas show. */
export function StepRow({ model, network, result, outdated }: StepRowProps) {
  const styles = useStyles();
  const { id } = network;
  // Selecting through the store hook redraws the row whenever the shown step changes, also when
  // something other than this row has changed it.
  const shown = useModelStore((state) => shownStep(state, id));
  // A network without a stored view falls back to the smoothed answers.
  const view = (useModelStore((state) => entryOf(state.dbnView, id)) ?? 'smoothed') as DbnView;
  const [isOpen, setOpen] = useState(false);
  const count = dbnStepCount(result);
  // A result without steps draws nothing, as `count - 1` would give the slider a maximum of -1.
  // The return stands after the hooks because React needs the same hooks to run in the same order
  // at each render.
  if (!count) return null;
  // Labels from this index on get the prefix "Forecast": with 5 steps of which 3 have data,
  // indices 3 and 4 get it.
  const dataSteps = dataStepCount(result, network);
  const labels = stepLabels(model, network, count, dataSteps).map((label, i) =>
    i < dataSteps ? label : `Forecast ${label}`,
  );
  // Start of the listed window, about centred on the shown step and pushed back inside the run at
  // both ends. Of 2000 steps, step 1000 gives 700 (700 to 1299 are listed) and step 1950 gives
  // 1400, so the last 600 are listed. With 100 steps `count - MOST_LISTED` is negative and the
  // outer `Math.max` makes it 0. Options must add `first` to their position to get the real step
  // index.
  const first = Math.max(0, Math.min(shown - MOST_LISTED / 2, count - MOST_LISTED));
  const { setDbnStepIndex, setDbnView } = useModelStore.getState();
  // Arrows, slider and list all store the step through here, clamped to the run: of 5 steps, 7
  // becomes 4 and -1 becomes 0.
  const show = (next: number) => setDbnStepIndex(id, Math.min(count - 1, Math.max(0, next)));
  // One node with a filtered mean or filtered probabilities is enough to offer the Filtered
  // choice; a result without nodes offers Smoothed alone.
  const hasFiltered = Object.values(result.nodes ?? {}).some((node) => node.filteredMean || node.filtered);
  return (
    <div className={styles.row}>
      <IconButton
        tip="The step before."
        icon={<ChevronLeftRegular />}
        disabled={shown === 0}
        onClick={() => show(shown - 1)}
      />
      <Slider
        size="small"
        aria-label="Step shown"
        aria-valuetext={labels[shown]}
        className={styles.slider}
        min={0}
        max={count - 1}
        value={shown}
        onChange={(_, { value }) => show(value)}
      />
      <IconButton
        tip="The step after."
        icon={<ChevronRightRegular />}
        disabled={shown === count - 1}
        onClick={() => show(shown + 1)}
      />
      <AppTooltip content="Choose the time slice the node charts show." relationship="description">
        <Dropdown
          size="small"
          aria-label="Time slice shown"
          className={styles.slices}
          listbox={{ className: 'zorvik-time-slice-list' }}
          value={labels[shown]}
          selectedOptions={[String(shown)]}
          onOptionSelect={(_, { optionValue }) => show(Number(optionValue))}
        >
          {labels.slice(first, first + MOST_LISTED).map((label, i) => (
            <Option key={`${first + i} ${label}`} value={String(first + i)}>
              {label}
            </Option>
          ))}
        </Dropdown>
      </AppTooltip>
      <SegmentedChoice<DbnView>
        ariaLabel="What the answers rest on"
        value={view}
        options={[
          ['smoothed', 'Smoothed', { tip: 'Given all the data, past and future (smoothed).' }],
          ...(hasFiltered
            ? ([
                [
                  'filtered',
                  'Filtered',
                  { tip: 'Given the data up to each step only (filtered): what was known at the time.' },
                ],
              ] as const)
            : []),
        ]}
        onChange={(next) => setDbnView(id, next)}
      />
      <AppTooltip
        relationship="description"
        content="Each variable's band over every step, the data and the forecast; the learned parameters."
      >
        <Button size="small" onClick={() => setOpen(true)}>
          Over time
        </Button>
      </AppTooltip>
      {outdated && (
        <AppTooltip
          relationship="description"
          content="The network or its time table changed since it was calculated: these answers are for the network as it was."
        >
          <span className={styles.old}>Out of date</span>
        </AppTooltip>
      )}
      {isOpen && (
        <OverTimeDialog
          model={model}
          network={network}
          result={result}
          view={view}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
}
