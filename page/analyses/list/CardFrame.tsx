/*
 * Gives the cards of the analyses their common look and behaviour: a picture with the title, a
 * menu in the corner, an optional alert dot and a body passed as children. It keeps no state of
 * its own, so the caller says whether the title is being edited and is told of the commit and the
 * end of it. The styles are exported too, because the callers lay out their bodies with the same
 * classes.
 */
import {
  Menu,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { MoreHorizontalRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { ShortText } from '../catalogue/analysisDefinition';
import { analysisKindIcon } from '../catalogue/analysisKinds';

/**
 * Cuts a text after the given number of lines with an ellipsis. The line clamp works only together
 * with the -webkit-box display, the vertical orientation and the hidden overflow, so these stay
 * together. "anywhere" lets a long name without spaces break instead of widening the card. The
 * const assertion keeps the values as literal types, which makeStyles expects.
 */
const clamped = (lines: number) =>
  ({
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: lines,
    overflow: 'hidden',
    overflowWrap: 'anywhere',
  }) as const;

/**
 * The card is positioned relative because the menu and the dot are placed against its corners. The
 * 28px of padding on the right of "top" keep a long title from running under the menu button. The
 * automatic top margin of "meta" pushes that row to the bottom, so it lines up across cards
 * stretched to the same height in a row.
 */
export const useCardStyles = makeStyles({
  card: {
    position: 'relative',
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    minWidth: 0,
    boxSizing: 'border-box',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  /** Opens the analysis; the menu button lies beside it. */
  top: {
    display: 'flex',
    gap: '10px',
    minWidth: 0,
    margin: 0,
    padding: 0,
    paddingRight: '28px',
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
  },
  opens: {
    cursor: 'pointer',
    ':hover .zm-card-title': { color: 'var(--colorBrandForeground1)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '28px',
    height: '28px',
    borderRadius: '4px',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '18px',
  },
  titles: { display: 'flex', flex: 1, flexDirection: 'column', gap: '2px', minWidth: 0 },
  title: { ...clamped(2), fontWeight: 600 },
  subtitle: { ...clamped(4), color: 'var(--colorNeutralForeground3)' },
  menu: { position: 'absolute', top: '6px', right: '6px' },
  dot: {
    position: 'absolute',
    top: '-4px',
    left: '-4px',
    width: '8px',
    height: '8px',
    borderRadius: '50%',
    background: 'var(--colorStatusDangerBackground3)',
  },
  line: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  headline: clamped(2),
  meta: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px',
    marginTop: 'auto',
    color: 'var(--colorNeutralForeground3)',
    fontSize: '11px',
    lineHeight: '15px',
  },
  badge: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '2px',
    padding: '0 5px',
    borderRadius: '3px',
    fontWeight: 600,
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
  },
  danger: { background: 'var(--colorStatusDangerBackground1)', color: 'var(--colorStatusDangerForeground1)' },
  warning: {
    background: 'var(--colorStatusWarningBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  success: {
    background: 'var(--colorStatusSuccessBackground1)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
});

interface CardBadgeProps {
  /**
   * Each tone is also the name of a style above, which is how the badge finds its colours; a new
   * tone needs a style of the same name. Without a tone the badge stays neutral.
   */
  tone?: 'danger' | 'warning' | 'success';
  tip?: string;
  children: ReactNode;
}

/** A short word on the state of an analysis. */
export function CardBadge({ tone, tip, children }: CardBadgeProps) {
  const styles = useCardStyles();
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={mergeClasses(styles.badge, tone && styles[tone])}>{children}</span>
    </AppTooltip>
  );
}

interface CardFrameProps {
  kind: string;
  title: string;
  /**
   * The card shows "text", clamped to four lines, and the tooltip shows "full".
   */
  subtitle?: ShortText;
  /** Marks the card with a red dot: its name and its tip. */
  alert?: [name: string, tip: string];
  /** What the menu of the card offers. */
  menu: ReactNode;
  /**
   * Swaps the title button for a text field. The caller must reset it when onRenamed is called, or
   * the field stays.
   */
  renaming: boolean;
  /**
   * Gets the text committed in the field; storing it is up to the caller, as an analysis and a
   * network are renamed by different actions.
   */
  onRename(title: string): void;
  onRenamed(): void;
  onOpen(): void;
  children: ReactNode;
}

/** What all cards of the analyses have: a picture and a title that open them, a menu, and what the kind adds. */
export function CardFrame(props: CardFrameProps) {
  // The title has two uses: it is the shown text and the start value of the rename field. A caller
  // whose display title differs from the stored one has to pass the stored one while renaming.
  const { kind, title, subtitle, alert, menu, renaming, onRename, onRenamed, onOpen, children } = props;
  const styles = useCardStyles();
  const Icon = analysisKindIcon(kind);
  // Built once and used in both branches below, so the picture stays the same when renaming
  // begins.
  const icon = (
    <span className={styles.icon}>
      <Icon />
    </span>
  );
  // While renaming, the top is a div, since a text field may not sit inside a button. For the same
  // reason the menu is a sibling of the title button, which also keeps a click on the menu from
  // opening the analysis. "zm-card-title" is a fixed class name because the hover rule of "opens"
  // has to address the title by selector, and the names made by makeStyles are generated.
  return (
    <article className={styles.card} aria-label={title}>
      {alert && (
        <AppTooltip content={alert[1]} relationship="description">
          <span role="img" aria-label={alert[0]} className={styles.dot} />
        </AppTooltip>
      )}
      {renaming ? (
        <div className={styles.top}>
          {icon}
          <InlineNameField name={title} ariaLabel="Analysis title" onCommit={onRename} onClose={onRenamed} />
        </div>
      ) : (
        <button type="button" className={mergeClasses(styles.top, styles.opens)} onClick={onOpen}>
          {icon}
          <span className={styles.titles}>
            <AppTooltip content={title} relationship="inaccessible">
              <span className={mergeClasses(styles.title, 'zm-card-title')}>{title}</span>
            </AppTooltip>
            {subtitle && (
              <AppTooltip content={subtitle.full} relationship="inaccessible">
                <span className={styles.subtitle}>{subtitle.text}</span>
              </AppTooltip>
            )}
          </span>
        </button>
      )}
      <span className={styles.menu}>
        <Menu positioning="below-end">
          <MenuTrigger disableButtonEnhancement>
            <IconButton tip="Analysis actions" icon={<MoreHorizontalRegular />} />
          </MenuTrigger>
          <MenuPopover>
            <MenuList>{menu}</MenuList>
          </MenuPopover>
        </Menu>
      </span>
      {children}
    </article>
  );
}
