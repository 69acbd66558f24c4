import type { CasePrediction, DataSourceInfo, LearningKind } from '../../../common/document/learningTypes';
import { centerAndSpread, fitFamilyEntry } from '../../../common/learning/fitFamilies';
import { FIT_FAMILY_PROFILES } from '../../../common/learning/fitFamilyProfiles';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import type { TypicalTexts } from '../builders/TypicalSpreadFields';
import type { DataLayout } from '../data/DataLayoutChoice';
import { EXAMPLE_ROWS, EXAMPLE_VALUES } from './dialogExamples';

/** The kinds whose whole form is the dialog's own. */
const DIALOG_KINDS = [
  'betaBinomial',
  'normal',
  'eventRate',
  'lifetime',
  'distributionFit',
  'reliabilityGrowth',
  'multinomial',
] as const satisfies LearningKind[];

export type DialogKind = (typeof DIALOG_KINDS)[number];

export function isDialogKind(kind: string | undefined): kind is DialogKind {
  return (DIALOG_KINDS as readonly (string | undefined)[]).includes(kind);
}

/**
 * A line of data as typed: trials and successes, estimate and standard error, events and exposure, time and
 * status, or prior count and observed count.
 */
export interface FormRow {
  group: string;
  a: string;
  b: string;
  /** One per column of `splitBy`. */
  splits?: string[];
}

/** The measurements of a group. */
export interface RawGroup {
  group: string;
  values: number[];
}

/** The texts of the prior fields when the workbench starts. What follows the kind is a member of its specification. */
export const FIELD_STARTS = {
  'betaBinomial.alpha': '1',
  'betaBinomial.beta': '1',
  'betaBinomial.mean': '0.5',
  'betaBinomial.concentration': '2',
  'betaBinomial.spread': '0.5',
  'betaBinomial.alphaPrior': 'Uniform(0.0, 999.0)',
  'betaBinomial.betaPrior': 'Uniform(0.0, 999.0)',
  'betaBinomial.meanPrior': 'Uniform(0.0, 1.0)',
  'betaBinomial.concentrationPrior': 'Uniform(1.0, 100.0)',
  'betaBinomial.spreadPrior': 'Uniform(0.02, 0.95)',
  'normal.mean': '0',
  'normal.betweenSd': '10',
  'normal.meanPrior': 'Normal(0.0, 1000.0)',
  'normal.betweenSdPrior': 'Uniform(0.0, 100.0)',
  'normal.sigmaPrior': 'Uniform(0.0, 100.0)',
  'eventRate.mean': '1',
  'eventRate.strength': '1',
  'eventRate.meanPrior': 'Uniform(0.0, 10.0)',
  'eventRate.spreadPrior': 'Uniform(0.05, 3.0)',
  /** Only of networks that were stored with one. */
  'eventRate.strengthPrior': '',
  'lifetime.typicalLife': '',
  'lifetime.strength': '1',
  'lifetime.lifeSpread': '2',
  'lifetime.meanPrior': '',
  'lifetime.logLifePrior': '',
  'lifetime.spreadPrior': 'Uniform(0.05, 3.0)',
  'lifetime.shapePrior': 'Uniform(0.2, 5.0)',
  'lifetime.gammaShapePrior': 'Uniform(0.2, 10.0)',
  'lifetime.sigmaPrior': 'Uniform(0.05, 5.0)',
  'reliabilityGrowth.betaPrior': 'Uniform(0.05, 3.0)',
  'distributionFit.center': '',
  'distributionFit.spread': '',
  'distributionFit.r': '3',
} as const;

export type FieldKey = keyof typeof FIELD_STARTS;

const WEAK: TypicalTexts = { typical: '1', weight: '1' };

export interface PredictionForm {
  on: boolean;
  /** Of the new case: its trials, exposure, test time or standard error. */
  size: string;
  /** An expression that stands in the network in place of the size. */
  input?: string;
  /** "" for a new group. */
  group: string;
  age: string;
  /** As it was stored. */
  stored?: CasePrediction & { age?: number; inputs?: Record<string, string> };
}

