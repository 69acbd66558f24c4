/*
 * Shows the name box of a builder form, with the proposed name as placeholder and any problem
 * beside it. It keeps no text itself: each change goes to the caller, which returns the text to
 * show.
 */
import { Input, makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import type { BuilderName } from './builderName';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '8px' },
  name: { width: '320px' },
  problem: { color: 'var(--colorStatusDangerForeground1)' },
});

/** What the network that a form makes is called. */
export function NetworkNameField({ name, onChange }: { name: BuilderName; onChange(name: string): void }) {
  const styles = useStyles();
  // Joins the label to the input, so a click on the label focuses the box.
  const id = useId();
  return (
    <div className={styles.line}>
      <label htmlFor={id}>Network name</label>
      <Input
        id={id}
        size="small"
        className={styles.name}
        placeholder={name.proposed}
        value={name.shown}
        onChange={(_, { value }) => onChange(value)}
      />
      {name.problem && <span className={styles.problem}>{name.problem}</span>}
    </div>
  );
}
