/*
 * Supplies menu entries that hand expression text to the caller's `onInsert`; the surrounding menu
 * is the caller's. Parents with testable states appear twice, first as a submenu of state tests
 * and then as plain entries, while constants are a separate list.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import { SubMenu } from '../../kit/controls/SubMenu';
import {
  type ExpressionParent,
  indicatorExpression,
  indicatorStateChoices,
  isIndicatorTarget,
  parentInsertText,
  parentText,
} from '../functions/parentInsertion';

const MONO = { fontFamily: 'var(--fontFamilyMonospace)' };

interface ParentMenuItemsProps {
  parents: readonly ExpressionParent[];
  /**
   * Changes only the text of the plain parent entries; the state tests are the same either way.
   */
  comparative?: boolean;
  onInsert(text: string): void;
}

/** Tests of a parent's states, then the parents themselves. */
export function ParentMenuItems({ parents, comparative = false, onInsert }: ParentMenuItemsProps) {
  // With no such parent, both the submenus and the divider disappear. A state for which no test
  // can be written inserts the parent's own text instead.
  const targets = parents.filter(isIndicatorTarget);
  return (
    <>
      {targets.map((parent) => (
        <SubMenu key={parent.id} label={`Indicator(${parent.name}, …)`}>
          {indicatorStateChoices(parent).map(({ label, hint }) => (
            <MenuItem
              key={label}
              onClick={() => onInsert(indicatorExpression(parent, label) ?? parentText(parent))}
            >
              {label}
              {hint && ` (your label: ${hint})`}
            </MenuItem>
          ))}
        </SubMenu>
      ))}
      {targets.length > 0 && <MenuDivider />}
      {parents.map((parent) => {
        // Worked out once, so that the text shown beside the name is exactly what a click inserts.
        const text = parentInsertText(parent, comparative);
        return (
          <MenuItem
            key={parent.id}
            secondaryContent={{ children: text, style: MONO }}
            onClick={() => onInsert(text)}
          >
            {parent.name}
          </MenuItem>
        );
      })}
    </>
  );
}

interface ConstantMenuItemsProps {
  constants: readonly { name: string; value?: unknown }[];
  onInsert(text: string): void;
}

export function ConstantMenuItems({ constants, onInsert }: ConstantMenuItemsProps) {
  // Only undefined hides the value: 0 is shown as "= 0". Names serve as keys and must therefore be
  // unique.
  return constants.map(({ name, value }) => (
    <MenuItem
      key={name}
      secondaryContent={value === undefined ? undefined : `= ${value}`}
      onClick={() => onInsert(name)}
    >
      <span style={MONO}>{name}</span>
    </MenuItem>
  ));
}
