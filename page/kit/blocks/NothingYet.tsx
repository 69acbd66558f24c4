import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: '4px',
    padding: '16px 12px',
    textAlign: 'center',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
  },
  icon: { display: 'inline-flex', fontSize: '24px', color: 'var(--colorNeutralForeground2)' },
  title: { fontSize: '13px', lineHeight: '18px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  action: { marginTop: '6px' },
});

interface NothingYetProps {
  icon?: ReactNode;
  /** What is missing. */
  title: string;
  /** What to do, or what it would be good for. */
  children?: ReactNode;
  /** The one button. */
  action?: ReactNode;
}

/** Stands on a page that has nothing to show yet. */
export function NothingYet({ icon, title, children, action }: NothingYetProps) {
  const styles = useStyles();
  return (
    <div className={styles.box}>
      {icon && <span className={styles.icon}>{icon}</span>}
      <div className={styles.title}>{title}</div>
      {children}
      {action && <div className={styles.action}>{action}</div>}
    </div>
  );
}
