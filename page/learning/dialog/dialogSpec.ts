import type {
  CasePrediction,
  DistributionFitSpec,
  LearningSpec,
  TypicalSpread,
} from '../../../common/document/learningTypes';
import { defaultPriors, furtherTestTime, withDefaultPriors } from '../../../common/learning/defaultPriors';
import { keptFor } from '../../../common/lists/keptFor';
import { numberOrNull, numberOrZero } from '../../model/dataTables/columnTypes';
import { isSurvivalWord, parseTrialBound } from '../../model/dataTables/roleCells';
import type { TypicalTexts } from '../builders/TypicalSpreadFields';
import {
  type DialogForm,
  type DialogKind,
  type FormRow,
  groupNames,
  hasRawValues,
  type PriorMember,
  type RawGroup,
} from './dialogForm';

/** What the engine learns from: the form's choices and data, with priors that follow the data unless one was typed. */
export const dialogSpec = keptFor((form: DialogForm): LearningSpec => {
  const { source, kind, predict } = form;
  return settled({
    ...withDefaultPriors(kind, { ...openSpec(form), ...typedPriors(form) }),
    ...usedOverrides(form),
    ...(kind !== 'reliabilityGrowth' && { output: true }),
    ...(source && { dataSource: source }),
    ...(predict.on && { predict: predictionSpec(form) }),
  });
});

let last: LearningSpec = {};

/** The same spec again where only something beside it has changed, such as the network's name. */
function settled(spec: LearningSpec): LearningSpec {
  const members = (each: LearningSpec) => Object.keys(each) as (keyof LearningSpec)[];
  const isSame = (a: unknown, b: unknown) =>
    // Lists are the data, which are read once.
    a === b || (!Array.isArray(a) && JSON.stringify(a) === JSON.stringify(b));
  const isKnown =
    members(spec).length === members(last).length &&
    members(spec).every((member) => isSame(spec[member], last[member]));
  if (!isKnown) last = spec;
  return last;
}

/** The choices and the data, before any prior. */
const openSpec = keptFor((form: DialogForm): LearningSpec => {
  const { kind, preset } = form;
  return { ...CHOICES[kind](form), ...(preset && { preset }) };
});

/** The priors that hold where none is typed. */
export const usualPriors = keptFor((form: DialogForm) => defaultPriors(form.kind, openSpec(form)));

function typedPriors(form: DialogForm): LearningSpec {
  const { texts } = form;
  const typed = Object.entries(usualPriors(form)).flatMap(([member, usual]) => {
    const text = texts[member as PriorMember]?.trim();
    return text ? [[member, typeof usual === 'number' ? numberOrZero(text) : text]] : [];
  });
  return Object.fromEntries(typed);
}

/** What stands in a prior field: as typed, else as it follows from the data. */
export function fieldText(form: DialogForm, member: PriorMember): string {
  return form.texts[member] ?? usualText(form, member);
}

export function usualText(form: DialogForm, member: PriorMember): string {
  return textOf(usualPriors(form), member);
}

/** What a prior field means: a blank one is as good as none. */
export function textInEffect(form: DialogForm, member: PriorMember): string {
  return form.texts[member]?.trim() || usualText(form, member);
}

/** Whether the field shows what the data say, and not what holds for any data. */
export function followsData(form: DialogForm, member: PriorMember): boolean {
  if (form.texts[member]?.trim()) return false;
  const anyData = defaultPriors(form.kind, { ...openSpec(form), rows: [], systems: [] });
  return usualText(form, member) !== textOf(anyData, member);
}

function textOf(priors: LearningSpec, member: PriorMember): string {
  // A failure rate is given by the life that it stands for.
  const isLife = member === 'typicalLife' && typeof priors.mean === 'number';
  return String((isLife ? typicalLifeOf(priors.mean as number) : priors[member]) ?? '');
}

export function typicalLifeOf(rate: number): number {
  return Number((1 / rate).toPrecision(3));
}

/** A fixed prior's law does not apply when the prior is learned. */
function usedOverrides({ kind, priorTreatment, overrides }: DialogForm) {
  return kind === 'distributionFit' || priorTreatment === 'fixed' ? overrides : {};
}

