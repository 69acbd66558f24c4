/*
 * Holds the controls that editors of interval lists share: copy, paste and reset buttons, a box
 * that adds a point, a form that generates equal intervals, and a memory for end rows replaced by
 * "∞". The components keep only the text of their own boxes and pass it on unparsed through
 * callbacks; the list itself, its checks and its storing stay with the editor that uses them.
 */
import { Button } from '@fluentui/react-components';
import { ArrowResetRegular, ClipboardPasteRegular, CopyRegular } from '@fluentui/react-icons';
import { useRef, useState } from 'react';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { IconButton } from '../../kit/controls/IconButton';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { useStateStyles } from './StatesBlock';

/** Puts another first (0) or last (-1) row into a list. Ticked and unticked again, "∞" leaves the row that was there. */
export function useEndRow() {
  // Kept in a ref because a change to it needs no new render. It lasts as long as the component
  // that calls the hook stays mounted.
  const replaced = useRef(new Map<string, string>());
  // The key is the end, its row and that row's neighbour, so a remembered row comes back only
  // beside the neighbour it had. In a list of one row the neighbour is undefined and joins as
  // empty text.
  const placeOf = (rows: readonly string[], end: 0 | -1) =>
    [end, rows.at(end), rows.at(end ? -2 : 1)].join('\n');
  return (rows: readonly string[], next: readonly string[], end: 0 | -1): string[] => {
    // With "0 - 4", "5 - 9", ticking the end stores "5 - 9" under the key of "5 - ∞" beside "0 -
    // 4". Unticking proposes the point "5", but finds that entry and puts "5 - 9" back.
    const before = replaced.current.get(placeOf(rows, end));
    // Each switch also remembers the row it replaces, so the way back works in both directions.
    replaced.current.set(placeOf(next, end), rows.at(end)!);
    return next.with(end, before ?? next.at(end)!);
  };
}

interface ListActionsProps {
  /** "states" or "boundaries". */
  what: string;
  resetTip: string;
  /**
   * A function, so that the text is built from the rows at the moment of the click.
   */
  text(): string;
  onPaste(text: string): void;
  onReset(): void;
}

/** Copies the list, takes one from the clipboard, and brings the type's own back. */
export function ListActions({ what, resetTip, text, onPaste, onReset }: ListActionsProps) {
  const tell = (error: unknown) => console.warn('[states] the clipboard did not answer', error);
  return (
    <>
      <IconButton
        tip={`Copy ${what}`}
        icon={<CopyRegular />}
        onClick={() => navigator.clipboard.writeText(text()).catch(tell)}
      />
      <IconButton
        tip={`Paste ${what}`}
        icon={<ClipboardPasteRegular />}
        onClick={() => navigator.clipboard.readText().then(onPaste).catch(tell)}
      />
      <IconButton tip={resetTip} icon={<ArrowResetRegular />} onClick={onReset} />
    </>
  );
}

interface AddPointProps {
  ariaLabel: string;
  placeholder: string;
  /** The button rests while the box is empty. */
  needsText?: boolean;
  /** Answers whether the point was added; otherwise the text stays to be mended. */
  onAdd(text: string): boolean;
}

export function AddPoint({ ariaLabel, placeholder, needsText, onAdd }: AddPointProps) {
  const styles = useStateStyles();
  const [text, setText] = useState('');
  const add = () => {
    // The disabled button does not stop the Enter key, which calls add directly, so the test is
    // repeated here.
    if (needsText && !text.trim()) return;
    if (onAdd(text)) setText('');
  };
  return (
    <div className={styles.line}>
      <span>Add point at</span>
      <NumberTextInput
        className={styles.short}
        aria-label={ariaLabel}
        placeholder={placeholder}
        value={text}
        onText={setText}
        onKeyDown={(event) => event.key === 'Enter' && add()}
      />
      <Button size="small" disabled={needsText && !text.trim()} onClick={add}>
        Add point
      </Button>
    </div>
  );
}

interface GenerateIntervalsProps {
  count: string;
  /** What the two ends are called for a screen reader. */
  endNames: readonly [string, string];
  /**
   * Gets the count as it stands in the box, on each render, so the text may be empty or no number.
   */
  note(count: string): string;
  /**
   * Returns nothing: the boxes keep their text whether or not the intervals could be made.
   */
  onGenerate(count: string, min: string, max: string): void;
}

export function GenerateIntervals({ count: usual, endNames, note, onGenerate }: GenerateIntervalsProps) {
  const styles = useStateStyles();
  // The prop is only the starting value; later changes to it don't reach the box.
  const [count, setCount] = useState(usual);
  const [min, setMin] = useState('0');
  const [max, setMax] = useState('10');
  // A plain function and not a component: a component declared during render would be a new type
  // each time, and its field would lose focus at every key.
  const box = (name: string, value: string, onChange: (text: string) => void) => (
    <NumberTextInput className={styles.short} aria-label={name} value={value} onText={onChange} />
  );
  return (
    <TitledBlock title="Generate equal intervals">
      <div className={styles.line}>
        <span className={styles.phrase}>Make {box('number of intervals', count, setCount)} intervals</span>
        <span className={styles.phrase}>
          from {box(endNames[0], min, setMin)} to {box(endNames[1], max, setMax)}
        </span>
        <Button size="small" onClick={() => onGenerate(count, min, max)}>
          Generate
        </Button>
      </div>
      <div className={styles.note}>{note(count)}</div>
    </TitledBlock>
  );
}
