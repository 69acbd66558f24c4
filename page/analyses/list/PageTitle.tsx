/*
 * Shows an analysis's icon, title, description and buttons in one wrapping row, and swaps the
 * title for a text field while it is renamed. The title and the pencil both open the field; a
 * commit goes to the parent through onRename, and the field's close brings the title back. The
 * only state held here is whether the field is open.
 */
import { makeStyles } from '@fluentui/react-components';
import { EditRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { AppTooltip } from '../../kit/controls/Tooltips';

/**
 * The zero minimum widths let a long title shrink and break instead of pushing the row wider than
 * its parent. The titles ask for 260px, so when less is left beside the buttons, these wrap to the
 * next line.
 */
const useStyles = makeStyles({
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 12px', minWidth: 0 },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '36px',
    height: '36px',
    borderRadius: '6px',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '20px',
  },
  titles: { display: 'flex', flex: '1 1 260px', flexDirection: 'column', minWidth: 0 },
  line: { display: 'flex', alignItems: 'center', gap: '4px', minWidth: 0 },
  title: {
    minWidth: 0,
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    fontFamily: 'inherit',
    fontSize: '18px',
    lineHeight: '24px',
    fontWeight: 600,
    textAlign: 'left',
    overflowWrap: 'anywhere',
    cursor: 'text',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  field: { maxWidth: '460px', '& input': { fontSize: '18px', fontWeight: 600 } },
  about: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});

interface PageTitleProps {
  /**
   * Without one, its coloured square is left out too.
   */
  icon?: ReactNode;
  title: string;
  /** Names the field in which the title is changed. */
  fieldLabel: string;
  /**
   * Turns off both ways into renaming, the title and the pencil.
   */
  disabled: boolean;
  /**
   * Gets what the field commits. No copy is kept here, so the new name shows only once the parent
   * passes it back as the title.
   */
  onRename(title: string): void;
  /** Below the title. */
  about: ReactNode;
  /** The buttons at the right. */
  children: ReactNode;
}

/** The head of an analysis's page, with a title that can be changed in place. */
export function PageTitle({ icon, title, fieldLabel, disabled, onRename, about, children }: PageTitleProps) {
  const styles = useStyles();
  // The field is mounted only while this is true, so each rename starts with a fresh field that is
  // given the current title.
  const [renaming, setRenaming] = useState(false);
  const rename = () => setRenaming(true);
  return (
    <div className={styles.head}>
      {icon && <span className={styles.icon}>{icon}</span>}
      <div className={styles.titles}>
        {renaming ? (
          <div className={styles.field}>
            <InlineNameField
              name={title}
              ariaLabel={fieldLabel}
              onCommit={onRename}
              onClose={() => setRenaming(false)}
            />
          </div>
        ) : (
          <div className={styles.line}>
            <AppTooltip content="Rename" relationship="description">
              <button type="button" className={styles.title} disabled={disabled} onClick={rename}>
                {title}
              </button>
            </AppTooltip>
            <IconButton
              name="Rename analysis"
              tip="Rename"
              icon={<EditRegular />}
              disabled={disabled}
              onClick={rename}
            />
          </div>
        )}
        <div className={styles.about}>{about}</div>
      </div>
      {children}
    </div>
  );
}