const DEFAULT_PARAMETERS: Partial<Record<DialogKind, string>> = {
  betaBinomial: 'p',
  multinomial: 'p',
  normal: 'theta',
  eventRate: 'rate',
};

function named({ kind, parameter }: DialogForm) {
  return { parameter: parameter.trim() || DEFAULT_PARAMETERS[kind] };
}

function pooled({ pooling, priorTreatment }: DialogForm): LearningSpec {
  return { pooling, priorTreatment };
}

const isCompact = ({ layout }: DialogForm) => layout === 'summary';

const CHOICES: Record<DialogKind, (form: DialogForm) => LearningSpec> = {
  betaBinomial: (form) => ({
    ...named(form),
    ...pooled(form),
    priorParam: form.priorParam,
    rows: trialRows(form.rows),
    ...(form.splitBy?.length && { rows: splitRows(form), splitBy: form.splitBy }),
    compact: isCompact(form),
  }),
  normal(form) {
    const { withinVar, spreadForm, priorTreatment, betweenSpread, sigmaSpread } = form;
    const isRaw = hasRawValues(form);
    const isLearned = priorTreatment === 'learned';
    const isTypical = spreadForm === 'precision';
    return {
      ...named(form),
      ...pooled(form),
      withinVar,
      ...((isLearned || isRaw) && { spreadForm }),
      ...(isLearned && isTypical && { betweenSpread: typedSpread(betweenSpread) }),
      ...(isRaw && isTypical && { sigmaSpread: typedSpread(sigmaSpread) }),
      rows: isRaw ? measuredRows(form.groups) : estimateRows(form.rows),
      ...(isRaw && { compact: isCompact(form) }),
    };
  },
  eventRate(form) {
    const strengthPrior = form.priorTreatment === 'learned' && form.texts.strengthPrior;
    return {
      ...named(form),
      ...pooled(form),
      ...(strengthPrior && { strengthPrior }),
      rows: eventRows(form.rows),
      compact: isCompact(form),
    };
  },
  lifetime(form) {
    const life = numberOrZero(form.texts.typicalLife);
    return {
      ...pooled(form),
      family: form.family,
      // Laws with a failure rate have no member for the life itself.
      ...(life > 0 && form.priorTreatment === 'fixed' && !hasLogLife(form) && { mean: 1 / life }),
      rows: lifeRows(form.rows),
      compact: form.family === 'exponential' && isCompact(form),
    };
  },
  distributionFit: ({ family, r, classes, spreads, groups, ...form }) => ({
    ...{ pooling: form.pooling, priorTreatment: form.priorTreatment, family },
    rows: valueRows(groups),
    ...(family === 'negbinr' && { r: numberOrZero(r) }),
    ...(family === 'normalmix' && {
      ...{ classes: Number(classes), spreads },
      ...{ pooling: 'shared', priorTreatment: 'fixed' },
    }),
  }),
  reliabilityGrowth: (form) => ({ systems: systemsOf(form.rows) }),
  multinomial: (form) => ({ ...named(form), ...countedCategories(form.rows), ...countLayout(form) }),
};

/** Whether the prior is on the logarithm of a typical life, not on a failure rate. */
export function hasLogLife({ family }: DialogForm): boolean {
  return family === 'weibull' || family === 'lognormal';
}

function typedSpread({ typical, weight }: TypicalTexts): TypicalSpread {
  const [size, worth] = [typical, weight].map(numberOrZero);
  return { ...(size > 0 && { typical: size }), ...(worth > 0 && { weight: worth }) };
}

const trialRows = keptFor((rows: FormRow[]) =>
  rows.map(({ group, a, b }) => {
    const [{ n, nBound }, { n: x, nBound: xBound }] = [a, b].map(parseTrialBound);
    return { group, n, x, ...(nBound && { nBound }), ...(xBound && { xBound }) };
  }),
);

/** With the values by which the populations are split. */
function splitRows({ rows, splitBy = [] }: DialogForm) {
  const columnsOf = ({ splits = [] }: FormRow) =>
    Object.fromEntries(splits.map((value, i) => [splitBy[i], value]));
  return trialRows(rows).map((row, i) => ({ ...columnsOf(rows[i]), ...row }));
}

const estimateRows = keptFor((rows: FormRow[]) =>
  rows.map(({ group, a, b }) => ({ group, estimate: numberOrZero(a), se: numberOrZero(b) })),
);

