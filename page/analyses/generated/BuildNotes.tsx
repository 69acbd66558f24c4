/*
 * Draws a small box with the notes on how a network was built, and nothing when there are none.
 */
import { makeStyles } from '@fluentui/react-components';
import { InfoRegular } from '@fluentui/react-icons';

const useStyles = makeStyles({
  box: {
    padding: '8px 10px',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  head: { display: 'flex', alignItems: 'center', gap: '6px', fontWeight: 600 },
});

/** How a learned network was built. */
export function BuildNotes({ notes }: { notes?: readonly string[] }) {
  const styles = useStyles();
  // Comes after the style hook, since hooks have to run on every render. The notes serve as their
  // own keys, so they should differ from one another.
  if (!notes?.length) return null;
  return (
    <div className={styles.box}>
      <div className={styles.head}>
        <InfoRegular fontSize={16} /> How the network was built
      </div>
      {notes.map((note) => (
        <div key={note}>{note}</div>
      ))}
    </div>
  );
}
