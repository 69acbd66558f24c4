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
import { fitFamilyEntry } from '../../../common/learning/fitFamilies';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
import { trialBoundText } from '../../model/dataTables/roleCells';
import { priorOverridesOf } from '../builders/PriorDefaultsPanel';
import {
  type DialogForm,
  type DialogKind,
  FIELD_STARTS,
  type FieldKey,
  type FormRow,
  formForKind,
  isDialogKind,
  logLifePriorOf,
  type RawGroup,
  ratePriorOf,
  typicalLifeOf,
} from './dialogForm';
import { CASE_SIZES, memberOf } from './dialogSpec';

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
  const kind = isDialogKind(stored) ? stored : 'betaBinomial';
  const { parameter, preset, dataSource, pooling, priorTreatment, compact, ...own } = spec;
  const form = formForKind(before, kind, preset);
  return {
    ...form,
    parameter: parameter ?? form.parameter,
    preset: preset === 'failureOnDemand' || preset === 'unitRates' ? preset : undefined,
    pooling: pooling ?? (kind === 'normal' ? 'perGroup' : 'shared'),
    priorTreatment: priorTreatment ?? (kind === 'normal' ? 'learned' : 'fixed'),
    layout: compact === false ? 'rows' : 'summary',
    texts: { ...form.texts, ...storedTexts(kind, own) },
    overrides: priorOverridesOf(own, OVERRIDES[kind] ?? []),
    source: dataSource,
    predict: storedPrediction(kind, spec),
    ...dataOfSpec(kind, spec),
    ...OWN_CHOICES[kind]?.(spec as never, form),
  };
}

/** The prior fields' texts, each from its member; a member that is missing has the usual text. */
function storedTexts(kind: DialogKind, spec: LearningSpec): Partial<Record<FieldKey, string>> {
  const keys = (Object.keys(FIELD_STARTS) as FieldKey[]).filter((key) => key.startsWith(`${kind}.`));
  return Object.fromEntries(keys.map((key) => [key, String(spec[memberOf(key)] ?? FIELD_STARTS[key])]));
}

function storedPrediction(kind: DialogKind, { predict }: LearningSpec): DialogForm['predict'] {
  const stored = predict as DialogForm['predict']['stored'] & Record<string, unknown>;
  const size = stored?.[CASE_SIZES[kind]?.member ?? ''];
  return {
    on: !!stored,
    size: String(size ?? ''),
    input: stored?.input,
    group: stored?.group ?? '',
    age: String(stored?.age ?? ''),
    stored,
  };
}

const typicalTexts = (spread?: TypicalSpread) => ({
  typical: String(spread?.typical ?? 1),
  weight: String(spread?.weight ?? 1),
});

type OwnChoices = (spec: never, form: DialogForm) => Partial<DialogForm>;

const OWN_CHOICES: Partial<Record<DialogKind, OwnChoices>> = {
  betaBinomial: ({ priorParam = 'ab' }: BetaBinomialSpec) => ({ priorParam, priorParamChosen: true }),
  normal: (spec: NormalSpec) => ({
    withinVar: spec.withinVar ?? 'known',
    typed: ['normal.meanPrior'],
    // Networks from before there was a choice have a prior on the deviation.
    spreadForm: spec.spreadForm ?? 'sd',
    betweenSpread: typicalTexts(spec.betweenSpread),
    sigmaSpread: typicalTexts(spec.sigmaSpread),
  }),
  lifetime(spec: LifetimeSpec, { texts }) {
    const family = lifetimeLawEntry(spec.family).value;
    const fromData = typicalLifeOf(dataOfSpec('lifetime', spec) as { rows: FormRow[] });
    const fromRate = spec.mean && spec.mean > 0 ? Number((1 / spec.mean).toPrecision(3)) : undefined;
    const typicalLife =
      (family === 'weibull' || family === 'lognormal' ? spec.typicalLife : fromRate) ?? fromData;
    const own = storedTexts('lifetime', spec);
    return {
      family,
      layout: spec.compact === true ? 'summary' : 'rows',
      typed: ['lifetime.typicalLife', 'lifetime.meanPrior', 'lifetime.logLifePrior'],
      texts: {
        ...texts,
        ...own,
        'lifetime.typicalLife': String(typicalLife),
        'lifetime.meanPrior': own['lifetime.meanPrior'] || ratePriorOf(typicalLife),
        'lifetime.logLifePrior': own['lifetime.logLifePrior'] || logLifePriorOf(typicalLife),
        // One member holds the shape's prior of either law.
        ...(family === 'gamma'
          ? { 'lifetime.shapePrior': FIELD_STARTS['lifetime.shapePrior'] }
          : { 'lifetime.gammaShapePrior': FIELD_STARTS['lifetime.gammaShapePrior'] }),
      },
    };
  },
  distributionFit: (spec: DistributionFitSpec) => ({
    family: fitFamilyEntry(spec.family).value,
    classes: String(spec.classes ?? 2),
    spreads: spec.spreads ?? 'shared',
    typed: ['distributionFit.center', 'distributionFit.spread'],
  }),
};

type FormData = Partial<Pick<DialogForm, 'rows' | 'groups' | 'splitBy'>>;

/** The data of a specification as the form holds them. */
export function dataOfSpec(kind: DialogKind, spec: LearningSpec): FormData {
  return DATA[kind](spec as never);
}

const DATA: Record<DialogKind, (spec: never) => FormData> = {
  betaBinomial: ({ rows = [], splitBy }: BetaBinomialSpec) => ({
    splitBy,
    rows: rows.map(({ group, n, x, nBound, xBound, ...columns }) => ({
      ...formRow(group, trialBoundText(n, nBound), trialBoundText(x, xBound)),
      ...(splitBy && { splits: splitBy.map((column) => String(columns[column] ?? '')) }),
    })),
  }),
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
  lifetime: ({ rows = [] }: LifetimeSpec) => ({
    rows: rows.map(({ group, time, survived, statusText }) =>
      formRow(group, time, statusText ?? (survived ? 0 : 1)),
    ),
  }),
  distributionFit: ({ rows = [] }: DistributionFitSpec) => ({ groups: valuesByGroup(rows) }),
  reliabilityGrowth: ({ systems = [] }: ReliabilityGrowthSpec) => ({
    rows: systems.flatMap(({ group, testTime, failures }) => [
      ...failures.map((time) => formRow(group, time, 1)),
      formRow(group, testTime, 0),
    ]),
  }),
  multinomial: ({ categories = [], alpha, counts }: MultinomialSpec) => ({
    rows: categories.map((category, i) =>
      formRow(category, (Array.isArray(alpha) ? alpha[i] : alpha) ?? 1, counts?.[i] ?? ''),
    ),
  }),
};

function formRow(group: string | undefined, a: string | number, b: string | number): FormRow {
  return { group: group ?? '', a: String(a), b: String(b) };
}

function valuesByGroup(rows: DistributionFitSpec['rows']): RawGroup[] {
  const groups = new Map<string, number[]>();
  for (const { group = '', value } of rows) {
    if (!Number.isFinite(value)) continue;
    const values = groups.get(group);
    if (values) values.push(value);
    else groups.set(group, [value]);
  }
  return [...groups].map(([group, values]) => ({ group, values }));
}
