/*
 * Shows a name and, where it differs, the id beside or below it; both are cut with an ellipsis
 * when room is short, while the tooltip has them in full.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo } from 'react';
import { DelayedTooltip } from '../controls/Tooltips';

const useStyles = makeStyles({
  label: { display: 'flex', alignItems: 'baseline', columnGap: '6px', minWidth: 0 },
  stacked: { flexDirection: 'column', alignItems: 'stretch' },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  id: { fontFamily: 'var(--fontFamilyMonospace)', color: 'var(--colorNeutralForeground3)' },
});

/**
 * These are plain values, so memo skips a render whenever they are equal. An element or inline
 * object among them would be new each time and defeat that.
 */
interface NodeStackLabelProps {
  name: string;
  id: string;
  /** The id stands below the name. */
  stack?: boolean;
}

/** A name, with the id where it says something else. */
export const NodeStackLabel = memo(function NodeStackLabel({ name, id, stack = false }: NodeStackLabelProps) {
  const styles = useStyles();
  // The comparison is exact: "Rain" with the id "rain" shows both.
  const different = id !== name;
  return (
    <DelayedTooltip content={different ? `${name}  ${id}` : name}>
      <span className={mergeClasses(styles.label, stack && styles.stacked)}>
        <span className={styles.cut}>{name}</span>
        {different && (
          <span
            className={mergeClasses(styles.cut, styles.id)}
            style={{ fontSize: stack ? '0.82em' : '0.85em' }}
          >
            {id}
          </span>
        )}
      </span>
    </DelayedTooltip>
  );
});
