/*
 * Lets the user weight the ranked parents and writes the result as a mean expression. The current
 * text is parsed once into read and form; from then on form is the source, and the expression is
 * derived from it on each render. Nothing is applied until the user touches the form or presses
 * the button. After that, changes go out after a short wait, or at once when a field loses the
 * focus, both through the apply ref.
 */
import { Button, Checkbox, Input } from '@fluentui/react-components';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import { RANKED_AGGREGATIONS } from '../../../common/functions/rankedMeans';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { numberIn } from '../../model/tables/choiceModels';
import { Chooser } from '../forms/Chooser';
import { useFormStyles } from '../forms/useFormStyles';
import { CODE } from './PredictorInput';
import {
  parseRankedWeights,
  type RankedWeights,
  rankedWeightsExpression,
  writtenWeight,
} from './rankedWeights';

/** A change is applied when no other has followed for so long. */
const APPLY_AFTER_MS = 250;

interface RankedWeightsFormProps {
  /** The node's ranked parents. */
  parents: readonly { id: string; name: string }[];
  /** The mean as it is; read once, when the form appears. */
  current: string;
  onApply(mean: string): void;
}

/** Builds the mean of a ranked node from its ranked parents. */
export function RankedWeightsForm({ parents, current, onApply }: RankedWeightsFormProps) {
  const styles = useFormStyles();
  // Kept for the life of the form, because read also tells which weights were formulas at the
  // start and may therefore stay as they are.
  const [read] = useState(() => parseRankedWeights(current, parents));
  const [form, setForm] = useState<Required<RankedWeights>>(() => ({
    agg: read?.agg ?? 'wmean',
    weights: read?.weights ?? {},
    ids: read?.ids ?? parents.map(({ id }) => id),
    mix: read?.mix ?? { min: '1', max: '1' },
  }));
  const [touched, setTouched] = useState(false);
  const change = (changes: Partial<RankedWeights>) => {
    // Merges into the form of this render, so two changes made in the same render would have to be
    // passed in one call.
    setForm({ ...form, ...changes });
    setTouched(true);
  };

  const { agg, mix } = form;
  // Rebuilt from the parents as they are now: a parent without a weight gets 3, and weights of
  // parents that are gone drop out.
  const weights = Object.fromEntries(parents.map(({ id }) => [id, entryOf(form.weights, id) ?? '3']));
  // Filtering the parents, not form.ids, restores their order, so an id that a checkbox appends at
  // the end still lands in its usual place.
  const ids = parents.map(({ id }) => id).filter((id) => form.ids.includes(id));
  // The empty text means that there is nothing to apply; the apply ref, the button and the preview
  // all test for it.
  const expression = ids.length < 2 ? '' : rankedWeightsExpression({ agg, weights, ids, mix }, read);
  // Blanks are ignored, so wmean(2,a,3,b) is not rewritten for its spacing. A weight out of bounds
  // does make a difference: a 9 in a wmean is written as 5.
  const isCurrent = withoutBlanks(expression) === withoutBlanks(current);
  const apply = useRef(() => {});
  // Without a dependency list this runs after every render, so the timer calls the newest closure.
  // If leaving a field has already applied the change and current has caught up, isCurrent is true
  // and the timer does nothing.
  useLayoutEffect(() => {
    apply.current = () => {
      if (expression && !isCurrent) onApply(expression);
    };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the form starts the wait anew
  useEffect(() => {
    // Opening the form must not alter the node, even if its expression would be written
    // differently.
    if (!touched) return;
    const timer = setTimeout(() => apply.current(), APPLY_AFTER_MS);
    // Also runs when the form goes away, which cancels a change that is still waiting.
    return () => clearTimeout(timer);
  }, [form, touched]);

  if (!parents.length) return <MutedText>Add ranked parent nodes to build a weighted mean.</MutedText>;
  // Chooses the field by what was read at the start, not by what is typed now, so a text field
  // does not turn into a number field halfway through. Number fields show the weight within the
  // bounds: 0.5 from a wmean appears as 1 under wmin, while the form still holds 0.5 for a switch
  // back.
  const weightField = (
    name: string,
    value: string,
    readText: string | undefined,
    onType: (text: string) => void,
  ) =>
    // A formula that was read can't be shown by a field for numbers.
    readText && numberIn(readText) === undefined ? (
      <Input
        size="small"
        className={styles.field}
        style={{ width: 64 }}
        aria-label={name}
        value={value}
        onChange={(_, data) => onType(data.value)}
        onBlur={() => {
          // The formula that was read passes unchanged; another text that is no number becomes the
          // least weight, so a k2 typed over k1 in a wmean ends as 0.5.
          const written = writtenWeight(agg, value, readText);
          if (touched && written !== value) onType(written);
        }}
      />
    ) : (
      <CommitNumberField
        ariaLabel={name}
        value={Number(writtenWeight(agg, value))}
        read={typedNumber}
        onCommit={(number) => onType(writtenWeight(agg, String(number)))}
      />
    );
  return (
    // Whoever goes on at once, to another node or to save, has no wait.
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields inside have the focus
    <div className={styles.card} onBlur={() => touched && apply.current()}>
      <div className={styles.line}>
        <b style={{ marginRight: 'auto' }}>Weighted combination of ranked parents</b>
        <Chooser
          label="Kind of combination"
          width={120}
          value={agg}
          options={RANKED_AGGREGATIONS.map(({ key, label }) => [key, label] as const)}
          onChange={(next) => change({ agg: next })}
        />
      </div>
      {agg === 'mixminmax' && mix && (
        <div className={styles.line}>
          {(['min', 'max'] as const).map((end) => (
            <span key={end} className={styles.line}>
              {end} weight
              {weightField(`${end} weight`, mix[end], read?.mix?.[end], (text) =>
                change({ mix: { ...mix, [end]: text } }),
              )}
            </span>
          ))}
        </div>
      )}
      {parents.map(({ id, name }) => {
        const takesPart = ids.includes(id);
        return (
          <div key={id} className={styles.head}>
            <Checkbox
              label={
                <>
                  {name || id}
                  {name && name !== id && (
                    <MutedText>
                      {' '}
                      <span style={CODE}>{id}</span>
                    </MutedText>
                  )}
                </>
              }
              checked={takesPart}
              onChange={(_, { checked }) =>
                change({ ids: checked ? [...ids, id] : ids.filter((each) => each !== id) })
              }
            />
            <span className={styles.end}>
              {agg !== 'mixminmax' &&
                takesPart &&
                weightField(`weight for ${name || id}`, weights[id], entryOf(read?.weights, id), (text) =>
                  change({ weights: { ...weights, [id]: text } }),
                )}
            </span>
          </div>
        );
      })}
      {expression && !touched && !isCurrent && (
        <Button
          size="small"
          appearance="primary"
          className={styles.start}
          onClick={() => {
            // Hides the button and lets later changes apply by themselves.
            setTouched(true);
            onApply(expression);
          }}
        >
          Use these weights
        </Button>
      )}
      {expression ? (
        <span style={{ ...CODE, overflowWrap: 'anywhere' }}>{expression}</span>
      ) : (
        <MutedText>Select at least two parents.</MutedText>
      )}
    </div>
  );
}

function withoutBlanks(text: string) {
  return text.replace(/\s/g, '');
}
