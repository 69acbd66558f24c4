import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo } from 'react';
import { ColorSwatch } from './ColorSwatch';
import { NetworkKindBadge } from './NetworkKindBadge';

/** "Rain (rain)", or the name alone where the id says the same. */
export function nameWithId({ name, id }: { name: string; id?: string }): string {
  return id && id !== name ? `${name} (${id})` : name;
}

/** The same for a screen reader: the words as they stand on the page, by which one who speaks to the computer finds them. */
export function spokenNameWithId({ name, id }: { name: string; id?: string }): string {
  return id && id !== name ? `${name}, ${id}` : name;
}

const useStyles = makeStyles({
  block: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  line: { display: 'flex', alignItems: 'baseline', gap: '6px', minWidth: 0 },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  // Where there is little room the id gives way first.
  id: {
    flexShrink: 1_000_000,
    fontFamily: 'var(--fontFamilyMonospace)',
    color: 'var(--colorNeutralForeground3)',
  },
  mark: { display: 'inline-flex', alignSelf: 'center', ':empty': { display: 'none' } },
});

interface NodeNameWithIdProps {
  name: string;
  id?: string;
  layout?: 'inline' | 'block';
  fontSize?: number;
  idFontSize?: number;
  dotColor?: string;
}

/** The name of a node or network, with its id where it differs. */
export const NodeNameWithId = memo(function NodeNameWithId({
  name,
  id,
  layout = 'inline',
  fontSize = 13,
  idFontSize = 0.8 * fontSize,
  dotColor,
}: NodeNameWithIdProps) {
  const styles = useStyles();
  const shownId = id && id !== name && (
    <span className={mergeClasses(styles.cut, styles.id)} style={{ fontSize: idFontSize }}>
      {id}
    </span>
  );
  const named = (
    <span className={styles.line} style={{ fontSize }}>
      {dotColor && (
        <span className={styles.mark}>
          <ColorSwatch color={dotColor} />
        </span>
      )}
      {id && (
        <span className={styles.mark}>
          <NetworkKindBadge networkId={id} />
        </span>
      )}
      <span className={styles.cut}>{name}</span> {layout === 'inline' && shownId}
    </span>
  );
  return layout === 'inline' ? (
    named
  ) : (
    <span className={styles.block}>
      {named}
      {shownId}
    </span>
  );
});
