/*
 * Shows one labelled input for an expression, with its error and with menus that insert functions,
 * parents and constants. What is typed is a draft in the field hook and reaches the owner only on
 * Enter or on leaving, while the menus commit through the same hook at once. The owner keeps the
 * stored text and decides what is wrong with it; the box merely displays both. Other forms can
 * thus use it for any parameter or bound.
 */
import { Input, MenuDivider, makeStyles, mergeClasses } from '@fluentui/react-components';
import { AddRegular, ErrorCircleRegular } from '@fluentui/react-icons';
import { useId } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MathText } from '../../kit/text/MathText';
import type { ExpressionParent } from '../functions/parentInsertion';
import type { ReadLags } from '../functions/timeFunctions';
import { InsertFunctionMenu } from '../picker/InsertFunctionMenu';
import { TimeFunctionMenu } from '../picker/TimeFunctionMenu';
import { EditMenu } from './EditMenu';
import { InsertMenu } from './InsertMenu';
import { ConstantMenuItems, ParentMenuItems } from './ParentMenuItems';
import { keepFocus, PLAIN_TYPING, useExpressionField } from './useExpressionField';

/**
 * The zero minimum widths let the input shrink inside flex and grid parents instead of pushing its
 * menus out. Ligatures are off so that operators stay visible as the characters that were typed.
 */
const useStyles = makeStyles({
  box: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  label: {
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
    marginBottom: '2px',
  },
  row: { display: 'flex', alignItems: 'center', gap: '2px' },
  field: { flex: 1, minWidth: 0 },
  menus: { display: 'inline-flex', gap: '2px' },
  input: {
    width: '100%',
    minWidth: 0,
    fontFamily: 'var(--fontFamilyMonospace)',
    fontVariantLigatures: 'none',
  },
  wrong: { outline: '2px solid var(--colorStatusDangerBorder2)', outlineOffset: '-1px' },
  error: { display: 'inline-flex', color: 'var(--colorStatusDangerForeground1)' },
  hint: { marginTop: '2px', fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

interface ExpressionBoxProps {
  label: string;
  /**
   * The stored text, against which a draft is compared before it is committed.
   */
  value: string;
  /** What is wrong with the value. */
  error?: string;
  /**
   * Also gives the time menu its names; a parent that is not in the list appears there by its id.
   */
  parents: readonly ExpressionParent[];
  /** Names of constants. */
  variables: readonly string[];
  /** Called on Enter and when the field is left, each with another text, and at once by its menus. */
  onCommit(text: string): void;
  mathFunctions?: boolean;
  hint?: string;
  /**
   * Adds the menu of time functions, for an expression that can read earlier steps.
   */
  dynamic?: boolean;
  /**
   * Used only by the time menu, so it matters only together with dynamic.
   */
  lags?: ReadLags;
}

/** One parameter or bound that may be an expression. */
export function ExpressionBox({
  label,
  value,
  error,
  parents,
  variables,
  onCommit,
  mathFunctions = false,
  hint,
  dynamic = false,
  lags = new Map(),
}: ExpressionBoxProps) {
  const styles = useStyles();
  const id = useId();
  // The hook gets onCommit too, because an insertion from a menu doesn't pass through commit
  // below.
  const field = useExpressionField(value, onCommit);
  // While isUnset holds, focusing the input selects its whole text, so that the first key replaces
  // it.
  const { input, text, typed, setTyped, isUnset, insert, insertFunction } = field;
  // Runs on blur and on Enter, except for an Enter that only confirms characters in an input
  // method. With "2" stored and "3" typed, Enter calls onCommit("3"); leaving the field afterwards
  // finds no draft and calls nothing.
  const commit = () => {
    // The draft goes even when it equals the stored text. The constant typed still holds this
    // render's draft, so the comparison below is not affected.
    setTyped(undefined);
    if (typed !== undefined && typed !== value) onCommit(typed);
  };
  return (
    <div className={styles.box}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <div className={styles.row}>
        <EditMenu text={field.edited} className={styles.field}>
          <Input
            {...PLAIN_TYPING}
            id={id}
            ref={input}
            size="small"
            className={mergeClasses(styles.input, error && styles.wrong)}
            aria-invalid={!!error}
            value={text}
            onFocus={() => isUnset && input.current?.select()}
            onChange={(_, data) => setTyped(data.value)}
            onBlur={commit}
            onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && commit()}
            contentAfter={
              error && (
                <AppTooltip content={error} relationship="label">
                  <span role="img" className={styles.error}>
                    <ErrorCircleRegular />
                  </span>
                </AppTooltip>
              )
            }
          />
        </EditMenu>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside have the focus */}
        <span className={styles.menus} onMouseDown={keepFocus}>
          {mathFunctions && <InsertFunctionMenu iconOnly onPick={insertFunction} />}
          {dynamic && (
            <TimeFunctionMenu
              iconOnly
              lags={lags}
              nameOf={(parentId) => parents.find((parent) => parent.id === parentId)?.name ?? parentId}
              onFunction={insertFunction}
              onText={insert}
            />
          )}
          {parents.length + variables.length > 0 && (
            <InsertMenu icon={<AddRegular />} tip="Insert a parent, an Indicator or a constant">
              <ParentMenuItems parents={parents} onInsert={insert} />
              {parents.length > 0 && variables.length > 0 && <MenuDivider />}
              <ConstantMenuItems constants={variables.map((name) => ({ name }))} onInsert={insert} />
            </InsertMenu>
          )}
        </span>
      </div>
      {hint && (
        <div className={styles.hint}>
          <MathText text={hint} />
        </div>
      )}
    </div>
  );
}
