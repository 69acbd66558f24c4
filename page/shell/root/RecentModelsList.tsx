/*
 * Draws the favourites and, below them, the models opened last, and lets the user open an entry or
 * star it. Both lists are read anew through the storage functions at each render and are not held
 * in React state, so a click on a star changes the stored favourites and then forces another
 * render. The rows only report clicks: the list decides what opening and starring mean for an
 * entry.
 */
import { makeStyles } from '@fluentui/react-components';
import { DataTrendingRegular, DocumentRegular, StarFilled, StarRegular } from '@fluentui/react-icons';
import { type MouseEvent, useReducer } from 'react';
import { dateText } from '../../../common/text/dateTexts';
import { IconButton } from '../../kit/controls/IconButton';
import { ROW_OF_BUTTON, RowButton } from '../../kit/controls/RowButton';
import { AppTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import {
  addFavorite,
  isFavorite,
  type RecentModel,
  readFavorites,
  readRecents,
  recentKey,
  removeFavorite,
} from '../../model/storage/recentModels';

const useStyles = makeStyles({
  caption: {
    margin: '10px 0 4px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '10px',
    height: '30px',
    margin: '0 -6px',
    padding: '0 2px 0 6px',
    borderRadius: '4px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ...ROW_OF_BUTTON,
  },
  icon: { display: 'inline-flex', flexShrink: 0, fontSize: '16px', color: 'var(--colorNeutralForeground2)' },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  muted: { fontSize: '12px', color: 'var(--colorNeutralForeground3)' },
  starred: { color: 'var(--colorStatusWarningForeground1)' },
});

interface RecentModelsListProps {
  onOpen(entry: RecentModel): void;
  recentCount?: number;
  fontSize?: number;
}

/** The favourites, and the models opened last. */
export function RecentModelsList({ onOpen, recentCount = 6, fontSize = 13 }: RecentModelsListProps) {
  const styles = useStyles();
  // The count is never read. Raising it is just a way to make React render again, as the lists
  // below aren't state that it could watch.
  const [, readAgain] = useReducer((count: number) => count + 1, 0);
  const favorites = readFavorites();
  // Favourites are taken out before the cut, so they use up no places. With 10 recent models, 3 of
  // them starred, and a count of 6, six of the other 7 are shown; cutting first could leave only
  // three.
  const recents = readRecents()
    .filter(({ name, path }) => !isFavorite(name, path))
    .slice(0, recentCount);
  const rows = (entries: RecentModel[], starred: boolean) =>
    entries.map((entry) => (
      <RecentRow
        key={recentKey(entry.name, entry.path)}
        entry={entry}
        starred={starred}
        onOpen={() => onOpen(entry)}
        onStar={() => {
          const { name, model, path } = entry;
          if (starred) removeFavorite(name, path);
          else addFavorite(name, model, path);
          // Without this a starred row would stay in its old list until something else caused a
          // render.
          readAgain();
        }}
      />
    ));
  return (
    <div style={{ fontSize }}>
      {favorites.length > 0 && <div className={styles.caption}>Favourites</div>}
      {rows(favorites, true)}
      <div className={styles.caption}>Recent</div>
      {rows(recents, false)}
      {!recents.length && (
        <div className={styles.muted}>
          {favorites.length ? 'No other recent models.' : 'No recent models yet.'}
        </div>
      )}
    </div>
  );
}

interface RecentRowProps {
  entry: RecentModel;
  starred: boolean;
  onOpen(): void;
  onStar(): void;
}

function RecentRow({ entry: { name, ts, analysis }, starred, onOpen, onStar }: RecentRowProps) {
  const styles = useStyles();
  const onStarClick = (event: MouseEvent) => {
    // The star lies inside the row, so its click would otherwise bubble up and open the model as
    // well.
    event.stopPropagation();
    onStar();
  };
  // The name's button gets no handler here: its click bubbles to the row, which opens the entry.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its button has the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className={styles.row} onClick={onOpen}>
      <AppTooltip content={analysis && 'A data analysis: opens in Analyse'} relationship="inaccessible">
        <span className={styles.icon}>{analysis ? <DataTrendingRegular /> : <DocumentRegular />}</span>
      </AppTooltip>
      <TruncationTooltip content={name}>
        <RowButton className={styles.name}>{name}</RowButton>
      </TruncationTooltip>
      <span className={styles.muted}>{dateText(ts)}</span>
      <IconButton
        icon={starred ? <StarFilled className={styles.starred} /> : <StarRegular />}
        tip={starred ? 'Remove from favourites' : 'Add to favourites'}
        onClick={onStarClick}
      />
    </div>
  );
}
