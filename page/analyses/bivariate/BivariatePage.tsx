import { Button, makeStyles, Switch } from '@fluentui/react-components';
import { useState } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import { runBivariate } from '../../engine/routes/analysisRoutes';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { figureText } from '../../widgets/charts/figureFormats';
import { AnalysisBanners } from '../AnalysisBanners';
import { ChartColorField } from '../blocks/ChartColorField';
import { ChooserRow, PageColumn } from '../blocks/Choosers';
import { BIVARIATE_ACCENT } from '../blocks/chartColors';
import { HelpText } from '../blocks/HelpText';
import type { NodeRef } from '../list/analysisTexts';
import { chosenEntries } from '../particles/particleScope';
import {
  ParticleStatus,
  type ParticleStatusTexts,
  ScopeChoosers,
  ScopeNote,
} from '../particles/ScopeChoosers';
import { sampledLabel } from '../particles/sampledLabel';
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
import { BivariateChart } from './BivariateChart';
import type { BivariateReport } from './bivariateReport';

export interface BivariateSettings {
  nodes?: NodeRef[];
  /** The case. */
  dataSetId?: string;
  /** The last read drew particles from exact laws. */
  sample?: boolean;
}

const STATUS_TEXTS: ParticleStatusTexts = {
  needs: 'the bivariate plot needs',
  again: 'Refresh',
  changed: 'the chosen nodes changed — Refresh to update the plot',
  upToDate: 'the nodes',
  nothingYet: 'pick two nodes, then Calculate',
};

/** How two nodes of a case go together. */
export function BivariatePage({ analysis }: { analysis: Analysis }) {
  const page = useParticlePage(analysis, 'Bivariate');
  const { scope, netIds, eligible, read, caseId } = page;
  const settings = analysis.settings as BivariateSettings;
  const [selected, setSelected] = useState(() => storedKeys(settings.nodes, scope));
  const pair = chosenEntries(eligible, selected, scope.entryKey);
  const keys = new Set(pair.map(scope.entryKey));
  const data = analysis.data as BivariateReport | undefined;
  const report = data?.kind ? data : undefined;
  const state = particlePageState(page, {
    hasReport: !!report,
    ready: pair.length === 2,
    changed: !isSameSet(storedKeys(settings.nodes, scope), keys),
  });

  const run = (sample?: true) => {
    if (pair.length !== 2) return read.setError('Pick exactly two nodes.');
    setSelected(keys);
    const nodes = nodeRefsOf(pair);
    const request = { nodes, ...(caseId && { dataSet: caseId }), ...(sample && { sample }) };
    const origin = pageOrigin(page, { nodes, sample });
    void read.run(
      async ({ model, signal, calcId, store }) => {
        const answer = await runBivariate(model, { ...request, calcId }, { signal });
        await store(analysis.id, answer, 'tpx', origin);
      },
      nodes.map(({ network }) => network!),
    );
  };

  return (
    <PageColumn>
      <ChooserRow>
        <ScopeChoosers page={page} disabled={state.fixed} onNetworkChange={() => setSelected(new Set())} />
        <ParticleStatus
          page={page}
          state={state}
          texts={{
            ...STATUS_TEXTS,
            notReady: `select two nodes to plot${selected.size === 1 ? ' (one more)' : ''}`,
          }}
        />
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
        combined="pick any two nodes across all networks (combine-all folds the model into one particle swarm)."
        joined={(count) =>
          `pick from the joined swarm (${count} networks folded into one particle population). Two nodes across a forward-pass boundary share no joint particles.`
        }
        offer="Pick “Whole model” to choose nodes across the joined swarm."
      />
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      <AnalysisBanners locked={state.locked} stale={state.stale} what="this plot" />
      <NodeMultiPicker
        hint="pick two"
        max={2}
        showSelectAll={false}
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
        <BivariateResult report={report} disabled={state.fixed} onSample={() => run(true)} />
      ) : (
        !read.running &&
        !read.error && (
          <MutedText>
            Pick two nodes above, then Calculate to plot their joint relationship from the particle swarm.
          </MutedText>
        )
      )}
    </PageColumn>
  );
}

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 14px' },
});

interface BivariateResultProps {
  report: BivariateReport;
  disabled: boolean;
  onSample(): void;
}

function BivariateResult({ report, disabled, onSample }: BivariateResultProps) {
  const styles = useStyles();
  const [showRegression, setShowRegression] = useState(true);
  const color = useModelStore((state) => state.bivariateColor);
  const isScatter = report.kind === 'scatter';
  return (
    <>
      <BivariateHelp />
      {(isScatter || report.kind === 'box') && (
        <div className={styles.line}>
          {isScatter && (
            <Switch
              size="small"
              label="Trend line"
              checked={showRegression}
              disabled={disabled}
              onChange={(_, { checked }) => setShowRegression(checked)}
            />
          )}
          <ChartColorField
            color={color}
            defaultColor={BIVARIATE_ACCENT}
            onChange={(chosen) => useModelStore.getState().setBivariateColor(chosen)}
            name="Chart colour"
            tip="The colour of the scatter points / box plot"
          />
          {isScatter && <MutedText>Drag on the plot to zoom; double-click to reset.</MutedText>}
        </div>
      )}
      {report.kind === 'offer' && report.offer === 'sampled' && (
        <div>
          <Button size="small" disabled={disabled} onClick={onSample}>
            Draw particles from the exact laws
          </Button>
        </div>
      )}
      {report.sampledFromExactLaw && <MutedText>{sampledNote(report)}</MutedText>}
      <ChartImageMenu baseName={`bivariate-${report.x?.name || 'x'}-${report.y?.name || 'y'}`} maxWidth={680}>
        <BivariateChart report={report} showRegression={showRegression} color={color} />
      </ChartImageMenu>
    </>
  );
}

function sampledNote(report: BivariateReport) {
  const { pearson, pearsonSe } = 'pearson' in report ? report : {};
  const error =
    pearson === undefined || pearsonSe === undefined
      ? ''
      : ` Pearson r ${figureText(pearson)} ± ${figureText(pearsonSe)}.`;
  return `${sampledLabel(report)}: the recorded exact-law draws of the two nodes.${error}`;
}

function BivariateHelp() {
  return (
    <HelpText>
      The plot is the <b>joint</b> of the two nodes, read from the TRAVEX calculation (an exact node from its
      law, a sampled one from its particles), with no re-calculation. Its form follows the variable types: a{' '}
      <b>scatter</b> with a least-squares trend line for two continuous nodes (Pearson r and Spearman ρ
      shown), a <b>box per state</b> (the continuous variable’s quartiles as the box, min–max as whiskers, the
      mean as a dot, within each state) for a discrete × continuous pair, and a{' '}
      <b>joint-probability heatmap</b> for two discrete nodes. Both nodes must share one particle population
      (the same calculation).
    </HelpText>
  );
}
