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
import { mainFactors, nestedLevel, parentFactor } from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { networkById } from '../../model/document/modelLookUps';
import {
  ARITHMETIC_NUMBER_PATTERN,
  PREDICTION_INPUT_KEYS,
  PREDICTION_INPUT_NODES,
} from '../figures/hypothesisNetworks';
import { futureStems, withCaseTypedSince } from './typedFuture';

/*
 * A learned network holds input nodes in which the user types the case to predict for. They are read back into
 * the `spec` before the network is built again, so that what was typed stays. Their names are the user's: the nodes
 * are known by their ids.
 */

/** What a spec says of the new case, in the members that any kind may have. */
type Prediction = Partial<GlmPrediction> & NonNullable<LifetimeSpec['predict']>;

type Inputs = ReadonlyMap<string, Node>;
type Reading = (spec: LearningSpec, inputs: Inputs, construct: LearningConstruct) => LearningSpec;

/** The construct's spec with what stands in the input nodes of its network now. */
export function specWithPredictionInputs(model: Model, construct: LearningConstruct): LearningSpec {
  const { roles = {}, spec = {} } = construct;
  const network = networkById(model, construct.network);
  const nodes = new Map(network?.nodes.map((node) => [node.id, node]));
  const inputs = new Map(
    Object.entries(roles).flatMap(([id, { role }]) => {
      const node = role === 'input' ? nodes.get(id) : undefined;
      return node ? [[id, node] as const] : [];
    }),
  );
  const readings: Reading[] = [
    seriesFuture,
    regressionPrediction,
    outcomesPrediction,
    groupAndAge,
    sizeOfNewCase,
  ];
  const now = readings.reduce((read, reading) => reading(read, inputs, construct), spec);
  // Its data have changed, and the engine has not built the network from them yet.
  return construct.next ? withCaseTypedSince(construct.next, construct, now) : now;
}

function seriesFuture(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  const covariates = textsOf(spec.covariates);
  if (kind !== 'timeSeries' || !covariates.length) return spec;
  const future = (spec.future ?? []).map((row) => (Array.isArray(row) ? [...row] : row));
  const stems = futureStems({ ...spec, covariates });
  const texts: Record<string, string> = {};
  let isRead = false;
  for (const [id, node] of inputs) {
    const [, stem, digits] = /^(.*)_at_(\d+)$/.exec(id) ?? [];
    const typed = typedValue(node);
    const covariate = stems.indexOf(stem);
    const step = Number(digits);
    if (typed === undefined || covariate < 0 || step < 1) continue;
    isRead = true;
    const row = future[step - 1];
    if (typeof typed === 'number' && Array.isArray(row)) row[covariate] = typed;
    else texts[id] = textOf(node);
  }
  if (!isRead) return spec;
  const { futureInputs: _old, ...rest } = spec;
  return { ...rest, future, ...(Object.keys(texts).length && { futureInputs: texts }) };
}

function regressionPrediction(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  if (kind !== 'glm' || !spec.predict || !inputs.size) return spec;
  const regression = spec as Partial<GlmSpec>;
  const ids = regressionTerms(regression).inputs;
  const { inputs: _texts, levelProbabilities: _, levelLabels: __, ...predict } = spec.predict as Prediction;
  const x = [...(predict.x ?? [])];
  const texts: Record<string, string> = {};
  const read = (id: string, take: (value: number) => void) => {
    const node = inputs.get(id);
    const typed = node && typedValue(node);
    if (typeof typed === 'number') take(typed);
    else if (typed !== undefined) texts[id] = typed;
  };
  ids.covariates.forEach((id, i) => {
    read(id, (value) => {
      x[i] = value;
    });
  });
  for (const member of ['trials', 'exposure'] as const)
    read(ids[member], (value) => {
      // One is what the network holds where nothing was typed.
      if (value !== (predict[member] ?? 1)) predict[member] = value;
    });

  const factors = mainFactors(regression);
  const levels = factors.map((_, i) => predict.levels?.[i] ?? '');
  /** The network names a nested level with the one above it, whose name may change. */
  const ownLevel = (factor: number, label: string) => {
    const above = inputs.get(ids.factors[parentFactor(factors, factor)]);
    const chosen = onlyState((above && stateShares(above)) ?? []);
    const start = chosen === undefined ? '' : nestedLevel(stateLabels(above!)[chosen], '');
    return label.startsWith(start) ? label.slice(start.length) : label;
  };
  const levelProbabilities: Record<string, number[]> = {};
  const levelLabels: Record<string, string[]> = {};
  factors.forEach(({ effect }, i) => {
    const id = ids.factors[i];
    const node = inputs.get(id);
    const shares = node && stateShares(node);
    if (!shares) return;
    const chosen = onlyState(shares);
    if (chosen === undefined) {
      levelProbabilities[id] = shares;
      levelLabels[id] = stateLabels(node);
    } else {
      const label = stateLabels(node)[chosen];
      // The reference stands first, and nobody need have chosen it.
      const isAsBefore = !levels[i] && effect === 'fixed' && chosen === 0;
      levels[i] = isAsBefore || label.startsWith('a new ') ? '' : ownLevel(i, label);
    }
  });
  return {
    ...spec,
    predict: {
      ...predict,
      x,
      ...(factors.length && { levels }),
      ...(Object.keys(texts).length && { inputs: texts }),
      ...(Object.keys(levelLabels).length && { levelProbabilities, levelLabels }),
    },
  };
}

