import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { FloatingWindow } from '../../widgets/FloatingWindow';

const useStyles = makeStyles({
  textbook: { marginLeft: '8px', fontSize: '12px', fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
});

interface LearningWindowProps {
  title: string;
  /** The method's name in textbooks. */
  textbook?: string;
  onClose(): void;
  children: ReactNode;
}

/** The window of every form that learns a network from data. */
export function LearningWindow({ title, textbook, onClose, children }: LearningWindowProps) {
  const styles = useStyles();
  return (
    <FloatingWindow
      title={
        <>
          {title}
          {textbook && textbook.toLowerCase() !== title.toLowerCase() && (
            <span className={styles.textbook}>{textbook}</span>
          )}
        </>
      }
      titleSize={20}
      initial={windowPlace()}
      onClose={onClose}
    >
      {children}
    </FloatingWindow>
  );
}

/** Near the top, as wide as it is useful. */
function windowPlace() {
  const w = Math.min(window.innerWidth - 40, 1080);
  return { x: Math.max(20, (window.innerWidth - w) / 2), y: 40, w, h: window.innerHeight * 0.9 };
}
