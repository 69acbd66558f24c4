/*
 * Registers the dependency analysis in the catalogue: its texts, its page, and how it is
 * recomputed from its stored settings. The types added to the shared document interfaces let
 * AnalysisOf<'dependency'> find those settings and the report.
 */
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { DependencyReport } from '../../../common/routes/pairReportTypes';
import { runDependency } from '../../engine/routes/analysisRoutes';
import type { DependencyCoefficient } from '../../widgets/charts/chartNumbers';
import { chosenNodesText, type NodeRef, nodeRefList } from '../blocks/nodeRefs';
import { DependencyIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { presentNodes, readAnew } from '../recompute/readAnew';

/**
 * Merges into the interfaces of that module, so the key has to be the same string as the kind
 * defined below.
 */
declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    dependency: {
      /** Older analyses hold plain ids. */
      selNodes?: (NodeRef | string)[];
      coefficient?: DependencyCoefficient;
      /** The case. */
      dataSetId?: string;
      /** The last read drew particles from exact laws. */
      sample?: boolean;
    };
  }
  interface AnalysisData {
    dependency: DependencyReport;
  }
}

export const dependencyKind = defineAnalysis({
  kind: 'dependency',
  title: 'Dependency analysis',
  word: 'Dependency',
  icon: DependencyIcon,
  // The dynamic import loads the page's code when the page is first asked for, not together with
  // the catalogue.
  page: async () => (await import('./DependencyPage')).DependencyPage,
  section: 'Analyses',
  keywords: 'correlation, multivariate, pearson, spearman, joint, matrix',
  subtitle: chosenNodesText,
  recompute: readAnew<AnalysisOf<'dependency'>>(runDependency, ({ selNodes }, model) => ({
    nodes: presentNodes(model, nodeRefList(selNodes)),
  })),
});
