import type { CasePrediction, LearningSpec } from '../../../common/document/learningTypes';
import { centerAndSpread } from '../../../common/learning/fitFamilies';
import { numberOrNull, numberOrZero } from '../../model/dataTables/columnTypes';
import { isSurvivalWord, parseTrialBound } from '../../model/dataTables/roleCells';
import type { TypicalTexts } from '../builders/TypicalSpreadFields';
import {
  allValues,
  type DialogForm,
  type DialogKind,
  type FieldKey,
  fieldText,
  groupNames,
  hasRawValues,
  typicalLifeOf,
} from './dialogForm';
import { hasLogLife, priorFieldsOf } from './priorFields';

/** What the engine learns from: the form's choices and data. */
export function dialogSpec(form: DialogForm): LearningSpec {
  const { preset, source, kind, predict } = form;
  return {
    ...SPECS[kind](form),
    ...usedOverrides(form),
    ...(preset && { preset }),
    ...(kind !== 'reliabilityGrowth' && { output: true }),
    ...(source && { dataSource: source }),
    ...(predict.on && { predict: predictionSpec(form) }),
  };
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

/** The members whose field is kept under another name. */
const MEMBERS: Partial<Record<FieldKey, keyof LearningSpec>> = { 'lifetime.gammaShapePrior': 'shapePrior' };

export function memberOf(key: FieldKey): keyof LearningSpec {
  return MEMBERS[key] ?? (key.slice(key.indexOf('.') + 1) as keyof LearningSpec);
}

/** The prior fields that the form shows, each as the member that it stands for. */
function shownPriors(form: DialogForm): LearningSpec {
  return Object.fromEntries(
    priorFieldsOf(form).map(({ key, law }) => {
      const text = fieldText(form, key);
      return [memberOf(key), law ? text : numberOrZero(text)];
    }),
  );
}

const SPECS: Record<DialogKind, (form: DialogForm) => LearningSpec> = {
  betaBinomial: (form) => ({
    ...named(form),
    ...pooled(form),
    priorParam: form.priorParam,
    ...shownPriors(form),
    rows: form.rows.map(({ group, a, b, splits = [] }) => {
      const [{ n, nBound }, { n: x, nBound: xBound }] = [a, b].map(parseTrialBound);
      const columns = Object.fromEntries(splits.map((value, i) => [form.splitBy?.[i], value]));
      return { ...columns, group, n, x, ...(nBound && { nBound }), ...(xBound && { xBound }) };
    }),
    ...(form.splitBy?.length && { splitBy: form.splitBy }),
    compact: isCompact(form),
  }),
  normal(form) {
    const { withinVar, spreadForm, priorTreatment } = form;
    const isRaw = hasRawValues(form);
    const isLearned = priorTreatment === 'learned';
    const isTypical = spreadForm === 'precision';
    return {
      ...named(form),
      ...pooled(form),
      withinVar,
      ...((isLearned || isRaw) && { spreadForm }),
      ...shownPriors(form),
      ...(isLearned && isTypical && { betweenSpread: typicalSpread(form.betweenSpread) }),
      ...(isRaw &&
        (isTypical
          ? { sigmaSpread: typicalSpread(form.sigmaSpread) }
          : { sigmaPrior: fieldText(form, 'normal.sigmaPrior') })),
      rows: isRaw
        ? rawRows(form)
        : form.rows.map(({ group, a, b }) => ({ group, estimate: numberOrZero(a), se: numberOrZero(b) })),
      ...(isRaw && { compact: isCompact(form) }),
    };
  },
  eventRate: (form) => ({
    ...named(form),
    ...pooled(form),
    ...(form.priorTreatment === 'learned'
      ? shownPriors(form)
      : {
          mean: numberOrZero(form.texts['eventRate.mean']),
          strength: numberOrZero(form.texts['eventRate.strength']),
        }),
    rows: form.rows.map(({ group, a, b }) => ({
      group,
      events: numberOrZero(a),
      exposure: numberOrZero(b),
    })),
    compact: isCompact(form),
  }),
  lifetime(form) {
    const typed = numberOrZero(fieldText(form, 'lifetime.typicalLife'));
    const typicalLife = typed > 0 ? typed : typicalLifeOf(form);
    const isFixed = form.priorTreatment === 'fixed';
    const { typicalLife: _, ...priors } = shownPriors(form);
    const life = hasLogLife(form)
      ? { typicalLife, ...(isFixed && { lifeSpread: numberOrZero(form.texts['lifetime.lifeSpread']) || 2 }) }
      : isFixed && {
          mean: 1 / typicalLife,
          strength: numberOrZero(form.texts['lifetime.strength']) || 1,
        };
    return {
      ...pooled(form),
      family: form.family,
      ...priors,
      ...life,
      rows: form.rows.map(({ group, a, b }) => ({
        group,
        time: numberOrZero(a),
        survived: isSurvivalWord(b),
      })),
      compact: form.family === 'exponential' && isCompact(form),
    };
  },
  distributionFit(form) {
    const { family, texts } = form;
    const found = centerAndSpread(allValues(form));
    const spread = numberOrZero(fieldText(form, 'distributionFit.spread'));
    return {
      ...pooled(form),
      family,
      center: numberOrNull(fieldText(form, 'distributionFit.center')) ?? found.center,
      spread: spread > 0 ? spread : found.spread,
      rows: form.groups.flatMap(({ group, values }) => values.map((value) => ({ group, value }))),
      ...(family === 'negbinr' && { r: numberOrZero(texts['distributionFit.r']) }),
      ...(family === 'normalmix' && {
        ...{ classes: Number(form.classes), spreads: form.spreads },
        ...{ pooling: 'shared', priorTreatment: 'fixed' },
      }),
    };
  },
  reliabilityGrowth: (form) => ({ systems: systemsOf(form), ...shownPriors(form) }),
  multinomial(form) {
    const isCounted = form.rows.some(({ b }) => b.trim());
    return {
      ...named(form),
      categories: form.rows.map(({ group }, i) => group.trim() || `c${i + 1}`),
      alpha: form.rows.map(({ a }) => numberOrZero(a) || 1),
      ...(isCounted && { counts: form.rows.map(({ b }) => numberOrZero(b)), compact: isCompact(form) }),
    };
  },
};

function typicalSpread({ typical, weight }: TypicalTexts) {
  const positive = (text: string) => Math.max(0, numberOrZero(text)) || 1;
  return { typical: positive(typical), weight: positive(weight) };
}

/** An empty group stands for no data at all: by it the specification still asks for measurements. */
function rawRows({ groups }: DialogForm) {
  const filled = groups.length ? groups : [{ group: '', values: [] }];
  return filled.map(({ group, values }) => ({ group, estimate: 0, se: 0, values }));
}

function systemsOf({ rows }: DialogForm) {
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
}

/** The size of a new case, by kind: its member in the prediction and what a blank field means. */
export const CASE_SIZES: Partial<Record<DialogKind, { member: string; usual: number }>> = {
  betaBinomial: { member: 'n', usual: 20 },
  normal: { member: 'se', usual: 0 },
  eventRate: { member: 'exposure', usual: 1 },
  reliabilityGrowth: { member: 'more', usual: 500 },
};

/** Measurements have no size of their own. */
export function caseSizeOf(form: DialogForm): { member: string; usual: number } | undefined {
  return hasRawValues(form) ? undefined : CASE_SIZES[form.kind];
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
  const group = groupNames(form).includes(predict.group) ? predict.group : '';
  const isStoredGroup = (stored?.group ?? '') === group;
  return {
    ...(size && { [size.member]: numberOrNull(predict.size) ?? size.usual }),
    ...(size && predict.input && { input: predict.input }),
    ...(canChooseGroup(form) && {
      group,
      ...(isStoredGroup && stored?.levelProbabilities && { levelProbabilities: stored.levelProbabilities }),
    }),
    ...(age !== null && age >= 0 && { age }),
    ...(kind === 'lifetime' &&
      stored?.inputs &&
      predict.age === String(stored.age ?? '') && { inputs: stored.inputs }),
  };
}
