import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ComponentProps } from 'react';

const useStyles = makeStyles({
  button: {
    minWidth: 0,
    padding: 0,
    border: 'none',
    outline: 'none',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'inherit',
  },
});

/** For the styles of what is around a `RowButton`: it shows the focus. */
export const ROW_OF_BUTTON = {
  cursor: 'pointer',
  ':has([data-row-button]:focus-visible)': {
    outline: '2px solid var(--colorStrokeFocus2)',
    outlineOffset: '-1px',
  },
} as const;

/**
 * The name of a row or card that is pressed as a whole and holds further controls. The row takes the presses
 * (`onClick`), those of this button too; so the keyboard and screen readers find one button and the others beside it.
 */
export function RowButton({ className, ...props }: Omit<ComponentProps<'button'>, 'onClick'>) {
  const styles = useStyles();
  return (
    <button type="button" data-row-button className={mergeClasses(styles.button, className)} {...props} />
  );
}
