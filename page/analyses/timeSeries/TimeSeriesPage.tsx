/*
 * Runs one time series analysis and shows its report, or a hint while there is none. The outer
 * component only checks that the network is a time series and hands over to an inner one. That one
 * takes the report from the analysis itself, and a run writes its findings back there, so the
 * result lives in the model and not in local state. The threshold typed beside the forecasts is
 * held here because the run bar and the forecasts' own compute action start the same run.
 */
import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { SeriesConfig } from '../../../common/routes/analysisRouteTypes';
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { analysisCaseId, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { ChooserRow, PageColumn } from '../blocks/Choosers';
import { useParticleRead } from '../particles/useParticleRead';
import { assessAnalysisStatus, describeParticleRecalc } from '../run/analysisRunStatus';
import { RunOutcome } from '../run/RunOutcome';
import type { ThresholdFields } from './ForecastsSection';
import { TimeSeriesResult } from './TimeSeriesResult';
import { readTimeSeries } from './timeSeriesRead';

type TimeSeriesAnalysis = AnalysisOf<'timeSeries'>;

/** How a learned series runs: the level under its values, how well each was foretold, and what comes next. */
export function TimeSeriesPage({ analysis }: { analysis: TimeSeriesAnalysis }) {
  // A run stores the network in both places; where both are there, the settings win.
  const networkId = analysis.settings.networkId ?? analysis.scope.networkId;
  const isSeries = useModelStore(({ model }) => constructOfNetwork(model, networkId)?.kind === 'timeSeries');
  if (!isSeries)
    return (
      <PageColumn>
        <MutedText>Time series charts are for time-series networks (Add network → Time series).</MutedText>
      </PageColumn>
    );
  // The key gives each network its own instance. Without it a change of network would keep the
  // state below, and a threshold typed for one series would be asked of another.
  return <SeriesOfNetwork key={networkId} analysis={analysis} networkId={networkId} />;
}

/**
 * Staleness fades only the chart pictures; the text and fields around them keep their full
 * strength.
 */
const useStyles = makeStyles({
  question: { lineHeight: '24px' },
  stale: { '& svg[role="img"]': { opacity: 0.45 } },
});

function SeriesOfNetwork({ analysis, networkId }: { analysis: TimeSeriesAnalysis; networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // An analysis that names no case takes the model's first data set.
  const caseId = analysisCaseId(analysis) ?? model.dataSets[0]?.id ?? '';
  const read = useParticleRead({ caseId, source: 'Time series' });
  useSavedSetPickup(model, [caseId], read.caseReady && !read.calcedDD);
  // A stored result without one-step forecasts counts as no report: `oneStep: []` leads to the
  // hint below, not to an empty chart.
  const report = analysis.data?.oneStep?.length ? analysis.data : undefined;
  const threshold = useThreshold(report);
  const hasReport = !!report;
  const locked = !!analysis.locked;
  const stale = hasReport && isAnalysisStale(model, analysis);
  // The three named values come after the spread, so they win over fields of the same name in
  // `read`.
  const status = assessAnalysisStatus({ ...read, hasReport, stale, locked });
  const name = networkById(model, networkId)?.name || networkId;
  // The threshold is the one of the render in which the run starts; text typed while it runs waits
  // for the next one.
  const run = () =>
    void read.run(
      async (reading) => {
        // This throws when the engine reports an error. The store below is then not reached, and
        // the earlier report stays.
        const found = await readTimeSeries(reading, { networkId, caseId, threshold: threshold.asked });
        // Settings and scope get the same network and case, so both tell what the stored report
        // was made for.
        const place = { networkId, dataSetId: caseId };
        await reading.store(analysis.id, found, 'tpx', { settings: place, scope: place });
      },
      [networkId],
    );
  return (
    <PageColumn>
      <ChooserRow>
        <span className={styles.question}>
          Network <b>{name}</b> · case {caseId}
        </span>
        <AnalysisRunBar
          hasResult={hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={locked}
          emphasis={status.needsAction}
          tip="Read the series, its level and its forecasts from the particle engine’s calculation of this network (calculating it first when needed)."
          onRun={run}
          onCancel={read.cancel}
        />
      </ChooserRow>
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {read.running && read.mustCalc && (
        <MutedText>{describeParticleRecalc(model, { scoped: read.notInLastCalc })}</MutedText>
      )}
      {locked && hasReport && <MutedText>Locked — showing the preserved result.</MutedText>}
      {stale && !locked && (
        <WarningText>
          The network or its data have changed since this chart — Recalculate to update it.
        </WarningText>
      )}
      {report ? (
        <div className={stale && !locked ? styles.stale : undefined}>
          <TimeSeriesResult
            report={report}
            fileBase={name}
            threshold={{ ...threshold, disabled: read.running || locked, onCompute: run }}
          />
        </div>
      ) : (
        !read.running &&
        !read.error && (
          <MutedText>
            Show the series to see its level, its one-step forecasts and the forecasts beyond it.
          </MutedText>
        )
      )}
    </PageColumn>
  );
}

/**
 * What the forecasts section edits, with the question that it amounts to. The page adds the
 * compute action and whether the fields are disabled.
 */
type ThresholdChoice = Pick<ThresholdFields, 'text' | 'onText' | 'below' | 'onBelow'> & {
  /** Nothing while the text is no number. */
  asked: SeriesConfig['threshold'];
};

/** The value whose chance of being crossed is asked for; at first that of the last result. */
function useThreshold(report: TimeSeriesReport | undefined): ThresholdChoice {
  // The report is read on the first render only, so a new result does not overwrite what the user
  // has typed since.
  const [text, onText] = useState(String(report?.threshold?.value ?? ''));
  // A stored `false` is kept; only a missing choice becomes "below".
  const [below, onBelow] = useState(report?.threshold?.below ?? true);
  const value = typedNumber(text);
  // The test is for undefined and not for truth, so a threshold of 0 is asked for too.
  return { text, onText, below, onBelow, asked: value === undefined ? undefined : { value, below } };
}
