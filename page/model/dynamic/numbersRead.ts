import type { Network, Node } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type { ExactForm, NodeResult } from '../../../common/document/resultTypes';
import { storedDistribution } from '../../../common/results/distribution';
import { exactDistribution } from '../../../common/results/exactForm';
import { toldShareErrors } from '../../../common/results/toldShareErrors';
import { labelRange } from './numberResults';

// What a number takes of another network's node: states count as the numbers that they stand for.

/** The numbers that a state stands for; ranked states share those from 0 to 1 evenly. */
function rangeOfState({ configuration: { type, states = [] } }: Node, state: string): [number, number] {
  const place = states.indexOf(state);
  if (place < 0) return [Number.NaN, Number.NaN];
  if (type === 'Ranked') return [place / states.length, (place + 1) / states.length];
  const value = type === 'DiscreteReal' ? Number(state) : place;
  return [value, value];
}

/** The node's result as that of a number. */
export function resultOfNumber(node: Node, result: NodeResult): NodeResult {
  if (!isDiscreteNode(node)) {
    const { numbers, summaryStatistics } = result;
    if (!numbers) return result;
    const { exact, exactForm } = summaryStatistics ?? {};
    const whole = node.configuration.type === 'IntegerInterval';
    const form = exact && !exactForm ? formOfRanges(numbers, whole) : null;
    return {
      ...result,
      resultValues: numbers,
      summaryStatistics: { ...summaryStatistics, ...(form && { exactForm: form }) },
    };
  }
  const ranges = result.resultValues.map(({ label }) => rangeOfState(node, label));
  const resultValues = result.resultValues.map(({ value }, i) => {
    const [from, to] = ranges[i];
    return { label: from === to ? String(from) : `${from} - ${to}`, value };
  });
  const exactForm = formOfRanges(resultValues, false);
  if (!exactForm) return result;
  const { mean, variance } = exactDistribution(exactForm);
  const errors = toldShareErrors(result);
  const middle = ([from, to]: [number, number]) => (from + to) / 2;
  const error = Math.hypot(...ranges.map((range, i) => (errors[i] ?? 0) * (middle(range) - mean)));
  const told = result.summaryStatistics?.exact
    ? { exact: true, exactForm }
    : { particleSamplingError: error };
  return {
    node: result.node,
    resultValues,
    summaryStatistics: { mean, variance, standardDeviation: Math.sqrt(variance), ...told },
  };
}

/** More whole numbers than these are as good as a range. */
const MOST_WHOLE = 1000;

/** The result of a number as that of the whole number next to it. */
export function roundedResult(result: NodeResult): NodeResult {
  const { exact, exactForm, particleSamplingError } = result.summaryStatistics ?? {};
  const law = exactForm
    ? exactDistribution(exactForm)
    : storedDistribution(result, { type: 'ContinuousInterval' });
  const [first, last] = [1e-9, 1 - 1e-9].map((share) => Math.round(law?.quantile(share) ?? Number.NaN));
  if (!law || !(last - first < MOST_WHOLE)) return result;
  const values = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  const probs = values.map((value) => law.cdf(value + 0.5) - law.cdf(value - 0.5));
  const form: ExactForm = { kind: 'pmf', values, probs };
  const { mean, variance } = exactDistribution(form);
  const told = exact ? { exact, exactForm: form } : { particleSamplingError };
  return {
    node: result.node,
    resultValues: values.map((value, i) => ({ label: String(value), value: probs[i] })),
    summaryStatistics: { mean, variance, standardDeviation: Math.sqrt(variance), ...told },
  };
}

/** The law of ranges that are all that is known. */
function formOfRanges(values: NodeResult['resultValues'], whole: boolean): ExactForm | null {
  const ranges = values
    .filter(({ value }) => value > 0)
    .map(({ label, value }) => {
      const [from, to] = labelRange(label) ?? [Number(label), Number(label)];
      return { from, to, value };
    });
  if (!ranges.length || !ranges.every(({ from, to }) => from <= to && Number.isFinite(to - from)))
    return null;
  const count = ranges.reduce((sum, { from, to }) => sum + to - from + 1, 0);
  if (ranges.every(({ from, to }) => from === to) || (whole && count <= MOST_WHOLE)) {
    const points = ranges.flatMap(({ from, to, value }) =>
      Array.from({ length: to - from + 1 }, (_, i) => [from + i, value / (to - from + 1)]),
    );
    return { kind: 'pmf', values: points.map(([x]) => x), probs: points.map(([, share]) => share) };
  }
  const components = ranges.map(({ from, to, value }) => {
    const law = from === to ? { family: 'Atom', params: [from] } : { family: 'Uniform', params: [from, to] };
    return { ...law, weight: value };
  });
  return { kind: 'mixture', components };
}

/**
 * The node's draws as numbers, NaN where one has none. A ranked state is as likely anywhere in its range, and what two nodes
 * have there has nothing to do with one another.
 */
export function numbersDrawn({ nodes }: Network, node: Node, draws: readonly unknown[]): number[] {
  if (!isDiscreteNode(node)) return draws.map((value) => (typeof value === 'number' ? value : Number.NaN));
  const turn = (1 + Math.sqrt(5)) / 2 + Math.SQRT2 * nodes.indexOf(node);
  return draws.map((label, i) => {
    const [from, to] = rangeOfState(node, String(label));
    return from + (to - from) * ((turn * (i + 1)) % 1);
  });
}