/** An empty group stands for no data at all: by it the spec still asks for measurements. */
const measuredRows = keptFor((groups: RawGroup[]) => {
  const filled = groups.length ? groups : [{ group: '', values: [] }];
  return filled.map(({ group, values }) => ({ group, estimate: 0, se: 0, values }));
});

const eventRows = keptFor((rows: FormRow[]) =>
  rows.map(({ group, a, b }) => ({ group, events: numberOrZero(a), exposure: numberOrZero(b) })),
);

const lifeRows = keptFor((rows: FormRow[]) =>
  rows.map(({ group, a, b }) => ({ group, time: numberOrZero(a), survived: isSurvivalWord(b) })),
);

const valueRows = keptFor((groups: RawGroup[]): DistributionFitSpec['rows'] =>
  groups.flatMap(({ group, values }) => values.map((value) => ({ group, value }))),
);

/** A system without an end of its test ends at its last failure. */
const systemsOf = keptFor((rows: FormRow[]) => {
  const systems = new Map<string, { testTime: number; failures: number[] }>();
  for (const { group, a, b } of rows) {
    const system = systems.get(group) ?? { testTime: 0, failures: [] };
    systems.set(group, system);
    const time = numberOrZero(a);
    if (isSurvivalWord(b)) system.testTime = Math.max(system.testTime, time);
    else system.failures.push(time);
  }
  return [...systems].map(([group, { testTime, failures }]) => {
    const sorted = failures.toSorted((x, y) => x - y);
    return { group, testTime: testTime || (sorted.at(-1) ?? 0), failures: sorted };
  });
});

const countedCategories = keptFor((rows: FormRow[]) => ({
  categories: rows.map(({ group }, i) => group.trim() || `c${i + 1}`),
  alpha: rows.map(({ a }) => numberOrZero(a) || 1),
  ...(rows.some(({ b }) => b.trim()) && { counts: rows.map(({ b }) => numberOrZero(b)) }),
}));

function countLayout(form: DialogForm) {
  return form.rows.some(({ b }) => b.trim()) && { compact: isCompact(form) };
}

/** The size of a new case: its member in the prediction, by kind. */
export const CASE_SIZES: Partial<Record<DialogKind, string>> = {
  betaBinomial: 'n',
  normal: 'se',
  eventRate: 'exposure',
  reliabilityGrowth: 'more',
};

const USUAL_SIZES: Partial<Record<DialogKind, number>> = { betaBinomial: 20, normal: 0, eventRate: 1 };

/** With what a blank field means. Measurements have no size of their own. */
export function caseSizeOf(form: DialogForm): { member: string; usual: number } | undefined {
  const member = CASE_SIZES[form.kind];
  if (!member || hasRawValues(form)) return undefined;
  return { member, usual: USUAL_SIZES[form.kind] ?? furtherTestTime(systemsOf(form.rows)) };
}

export function canChooseGroup(form: DialogForm): boolean {
  const { kind, family, pooling, withinVar } = form;
  if (kind === 'reliabilityGrowth' || kind === 'multinomial' || family === 'normalmix') return false;
  const isPerGroup = pooling === 'perGroup' || (kind === 'normal' && withinVar === 'perGroup');
  return isPerGroup && groupNames(form).length > 0;
}

function predictionSpec(form: DialogForm): CasePrediction & Record<string, unknown> {
  const { predict, kind } = form;
  const { stored } = predict;
  const size = caseSizeOf(form);
  const age = kind === 'lifetime' ? numberOrNull(predict.age) : null;
  const { group } = predict;
  const isStoredGroup = (stored?.group ?? '') === group;
  const { levelProbabilities, levelLabels } = (isStoredGroup && stored) || {};
  return {
    ...(size && { [size.member]: numberOrNull(predict.size) ?? size.usual }),
    ...(size && predict.input && { input: predict.input }),
    ...(canChooseGroup(form) && {
      group,
      ...(levelProbabilities && { levelProbabilities }),
      ...(levelLabels && { levelLabels }),
    }),
    ...(age !== null && age >= 0 && { age }),
    ...(kind === 'lifetime' &&
      stored?.inputs &&
      predict.age === String(stored.age ?? '') && { inputs: stored.inputs }),
  };
}
