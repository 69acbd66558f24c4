import { Button, Input, makeStyles } from '@fluentui/react-components';
import { type ClipboardEvent, Fragment, useEffect, useState } from 'react';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { DraftPlace } from '../../model/store/drafts';
import { addsTo100, countText, normalisedCounts, oneDecimal, sharesOf, sumOf } from '../record/outOf100';
import { AnswerToolbar, useAnswerStatus } from './AnswerToolbar';
import { parseOutOf100 } from './answerCellTexts';
import { CountBar } from './CountBar';
import { type AnswerCaption, parsePastedAnswer, type StateCounts } from './pastedAnswer';
import { useAnswerDraft } from './useAnswerDraft';

const useStyles = makeStyles({
  root: { display: 'flex', flexDirection: 'column', gap: '8px', maxWidth: '620px', fontSize: '12px' },
  rows: {
    display: 'grid',
    gridTemplateColumns: 'minmax(56px, max-content) minmax(120px, 1fr) 72px',
    alignItems: 'center',
    gap: '8px',
  },
  label: { maxWidth: '200px', overflowWrap: 'anywhere' },
  box: { minWidth: 0, width: '72px' },
  sum: { display: 'flex', alignItems: 'center', gap: '8px', minHeight: '24px' },
});

interface OutOf100EditorProps {
  /** Where numbers wait that are no answer yet. */
  place: DraftPlace;
  states: string[];
  /** The stored answer; this and the next two are shares of 1, one for each state. */
  probabilities?: number[];
  /** What the table has where it can't match the answer. */
  fitted?: number[];
  /** The baseline's answer. */
  compare?: number[];
  caption?: AnswerCaption;
  /** The question. */
  ariaLabel: string;
  /** Nothing takes the answer away. */
  onCommit(probabilities: number[] | undefined): void;
  /** Numbers that are not stored yet; nothing once they are. */
  onLive?(shares: StateCounts | undefined, addsTo100: boolean): void;
}

interface Edit {
  /** The answer that the numbers were read from. */
  stored: string;
  counts: StateCounts;
  texts: string[];
  /** Something was changed that no answer holds yet. */
  dirty: boolean;
}

