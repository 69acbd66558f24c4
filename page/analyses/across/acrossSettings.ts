import type { AcrossReport } from '../../../common/routes/hypothesisRouteTypes';
import type { PosteriorMarkStyle } from '../hypothesis/posteriorMarks';

/** What a comparison across networks is set to. */
export interface AcrossSettings {
  /** The compared networks, all with the same node. */
  nodes?: { network: string; node: string }[];
  /** The case. */
  dataSetId?: string;
  credibleLevel?: number;
  /** Smaller differences count as none. */
  margin?: number;
  classical?: boolean;
  plotStyle?: PosteriorMarkStyle;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    acrossNetworks: AcrossSettings;
  }
  interface AnalysisData {
    acrossNetworks: AcrossReport;
  }
}
