/*
 * Solves small models twice, once with exact islands allowed and once by sampling alone, and
 * expects both to agree on evidence, shares, means and spreads. Each model has a number “a”, and
 * most have a variable for the range in which it lies; `solved` puts that variable in place by
 * hand before it calls solveParticles. The sampled run serves as the reference, so tolerances
 * allow for its noise. A last test checks one result against densities worked out directly.
 */
import { expect, test } from 'vitest';
import { exactDistribution } from '../../common/results/exactForm';
import { engineModelOf } from '../document/engineModel';
import { readCase } from '../document/findings';
import type { GroupTask } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { ModelNode, Variable } from '../document/networkModel';
import { neverStop } from '../work/stop';
import { solveParticles } from './solveParticles';
import { quietRun, type SmallModel, smallCase, smallDocument } from './testing/smallModels';

/**
 * A share near 0.5 has a standard error of about 0.0025 with so many equally weighted draws, so
 * the limit of 0.015 below is some six times that.
 */
const COUNT = 40_000;
const yesNo = { type: 'Boolean' as const, states: ['No', 'Yes'] };
/**
 * Its state picks the law of “a” where two are given: the first with chance 0.6, the second with
 * 0.4.
 */
const event = { ...yesNo, grid: [[0.6], [0.4]] };
const whole = (...each: string[]) => ({ type: 'IntegerInterval' as const, each });
/**
 * One column for each state of its parent: “Yes” has the chances 0.1, 0.5 and 0.9, so finding it
 * favours the high range of “a”.
 */
const late = {
  ...yesNo,
  grid: [
    [0.9, 0.5, 0.1],
    [0.1, 0.5, 0.9],
  ],
};
/** Stands for the state of “a”, as its number alone does not tell it. */
const state = { type: 'Labelled' as const, states: ['0', '1', '2'], expression: 'Comparative("0")' };

interface Stated {
  nodes: SmallModel['nodes'];
  links: string;
  /** Where the states of “a” begin and end. */
  ranges: [lower: number, upper: number][];
  /**
   * A finding may be a state, a range such as '1 - 3', or weights by value.
   */
  findings?: SmallModel['findings'];
  /** Its figures are drawn, as no formula tells them. */
  drawn?: string[];
}

/**
 * The keys are the titles of the tests. Neighbouring ranges of continuous numbers share their
 * ends, while those of counts leave no whole number in two states.
 */
const MODELS: Record<string, Stated> = {
  'an event above, and what goes by the state found below': {
    nodes: { s: event, a: { each: ['Normal(1, 4)', 'Normal(6, 4)'] }, state, late, b: 'Arithmetic(2 * a)' },
    links: 's a, a state, state late, a b',
    ranges: [
      [-Infinity, 2],
      [2, 6],
      [6, Infinity],
    ],
    findings: { late: 'Yes' },
  },
  'the state of another node that takes the number': {
    nodes: { s: event, a: { each: ['Exponential(1)', 'Gamma(3, 2)'] }, same: 'Arithmetic(a)', state, late },
    links: 's a, a same, same state, state late',
    ranges: [
      [0, 2],
      [2, 6],
      [6, Infinity],
    ],
    findings: { late: 'Yes' },
  },
  'a range found that cuts the states': {
    nodes: { s: event, a: { each: ['Exponential(1)', 'Gamma(3, 2)'] }, state, late },
    links: 's a, a state, state late',
    ranges: [
      [0, 2],
      [2, 6],
      [6, Infinity],
    ],
    findings: { a: '1 - 3' },
  },
  'a total of the number and of what its state leads to': {
    nodes: { a: 'Normal(5, 4)', state, late, total: 'Arithmetic(a + if(late == "Yes", 10, 0))' },
    links: 'a state, state late, a total, late total',
    ranges: [
      [-Infinity, 2],
      [2, 6],
      [6, Infinity],
    ],
  },
  'counts, of which one state is a single number': {
    nodes: { s: event, a: whole('Uniform(1, 6)', 'Poisson(4)'), state, late },
    links: 's a, a state, state late',
    ranges: [
      [0, 2],
      [3, 3],
      [4, Infinity],
    ],
    findings: { late: 'No' },
  },
  'a loss that only comes with an event': {
    nodes: { s: event, a: { each: ['Arithmetic(0)', 'Exponential(0.1)'] }, state, late },
    links: 's a, a state, state late',
    ranges: [
      [0, 0],
      [0, 10],
      [10, Infinity],
    ],
    findings: { late: 'No' },
  },
  'a law without a form of its own, and another one that reads it': {
    nodes: { a: 'LogUniform(1, 5)', state, late, b: 'Normal(a, 0.01)' },
    links: 'a state, state late, a b',
    ranges: [
      [1, 2],
      [2, 4],
      [4, 5],
    ],
    findings: { late: 'Yes' },
    drawn: ['a', 'b'],
  },
};

