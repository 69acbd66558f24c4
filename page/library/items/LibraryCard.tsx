/*
 * Shows a library entry as a clickable card with a picture, title, summary, facts and badges. The
 * picture is chosen from what the entry has: an image, else a network diagram, else a small
 * drawing of its data. A click on the card opens the item, while the star button inside it stops
 * its own click from getting that far. The star button and the badges are exported for use outside
 * the card as well.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { StarFilled, StarRegular } from '@fluentui/react-icons';
import type { MouseEvent } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { ROW_OF_BUTTON, RowButton } from '../../kit/controls/RowButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ModelDiagramView } from '../../widgets/notes/ModelDiagramView';
import { LibraryPicture } from './LibraryPicture';
import { itemFacts, SHELF_LABELS } from './libraryIndex';
import type { DataPreview, LibraryIndexEntry } from './libraryItem';

/**
 * `summary` is cut off after three lines, which needs the box display, the orientation and the
 * hidden overflow together. The automatic top margin of `foot` presses it to the bottom of a card
 * that is taller than its content.
 */
const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    boxSizing: 'border-box',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ...ROW_OF_BUTTON,
  },
  head: { display: 'flex', alignItems: 'flex-start', gap: '4px' },
  title: {
    flex: 1,
    minWidth: 0,
    paddingTop: '3px',
    fontSize: '13px',
    lineHeight: '18px',
    fontWeight: 600,
    overflowWrap: 'anywhere',
  },
  summary: {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 3,
    overflow: 'hidden',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground2)',
  },
  foot: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '4px 6px',
    marginTop: 'auto',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  drawing: { borderRadius: '4px', background: 'var(--colorNeutralBackground3)', overflow: 'hidden' },
  starred: { color: 'var(--colorPaletteMarigoldForeground1)' },
  badge: {
    padding: '0 5px',
    borderRadius: '3px',
    fontSize: '11px',
    lineHeight: '16px',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
  },
  warning: {
    background: 'var(--colorStatusWarningBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
});

interface LibraryCardProps {
  entry: LibraryIndexEntry;
  favourite: boolean;
  onFavourite(): void;
  onOpen(): void;
}

/** An item among the others of its shelf. */
export function LibraryCard({ entry, favourite, onFavourite, onOpen }: LibraryCardProps) {
  // The title's button is given no handler here: its click, from the mouse or the keyboard,
  // bubbles up to the card, which opens the item once.
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its button has the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className={styles.card} onClick={onOpen}>
      <LibraryCardPicture entry={entry} />
      <div className={styles.head}>
        <RowButton className={styles.title}>{entry.title}</RowButton>
        <FavouriteButton title={entry.title} favourite={favourite} onFavourite={onFavourite} />
      </div>
      {entry.summary && <div className={styles.summary}>{entry.summary}</div>}
      <div className={styles.foot}>
        {[SHELF_LABELS[entry.shelf], ...itemFacts(entry)].join(' · ')}
        {libraryItemBadges(entry)}
      </div>
    </div>
  );
}

/**
 * Shared by images and diagrams so that their cards line up; the sparkline has a height of its
 * own.
 */
const PICTURE_HEIGHT = 86;

function LibraryCardPicture({ entry }: { entry: LibraryIndexEntry }) {
  const styles = useStyles();
  // The order matters, as an entry may have several of these. An empty image list or a diagram
  // without networks falls through to the next choice, and the sparkline accepts a missing
  // preview.
  const { images, diagram, preview } = entry;
  if (images?.length)
    return <LibraryPicture entry={entry} file={images[0]} height={PICTURE_HEIGHT} fit="cover" />;
  if (diagram?.networks.length)
    return (
      <div className={styles.drawing}>
        <ModelDiagramView diagram={diagram} height={PICTURE_HEIGHT} />
      </div>
    );
  return <LibrarySparkline preview={preview} />;
}

/**
 * Units of the drawing, not pixels across: the SVG is stretched to the card's width without
 * keeping its proportions, so the line's stroke is set not to scale with it.
 */
const SPARK = { width: 250, height: 50 };

