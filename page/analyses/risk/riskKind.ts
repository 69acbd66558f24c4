/*
 * Defines the tail analysis for the catalogue and types its settings through a module
 * augmentation. On recompute, the chosen nodes pass through presentNodes with the run's model, and
 * readRiskFigures then yields both the report and the engine recorded with it.
 */
import { chosenNodesText, type NodeRef } from '../blocks/nodeRefs';
import { RiskIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { presentNodes } from '../recompute/readAnew';
import type { NodeColors } from './riskNodes';
import { readRiskFigures } from './riskRead';

export interface RiskSettings {
  selNodes?: NodeRef[];
  /** The chosen cases. */
  selCases?: string[];
  /** In per cent. */
  level?: number;
  /** The first chosen case. */
  dataSetId?: string;
  /**
   * Keys are built by nodeColorKey from node and case, so one node can have a different colour in
   * each case.
   */
  nodeColors?: NodeColors;
  /** Of older analyses, whose last entry is the level. */
  alphas?: number[];
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    risk: RiskSettings;
  }
}

export const riskKind = defineAnalysis({
  kind: 'risk',
  title: 'Tail and risk analysis',
  word: 'Tail and risk',
  icon: RiskIcon,
  // Imported on demand, so that the definition does not load the page.
  page: async () => (await import('./RiskPage')).RiskPage,
  section: 'Analyses',
  keywords: 'var, cvar, value at risk, expected shortfall, exceedance, tail, risk',
  subtitle: chosenNodesText,
  engines: { tpx: 'results', dd: 'results' },
  async recompute(run, { settings }) {
    // The cases come from the run, not from selCases in the settings.
    const { caseIds } = run;
    const nodes = presentNodes(run.model, settings.selNodes);
    const { report, engine } = await readRiskFigures(run, { nodes, caseIds });
    return { data: report, engine, caseIds };
  },
});
