import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { counted } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import { useInk } from '../../widgets/charts/useInk';
import { AnalysisBanners } from '../AnalysisBanners';
import { ChooserRow, PageColumn } from '../blocks/Choosers';
import { NODE_TYPE_COLORS } from '../blocks/chartColors';
import type { DependencyCoefficient } from '../blocks/chartNumbers';
import type { NodeRef } from '../list/analysisTexts';
import { chosenEntries } from '../particles/particleScope';
import {
  ParticleStatus,
  type ParticleStatusTexts,
  ScopeChoosers,
  ScopeNote,
} from '../particles/ScopeChoosers';
import {
  isSameSet,
  nodeRefsOf,
  pageOrigin,
  particlePageState,
  storedKeys,
  useParticlePage,
} from '../particles/useParticlePage';
import { NodeMultiPicker } from '../pickers/NodeMultiPicker';
import { RunOutcome } from '../run/RunOutcome';
import { DependencyHeatMap, matrixSize, nodeLabels } from './DependencyHeatMap';
import { DependencyHelp } from './DependencyHelp';
import { readDependencyMatrix } from './dependencyRead';
import type { DependencyReport } from './dependencyReport';
import { openPairBivariate } from './openPairBivariate';
import { SampledPairsTable } from './SampledPairsTable';

export interface DependencySettings {
  /** Older analyses hold plain ids. */
  selNodes?: (NodeRef | string)[];
  coefficient?: DependencyCoefficient;
  /** The case. */
  dataSetId?: string;
  /** The last read drew particles from exact laws. */
  sample?: boolean;
}

const STATUS_TEXTS: ParticleStatusTexts = {
  needs: 'the dependency matrix needs',
  again: 'Recalculate',
  changed: 'the selected nodes changed — Recalculate to update the matrix',
  upToDate: 'the selected nodes',
  nothingYet: 'will calculate with TRAVEX',
};

/** How strongly the chosen nodes of a case depend on one another. */
export function DependencyPage({ analysis }: { analysis: Analysis }) {
  const page = useParticlePage(analysis, 'Dependency matrix');
  const { scope, netIds, eligible, read, caseId } = page;
  const settings = analysis.settings as DependencySettings;
  const [selected, setSelected] = useState(() => storedKeys(settings.selNodes, scope));
  const [coefficient, setCoefficient] = useState(settings.coefficient ?? 'mi');
  const nodes = chosenEntries(eligible, selected, scope.entryKey);
  const keys = new Set(nodes.map(scope.entryKey));
  const report = (analysis.data as DependencyReport | undefined)?.nodes?.length
    ? (analysis.data as DependencyReport)
    : undefined;
  const state = particlePageState(page, {
    hasReport: !!report,
    ready: nodes.length >= 2,
    changed: !isSameSet(storedKeys(settings.selNodes, scope), keys),
  });

  const run = (sample?: true) => {
    if (nodes.length < 2) {
      read.setError(
        'Fewer than two of the selected nodes are available in this model/case — pick at least two nodes that can vary.',
      );
      return;
    }
    if (nodes.some((entry) => !selected.has(scope.entryKey(entry)))) setSelected(keys);
    const refs = nodeRefsOf(nodes);
    const request = { nodes: refs, ...(caseId && { dataSet: caseId }), ...(sample && { sample }) };
    const origin = pageOrigin(page, { selNodes: refs, coefficient, sample });
    void read.run(
      async (reading) => {
        const answer = await readDependencyMatrix(reading, { ...request, calcId: reading.calcId });
        if (!answer) return;
        await reading.store(analysis.id, answer, 'tpx', origin);
        if (answer.reportSummary?.networksNotCalculated?.length) read.markNetworksMissing();
      },
      refs.map(({ network }) => network!),
    );
  };

  return (
    <PageColumn>
      <ChooserRow>
        <ScopeChoosers page={page} disabled={state.fixed} showOnly />
        <ParticleStatus page={page} state={state} texts={STATUS_TEXTS} />
        <AnalysisRunBar
          hasResult={state.hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={state.locked || !state.ready}
          emphasis={state.status.needsAction}
          onRun={() => run()}
          onCancel={read.cancel}
        />
      </ChooserRow>
      <ScopeNote
        page={page}
        combined="any node across all networks can be included (combine-all folds the model into one particle swarm)."
        joined={(count) =>
          `the selected nodes span the joined swarm (${count} networks folded into one particle population). Forward-pass networks aren’t in the swarm; pairs across them show as N/A.`
        }
        offer="Pick “Whole model” to span the joined swarm."
      />
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running}>
        Cancelled - the case’s results are as they were.
      </RunOutcome>
      <AnalysisBanners locked={state.locked} stale={state.stale} what="this matrix" again="Recalculate" />
      <NodeMultiPicker
        eligible={eligible}
        selected={selected}
        onChange={setSelected}
        entryKey={scope.entryKey}
        wholeModel={scope.wholeModel}
        scopeNetIds={netIds}
        netById={scope.netById}
        disabled={state.fixed}
      />
      {report ? (
        <DependencyResult
          report={report}
          coefficient={coefficient}
          disabled={state.fixed}
          onCoefficient={(chosen) => {
            setCoefficient(chosen);
            useModelStore.getState().updateAnalysisSettings(analysis.id, { coefficient: chosen });
          }}
          onSample={() => run(true)}
          onPair={(pair) => openPairBivariate(pair, { networkId: page.networkId, dataSetId: caseId })}
        />
      ) : (
        !read.running && (
          <MutedText>
            Choose two or more nodes and Calculate to read their pairwise dependency from the particle swarm.
          </MutedText>
        )
      )}
    </PageColumn>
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
  onPair(pair: readonly [NodeRef, NodeRef]): void;
}

function DependencyResult(props: DependencyResultProps) {
  const { report, coefficient, disabled, onCoefficient, onSample, onPair } = props;
  const styles = useStyles();
  const ink = useInk();
  const model = useModelStore((state) => state.model);
  const netName = (id: string) => networkById(model, id)?.name || id;
  const labels = nodeLabels(report.nodes, netName);
  const note = exactnessNote(report);
  const offered = report.cells.filter(({ noExactJoint, offer }) => noExactJoint && offer === 'sampled');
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
        <DependencyHeatMap
          report={report}
          coefficient={coefficient}
          netName={netName}
          onCellClick={(row, column) => onPair([row, column])}
        />
      </ChartImageMenu>
      <SampledPairsTable report={report} labels={labels} />
    </>
  );
}

/** How much of the matrix is exact, and which nodes it leaves out. */
export function exactnessNote({ nodes, cells, reportSummary }: DependencyReport): string {
  const marginals = nodes.filter(({ exactMarginal }) => exactMarginal).length;
  const together = cells.filter(({ sameBlock }) => sameBlock);
  const exact = together.filter((cell) => cell.exact).length;
  const independent = together.filter((cell) => cell.independent).length;
  const pearson = together.filter((cell) => cell.pearsonExact && !cell.exact).length;
  const leftOut = reportSummary?.nodesNotCoveredDetail ?? [];
  const reasons = leftOut.map(({ node, name, reason }) => (name || node) + (reason ? ` (${reason})` : ''));
  return [
    marginals && `${marginals} of the ${nodes.length} selected nodes have exact (closed-form) marginals.`,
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