/** The course or the spread of a data set's values, without any words. */
function LibrarySparkline({ preview }: { preview?: DataPreview }) {
  const styles = useStyles();
  // A series wins over a histogram; the bars are drawn only when there are too few values for a
  // line. With neither, the empty frame remains and still takes its place in the card.
  const line = sparkPoints(preview?.series?.y ?? []);
  const counts = preview?.histogram?.counts ?? [];
  // Counts that are all zero are divided by 1, which gives bars of height 0.
  const most = Math.max(...counts) || 1;
  // Ten counts get 25 units each, of which the bar takes 24 and the gap 1. The tallest bar is 48
  // high, leaving 2 units free above it.
  const width = SPARK.width / counts.length;
  return (
    <svg
      aria-hidden
      className={styles.drawing}
      width="100%"
      height={SPARK.height}
      viewBox={`0 0 ${SPARK.width} ${SPARK.height}`}
      preserveAspectRatio="none"
      style={{ display: 'block' }}
    >
      {line ? (
        <polyline
          points={line}
          fill="none"
          stroke="var(--colorBrandStroke1)"
          strokeWidth={1.2}
          vectorEffect="non-scaling-stroke"
        />
      ) : (
        counts.map((count, i) => (
          <rect
            key={i}
            x={i * width + 0.5}
            y={SPARK.height - (count / most) * 48}
            width={width - 1}
            height={(count / most) * 48}
            fill="var(--colorBrandStroke1)"
            opacity={0.75}
          />
        ))
      )}
    </svg>
  );
}

/** Gaps are skipped; nothing for fewer than two values. */
function sparkPoints(values: (number | null)[]): string | undefined {
  // Low and span come from the known values alone: `Math.min` would take null as 0 and distort the
  // scale.
  const known = values.filter((value) => value !== null);
  if (known.length < 2) return undefined;
  const low = Math.min(...known);
  // Equal values have a span of 0; dividing by 1 instead puts them all at height 48, a flat line
  // near the bottom.
  const span = Math.max(...known) - low || 1;
  // The index still counts the gaps, so the known values keep their horizontal place and the line
  // runs straight across. For 2, null, 4 the points are "0,48" and "250,2". At least two values
  // are known here, so the divisor can't be 0.
  const points = values.flatMap((value, i) =>
    value === null ? [] : [`${(i / (values.length - 1)) * SPARK.width},${48 - ((value - low) / span) * 46}`],
  );
  return points.join(' ');
}

interface FavouriteButtonProps {
  title: string;
  favourite: boolean;
  onFavourite(): void;
}

export function FavouriteButton({ title, favourite, onFavourite }: FavouriteButtonProps) {
  const styles = useStyles();
  return (
    <IconButton
      icon={favourite ? <StarFilled className={styles.starred} /> : <StarRegular />}
      tip={favourite ? `Remove “${title}” from your favourites` : `Add “${title}” to your favourites`}
      onClick={(event: MouseEvent) => {
        // The button sits inside the card, so without this a click on the star would also open the
        // item.
        event.stopPropagation();
        onFavourite();
      }}
    />
  );
}

/** What is to be known of an item before it is opened. */
export function libraryItemBadges({ draft, real, diagram, book }: LibraryIndexEntry) {
  // Conditions that don't hold leave a false or undefined slot, which React renders as nothing.
  // The badges are an array and therefore need keys. `real` is compared with false because an
  // entry that doesn't state it must not be called simulated.
  return [
    draft && <LibraryBadge key="draft" text="Draft" tip={`Draft: ${draft}`} tone="warn" />,
    real === false && (
      <LibraryBadge
        key="simulated"
        text="Simulated"
        tip="Simulated data: the story says how they were made and what they were built to show."
      />
    ),
    diagram?.networks.some(({ dynamic }) => dynamic) && (
      <LibraryBadge
        key="dynamic"
        text="Dynamic network"
        tip="A dynamic network: one time step, run over a time table. Open it, then Calculate; the step slider, Over time and Unroll are on the network's bar."
      />
    ),
    book && (
      <LibraryBadge
        key="book"
        text={`Book §${book}`}
        tip={`The modelling textbook, 2nd ed., section ${book}.`}
      />
    ),
  ];
}

interface LibraryBadgeProps {
  text: string;
  tip: string;
  tone?: 'neutral' | 'warn';
}

function LibraryBadge({ text, tip, tone = 'neutral' }: LibraryBadgeProps) {
  // In `mergeClasses` the later class wins, so the warning colours replace the neutral ones.
  const styles = useStyles();
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={mergeClasses(styles.badge, tone === 'warn' && styles.warning)}>{text}</span>
    </AppTooltip>
  );
}