/** The new row of several outcomes that are explained together. */
function outcomesPrediction(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  if (kind !== 'multiResponse' || !inputs.size) return spec;
  const { covariates = [], predict, labelIds } = spec as Partial<MultiResponseSpec>;
  const ids = safeIdentifiers(covariates, labelIds?.covariate);
  const values = { ...predict?.values };
  const texts: Record<string, string> = {};
  covariates.forEach((name, i) => {
    const id = `${ids[i]}_pred`;
    const node = inputs.get(id);
    const typed = node && typedValue(node);
    if (typeof typed === 'number') values[name] = typed;
    else if (typed !== undefined) texts[id] = typed;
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

const GROUP_INPUT = 'group_pred';
const AGE_INPUT = 'age_pred';

function groupAndAge(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  if (!GROUPED_KINDS.includes(kind) || !spec.predict) return spec;
  const before = spec.predict as Prediction;
  const [group, age] = [GROUP_INPUT, AGE_INPUT].map((id) => inputs.get(id));
  const grouped = group ? withGroup(before, group) : before;
  const predict = age ? withAge(grouped, age) : grouped;
  return predict === before ? spec : { ...spec, predict };
}

function withGroup(predict: Prediction, node: Node): Prediction {
  const shares = stateShares(node);
  if (!shares) return predict;
  const chosen = onlyState(shares);
  if (chosen === undefined)
    return {
      ...predict,
      levelProbabilities: { [GROUP_INPUT]: shares },
      levelLabels: { [GROUP_INPUT]: stateLabels(node) },
    };
  const { levelProbabilities: _shares, levelLabels: _labels, ...rest } = predict;
  // The last state is the group that is not in the data.
  return { ...rest, group: chosen === shares.length - 1 ? '' : stateLabels(node)[chosen] };
}

function withAge(predict: Prediction, node: Node): Prediction {
  const typed = typedValue(node);
  if (typed === undefined) return predict;
  if (typeof typed === 'string') return { ...predict, inputs: { ...predict.inputs, [AGE_INPUT]: typed } };
  const { inputs: _texts, ...rest } = predict;
  return typed === (rest.age ?? 0) ? rest : { ...rest, age: typed };
}

function sizeOfNewCase(spec: LearningSpec, inputs: Inputs, { kind }: LearningConstruct): LearningSpec {
  const key = PREDICTION_INPUT_KEYS[kind];
  const nodeId = PREDICTION_INPUT_NODES[kind]!;
  if (!key || !spec.predict) return spec;
  const node = [...inputs.values()].find(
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

/** One share for every state; nothing when the table does not fit them, or waits for a choice. */
function stateShares(node: Node): number[] | undefined {
  const shares = (node.configuration.table?.probabilities ?? []).map(([first]) => first);
  return shares.length === stateLabels(node).length && shares.some((share) => share > 0) ? shares : undefined;
}

/** The state that has the whole probability. */
function onlyState(shares: number[]): number | undefined {
  const chosen = shares.indexOf(1);
  return chosen >= 0 && shares.every((share, i) => i === chosen || share === 0) ? chosen : undefined;
}

function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.map(String) : [];
}
