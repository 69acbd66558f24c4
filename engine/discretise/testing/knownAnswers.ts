/*
 * Checks the solver against small networks whose answers can be worked out by hand. Each entry
 * gives nodes as expressions or grids, links between them, findings if there are any, and the true
 * figures of some of its nodes. solveKnown takes such a network through the same stages in order:
 * a document, the engine's model of it, the case with its findings, a task, and at last the
 * discretised solution. It compares nothing itself; the caller gets the results by node id and
 * holds them against the truth.
 */
import type { DdSettings } from '../../../common/document/documentTypes';
import { engineModelOf } from '../../document/engineModel';
import { readCase } from '../../document/findings';
import type { SolverContext } from '../../document/groupAnswer';
import { groupTask } from '../../document/groupTask';
import { type SmallModel, smallCase, smallDocument } from '../../particles/testing/smallModels';
import { nodeResults } from '../../results/nodeResult';
import { neverStop } from '../../work/stop';
import { solveDiscretised } from '../solveDiscretised';

/** A network whose mean and standard deviation are known in closed form, by node. */
interface KnownAnswer extends SmallModel {
  /**
   * Says in plain words what is hard about the network. solveKnown does not read it, so that a
   * remark in it such as "within 1 %" changes nothing in the solving; whoever compares the figures
   * has to heed it.
   */
  name: string;
  /**
   * The second figure is a deviation, while Normal takes a variance: Normal(100, 25) has the truth
   * 100 and 5. Nodes may be left out, and findings are already taken in. In "formula found", a and
   * b have variances 1 and 4 and their sum is found to be 3, so that a gets 3 * 1 / 5 = 0.6 with
   * variance 1 - 1 / 5 = 0.8. Where a formula has no value, the truth is that of the remaining
   * cases: sqrt(a) for a from -2 to 4 has the mean 4 / 3, taken over 0 to 4 only, while a itself
   * keeps its mean of 1.
   */
  truth: Record<string, [mean: number, deviation: number]>;
}

/**
 * Spread into a node next to its expression, since a node given as a bare string names no type. It
 * also rounds what a formula gives: in "whole numbers of a formula", a normal of variance 4
 * becomes whole, which adds about 1 / 12 to the variance, and the truth counts that in.
 */
const WHOLE = { type: 'IntegerInterval' } as const;
/**
 * Taken from SmallModel, so that the helpers below follow any change in what a node may look like:
 * a string with an expression, or an object with states, a grid, a type or one expression for each
 * state of a parent.
 */
type Given = SmallModel['nodes'][string];
/**
 * The five states are only labels; in a formula, the node counts as a number from 0 to 1.
 * TNormal(0.5, 1000, 0, 1) is so wide that it is almost even over that range, with variance 1 /
 * 12, which is why 10 * r brings 100 / 12 into the truth of "ranked parent".
 */
const ranked = (expression: string): Given => ({
  type: 'Ranked',
  states: ['1', '2', '3', '4', '5'],
  expression,
});
/**
 * The chance is that of Yes, the second state, and expressions under `each` follow the same order.
 * In "mixture", coin(0.3) therefore gives Normal(10, 4) the weight 0.3: the mean is 0.3 * 10 = 3,
 * and the variance 0.7 * 1 + 0.3 * 4 for the parts plus 0.7 * 0.3 * 100 for the distance between
 * them, together 22.9.
 */
const coin = (chance: number): Given => ({
  type: 'Boolean',
  states: ['No', 'Yes'],
  grid: [[1 - chance], [chance]],
});
/**
 * Counts from x0, so that ids(3) gives x0, x1 and x2. Nodes, formula and links of "sum of ten" are
 * all built from it and so cannot drift apart. Each Uniform(0, 12) has mean 6 and variance 12,
 * which makes 60 and 120 for ten; another count needs another truth.
 */
const ids = (count: number) => Array.from({ length: count }, (_, i) => `x${i}`);

