/*
 * Builds the catalogue of what the gallery can start, once, when the module loads. Some entries
 * are written out here; others are made from the lists of lifetime laws, distributions, time
 * series, starters and experiment designs, so a new item in one of those lists appears without a
 * change here. Entries that learn from data pass through one helper, which gives them their family
 * and their action. The partial lists are joined at the end, and that order carries over to family
 * lists and search results. A family may be spread over several partial lists.
 */
import type { NetworkKind } from '../../../common/document/documentTypes';
import { EXPERIMENT_DESIGNS } from '../../../common/learning/experimentDesigns';
import { FIT_FAMILIES } from '../../../common/learning/fitFamilies';
import { FIT_FAMILY_PROFILES } from '../../../common/learning/fitFamilyProfiles';
import { LIFETIME_LAWS } from '../../../common/learning/lifetimeLaws';
import { TimeSeriesCatalogue } from '../../../common/learning/timeSeriesCatalogue';
import { DBN_STARTERS } from '../../dynamic/dbnStarters';

/** Something that the gallery starts: a network, an analysis that learns one from data, or a ready one. */
export interface NetworkKindEntry {
  /**
   * Must be unique over the whole catalogue, and gallery notes are looked up by it. Entries made
   * from other lists mostly carry a prefix for this reason: 'proportions' is the analysis of
   * shares, 'ts_proportions' the series of them, and a starter and a series may both be called
   * localLevel.
   */
  id: string;
  /** One of `NETWORK_KIND_FAMILIES`. */
  family: string;
  /**
   * Must be unique as well. The search puts entries whose label starts with the query first, so
   * the first words of a label decide how soon it is found.
   */
  label: string;
  /**
   * Searched like the other texts, so rewording it can change which queries find the entry.
   */
  description: string;
  /** Typical uses. */
  uses?: string;
  /** The method's name in textbooks. */
  textbook?: string;
  /** Search words. */
  keywords: readonly string[];
  /**
   * What starting the entry does; kind tells which other fields exist. Only 'generated' has a
   * construct, and that construct decides which follow-ups are offered. The preset picks a variant
   * of a construct that serves several entries, as 'logistic' does for 'glm', and is absent where
   * the plain construct is meant.
   */
  action:
    | { kind: 'network'; networkKind?: NetworkKind }
    | { kind: 'generated'; construct: string; preset?: string }
    | { kind: 'dbnStarter'; starter: string };
}

/**
 * These are written in full because they start a network to be built by hand, so the helper for
 * learned entries does not suit them. Without a construct they offer no tests, comparison or fit
 * plots. The first leaves networkKind out altogether; the other three name theirs.
 */
const NETWORKS: NetworkKindEntry[] = [
  {
    id: 'bayesian',
    family: 'Networks',
    label: 'Bayesian network',
    description: 'An empty network: add nodes, link them and set their tables.',
    keywords: ['bn', 'blank', 'empty', 'standard', 'risk object', 'fault tree', 'event tree', 'bow tie'],
    action: { kind: 'network' },
  },
  {
    id: 'decision',
    family: 'Networks',
    label: 'Decision network',
    description:
      'A network for a choice: a node for what you decide, and numeric ones for what it costs or brings. Compare the choices as cases. A causal network has a policy search that finds the best of them.',
    uses: 'Whether to test, treat, invest, inspect or insure.',
    keywords: ['influence diagram', 'decision', 'utility', 'choice', 'policy'],
    action: { kind: 'network', networkKind: 'decision' },
  },
  {
    id: 'causal',
    family: 'Networks',
    label: 'Causal network',
    description:
      'A network whose links mean cause and effect: set a node from outside and see what that changes, hidden common causes included.',
    uses: 'What a measure, a treatment or a price would do, as opposed to what merely goes with it.',
    keywords: ['causal', 'cause', 'effect', 'intervention', 'do', 'confounder', 'counterfactual', 'dag'],
    action: { kind: 'network', networkKind: 'causal' },
  },
  {
    id: 'dynamic',
    family: 'Networks',
    label: 'Dynamic network',
    description:
      'A network that changes over time: build one time step and say how it depends on the step before.',
    uses: 'A process with state carried forward: stocks and storage, health and wear, levels in tanks, market regimes.',
    keywords: [
      'dbn',
      'dynamic',
      'time',
      'time step',
      'kalman',
      'hidden markov',
      'hmm',
      'state space',
      'previous',
      'filtering',
      'smoothing',
      'forecast',
      'tank',
      'reservoir',
    ],
    action: { kind: 'network', networkKind: 'dynamic' },
  },
];

/**
 * An entry as the lists below write it: construct and preset lie flat beside the texts, and the
 * family is given once for the whole list. The learned helper turns this into the full shape.
 */
