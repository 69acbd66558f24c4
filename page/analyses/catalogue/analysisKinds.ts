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
} from './AnalysisIcons';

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

/** The kinds that a new analysis can be of, in the order of the menu. */
export const ANALYSIS_MENU_KINDS = [
  'sensitivity',
  'dependency',
  'bivariate',
  'risk',
  'responseSurface',
  'hypothesis',
  'modelComparison',
  'dataFit',
  'timeSeries',
  'acrossNetworks',
];

/** Only for a causal network. */
export const CAUSAL_MENU_KINDS = ['counterfactual', 'causalEffects', 'policySearch'];
