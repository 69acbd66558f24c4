import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { SensitivityFigures } from '../../../common/routes/analysisRouteTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import type { FallbackReport } from '../blocks/ddFallback';
import type { NodeRef } from '../blocks/nodeRefs';

/** The engine's report, and why discretisation gave it where particles were asked. */
export interface CaseReport extends SensitivityReport, FallbackReport {}

/** The stored result: the report of the case last run, and that of each case. */
export interface SensitivityData extends CaseReport {
  byCase?: Record<string, CaseReport>;
}

export type SensitivityView = 'tornado' | 'mi' | 'curves' | 'table';

export interface SensitivitySettings {
  targetNode?: string;
  targetNetwork?: string;
  sensitivityNodes?: (string | NodeRef)[];
  reportSettings?: SensitivityFigures;
  dataSetId?: string;
  selCases?: string[];
  mode?: 'auto' | 'manual';
  topN?: number;
  manualTopN?: number | null;
  sample?: boolean;
  defaultView?: SensitivityView;
}

export type SensitivityAnalysis = AnalysisOf<'sensitivity'>;
