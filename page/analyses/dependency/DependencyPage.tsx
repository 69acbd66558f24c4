/*
 * Lets the user choose nodes, reads their pairwise dependency and shows the stored report as a
 * heat map with notes and a table. `DependencyPage` owns the choice of nodes and the measure, and
 * `run` is the one way to a new report. `DependencyResult` only displays and reports back through
 * callbacks: another measure is saved without a new run, while the offer to draw particles runs
 * again with `sample` set. `exactnessNote` puts the report's flags into sentences.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useCallback, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { DependencyNode, DependencyReport } from '../../../common/routes/pairReportTypes';
import { counted } from '../../../common/text/countTexts';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { NODE_TYPE_COLORS } from '../../widgets/charts/chartColors';
import type { DependencyCoefficient } from '../../widgets/charts/chartNumbers';
import { DependencyHeatMap, matrixSize, nodeLabels } from '../../widgets/charts/DependencyHeatMap';
import { useInk } from '../../widgets/charts/useInk';
import { PageNodes, ParticlePageFrame } from '../particles/ParticlePageFrame';
import type { ParticleStatusTexts } from '../particles/ScopeChoosers';
import {
  nodeRefsOf,
  particlePageState,
  readPage,
  useChosenNodes,
  useParticlePage,
} from '../particles/useParticlePage';
import { DependencyHelp } from './DependencyHelp';
import { readDependencyMatrix } from './dependencyRead';
import { openPairBivariate } from './openPairBivariate';
import { SampledPairsTable } from './SampledPairsTable';

const STATUS_TEXTS: ParticleStatusTexts = {
  needs: 'the dependency matrix needs',
  changed: 'the selected nodes changed — Recalculate to update the matrix',
  upToDate: 'the selected nodes',
  nothingYet: 'will calculate with TRAVEX',
};

/**
 * The text depends on how the networks are held together; only the joined case needs the number of
 * networks, so it alone is a function.
 */
const SCOPE_NOTE = {
  combined:
    'any node across all networks can be included (combine-all folds the model into one particle swarm).',
  joined: (count: number) =>
    `the selected nodes span the joined swarm (${count} networks folded into one particle population). Forward-pass networks aren’t in the swarm; pairs across them show as N/A.`,
  offer: 'Pick “Whole model” to span the joined swarm.',
};

/** How strongly the chosen nodes of a case depend on one another. */
export function DependencyPage({ analysis }: { analysis: AnalysisOf<'dependency'> }) {
  const page = useParticlePage(analysis, 'Dependency matrix');
  const { read, networkId, caseId } = page;
  const { settings } = analysis;
  const nodes = useChosenNodes(page, settings.selNodes, page.eligible);
  // Local state starts from the saved measure and falls back to mutual information, which is
  // defined for pairs of any node type.
  const [coefficient, setCoefficient] = useState(settings.coefficient ?? 'mi');
  // A stored result without nodes counts as no report, so the page shows its opening hint instead
  // of an empty matrix.
  const report = analysis.data?.nodes?.length ? analysis.data : undefined;
  // A pair needs two nodes, so with fewer the page is not ready to calculate.
  const state = particlePageState(page, {
    hasReport: !!report,
    ready: nodes.entries.length >= 2,
    changed: nodes.changed,
  });

  // A matrix of many nodes is drawn again only when it changes.
  const openPair = useCallback(
    (row: DependencyNode, column: DependencyNode) =>
      openPairBivariate([row, column], { networkId, dataSetId: caseId }),
    [networkId, caseId],
  );

  // `sample` can only be true or absent. The frame's button calls `run()` without an argument, so
  // an ordinary run never asks for extra draws.
  const run = (sample?: true) => {
    // The entries may be fewer than the nodes once selected, as some can be missing from this
    // model or case. The run then stops with an error before anything is read or saved.
    if (nodes.entries.length < 2) {
      read.setError(
        'Fewer than two of the selected nodes are available in this model/case — pick at least two nodes that can vary.',
      );
      return;
    }
    // One list of references serves as the question, the saved selection and the nodes of the
    // reading, so that the stored settings match the report they led to.
    const refs = nodeRefsOf(nodes.entries);
    readPage(page, {
      config: { nodes: refs },
      settings: { selNodes: refs, coefficient },
      nodes: refs,
      sample,
      async ask(reading, config) {
        const answer = await readDependencyMatrix(reading, config);
        // An answer can arrive although some networks were not calculated; the reading is told of
        // this and the answer is still returned.
        if (answer?.reportSummary?.networksNotCalculated?.length) reading.networksMissing();
        return answer;
      },
    });
  };

  return (
    <ParticlePageFrame
      page={page}
      state={state}
      texts={STATUS_TEXTS}
      what="this matrix"
      scopeNote={SCOPE_NOTE}
      showOnly
      onRun={() => run()}
      cancelledText="Cancelled - the case’s results are as they were."
    >
      <PageNodes page={page} chosen={nodes} disabled={state.fixed} />
      {report ? (
        <DependencyResult
          report={report}
          coefficient={coefficient}
          disabled={state.fixed}
          onCoefficient={(chosen) => {
            setCoefficient(chosen);
            // The state above redraws the matrix at once; the store keeps the choice for the next
            // time the page is opened. No reading starts, as the measure is no part of the
            // question sent.
            useModelStore.getState().updateAnalysisSettings(analysis.id, { coefficient: chosen });
          }}
          onSample={() => run(true)}
          onPair={openPair}
        />
      ) : (
        !read.running && (
          <MutedText>
            Choose two or more nodes and Calculate to read their pairwise dependency from the particle swarm.
          </MutedText>
        )
      )}
    </ParticlePageFrame>
  );
}

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 14px' },
  legend: { display: 'flex', gap: '12px', marginLeft: 'auto', color: 'var(--colorNeutralForeground2)' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '5px' },
  dot: { width: '7px', height: '7px', borderRadius: '50%' },
});

