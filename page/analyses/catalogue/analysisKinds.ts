import type { ComponentType, SVGProps } from 'react';
import {
  BalanceIcon,
  BivariateIcon,
  DataAnalysisIcon,
  DataFitIcon,
  DependencyIcon,
  ModelComparisonIcon,
  RiskIcon,
  SurfaceIcon,
  TimeSeriesChartIcon,
  TornadoIcon,
} from '../../shell/charts/AnalysisIcons';

/** By the kind of the analysis. */
export const ANALYSIS_KIND_ICONS: Record<string, ComponentType<SVGProps<SVGSVGElement>>> = {
  sensitivity: TornadoIcon,
  dependency: DependencyIcon,
  bivariate: BivariateIcon,
  risk: RiskIcon,
  responseSurface: SurfaceIcon,
  hypothesis: BalanceIcon,
  modelComparison: ModelComparisonIcon,
  dataFit: DataFitIcon,
  timeSeries: TimeSeriesChartIcon,
  acrossNetworks: BalanceIcon,
  counterfactual: ModelComparisonIcon,
  causalEffects: TornadoIcon,
  policySearch: SurfaceIcon,
  report: DataAnalysisIcon,
  learningNetwork: DataAnalysisIcon,
};
