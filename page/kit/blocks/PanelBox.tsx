import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: '2px',
    // The drawing's tools lie at its left edge.
    maxWidth: 'calc(100% - 64px)',
    boxSizing: 'border-box',
    padding: '2px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    fontSize: '12px',
    lineHeight: '16px',
    whiteSpace: 'nowrap',
  },
});

/** The controls of a network that lie over its drawing. */
export function PanelBox({ children }: { children: ReactNode }) {
  return <div className={useStyles().box}>{children}</div>;
}
