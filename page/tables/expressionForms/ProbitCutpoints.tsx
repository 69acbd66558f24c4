/*
 * Gives two ways to edit the cut-points of a Probit: as the states' shares with the predictor at
 * 0, or as the boundaries themselves. Both hold what is typed in useTypedTexts, show it through
 * TextLines, and apply the fields together when the focus leaves the group or Enter is pressed. An
 * accepted change goes out through onChange as a full list of cut-point texts; a refused one stays
 * in the fields with a message.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, useState } from 'react';
import { isOneArgument } from '../../../common/expressions/expressionCall';
import { MutedText } from '../../kit/text/MutedText';
import {
  cutpointsFromSplit,
  fourDecimalText,
  numberIn,
  probabilitiesFromCutpoints,
  sixDecimalText,
} from '../../model/tables/choiceModels';
import { useFormStyles } from '../forms/useFormStyles';
import { NOT_ONE_ARGUMENT } from './PredictorInput';

const useStyles = makeStyles({
  lines: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, max-content) 96px minmax(0, 1fr)',
    alignItems: 'center',
    gap: '4px 8px',
    fontVariantNumeric: 'tabular-nums',
  },
  label: { overflowWrap: 'anywhere' },
});

interface SplitProps {
  states: readonly string[];
  cutpoints: readonly string[];
  onChange(cutpoints: string[]): void;
}

/** The states' shares while the predictor is 0. The cut-points follow from them. */
export function BaselineShares({ states, cutpoints, onChange, leadIn }: SplitProps & { leadIn: string }) {
  const shares = sharesOf(cutpoints)?.map(fourDecimalText);
  const [texts, type] = useTypedTexts(shares ?? []);
  const [refused, setRefused] = useState<readonly string[]>();
  if (!shares)
    return (
      <MutedText>
        A cutpoint is an expression rather than a number, so the baseline cannot be shown. Edit the cutpoints
        directly.
      </MutedText>
    );
  const apply = () => {
    // Passing through the fields must change nothing: applying the rounded shares would shift
    // cut-points that were written with more digits.
    if (texts.every((text, i) => text === shares[i])) return;
    const numbers = texts.map(numberIn);
    const split = numbers.every((share) => share !== undefined && share >= 0)
      ? cutpointsFromSplit(numbers as number[])
      : [];
    // A text that is no number, or a negative one, has become an empty list, for which every()
    // alone would be true. A first or last share of 0 puts a boundary at infinity, which the
    // finite test turns away.
    const applies = split.length > 0 && split.every(Number.isFinite);
    // The array itself is kept, not a flag: the next keystroke makes a new array, so refused ===
    // texts fails and the message goes without a reset.
    if (!applies) return setRefused(texts);
    // Typing 2 and 2 over an even split gives the same cut-points, so nothing new would come from
    // outside to replace the typed texts; dropping them here lets the scaled shares show.
    type(undefined);
    onChange(split.map(sixDecimalText));
  };
  return (
    <>
      <div>
        {leadIn} how would you split the states? Enter probabilities; they are scaled to sum to 1, and the
        cutpoints follow from them.
      </div>
      <TextLines
        lines={states.map((state) => ({ label: state, name: `Share of ${state}` }))}
        texts={texts}
        onType={type}
        onLeave={apply}
      />
      {refused === texts && (
        <Refusal>
          Not applied: shares are numbers from 0, and the first and the last state need more than 0.
        </Refusal>
      )}
    </>
  );
}

/** The places on the hidden scale where one state ends and the next begins. */
export function CutpointFields({ states, cutpoints, onChange }: SplitProps) {
  const [texts, type] = useTypedTexts(cutpoints);
  const [refused, setRefused] = useState<readonly string[]>();
  const shares = sharesOf(cutpoints);
  const apply = () => {
    // Unlike a share, a cut-point may be a formula, but it must stay one argument or the
    // cut-points after it would move up a place.
    const applies = texts.every((text) => text.trim() && isOneArgument(text));
    // The typed texts need no clearing here: once the changed cut-points come back as props,
    // useTypedTexts lets go of them.
    if (!applies) setRefused(texts);
    else if (texts.some((text, i) => text.trim() !== cutpoints[i])) onChange([...texts]);
  };
  return (
    <>
      <div>
        Boundaries on the latent scale, strictly increasing. Type these directly when reproducing a fitted
        model; otherwise the baseline split is the easier way in.
      </div>
      <TextLines
        lines={cutpoints.map((_, i) => {
          const label = `${states[i]} | ${states[i + 1]}`;
          // Line i carries the share of the state below boundary i, so with three states there are
          // two lines and the last state's share is not listed. The note is left out when shares
          // is undefined.
          return { label, name: label, note: shares && `P(${states[i]}) = ${fourDecimalText(shares[i])}` };
        })}
        texts={texts}
        onType={type}
        onLeave={apply}
      />
      {refused === texts && (
        <Refusal>
          {texts.every((text) => text.trim())
            ? NOT_ONE_ARGUMENT
            : 'Not applied: every cutpoint needs a value.'}
        </Refusal>
      )}
    </>
  );
}

/** Nothing while a cut-point is no number. */
function sharesOf(cutpoints: readonly string[]): number[] | undefined {
  const numbers = cutpoints.map(numberIn);
  return numbers.includes(undefined) ? undefined : probabilitiesFromCutpoints(numbers as number[]);
}

/** Texts as they are typed, until others come from outside or the typed ones are taken back. */
function useTypedTexts(texts: readonly string[]) {
  // Joined into one string so that the comparison is by content. The shares are a new array on
  // each render, and comparing by identity would discard the typed text at once.
  const source = texts.join('\n');
  const [typed, setTyped] = useState<{ source: string; texts: readonly string[] }>();
  const type = (next: readonly string[] | undefined) => setTyped(next && { source, texts: next });
  return [typed?.source === source ? typed.texts : texts, type] as const;
}

interface TextLinesProps {
  lines: readonly { label: string; name: string; note?: string }[];
  texts: readonly string[];
  onType(texts: readonly string[]): void;
  /** Called when the focus leaves all of the fields, since they belong together, and on Enter. */
  onLeave(): void;
}

function TextLines({ lines, texts, onType, onLeave }: TextLinesProps) {
  const styles = useStyles();
  const { field, note: noteStyle } = useFormStyles();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields inside have the focus
    <div
      className={styles.lines}
      onBlur={({ currentTarget, relatedTarget }) => {
        // relatedTarget is the element that receives the focus, or null when there is none;
        // contains(null) is false, so that counts as leaving. Moving from one field to the next
        // does not.
        if (!currentTarget.contains(relatedTarget)) onLeave();
      }}
    >
      {lines.map(({ label, name, note }, i) => [
        <span key={`label ${i}`} className={styles.label}>
          {label}
        </span>,
        <Input
          key={`text ${i}`}
          size="small"
          className={field}
          aria-label={name}
          value={texts[i] ?? ''}
          onChange={(_, { value }) => onType(texts.with(i, value))}
          onKeyDown={(event) => event.key === 'Enter' && onLeave()}
        />,
        <span key={`note ${i}`} className={mergeClasses(noteStyle, styles.label)}>
          {note}
        </span>,
      ])}
    </div>
  );
}

function Refusal({ children }: { children: ReactNode }) {
  return (
    <div role="alert" className={useFormStyles().problem}>
      {children}
    </div>
  );
}
