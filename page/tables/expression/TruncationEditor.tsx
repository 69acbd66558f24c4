/*
 * Shows a distribution's bounds on a button and edits them in a dialog. The stored window is
 * turned into two texts for the fields, which form a draft inside the dialog. Each render checks
 * the draft, and only Apply turns it back into a window for the caller. Remove reports no window,
 * and Cancel drops the draft.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { NOT_ONE_ARGUMENT } from '../expressionForms/PredictorInput';
import type { ExpressionParent } from '../functions/parentInsertion';
import { ExpressionBox } from './ExpressionBox';
import {
  boundsProblem,
  shownBounds,
  type TruncationWindow,
  truncationWords,
  windowToStore,
} from './truncationBounds';

const useStyles = makeStyles({
  surface: { resize: 'both', overflow: 'auto' },
  fields: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '12px' },
  problem: { color: 'var(--colorStatusDangerForeground1)' },
  button: { flexShrink: 0 },
});

/**
 * The problem 'empty' has no text here because it is not announced; it only keeps Apply disabled.
 */
const PROBLEMS = {
  broken: NOT_ONE_ARGUMENT,
  inverted: 'The upper bound must be above the lower bound.',
  'nothing left':
    'This distribution has no probability between these bounds, so nothing would be left to keep.',
};

interface TruncationEditorProps {
  /** The bounds at the end of the law's call. */
  window?: TruncationWindow;
  /**
   * Together with `variables`, what the two bound fields are given to offer, since a bound may be
   * an expression.
   */
  parents: readonly ExpressionParent[];
  variables: readonly string[];
  /** Why the distribution cannot be cut off. */
  disabledReason?: string;
  /** Called with nothing when the bounds are taken away. */
  onApply(window?: TruncationWindow): void;
  /** The probability between two numbers, where all parameters are numbers. */
  massIn?(lower: number, upper: number): number;
  /** The distribution's own ends. */
  support: readonly [low: number, high: number];
}

/** Cuts a distribution off at one or both sides. */
export function TruncationEditor(props: TruncationEditorProps) {
  // The same `support` is used to show the bounds, to check them and to store them. These steps
  // must agree on the distribution's ends.
  const { window, disabledReason, support } = props;
  const styles = useStyles();
  // Not enough by itself to show the form: a `disabledReason` hides it even while this is true.
  // The button stays focusable when disabled, so the tooltip with the reason can still be reached
  // by keyboard.
  const [open, setOpen] = useState(false);
  return (
    <>
      <AppTooltip content={disabledReason} relationship="description">
        <Button
          size="small"
          className={styles.button}
          appearance={window ? 'primary' : 'outline'}
          disabledFocusable={!!disabledReason}
          onClick={() => setOpen(true)}
        >
          {truncationWords(shownBounds(window, support))}
        </Button>
      </AppTooltip>
      {open && !disabledReason && <TruncationForm {...props} onClose={() => setOpen(false)} />}
    </>
  );
}

/**
 * Mounted only while the dialog is open, so its state lasts for one opening.
 */
function TruncationForm({
  window,
  parents,
  variables,
  onApply,
  massIn,
  support,
  onClose,
}: TruncationEditorProps & { onClose(): void }) {
  const styles = useStyles();
  // Read once, on mounting. Each opening starts from the stored window, and a window that changes
  // meanwhile does not overwrite the draft.
  const [bounds, setBounds] = useState(() => shownBounds(window, support));
  // Each field commits the whole pair, taking the other side from here: with "2" and "5",
  // committing "7" as the upper bound gives ["2", "7"].
  const [lower, upper] = bounds;
  // Any problem blocks Apply, but not Remove or Cancel. `massIn` may be missing, as it exists only
  // where all parameters are numbers.
  const problem = boundsProblem(bounds, support, massIn);
  // Called without an argument it takes the truncation away. The dialog is closed before the
  // caller is told.
  const apply = (next?: TruncationWindow) => {
    onClose();
    onApply(next);
  };
  // Shared by both fields, so that the two bounds accept the same names and functions.
  const field = { parents, variables, mathFunctions: true };
  return (
    <ModalFrame
      title="Truncate this distribution"
      className={styles.surface}
      width={520}
      onClose={onClose}
      actions={
        <>
          {window && <Button onClick={() => apply()}>Remove</Button>}
          <Button onClick={onClose}>Cancel</Button>
          <Button
            appearance="primary"
            disabled={!!problem}
            onClick={() => apply(windowToStore(bounds, support))}
          >
            Apply
          </Button>
        </>
      }
    >
      <div>
        Probability outside these bounds is dropped and what remains is rescaled, so the shape inside the
        bounds is unchanged and simply weighs more. Bounds may be expressions.
      </div>
      <div className={styles.fields}>
        <ExpressionBox
          {...field}
          label="Lower bound"
          hint="Nothing below this is kept. Empty means no lower bound."
          value={lower}
          onCommit={(text) => setBounds([text, upper])}
        />
        <ExpressionBox
          {...field}
          label="Upper bound"
          hint="Nothing above this is kept. Empty means no upper bound."
          value={upper}
          onCommit={(text) => setBounds([lower, text])}
        />
      </div>
      {problem && problem !== 'empty' && (
        <div role="alert" className={styles.problem}>
          {PROBLEMS[problem]}
        </div>
      )}
      <MutedText>Leave one empty to truncate on one side only.</MutedText>
    </ModalFrame>
  );
}
