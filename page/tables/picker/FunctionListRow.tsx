/*
 * Renders the rows and headings of a function list, both styled by one shared hook so they match.
 */
import { mergeClasses } from '@fluentui/react-components';
import { MathText } from '../../kit/text/MathText';
import { useFunctionListStyles } from './useFunctionListStyles';

interface FunctionListRowProps {
  /** What is inserted, as people read it. */
  text: string;
  help: string;
  onClick(): void;
}

/**
 * A real button takes focus and keys by itself, and its explicit type keeps it from submitting a
 * surrounding form.
 */
export function FunctionListRow({ text, help, onClick }: FunctionListRowProps) {
  const styles = useFunctionListStyles();
  return (
    <button type="button" className={styles.row} onClick={onClick}>
      <span className={styles.mono}>{text}</span>
      <span className={styles.help}>
        <MathText text={help} />
      </span>
    </button>
  );
}

/** Rows under a heading in small capitals. */
export function FunctionListHeading({ children, className }: { children: string; className?: string }) {
  // The caller's class is merged last, so its styles win.
  return <h4 className={mergeClasses(useFunctionListStyles().heading, className)}>{children}</h4>;
}
