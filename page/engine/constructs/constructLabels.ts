import type {
  LearningConstruct,
  LearningKind,
  LearningSpec,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { fitFamilyEntry } from '../../../common/learning/fitFamilies';
import { LEARNING_KINDS } from '../../../common/learning/learningKinds';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
import { regressionLink } from '../../../common/learning/regressionKinds';
import { counted } from '../../../common/text/countTexts';
import { seriesModelLabel } from '../../rules/networks/seriesLabels';

type MaybeConstruct = Pick<LearningConstruct, 'kind' | 'spec'> | null | undefined;
type WordsOfSpec = (spec: LearningSpec) => string;
type WordsByKind = Partial<Record<LearningKind, WordsOfSpec>>;

/** How much data a network has learned from: "48 rows of 5 variables". */
export function describeConstructData(construct: MaybeConstruct): string {
  const { kind, spec = {} } = construct ?? {};
  return ((kind && DATA_SIZES[kind]) ?? sizeInValues)(spec);
}

const groupRows: WordsOfSpec = ({ rows }) => counted(rows?.length ?? 0, 'group row');
const sizeInValues: WordsOfSpec = ({ rows }) => counted(rows?.length ?? 0, 'value');
const tableSize: WordsOfSpec = ({ table, variables }) =>
  `${counted(table?.length ?? 0, 'row')} of ${counted(variables?.length ?? 0, 'variable')}`;

const DATA_SIZES: WordsByKind = {
  betaBinomial: groupRows,
  normal: groupRows,
  eventRate: groupRows,
  reliabilityGrowth: ({ systems }) => counted(systems?.length ?? 0, 'system'),
  multinomial({ counts = [], categories = [] }) {
    const total = counts.reduce((sum, count) => sum + (Number(count) || 0), 0);
    return `${counted(total, 'count')} in ${categories.length} ${categories.length === 1 ? 'category' : 'categories'}`;
  },
  glm: ({ rows }) => counted(rows?.length ?? 0, 'row'),
  timeSeries: ({ series = [] }) => counted(series.filter(hasValue).length, 'value'),
  multivariateNormal: tableSize,
  factorModel: tableSize,
  multiResponse: ({ table, outcomes }) =>
    `${counted(table?.length ?? 0, 'row')} of ${counted(outcomes?.length ?? 0, 'outcome')}`,
};

/** Whether a step of a time series, or any series at that step, was observed. */
export function hasValue({ y }: { y?: unknown }): boolean {
  return [y].flat().some((value) => value !== null && value !== undefined);
}

/** The kinds whose groups share one value unless its settings say otherwise. */
const SHARED_UNLESS_TOLD: readonly string[] = ['betaBinomial', 'eventRate', 'lifetime', 'distributionFit'];

/** How the groups of the data go together; "" for what is no learning network. */
export function poolingLabel(construct: MaybeConstruct): '' | 'Pooled' | 'Separate' | 'Hierarchical' {
  if (!construct || !LEARNING_KINDS.includes(construct.kind)) return '';
  const { pooling, priorTreatment } = construct.spec ?? {};
  if (SHARED_UNLESS_TOLD.includes(construct.kind)) {
    if (pooling !== 'perGroup') return 'Pooled';
    return priorTreatment === 'learned' ? 'Hierarchical' : 'Separate';
  }
  if (pooling === 'shared') return 'Pooled';
  return priorTreatment === 'fixed' ? 'Separate' : 'Hierarchical';
}

/** What tells a network from others on the same data: "Gamma · Hierarchical", "age + site (fixed) · logit". */
export function describeConstructForm(construct: MaybeConstruct): string {
  const form = construct && FORMS[construct.kind]?.(construct.spec ?? {});
  return form ?? poolingLabel(construct);
}

const FORMS: WordsByKind = {
  timeSeries: (spec) => seriesModelLabel(spec as Partial<SeriesSpec>),
  reliabilityGrowth: ({ noGrowth }) => (noGrowth ? 'No growth' : 'Growth'),
  multinomial: ({ shares }) => (shares === 'equal' ? 'Equal shares' : 'Learned shares'),
  multivariateNormal: ({ independent }) => (independent ? 'Independent' : 'Correlated'),
  multiResponse: ({ covariates = [], group, independent }) =>
    joinedParts([
      covariates.join(', ') || 'no covariates',
      group ? `groups by ${group}` : 'no groups',
      independent ? 'independent' : 'correlated',
    ]),
  factorModel: ({ factors }) => counted(typeof factors === 'number' ? factors : 1, 'factor'),
  glm: regressionForm,
  distributionFit: (spec) =>
    joinedParts([fitFamilyEntry(spec.family).label, poolingLabel({ kind: 'distributionFit', spec })]),
  lifetime: (spec) =>
    joinedParts([lifetimeLawEntry(spec.family).label, poolingLabel({ kind: 'lifetime', spec })]),
};

function joinedParts(parts: readonly string[]) {
  return parts.filter(Boolean).join(' · ');
}

function regressionForm({ covariates = [], factors, family, link, intercept }: LearningSpec) {
  const grouping = Array.isArray(factors) ? factors : [];
  const terms = [...covariates, ...grouping.map(({ name, effect }) => `${name} (${effect ?? 'random'})`)];
  const hasTwoValues = family === 'bernoulli' || family === 'binomial';
  return joinedParts([
    terms.join(' + ') || (intercept === false && family !== 'ordinal' ? 'No terms' : 'Intercept only'),
    hasTwoValues ? regressionLink({ family, link }) : '',
  ]);
}

const FAMILY_LABELS: Record<string, string> = {
  gaussian: 'Linear regression',
  binomial: 'Binomial regression',
  poisson: 'Poisson regression',
  categorical: 'Multinomial regression',
  ordinal: 'Ordinal regression',
};

const YES_NO_LABELS: Record<string, string> = {
  logit: 'Logistic regression',
  probit: 'Probit regression',
};

/** What a regression is called by its family and, for a yes/no outcome, its link. */
export function regressionFamilyLabel(family: string, link: string): string {
  if (family === 'bernoulli') return YES_NO_LABELS[link] ?? 'Regression of a yes/no outcome';
  return FAMILY_LABELS[family] ?? 'Regression';
}
