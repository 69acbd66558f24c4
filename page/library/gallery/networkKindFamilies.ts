/** A group of the things that can be started from the gallery. */
interface NetworkKindFamily {
  id: string;
  description: string;
  /** What it is called where data are analysed; absent: it is not offered there. */
  analysisLabel?: string;
}

/** In the order in which the gallery lists them. */
export const NETWORK_KIND_FAMILIES: NetworkKindFamily[] = [
  { id: 'Networks', description: 'Networks you build node by node.' },
  {
    id: 'Learn from data',
    description:
      'Learn quantities from data you paste or load; the network is built for you. Then test hypotheses about it, or compare it with alternatives.',
    analysisLabel: 'Estimate a proportion, rate or average',
  },
  {
    id: 'Fit a distribution',
    description:
      'Fit one distribution to values you paste or load, for one group or several. Then test hypotheses about the groups, or compare it with other distributions on the same data.',
    analysisLabel: 'Fit a distribution',
  },
  {
    id: 'Regression',
    description: 'Learn how an outcome depends on covariates, one row per observation.',
    analysisLabel: 'Explain an outcome with predictors',
  },
  {
    id: 'Time series',
    description:
      'Values in time order - demand, flows, readings, prices: smooth them, see the trend, and forecast with honest bands. Exact for thousands of values.',
    analysisLabel: 'Forecast a series',
  },
  {
    id: 'Experiments',
    description:
      'Designed experiments - blocks, split plots, repeated measures, factorials: treatments as fixed effects, blocks and subjects as random effects. Then test the treatments, or compare the design assumptions.',
    analysisLabel: 'Analyse an experiment',
  },
];
