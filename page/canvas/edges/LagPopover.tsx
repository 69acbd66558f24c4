/*
 * Offers the lags of one link in a popover behind an icon button: ticked one by one, or set
 * together as a span. The lags come in as a prop, and each change hands the model store a complete
 * new list through `unlessCalculating`. The component itself keeps no more than the text of the
 * two span fields.
 */
import {
  Button,
  Checkbox,
  Input,
  makeStyles,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { HistoryRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { unlessCalculating } from '../controls/unlessCalculating';
import { lagSpan } from './edgeStroke';

const useStyles = makeStyles({
  surface: { display: 'flex', flexDirection: 'column', padding: '10px', maxWidth: '290px', fontSize: '12px' },
  // The window keeps the rest of what it says in view.
  offered: { display: 'flex', flexDirection: 'column', maxHeight: 'min(260px, 40vh)', overflowY: 'auto' },
  title: { fontWeight: 600, marginBottom: '4px' },
  span: { display: 'flex', alignItems: 'center', gap: '4px', margin: '6px 0', whiteSpace: 'nowrap' },
  number: { width: '56px', minWidth: 0 },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

/** The lags that are always offered. */
const OFFERED = [0, 1, 2, 3, 4, 5, 6];

function lagLabel(lag: number) {
  if (lag === 0) return 'Within the step (t)';
  return lag === 1 ? 'The previous step (t−1)' : `${lag} steps back (t−${lag})`;
}

interface LagPopoverProps {
  source: string;
  target: string;
  lags: number[];
  /**
   * Called with true on opening and with false on closing.
   */
  onOpen(isOpen: boolean): void;
}

/** At which steps the child of a dynamic network reads its parent. */
export function LagPopover({ source, target, lags, onOpen }: LagPopoverProps) {
  const styles = useStyles();
  // Kept as text, so that a field can stand empty while somebody types. The state belongs to the
  // component around the popover, so closing the popover doesn't reset it.
  const [from, setFrom] = useState('1');
  const [to, setTo] = useState('12');
  const isLoop = source === target;
  // The link's own lags are merged in, so that one outside the fixed offer can be unticked too:
  // with [1, 12] the list is 0 to 6 and 12. A loop gets no 0, as a node can't read itself within
  // the same step. Without the compare function 12 would sort as text, before 2.
  const offered = [...new Set([...OFFERED, ...lags])]
    .filter((lag) => lag > 0 || !isLoop)
    .sort((a, b) => a - b);
  // Without a span the button is disabled, and the click handler checks it again.
  const span = lagSpan(from, to, lags);
  const setLags = unlessCalculating((next: number[]) =>
    useModelStore.getState().setLinkLags(source, target, next),
  );
  return (
    <Popover surfaceMotion={fadeMotion} positioning="below" onOpenChange={(_, { open }) => onOpen(open)}>
      <PopoverTrigger disableButtonEnhancement>
        <IconButton tip="Which steps the child reads this parent at" icon={<HistoryRegular />} />
      </PopoverTrigger>
      <PopoverSurface className={styles.surface}>
        <div className={styles.title}>Read this parent at</div>
        <div className={styles.offered}>
          {offered.map((lag) => {
            // The last lag left can't be unticked, so the checkboxes never hand over an empty
            // list. A newly ticked lag goes to the end: [1, 3] and a tick at 2 give [1, 3, 2].
            const isRead = lags.includes(lag);
            return (
              <Checkbox
                key={lag}
                label={lagLabel(lag)}
                checked={isRead}
                disabled={isRead && lags.length === 1}
                onChange={() => setLags(isRead ? lags.filter((each) => each !== lag) : [...lags, lag])}
              />
            );
          })}
        </div>
        <div className={styles.span}>
          A span: t−
          <SpanField name="Span from" value={from} onChange={setFrom} />
          to t−
          <SpanField name="Span to" value={to} onChange={setTo} />
          <Button size="small" disabled={!span} onClick={() => span && setLags(span)}>
            Set
          </Button>
        </div>
        <div className={styles.note}>
          Each step read is written {!isLoop && `${source} (within the step) or `}Previous({source}, k) in the
          child's expression.
        </div>
      </PopoverSurface>
    </Popover>
  );
}

/**
 * `min` restrains the arrows of the field, not the keyboard: a typed 0 still reaches `onChange`.
 */
function SpanField({ name, value, onChange }: { name: string; value: string; onChange(text: string): void }) {
  const { number } = useStyles();
  return (
    <Input
      size="small"
      type="number"
      min={1}
      aria-label={name}
      className={number}
      value={value}
      onChange={(_, data) => onChange(data.value)}
    />
  );
}