/** Networks for tests and measurements. */
export const KNOWN_ANSWERS: KnownAnswer[] = [
  { name: 'normal', nodes: { a: 'Normal(100, 25)' }, truth: { a: [100, 5] } },
  {
    name: 'sum of two',
    nodes: { a: 'Normal(10, 4)', b: 'Normal(5, 9)', c: 'Arithmetic(a + b)' },
    links: 'a c, b c',
    truth: { c: [15, Math.sqrt(13)] },
  },
  {
    name: 'sum of ten',
    nodes: {
      ...Object.fromEntries(ids(10).map((id) => [id, 'Uniform(0, 12)'])),
      s: `Arithmetic(${ids(10).join(' + ')})`,
    },
    links: ids(10)
      .map((id) => `${id} s`)
      .join(','),
    truth: { s: [60, Math.sqrt(120)] },
  },
  {
    name: 'product',
    nodes: { a: 'LogNormal(0, 0.5)', b: 'LogNormal(1, 0.3)', c: 'Arithmetic(a * b)' },
    links: 'a c, b c',
    truth: { c: [Math.exp(1.17), Math.exp(1.17) * Math.sqrt(Math.exp(0.34) - 1)] },
  },
  {
    name: 'several parents',
    nodes: { a: 'Normal(3, 1)', b: 'Normal(2, 1)', c: 'Normal(5, 4)', d: 'Normal(a + b * c, 2)' },
    links: 'a d, b d, c d',
    truth: { d: [13, Math.sqrt(1 + (4 * 4 + 25 * 1 + 4) + 2)] },
  },
  {
    name: 'chain with a finding',
    nodes: { a: 'Normal(0, 1)', b: 'Normal(a, 1)', c: 'Normal(b, 1)', d: 'Normal(c, 1)' },
    links: 'a b, b c, c d',
    findings: { d: 2 },
    truth: { a: [0.5, Math.sqrt(0.75)], b: [1, 1], c: [1.5, Math.sqrt(0.75)], d: [2, 0] },
  },
  {
    name: 'sharp finding',
    nodes: { a: 'Normal(0, 1000000)', b: 'Normal(a, 1)' },
    links: 'a b',
    findings: { b: 1234 },
    truth: { a: [1234 / 1.000001, 1 / Math.sqrt(1.000001)] },
  },
  {
    name: 'formula found',
    nodes: { a: 'Normal(0, 1)', b: 'Normal(0, 4)', c: 'Arithmetic(a + b)' },
    links: 'a c, b c',
    findings: { c: 3 },
    truth: { a: [0.6, Math.sqrt(0.8)], b: [2.4, Math.sqrt(0.8)] },
  },
  {
    name: 'range found',
    nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(2 * a)' },
    links: 'a b',
    findings: { a: '0 - 100' },
    truth: {
      a: [Math.sqrt(2 / Math.PI), Math.sqrt(1 - 2 / Math.PI)],
      b: [2 * Math.sqrt(2 / Math.PI), 2 * Math.sqrt(1 - 2 / Math.PI)],
    },
  },
  {
    name: 'beta-binomial',
    nodes: { p: 'Beta(2, 5)', k: { ...WHOLE, expression: 'Binomial(20, p)' } },
    links: 'p k',
    truth: { k: [40 / 7, Math.sqrt((20 * 10 * 27) / (49 * 8))] },
  },
  {
    name: 'beta-binomial found',
    nodes: { p: 'Beta(2, 5)', k: { ...WHOLE, expression: 'Binomial(20, p)' } },
    links: 'p k',
    findings: { k: 3 },
    truth: { p: [5 / 27, Math.sqrt((5 * 22) / (27 * 27 * 28))] },
  },
  {
    name: 'mixture',
    nodes: { s: coin(0.3), a: { each: ['Normal(0, 1)', 'Normal(10, 4)'] } },
    links: 's a',
    truth: { a: [3, Math.sqrt(0.7 + 0.3 * 4 + 0.21 * 100)] },
  },
  {
    name: 'mixture found',
    nodes: { s: coin(0.5), a: { each: ['Normal(0, 1)', 'Normal(4, 1)'] }, b: 'Normal(a, 1)' },
    links: 's a, a b',
    findings: { b: 2 },
    truth: { a: [2, Math.sqrt(1.5)] },
  },
  { name: 'uniform', nodes: { a: 'Uniform(2, 14)' }, truth: { a: [8, Math.sqrt(12)] } },
  { name: 'triangle', nodes: { a: 'Triangle(0, 10, 2)' }, truth: { a: [4, Math.sqrt(84 / 18)] } },
  { name: 'beta', nodes: { a: 'Beta(0.5, 3)' }, truth: { a: [1 / 7, Math.sqrt(1.5 / (12.25 * 4.5))] } },
  { name: 'exponential', nodes: { a: 'Exponential(0.1)' }, truth: { a: [10, 10] } },
  {
    name: 'log-normal tail',
    nodes: { a: 'LogNormal(0, 1.5)' },
    truth: { a: [Math.exp(1.125), Math.exp(1.125) * Math.sqrt(Math.exp(2.25) - 1)] },
  },
  { name: 'student tail', nodes: { a: 'Student(4)' }, truth: { a: [0, Math.SQRT2] } },
  { name: 'pareto tail', nodes: { a: 'Pareto(1, 3.5)' }, truth: { a: [1.4, Math.sqrt(3.5 / (6.25 * 1.5))] } },
  {
    name: 'layer of a loss',
    nodes: { a: 'Exponential(0.01)', b: 'Arithmetic(layer(a, 100, 200))' },
    links: 'a b',
    truth: {
      b: [
        100 * (Math.exp(-1) - Math.exp(-3)),
        Math.sqrt(2e4 * (Math.exp(-1) - 3 * Math.exp(-3)) - 1e4 * (Math.exp(-1) - Math.exp(-3)) ** 2),
      ],
    },
  },
  {
    name: 'poisson sum',
    nodes: {
      a: { ...WHOLE, expression: 'Poisson(4)' },
      b: { ...WHOLE, expression: 'Poisson(300)' },
      c: { ...WHOLE, expression: 'Arithmetic(a + b)' },
    },
    links: 'a c, b c',
    truth: { a: [4, 2], b: [300, Math.sqrt(300)], c: [304, Math.sqrt(304)] },
  },
  {
    name: 'ranked parent',
    nodes: { r: ranked('TNormal(0.5, 1000, 0, 1)'), a: 'Normal(10 * r, 1)' },
    links: 'r a',
    truth: { a: [5, Math.sqrt(100 / 12 + 1)] },
  },
  {
    name: 'narrow noise',
    nodes: { a: 'Normal(0, 1)', b: 'Normal(a, 0.0001)', c: 'Normal(b, 0.0001)' },
    links: 'a b, b c',
    truth: { b: [0, Math.sqrt(1.0001)], c: [0, Math.sqrt(1.0002)] },
  },
  {
    name: 'common source',
    nodes: { a: 'Normal(10, 4)', b: 'Normal(a, 4)', c: 'Normal(a, 4)', d: 'Arithmetic(b - c)' },
    links: 'a b, a c, b d, c d',
    truth: { d: [0, Math.sqrt(8)] },
  },
  {
    name: 'findings that disagree',
    nodes: { a: 'Normal(0, 1)', b: 'Normal(a, 0.01)', c: 'Normal(a, 0.01)' },
    links: 'a b, a c',
    findings: { b: 3, c: -2 },
    truth: { a: [100 / 201, 1 / Math.sqrt(201)] },
  },
  {
    name: 'narrow bounds found',
    nodes: { a: 'Uniform(0, 10)', b: 'Uniform(a, a + 0.1)' },
    links: 'a b',
    findings: { b: 5 },
    truth: { a: [4.95, 0.1 / Math.sqrt(12)] },
  },
  {
    name: 'not always a value',
    nodes: { a: 'Uniform(-2, 4)', b: 'Arithmetic(sqrt(a))' },
    links: 'a b',
    truth: { a: [1, Math.sqrt(3)], b: [4 / 3, Math.sqrt(2 - 16 / 9)] },
  },
  {
    name: 'expression for each state',
    nodes: {
      s: coin(0.5),
      a: 'Normal(1, 1)',
      b: 'Normal(2, 1)',
      c: 'Normal(3, 1)',
      d: 'Normal(4, 1)',
      e: { each: ['Arithmetic(a + b)', 'Normal(c + d, 1)'] },
    },
    links: 's e, a e, b e, c e, d e',
    truth: { e: [5, Math.sqrt(2.5 + 4)] },
  },
  {
    name: 'cause of a state found',
    nodes: {
      a: 'Normal(0, 1)',
      b: 'Normal(0, 1)',
      s: { type: 'Boolean', states: ['No', 'Yes'], expression: 'Comparative(a > b)' },
    },
    links: 'a s, b s',
    findings: { s: 'Yes' },
    truth: { a: [1 / Math.sqrt(Math.PI), Math.sqrt(1 - 1 / Math.PI)] },
  },
  {
    name: 'uncertain variance',
    nodes: { v: 'Gamma(3, 1)', a: 'Normal(0, v)' },
    links: 'v a',
    truth: { a: [0, Math.sqrt(3)] },
  },
  {
    name: 'counts out of those that others leave',
    nodes: {
      a: { ...WHOLE, expression: 'Binomial(20, 0.5)' },
      b: { ...WHOLE, expression: 'Binomial(20 - a, 0.5)' },
      c: { ...WHOLE, expression: 'Binomial(20 - a - b, 0.5)' },
    },
    links: 'a b, a c, b c',
    truth: { b: [5, Math.sqrt(15 / 4)], c: [2.5, Math.sqrt(35 / 16)] },
  },
  {
    name: 'whole numbers of a formula',
    nodes: { a: 'Normal(3, 4)', b: { ...WHOLE, expression: 'Arithmetic(a)' }, c: 'Arithmetic(round(a))' },
    links: 'a b, a c',
    truth: { b: [3, Math.sqrt(4 + 1 / 12)], c: [3, Math.sqrt(4 + 1 / 12)] },
  },
  {
    name: 'rounded numbers that hang together',
    nodes: {
      a: { ...WHOLE, expression: 'Binomial(4, 0.5)' },
      b: { ...WHOLE, expression: 'Arithmetic(-1.5 * a)' },
      c: { ...WHOLE, expression: 'Arithmetic(a + b)' },
    },
    links: 'a b, a c, b c',
    truth: { c: [-0.75, Math.sqrt(0.3125)] },
  },
  {
    name: 'counts of a node that takes any number',
    nodes: { a: 'Poisson(20)', b: 'Arithmetic(if(a >= 20, 1, 0))' },
    links: 'a b',
    truth: { a: [20, Math.sqrt(20)], b: [0.529743, 0.499114] },
  },
  {
    name: 'value found far from where its cause was looked for',
    nodes: { a: 'Normal(0, 1)', b: 'Normal(a, 0.01)' },
    links: 'a b',
    findings: { b: 10.1 },
    truth: { a: [10, Math.sqrt(0.01 / 1.01)] },
  },
  {
    name: 'formula of one value found, within 1 %',
    nodes: { a: 'GeneralisedPareto(1, 2, 0.1)', b: 'Arithmetic(a - 0.7)' },
    links: 'a b',
    findings: { b: 0.9 },
    truth: { a: [1.6, 0.009 / Math.sqrt(3)] },
  },
  {
    name: 'range found above formulas',
    nodes: { a: 'Uniform(0.6, 5.4)', b: 'Arithmetic(a)', c: 'Arithmetic(2 * b + 1)' },
    links: 'a b, b c',
    findings: { a: '3 - 10' },
    truth: { b: [4.2, 2.4 / Math.sqrt(12)], c: [9.4, 4.8 / Math.sqrt(12)] },
  },
  {
    name: 'range found of a time that may be never',
    nodes: { a: 'Exponential(1)', b: 'Exponential(1)', t: 'Arithmetic(pand(a, b))' },
    links: 'a t, b t',
    findings: { t: '1 - Infinity' },
    truth: { t: [2.11271, 1.04878] },
  },
  {
    name: 'steep formula',
    nodes: { a: 'Normal(0, 1)', b: 'Arithmetic(a ^ 5)' },
    links: 'a b',
    truth: { b: [0, Math.sqrt(945)] },
  },
  {
    name: 'one number in a range for all who read it',
    nodes: {
      a: { states: ['0 - 2', '2 - 4', '4 - 6'], grid: [[0.3], [0.3], [0.4]] },
      b: 'Normal(a, 0.01)',
      c: 'Normal(a, 0.01)',
      d: 'Arithmetic(2 * a)',
      e: 'Arithmetic(d - a - a)',
    },
    links: 'a b, a c, a d, a e, d e',
    findings: { b: 2.5 },
    truth: { c: [2.5, Math.sqrt(0.02)], d: [5, 0.2], e: [0, 0] },
  },
  {
    name: 'counts of one chance, each out of the last',
    nodes: {
      p: 'Beta(2, 3)',
      a: { ...WHOLE, expression: 'Binomial(50, p)' },
      b: { ...WHOLE, expression: 'Binomial(a, p)' },
      c: { ...WHOLE, expression: 'Binomial(b, p)' },
    },
    links: 'p a, a b, p b, b c, p c',
    truth: { c: [40 / 7, Math.sqrt(40 / 7 + 2450 / 30 - (40 / 7) ** 2)] },
  },
  {
    name: 'range found far beyond all values',
    nodes: { a: { ...WHOLE, expression: 'Binomial(12, 0.5)' }, b: 'Arithmetic(a / 1000)' },
    links: 'a b',
    findings: { b: '-1000 - 5' },
    truth: { b: [0.006, Math.sqrt(3) / 1000] },
  },
];

