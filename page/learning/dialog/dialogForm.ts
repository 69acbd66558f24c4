import type {
  CasePrediction,
  DataSourceInfo,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { fitFamilyEntry } from '../../../common/learning/fitFamilies';
import { FIT_FAMILY_PROFILES } from '../../../common/learning/fitFamilyProfiles';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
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

/** A member of the spec that a prior field stands for. */
export type PriorMember = keyof LearningSpec;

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
  /** The known number of successes of family "negbinr". */
  r: string;
  classes: string;
  spreads: 'shared' | 'perClass';
  /** What the user typed into prior fields. All others follow the data. */
  texts: Partial<Record<PriorMember, string>>;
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

const FROM_DATA: TypicalTexts = { typical: '', weight: '1' };

const NO_PREDICTION: PredictionForm = { on: false, size: '', group: '', age: '' };

export const FIRST_FORM: DialogForm = {
  kind: 'betaBinomial',
  family: '',
  parameter: 'p',
  pooling: 'shared',
  priorParam: 'ab',
  priorParamChosen: false,
  priorTreatment: 'fixed',
  withinVar: 'known',
  spreadForm: 'precision',
  betweenSpread: FROM_DATA,
  sigmaSpread: FROM_DATA,
  r: '3',
  classes: '2',
  spreads: 'shared',
  texts: {},
  overrides: {},
  rows: EXAMPLE_ROWS.betaBinomial,
  groups: [],
  layout: 'summary',
  predict: NO_PREDICTION,
};

/** The form for a new analysis: nothing that was set for another one holds for it, but for the network's name. */
export function formForKind({ name }: DialogForm, kind: DialogKind, preset?: string): DialogForm {
  return { ...FIRST_FORM, ...(name !== undefined && { name }), kind, ...STARTS[kind](preset) };
}

const STARTS: Record<DialogKind, (preset?: string) => Partial<DialogForm>> = {
  betaBinomial: (preset) =>
    preset === 'failureOnDemand' ? { preset, pooling: 'perGroup', rows: EXAMPLE_ROWS.failureOnDemand } : {},
  normal: () => ({
    ...{ parameter: 'theta', pooling: 'perGroup', priorTreatment: 'learned' },
    rows: EXAMPLE_ROWS.normal,
  }),
  eventRate: (preset) =>
    preset === 'unitRates'
      ? {
          ...{ preset, parameter: 'rate', pooling: 'perGroup', priorTreatment: 'learned' },
          rows: EXAMPLE_ROWS.unitRates,
        }
      : { parameter: 'rate', rows: EXAMPLE_ROWS.eventRate },
  lifetime: (preset) => {
    const { value, example } = lifetimeLawEntry(preset);
    return { family: value, parameter: 'rate', rows: [...example], layout: 'rows' };
  },
  distributionFit: (preset) => {
    const { value } = fitFamilyEntry(preset);
    const { example, r } = FIT_FAMILY_PROFILES[value];
    return {
      ...{ family: value, parameter: '', rows: [] },
      groups: example.map(({ group, values }) => ({ group, values: [...values] })),
      ...(r !== undefined && { r: String(r) }),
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

export function withText(form: DialogForm, member: PriorMember, text: string): DialogForm {
  return { ...form, texts: { ...form.texts, [member]: text } };
}

/** The fields follow the data again. */
export function withoutTexts(form: DialogForm, members: readonly PriorMember[]): DialogForm {
  const texts = Object.fromEntries(
    Object.entries(form.texts).filter(([member]) => !members.some((each) => each === member)),
  );
  return { ...form, texts };
}

export function allValues({ groups }: DialogForm): number[] {
  return groups.flatMap(({ values }) => values);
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