export interface DialogForm {
  kind: DialogKind;
  preset?: 'failureOnDemand' | 'unitRates';
  /** Of a distribution fit or of lifetimes. */
  family: string;
  parameter: string;
  /** The network's name as typed; absent until the user types one. */
  name?: string;
  pooling: 'shared' | 'perGroup';
  priorParam: 'ab' | 'meanConc' | 'meanSpread';
  priorParamChosen: boolean;
  priorTreatment: 'fixed' | 'learned';
  withinVar: 'known' | 'common' | 'perGroup';
  spreadForm: 'precision' | 'sd';
  betweenSpread: TypicalTexts;
  sigmaSpread: TypicalTexts;
  classes: string;
  spreads: 'shared' | 'perClass';
  texts: Record<FieldKey, string>;
  /** The fields that no longer follow the data, because the user typed into them. */
  typed: readonly FieldKey[];
  /** Laws in place of the engine's defaults. */
  overrides: Record<string, string>;
  rows: FormRow[];
  /** The columns that split the populations of a probability. */
  splitBy?: string[];
  /** The data of a distribution fit, and of an average whose spread is learned. */
  groups: RawGroup[];
  layout: DataLayout;
  predict: PredictionForm;
  source?: DataSourceInfo;
}

const NO_PREDICTION: PredictionForm = { on: false, size: '', group: '', age: '' };

const START: DialogForm = {
  kind: 'betaBinomial',
  family: '',
  parameter: 'p',
  pooling: 'shared',
  priorParam: 'ab',
  priorParamChosen: false,
  priorTreatment: 'fixed',
  withinVar: 'known',
  spreadForm: 'precision',
  betweenSpread: WEAK,
  sigmaSpread: WEAK,
  classes: '2',
  spreads: 'shared',
  texts: FIELD_STARTS,
  typed: [],
  overrides: {},
  rows: EXAMPLE_ROWS.betaBinomial,
  groups: [],
  layout: 'summary',
  predict: NO_PREDICTION,
};

export const FIRST_FORM: DialogForm = START;

/** The form for a new analysis. What the kind does not set stays as it was typed. */
export function formForKind(before: DialogForm, kind: DialogKind, preset?: string): DialogForm {
  const common: DialogForm = {
    ...before,
    ...{ kind, preset: undefined, family: '', overrides: {}, typed: [], source: undefined },
    ...{
      splitBy: undefined,
      withinVar: 'known',
      spreadForm: 'precision',
      betweenSpread: WEAK,
      sigmaSpread: WEAK,
    },
    ...{ pooling: 'shared', priorTreatment: 'fixed', layout: 'summary', predict: NO_PREDICTION, groups: [] },
    texts: { ...before.texts, 'normal.sigmaPrior': FIELD_STARTS['normal.sigmaPrior'], ...startTextsOf(kind) },
  };
  return { ...common, ...RESETS[kind](common, preset) };
}

/** The priors of a probability and of an average are kept from one analysis to the next. */
const KEPT_TEXTS: readonly DialogKind[] = ['betaBinomial', 'normal'];

function startTextsOf(kind: DialogKind): Partial<Record<FieldKey, string>> {
  if (KEPT_TEXTS.includes(kind)) return {};
  return Object.fromEntries(Object.entries(FIELD_STARTS).filter(([key]) => key.startsWith(`${kind}.`)));
}

type Reset = (form: DialogForm, preset?: string) => Partial<DialogForm>;

const RESETS: Record<DialogKind, Reset> = {
  betaBinomial: ({ texts }, preset) =>
    preset === 'failureOnDemand'
      ? {
          ...{ preset, parameter: 'p', pooling: 'perGroup', priorParam: 'ab' },
          texts: { ...texts, 'betaBinomial.alpha': '0.5', 'betaBinomial.beta': '0.5' },
          rows: EXAMPLE_ROWS.failureOnDemand,
        }
      : { parameter: 'p', priorParam: 'ab', rows: EXAMPLE_ROWS.betaBinomial },
  normal: () => ({
    ...{ parameter: 'theta', pooling: 'perGroup', priorTreatment: 'learned' },
    rows: EXAMPLE_ROWS.normal,
  }),
  eventRate: (_, preset) =>
    preset === 'unitRates'
      ? {
          ...{ preset, parameter: 'rate', pooling: 'perGroup', priorTreatment: 'learned' },
          rows: EXAMPLE_ROWS.unitRates,
        }
      : { parameter: 'rate', rows: EXAMPLE_ROWS.eventRate },
  lifetime: (_, preset) => {
    const { value, example } = lifetimeLawEntry(preset);
    return { family: value, parameter: 'rate', rows: [...example], layout: 'rows' };
  },
  distributionFit: ({ texts }, preset) => {
    const { value } = fitFamilyEntry(preset);
    const { example, r } = FIT_FAMILY_PROFILES[value];
    return {
      ...{ family: value, parameter: '', rows: [], classes: '2', spreads: 'shared' },
      groups: example.map(({ group, values }) => ({ group, values: [...values] })),
      ...(r !== undefined && { texts: { ...texts, 'distributionFit.r': String(r) } }),
    };
  },
  reliabilityGrowth: () => ({ parameter: '', rows: EXAMPLE_ROWS.reliabilityGrowth }),
  multinomial: () => ({ parameter: 'p', rows: EXAMPLE_ROWS.multinomial }),
};

