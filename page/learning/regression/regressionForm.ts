import { entryOf } from '../../../common/document/entryOf';
import type { GlmFactor, GlmSpec } from '../../../common/document/learningTypes';
import { withTypedPriors } from '../../../common/learning/defaultPriors';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { CODED_OUTCOME } from '../../../common/learning/outcomeLabels';
import {
  REGRESSION_KINDS,
  type RegressionKind,
  type RegressionLink,
  regressionLink,
} from '../../../common/learning/regressionKinds';
import { canSummariseRows, summarisesRows } from '../../../common/learning/regressionNetworkForm';
import { mainFactors, regressionRows } from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { type NameNow, withKeys } from '../../model/dataTables/renamedColumns';
import type { DataSetChoice } from '../data/ColumnRolesTable';
import type { DataLayout } from '../data/DataLayoutChoice';

/** The coefficients' priors as an expert's table gives them, with the node of that table. */
export interface ElicitedStart {
  from: { network: string; node: string };
  coefPriors: Record<string, unknown>;
}

/** What was set on the network in place of a field; it holds as long as the field still says `field`. */
export interface SetOnNetwork<Value> {
  value: Value;
  field: string;
}

export interface RegressionPredictionForm {
  on: boolean;
  /** By covariate. */
  values: Record<string, string>;
  /** By grouping factor; "" for a new level of a random one. */
  levels: Record<string, string>;
  /** The trials or the exposure of the new row. */
  size: string;
  /** By covariate. */
  expressions: Record<string, SetOnNetwork<string>>;
  sizeExpression?: SetOnNetwork<string>;
  /** Shares over a factor's levels. */
  shares: Record<string, SetOnNetwork<LevelShares>>;
}

export interface LevelShares {
  shares: number[];
  /** Older networks do not say them. */
  labels?: string[];
}

/** The deviation of a coefficient's prior on standardised covariates. */
export const USUAL_SCALE = 2.5;

const NO_PREDICTION: RegressionPredictionForm = {
  ...{ on: false, values: {}, levels: {}, size: '', expressions: {}, shares: {} },
};

/**
 * What the user has chosen. The columns' parts are absent until then: `regressionColumns` says what holds. Names are
 * those of the data table's columns.
 */
export interface RegressionForm {
  kind: RegressionKind['value'];
  link: RegressionLink;
  /** Each row counts successes among trials. */
  isCounted?: boolean;
  outcome?: string;
  outcomeName?: string;
  /** null: none. */
  trials?: string | null;
  exposure?: string | null;
  /** The trials of every row as typed; null when a column holds them. */
  trialsEach?: string | null;
  /** The columns that are left out. */
  unused?: readonly string[];
  /** The columns that the stored regression knows as numbers; a text typed into one makes no categories of it. */
  numbers?: readonly string[];
  /** How columns enter as groups; also those that are left out. */
  factors?: readonly GlmFactor[];
  /** The outcome's levels, lowest first; without an order the first is the one that others are compared with. */
  levels?: readonly string[];
  /** Which of the outcome's two labels the stored regression takes for a yes. */
  outcomeStates?: GlmSpec['outcomeStates'];
  /** Why a column could not be added. */
  limitNote?: string;
  intercept: boolean;
  standardise: boolean;
  selection: boolean;
  inclusionPrior: string;
  coefficients: 'fixed' | 'learned';
  /** Until they are typed they follow the data. A typed scale holds for one unit of the covariates. */
  scale?: string;
  scalePrior?: string;
  spreadForm: 'precision' | 'sd';
  /** Blank until it is typed. */
  typical: string;
  weight: string;
  /** Until it is typed it follows the data. */
  sigmaPrior?: string;
  elicited?: ElicitedStart;
  predict: RegressionPredictionForm;
  layout: DataLayout;
  /** The network's name as typed. */
  name?: string;
}

export const REGRESSION_START: RegressionForm = {
  ...{ kind: 'linear', link: 'identity', intercept: true, standardise: true },
  ...{ selection: false, inclusionPrior: '0.5' },
  ...{ coefficients: 'fixed', spreadForm: 'precision', typical: '', weight: '1' },
  predict: NO_PREDICTION,
  layout: 'summary',
};

export function regressionKindEntry(value: string | undefined): RegressionKind {
  return REGRESSION_KINDS.find((kind) => kind.value === value) ?? REGRESSION_KINDS[0];
}

