/*
 * Draws the row above an expression editor: the choice of mode, buttons that copy or replace the
 * whole expression, and whatever the owner adds at the right. The expression itself stays with the
 * owner. Copying hands out the text without its Arithmetic wrapper, and pasting sends the
 * clipboard's text through the wrapping again before it reports a change. An optional line below
 * tells what the expression fills, depending on whether the node is simulated.
 */
import { makeStyles } from '@fluentui/react-components';
import { ClipboardPasteRegular, CopyRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { unwrapArithmetic, wrapInToken } from '../../../common/expressions/expressionCall';
import { IconButton } from '../../kit/controls/IconButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { onOneLine } from './expressionEditor';
import type { ExpressionMode, ExpressionPlace } from './expressionEditorRules';

/**
 * The automatic margin pushes the extras to the right end, also after the row has wrapped.
 */
const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px' },
  extras: { display: 'flex', alignItems: 'center', gap: '6px', marginLeft: 'auto' },
});

interface ExpressionEditorHeaderProps {
  place: ExpressionPlace;
  value: string;
  /**
   * Called by the paste button only, with an expression that is already wrapped.
   */
  onChange(expression: string): void;
  mode: ExpressionMode;
  /** Without it there is no choice of modes. */
  onModeChange?(mode: ExpressionMode): void;
  /**
   * Adds the third mode to the choice; it has no effect where onModeChange is missing.
   */
  canElicit: boolean;
  extras: ReactNode;
  showSemantics: boolean;
}

export function ExpressionEditorHeader({
  place: { node, scope },
  value,
  onChange,
  mode,
  onModeChange,
  canElicit,
  extras,
  showSemantics,
}: ExpressionEditorHeaderProps) {
  const styles = useStyles();
  // Blank text disables the copy button, so the clipboard is not overwritten with nothing.
  const text = unwrapArithmetic(value);
  // Replaces the whole expression, whatever is selected in the editor below.
  const paste = async () => {
    // The clipboard may refuse.
    const pasted = onOneLine(await navigator.clipboard.readText().catch(() => '')).trim();
    // Requires a scope with a wrapToken; the assertion only tells the compiler so and checks
    // nothing at run time.
    const expression = wrapInToken(pasted, scope.wrapToken!, scope.allTokens);
    // An empty result or the text that is already stored is not reported, so neither counts as an
    // edit.
    if (expression && expression !== value.trim()) onChange(expression);
  };
  return (
    <>
      <div className={styles.row}>
        {onModeChange && (
          <SegmentedChoice<ExpressionMode>
            ariaLabel="How to edit the expression"
            value={mode}
            options={[
              ['guided', 'Guided'],
              ['raw', 'Raw'],
              ...(canElicit ? [['elicit', 'Elicit'] as const] : []),
            ]}
            onChange={onModeChange}
          />
        )}
        <IconButton
          icon={<CopyRegular />}
          tip="Copy the whole expression"
          disabled={!text.trim()}
          onClick={() => copyToClipboard(text)}
        />
        <IconButton
          icon={<ClipboardPasteRegular />}
          tip="Paste, replacing the whole expression"
          onClick={paste}
        />
        {extras && <div className={styles.extras}>{extras}</div>}
      </div>
      {showSemantics && (
        <MutedText>
          {isSimulationNode(node)
            ? 'Simulation node — states are generated automatically (dynamic discretisation).'
            : 'Fills the probability table over the node’s fixed states.'}
        </MutedText>
      )}
    </>
  );
}
