/*
 * Registers the bivariate analysis: its settings and data types, its page, its subtitle and how it
 * is computed again. The subtitle reads both the chosen nodes and the last report, while a new
 * computation receives the nodes alone.
 */
import type { BivariateReport } from '../../../common/routes/pairReportTypes';
import { runBivariate } from '../../engine/routes/analysisRoutes';
import { type NodeRef, nodeRefList, nodeRefName } from '../blocks/nodeRefs';
import { BivariateIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { readAnew } from '../recompute/readAnew';

/**
 * Declaration merging adds this kind's entries to the shared interfaces, so its settings and data
 * are typed.
 */
declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    bivariate: {
      nodes?: NodeRef[];
      /** The case. */
      dataSetId?: string;
      /** The last read drew particles from exact laws. */
      sample?: boolean;
    };
  }
  interface AnalysisData {
    bivariate: BivariateReport;
  }
}

export const bivariateKind = defineAnalysis({
  kind: 'bivariate',
  title: 'Bivariate analysis',
  word: 'Bivariate',
  icon: BivariateIcon,
  // The dynamic import loads the page's code when the page is first asked for.
  page: async () => (await import('./BivariatePage')).BivariatePage,
  section: 'Analyses',
  keywords: 'scatter, correlation, pair, joint, two nodes',
  subtitle(model, { settings, data }) {
    const [first, second] = nodeRefList(settings.nodes).map((each) => nodeRefName(model, each));
    // Names from the report win over those looked up in the model. With fewer than two names the
    // subtitle stays empty.
    const [a, b] = [data?.x?.name ?? first, data?.y?.name ?? second];
    return a && b && `${a} × ${b}`;
  },
  recompute: readAnew(runBivariate, ({ nodes }) => ({ nodes })),
});