type Learned = Omit<NetworkKindEntry, 'family' | 'action'> & { construct: string; preset?: string };

/**
 * Gives each entry of a list the same family and a 'generated' action, and keeps the order. A
 * family that is not among the listed ones is not caught by the type, which is a plain string; the
 * entry would then be missing from every family list.
 */
function learned(family: string, entries: Learned[]): NetworkKindEntry[] {
  // Construct and preset are taken out first, so they end up in the action only and not on the
  // entry too. Spreading an undefined preset adds nothing, so the key is then absent, not present
  // with undefined. Average becomes { kind: 'generated', construct: 'normal' }, while unit-rates
  // becomes { kind: 'generated', construct: 'eventRate', preset: 'unitRates' }.
  return entries.map(({ construct, preset, ...entry }) => ({
    ...entry,
    family,
    action: { kind: 'generated', construct, ...(preset && { preset }) },
  }));
}

/**
 * Two constructs serve two entries each here: betaBinomial stands behind both the probability of
 * success and, with a preset, failure on demand; eventRate behind both the event rate and, with a
 * preset, the rates across units. The members of each pair differ in texts and preset but offer
 * the same follow-ups.
 */
const QUANTITIES = learned('Learn from data', [
  {
    id: 'probability',
    label: 'Probability of success',
    textbook: 'Beta-Binomial',
    description: 'Learn a probability from successes and trials, for one group or several.',
    uses: 'Defect and conversion rates, pass rates, survey shares, response to a treatment.',
    keywords: ['probability', 'proportion', 'success', 'trials', 'binomial', 'beta', 'rate', 'a/b test'],
    construct: 'betaBinomial',
  },
  {
    id: 'average',
    label: 'Average and spread',
    textbook: 'Normal (Gaussian)',
    description: 'Learn the average of measurements and how far they spread, for one group or several.',
    uses: 'Weights, lengths, times, scores and laboratory values; comparing machines, sites or treatments.',
    keywords: [
      'average',
      'mean',
      'spread',
      'standard deviation',
      'normal',
      'gaussian',
      'measurement',
      't-test',
      'meta-analysis',
    ],
    construct: 'normal',
  },
  {
    id: 'eventRate',
    label: 'Event rate',
    textbook: 'Poisson–Gamma',
    description:
      'Learn how often something happens from counts and the time or amount over which they were made.',
    uses: 'Failures an hour, accidents a year, calls a day, defects a metre.',
    keywords: ['rate', 'count', 'events', 'poisson', 'gamma', 'exposure', 'frequency', 'accidents'],
    construct: 'eventRate',
  },
  {
    id: 'failure-on-demand',
    label: 'Failure on demand',
    textbook: 'Beta-Binomial',
    description:
      'Learn the probability that a component fails when demanded, from demands and failures, for one component type or several.',
    uses: 'Valves failing to open or close, pumps and generators failing to start, safety systems, probabilistic safety assessment.',
    keywords: [
      'failure on demand',
      'pfd',
      'demand',
      'valve',
      'pump',
      'start',
      'safety',
      'psa',
      'reliability',
      'jeffreys',
      'beta',
    ],
    construct: 'betaBinomial',
    preset: 'failureOnDemand',
  },
  {
    id: 'unit-rates',
    label: 'Rates across units',
    textbook: 'hierarchical Poisson–Gamma',
    description:
      'Learn the event rate of each of several units together with the population that they come from, so that units with few data borrow from the others.',
    uses: 'Failure rates across plants, accident rates across roads, claims across customers, a rate for a new unit.',
    keywords: [
      'rate',
      'units',
      'plants',
      'hierarchical',
      'population',
      'pooling',
      'empirical bayes',
      'poisson',
    ],
    construct: 'eventRate',
    preset: 'unitRates',
  },
]);

/**
 * One entry per lifetime law. The law's value serves twice, as the end of the id and as the
 * preset: 'weibull' gives the id 'lifetimes-weibull' and the preset 'weibull'. The general words
 * come with each law, so 'ttf' finds all of them, while the law's own keywords tell them apart.
 * The family's total of 13 is made of the five entries above, four laws and the four of the later
 * list.
 */
const LIFETIMES = learned(
  'Learn from data',
  LIFETIME_LAWS.map(({ value, label, what, uses, textbook, keywords }) => ({
    id: `lifetimes-${value}`,
    label: `${label} lifetimes`,
    description: `Learn how long units last from failure times, counting units still working as survivors. ${what}`,
    uses,
    textbook,
    keywords: [
      ...['lifetime', 'life', 'time to failure', 'ttf', 'survival', 'censored', 'reliability', 'hazard'],
      ...keywords,
    ],
    construct: 'lifetime',
    preset: value,
  })),
);

