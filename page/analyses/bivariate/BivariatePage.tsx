/*
 * Lets the user choose two nodes, asks the engine for their joint and shows it in the form the
 * report has. The shared particle page hooks hold the scope, the chosen nodes and the running
 * state; this page adds the rule of exactly two nodes and the call to runBivariate.
 * BivariateResult shows the saved report with its colour and trend controls, and an offer to draw
 * particles leads back into the same run with the sample flag set.
 */
import { Button, makeStyles, Switch } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { BivariateReport } from '../../../common/routes/pairReportTypes';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { runBivariate } from '../../engine/routes/analysisRoutes';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { BIVARIATE_ACCENT } from '../../widgets/charts/chartColors';
import { figureText } from '../../widgets/charts/figureFormats';
import { ChartColorField } from '../blocks/ChartColorField';
import { HelpText } from '../blocks/HelpText';
import { PageNodes, ParticlePageFrame } from '../particles/ParticlePageFrame';
import type { ParticleStatusTexts } from '../particles/ScopeChoosers';
import { sampledLabel } from '../particles/sampledLabel';
import {
  nodeRefsOf,
  particlePageState,
  readPage,
  useChosenNodes,
  useParticlePage,
} from '../particles/useParticlePage';
import { BivariateChart } from './BivariateChart';

/**
 * The text for a page that is not ready is missing here, since it depends on how many nodes are
 * selected and is added at render.
 */
const STATUS_TEXTS: ParticleStatusTexts = {
  needs: 'the bivariate plot needs',
  changed: 'the chosen nodes changed — Recalculate to update the plot',
  upToDate: 'the nodes',
  nothingYet: 'pick two nodes, then Calculate',
};

/**
 * The joined note is a function because it names the number of networks in the swarm.
 */
const SCOPE_NOTE = {
  combined: 'pick any two nodes across all networks (combine-all folds the model into one particle swarm).',
  joined: (count: number) =>
    `pick from the joined swarm (${count} networks folded into one particle population). Two nodes across a forward-pass boundary share no joint particles.`,
  offer: 'Pick “Whole model” to choose nodes across the joined swarm.',
};

/** How two nodes of a case go together. */
export function BivariatePage({ analysis }: { analysis: AnalysisOf<'bivariate'> }) {
  const page = useParticlePage(analysis, 'Bivariate');
  const { read } = page;
  const nodes = useChosenNodes(page, analysis.settings.nodes, page.eligible);
  // Saved data without a kind can't be matched to a plot, so it counts as no report, and the page
  // shows its hint.
  const report = analysis.data?.kind ? analysis.data : undefined;
  // Readiness goes by the entries that were found for the choice. A change of network empties the
  // selection, so a pair from the former network isn't carried over.
  const state = particlePageState(page, {
    hasReport: !!report,
    ready: nodes.entries.length === 2,
    changed: nodes.changed,
  });

  // Called without an argument for a plain calculation, and with true when the user accepts the
  // offer to draw particles.
  const run = (sample?: true) => {
    // Tested here as well as in the page state, because the button of an offer calls run directly
    // and not through the frame.
    if (nodes.entries.length !== 2) return read.setError('Pick exactly two nodes.');
    nodes.setSelected(nodes.keys);
    const pair = nodeRefsOf(nodes.entries);
    readPage(page, {
      config: { nodes: pair },
      nodes: pair,
      sample,
      // Sends the config that readPage hands over, not the one written above, so that whatever
      // readPage puts into it reaches the engine. The signal lets a cancelled run stop its
      // request.
      ask: ({ model, signal }, config) => runBivariate(model, config, { signal }),
    });
  };

  return (
    <ParticlePageFrame
      page={page}
      state={state}
      texts={{
        ...STATUS_TEXTS,
        notReady: `select two nodes to plot${nodes.selected.size === 1 ? ' (one more)' : ''}`,
      }}
      what="this plot"
      scopeNote={SCOPE_NOTE}
      onNetworkChange={() => nodes.setSelected(new Set())}
      onRun={() => run()}
    >
      <PageNodes
        page={page}
        chosen={nodes}
        hint="pick two"
        max={2}
        showSelectAll={false}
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
    </ParticlePageFrame>
  );
}

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 14px' },
  trend: { marginLeft: '-8px' },
});

interface BivariateResultProps {
  report: BivariateReport;
  disabled: boolean;
  onSample(): void;
}

/**
 * The controls follow the kind of report: a scatter has the trend switch, the colour and the zoom
 * hint, a box plot just the colour, the other kinds none of them. The chart sits inside the image
 * menu, whose file name falls back to x and y where a node has no name.
 */
function BivariateResult({ report, disabled, onSample }: BivariateResultProps) {
  const styles = useStyles();
  // The switch is local state: it starts on again whenever this part is mounted anew, and it isn't
  // saved with the analysis.
  const [showRegression, setShowRegression] = useState(true);
  // The colour lives in the model store and not in the analysis, so a change here shows in other
  // bivariate charts too.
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
              className={styles.trend}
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
  // Not every kind of report has a correlation, so the property is tested first; the empty object
  // leaves both values undefined for the others.
  const { pearson, pearsonSe } = 'pearson' in report ? report : {};
  // The error needs both figures. The test is for undefined, so a correlation of exactly 0 is
  // still shown.
  const error =
    pearson === undefined || pearsonSe === undefined
      ? ''
      : ` Pearson r ${figureText(pearson)} ± ${formatTwoSignificant(pearsonSe)}.`;
  return `${sampledLabel(report)}: the recorded exact-law draws of the two nodes.${error}`;
}

/**
 * Explains the forms that the chart can take, so it has to be kept in step with the kinds that
 * BivariateChart draws.
 */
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