const MEASURES = [
  ['pearson', 'Pearson'],
  ['spearman', 'Spearman'],
  ['mi', 'Mutual information'],
] as const;

interface DependencyResultProps {
  report: DependencyReport;
  coefficient: DependencyCoefficient;
  disabled: boolean;
  onCoefficient(coefficient: DependencyCoefficient): void;
  onSample(): void;
  onPair(row: DependencyNode, column: DependencyNode): void;
}

function DependencyResult(props: DependencyResultProps) {
  const { report, coefficient, disabled, onCoefficient, onSample, onPair } = props;
  const styles = useStyles();
  const ink = useInk();
  const model = useModelStore((state) => state.model);
  // Kept stable until the model changes, since a new function on each render would defeat any
  // comparison of the heat map's props. A network without a name, or one that is gone, shows its
  // id.
  const netName = useCallback((id: string) => networkById(model, id)?.name || id, [model]);
  // Labels stand in the order of `report.nodes`, and the `a` and `b` of a cell are indexes into
  // them.
  const labels = nodeLabels(report.nodes, netName);
  const note = exactnessNote(report);
  // These pairs have no exact joint, but the report offers to sample them. The line above the
  // matrix names the pair when there is one, as in “A × B”, and otherwise gives the count; the
  // message is that of the first pair.
  const offered = report.cells.filter(({ noExactJoint, offer }) => noExactJoint && offer === 'sampled');
  // Labelled nodes have no order, so the hint to switch measure appears only when one is present
  // and a measure that needs order is chosen.
  const hasNames = report.nodes.some(({ type }) => type === 'labelled');
  return (
    <>
      {note && <MutedText>{note}</MutedText>}
      {offered.length > 0 && (
        <div className={styles.line}>
          <span>
            {offered.length > 1
              ? `${offered.length} pairs`
              : `${labels[offered[0].a]} × ${labels[offered[0].b]}`}
            : {offered[0].message}
          </span>
          <Button size="small" disabled={disabled} onClick={onSample}>
            Draw particles from the exact laws
          </Button>
        </div>
      )}
      <div className={styles.line}>
        <span>Measure</span>
        <SegmentedChoice
          ariaLabel="Measure"
          value={coefficient}
          options={MEASURES}
          disabled={disabled}
          onChange={onCoefficient}
        />
        <span className={styles.legend}>
          {Object.entries(NODE_TYPE_COLORS).map(([type, background]) => (
            <span key={type} className={styles.entry}>
              <span className={styles.dot} style={{ background: ink(background) }} />
              {type}
            </span>
          ))}
        </span>
      </div>
      <DependencyHelp coefficient={coefficient} />
      {coefficient !== 'mi' && hasNames && (
        <MutedText>
          Pearson and Spearman need ordered values, so pairs involving an unordered <b>labelled</b> node are
          blank here — switch to <b>Mutual information</b> to see them.
        </MutedText>
      )}
      <MutedText>Tip: click a cell to open its bivariate plot.</MutedText>
      <ChartImageMenu baseName={`dependency-matrix-${coefficient}`} maxWidth={matrixSize(labels).width}>
        <DependencyHeatMap report={report} coefficient={coefficient} netName={netName} onCellClick={onPair} />
      </ChartImageMenu>
      <SampledPairsTable report={report} labels={labels} />
    </>
  );
}

/** How much of the matrix is exact, and which nodes it leaves out. */
export function exactnessNote({ nodes, cells, reportSummary }: DependencyReport): string {
  const marginals = nodes.filter(({ exactMarginal }) => exactMarginal).length;
  // Pairs that neither share a block nor are independent are left out of the total. With 10 cells
  // of which 4 are such pairs, the note speaks of 6 pairs.
  const together = cells.filter(({ sameBlock, independent }) => sameBlock || independent);
  const exact = together.filter((cell) => cell.exact).length;
  const independent = together.filter((cell) => cell.independent).length;
  // Cells that are exact as a whole are excluded, so no pair is counted both here and among the
  // exact ones.
  const pearson = together.filter((cell) => cell.pearsonExact && !cell.exact).length;
  const leftOut = reportSummary?.nodesNotCoveredDetail ?? [];
  // The name is preferred to the id, and the reason is added in brackets only when there is one.
  const reasons = leftOut.map(({ node, name, reason }) => (name || node) + (reason ? ` (${reason})` : ''));
  // A count of 0 makes its entry falsy, and the filter drops it with its sentence. With 3 exact
  // marginals among 5 nodes and nothing else to tell, only the first sentence remains; with all
  // counts at 0 the result is an empty string, for which the page shows no note.
  return [
    marginals &&
      `${marginals} of the ${nodes.length} selected nodes ${marginals === 1 ? 'has an exact (closed-form) marginal' : 'have exact (closed-form) marginals'}.`,
    exact &&
      `${exact} of ${together.length} pairs are exact (closed form, marked ▲)${
        independent
          ? `, ${independent} of them independent (separate evidence-closed parts of a network)`
          : ''
      }; the rest are estimated from the particle draws.`,
    pearson &&
      `${counted(pearson, 'pair')} ${pearson === 1 ? 'has its' : 'have their'} Pearson coefficient exact (from the exact covariance), the other coefficients from the particle draws.`,
    leftOut.length && `Not covered: ${reasons.join('; ')}.`,
  ]
    .filter(Boolean)
    .join(' ');
}