/**
 * One entry per distribution, in the order of FIT_FAMILIES. They share the construct
 * 'distributionFit', so tests, comparison and fit plots are offered for all of them or for none.
 * They have no notes of their own and take the family's.
 */
const FITS = learned(
  'Fit a distribution',
  FIT_FAMILIES.map(({ value, what }) => {
    // Name and search texts live in a second table under the same value. Each family needs a
    // profile there: a missing one would make this line throw while the module loads, and the
    // whole catalogue with it.
    const { title, uses, textbook, keywords } = FIT_FAMILY_PROFILES[value];
    return {
      id: `fit-${value}`,
      label: title,
      description: `Fit the ${title} to a set of values: ${what}.`,
      uses,
      textbook,
      keywords: ['fit', 'distribution', ...keywords],
      construct: 'distributionFit',
      preset: value,
    };
  }),
);

/**
 * Same family as the first quantities, but a list of its own, because in the full catalogue these
 * come after the distributions. In the family's own list they follow directly on the lifetimes,
 * since filtering closes the gap. None of them has a preset: each construct serves one entry here.
 */
const MORE_QUANTITIES = learned('Learn from data', [
  {
    id: 'reliabilityGrowth',
    label: 'Reliability growth',
    textbook: 'Crow-AMSAA (NHPP Power Law)',
    description:
      'Learn whether failures become rarer as a system is tested and improved, from the times of its failures.',
    uses: 'Development tests, software debugging, repairable systems that improve or wear out.',
    keywords: [
      'reliability growth',
      'crow',
      'amsaa',
      'duane',
      'power law',
      'nhpp',
      'repairable',
      'debugging',
    ],
    construct: 'reliabilityGrowth',
  },
  {
    id: 'proportions',
    label: 'Proportions',
    textbook: 'Multinomial–Dirichlet',
    description: 'Learn the shares of several categories from their counts, for one group or several.',
    uses: 'Market shares, votes, failure modes, causes of death, answers to a question.',
    keywords: ['proportions', 'shares', 'categories', 'multinomial', 'dirichlet', 'counts', 'votes'],
    construct: 'multinomial',
  },
  {
    id: 'multivariateNormal',
    label: 'Multivariate normal',
    textbook: 'Normal–Inverse-Wishart',
    description: 'Learn the averages, spreads and correlations of several measurements made together.',
    uses: 'Body measurements, returns of several assets, readings of several sensors; predicting one from the others.',
    keywords: ['multivariate', 'normal', 'correlation', 'covariance', 'wishart', 'joint'],
    construct: 'multivariateNormal',
  },
  {
    id: 'factorModel',
    label: 'Latent factor model',
    textbook: 'Factor analysis',
    description: 'Explain many correlated measurements by a few hidden factors, learned with their loadings.',
    uses: 'Test batteries, questionnaires, sensor arrays, economic indicators.',
    keywords: ['factor', 'latent', 'loadings', 'factor analysis', 'dimension', 'questionnaire'],
    construct: 'factorModel',
  },
]);

/**
 * Linear, logistic and Poisson are one construct, 'glm', told apart by the preset alone; leaving
 * the preset out would make them the same action. Multi-response regression has a construct of its
 * own and needs none. The experiments below use 'glm' too, so a change in that construct's
 * follow-ups reaches them as well.
 */
const REGRESSIONS = learned('Regression', [
  {
    id: 'multiResponse',
    label: 'Multi-response regression',
    textbook: 'Multivariate mixed model',
    description:
      'Several outcomes explained together by covariates, with the correlation that is left between them.',
    uses: 'Systolic and diastolic pressure, yield and purity, several test scores of the same people.',
    keywords: ['regression', 'multivariate', 'several outcomes', 'responses', 'mixed model', 'correlation'],
    construct: 'multiResponse',
  },
  {
    id: 'linear',
    label: 'Linear regression',
    textbook: 'GLM',
    description: 'A numeric outcome that rises or falls with covariates.',
    uses: 'Prices, costs, yields, energy use, blood pressure; which of many covariates matter.',
    keywords: [
      ...['regression', 'linear', 'gaussian', 'covariate', 'predictor', 'least squares', 'glm'],
      ...['random effects', 'variance components', 'gauge', 'repeatability', 'reproducibility'],
    ],
    construct: 'glm',
    preset: 'linear',
  },
  {
    id: 'logistic',
    label: 'Logistic regression',
    textbook: 'GLM',
    description:
      'A yes/no outcome (or k successes of m) whose chance depends on covariates. For more than two outcome categories use Multinomial regression.',
    uses: 'Default, disease, failure, purchase: the chance of each, and what raises it.',
    keywords: ['regression', 'logistic', 'logit', 'binary', 'yes/no', 'odds', 'classification', 'glm'],
    construct: 'glm',
    preset: 'logistic',
  },
  {
    id: 'poisson',
    label: 'Poisson regression',
    textbook: 'GLM',
    description:
      'A count whose rate depends on covariates, with an exposure where rows differ in time or size.',
    uses: 'Accidents by road and traffic, claims by driver, defects by process settings.',
    keywords: ['regression', 'poisson', 'count', 'rate', 'exposure', 'log-linear', 'glm'],
    construct: 'glm',
    preset: 'poisson',
  },
]);

