/*
 * Lays out one library entry as a page, from the title and its facts through actions, pictures,
 * network drawing and data preview to the story. What it shows comes from the entry in the props;
 * it keeps no state and reports favourite, back, edit and delete through the callbacks it is
 * given. Both stories go through a Markdown view that can ask for a drawing by name, and these
 * drawings share their frame with the drawing of the entry's own networks.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { ArrowLeftRegular } from '@fluentui/react-icons';
import { useCallback } from 'react';
import { counted } from '../../../common/text/countTexts';
import { MarkdownView } from '../../kit/text/MarkdownView';
import { MutedText } from '../../kit/text/MutedText';
import { ModelDiagramView } from '../../widgets/notes/ModelDiagramView';
import { type ModelDiagram, structureDiagram } from '../../widgets/notes/structurePictures';
import { FavouriteButton, libraryItemBadges } from './LibraryCard';
import { LibraryDataPreview } from './LibraryDataPreview';
import { LibraryItemActions } from './LibraryItemActions';
import { LibraryPicture } from './LibraryPicture';
import { itemFacetValues, itemFacts } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'stretch',
    gap: '14px',
    maxWidth: '900px',
    margin: '0 auto',
    overflowWrap: 'anywhere',
  },
  back: { alignSelf: 'flex-start', minWidth: 0, marginLeft: '-8px', fontWeight: 400 },
  head: { display: 'flex', alignItems: 'center', gap: '6px' },
  title: { margin: 0, fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  facts: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px', marginTop: '-8px' },
  pictures: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(260px, 1fr))', gap: '12px' },
  drawing: {
    padding: '8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground3)',
  },
  heading: { margin: '8px 0 0', fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  small: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground2)' },
  id: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

interface LibraryItemPageProps {
  entry: LibraryIndexEntry;
  favourite: boolean;
  onFavourite(): void;
  onBack(): void;
  /** For an item of My Library. */
  onEdit?(): void;
  /**
   * Like onEdit it may be missing; both are passed on to the action row just as they come, so the
   * page itself does not test for them.
   */
  onDelete?(): void;
}

/** All of an item: what it is, what can be done with it, its pictures, data and story. */
export function LibraryItemPage({
  entry,
  favourite,
  onFavourite,
  onBack,
  onEdit,
  onDelete,
}: LibraryItemPageProps) {
  const styles = useStyles();
  // Only the images get a default, so that their length can be read without a guard; the other
  // fields are tested where they are used.
  const { id, title, summary, shelf, images = [], diagram, storyText, analysisStoryText } = entry;
  // One image gets 320 px of height and the full width, while two or more get 180 px each in a
  // grid. An entry on the data set shelf shows no network drawing even if it has a diagram. The
  // summary stands in only where there is no story, and the id appears at the foot only for an
  // entry with a value for the domain facet.
  return (
    <article className={styles.page}>
      <Button
        size="small"
        appearance="subtle"
        className={styles.back}
        icon={<ArrowLeftRegular />}
        onClick={onBack}
      >
        Back
      </Button>
      <div className={styles.head}>
        <h1 className={styles.title}>{title}</h1>
        <FavouriteButton title={title} favourite={favourite} onFavourite={onFavourite} />
      </div>
      <div className={styles.facts}>
        <MutedText>{itemFacts(entry).join(' · ')}</MutedText>
        {libraryItemBadges(entry)}
      </div>
      <LibraryItemActions entry={entry} onEdit={onEdit} onDelete={onDelete} />
      {images.length > 0 && (
        <div className={images.length > 1 ? styles.pictures : undefined}>
          {images.map((file) => (
            <LibraryPicture
              key={file}
              entry={entry}
              file={file}
              height={images.length > 1 ? 180 : 320}
              fit="contain"
            />
          ))}
        </div>
      )}
      {shelf !== 'dataSet' && diagram && diagram.networks.length > 0 && (
        <div>
          <DrawnStructure diagram={diagram} heights={[220, 300]} />
          <MutedText>{diagramSize(diagram)}</MutedText>
        </div>
      )}
      <LibraryDataPreview entry={entry} />
      {storyText ? <Story entry={entry} text={storyText} /> : <div className={styles.small}>{summary}</div>}
      {analysisStoryText && (
        <>
          <h2 className={styles.heading}>The worked analysis</h2>
          <Story entry={entry} text={analysisStoryText} />
        </>
      )}
      {itemFacetValues(entry, 'domain').length > 0 && <div className={styles.id}>{id}</div>}
    </article>
  );
}

/**
 * Adds up the nodes over the networks: two networks with 3 and 4 nodes are told as 2 networks and
 * 7 nodes.
 */
function diagramSize({ networks }: ModelDiagram) {
  const nodes = networks.reduce((sum, network) => sum + network.nodes.length, 0);
  return `${counted(networks.length, 'network')}, ${counted(nodes, 'node')}`;
}

interface DrawnStructureProps {
  diagram: ModelDiagram;
  /** For a few networks and for many. */
  heights: [few: number, many: number];
}

/**
 * Up to three networks take the first height and four or more the second: with [220, 300], 3
 * networks are drawn 220 high and 4 are drawn 300 high.
 */
function DrawnStructure({ diagram, heights: [few, many] }: DrawnStructureProps) {
  return (
    <div className={useStyles().drawing}>
      <ModelDiagramView titles diagram={diagram} height={diagram.networks.length > 3 ? many : few} />
    </div>
  );
}

function Story({ entry, text }: { entry: LibraryIndexEntry; text: string }) {
  const { diagram, structures, storyImages } = entry;
  // Keeps the same function between renders until the diagram or the structures change, so the
  // Markdown view does not get a new prop each time the page renders.
  const structure = useCallback(
    (name: string) => {
      // A name for which no drawing is found gives back that empty result as it is, and no frame
      // is drawn around nothing.
      const drawn = structureDiagram(name, () => diagram, structures);
      return drawn && <DrawnStructure diagram={drawn} heights={[200, 280]} />;
    },
    [diagram, structures],
  );
  return <MarkdownView skipTitle text={text} images={storyImages} structure={structure} />;
}
