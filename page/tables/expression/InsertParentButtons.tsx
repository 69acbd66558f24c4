/*
 * Shows a one-line input for part of a condition beside menus for functions, parents and
 * constants. Typing and menu picks both go through `useExpressionField`, which is handed the value
 * and the change callback and gives back the text to show. The menu for parents and constants
 * appears only when there is at least one of either.
 */
import { Input, MenuDivider, MenuItem, makeStyles } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { InsertFunctionMenu } from '../picker/InsertFunctionMenu';
import { InsertMenu } from './InsertMenu';
import { ConstantMenuItems } from './ParentMenuItems';
import { PLAIN_TYPING, useExpressionField } from './useExpressionField';

const useStyles = makeStyles({
  row: { display: 'inline-flex', alignItems: 'center', gap: '2px', minWidth: 0 },
  input: { minWidth: 0, fontFamily: 'var(--fontFamilyMonospace)', fontVariantLigatures: 'none' },
  id: { fontFamily: 'var(--fontFamilyMonospace)' },
});

interface InsertParentButtonsProps {
  value: string;
  /** Called with every key. */
  onChange(text: string): void;
  /**
   * Also the field's accessible name, with "Expression" used when it is missing.
   */
  placeholder?: string;
  /** `text` is inserted in place of the id. */
  parents: readonly { id: string; name: string; text?: string }[];
  /**
   * The value is only shown beside the name; picking a constant inserts its name.
   */
  constants: readonly { name: string; value?: unknown }[];
  width?: number;
  /**
   * False takes away the function menu alone; parents and constants can still be inserted.
   */
  mathFunctions?: boolean;
}

/** A small field for one side of a condition, with the menus that fill it. */
export function InsertParentButtons({
  value,
  onChange,
  placeholder,
  parents,
  constants,
  width = 120,
  mathFunctions = true,
}: InsertParentButtonsProps) {
  const styles = useStyles();
  // `insert` takes finished text: a parent { id: 'a' } inserts "a", while { id: 'a', text:
  // 'Previous(a)' } inserts "Previous(a)".
  const { input, text, setTyped, insert, insertFunction } = useExpressionField(value, onChange);
  return (
    <span className={styles.row}>
      <Input
        {...PLAIN_TYPING}
        ref={input}
        size="small"
        className={styles.input}
        style={{ width }}
        placeholder={placeholder}
        aria-label={placeholder ?? 'Expression'}
        value={text}
        onChange={(_, data) => {
          // The typed text is held here until blur clears it, while the caller hears of each key
          // at once. Both calls are needed: one for the field, one for the owner of the value.
          setTyped(data.value);
          onChange(data.value);
        }}
        onBlur={() => setTyped(undefined)}
      />
      {mathFunctions && <InsertFunctionMenu iconOnly onPick={insertFunction} />}
      {parents.length + constants.length > 0 && (
        <InsertMenu
          icon={<AddRegular />}
          tip="Insert a parent or constant"
          name="Insert parent or constant"
          positioning="below-end"
        >
          {parents.map(({ id, name, text: read = id }) => (
            <MenuItem
              key={id}
              secondaryContent={{ children: read, className: styles.id }}
              onClick={() => insert(read)}
            >
              {name}
            </MenuItem>
          ))}
          {parents.length > 0 && constants.length > 0 && <MenuDivider />}
          <ConstantMenuItems constants={constants} onInsert={insert} />
        </InsertMenu>
      )}
    </span>
  );
}