/** The form with another kind of regression; the data and their columns' parts stay. */
export function withKind(form: RegressionForm, value: string | undefined): RegressionForm {
  const { value: kind, link } = regressionKindEntry(value);
  return {
    ...form,
    ...{ kind, link, isCounted: undefined, elicited: undefined },
    ...(experimentDesignEntry(kind) && { coefficients: 'fixed' }),
  };
}

/** What an expert's coefficients were worked out for. */
const ELICITED_FOR = [
  ...(['kind', 'link', 'isCounted', 'standardise'] as const),
  ...(['outcome', 'outcomeStates', 'levels'] as const),
];

/** The changed form, without an expert's coefficients if they would mean something else in it. */
export function withElicitedInForce(before: RegressionForm, changed: RegressionForm): RegressionForm {
  // Other columns may come and go beside them.
  const hasOtherEffect = before.factors?.some(({ name, effect }) =>
    changed.factors?.some((each) => each.name === name && each.effect !== effect),
  );
  const isSame = !hasOtherEffect && ELICITED_FOR.every((key) => before[key] === changed[key]);
  return isSame || changed.elicited !== before.elicited ? changed : { ...changed, elicited: undefined };
}

/** The form without what was chosen for the columns of data that are gone. */
export function withoutColumns(form: RegressionForm): RegressionForm {
  const { kind, link, predict } = form;
  const { intercept, standardise, selection, inclusionPrior, coefficients } = form;
  const { spreadForm, layout, name } = form;
  return {
    ...REGRESSION_START,
    ...{ kind, link, intercept, standardise, selection, inclusionPrior, coefficients },
    ...{ spreadForm, layout, name },
    predict: { ...NO_PREDICTION, on: predict.on },
  };
}

/** The form after columns of its data were called otherwise. */
export function withRenamedInputs(form: RegressionForm, nameNow: NameNow): RegressionForm {
  const { outcome, trials, exposure, unused, numbers, factors, predict } = form;
  return {
    ...form,
    ...{ outcome: outcome && nameNow(outcome), numbers: numbers?.map(nameNow) },
    ...{ trials: trials && nameNow(trials), exposure: exposure && nameNow(exposure) },
    ...{ unused: unused?.map(nameNow), factors: factors?.map((factor) => factorOnColumns(factor, nameNow)) },
    predict: {
      ...predict,
      ...{ values: withKeys(predict.values, nameNow), levels: withKeys(predict.levels, nameNow) },
      ...{ expressions: withKeys(predict.expressions, nameNow), shares: withKeys(predict.shares, nameNow) },
    },
  };
}

function factorOnColumns(factor: GlmFactor, columnOf: (name: string, isFactor?: boolean) => string) {
  const { name, nestedIn, slopes, interaction } = factor;
  const crossed = interaction?.map((each) => columnOf(each, true));
  return {
    ...factor,
    name: crossed ? crossed.join(' × ') : columnOf(name, true),
    ...(nestedIn && { nestedIn: columnOf(nestedIn, true) }),
    ...(slopes && { slopes: slopes.map((each) => columnOf(each)) }),
    ...(crossed && { interaction: crossed }),
  };
}

