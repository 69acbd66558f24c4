import { Button, type ButtonProps, makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';

/** The navigation row measures itself by this name. */
export const NAVIGATION_ROW = 'navigation-row';

const useStyles = makeStyles({
  button: {
    flexShrink: 0,
    height: '26px',
    minWidth: '26px',
    padding: '0 6px',
    gap: '5px',
    fontSize: '12px',
    lineHeight: '16px',
    fontWeight: 400,
    whiteSpace: 'nowrap',
    '& .fui-Button__icon': { margin: 0 },
  },
  open: {
    background: 'var(--colorSubtleBackgroundSelected)',
    border: '1px solid var(--colorNeutralStroke2)',
  },
  shown: {
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
    ':hover': { background: 'var(--colorBrandBackground2Hover)', color: 'var(--colorBrandForeground1)' },
    '& .fui-Button__icon': { color: 'var(--colorBrandForeground1)' },
  },
  label: { [`@container ${NAVIGATION_ROW} (width < 1180px)`]: { display: 'none' } },
});

interface NavigationButtonProps extends Omit<ButtonProps, 'icon' | 'children'> {
  icon: ReactElement;
  label: string;
  /** A text, or what is worked out only when the tip shows. */
  tip: ReactNode;
  /** The pane it opens and closes is open. */
  open?: boolean;
  /** The workspace it leads to is shown. */
  shown?: boolean;
  /** Whether the label is there: always, never, or while the row is wide enough. */
  labelled?: boolean | 'wide';
}

/** A button of the navigation row. */
export function NavigationButton({
  icon,
  label,
  tip,
  open,
  shown,
  labelled = 'wide',
  className,
  ...button
}: NavigationButtonProps) {
  const styles = useStyles();
  const describes = typeof tip === 'string' && tip !== label;
  return (
    <AppTooltip content={tip} relationship={describes ? 'description' : 'inaccessible'}>
      <Button
        appearance="subtle"
        size="small"
        aria-label={label}
        aria-pressed={open ?? shown}
        icon={icon}
        className={mergeClasses(styles.button, open && styles.open, shown && styles.shown, className)}
        {...(button as ButtonProps)}
      >
        {labelled && <span className={labelled === 'wide' ? styles.label : undefined}>{label}</span>}
      </Button>
    </AppTooltip>
  );
}
