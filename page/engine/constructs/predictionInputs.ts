import type { Model, Node } from '../../../common/document/documentTypes';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type {
  GlmPrediction,
  GlmSpec,
  LearningConstruct,
  LearningKind,
  LearningSpec,
  LifetimeSpec,
  MultiResponseSpec,
} from '../../../common/document/learningTypes';
import { mainFactors } from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { networkById } from '../../model/store/storeModelHelpers';
import {
  ARITHMETIC_NUMBER_PATTERN,
  PREDICTION_INPUT_KEYS,
  PREDICTION_INPUT_NODES,
} from '../figures/hypothesisNetworks';

/*
 * A learned network holds input nodes in which the user types the case to predict for. They are read back into
 * the specification before the network is built again, so that what was typed stays.
 */

/** What a specification says of the new case, in the members that any kind may have. */
type Prediction = Partial<GlmPrediction> & NonNullable<LifetimeSpec['predict']>;

type Inputs = Node[];
type Reading = (spec: LearningSpec, inputs: Inputs, construct: LearningConstruct) => LearningSpec;

/** The construct's specification with what stands in the input nodes of its network now. */
export function specWithPredictionInputs(model: Model, construct: LearningConstruct): LearningSpec {
  const { roles = {}, spec = {} } = construct;
  const network = networkById(model, construct.network);
  const nodes = new Map(network?.nodes.map((node) => [node.id, node]));
  const inputs = Object.entries(roles).flatMap(([id, { role }]) => {
    const node = role === 'input' ? nodes.get(id) : undefined;
    return node ? [node] : [];
  });
  const readings: Reading[] = [
    seriesFuture,
    regressionPrediction,
    outcomesPrediction,
    groupAndAge,
    sizeOfNewCase,
  ];
  return readings.reduce((read, reading) => reading(read, inputs, construct), spec);
}

const STEP_NAME = /^(.*) at step (\d+)$/s;

function seriesFuture(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  const covariates = textsOf(spec.covariates);
  if (kind !== 'timeSeries' || !covariates.length) return spec;
  const future = (spec.future ?? []).map((row) => (Array.isArray(row) ? [...row] : row));
  const texts: Record<string, string> = {};
  let isRead = false;
  for (const node of inputs) {
    const [, name, digits] = STEP_NAME.exec(node.name ?? '') ?? [];
    const typed = typedValue(node);
    const covariate = covariates.indexOf(name);
    const step = Number(digits);
    if (typed === undefined || covariate < 0 || step < 1) continue;
    isRead = true;
    const row = future[step - 1];
    if (typeof typed === 'number' && Array.isArray(row)) row[covariate] = typed;
    else texts[futureKey(spec, covariates, covariate, step)] = textOf(node);
  }
  if (!isRead) return spec;
  const { futureInputs: _old, ...rest } = spec;
  return { ...rest, future, ...(Object.keys(texts).length && { futureInputs: texts }) };
}

function futureKey({ model }: LearningSpec, covariates: string[], covariate: number, step: number) {
  const isAutoregression = String(model).toLowerCase() === 'ar';
  return `${isAutoregression ? safeIdentifiers(covariates)[covariate] : `x${covariate + 1}`}_at_${step}`;
}

function regressionPrediction(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  const byName = new Map(inputs.flatMap((node) => (node.name ? [[node.name, node] as const] : [])));
  if (kind !== 'glm' || !spec.predict || !byName.size) return spec;
  const regression = spec as Partial<GlmSpec>;
  const ids = regressionTerms(regression).inputs;
  const { inputs: _texts, levelProbabilities: _shares, ...predict } = spec.predict as Prediction;
  const x = [...(predict.x ?? [])];
  const texts: Record<string, string> = {};
  const read = (name: string, id: string, take: (value: number) => void) => {
    const node = byName.get(`${name} (new case)`);
    const typed = node && typedValue(node);
    if (typeof typed === 'number') take(typed);
    else if (typed !== undefined) texts[id] = typed;
  };
  textsOf(regression.covariates).forEach((name, i) => {
    read(name, ids.covariates[i], (value) => {
      x[i] = value;
    });
  });
  for (const [name, member] of [
    ['Trials', 'trials'],
    ['Exposure', 'exposure'],
  ] as const)
    read(name, ids[member], (value) => {
      // One is what the network holds where nothing was typed.
      if (value !== (predict[member] ?? 1)) predict[member] = value;
    });

  const factors = mainFactors(regression);
  const levels = factors.map((_, i) => predict.levels?.[i] ?? '');
  const shared: Record<string, number[]> = {};
  factors.forEach(({ name, effect }, i) => {
    const node = byName.get(`${name} (new case)`);
    const shares = node && stateShares(node);
    if (!shares) return;
    const chosen = onlyState(shares);
    if (chosen === undefined) shared[ids.factors[i]] = shares;
    else {
      const label = stateLabels(node)[chosen];
      // The reference stands first, and nobody need have chosen it.
      const isAsBefore = !levels[i] && effect === 'fixed' && chosen === 0;
      levels[i] = isAsBefore || label.startsWith('a new ') ? '' : label;
    }
  });
  return {
    ...spec,
    predict: {
      ...predict,
      x,
      ...(factors.length && { levels }),
      ...(Object.keys(texts).length && { inputs: texts }),
      ...(Object.keys(shared).length && { levelProbabilities: shared }),
    },
  };
}