/**
 * One entry per model of the time series catalogue except 'stateSpace', which gets no entry here.
 * The prefix goes into the id only, while the preset keeps the bare value: 'ar' becomes the id
 * 'ts_ar' with the preset 'ar'. These entries set no uses; the gallery notes, keyed by the
 * prefixed id, say when each one fits. A model added to the catalogue without such a note shows
 * none, because Time series has no family note.
 */
const SERIES = learned(
  'Time series',
  TimeSeriesCatalogue.filter(({ value }) => value !== 'stateSpace').map(
    ({ value, label, description, textbook }) => ({
      id: `ts_${value}`,
      label,
      description,
      textbook,
      keywords: [
        ...['time series', 'forecast', 'trend', 'smoothing', 'kalman', 'state space'],
        value === 'ar' ? 'autoregressive' : 'random walk',
        textbook.toLowerCase(),
      ],
      construct: 'timeSeries',
      preset: value,
    }),
  ),
);

/**
 * These stand among the time series but start a dynamic network to edit, so they bypass the
 * learned helper and offer no follow-ups. The action carries the starter's own id, without the
 * prefix: the entry 'dbn_localLevel' starts 'localLevel'. The return type is spelled out so that
 * the action's kind keeps its literal type and does not widen to string.
 */
const STARTERS = DBN_STARTERS.map(
  ({ id, label, description }): NetworkKindEntry => ({
    id: `dbn_${id}`,
    family: 'Time series',
    label,
    description,
    textbook: 'state-space model as a dynamic network',
    keywords: [
      'own model',
      'custom',
      'state space',
      'kalman',
      'dynamic network',
      'dbn',
      'intervention',
      'input',
      'matrices',
    ],
    action: { kind: 'dbnStarter', starter: id },
  }),
);

/**
 * One entry per design, whose value is both the id and the preset. There is no prefix here, so a
 * new design must not take a value that is already an id elsewhere in the catalogue. The names of
 * the design's factors become search words, which lets a design be found by what was varied in it.
 */
const EXPERIMENTS = learned(
  'Experiments',
  EXPERIMENT_DESIGNS.map(({ value, label, description, factors }) => ({
    id: value,
    label,
    description,
    textbook: 'linear mixed model',
    keywords: [
      'experiment',
      'design',
      'anova',
      'mixed model',
      'random effects',
      'fixed effects',
      'block',
      'treatment',
      ...factors.map(({ name }) => name),
    ],
    construct: 'glm',
    preset: value,
  })),
);

/**
 * These close the full catalogue, behind the experiments, yet the Regression family lists them
 * straight after Poisson regression. Their ids are longer than their presets,
 * 'multinomialRegression' against 'multinomial', so neither can be derived from the other by a
 * common rule for the list.
 */
const CATEGORY_REGRESSIONS = learned('Regression', [
  {
    id: 'multinomialRegression',
    label: 'Multinomial regression',
    textbook: 'GLM',
    description:
      'An outcome with three or more categories without an order, whose shares depend on covariates.',
    uses: 'Choice of transport, brand or party; kind of failure; diagnosis.',
    keywords: ['regression', 'multinomial', 'categories', 'softmax', 'choice', 'classification', 'glm'],
    construct: 'glm',
    preset: 'multinomial',
  },
  {
    id: 'ordinalRegression',
    label: 'Ordinal regression',
    textbook: 'GLM',
    description: 'An outcome in ordered categories that moves up or down with covariates.',
    uses: 'Ratings, severity grades, answers from “never” to “always”.',
    keywords: ['regression', 'ordinal', 'ordered', 'rating', 'grade', 'probit', 'likert', 'glm'],
    construct: 'glm',
    preset: 'ordinal',
  },
]);

/** Everything that can be started, in the order of every list of it. */
export const NETWORK_KINDS: readonly NetworkKindEntry[] = [
  ...NETWORKS,
  ...QUANTITIES,
  ...LIFETIMES,
  ...FITS,
  ...MORE_QUANTITIES,
  ...REGRESSIONS,
  ...SERIES,
  ...STARTERS,
  ...EXPERIMENTS,
  ...CATEGORY_REGRESSIONS,
];
