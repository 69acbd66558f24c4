/*
 * Puts together the page that describes a model, for the dialog, the docked panel and the pop-out
 * window alike. The networks that were not generated are turned into one diagram, which supplies
 * the size line, the miniature and the structures that the description refers to by name. A model
 * whose networks are all generated gets its analyses and data first, with size and picture folded
 * away at the end. The page changes no model data itself; writing is left to the callback it is
 * given.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { BoldText } from '../../analyses/catalogue/BoldText';
import { analysesWithLearningNetworks } from '../../analyses/catalogue/learningNetworkAnalyses';
import { analysisHeadline } from '../../analyses/list/analysisTexts';
import { MarkdownView } from '../../kit/text/MarkdownView';
import { MutedText } from '../../kit/text/MutedText';
import { userNetworks, withoutGeneratedNetworks } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { ModelDiagramView } from '../../widgets/notes/ModelDiagramView';
import { modelTitle } from '../../widgets/notes/modelTitle';
import { type ModelDiagram, modelDiagram, structureDiagram } from '../../widgets/notes/structurePictures';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    width: '100%',
    maxWidth: '820px',
    margin: '0 auto',
    fontSize: '13px',
    lineHeight: '18px',
    overflowWrap: 'anywhere',
  },
  title: { margin: 0, fontSize: '22px', lineHeight: '28px', fontWeight: 600 },
  compactTitle: { fontSize: '18px', lineHeight: '24px' },
  drawing: {
    padding: '8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground3)',
  },
  empty: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '8px' },
  heading: { margin: '0 0 6px', fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  compactHeading: { fontSize: '13px', lineHeight: '18px' },
  list: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    margin: '0 0 16px',
    padding: 0,
    listStyle: 'none',
  },
  link: {
    justifyContent: 'flex-start',
    minWidth: 0,
    height: 'auto',
    padding: 0,
    border: 'none',
    textAlign: 'left',
    color: 'var(--colorBrandForegroundLink)',
    ':hover': { textDecoration: 'underline' },
  },
  rule: { width: '100%', margin: 0, border: 'none', borderTop: '1px solid var(--colorNeutralStroke2)' },
  fold: { alignSelf: 'flex-start', paddingLeft: 0 },
  folded: { display: 'flex', flexDirection: 'column', gap: '8px' },
});

interface ModelOverviewPageProps {
  /** The model's description, as stored or as it is being written. */
  text: string;
  /**
   * Used only for the title, together with the text.
   */
  fileName: string | null;
  /**
   * Also supplies the pictures and the stored structures that the description refers to.
   */
  model: Model;
  /** For the narrow panel. */
  compact?: boolean;
  /** Offered where there is no description yet. */
  onWrite?(): void;
}

/** What the model is: its title, its structure and its description. */
export function ModelOverviewPage({
  text,
  fileName,
  model,
  compact = false,
  onWrite,
}: ModelOverviewPageProps) {
  const styles = useStyles();
  // Generated networks are left out of both picture and counts: three networks, one of them
  // generated, are counted as two. The result is kept until the model object changes, so an edit
  // has to bring a new object to be seen here.
  const live = useMemo(() => modelDiagram(withoutGeneratedNetworks(model)), [model]);
  const { structures } = model;
  // Handed to the Markdown view, which calls it with a name from the text. It keeps its identity
  // until the diagram, the structures or the compact flag change, so typing in the description
  // alone need not give the view a new function.
  const structure = useCallback(
    (name: string) => {
      // A name without a diagram, or with one that has no networks, gives false and so no empty
      // frame.
      const diagram = structureDiagram(name, () => live, structures);
      return !!diagram?.networks.length && <DrawnStructure diagram={diagram} compact={compact} />;
    },
    [live, structures, compact],
  );
  // Networks of 3 and 5 nodes add up to 8; a model without networks gives 0.
  const nodes = live.networks.reduce((sum, network) => sum + network.nodes.length, 0);
  const size = (
    <MutedText>{`${counted(live.networks.length, 'network')}, ${counted(nodes, 'node')}`}</MutedText>
  );
  // Networks that have no nodes still appear in the size line but get no picture. The false that
  // results is drawn as nothing.
  const miniature = nodes > 0 && <DrawnStructure diagram={live} compact={compact} />;
  // The first test matters for an empty model: it has no user networks either, but should show its
  // size of zero and not a list of analyses.
  const isOfAnalyses = model.networks.length > 0 && !userNetworks(model).length;
  // A description of nothing but spaces counts as none. The heading already carries the title,
  // hence skipTitle below. Size and miniature are placed once, either here at the top or in the
  // folded part at the end.
  return (
    <article className={styles.page}>
      <h1 className={mergeClasses(styles.title, compact && styles.compactTitle)}>
        {modelTitle(text, fileName)}
      </h1>
      {isOfAnalyses ? (
        <AnalysesAndDataSection model={model} compact={compact} />
      ) : (
        <>
          {size}
          {miniature}
        </>
      )}
      {text.trim() ? (
        <MarkdownView skipTitle text={text} images={model.images} structure={structure} />
      ) : (
        <div className={styles.empty}>
          <MutedText>This model has no description yet.</MutedText>
          {onWrite && (
            <Button size="small" appearance="primary" onClick={onWrite}>
              Write a description
            </Button>
          )}
        </div>
      )}
      {isOfAnalyses && <CollapsibleStructure size={size} picture={miniature} />}
    </article>
  );
}

