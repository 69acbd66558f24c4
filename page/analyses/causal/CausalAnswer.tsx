import { makeStyles } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  answer: { display: 'flex', flexDirection: 'column', gap: '4px', fontSize: '13px', lineHeight: '18px' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'baseline', gap: '2px 14px' },
  figure: { fontSize: '28px', lineHeight: '34px', fontWeight: 600, fontVariantNumeric: 'tabular-nums' },
  caveat: {
    display: 'flex',
    gap: '6px',
    maxWidth: '900px',
    color: 'var(--colorStatusWarningForeground1)',
    '& svg': { flexShrink: 0, fontSize: '16px' },
  },
});

interface CausalAnswerProps {
  /** Names the figure. */
  sentence: ReactNode;
  figure: string;
  /** What the figure compares. */
  children?: ReactNode;
}

/** The answer to the page's question: one large figure under the sentence that names it. */
export function CausalAnswer({ sentence, figure, children }: CausalAnswerProps) {
  const styles = useStyles();
  return (
    <div className={styles.answer}>
      <div>{sentence}</div>
      <div className={styles.line}>
        <span className={styles.figure}>{figure}</span>
        <span>{children}</span>
      </div>
    </div>
  );
}

/** What changes how an answer is to be read. */
export function Caveat({ children }: { children: ReactNode }) {
  return (
    <div className={useStyles().caveat}>
      <WarningRegular />
      <span>{children}</span>
    </div>
  );
}