/** How many of 100 cases fall in each state: bars to drag, boxes to type in. */
export function OutOf100Editor(props: OutOf100EditorProps) {
  const { place, states, probabilities, fitted, compare, caption, ariaLabel, onCommit, onLive } = props;
  const styles = useStyles();
  const [status, say] = useAnswerStatus();
  const stored = JSON.stringify([states.length, probabilities]);
  const fresh = () =>
    editOf(
      stored,
      states.map((_, i) => storedCount(probabilities?.[i])),
    );
  const [settled, settle] = useState(fresh);
  if (settled.stored !== stored || settled.counts.length !== states.length) settle(fresh());
  const [draft, setDraft] = useAnswerDraft<Edit>(place, stored);
  const edit = draft?.counts.length === states.length ? draft : settled;
  const { texts, dirty } = edit;
  // In a recovery copy nothing is written as null.
  const counts = edit.counts.map((count) => count ?? undefined);
  const setEdit = (next: Edit) => {
    if (!next.dirty) settle(next);
    setDraft(next.dirty ? next : undefined);
  };

  const commit = (counts: StateCounts) => {
    if (!(sumOf(counts) > 0)) return;
    setEdit({ ...editOf('', counts), dirty: false });
    onLive?.(undefined, false);
    const shares = sharesOf(counts);
    // Typing the same again is no change.
    if (JSON.stringify(shares) !== JSON.stringify(probabilities)) onCommit(shares);
  };
  const live = (counts: StateCounts) =>
    onLive?.(
      counts.map((count) => (count === undefined ? undefined : count / 100)),
      addsTo100(sumOf(counts)),
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page around learns once what was there before it
  useEffect(() => {
    if (dirty) live(counts);
  }, []);
  const show = (index: number, count: number | undefined) => {
    const changed = counts.with(index, count);
    setEdit({ ...edit, counts: changed, texts: texts.with(index, countText(count)), dirty: true });
    return changed;
  };
  const set = (index: number, count: number | undefined) => {
    say();
    const changed = show(index, count);
    live(changed);
    if (changed.every((each) => each === undefined)) {
      setEdit(editOf(probabilities ? '' : stored, changed));
      if (probabilities) onCommit(undefined);
    } else if (addsTo100(sumOf(changed))) commit(changed);
  };
  const leaveBox = (index: number) => {
    if (!dirty) return;
    // A box shows fewer digits than the count has.
    if (texts[index] === countText(counts[index])) return set(index, counts[index]);
    const typed = parseOutOf100(texts[index]);
    if (isCount(typed)) set(index, typed);
    else say(`“${texts[index].trim()}” is not a number from 0 to 100.`, true);
  };
  const paste = (text: string) => {
    const { values, error } = parsePastedAnswer(text, states);
    if (!values) return say(error, true);
    const pasted = values.map((value) => Number(value.toPrecision(6)));
    if (addsTo100(sumOf(pasted))) commit(pasted);
    else {
      setEdit({ ...editOf(stored, pasted), dirty: true });
      live(pasted);
    }
    say(`Pasted ${pasted.length} values.`);
  };
  const takePaste = (event: ClipboardEvent) => {
    const text = event.clipboardData.getData('text/plain');
    // A single number belongs in the box that it is pasted into.
    if (event.target instanceof HTMLInputElement && !/[\t\n/;,]/.test(text)) return;
    event.preventDefault();
    paste(text);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out like this
    <div role="group" aria-label={ariaLabel} className={styles.root} onPaste={takePaste}>
      <AnswerToolbar {...{ states, counts, caption, status, say }} onPaste={paste} />
      <div className={styles.rows}>
        {states.map((state, i) => (
          <Fragment key={i}>
            <span className={styles.label} style={{ gridArea: `${i + 1} / 1` }}>
              {state}
            </span>
            <Input
              size="small"
              className={styles.box}
              style={{ gridArea: `${i + 1} / 3` }}
              input={{ inputMode: 'decimal', style: { textAlign: 'right' } }}
              aria-label={`${state}, typed`}
              aria-invalid={!isCount(parseOutOf100(texts[i] ?? '')) || undefined}
              value={texts[i] ?? ''}
              onChange={(_, { value }) => setEdit({ ...edit, texts: texts.with(i, value), dirty: true })}
              onBlur={() => leaveBox(i)}
              onKeyDown={commitOnEnter}
            />
          </Fragment>
        ))}
        {/* After the boxes: Tab goes from number to number. */}
        {states.map((state, i) => (
          <div key={i} style={{ gridArea: `${i + 1} / 2` }}>
            <CountBar
              name={`${state} out of 100`}
              count={counts[i]}
              compare={storedCount(compare?.[i])}
              fitted={storedCount(fitted?.[i])}
              onDrag={(count) => show(i, count)}
              onSet={(count) => set(i, count)}
            />
          </div>
        ))}
      </div>
      <SumLine counts={counts} onNormalise={commit} />
    </div>
  );
}

function editOf(stored: string, counts: StateCounts): Edit {
  return { stored, counts, texts: counts.map(countText), dirty: false };
}

/** Whether it can stand in a box, where nothing may too. */
const isCount = (typed: number | undefined) => typed === undefined || (typed >= 0 && typed <= 100);

function storedCount(share: number | undefined) {
  return share === undefined || !Number.isFinite(share) ? undefined : Number((share * 100).toPrecision(6));
}

function SumLine({ counts, onNormalise }: { counts: StateCounts; onNormalise(counts: StateCounts): void }) {
  const styles = useStyles();
  const normalised = normalisedCounts(counts);
  if (counts.every((count) => count === undefined))
    return (
      <span className={styles.sum}>
        Drag each bar, or type the numbers: out of 100 cases, how many in each state.
      </span>
    );
  const sum = sumOf(counts);
  if (addsTo100(sum)) return <span className={styles.sum}>Adds to 100.</span>;
  const rest = sum < 100 ? `${oneDecimal(100 - sum)} still to place.` : `${oneDecimal(sum - 100)} over.`;
  return (
    <span className={styles.sum}>
      <b>
        Adds to {oneDecimal(sum)}: {rest}
      </b>
      <AppTooltip
        content={
          normalised
            ? 'Make the numbers add to 100: a state without one takes the rest, else all keep their proportions.'
            : 'Give all states but one a number first.'
        }
        relationship="description"
      >
        <Button
          size="small"
          appearance="primary"
          disabledFocusable={!normalised}
          onClick={() => normalised && onNormalise(normalised)}
        >
          Normalise
        </Button>
      </AppTooltip>
    </span>
  );
}
