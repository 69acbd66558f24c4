const SERIES_AND_MULTIVARIATE_FUNCTIONS = [
  'TimeSeries',
  'SeriesForecast',
  'SeriesState',
  'SeriesChangeTime',
  'ARForecast',
  'MultivariateNormal',
  'MvnMean',
  'MvnSd',
  'MvnCorrelation',
  'MvnPredict',
  'FactorModel',
  'NormalMixture',
];

/** Engine functions that only learned series and multivariate networks write; not distributions to check. */
export const LEARNING_FUNCTIONS: ReadonlySet<string> = new Set(SERIES_AND_MULTIVARIATE_FUNCTIONS);

/** All that only learning networks write; completion and function lists leave them out. */
export const LEARNING_FUNCTIONS_WITH_REGRESSION: ReadonlySet<string> = new Set([
  ...SERIES_AND_MULTIVARIATE_FUNCTIONS,
  'MultiResponse',
  'MultiResponseValue',
  'Regression',
  'RegressionCoefficient',
]);
