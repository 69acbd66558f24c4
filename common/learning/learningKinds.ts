import type { LearningKind } from '../document/learningTypes';
import { experimentDesignEntry } from './experimentDesigns';
import { fitFamilyEntry } from './fitFamilies';
import { FIT_FAMILY_PROFILES } from './fitFamilyProfiles';
import { lifetimeLawEntry } from './lifetimeLaws';
import { seriesKindEntry } from './timeSeriesCatalogue';

interface LearningKindOption {
  value: LearningKind;
  label: string;
  enabled: boolean;
}

interface LearningKindInfo {
  family: 'Learn from data' | 'Fit a distribution' | 'Time series' | 'Experiments' | 'Regression';
  label: string;
  /** The textbook method; may be empty. */
  textbook: string;
  /** The base name of a new learning network. */
  defaultName: string;
}

/** The kinds in the order in which they are offered. */
export const LEARNING_KIND_OPTIONS: readonly LearningKindOption[] = [
  { value: 'betaBinomial', label: 'Probability of success', enabled: true },
  { value: 'normal', label: 'Average and spread', enabled: true },
  { value: 'eventRate', label: 'Event rate', enabled: true },
  { value: 'lifetime', label: 'Lifetimes', enabled: true },
  { value: 'distributionFit', label: 'Distribution fit', enabled: true },
  { value: 'reliabilityGrowth', label: 'Reliability growth', enabled: true },
  { value: 'multinomial', label: 'Proportions', enabled: true },
  { value: 'glm', label: 'Regression', enabled: true },
  { value: 'timeSeries', label: 'Time series', enabled: true },
  { value: 'multivariateNormal', label: 'Multivariate normal', enabled: true },
  { value: 'factorModel', label: 'Latent factor model', enabled: true },
  { value: 'multiResponse', label: 'Multi-response regression', enabled: true },
];

/** The construct kinds that make learning networks; they are also the ones that take hypothesis tests. */
export const LEARNING_KINDS: readonly string[] = LEARNING_KIND_OPTIONS.map(({ value }) => value);

/** The facts by kind, and by kind and preset where a preset has its own. */
const KIND_INFO = new Map<string, LearningKindInfo>([
  ['betaBinomial', info('Probability of success', 'Beta-Binomial', 'Beta-Binomial learning')],
  ['betaBinomial failureOnDemand', info('Failure on demand', 'Beta-Binomial')],
  ['normal', info('Average and spread', 'Normal (Gaussian)', 'Gaussian learning')],
  ['reliabilityGrowth', info('Reliability growth', 'Crow-AMSAA (NHPP Power Law)')],
  ['distributionFit', { ...info('Fitted distribution'), family: 'Fit a distribution' }],
  ['lifetime', info('Lifetimes')],
  ['eventRate', info('Event rate', 'Poisson–Gamma', 'Event rate learning')],
  ['eventRate unitRates', info('Rates across units', 'hierarchical Poisson–Gamma')],
  ['multinomial', info('Proportions', 'Multinomial–Dirichlet', 'Multinomial learning')],
  ['glm', { ...info('Regression', 'GLM'), family: 'Regression' }],
  ['multivariateNormal', info('Multivariate normal', 'Normal–Inverse-Wishart')],
  ['factorModel', info('Latent factor model', 'Factor analysis', 'Factor model')],
  [
    'multiResponse',
    { ...info('Multi-response regression', 'Multivariate mixed model'), family: 'Regression' },
  ],
]);

function info(label: string, textbook = '', defaultName = label): LearningKindInfo {
  return { family: 'Learn from data', label, textbook, defaultName };
}

export function learningKindLabel(kind: string): string {
  return LEARNING_KIND_OPTIONS.find(({ value }) => value === kind)?.label ?? kind;
}

/** What a learning analysis is called; a preset refines its kind. */
export function learningKindInfo(kind: string, preset?: string): LearningKindInfo {
  return (
    catalogueInfo(kind, preset) ??
    KIND_INFO.get(`${kind} ${preset}`) ??
    KIND_INFO.get(kind) ??
    info('Learning model', '', 'Learning network')
  );
}

/** The facts of the kinds whose presets are rows of a catalogue. */
function catalogueInfo(kind: string, preset: string | undefined): LearningKindInfo | undefined {
  if (kind === 'timeSeries') {
    const series = seriesKindEntry(preset);
    return { ...info(series?.label ?? 'Time series', series?.textbook), family: 'Time series' };
  }
  if (!preset) return undefined;
  if (kind === 'distributionFit') {
    const { title, textbook } = FIT_FAMILY_PROFILES[fitFamilyEntry(preset).value];
    return { ...info(title, textbook), family: 'Fit a distribution' };
  }
  if (kind === 'lifetime') {
    const law = lifetimeLawEntry(preset);
    return info(`${law.label} lifetimes`, law.textbook);
  }
  const design = kind === 'glm' ? experimentDesignEntry(preset) : undefined;
  return design && { ...info(design.label, 'linear mixed model'), family: 'Experiments' };
}

/** The label of a kind with its textbook method in brackets. */
export function learningKindTitle(kind: string, preset?: string): string {
  const { label, textbook } = learningKindInfo(kind, preset);
  return textbook && textbook.toLowerCase() !== label.toLowerCase() ? `${label} (${textbook})` : label;
}

/** By kind: the member of the spec that holds the preset, and the preset when it is missing. */
const PRESET_MEMBERS = new Map<string, [member: string, fallback?: string]>([
  ['distributionFit', ['family', 'normal']],
  ['lifetime', ['family', 'exponential']],
  ['betaBinomial', ['preset']],
  ['eventRate', ['preset']],
  ['glm', ['preset']],
  ['timeSeries', ['model']],
]);

export function learningPreset(
  construct: { kind: string; spec?: Record<string, unknown> } | null | undefined,
): string | undefined {
  const [member, fallback] = PRESET_MEMBERS.get(construct?.kind ?? '') ?? [];
  const preset = member && construct?.spec?.[member];
  return typeof preset === 'string' && preset !== '' ? preset : fallback;
}

/** The engine's own name of a kind. */
export function engineConstructKind(kind: string): string {
  return kind === 'multinomial' ? 'dirichletMultinomial' : kind;
}