function DrawnStructure({ diagram, compact }: { diagram: ModelDiagram; compact: boolean }) {
  // Compact wins over the number of networks. Otherwise three networks get 200 and four get 280.
  const height = compact ? 160 : diagram.networks.length > 3 ? 280 : 200;
  return (
    <div className={useStyles().drawing}>
      <ModelDiagramView titles diagram={diagram} height={height} />
    </div>
  );
}

/** In place of its size, what a model was made for that holds nothing but analyses. */
function AnalysesAndDataSection({ model, compact }: { model: Model; compact: boolean }) {
  const styles = useStyles();
  // The heading counts this list and not the model's own, so the number agrees with the entries
  // below it.
  const analyses = useMemo(() => analysesWithLearningNetworks(model), [model]);
  const heading = mergeClasses(styles.heading, compact && styles.compactHeading);
  // Works from all the places that show this page. The docked panel is not closed, as it stands
  // beside the analysis and hides nothing.
  const open = (id: string) => {
    // The page over the window would hide it.
    useAboutModel.getState().closeAbout();
    useModelStore.getState().openAnalysis(id);
  };
  // An analysis without a headline is listed as not calculated. The data tables may be missing
  // altogether, and a missing list reads the same as an empty one.
  return (
    <section>
      <h2 className={heading}>Analyses ({analyses.length})</h2>
      <ul className={styles.list}>
        {analyses.map((analysis) => (
          <li key={analysis.id}>
            <Button appearance="transparent" className={styles.link} onClick={() => open(analysis.id)}>
              {analysis.title}
            </Button>
            <div>
              <BoldText text={analysisHeadline(analysis) ?? 'Not calculated yet'} />
            </div>
          </li>
        ))}
      </ul>
      <h2 className={heading}>Data</h2>
      <ul className={styles.list}>
        {model.dataTables?.map(({ id, name, rows, columns }) => (
          <li key={id}>
            {name}{' '}
            <MutedText>{`- ${counted(rows.length, 'row')}, ${counted(columns.length, 'column')}`}</MutedText>
          </li>
        ))}
        {!model.dataTables?.length && <li>No data sets.</li>}
      </ul>
      <hr className={styles.rule} />
    </section>
  );
}

function CollapsibleStructure({ size, picture }: { size: ReactNode; picture: ReactNode }) {
  const styles = useStyles();
  // Starts folded each time the page is mounted. Size and picture come ready from the caller but
  // are mounted only when open, so a folded diagram costs no drawing.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className={styles.folded}>
      <Button
        size="small"
        appearance="transparent"
        className={styles.fold}
        aria-expanded={isOpen}
        icon={isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
        onClick={() => setIsOpen(!isOpen)}
      >
        Model structure
      </Button>
      {isOpen && size}
      {isOpen && picture}
    </section>
  );
}
