/*
 * Renders a small label that stays on one line, in one of three colour tones taken from the theme.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  chip: {
    padding: '0 6px',
    borderRadius: '3px',
    fontSize: '11px',
    lineHeight: '16px',
    whiteSpace: 'nowrap',
  },
  brand: { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  warning: {
    background: 'var(--colorStatusWarningBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  neutral: { background: 'var(--colorNeutralBackground4)', color: 'var(--colorNeutralForeground2)' },
});

interface TagChipProps {
  /**
   * Each tone is also the name of a style above, because the class is looked up by it; a new tone
   * needs a style with the same name.
   */
  tone: 'brand' | 'warning' | 'neutral';
  children: ReactNode;
}

export function TagChip({ tone, children }: TagChipProps) {
  const styles = useStyles();
  return <span className={mergeClasses(styles.chip, styles[tone])}>{children}</span>;
}
