import { makeStyles } from '@fluentui/react-components';
import type { ComponentProps } from 'react';

const useStyles = makeStyles({
  mark: {
    padding: '1px 5px',
    borderRadius: '4px',
    background: 'var(--colorStatusWarningBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
});

/** Marks what counts as the user has set it, and not as usual. */
export function SetByUser(props: ComponentProps<'span'>) {
  return <span {...props} className={useStyles().mark} />;
}
