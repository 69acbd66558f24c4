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
  // What tells the copies of one thing apart stands at the end of their names, as in "Herd [2008]".
  whole: { display: 'flex', minWidth: 0 },
  ending: { flexShrink: 0, whiteSpace: 'pre' },
  id: { fontFamily: 'var(--fontFamilyMonospace)', color: 'var(--colorNeutralForeground3)' },
  // An id that has no room for a few letters goes to the next line, which is not shown.
  words: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    columnGap: '6px',
    minWidth: 0,
    height: '1lh',
    overflow: 'hidden',
  },
  beside: { flex: '1 1 6ch', maxWidth: 'max-content' },
  mark: { display: 'inline-flex', alignSelf: 'center', ':empty': { display: 'none' } },
});

const COPY_ENDING = / \[[^[\]]{1,12}\]$/;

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
  const isInline = layout === 'inline';
  const ending = COPY_ENDING.exec(name)?.[0];
  const shownId = id && id !== name && (
    <span
      className={mergeClasses(styles.cut, styles.id, isInline && styles.beside)}
      style={{ fontSize: idFontSize }}
    >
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
      <span className={styles.words}>
        {ending ? (
          <span className={styles.whole}>
            <span className={styles.cut}>{name.slice(0, -ending.length)}</span>
            <span className={styles.ending}>{ending}</span>
          </span>
        ) : (
          <span className={styles.cut}>{name}</span>
        )}{' '}
        {isInline && shownId}
      </span>
    </span>
  );
  return isInline ? (
    named
  ) : (
    <span className={styles.block}>
      {named}
      {shownId}
    </span>
  );
});