/** Whether the data are measurements by group, not rows of figures. */
export function hasRawValues({ kind, withinVar }: DialogForm): boolean {
  return kind === 'distributionFit' || (kind === 'normal' && withinVar !== 'known');
}

/** An average whose spread is to be learned needs measurements: without any it starts with made-up ones. */
export function withWithinVar(form: DialogForm, withinVar: DialogForm['withinVar']): DialogForm {
  const needsExample = withinVar !== 'known' && !form.groups.length;
  return { ...form, withinVar, ...(needsExample && { groups: EXAMPLE_VALUES }) };
}

/** The text of a prior field; until the user types into them, some follow the data. */
export function fieldText(form: DialogForm, key: FieldKey): string {
  const follow = form.typed.includes(key) ? undefined : FOLLOWING[key];
  return follow ? follow(form) : form.texts[key];
}

export function followsData(form: DialogForm, key: FieldKey): boolean {
  return fieldText(form, key) !== form.texts[key];
}

const FOLLOWING: Partial<Record<FieldKey, (form: DialogForm) => string>> = {
  'normal.meanPrior': averagePriorOf,
  'lifetime.typicalLife': (form) => String(typicalLifeOf(form)),
  'lifetime.meanPrior': (form) => ratePriorOf(typicalLifeOf(form)),
  'lifetime.logLifePrior': (form) => logLifePriorOf(typicalLifeOf(form)),
  'distributionFit.center': (form) => String(centerAndSpread(allValues(form)).center),
  'distributionFit.spread': (form) => String(centerAndSpread(allValues(form)).spread),
};

/** Beyond this the usual prior of an average would outweigh the data. */
const USUAL_AVERAGES = 100;

function averagePriorOf(form: DialogForm): string {
  const values = hasRawValues(form) ? allValues(form) : form.rows.map(({ a }) => numberOrNull(a) ?? 0);
  const { center, spread } = centerAndSpread(values);
  if (Math.abs(center) + spread <= USUAL_AVERAGES) return form.texts['normal.meanPrior'];
  const wide = 10 * Math.max(spread, 1);
  return `Normal(${center}, ${Number((wide * wide).toPrecision(3))})`;
}

export function withText(form: DialogForm, key: FieldKey, text: string): DialogForm {
  const typed = FOLLOWING[key] && !form.typed.includes(key) ? [...form.typed, key] : form.typed;
  return { ...form, texts: { ...form.texts, [key]: text }, typed };
}

export function allValues({ groups }: DialogForm): number[] {
  return groups.flatMap(({ values }) => values);
}

/** The median of the times, to 2 significant digits; 1 without any. */
export function typicalLifeOf({ rows }: Pick<DialogForm, 'rows'>): number {
  const times = rows
    .map(({ a }) => numberOrNull(a) ?? 0)
    .filter((time) => time > 0)
    .sort((x, y) => x - y);
  if (!times.length) return 1;
  const middle = (times.length - 1) / 2;
  return Number(((times[Math.floor(middle)] + times[Math.ceil(middle)]) / 2).toPrecision(2));
}

export function ratePriorOf(typicalLife: number): string {
  return `Uniform(0.0, ${Number((5 / typicalLife).toPrecision(3))})`;
}

export function logLifePriorOf(typicalLife: number): string {
  return `Normal(${Number(Math.log(typicalLife).toPrecision(3))}, 4.0)`;
}

/** The groups that the data name, in the order in which they appear. */
export function groupNames(form: DialogForm): string[] {
  const groups = hasRawValues(form) ? form.groups : form.rows;
  return [...new Set(groups.map(({ group }) => group.trim()))].filter(Boolean);
}

/** The preset by which labels and names differ. */
export function formPreset({ kind, family, preset }: DialogForm): string | undefined {
  return kind === 'distributionFit' || kind === 'lifetime' ? family : preset;
}
