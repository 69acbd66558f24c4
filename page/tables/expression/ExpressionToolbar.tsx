/*
 * Offers a menu for each kind of thing that the scope lets an expression contain, and disappears
 * when there is none. It keeps no state and doesn't touch the editor. A pick becomes either
 * finished text or a snippet template, and the owner's two callbacks insert it at the right place.
 * Pressing the mouse on the row goes through keepFocus, as in the single-parameter box.
 */
import { MenuItem, makeStyles } from '@fluentui/react-components';
import { BracesVariableRegular, FlowchartRegular, TextBulletListLtrRegular } from '@fluentui/react-icons';
import { quoteState } from '../../../common/expressions/quotedStates';
import { InsertFunctionMenu } from '../picker/InsertFunctionMenu';
import { TimeFunctionMenu } from '../picker/TimeFunctionMenu';
import { type ExpressionScope, readLagsOf } from './expressionScope';
import { InsertMenu } from './InsertMenu';
import { ConstantMenuItems, ParentMenuItems } from './ParentMenuItems';
import { keepFocus } from './useExpressionField';

/**
 * The nested selector reaches the buttons inside the menus, which take no class from here.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '2px',
    margin: '0 0 4px -8px',
    '& .fui-Button': { minHeight: '24px' },
  },
});

interface ExpressionToolbarProps {
  scope: ExpressionScope;
  /**
   * Hides the time menu even where the scope is lagged.
   */
  noTimePicker: boolean;
  /**
   * Gets text to insert as it is: a parent, a constant or a state that is already quoted.
   */
  onText(text: string): void;
  /**
   * Gets the snippet of a picked function, which the owner expands as a template rather than as
   * plain text.
   */
  onSnippet(template: string): void;
}

/** The menus that put functions, parents and constants into the expression below. */
export function ExpressionToolbar({ scope, noTimePicker, onText, onSnippet }: ExpressionToolbarProps) {
  // Must stay above the early return, since React needs the same hooks in every render.
  const styles = useStyles();
  const { mathFunctions, lagged, parents, variables, comparative, states = [] } = scope;
  // States are offered only where the expression may compare with them, and only if there are
  // some.
  const hasStates = !!comparative && states.length > 0;
  // The lengths serve as truth values: 0 parents and 0 constants count as nothing to offer.
  const hasMenus = mathFunctions || lagged || parents.length || variables.length || hasStates;
  if (!hasMenus) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside have the focus
    <div className={styles.row} onMouseDown={keepFocus}>
      {mathFunctions && <InsertFunctionMenu onPick={({ snippet }) => onSnippet(snippet)} />}
      {lagged && !noTimePicker && (
        <TimeFunctionMenu
          lags={readLagsOf(scope)}
          nameOf={(id) => parents.find((parent) => parent.id === id)?.name ?? id}
          onFunction={({ snippet }) => onSnippet(snippet)}
          onText={onText}
        />
      )}
      {hasStates && (
        <InsertMenu icon={<TextBulletListLtrRegular />} label="Insert state">
          {states.map((state) => (
            <MenuItem key={state} onClick={() => onText(quoteState(state))}>
              {state}
            </MenuItem>
          ))}
        </InsertMenu>
      )}
      {parents.length > 0 && (
        <InsertMenu
          icon={<FlowchartRegular />}
          label="Insert parent"
          tip="Insert a parent or an Indicator over one of its states"
        >
          <ParentMenuItems parents={parents} comparative={comparative} onInsert={onText} />
        </InsertMenu>
      )}
      {variables.length > 0 && (
        <InsertMenu icon={<BracesVariableRegular />} label="Insert constant">
          <ConstantMenuItems constants={variables.map((name) => ({ name }))} onInsert={onText} />
        </InsertMenu>
      )}
    </div>
  );
}