/** The group with a variable for the state in which “a” lies. */
async function solved({ ranges, ...small }: Stated, calculationMode?: 'sampled') {
  const settings = { count: COUNT, seed: 3, calculationMode };
  const model = engineModelOf(smallDocument({ ...small, settings }), true);
  const setting = readCase(model, smallCase(small));
  const address = { token: '', particle: true, place: 0, setting, count: COUNT, feeds: new Map() };
  const task = groupTask(model, address);
  const { variables } = task.group;
  // Each model must have a node with this id, as the type of the state is taken from it.
  const number = variables.find(({ node }) => node.id === 'a')!;
  const stated = variables.map((variable): Variable => {
    // Marked as a copy, it takes its parent's value as it is, so the ranges of its child count as
    // states of “a” too.
    if (variable.node.id === 'same') return { ...variable, names: new Map(), copies: true };
    if (variable.node.id !== 'state') return variable;
    // Turns pairs into two columns: [0, 2], [2, 6], [6, Infinity] become the lower ends 0, 2, 6
    // and the upper ends 2, 6, Infinity.
    const [lower, upper] = [0, 1].map((end) => Float64Array.from(ranges, (range) => range[end]));
    // A state is only recognised if it has the number's own type and lower ends. The emptied table
    // drops the placeholder expression; the link to the number stays in the variable's `parents`.
    const node: ModelNode = {
      ...variable.node,
      type: number.node.type,
      states: { labels: state.states, lower, upper },
      parents: [],
      table: { kind: 'expressions', partitions: [], expressions: [] },
    };
    return { ...variable, node, as: [], names: new Map(), copies: true };
  });
  const group: GroupTask['group'] = { ...task.group, variables: stated };
  const context = { run: quietRun, stop: neverStop, memoryLimit: 2 ** 32 };
  const answer = await solveParticles({ ...task, group }, context);
  // An answer solved as a whole has no draws yet, so they are made here, as many as the sampled
  // run has.
  const { columns, weights } = answer.draws ?? answer.drawJointly!(COUNT);
  // Dividing by the sum of the weights lets weighted and even draws be compared. With a figure
  // that is 1 for one state and 0 otherwise, the mean is that state's share.
  const mean = (index: number, figure: (x: number) => number) => {
    const each = (i: number) => weights?.[i] ?? 1;
    const all = columns[index].reduce((sum, _, i) => sum + each(i), 0);
    return columns[index].reduce((sum, x, i) => sum + each(i) * figure(x), 0) / all;
  };
  return { answer, columns, mean, variables: stated };
}

test.each(Object.entries(MODELS))('states of a number have tables: %s', async (_, model) => {
  const exact = await solved(model);
  const sampled = await solved(model, 'sampled');
  // One digit means that the logarithms differ by less than 0.05, or about 5% in the evidence
  // itself.
  expect(exact.answer.logEvidence).toBeCloseTo(sampled.answer.logEvidence, 1);
  for (const { index, node } of exact.variables) {
    const { marginal } = exact.answer.variables[index];
    if (node.states) {
      expect(marginal.kind, node.id).toBe('states');
      node.states.labels.forEach((label, position) => {
        const right = sampled.mean(index, (x) => Number(x === position));
        // NaN fails the comparison below, so a marginal of another kind can't pass by chance.
        const told = marginal.kind === 'states' ? marginal.shares[position] : Number.NaN;
        const drawn = exact.mean(index, (x) => Number(x === position));
        expect(Math.abs(told - right), `${node.id} ${label}`).toBeLessThan(0.015);
        expect(Math.abs(drawn - right), `${node.id} ${label}, drawn`).toBeLessThan(0.015);
      });
      continue;
    }
    const right = sampled.mean(index, (x) => x);
    // Differences are divided by this spread, so one limit suits numbers of any scale: 0.03 is 3%
    // of a standard deviation.
    const spread = Math.sqrt(sampled.mean(index, (x) => (x - right) ** 2));
    if (!model.drawn?.includes(node.id)) {
      expect(marginal.kind, node.id).toBe('form');
      const law = marginal.kind === 'form' ? exactDistribution(marginal.form) : undefined;
      expect(Math.abs(law!.mean - right) / spread, node.id).toBeLessThan(0.03);
      expect(Math.sqrt(law!.variance) / spread, node.id).toBeCloseTo(1, 1);
    }
    // Checked for drawn numbers as well, since the draws must agree with the sampled run even
    // where no form is told.
    expect(Math.abs(exact.mean(index, (x) => x) - right) / spread, `${node.id}, drawn`).toBeLessThan(0.03);
  }
  // Each drawn number lies in the state that was drawn with it.
  const at = (id: string) => exact.columns[exact.variables.find(({ node }) => node.id === id)!.index];
  // Both ends count as inside, so a loss of exactly 0 fits the range [0, 0] as well as [0, 10].
  // This fails if number and state were drawn independently.
  const inside = at('a').every((x, i) => {
    const [lower, upper] = model.ranges[at('state')[i]];
    return lower <= x && x <= upper;
  });
  expect(inside).toBe(true);
});

test('what was found of a number as one of several values counts by their density', async () => {
  const nodes = { s: event, a: { each: ['Normal(1, 4)', 'Normal(6, 4)'] } };
  const { answer } = await solved({ nodes, links: 's a', ranges: [], findings: { a: { 1: 1, 7: 1 } } });
  // The variance is 4, hence the 8. The constant factor is left out, as it is the same for both
  // laws and cancels in the share.
  const density = (x: number, mean: number) => Math.exp(-((x - mean) ** 2) / 8);
  // Roughly 0.6 * (1 + 0.011) = 0.607 for “No” and 0.4 * (0.044 + 0.882) = 0.371 for “Yes”, which
  // makes a share of 0.379.
  const [no, yes] = [1, 6].map((mean, k) => [0.6, 0.4][k] * (density(1, mean) + density(7, mean)));
  const { marginal } = answer.variables[0];
  // Ten digits can't be reached by counting draws, so this also requires the exact way.
  expect(marginal.kind === 'states' && marginal.shares[1]).toBeCloseTo(yes / (no + yes), 10);
});
