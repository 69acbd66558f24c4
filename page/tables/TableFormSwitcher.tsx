/*
 * Shows the forms that a node's table can take as a group of toggle buttons, with the description,
 * the editor and the footer of the active form below. It keeps no state: a click reports the
 * wanted form through `onSwitch`, and the buttons change only when the caller passes another
 * `active`. Tooltips tell what the engine calculates from and why a form can't be chosen.
 */
import { makeStyles, ToggleButton } from '@fluentui/react-components';
import {
  BookmarkRegular,
  BranchForkRegular,
  BranchRegular,
  type FluentIcon,
  MathFormulaRegular,
  TableRegular,
  TableSplitRegular,
  TaskListLtrRegular,
} from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import type { TableForm } from '../../common/document/tableTypes';
import { AppTooltip } from '../kit/controls/Tooltips';
import { MutedText } from '../kit/text/MutedText';

/**
 * The record type demands an icon for every form, so a new form without one fails to compile.
 */
export const TABLE_FORM_ICONS: Record<TableForm, FluentIcon> = {
  manual: TableRegular,
  expression: MathFormulaRegular,
  partitioned: TableSplitRegular,
  asymmetric: BranchForkRegular,
  boolean: BranchRegular,
  rules: TaskListLtrRegular,
};

interface TableFormEntry {
  key: TableForm;
  label: string;
  /**
   * When false, the button is disabled unless its form is the active one.
   */
  available: boolean;
  /** Switching back restores what the form held. */
  hasStash: boolean;
  /**
   * Blocks switching to this form for the time being, though it is available.
   */
  busy?: boolean;
  icon: FluentIcon;
}

interface TableFormSwitcherProps {
  forms: readonly TableFormEntry[];
  active: TableForm;
  /**
   * Not called for the form that is already active.
   */
  onSwitch(form: TableForm): void;
  /** What the engine calculates from in place of the active form. */
  usedInstead?: string;
  /** Of the active form. */
  description?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
}

/**
 * The grid fits as many columns of at least 128px as it can: 400px hold three, as 3 × 128 + 2 × 4
 * = 392, and four would need 524. Labels need `minWidth: 0` to shrink and end in an ellipsis.
 */
const useStyles = makeStyles({
  switcher: { display: 'flex', flexDirection: 'column', alignItems: 'stretch', gap: '8px', minWidth: 0 },
  forms: { display: 'grid', gridTemplateColumns: 'repeat(auto-fit, minmax(128px, 1fr))', gap: '4px' },
  form: {
    justifyContent: 'flex-start',
    minWidth: 0,
    padding: '3px 7px',
    whiteSpace: 'nowrap',
    fontWeight: 400,
  },
  label: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', textAlign: 'left' },
  saved: { display: 'inline-flex', color: 'var(--colorBrandForeground1)' },
});

/** The forms of a node's table as buttons, over the editor of the active one. */
export function TableFormSwitcher({
  forms,
  active,
  onSwitch,
  usedInstead,
  description,
  children,
  footer,
}: TableFormSwitcherProps) {
  const styles = useStyles();
  return (
    <div className={styles.switcher}>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out as a grid */}
      <div role="group" aria-label="Form of the table" className={styles.forms}>
        {forms.map((form) => {
          // The active form is never disabled, even if it is unavailable or busy. The others are
          // disabled but keep the focus, so that their tooltip can still be reached by keyboard.
          const isActive = form.key === active;
          return (
            <AppTooltip
              key={form.key}
              content={tipOf(form, isActive, usedInstead)}
              relationship="description"
            >
              <ToggleButton
                size="small"
                className={styles.form}
                icon={<form.icon />}
                checked={isActive}
                aria-current={isActive || undefined}
                disabledFocusable={!isActive && (!form.available || form.busy)}
                onClick={() => !isActive && onSwitch(form.key)}
              >
                <span className={styles.label}>{form.label}</span>
                {form.hasStash && !isActive && <SavedMark />}
              </ToggleButton>
            </AppTooltip>
          );
        })}
      </div>
      {description && <MutedText>{description}</MutedText>}
      {children}
      {footer}
    </div>
  );
}

/**
 * The order of the checks matters: being active outweighs being unavailable, and `usedInstead`
 * counts for the active form alone. With "expression" it gives "Open — the engine still calculates
 * from the expression".
 */
function tipOf({ available }: TableFormEntry, isActive: boolean, usedInstead: string | undefined) {
  if (isActive && usedInstead) return `Open — the engine still calculates from the ${usedInstead}`;
  if (isActive) return 'Active — this is the table the engine calculates from';
  return available ? 'Switch to this form' : 'Not available for this node type';
}

/**
 * Stands only on forms that are not active, where switching back would restore something. The
 * label is on the span because the icon itself says nothing to a screen reader.
 */
function SavedMark() {
  return (
    <AppTooltip content="Saved — switch back to restore it" relationship="description">
      <span role="img" aria-label="has a saved definition" className={useStyles().saved}>
        <BookmarkRegular fontSize={12} />
      </span>
    </AppTooltip>
  );
}