/** The form as it made a stored regression from the data that it reads now. */
export function storedRegressionForm(spec: Partial<GlmSpec>, { table, map }: DataSetChoice): RegressionForm {
  const start = REGRESSION_START;
  const { coefPrior, sigmaSpread, leftOut = [], leftOutFactors = [] } = spec;
  const { covariates = [], factors = [] } = spec;
  const { coefPriors, elicitedFrom } = spec;
  const { scale, scalePrior } = typedScales(spec);
  const isBinomial = spec.family === 'binomial';
  const columnOf = (name: string, factor = false) => map[`${factor ? 'f' : 'x'}:${name}`] ?? name;
  const numbers = covariates.map((name) => columnOf(name));
  const groups = mainFactors(spec).map(({ name }) => columnOf(name, true));
  const used = [...numbers, ...groups];
  return {
    ...start,
    kind: storedKind(spec),
    link: regressionLink(spec) as RegressionLink,
    isCounted: isBinomial,
    outcome: map.y ?? spec.outcome,
    outcomeName: spec.outcome === map.y ? undefined : spec.outcome,
    trials: map.trials ?? null,
    exposure: spec.rows?.some(({ exposure }) => exposure !== undefined) ? (map.exposure ?? null) : null,
    trialsEach: spec.trialsEach === undefined ? null : String(spec.trialsEach),
    unused: table.columns.filter((name) => !used.includes(name)),
    numbers: [...numbers, ...leftOut.map(({ name }) => columnOf(name))],
    factors: [...factors, ...leftOutFactors.map(({ factor }) => factor)].map((factor) =>
      factorOnColumns(factor, columnOf),
    ),
    levels: spec.family === 'ordinal' || spec.family === 'categorical' ? spec.categories : undefined,
    outcomeStates: spec.family === 'bernoulli' ? (spec.outcomeStates ?? CODED_OUTCOME) : undefined,
    intercept: spec.intercept !== false,
    standardise: spec.standardise !== false,
    selection: !!spec.selection,
    inclusionPrior: String(spec.inclusionPrior ?? start.inclusionPrior),
    coefficients: coefPrior?.treatment === 'learned' ? 'learned' : 'fixed',
    ...{ scale, scalePrior },
    // Networks from before there was a choice have a prior on the deviation.
    spreadForm: spec.spreadForm ?? 'sd',
    typical: String(sigmaSpread?.typical ?? ''),
    weight: String(sigmaSpread?.weight ?? 1),
    sigmaPrior: withTypedPriors('glm', spec).sigmaPrior,
    elicited: coefPriors && elicitedFrom && { from: elicitedFrom, coefPriors },
    predict: storedPrediction(spec, numbers, groups),
    layout: canSummariseRows(spec) && !spec.compact && !summarisesRows(spec) ? 'rows' : 'summary',
  };
}

function typedScales({ coefPrior, standardise }: Partial<GlmSpec>) {
  if (coefPrior?.treatment === 'learned') return { scalePrior: coefPrior.scalePrior };
  const { scale } = coefPrior ?? {};
  const isUsual = scale === undefined || (standardise !== false && scale === USUAL_SCALE);
  return isUsual ? {} : { scale: String(scale) };
}

function storedKind({ preset, family }: Partial<GlmSpec>): RegressionForm['kind'] {
  const design = experimentDesignEntry(preset);
  if (design) return design.value;
  return (
    REGRESSION_KINDS.find((kind) => kind.family === (family === 'binomial' ? 'bernoulli' : family))?.value ??
    'linear'
  );
}

/** The network names a nested level with the ones above it, which the form asks for in fields of their own. */
function levelInColumn(spec: Partial<GlmSpec>, level: string, factor: number): string {
  const { rows, texts } = regressionRows(spec);
  const row = texts.get(mainFactors(spec)[factor]?.name)?.indexOf(level) ?? -1;
  return row < 0 ? level : String(rows[row].levels![factor]).trim();
}

/** `covariates` and `factors` are the columns of those that the spec names, in its order. */
function storedPrediction(
  spec: Partial<GlmSpec>,
  covariates: string[],
  factors: string[],
): RegressionPredictionForm {
  const { predict } = spec;
  if (!predict) return NO_PREDICTION;
  const { x = [], inputs = {}, levelProbabilities = {}, levelLabels = {}, trials, exposure } = predict;
  const levels = (predict.levels ?? []).map((level, i) => levelInColumn(spec, level, i));
  const size = String(trials ?? exposure ?? '');
  const isSet = Object.keys({ ...inputs, ...levelProbabilities }).length > 0;
  const ids = isSet ? regressionTerms(spec).inputs : undefined;
  const byName = <Value>(names: string[], valueAt: (position: number) => Value | undefined) =>
    Object.fromEntries(
      names.flatMap((name, i) => {
        const value = valueAt(i);
        return value === undefined ? [] : [[name, value]];
      }),
    );
  const setAt = <Value>(value: Value | undefined, field: unknown) =>
    value === undefined ? undefined : { value, field: String(field ?? '') };
  const sharesOf = (id = '') => {
    const shares = entryOf(levelProbabilities, id);
    return shares && { shares, labels: levelLabels[id] };
  };
  const sizeText = ids && (entryOf(inputs, ids.trials) ?? entryOf(inputs, ids.exposure));
  return {
    ...{ on: true, size },
    values: byName(covariates, (i) => String(x[i] ?? '')),
    levels: byName(factors, (i) => levels[i] ?? ''),
    expressions: byName(covariates, (i) => setAt(ids && inputs[ids.covariates[i]], x[i])),
    shares: byName(factors, (i) => setAt(sharesOf(ids?.factors[i]), levels[i])),
    ...(sizeText !== undefined && { sizeExpression: { value: sizeText, field: size } }),
  };
}
