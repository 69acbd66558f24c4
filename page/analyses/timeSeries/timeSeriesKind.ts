/*
 * Defines the time series kind for the catalogue of analyses: its texts, its page and how it is
 * computed anew. Recomputing asks through the same reader as the page does, so both give the same
 * form of report.
 */
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { TimeSeriesChartIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { readTimeSeries, timeSeriesNetworks } from './timeSeriesRead';

interface TimeSeriesSettings {
  networkId?: string;
  /** The case. */
  dataSetId?: string;
}

/**
 * Interfaces of the same name merge, so this adds the kind's settings and report to the shared
 * types.
 */
declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    timeSeries: TimeSeriesSettings;
  }
  interface AnalysisData {
    timeSeries: TimeSeriesReport;
  }
}

export const timeSeriesKind = defineAnalysis({
  kind: 'timeSeries',
  title: 'Time series chart',
  word: 'Time series',
  icon: TimeSeriesChartIcon,
  // Imported when called, so the page and its charts are not loaded along with this definition.
  page: async () => (await import('./TimeSeriesPage')).TimeSeriesPage,
  section: 'Learning networks',
  keywords: 'forecast, trend, season, smoothed, over time',
  networks: {
    list: timeSeriesNetworks,
    verb: 'Chart',
    header: 'Chart a time series',
    missing: {
      what: 'time series',
      family: 'Time series',
      message:
        'The Time series chart shows a time-series network: its data, the smoothed series and the forecast with its band. Choose a kind of series; it opens on example data you can replace.',
    },
  },
  async recompute(run, analysis) {
    // The threshold of the last report is asked again, so the new one answers the same question.
    const data = await readTimeSeries(run, {
      networkId: analysis.settings.networkId ?? analysis.scope.networkId,
      caseId: analysisCaseId(analysis) ?? '',
      threshold: analysis.data?.threshold,
    });
    // The report is handed back to the caller here, whereas the page stores its own.
    return { data, engine: 'tpx' };
  },
});
