/*
 * Draws the button that the ribbon shows for a command, in a full size with text or a compact one
 * with just the icon. It knows nothing of running commands: handlers and attributes come from the
 * caller and go on to the Fluent button.
 */
import { Button, type ButtonProps, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, type FluentIcon } from '@fluentui/react-icons';
import type { Command } from '../../widgets/commands/command';
import { twoLineLabel } from './ribbonRules';

const useStyles = makeStyles({
  face: {
    border: '1px solid transparent',
    borderRadius: '4px',
    fontWeight: 400,
    '& .fui-Button__icon': { margin: 0, width: '20px', height: '20px', fontSize: '20px' },
  },
  full: {
    flexDirection: 'column',
    justifyContent: 'flex-start',
    gap: '2px',
    minWidth: '46px',
    height: '58px',
    padding: '3px 5px 0',
  },
  compact: {
    minWidth: '26px',
    width: '26px',
    height: '26px',
    padding: 0,
    '& .fui-Button__icon': { width: '16px', height: '16px', fontSize: '16px' },
  },
  text: {
    display: 'flex',
    flexDirection: 'column',
    fontSize: '11px',
    lineHeight: '12px',
    whiteSpace: 'nowrap',
  },
  chevron: { fontSize: '9px', lineHeight: '9px', height: '9px', margin: '0 auto' },
  emphasis: {
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)', color: 'var(--colorBrandForeground1)' },
    '& .fui-Button__icon, :hover .fui-Button__icon': { color: 'var(--colorBrandForeground1)' },
  },
  checked: {
    border: '1px solid var(--colorNeutralStroke1)',
    '& .fui-Button__icon, :hover .fui-Button__icon': { color: 'var(--colorBrandForeground1)' },
  },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * `icon` is replaced because a component is expected here, not a finished element; it is rendered
 * inside, and the styles set its size.
 */
interface RibbonFaceProps extends Omit<ButtonProps, 'icon'> {
  icon: FluentIcon;
  label: string;
  compact?: boolean;
  look?: Pick<Command, 'emphasis' | 'checked' | 'danger'>;
  /**
   * Adds the chevron under the text, so it has no effect on a compact button.
   */
  hasMenu?: boolean;
}

/** A button of the ribbon: a picture over two lines of text, or the picture alone. */
export function RibbonFace({
  icon: Icon,
  label,
  compact,
  look,
  hasMenu,
  disabled,
  ...button
}: RibbonFaceProps) {
  const styles = useStyles();
  // A disabled button drops these looks, so that it does not stand out by colour or border.
  // Otherwise emphasis wins over checked, and danger colours just the text, which a compact button
  // lacks. What is left in `button` is spread after the button's own props, so a `className` given
  // by the caller would replace the styles here and not add to them.
  const { emphasis, checked, danger } = disabled ? {} : (look ?? {});
  return (
    <Button
      appearance="subtle"
      size="small"
      icon={<Icon />}
      // Its tip shows all the same.
      disabledFocusable={disabled}
      className={mergeClasses(
        styles.face,
        compact ? styles.compact : styles.full,
        emphasis ? styles.emphasis : checked && styles.checked,
      )}
      {...(button as ButtonProps)}
    >
      {!compact && (
        <span className={mergeClasses(styles.text, danger && styles.danger)}>
          {twoLineLabel(label).map((line) => (
            <span key={line}>{line}</span>
          ))}
          {hasMenu && <ChevronDownRegular className={styles.chevron} />}
        </span>
      )}
    </Button>
  );
}
