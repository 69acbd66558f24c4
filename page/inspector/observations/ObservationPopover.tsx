/*
 * Puts a button in the line whose popover edits an observation that one value cannot express. The
 * popover offers two modes: a list that stores a single state, and an editor for soft
 * observations. The mode is local and is set again from the stored observation, while the entries
 * come from the model store at each render. The two functions at the end word the button and its
 * tip from those same entries.
 */
import {
  Button,
  Dropdown,
  makeStyles,
  Option,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { EraserRegular, OptionsRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { Node, ObservationEntry } from '../../../common/document/documentTypes';
import { formatIntervalState } from '../../../common/document/stateIntervals';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import type { EntryPlace } from './commitObservation';
import { isRangeLikelihoodEntry, isSoftObservation } from './rangeLikelihood';
import { SoftObservationEditor } from './SoftEvidenceEditor';

export const ENTRY_MODES = [
  ['hard', 'State'],
  ['soft', 'Soft'],
] as const;

/**
 * Derived from the pairs above, which "as const" keeps literal, so a new pair widens this type by
 * itself.
 */
export type EntryMode = (typeof ENTRY_MODES)[number][0];

const useStyles = makeStyles({
  surface: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'stretch',
    gap: '8px',
    width: '220px',
    padding: '12px',
    borderRadius: '6px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  title: { fontWeight: 600 },
  start: { alignSelf: 'flex-start' },
  clear: { alignSelf: 'flex-start', marginLeft: '-8px' },
  field: { minWidth: 0 },
});

/** Opens the editor of an observation that is more than one value. */
export function ObservationPopover({ node, caseId, networkId }: EntryPlace) {
  const styles = useStyles();
  // The result is not used, but the subscription is needed: observationFor is read through
  // getState below, which would not render the popover again when the model changes.
  useModelStore((state) => state.model);
  const historyTick = useModelStore((state) => state.historyTick);
  const { observationFor, setObservation, clearObservation } = useModelStore.getState();
  const entries = observationFor(node.id, caseId, networkId)?.entries ?? [];
  const soft = isSoftObservation(node, entries);
  const [open, setOpen] = useState(false);
  // The starting mode holds for the first render only; the effect below then sets it from the
  // stored observation. Since the effect also runs on opening and closing, a mode that was
  // switched without entering anything is forgotten.
  const [mode, setMode] = useState<EntryMode>('soft');
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the observation when it opens and after undo
  useEffect(() => setMode(soft ? 'soft' : 'hard'), [soft, open, historyTick]);
  // The state list can show just one plain value. One entry "High" without censoring gives "High";
  // several weighted entries, or one with censoring, leave the list without a choice.
  const single = entries.length === 1 && !entries[0].censoring ? String(entries[0].value) : '';
  return (
    <Popover
      withArrow
      trapFocus
      surfaceMotion={fadeMotion}
      open={open}
      onOpenChange={(_, data) => setOpen(data.open)}
      positioning={{ position: 'below', align: 'start' }}
    >
      <PopoverTrigger disableButtonEnhancement>
        <AppTooltip content={weightsText(entries)} relationship="description">
          <Button size="small" className={`nodrag ${styles.start}`} icon={<OptionsRegular />}>
            {triggerLabel(node, entries)}
          </Button>
        </AppTooltip>
      </PopoverTrigger>
      <PopoverSurface className={`nodrag ${styles.surface}`} aria-label={`Observation — ${node.name}`}>
        <div className={styles.title}>Observation — {node.name}</div>
        <div>
          <SegmentedChoice<EntryMode>
            ariaLabel="Kind of observation"
            value={mode}
            options={ENTRY_MODES}
            onChange={setMode}
          />
        </div>
        {mode === 'soft' ? (
          <SoftObservationEditor node={node} caseId={caseId} networkId={networkId} />
        ) : (
          <Dropdown
            size="small"
            className={styles.field}
            aria-label="Observed state"
            placeholder="Select a state"
            value={single}
            selectedOptions={[single]}
            onOptionSelect={(_, { optionValue }) => {
              if (optionValue) setObservation(node.id, optionValue, caseId, networkId);
              // The popover closes after a choice, whereas switching the mode or editing in the
              // soft editor does not call this.
              setOpen(false);
            }}
          >
            {(node.configuration.states ?? []).map((state) => (
              <Option key={state}>{state}</Option>
            ))}
          </Dropdown>
        )}
        {entries.length > 0 && (
          <Button
            size="small"
            appearance="subtle"
            className={styles.clear}
            icon={<EraserRegular />}
            onClick={() => {
              // Clearing removes the whole observation of this node in this case, whichever mode
              // is shown. The button is there only while entries exist.
              clearObservation(node.id, caseId, networkId);
              setOpen(false);
            }}
          >
            Clear observation
          </Button>
        )}
      </PopoverSurface>
    </Popover>
  );
}

/**
 * Entries that are no range likelihood get the general wording, since their values may not be
 * intervals to format. Several ranges are only called "ranges", and a single one is written out.
 * The last line reads the first entry, so it must be reached with a list that has one.
 */
function triggerLabel(node: Node, entries: ObservationEntry[]) {
  if (!isRangeLikelihoodEntry(node, entries)) return 'soft observation';
  if (entries.length > 1) return 'ranges';
  return formatIntervalState(String(entries[0].value), node.configuration.type === 'IntegerInterval');
}

function weightsText(entries: ObservationEntry[]) {
  if (entries.length < 2) return 'Edit observation';
  // A weight that is left out counts as 1: A without a weight and B with 0.5 read "A: 1" and "B:
  // 0.5", parted by a dot.
  return entries.map(({ value, weight = 1 }) => `${value}: ${weight}`).join('   ·   ');
}