/** Solves it by dynamic discretisation, with its results by node id. */
export async function solveKnown(
  known: SmallModel,
  settings: DdSettings = {},
  context: Partial<SolverContext> = {},
) {
  // The settings go in with the document, as the model is made from that; set later, they would
  // not pass through engineModelOf.
  const document = { ...smallDocument(known), settings };
  const model = engineModelOf(document, false);
  // Findings are read against the model, so that it must exist first. The network itself is not
  // changed, and can be solved again with other settings.
  const setting = readCase(model, smallCase(known));
  // Made by hand, with an empty token, nothing counted and no feeds, since no run stands behind it
  // that would supply them.
  const task = groupTask(model, {
    token: '',
    particle: false,
    place: 0,
    setting,
    count: 0,
    feeds: new Map(),
  });
  // Stands in for a real run: its hooks take any call and do nothing, so that progress and reports
  // go nowhere, and it never asks to stop.
  const run = { stop: neverStop, expect() {}, done() {}, say() {}, report() {} };
  // The caller's context comes last and so replaces any of the defaults, for example to test a
  // small memory limit or a stop. A stop given there takes the place of the outer one only; run
  // keeps its own neverStop unless run is replaced too. A key that is present but undefined also
  // overwrites its default.
  const answer = await solveDiscretised(task, { run, stop: neverStop, memoryLimit: 2 ** 32, ...context });
  // An answer without variables gives an empty map, and nodeResults is not called for it. A caller
  // that looks up a node then gets undefined, and has to expect that where the solver may come
  // back with nothing.
  const results = new Map(
    answer.variables.length ? nodeResults(task, answer).map((result) => [result.node, result]) : [],
  );
  // The raw answer goes along with the results, for tests that look at more than the figures of
  // the nodes.
  return { answer, results };
}
