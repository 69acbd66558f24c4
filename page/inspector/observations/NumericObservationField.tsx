/*
 * Lets a user type a number or a range as the observation of a node, or the value that an
 * intervention sets it to. The typed text lives in the field until Enter or the loss of focus
 * hands it to commitNumericObservation, after which the field returns to the stored text. Two
 * hooks read the model store beside it: one finds a reason to flag the stored entry, the other
 * words a hint for the tip. Where no case or network is given, both hooks use the active one.
 */
import { Input, makeStyles } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import type { ObservationEntry } from '../../../common/document/documentTypes';
import { resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { foundEntryText } from '../../../common/document/readFinding';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useTypedText } from '../../kit/controls/useTypedText';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { entryHintText } from '../../rules/entries/entryText';
import { referenceCaseMarginal } from '../../rules/entries/valueBounds';
import { commitNumericObservation, type EntryPlace, storedEntryNote } from './commitObservation';

const useStyles = makeStyles({
  field: { flex: 1, minWidth: 0, '& input': { minWidth: 0 } },
  icon: { display: 'inline-flex', fontSize: '16px' },
});

interface NumericObservationFieldProps extends EntryPlace {
  /** What is observed, in the field's name; by default the node. */
  title?: string;
  /** The only entry of the observation. */
  entry?: ObservationEntry;
  /**
   * True while the field sets the node through do() instead of observing it.
   */
  intervening: boolean;
  /** Said of an observed range, before the other hints. */
  rangeTip?: ReactNode;
}

/** A field for a number, or for a range in which it lies: "≥5", "≤10", "5..10". */
export function NumericObservationField(props: NumericObservationFieldProps) {
  const { node, caseId, networkId, title = node.name, entry, intervening, rangeTip } = props;
  const styles = useStyles();
  // What was observed is not set.
  const stored = entry && !intervening ? foundEntryText(entry) : '';
  const modelId = useModelStore((state) => state.model.id);
  // The list names the place that the text belongs to, so it has to hold all that tells one stored
  // entry from another.
  const [text, setText] = useTypedText(stored, [modelId, node.id, caseId, networkId]);
  const flagged = useFlaggedValue(props);
  const hint = useEntryHint(props);
  // Both texts are handed over, the typed and the stored one. The stored text is the one of the
  // render that made this function, not what the commit may just have written. While intervening
  // it is empty, so the field is emptied after a commit.
  const commit = (typed: string) => {
    commitNumericObservation(typed, stored, props, intervening);
    // A text that was stored comes back in its stored form: "5.0" as "5".
    setText(stored);
  };
  // A rangeTip stands in place of the hint, which is used only where rangeTip is null or
  // undefined. The filter drops an empty line, so that no blank row is left above the general
  // advice.
  const tip = intervening ? (
    'Value to clamp this node to (do() intervention)'
  ) : (
    <>
      {[rangeTip ?? hint].filter(Boolean).map((line, i) => (
        <div key={i}>{line}</div>
      ))}
      <div>Uncertain? Enter a range — e.g. ≥5, ≤10, 5..10</div>
    </>
  );
  // For a flagged value the field gives up its own tip, and the reason hangs on the warning icon
  // instead. The flag's colour also goes before the border colour of an intervention.
  return (
    <AppTooltip content={flagged ? undefined : tip} relationship="description">
      <Input
        size="small"
        className={styles.field}
        style={{
          borderColor:
            flagged?.color ?? (intervening ? 'var(--colorPaletteMarigoldBorderActive)' : undefined),
        }}
        aria-label={`${intervening ? 'do()' : 'Observed'} value of ${title}`}
        placeholder="—"
        value={text}
        onChange={(_, { value }) => setText(value)}
        onBlur={() => commit(text)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          const field = event.currentTarget;
          // React would otherwise render after the handler, and select() would mark the typed text
          // just before it is replaced. With the flush, a stored 5 that was retyped as "5.0"
          // already reads "5" when it is selected.
          flushSync(() => commit(text));
          // Whoever types on means another value: 12 and then 13 are not 1213. A refusal has taken the keyboard.
          if (document.activeElement === field) field.select();
        }}
        contentAfter={
          flagged && (
            <AppTooltip content={flagged.message} relationship="label">
              <span role="img" className={styles.icon} style={{ color: flagged.color }}>
                <WarningRegular />
              </span>
            </AppTooltip>
          )
        }
      />
    </AppTooltip>
  );
}

/** Why the stored value looks wrong, in the colour to say it in. */
function useFlaggedValue({ node, caseId, networkId, entry }: NumericObservationFieldProps) {
  const model = useModelStore((state) => state.model);
  // The hook call inside the argument runs on each render, as the order of hooks demands. Its
  // selector follows the active network as long as the caller names none.
  const network = networkById(
    model,
    useModelStore((state) => networkId ?? state.activeNetworkId),
  );
  const shownCase = useModelStore((state) => caseId ?? state.activeCaseId);
  const failed = useModelStore((state) => !!state.calcError);
  const message = storedEntryNote(entry, model, network, node, shownCase);
  // A failed calculation changes the colour alone; whether there is a flag depends on the note.
  const color = failed ? 'var(--colorStatusDangerForeground1)' : 'var(--colorStatusWarningForeground1)';
  return message ? { message, color } : null;
}

function useEntryHint({ node, caseId, networkId }: EntryPlace) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const network = networkById(
    model,
    useModelStore((state) => networkId ?? state.activeNetworkId),
  );
  const shownCase = useModelStore((state) => caseId ?? state.activeCaseId);
  const reference = referenceCaseMarginal(model, network, node.id);
  // Without a network there is no case to apply to the node, so the hint is worded from the node
  // as it stands.
  return entryHintText(
    network ? nodeInCase(network, node, caseById(model, shownCase)) : node,
    reference?.values,
    resolvedNetworkEngine(model, network, particle),
    reference?.statistics,
  );
}