/** The new row of several outcomes that are explained together. */
function outcomesPrediction(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  if (kind !== 'multiResponse' || !inputs.length) return spec;
  const { covariates = [], predict } = spec as Partial<MultiResponseSpec>;
  const ids = safeIdentifiers(covariates);
  const values = { ...predict?.values };
  const texts: Record<string, string> = {};
  covariates.forEach((name, i) => {
    const node = inputs.find((each) => each.name === `${name} (new case)`);
    const typed = node && typedValue(node);
    if (typeof typed === 'number') values[name] = typed;
    else if (typed !== undefined) texts[`${ids[i]}_pred`] = typed;
  });
  return { ...spec, predict: { values, ...(Object.keys(texts).length && { inputs: texts }) } };
}

const GROUPED_KINDS: readonly LearningKind[] = [
  'betaBinomial',
  'eventRate',
  'lifetime',
  'normal',
  'distributionFit',
];

function groupAndAge(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  if (!GROUPED_KINDS.includes(kind) || !spec.predict) return spec;
  const before = spec.predict as Prediction;
  const predict = inputs.reduce((read, node) => {
    if (node.name === 'Group (new case)') return withGroup(read, node);
    return node.name === 'Age reached (new case)' ? withAge(read, node) : read;
  }, before);
  return predict === before ? spec : { ...spec, predict };
}

function withGroup(predict: Prediction, node: Node): Prediction {
  const shares = stateShares(node);
  if (!shares) return predict;
  const chosen = onlyState(shares);
  if (chosen === undefined) return { ...predict, levelProbabilities: { group_pred: shares } };
  const { levelProbabilities: _shares, ...rest } = predict;
  // The last state is the group that is not in the data.
  return { ...rest, group: chosen === shares.length - 1 ? '' : stateLabels(node)[chosen] };
}

function withAge(predict: Prediction, node: Node): Prediction {
  const typed = typedValue(node);
  if (typed === undefined) return predict;
  if (typeof typed === 'string') return { ...predict, inputs: { ...predict.inputs, age_pred: typed } };
  const { inputs: _texts, ...rest } = predict;
  return typed === (rest.age ?? 0) ? rest : { ...rest, age: typed };
}

function sizeOfNewCase(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  const key = PREDICTION_INPUT_KEYS[kind];
  const nodeId = PREDICTION_INPUT_NODES[kind]!;
  if (!key || !spec.predict) return spec;
  const node = inputs.find(
    (each) => (each.id === nodeId || each.id.startsWith(`${nodeId}_`)) && typedValue(each) !== undefined,
  );
  const typed = node && typedValue(node);
  if (typed === undefined) return spec;
  const { input: _text, ...predict } = spec.predict as Prediction;
  return { ...spec, predict: { ...predict, [typeof typed === 'number' ? key : 'input']: typed } };
}

/** What stands in an input node: a number, or an expression that has to be calculated first. */
function typedValue(node: Node): number | string | undefined {
  const text = textOf(node);
  if (!text) return undefined;
  const number = ARITHMETIC_NUMBER_PATTERN.exec(text)?.[1];
  return number === undefined ? text : Number(number);
}

function textOf({ configuration }: Node) {
  return configuration.table?.expressions?.[0]?.trim() ?? '';
}

function stateLabels({ configuration }: Node): string[] {
  return textsOf(configuration.states);
}

/** One share for every state, or nothing when the table does not fit the states. */
function stateShares(node: Node): number[] | undefined {
  const shares = (node.configuration.table?.probabilities ?? []).map(([first]) => first);
  return shares.length && shares.length === stateLabels(node).length ? shares : undefined;
}

/** The state that has the whole probability. */
function onlyState(shares: number[]): number | undefined {
  const chosen = shares.indexOf(1);
  return chosen >= 0 && shares.every((share, i) => i === chosen || share === 0) ? chosen : undefined;
}

function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.map(String) : [];
}
