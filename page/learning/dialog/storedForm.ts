/*
 * Rebuilds the dialog's form from a stored learning construct. It starts from the form for the
 * kind and lays the stored settings, the typed priors, the data and the kind's own choices over
 * it, where a later layer wins over an earlier one. Tables keyed by kind hold what differs between
 * specs. The prior texts, the prediction and the own choices come from the spec as withTypedPriors
 * returns it, whereas the data and the overrides are read from the spec as stored. The conversion
 * of the data can also be called by itself.
 */
import { entryOf } from '../../../common/document/entryOf';
import type {
  BetaBinomialSpec,
  DistributionFitSpec,
  EventRateSpec,
  LearningConstruct,
  LearningSpec,
  LifetimeSpec,
  MultinomialSpec,
  NormalSpec,
  ReliabilityGrowthSpec,
  TypicalSpread,
} from '../../../common/document/learningTypes';
import { defaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { fitFamilyEntry } from '../../../common/learning/fitFamilies';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
import { trialBoundText } from '../../model/dataTables/roleCells';
import { priorOverridesOf } from '../builders/PriorDefaultsPanel';
import {
  type DialogForm,
  type DialogKind,
  type FormRow,
  formForKind,
  isDialogKind,
  type PriorMember,
  type RawGroup,
} from './dialogForm';
import { CASE_SIZES, typicalLifeOf } from './dialogSpec';

const OVERRIDE_KEYS = [
  'paramPrior',
  'nuisancePrior',
  'shapePrior',
  'meanPrior',
  'spreadPrior',
  'gapPrior',
  'ratePrior',
  'lifePrior',
];

/** The overrides that a kind has, beside the members that its own fields write. */
const OVERRIDES: Partial<Record<DialogKind, string[]>> = {
  distributionFit: OVERRIDE_KEYS,
  eventRate: ['ratePrior'],
  lifetime: ['ratePrior', 'lifePrior'],
};

/** The form as it made a stored construct. */
export function formOfConstruct(before: DialogForm, { kind: stored, spec }: LearningConstruct): DialogForm {
  // A stored kind that the dialog does not have is opened as betaBinomial, and its spec is then
  // read as one.
  const kind = isDialogKind(stored) ? stored : 'betaBinomial';
  const { parameter, preset, dataSource, pooling, priorTreatment, compact } = spec;
  const form = formForKind(before, kind, preset);
  const typed = withTypedPriors(kind, spec);
  // The order of the spreads matters. For a lifetime without a compact setting, layout is first
  // 'summary', and the kind's own choices at the end turn it into 'rows'.
  return {
    ...form,
    parameter: parameter ?? form.parameter,
    preset: preset === 'failureOnDemand' || preset === 'unitRates' ? preset : undefined,
    pooling: pooling ?? (kind === 'normal' ? 'perGroup' : 'shared'),
    priorTreatment: priorTreatment ?? (kind === 'normal' ? 'learned' : 'fixed'),
    layout: compact === false ? 'rows' : 'summary',
    texts: typedTexts(kind, spec, typed),
    overrides: priorOverridesOf(spec, OVERRIDES[kind] ?? []),
    source: dataSource,
    predict: storedPrediction(kind, typed),
    ...dataOfSpec(kind, spec),
    ...OWN_CHOICES[kind]?.(typed as never),
  };
}

/** The priors that differ from those that the data give: only they were typed. */
function typedTexts(kind: DialogKind, spec: LearningSpec, typed: LearningSpec): DialogForm['texts'] {
  const { strengthPrior, mean } = typed;
  // The keys of the defaults tell which members are priors for this kind; their values are not
  // used here.
  const members = Object.keys(defaultPriors(kind, spec)) as PriorMember[];
  const isLife = kind === 'lifetime';
  const texts = members.flatMap((member) => {
    // A lifetime's mean is stored as a failure rate, but the form shows a life. It is held back
    // here and written as typicalLife below, otherwise a rate would turn up under the mean.
    const value = isLife && member === 'mean' ? undefined : typed[member];
    // Tests the type and not the truth of the value, so a typed 0 is kept as "0". Members that are
    // absent or not simple values get no text.
    return typeof value === 'string' || typeof value === 'number' ? [[member, String(value)]] : [];
  });
  return {
    ...Object.fromEntries(texts),
    ...(strengthPrior && { strengthPrior }),
    // The field asks for the life that a failure rate stands for.
    ...(isLife && Number(mean) > 0 && { typicalLife: String(typicalLifeOf(Number(mean))) }),
  };
}

function storedPrediction(kind: DialogKind, { predict }: LearningSpec): DialogForm['predict'] {
  const stored = predict as DialogForm['predict']['stored'] & Record<string, unknown>;
  // The member that holds the size of the predicted case goes by a different name from kind to
  // kind, so it is looked up by name.
  const size = entryOf(stored, CASE_SIZES[kind] ?? '');
  // The fields are texts, with blanks for whatever is absent. The stored prediction is kept whole
  // beside them, so that parts without a field of their own are not lost from the form.
  return {
    on: !!stored,
    size: String(size ?? ''),
    input: stored?.input,
    group: stored?.group ?? '',
    age: String(stored?.age ?? ''),
    stored,
  };
}

/**
 * A missing spread gives a blank typical value and the weight "1".
 */
const typicalTexts = ({ typical, weight = 1 }: TypicalSpread = {}) => ({
  typical: String(typical ?? ''),
  weight: String(weight),
});

/**
 * The parameter is never so that functions of different spec types fit in one table. The caller's
 * cast switches off the check that kind and spec belong together, so an entry must stand under the
 * kind whose spec it reads.
 */
const OWN_CHOICES: Partial<Record<DialogKind, (typed: never) => Partial<DialogForm>>> = {
  // A stored construct counts as one whose way of giving the prior was chosen, even where the spec
  // leaves it out and 'ab' is filled in.
  betaBinomial: ({ priorParam = 'ab' }: BetaBinomialSpec) => ({ priorParam, priorParamChosen: true }),
  normal: ({ withinVar = 'known', spreadForm, betweenSpread, sigmaSpread }: NormalSpec) => ({
    withinVar,
    // Networks from before there was a choice have a prior on the deviation.
    spreadForm: spreadForm ?? 'sd',
    betweenSpread: typicalTexts(betweenSpread),
    sigmaSpread: typicalTexts(sigmaSpread),
  }),
  // Lifetimes default the other way round from the general rule: rows unless compact is exactly
  // true.
  lifetime: ({ family, compact }: LifetimeSpec) => ({
    family: lifetimeLawEntry(family).value,
    layout: compact === true ? 'summary' : 'rows',
  }),
  distributionFit: ({ family, r = 3, classes = 2, spreads = 'shared' }: DistributionFitSpec) => ({
    ...{ family: fitFamilyEntry(family).value, r: String(r), classes: String(classes), spreads },
  }),
};

type FormData = Partial<Pick<DialogForm, 'rows' | 'groups' | 'splitBy'>>;

/** The data of a spec as the form holds them. */
export function dataOfSpec(kind: DialogKind, spec: LearningSpec): FormData {
  return DATA[kind](spec as never);
}

const DATA: Record<DialogKind, (spec: never) => FormData> = {
  // The members left after the named ones are the split columns. They are listed in the order of
  // splitBy: with splitBy ['site', 'year'], a row with year 2 and site 'N' gives splits ['N',
  // '2']. A column the row lacks gives a blank, so positions stay aligned.
  betaBinomial: ({ rows = [], splitBy }: BetaBinomialSpec) => ({
    splitBy,
    rows: rows.map(({ group, n, x, nBound, xBound, ...columns }) => ({
      ...formRow(group, trialBoundText(n, nBound), trialBoundText(x, xBound)),
      ...(splitBy && { splits: splitBy.map((column) => String(columns[column] ?? '')) }),
    })),
  }),
  // Known standard errors fill rows with a as the estimate and b as its error. Otherwise the raw
  // values go into groups, and a group without values is dropped.
  normal: ({ withinVar = 'known', rows = [] }: NormalSpec) =>
    withinVar === 'known'
      ? { rows: rows.map(({ group, estimate, se }) => formRow(group, estimate, se)) }
      : {
          groups: rows.flatMap(({ group, values = [] }) =>
            values.length ? [{ group: group ?? '', values }] : [],
          ),
        },
  eventRate: ({ rows = [] }: EventRateSpec) => ({
    rows: rows.map(({ group, events, exposure }) => formRow(group, events, exposure)),
  }),
  // A stored status text wins, so the user's own wording comes back. Without one the status is 0
  // for a unit that survived and 1 for one that failed.
  lifetime: ({ rows = [] }: LifetimeSpec) => ({
    rows: rows.map(({ group, time, survived, statusText }) =>
      formRow(group, time, statusText ?? (survived ? 0 : 1)),
    ),
  }),
  distributionFit: ({ rows = [] }: DistributionFitSpec) => ({ groups: valuesByGroup(rows) }),
  // Each system becomes one row per failure with status 1, then a closing row with status 0 for
  // the end of its test. Failures at 5 and 12 in a test of 20 give 5/1, 12/1 and 20/0.
  reliabilityGrowth: ({ systems = [] }: ReliabilityGrowthSpec) => ({
    rows: systems.flatMap(({ group, testTime, failures }) => [
      ...failures.map((time) => formRow(group, time, 1)),
      formRow(group, testTime, 0),
    ]),
  }),
  // The prior count may be one number for all categories or a list by position; a gap in it reads
  // as 1. A missing count stays blank, which keeps it apart from a count of 0.
  multinomial: ({ categories = [], alpha, counts }: MultinomialSpec) => ({
    rows: categories.map((category, i) =>
      formRow(category, (Array.isArray(alpha) ? alpha[i] : alpha) ?? 1, counts?.[i] ?? ''),
    ),
  }),
};

function formRow(group: string | undefined, a: string | number, b: string | number): FormRow {
  return { group: group ?? '', a: String(a), b: String(b) };
}

/**
 * Groups come out in the order in which they first appear, as a Map keeps it, and values without a
 * group name are gathered under a blank one.
 */
function valuesByGroup(rows: DistributionFitSpec['rows']): RawGroup[] {
  const groups = new Map<string, number[]>();
  for (const { group = '', value } of rows) {
    // Skipped before its group is created, so a group with no finite value does not appear at all.
    if (!Number.isFinite(value)) continue;
    const values = groups.get(group);
    if (values) values.push(value);
    else groups.set(group, [value]);
  }
  return [...groups].map(([group, values]) => ({ group, values }));
}
