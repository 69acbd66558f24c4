/*
 * Finds the rules for a kind of learning by its name and loads their module on demand. `kindRules`
 * wraps what it loads so that building, priors, closed laws and posterior see a spec with its
 * default priors filled in. `specOf` is the gate for specs of unknown shape: it checks that the
 * lists are lists before rules read them.
 */
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { withDefaultPriors } from '../../../common/learning/defaultPriors';
import { learningKindLabel } from '../../../common/learning/learningKinds';
import { Refusal } from '../../work/refusal';
import type { KindRules } from './kindRules';

/** One row for each kind that can be learned, loaded when first needed. */
const KINDS: Record<string, () => Promise<KindRules<never>>> = {
  betaBinomial: async () => (await import('./betaBinomial')).betaBinomial,
  normal: async () => (await import('./normal')).normal,
  eventRate: async () => (await import('./eventRate')).eventRate,
  lifetime: async () => (await import('./lifetime')).lifetime,
  distributionFit: async () => (await import('./distributionFit')).distributionFit,
  reliabilityGrowth: async () => (await import('./reliabilityGrowth')).reliabilityGrowth,
  multinomial: async () => (await import('./multinomial')).multinomial,
  // Shares its rules with `multinomial`; only the name of the kind differs.
  dirichletMultinomial: async () => (await import('./multinomial')).multinomial,
  multivariateNormal: async () => (await import('./multivariateNormal')).multivariateNormal,
  timeSeries: async () => (await import('./timeSeries')).timeSeries,
  factorModel: async () => (await import('./factorModel')).factorModel,
  multiResponse: async () => (await import('./multiResponse')).multiResponse,
  glm: async () => (await import('./glm')).glm,
};

export async function kindRules(kind: unknown): Promise<KindRules> {
  const name = String(kind ?? '');
  // Only the table's own keys count, so a name such as “toString” is refused and not taken from
  // the prototype.
  if (Object.hasOwn(KINDS, name))
    return followingData(name as LearningKind, (await KINDS[name]()) as unknown as KindRules);
  const label = learningKindLabel(name);
  // A label equal to the name means that the kind is not known at all; any other label means a
  // known kind without a row in the table.
  if (label === name) throw new Refusal(`This engine does not know the kind “${name}”.`);
  throw new Refusal(`This engine cannot learn “${label}” yet.`);
}

/** Priors that a spec leaves out are those of its data. */
function followingData(kind: LearningKind, rules: KindRules): KindRules {
  const whole = (spec: LearningSpec) => withDefaultPriors(kind, spec);
  // Members not listed below get the spec as it came, without default priors.
  return {
    ...rules,
    build: (spec, network) => rules.build(whole(spec), network),
    priors: (spec) => rules.priors(whole(spec)),
    ...(rules.closedLaws && {
      // Optional members are wrapped only where they exist, since their absence tells callers
      // something: without `posterior` the network itself is solved.
      closedLaws: (spec, ...found) => rules.closedLaws!(whole(spec), ...found),
    }),
    ...(rules.posterior && { posterior: (spec, asked) => rules.posterior!(whole(spec), asked) }),
  };
}

export function isLearnable(kind: string): boolean {
  return Object.hasOwn(KINDS, kind);
}

/**
 * Lists and null are objects too in JavaScript, so both are ruled out by name.
 */
const isRecord = (value: unknown) => typeof value === 'object' && !!value && !Array.isArray(value);
const isText = (value: unknown) => typeof value === 'string';

/** Members that are lists, with what their items must be. */
const LISTS: Record<string, [isItem: (item: unknown) => boolean, items: string]> = {
  rows: [isRecord, 'records'],
  series: [isRecord, 'records'],
  systems: [isRecord, 'records'],
  table: [Array.isArray, 'lists'],
  covariates: [isText, 'texts'],
  variables: [isText, 'texts'],
  outcomes: [isText, 'texts'],
};

/** A spec as it came, which may be anything. Refuses data that are no lists. */
export function specOf(spec: unknown): LearningSpec {
  // Anything but a record counts as an empty spec and is not refused. A record is returned as the
  // same object, not a copy.
  const own = isRecord(spec) ? (spec as LearningSpec) : {};
  for (const [key, [isItem, items]] of Object.entries(LISTS)) {
    const list = (own as Record<string, unknown>)[key];
    // A missing or null list passes, but one wrong item refuses the whole: `rows` of [{}, 1] fails
    // because 1 is no record.
    if (list !== undefined && list !== null && !(Array.isArray(list) && list.every(isItem)))
      throw new Refusal(`“${key}” must be a list of ${items}.`);
  }
  return own;
}
