import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, useEffect, useState } from 'react';

const useStyles = makeStyles({
  answers: { display: 'contents' },
  unread: { pointerEvents: 'none' },
});

/** Longer than a double click. */
export const FIRST_MOMENT_MS = 500;

/**
 * Around the buttons that answer a question. They take no press in the moment after it appears: the second click on the
 * question before would answer one that nobody has read.
 */
export function Answers({ question, children }: { question: object; children: ReactNode }) {
  const styles = useStyles();
  const [shown, setShown] = useState<object>();
  useEffect(() => {
    const timer = setTimeout(() => setShown(question), FIRST_MOMENT_MS);
    return () => clearTimeout(timer);
  }, [question]);
  return <div className={mergeClasses(styles.answers, shown !== question && styles.unread)}>{children}</div>;
}
