import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { ChooserRow } from '../blocks/Choosers';

const useStyles = makeStyles({
  run: { marginLeft: 'auto' },
  under: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '0 18px',
    flexBasis: '100%',
    marginBottom: '-6px',
  },
});

interface QuestionHeadProps {
  children: ReactNode;
  run: ReactNode;
  /** What is known before the answer. */
  under?: ReactNode;
}

/** What a page asks, with the button that asks it. */
export function QuestionHead({ children, run, under }: QuestionHeadProps) {
  const styles = useStyles();
  return (
    <ChooserRow>
      {children}
      <div className={styles.run}>{run}</div>
      {under && <div className={styles.under}>{under}</div>}
    </ChooserRow>
  );
}
