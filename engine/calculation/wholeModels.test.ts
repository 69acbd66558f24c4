/*
 * Runs whole models through calculateOn and compares the figures that come back with numbers known
 * beforehand. A test writes its model as lines of text; modelOf parses them into a model and a
 * case, calculated runs these with the asked number of draws, and the figure function it returns
 * reads one number from the results by name. The KNOWN table takes this path with particles and,
 * unless an entry says otherwise, with dynamic discretisation too. The later tests look at what
 * surrounds a figure: sampling errors, whether it is called exact, warnings, failures, and
 * networks calculated from stored results.
 */
import { describe, expect, test } from 'vitest';
import type {
  Case,
  Intervention,
  Model,
  Node,
  NodeType,
  Observation,
} from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { numberBins } from '../../common/results/marginalBins';
import { valueAtPercentile } from '../../common/results/percentileReading';
import { engineModelOf } from '../document/engineModel';
import { quietRun } from '../particles/testing/smallModels';
import { calculateOn } from '../routes/calculateCase';
import { neverStop } from '../work/stop';
import type { TaskContext } from '../work/taskContext';
import { type CaseRequest, planOf } from './solvePlaces';

/**
 * The word after the colon of a node line is looked up here. A word that is missing gives
 * undefined as the node's type without an error at this point, so a new kind of node needs an
 * entry before a model text can use it.
 */
const TYPES: Record<string, NodeType> = {
  num: 'ContinuousInterval',
  int: 'IntegerInterval',
  bool: 'Boolean',
  rank: 'Ranked',
  label: 'Labelled',
  real: 'DiscreteReal',
};

/**
 * A model in a few lines: "A.x(p): num[0 - 1, 1 - 2] = Normal(p, 1)" is a node of network A below p, "A.x -> B.y Mean" a
 * link between networks, "see A.x = 3" a finding ("3 or 5 by 0.5": several, with a weight), "set A.x = 3" do(), "use A dd" an engine. In a table "a | b" is partitioned
 * on the first parent.
 */
function modelOf(text: string): { model: Model; data: Case } {
  // Networks are added at the first node line that names them, and nodes in the order of their
  // lines. Several tests take the results apart by position, so moving a line in their model text
  // can change which node an expectation speaks of.
  const model: Model = { id: 'm', name: 'M', networks: [], links: [], dataSets: [] };
  const observations: Observation[] = [];
  const interventions: Intervention[] = [];
  // White space around a line break goes with it, so blank lines vanish and indentation does not
  // matter. Tests lean on this when they put an empty string in place of a finding. What none of
  // the first four patterns takes is read as a node.
  for (const line of text.trim().split(/\s*\n\s*/)) {
    const link = /^(\w+)\.(\w+) -> (\w+)\.(\w+) (\w+)$/.exec(line);
    // Without a match the rest of an empty array is taken, so set is [] and its length tells
    // whether the line was one. The text after the equals sign is kept whole, since a state such
    // as "-Infinity - -35" has blanks of its own.
    const [, ...set] = /^set (\w+)\.(\w+) = (.*)$/.exec(line) ?? [];
    const found = /^see (\w+)\.(\w+) = (.*)$/.exec(line);
    const [, user, engine] = /^use (\w+) (dd|particle)$/.exec(line) ?? [];
    if (engine) {
      // The network must have had a node line before this one, or find gives undefined and the
      // assignment throws. The choice sits on the network itself, so the settings that calculated
      // later puts on the model leave it in place.
      model.networks.find(({ id }) => id === user)!.settings = { engine } as never;
    } else if (link) {
      const [, sourceNetwork, sourceNode, targetNetwork, targetNode, type] = link;
      // Neither end is looked up here, so a link may stand above a node that it joins, as "B.warm
      // -> C.warm" does in one model below. The cast keeps the compiler from checking the link's
      // type: a misspelt one goes on to the calculation as it is.
      model.links!.push({ sourceNetwork, sourceNode, targetNetwork, targetNode, type } as never);
    } else if (set.length) {
      const [network, node, value] = set;
      // What reads as a number other than 0 becomes a value, the rest a state: "2" gives { value:
      // '2' }, while "Yes" and "20 - Infinity" are NaN and give a state. "0" is falsy and goes as
      // the state "0". Both stay text.
      interventions.push({ network, node, ...(Number(value) ? { value } : { state: value }) });
    } else if (found) {
      const [, network, node, value] = found;
      // Several findings are parted first, then the weight is cut from each: "3 or 5 by 0.5" gives
      // 3 with weight 1 and 5 with weight 0.5. The weights are passed on as they stand, without
      // being scaled to add up to 1.
      const entries = value.split(' or ').map((each) => {
        const [entry, weight = 1] = each.split(' by ');
        // An entry that begins with a brace is a range in JSON, with min, max or both, and goes
        // into censoring with an empty value beside it. Anything else stays text, be it a number,
        // a state's name or a range such as "5 - 10".
        return {
          weight: Number(weight),
          ...(entry.startsWith('{') ? { value: '', censoring: JSON.parse(entry) } : { value: entry }),
        };
      });
      observations.push({ network, node, entries });
    } else {
      // Parents and states are optional: above falls back to an empty string, while states stays
      // undefined and marks a node without states. A line that fits none of the forms gives null
      // here, and taking null apart throws, so it fails the test at once instead of being dropped.
      const [, id, node, above = '', type, states, table] =
        /^(\w+)\.(\w+)(?:\((.*?)\))?: (\w+)(?:\[(.*?)\])? = (.*)$/.exec(line)!;
      let network = model.networks.find((each) => each.id === id);
      // The new network is put in the list and in the variable at once, so the pushes below reach
      // the same object that the model holds.
      if (!network) model.networks.push((network = { id, name: id, nodes: [], links: [] }));
      // Names are split at commas without trimming, so parents are written as "(a,b)"; after a
      // comma and a blank the name would begin with the blank. An empty list gives [''], which the
      // filter drops.
      const parents = above.split(',').filter(Boolean);
      // The separator is a bar with a blank on either side. One piece makes a plain expression,
      // more of them a table whose pieces stand in the order of the first parent's states: in
      // "Normal(0, 1) | Normal(10, 1)" below bool[No, Yes] the second law holds for Yes.
      const expressions = table.split(' | ');
      // A node without states is simulated. In a typed table a row is a state of this node and a
      // column a state of its parent: [[0.9,0.1],[0.1,0.9]] for bool[No, Yes] below two ranges
      // with chances 0.08 and 0.92 gives Yes 0.08 * 0.1 + 0.92 * 0.9 = 0.836. Expressions stay
      // unparsed text here, so an unfinished formula gets through to the calculation.
      const configuration: Node['configuration'] = {
        type: TYPES[type],
        simulated: !states,
        states: states?.split(', '),
        table: table.startsWith('[')
          ? { type: 'Manual', probabilities: JSON.parse(table) }
          : {
              type: expressions[1] ? 'Partitioned' : 'Expression',
              expressions,
              partitions: parents.slice(0, 1),
            },
      };
      network.nodes.push({ id: node, name: node, configuration });
      // The links follow the order in which the parents are written, the partitioning one first.
      network.links.push(...parents.map((parent) => ({ parent, child: node })));
    }
  }
  // The results start out empty; calculated puts stored ones in their place when a test brings
  // them.
  return { model, data: { id: 'Case 1', observations, interventions, results: [] } };
}

/**
 * A store that holds nothing: what is put is dropped, and get finds undefined. No calculation can
 * leave something for the next one this way, which matters where a test runs one model twice and
 * compares the two.
 */
const held = {
  get: async () => undefined,
  put: async () => {},
  remove: async () => {},
  keys: async () => [],
};

/** `stored`: these networks are calculated alone, from the results of the others. */
async function calculated(
  text: string,
  particle = true,
  count = 16_000,
  stored?: { results: NodeResult[] } & Pick<CaseRequest, 'networkIds' | 'storedOnly' | 'particlePrior'>,
) {
  const { model, data } = modelOf(text);
  // Stored results belong to the case, while the networks asked for and a prior of draws belong to
  // the request, so the two are parted here. Without stored, known is empty and asked adds
  // nothing, which asks for the whole model.
  const { results: known = [], ...asked } = stored ?? {};
  data.results = known;
  // Both ways to the document give the same object under the token that the request names. Its
  // settings are changed below, before calculateOn is called, so each way sees the changed model.
  const document = async () => ({ token: 'm', model });
  const context: TaskContext = {
    run: quietRun,
    stop: neverStop,
    documents: { of: document, read: document },
    held,
    memoryLimit: 2 ** 33,
  };
  // With the default of 16,000 draws the figures of KNOWN have to stay within their tolerance.
  // Tests about sampling errors mostly ask for 1000, where the errors are large enough to compare.
  model.settings = { particle: { count } };
  // Failures come in two ways: findings that contradict one another reject this promise, while a
  // network that cannot be calculated leaves the others their results and adds a warning. Tests of
  // the first kind must therefore hand the unresolved promise to expect.
  const { results, warnings, diagnostics } = await calculateOn(
    model,
    { token: 'm', particle, data, ...asked },
    context,
  );
  /** "B.x": a node's mean; "B.x sd", "B.x undefined": another figure; "B.x: state": a state's probability. */
  const figure = (name: string) => {
    // A colon and a blank lead to a state, a blank alone to a statistic, and neither to the mean:
    // "A.b: 0 - 2.5" gives the state "0 - 2.5", "A.b sd" gives other as "sd". A state may hold
    // blanks; the name of a statistic is one word.
    const [, network, node, state, other] = /^(\w+)\.(\w+)(?:: (.*)| (\w+))?$/.exec(name)!;
    // A node without a result gives undefined, and taking that apart throws, so a misspelt name
    // ends the test.
    const { resultValues, summaryStatistics } = results.find(
      (each) => each.network === network && each.node === node,
    )!;
    // Labels are compared as text, so a range has to be written just as in the node's states. A
    // node without states can be asked too where its numbers have labels, as "A.p: 200" is for a
    // whole number.
    if (state) return resultValues.find(({ label }) => label === state)!.value;
    // sd is the one short form; another word is itself the name of a field, such as median,
    // particleSamplingError or the field called undefined. Without a word both lookups give
    // undefined and the mean is taken.
    const key = { sd: 'standardDeviation' }[other] ?? other ?? 'mean';
    // A statistic that is absent becomes NaN. As NaN is neither less nor greater than a bound, a
    // comparison by size then fails rather than passing unseen.
    return Number((summaryStatistics as Record<string, unknown>)[key]);
  };
  return { figure, results, warnings, diagnostics };
}

/**
 * An entry of KNOWN. The names in truth are those that figure reads, so one entry can check means,
 * spreads and states of several networks at a time.
 */
interface Known {
  text: string;
  truth: Record<string, number>;
  /** Dynamic discretisation passes each law on by itself, and has no sums over events. */
  alone?: true;
}

/**
 * Closed ranges of unlike widths, with the middles 1.25, 3.75 and 7.5. Typed chances of 0.3, 0.5
 * and 0.2 thus give a mean of 0.375 + 1.875 + 1.5 = 3.75, as one entry expects.
 */
const RANGES = 'num[0 - 2.5, 2.5 - 5, 5 - 10]';
/** The states that a node on the number line begins with. */
const OPEN = 'num[-Infinity - -1, -1 - 1, 1 - Infinity]';

/**
 * Many truths can be checked by hand once the parameters are clear. Normal(24, 36) has sd 6, so
 * its second number is the variance, while that of LogNormal is the sd of the logarithm: Gamma(4,
 * 3) times LogNormal(2, 0.5) has the mean 12 * exp(2.125) = 100.47. Exponential(0.1) has the mean
 * 10. An attack after 7 messages has a chance of 0.1 * 0.1396 / (0.1 * 0.1396 + 0.9 * 0.0034),
 * about 0.82. Over a MarginalForward link a finding in the reader leaves the source as it was: A.a
 * stays at 0.1 though B.a = Yes is found.
 */
const KNOWN: Record<string, Known> = {
  'ranges take a calculated number where it lies': {
    text: `A.a: num = Gamma(2, 1.5)
      A.b(a): ${RANGES} = Arithmetic(a + 2)`,
    truth: { 'A.b: 0 - 2.5': 0.0446, 'A.b: 2.5 - 5': 0.5494 },
  },
  'a law that lies more or less beyond the states, by what stands above it': {
    text: `A.a: num = Uniform(0, 10)
      A.b(a): num[0 - 3, 3 - 6] = Uniform(a, a + 1)
      A.c(a): num[-Infinity - 0, 0 - 20, 20 - Infinity] = Uniform(a, a + 1)
      A.d(a): num[-Infinity - -35, -35 - Infinity] = Normal(a, 1)
      A.e(c): num = Arithmetic(2 * c)
      set A.c = 20 - Infinity
      set A.d = -Infinity - -35`,
    // Half of the time it lies inside, then at the end.
    truth: { 'A.b': 4.475, 'A.b: 0 - 3': 0.25, 'A.e': 40, 'A.c: 20 - Infinity': 1, 'A.d': -35.03 },
  },
  'what is found of a law that may lie beyond the states': {
    text: `A.s: bool[No, Yes] = [[0.5],[0.5]]
      A.a(s): num = Normal(3, 1) | Normal(48, 1)
      A.d(a): num[0 - 2, 2 - 5, 5 - 10] = Normal(a, 1)
      B.s: bool[No, Yes] = [[0.5],[0.5]]
      B.a(s): num = Normal(3, 1) | Normal(60, 1)
      B.d(a): num[0 - 2, 2 - 5, 5 - 10] = Normal(a, 1)
      C.k: int = Binomial(8, 0.2)
      C.n(k): int[4 - 6, 7 - 20] = Binomial(k, 0.5)
      see A.d = 5 - 10
      see B.d = 10
      see C.n = 4 - 6`,
    truth: { 'A.s: Yes': 0.9266, 'B.s: Yes': 1, 'C.k': 1.6, 'C.n': 4.002 },
  },
  'one of several values found lies between two states, or is a state by itself': {
    text: `A.s: bool[No, Yes] = [[0.5],[0.5]]
      A.c(s): num[0 - 3, 3 - 10] = Normal(3, 4) | Normal(8, 1)
      A.e(c): bool[No, Yes] = [[0.4,0.2],[0.6,0.8]]
      B.s: bool[No, Yes] = [[0.5],[0.5]]
      B.c(s): num[0 - 3, 3, 3 - 10] = [[0.4,0.2],[0.2,0.1],[0.4,0.7]]
      B.e(c): bool[No, Yes] = [[0.4,0.2,0.5],[0.6,0.8,0.5]]
      C.c: num[0 - 3, 3, 3 - 10] = [[0.4],[0],[0.6]]
      D.c: num[0 - 3, 3 - 10] = [[0.5],[0.5]]
      D.e(c): num = Normal(c, 100)
      see A.c = 3 or 8 or 1
      see B.c = 3 or 8
      see C.c = 3 or 8
      see D.c = 3 or 8 or 1`,
    truth: {
      'A.s: No': 0.4638,
      'A.c: 0 - 3': 0.1704,
      'B.s: No': 0.6667,
      'B.c': 3,
      'C.c': 8,
      'D.c: 0 - 3': 0.5385,
    },
  },
  'one of several values found of what is calculated': {
    text: `A.a: num = Normal(2, 1)
      A.b(a): num = Arithmetic(2 * a)
      B.b: num = Normal(14, 9)
      C.b: num[12 - 15, 15 - 30] = Normal(0, 1)
      D.a: num = Normal(0, 1)
      D.b(a): num = Arithmetic(sqrt(a))
      B.b -> C.b MarginalForward
      see A.b = 3 or 5 by 0.5
      see C.b = 12.84 or 17.43
      see D.b = 1 or 1.2`,
    truth: { 'A.b': 3.6667, 'A.a': 1.8333, 'C.b: 12 - 15': 0.641, 'D.a': 1.181 },
  },
  'ranges found of a count from another engine, which overlap': {
    text: `A.a: int = Binomial(10, 0.5)
      B.a: int = Poisson(2)
      A.a -> B.a MarginalForward
      use A dd
      see B.a = {"min": 4, "max": 5} or {"min": 4, "max": 6} by 0.4`,
    truth: { 'B.a': 4.7126 },
  },
  'a state found that is next to impossible': {
    text: `A.a: num[-Infinity - 0, 0 - 100, 100 - Infinity] = Normal(50, 4)
      A.b(a): num = Arithmetic(a)
      see A.a = 100 - Infinity`,
    truth: { 'A.b': 100.08 },
  },
  'a rare range found, without an end, below a cause': {
    text: `A.s: bool[No, Yes] = [[0.9],[0.1]]
      A.a(s): num[0 - 100, 100 - 200, 200 - Infinity] = Exponential(0.05) | Exponential(0.04)
      A.b(a): num = Arithmetic(a)
      see A.a = 200 - Infinity`,
    truth: { 'A.s: Yes': 0.4508, 'A.a': 222.25, 'A.b': 222.25 },
  },
  'a range without an end that a rare cause alone makes huge': {
    text: `A.s: bool[No, Yes] = [[0.9999],[0.0001]]
      A.a(s): num[-Infinity - 0, 0 - 200, 200 - Infinity] = Normal(50, 10000) | Normal(1000000, 2500)`,
    truth: { 'A.a': 150 },
  },
  'a rare range found below ranges': {
    text: `A.m: num[20 - 22, 22 - 25] = Uniform(20, 25)
      A.a(m): num[0 - 100, 100 - 200, 200 - Infinity] = Exponential(1 / m)
      A.b(a): num = Arithmetic(a)
      see A.a = 200 - Infinity`,
    truth: { 'A.a': 223.2, 'A.b': 223.2 },
  },
  'a finding on ranges that are one with a number': {
    text: `A.a: num = Normal(3, 4)
      B.b: ${RANGES} = [[0.3],[0.3],[0.4]]
      B.c(b): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      A.a -> B.b Marginals
      see B.b = 2.5 - 5`,
    truth: { 'B.c: Yes': 0.5, 'A.a': 3.6035 },
    alone: true,
  },
  'two inputs of one source, a rare state found': {
    text: `A.a: bool[No, Yes] = [[0.9],[0.1]]
      A.n(a): num = Normal(0, 1) | Normal(10, 1)
      B.n: num = Normal(3, 1)
      B.a: bool[No, Yes] = [[0.5],[0.5]]
      B.e(n): num = Normal(n, 9)
      A.n -> B.n MarginalForward
      A.a -> B.a MarginalForward
      see B.a = Yes
      see B.e = 3`,
    truth: { 'B.n': 9.3 },
    alone: true,
  },
  'a rare state found of a source whose readers meet again': {
    text: `A.a: bool[No, Yes] = [[0.9],[0.1]]
      A.b: num = Normal(3, 1)
      B.a: bool[No, Yes] = [[0.5],[0.5]]
      B.c: num = Normal(5, 1)
      C.b: num = Normal(0, 1)
      C.c: num = Normal(0, 1)
      A.a -> B.a MarginalForward
      A.b -> C.b MarginalForward
      B.c -> C.c MarginalForward
      see B.a = Yes`,
    truth: { 'A.a: Yes': 0.1, 'C.b': 3, 'C.c': 5 },
  },
  'a source that is read beside its own reader': {
    text: `A.a: bool[No, Yes] = [[0.5],[0.5]]
      A.n(a): num = Normal(0, 1) | Normal(10, 1)
      B.a: bool[No, Yes] = [[0.5],[0.5]]
      B.n: num = Normal(0, 1)
      C.u: num = Normal(0, 1)
      C.v: num = Normal(0, 1)
      C.off(u,v): num = Arithmetic(u - v)
      D.r: ${RANGES} = [[0.3],[0.3],[0.4]]
      E.r: ${RANGES} = [[0.3],[0.3],[0.4]]
      E.n(r): num = Arithmetic(r)
      F.r: ${RANGES} = [[0.3],[0.3],[0.4]]
      F.n: num = Normal(0, 1)
      F.off(r,n): num = Arithmetic(n - r)
      F.gap(r): num[0 - 3, 5 - 20] = Normal(r, 1)
      A.a -> B.a MarginalForward
      A.n -> B.n MarginalForward
      B.n -> C.u MarginalForward
      A.n -> C.v MarginalForward
      D.r -> E.r MarginalForward
      D.r -> F.r MarginalForward
      E.n -> F.n MarginalForward
      see B.a = Yes`,
    truth: { 'C.u': 10, 'C.off sd': 5.196, 'F.off sd': 0 },
    alone: true,
  },
  'what is set and what number is known, which holds for every event': {
    text: `A.fails: bool[No, Yes] = [[0.9],[0.1]]
      A.failures(fails): int = CountTrue(10, fails, "Yes")
      A.loss: num = Exponential(0.1)
      A.losses(loss): num = nFold(loss, 5)
      A.cost: num = Normal(5, 1)
      A.costs(cost): num = nFold(cost, 4)
      set A.fails = Yes
      set A.loss = 2
      see A.cost = 3`,
    truth: { 'A.failures': 10, 'A.losses': 10, 'A.costs': 12 },
    alone: true,
  },
  'a source read at first and second hand': {
    text: `A.a: bool[No, Yes] = [[0.5],[0.5]]
      B.a: bool[No, Yes] = [[0.5],[0.5]]
      B.b(a): num = Normal(0, 1) | Normal(10, 1)
      B.d(a): bool[No, Yes] = [[0.9,0.1],[0.1,0.9]]
      C.a: bool[No, Yes] = [[0.5],[0.5]]
      C.b: num = Normal(0, 1)
      C.c(a,b): num = Arithmetic(b) | Arithmetic(-b)
      D.a: bool[No, Yes] = [[0.5],[0.5]]
      D.d: bool[No, Yes] = [[0.5],[0.5]]
      D.e(a,d): bool[No, Yes] = Comparative(xor(a, d))
      A.a -> B.a MarginalForward
      A.a -> C.a MarginalForward
      B.b -> C.b MarginalForward
      A.a -> D.a MarginalForward
      B.d -> D.d MarginalForward`,
    truth: { 'C.c': -5, 'C.c sd': 5.099, 'D.e: Yes': 0.1 },
    alone: true,
  },
  'draws that belong together, beside a rare event': {
    text: `A.a: num = Normal(0, 1)
      B.a: num = Normal(0, 1)
      B.high(a): bool[No, Yes] = Comparative(if(a > 0, "Yes", "No"))
      B.fire(high): bool[No, Yes] = [[0.9999,0.9998],[0.0001,0.0002]]
      B.flood: bool[No, Yes] = [[0.9999],[0.0001]]
      B.loss(flood,a): num = Arithmetic(if(flood, a * a, 0))
      B.b(a): num = Arithmetic(exp(a))
      C.a: num = Normal(0, 1)
      C.b: num = Normal(0, 1)
      C.rest(a,b): num = Arithmetic(b - exp(a))
      A.a -> B.a MarginalForward
      A.a -> C.a MarginalForward
      B.b -> C.b MarginalForward`,
    truth: { 'C.rest sd': 0 },
    alone: true,
  },
  'units that seldom fail, as another network tells': {
    text: `A.fails: bool[No, Yes] = [[0.9995],[0.0005]]
      B.fails: bool[No, Yes] = [[0.5],[0.5]]
      B.repair: num = LogNormal(1, 1)
      B.one(fails,repair): num = Arithmetic(if(fails, repair * repair, 0))
      B.failures(fails): int = CountTrue(4000, fails, "Yes")
      A.fails -> B.fails MarginalForward`,
    truth: { 'B.failures': 2 },
    alone: true,
  },
  'what is paid of losses that another network tells': {
    text: `A.loss: num = Exponential(0.1)
      A.n: int = Poisson(2)
      B.loss: num = Normal(0, 1)
      B.n: int = Poisson(1)
      B.paid(loss): num = Arithmetic(layer(loss, 10, 30))
      B.all(loss,n): num = CompoundSum(loss, n)
      B.allPaid(paid,n): num = CompoundSum(paid, n)
      B.net(all,allPaid): num = Arithmetic(all - allPaid)
      A.loss -> B.loss MarginalForward
      A.n -> B.n MarginalForward`,
    truth: { 'B.allPaid': 6.991, 'B.net': 13.009, 'B.net sd': 10.97 },
    alone: true,
  },
  'a number that a link passes, with a range found of it': {
    text: `A.a: num = Normal(10, 4)
      B.b: num = Normal(0, 1)
      B.c(b): num = Normal(2 * b, 1)
      A.a -> B.b Mean
      see B.b = {"max": 20}`,
    truth: { 'B.b': 10, 'B.c': 20 },
  },
  'what is found of a number that a link passes: a rare range, and a single value beside a density': {
    text: `A.a: num = Exponential(1)
      B.a: num = Normal(0, 1)
      C.s: bool[No, Yes] = [[0.5],[0.5]]
      C.a(s): num = Arithmetic(7) | Uniform(0, 1)
      D.a: num = Normal(0, 1)
      A.a -> B.a MarginalForward
      C.a -> D.a MarginalForward
      see B.a = {"min": 40}
      see D.a = 7`,
    truth: { 'B.a': 41, 'D.a': 7 },
    alone: true,
  },
  'sums of a number that a link passes, and of ranges that others read too': {
    text: `A.a: num = Normal(10, 4)
      A.r: num[0 - 2, 2 - 4, 4 - 6] = [[0.3],[0.3],[0.4]]
      A.o(r): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      B.b: num = Normal(0, 1)
      B.n: int = Poisson(3)
      B.d(b,n): num = CompoundSum(b, n)
      C.r: num = Normal(0, 1)
      C.s(r): num = nFold(r, 4)
      A.a -> B.b Mean
      A.r -> C.r Marginals`,
    truth: { 'B.d': 30, 'B.d sd': 17.32, 'C.s': 12.8, 'C.s sd': 3.525 },
    alone: true,
  },
  'a count that was observed, in the states that a node begins with': {
    text: `A.attack: bool[No, Yes] = [[0.9],[0.1]]
      A.messages(attack): int[-Infinity - -1, 0, 1 - Infinity] = Poisson(2) | Poisson(8)
      see A.messages = 7`,
    truth: { 'A.attack: Yes': 0.8187, 'A.messages': 7, 'A.messages: 1 - Infinity': 1 },
  },
  'a precise reading of a level in wide ranges, beside a node that has nothing to do with it': {
    text: `A.level: num[0 - 2, 2 - 4, 4 - 6, 6 - 10] = TNormal(4, 4, 0, 10)
      A.gauge(level): num = Normal(level, 0.04)
      A.shift: bool[No, Yes] = [[0.5],[0.5]]
      A.load(shift): num[0 - 50, 50 - 100] = TNormal(40, 100, 0, 100) | TNormal(70, 100, 0, 100)
      see A.gauge = 3.8`,
    truth: { 'A.level': 3.802, 'A.level sd': 0.199, 'A.load': 55 },
  },
  'a cost found below a count in ranges': {
    text: `A.n: int[0, 1 - 3, 4 - 8, 9 - Infinity] = Poisson(5.2)
      A.cost(n): num = Normal(1.8 * n, 2.4)
      see A.cost = 14.7`,
    truth: { 'A.n': 7.82, 'A.n sd': 0.826 },
  },
  'what laws say within closed states, with tables below': {
    text: `A.beta: num[0 - 0.5, 0.5 - 1] = Beta(2, 5)
      A.above(beta): bool[No, Yes] = [[0.9,0.1],[0.1,0.9]]
      A.pieces: num[0 - 3, 3 - 6] = Histogram(0, 2, 5, 9, 0.2, 0.5, 0.3)
      A.far: num[0 - 3, 3 - 6] = Uniform(10, 20)
      A.own: num[0 - 3, 3 - 6, 6 - 9] = Normal(5, 9, 1, 5)
      A.told(own): bool[No, Yes] = [[1,1,0],[0,0,1]]
      A.whole: int[-Infinity - -1, 0, 1 - Infinity] = Uniform(1, 6)
      A.some(whole): bool[No, Yes] = [[1,1,0],[0,0,1]]`,
    truth: {
      'A.beta: 0.5 - 1': 0.1094,
      'A.above: Yes': 0.1875,
      'A.pieces': 3.048,
      'A.far': 6,
      'A.own': 3.276,
      'A.told: Yes': 0,
      'A.whole': 3.5,
      'A.some: Yes': 1,
    },
  },
  'a typed table that another network reads in other ranges': {
    text: `A.a: num[0 - 5, 5 - 10] = [[0.2],[0.8]]
      B.b: num[0 - 2, 2 - 10] = Uniform(0, 10)
      B.c(b): bool[No, Yes] = [[0.9,0.1],[0.1,0.9]]
      A.a -> B.b Marginals`,
    truth: { 'A.a': 6.5, 'B.b': 6.5, 'B.b: 0 - 2': 0.08, 'B.c: Yes': 0.836 },
  },
  'ranges that were set, and several found with weights': {
    text: `A.wait: num[0 - 10, 10 - 20, 20 - Infinity] = Exponential(0.1)
      A.late(wait): bool[No, Yes] = [[1,0.5,0],[0,0.5,1]]
      A.s: bool[No, Yes] = [[0.3],[0.7]]
      A.a(s): num[-Infinity - 2, 2 - 6, 6 - Infinity] = Normal(1, 4) | Normal(6, 4)
      set A.wait = 0 - 10
      see A.a = 1 - 3 or 5 - 8 by 0.5`,
    truth: { 'A.wait': 5, 'A.late: Yes': 0, 'A.s: No': 0.3161 },
  },
  'levels and truths that stand in another order': {
    text: `A.r: rank[High, Low] = [[0.7],[0.3]]
      B.r: rank[Low, High] = [[0.5],[0.5]]
      C.r: rank[Low, High] = [[0.5],[0.5]]
      A.b: bool[Yes, No] = [[0.7],[0.3]]
      B.b: bool[No, Yes] = [[0.5],[0.5]]
      C.b: bool[False, True] = [[0.5],[0.5]]
      A.r -> B.r Marginals
      A.r -> C.r MarginalForward
      A.b -> B.b MarginalForward
      A.b -> C.b MarginalForward`,
    truth: { 'B.r: High': 0.7, 'C.r: High': 0.7, 'B.b: Yes': 0.7, 'C.b: False': 0.7 },
  },
  'labels that are called differently': {
    text: `A.s: label[dry, wet, storm] = [[0.6],[0.3],[0.1]]
      B.s: label[dry, wet, gale] = [[0.2],[0.3],[0.5]]
      C.s: label[trocken, nass, Sturm] = [[0.2],[0.3],[0.5]]
      A.s -> B.s Marginals
      A.s -> C.s MarginalForward`,
    truth: { 'B.s: gale': 0.1, 'C.s: trocken': 0.6 },
  },
  'whole numbers that are calculated from whole numbers': {
    text: `A.d: int = Uniform(1, 6)
      A.p(d): int = Arithmetic(100 * d)
      A.half(p): int = Arithmetic(p / 8)`,
    truth: { 'A.p': 350, 'A.p sd': 170.78, 'A.p: 200': 1 / 6, 'A.half': 44 },
    alone: true,
  },
  'losses a year in ranges without an end': {
    text: `A.often: ${OPEN} = Gamma(4, 3)
      A.size: ${OPEN} = LogNormal(2, 0.5)
      A.loss(often,size): ${OPEN} = Arithmetic(often * size)
      A.large(loss): bool[No, Yes] = Comparative(if(loss > 200, "Yes", "No"))`,
    truth: { 'A.loss': 100.47, 'A.loss sd': 78.15, 'A.large: Yes': 0.093 },
  },
  'numbers that follow one another in ranges wider than their steps': {
    text: `A.a: num[0 - 20, 20 - 40, 40 - 60, 60 - 80] = Normal(35, 4)
      A.b(a): num[0 - 20, 20 - 40, 40 - 60, 60 - 80] = Normal(a, 4)
      A.c(b): num[0 - 20, 20 - 40, 40 - 60, 60 - 80] = Normal(b, 1)`,
    truth: { 'A.c': 35, 'A.c sd': 3, 'A.c: 40 - 60': 0.0478 },
  },
  'what exceeds a limit of a loss that is rare and normal': {
    text: `A.hit: bool[No, Yes] = [[0.9999],[0.0001]]
      A.loss(hit): num = Arithmetic(0) | Normal(1000000, 100000000)
      A.excess(loss): num = Arithmetic(max(0, loss - 500000))`,
    truth: { 'A.excess': 50 },
    alone: true,
  },
  'a range found together with the value of what reads it': {
    text: `A.a: num[0 - 20, 20 - 40] = Uniform(0, 40)
      A.b(a): num = Arithmetic(a)
      B.a: num[0 - 2, 2 - 4] = [[0.5],[0.5]]
      B.b(a): num = Arithmetic(a)
      see A.a = 20 - 40
      see A.b = 32
      see B.a = 2 - 4
      see B.b = 3.2`,
    truth: { 'A.a': 32, 'B.b': 3.2 },
    alone: true,
  },
  'a value found far from 0, and one that is a certain number or drawn': {
    text: `A.x: num = Normal(1005, 4)
      A.y(x): num = Arithmetic(max(x, 0))
      B.fixed: bool[No, Yes] = [[0.1],[0.9]]
      B.rate(fixed): num = Uniform(0, 100000) | Arithmetic(20000)
      see A.y = 1003
      see B.rate = 20000`,
    truth: { 'A.x': 1003, 'B.fixed: Yes': 1 },
    alone: true,
  },
  'ranges without an end, by the laws of their nodes': {
    text: `A.t: ${OPEN} = Normal(24, 36)
      A.warmer(t): ${OPEN} = Arithmetic(t + 5)
      A.cost(warmer): num = Arithmetic(2 * warmer)
      A.wind: num = Normal(0, 1)
      A.felt(t,wind): num = Arithmetic(t - wind)
      A.n: int[0 - 4, 5 - 9, 10 - Infinity] = Poisson(20)
      A.summer: bool[No, Yes] = [[0.5],[0.5]]
      A.swims(summer): bool[No, Yes] = [[0.95,0.05],[0.05,0.95]]
      A.lake(summer): ${OPEN} = Normal(10, 4) | Normal(30, 4)
      A.storms(summer): int[0 - 4, 5 - Infinity] = Poisson(0.5) | Poisson(3)
      A.damage(storms): num = Arithmetic(10 * storms)
      B.t: num = Normal(0, 1)
      A.t -> B.t MarginalForward
      see A.swims = Yes`,
    truth: {
      'A.t': 24,
      'A.t sd': 6,
      'A.warmer': 29,
      'A.cost': 58,
      'A.felt sd': 6.083,
      'A.n': 20,
      'A.lake': 29,
      'A.damage': 28.75,
      'B.t': 24,
    },
  },
  'closed ranges that are far wider than what lies in them': {
    text: `A.claim: num[0 - 1000, 1000 - 10000, 10000 - 1000000] = LogNormal(8, 1.2)
      A.large(claim): bool[No, Yes] = Comparative(if(claim > 50000, "Yes", "No"))
      A.paid(claim): num = Arithmetic(0.8 * claim)
      A.small: num[0 - 1000, 1000 - 10000, 10000 - 1000000] = LogNormal(5, 1)
      A.n: int[0 - 4, 5 - 1000] = Poisson(5)
      B.paid: num = Normal(0, 1)
      B.known: num = Normal(0, 1)
      C.age: int[0 - 20, 21 - 50, 51 - 110] = Normal(45, 200)
      C.left(age): num[0 - 20, 20 - 50, 50 - 110] = Arithmetic(max(0, 90 - age))
      A.claim -> B.paid MarginalForward
      A.claim -> B.known Mean
      D.claim: num[0 - 1000, 1000 - 10000, 10000 - 1000000] = LogNormal(8, 1.2)
      see C.age = 40
      see D.claim = {"min": 5000, "max": 50000}`,
    truth: {
      'A.claim': 6124,
      'A.large: Yes': 0.0093,
      'A.paid': 4899,
      'A.small': 244.7,
      'A.n': 5,
      'B.paid': 6124,
      'B.known': 6124,
      'C.left': 50,
      'D.claim': 12_370,
    },
  },
  'a range without an end, whose number is known or told of by something beside it': {
    text: `A.a: num = Normal(50, 4)
      B.b: ${OPEN} = Normal(0, 1)
      B.c(b): ${OPEN} = Normal(2 * b, 1)
      C.u: bool[No, Yes] = [[0.5],[0.5]]
      C.b(u): ${OPEN} = Normal(40, 100) | Normal(60, 100)
      C.c(b): ${OPEN} = Normal(2 * b, 1)
      D.u: bool[No, Yes] = [[0.7],[0.3]]
      D.sign(u): bool[No, Yes] = [[0.8,0.4],[0.2,0.6]]
      D.n(u): int[0 - 4, 5 - Infinity] = Poisson(20) | Poisson(3)
      A.a -> B.b Mean
      see C.b = 50
      see D.sign = Yes`,
    truth: { 'B.b': 50, 'B.c': 100, 'C.c': 100, 'D.n': 10.4375 },
  },
  'a range without an end, below two numbers that go together': {
    text: `A.demand: num = Normal(100, 400)
      A.income(demand): num = Normal(10 * demand, 100)
      A.cost(demand): num = Normal(9 * demand, 100)
      A.profit(income,cost): ${OPEN} = Arithmetic(income - cost)
      A.sold: bool[No, Yes] = [[0.5],[0.5]]
      see A.sold = Yes`,
    truth: { 'A.profit': 100, 'A.profit sd': 24.49 },
    alone: true,
  },
  'a number found inside a range, and a part of one': {
    text: `A.c: num[0 - 10, 10 - 50, 50 - 100] = [[0.2],[0.5],[0.3]]
      A.d(c): num = Arithmetic(2 * c)
      A.n: int[0 - 4, 5 - 9] = [[0.5],[0.5]]
      A.m(n): num = Arithmetic(10 * n)
      see A.c = 25
      see A.n = {"min": 3, "max": 7}`,
    truth: { 'A.c': 25, 'A.d': 50, 'A.n': 5, 'A.m': 50 },
  },
  'what has no value': {
    text: `A.c: int = Poisson(1)
      A.share(c): num = Arithmetic(100 / c)
      A.first: num = Exponential(1)
      A.second: num = Exponential(1)
      A.both(first,second): num = Arithmetic(pand(first, second))`,
    truth: { 'A.share': 76.7, 'A.share undefined': 0.3679, 'A.both undefined': 0.5 },
  },
  'a loss of a rare event, its share that is insured, and the sum of two': {
    text: `A.fire: bool[No, Yes] = [[0.9999],[0.0001]]
      A.flood: bool[No, Yes] = [[0.9998],[0.0002]]
      A.burnt(fire): num = Arithmetic(0) | LogNormal(6, 1)
      A.size: num = LogNormal(6, 1)
      A.drowned(flood,size): num = Arithmetic(if(flood, 1000 * size, 0))`,
    truth: { 'A.burnt': 0.066514, 'A.drowned': 133.03 },
    alone: true,
  },
  'a wide range of which a table reads the state, and formulas the number': {
    text: `A.x: num = Normal(0, 4)
      A.y(x): ${OPEN} = Normal(x, 1)
      A.high(y): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      A.paid(y): num = Arithmetic(y - 10) | Arithmetic(y) | Arithmetic(y + 10)
      A.seen(y): num = Normal(y, 1)
      B.x: num = Normal(0, 4)
      B.y(x): ${OPEN} = Normal(x, 0.01)
      B.high(y): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      B.off(x,y): num = Arithmetic(y - x)
      see A.seen = 5`,
    truth: { 'A.x': 3.3333, 'A.y': 4.1667, 'A.paid': 14.15, 'B.off sd': 0.1 },
  },
  'the number in a typed range, of which a value was found': {
    text: `A.b: num[0 - 2, 2 - 4] = [[0.5],[0.5]]
      A.c(b): num = Arithmetic(2 * b)
      see A.c = 6.4`,
    truth: { 'A.b': 3.2, 'A.b: 2 - 4': 1 },
  },
  'whole numbers that are rounded alike': {
    text: `A.x: num = Normal(10, 9)
      A.a(x): int = Arithmetic(x)
      A.b(x): int = Arithmetic(x)
      A.off(a,b): num = Arithmetic(a - b)
      A.same(a,b): bool[No, Yes] = Comparative(if(a == b, "Yes", "No"))`,
    truth: { 'A.off': 0, 'A.off sd': 0, 'A.same: Yes': 1 },
  },
  'a state, and what another network makes of it': {
    text: `A.x: bool[No, Yes] = [[0.5],[0.5]]
      B.x: bool[No, Yes] = [[0.5],[0.5]]
      B.y(x): bool[No, Yes] = [[1,0],[0,1]]
      C.x: bool[No, Yes] = [[0.5],[0.5]]
      C.y: bool[No, Yes] = [[0.5],[0.5]]
      C.off(x,y): num = Arithmetic(if(x == "Yes", 1, 0) - if(y == "Yes", 1, 0))
      A.x -> B.x MarginalForward
      A.x -> C.x MarginalForward
      B.y -> C.y MarginalForward`,
    truth: { 'C.off': 0, 'C.off sd': 0 },
    alone: true,
  },
  'the number in a range, and what is made of it here and elsewhere': {
    text: `A.x: ${OPEN} = Normal(2, 9)
      A.size: num[0 - 2, 2 - 4] = [[0.5],[0.5]]
      A.two(size): num = Arithmetic(2 * size)
      B.x: num = Normal(0, 1)
      B.two(x): num = Arithmetic(2 * x)
      B.size: num[0 - 2, 2 - 4] = [[0.5],[0.5]]
      C.x: num = Normal(0, 1)
      C.two: num = Normal(0, 1)
      C.size: num = Normal(0, 1)
      C.twice: num = Normal(0, 1)
      C.same: num = Normal(0, 1)
      C.off(x,two,size,twice,same): num = Arithmetic(abs(two - 2 * x) + abs(twice - 2 * size) + abs(same - size))
      A.x -> B.x MarginalForward
      A.x -> C.x MarginalForward
      B.two -> C.two MarginalForward
      A.size -> C.size MarginalForward
      A.size -> B.size MarginalForward
      B.size -> C.same MarginalForward
      A.two -> C.twice MarginalForward`,
    truth: { 'C.off': 0, 'C.off sd': 0 },
    alone: true,
  },
  'one range that a network reads twice': {
    text: `A.x: ${RANGES} = [[0.3],[0.5],[0.2]]
      B.a: ${RANGES} = Normal(0, 1)
      B.b: ${RANGES} = Normal(0, 1)
      B.cut: num[0 - 4, 4 - 5] = Normal(0, 1)
      B.off(a,b): num = Arithmetic(abs(a - b))
      B.same(a,b): num[0 - 0.1, 0.1 - 10] = Arithmetic(abs(a - b))
      B.less(a,cut): num = Arithmetic(a - cut)
      A.x -> B.a MarginalForward
      A.x -> B.b MarginalForward
      A.x -> B.cut MarginalForward`,
    truth: { 'B.off': 0, 'B.same: 0 - 0.1': 1, 'B.a': 3.75, 'B.less': 0.5 },
  },
  'rare ranges that a network reads twice': {
    text: `A.x: num[0 - 2, 2 - 4, 4 - 8] = [[0.3],[0.68],[0.02]]
      B.a: num[0 - 2, 2 - 4, 4 - 8] = Normal(0, 1)
      B.b: num[0 - 2, 2 - 4, 4 - 8] = Normal(0, 1)
      B.off(a,b): num = Arithmetic(abs(a - b))
      A.x -> B.a MarginalForward
      A.x -> B.b MarginalForward`,
    truth: { 'B.off': 0, 'B.a: 2 - 4': 0.68, 'B.a: 4 - 8': 0.02 },
  },
  'a number found in a range that was drawn, alone and beside what comes with it': {
    text: `A.u: num = Normal(0, 1)
      A.x(u): ${OPEN} = Arithmetic(9 + 6 * u * u)
      A.z(x): num = Normal(x, 1)
      B.x: ${OPEN} = Normal(0, 1)
      B.twice(x): num = Arithmetic(2 * x)
      C.x: ${OPEN} = Normal(0, 1)
      C.z: num = Normal(0, 1)
      C.off(x,z): num = Arithmetic(z - x)
      A.x -> B.x MarginalForward
      A.x -> C.x MarginalForward
      A.z -> C.z MarginalForward
      see B.x = 12
      see C.x = 12`,
    truth: { 'B.twice': 24, 'C.z': 12, 'C.off': 0 },
    alone: true,
  },
  'whole numbers in ranges that a network reads twice': {
    text: `A.x: int[0 - 4, 5 - 9, 10 - 19] = Binomial(19, 0.4)
      B.a: int[0 - 4, 5 - 9, 10 - 19] = Binomial(19, 0.5)
      B.b: int[0 - 4, 5 - 9, 10 - 19] = Binomial(19, 0.5)
      B.off(a,b): num = Arithmetic(abs(a - b))
      A.x -> B.a MarginalForward
      A.x -> B.b MarginalForward`,
    truth: { 'B.off': 0, 'B.a': 7.6 },
  },
  'a number found below a range from another network': {
    text: `A.x: num[0 - 2, 2 - 4, 4 - 8] = [[0.3],[0.5],[0.2]]
      B.x: num[0 - 2, 2 - 4, 4 - 8] = Normal(0, 1)
      B.y(x): num = Normal(x, 0.25)
      A.x -> B.x MarginalForward
      see B.y = 7`,
    truth: { 'B.x': 6.973, 'B.x sd': 0.472 },
  },
  'a rare part of a range found, beside what comes with it': {
    text: `A.x: ${OPEN} = Normal(0, 1)
      A.y(x): num = Normal(x, 1)
      A.high(x): bool[No, Yes] = Comparative(if(x > 3.5, "Yes", "No"))
      B.x: ${OPEN} = Normal(0, 1)
      B.y: num = Normal(0, 1)
      B.high: bool[No, Yes] = [[0.5],[0.5]]
      B.sum(x,y): num = Arithmetic(x + y)
      A.x -> B.x MarginalForward
      A.y -> B.y MarginalForward
      A.high -> B.high MarginalForward
      see B.x = {"min": 3}`,
    truth: { 'B.x': 3.283, 'B.y': 3.283, 'B.sum': 6.566, 'B.high: Yes': 0.1723, 'A.x': 0 },
    alone: true,
  },
  'how far the later of two lies from what both follow': {
    text: `A.a: num = Normal(0, 100)
      A.u: num = Normal(0, 0.3)
      A.t(a,u): num = Normal(a + u, 1)
      A.s(a,u): num = Normal(a - u, 1)
      A.late(t,s,a): num = Arithmetic(max(t, s) - a)`,
    truth: { 'A.late': 0.7136, 'A.late sd': 0.8892 },
  },
  'what is left of losses beside what was paid of each, whoever else reads one': {
    text: `A.n: int = Poisson(2)
      A.loss: num = Exponential(0.1)
      A.share(loss): num = Arithmetic(0.4 * loss)
      A.gross(loss,n): num = CompoundSum(loss, n)
      A.paid(share,n): num = CompoundSum(share, n)
      A.left(gross,paid): num = Arithmetic(gross - 2.5 * paid)
      A.high(loss): bool[No, Yes] = Comparative(if(loss > 10, "Yes", "No"))`,
    truth: { 'A.left': 0, 'A.left sd': 0 },
    alone: true,
  },
  'a limit that is just met, beside numbers that have a part in common': {
    text: `A.x: int = Uniform(0, 10)
      A.a: num = Normal(3, 1)
      A.y(x,a): num = Arithmetic(a + x)
      A.z(x,y,a): num = Arithmetic(if(x / 10 <= 0.3, y - a, 100))`,
    truth: { 'A.z': 64.18 },
  },
  'a reading that one cause gives for certain': {
    text: `A.stuck: bool[No, Yes] = [[0.99],[0.01]]
      A.level: num = Normal(3, 1)
      A.reading(stuck,level): num = Normal(level, 1) | Arithmetic(2)
      B.none: bool[No, Yes] = [[0.9],[0.1]]
      B.cost(none): num = Normal(1, 4) | Arithmetic(0)
      C.stuck: bool[No, Yes] = [[0.9],[0.1]]
      C.x: num = Normal(1, 4)
      C.shown(stuck,x): num = Arithmetic(max(x, 0)) | Arithmetic(0)
      D.vague: bool[No, Yes] = [[0.5],[0.5]]
      D.x(vague): num = Normal(0, 1) | Normal(0, 100000000000000)
      D.one(x): num = Normal(x, 1)
      D.other(x): num = Normal(x, 1)
      see A.reading = 2
      see B.cost = 0
      see C.shown = 0
      see D.one = 1
      see D.other = 1.5`,
    truth: { 'A.stuck: Yes': 1, 'A.level': 3, 'B.none: Yes': 1, 'C.stuck: Yes': 0.2648, 'D.vague: Yes': 0 },
  },
  'a state found, of a number that may lie between two': {
    text: `A.n: int = Poisson(4)
      A.paid(n): num[0 - 0, 0 - 2.5, 2.5 - 10] = Arithmetic(layer(0.5 + n, 3, 6))
      B.more: bool[No, Yes] = [[0.5],[0.5]]
      B.a(more): num = Arithmetic(0.2) | Arithmetic(0.7)
      B.b(a): num[0 - 0.8, 0.8 - 1] = Arithmetic(a + 0.1)
      B.c(b): num = Normal(b, 1)
      see A.paid = 0 - 2.5
      see B.b = 0 - 0.8`,
    truth: {
      'A.paid: 0 - 0': 0,
      'A.paid: 0 - 2.5': 1,
      'A.paid: 2.5 - 10': 0,
      'A.n': 3.5,
      'B.more: Yes': 0.5,
    },
  },
  'what is summed beside its severity, while others read a part of it': {
    text: `A.n: int = Poisson(3)
      A.x: num = Gamma(2, 1)
      A.part(x): num = Arithmetic(min(x, 3))
      A.above(x,part): num = Arithmetic(x - part)
      A.sum(x,n): num = CompoundSum(x, n)
      A.beyond(above,n): num = CompoundSum(above, n)
      A.reader(part): num = Normal(part, 1)`,
    truth: { 'A.beyond': 0.747, 'A.beyond sd': 1.338 },
    alone: true,
  },
  'numbers found in a typed state, whoever reads them': {
    text: `A.a: num[0 - 10, 10 - 20] = [[0.5],[0.5]]
      B.a: num[0 - 10, 10 - 20] = [[0.5],[0.5]]
      B.b(a): num = Arithmetic(a)
      C.a: num[0 - 100, 100 - 1000] = [[0.4],[0.6]]
      D.a: num[0 - 100, 100 - 1000] = [[0.4],[0.6]]
      D.b(a): num = Arithmetic(a)
      see A.a = {"min": 1, "max": 2} or {"min": 8, "max": 9} by 0.25
      see B.a = {"min": 1, "max": 2} or {"min": 8, "max": 9} by 0.25
      see C.a = 50 or 300
      see D.a = 50 or 300`,
    truth: { 'A.a': 2.9, 'B.b': 2.9, 'C.a': 85.71, 'D.b': 85.71 },
  },
  'numbers found in typed states that links pass on': {
    text: `A.a: num[0 - 2, 2 - 12] = [[0.5],[0.5]]
      B.a: num[0 - 2, 2 - 12] = Normal(0, 1)
      C.a: num[0 - 2, 2 - 12] = Normal(0, 1)
      C.t(a): bool[No, Yes] = [[0.9,0.1],[0.1,0.9]]
      A.a -> B.a MarginalForward
      B.a -> C.a MarginalForward
      see A.a = {"min": 3, "max": 4}`,
    truth: { 'A.a': 3.5, 'B.a': 3.5, 'C.a': 3.5, 'C.a sd': 0.2887, 'C.t: Yes': 0.9 },
  },
  'what a reading tells of where in its typed state a number lies, also behind a link': {
    text: `A.a: num[0 - 10, 10 - 20] = [[0.5],[0.5]]
      A.gauge(a): num = Normal(a, 1)
      B.a: num[0 - 10, 10 - 20] = Normal(0, 1)
      A.a -> B.a MarginalForward
      see A.gauge = 8`,
    truth: { 'A.a': 8, 'B.a': 8, 'B.a sd': 1 },
  },
  'one of two values, beside a state that is a single number': {
    text: `A.a: num[0, 0 - 5, 5 - 20] = [[0.3],[0.3],[0.4]]
      A.b(a): num = Arithmetic(2 * a)
      see A.a = 1 or 4 by 0.5`,
    truth: { 'A.a': 2, 'A.b': 4 },
  },
  'a formula that do() keeps within a state without an end': {
    text: `A.x: num = Uniform(0, 10)
      A.a(x): num[-Infinity - 2, 2 - 4, 4 - Infinity] = Arithmetic(x)
      A.t(a): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      B.x: num = Uniform(0, 10)
      B.a(x): num[-Infinity - 2, 2 - 4, 4 - Infinity] = Arithmetic(x)
      set A.a = -Infinity - 2
      set B.a = -Infinity - 2`,
    truth: { 'A.a: -Infinity - 2': 1, 'A.t: Yes': 0.1, 'A.a': 1.8, 'B.a: -Infinity - 2': 1, 'B.a': 1.8 },
  },
  'a state found that ends at a value which many have': {
    text: `A.x: num = Uniform(4.9, 12)
      A.y: real[0, 5, 10] = [[0.1],[0.8],[0.1]]
      A.a(x,y): num[0 - 2.5, 2.5 - 5, 5 - 10] = Arithmetic(min(x, y))
      see A.a = 2.5 - 5`,
    truth: { 'A.a: 2.5 - 5': 1, 'A.a: 5 - 10': 0, 'A.x': 4.95 },
  },
  'states found far from where a law has its values': {
    text: `A.a: num[0 - 8.5, 8.5 - 20, 20 - 40] = Normal(0, 1)
      see A.a = 8.5 - 20 or 20 - 40`,
    truth: { 'A.a': 8.615, 'A.a median': 8.58 },
  },
  'numbers found far out in typed states, here and behind links': {
    text: `A.a: ${OPEN} = [[0.2],[0.3],[0.5]]
      A.c(a): num = Arithmetic(2 * a)
      A.d: ${OPEN} = [[0.2],[0.3],[0.5]]
      B.a: num = Normal(0, 1)
      B.d: ${OPEN} = [[0.2],[0.3],[0.5]]
      B.e(d): num = Arithmetic(2 * d)
      A.a -> B.a MarginalForward
      A.d -> B.d MarginalForward
      see A.a = 60
      see B.d = 70`,
    truth: { 'A.a': 60, 'A.c': 120, 'B.a': 60, 'B.e': 140 },
  },
  'what is found up to the very number at which a state begins': {
    text: `A.x: num = Normal(5, 4)
      A.a(x): num[0 - 4, 4 - 10] = Arithmetic(min(x, 4))
      A.t(a): bool[No, Yes] = [[0.9,0.1],[0.1,0.9]]
      see A.a = {"max": 4}`,
    truth: { 'A.a: 4 - 10': 0.6915, 'A.t: Yes': 0.6532 },
  },
  'laws that lie outside of their states': {
    text: `A.m: num = Uniform(400, 600)
      A.a(m): num[0 - 3, 3 - 9] = Normal(m, 1)
      A.k: int = Arithmetic(500)
      A.n(k): int[0 - 3, 4 - 9] = Poisson(k)`,
    truth: { 'A.a': 9, 'A.n': 8.982 },
  },
  'whole numbers at the common end of two states': {
    text: `A.a: int[0 - 3, 3 - 6, 6 - Infinity] = Poisson(4)
      A.t(a): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      A.b: int[0, 0 - 3, 3 - Infinity] = Poisson(2)
      A.u(b): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]`,
    truth: { 'A.a: 0 - 3': 0.2381, 'A.t: Yes': 0.4907, 'A.b: 0': 0.1353, 'A.u: Yes': 0.5752 },
  },
};

// Several entries guard against reading two numbers of one origin as if they were independent. In
// 'a source read at first and second hand', C.c is b or -b by the state of a, and b is near 10
// where a is Yes: the mean is 0.5 * 0 - 0.5 * 10 = -5, and the sd the root of 1 + 50 - 25, 5.099.
// Drawn apart, a and b would give a mean of 0. Where a truth is an sd of 0, two ways to one number
// have to agree in each draw.
describe('figures of whole models are right for', () => {
  test.each(Object.keys(KNOWN))('%s', async (name) => {
    const { text, truth, alone } = KNOWN[name];
    // Where alone is absent, one truth has to hold for both engines, particles first; a number
    // that fits just one of them fails the entry.
    for (const particle of alone ? [true] : [true, false]) {
      const { figure } = await calculated(text, particle);
      // The tolerance has a fixed part and one that grows with the truth: 0.0446 may be off by
      // about 0.016, 50 by 0.765. A truth of 0 has the fixed part to go by, as a relative
      // tolerance alone would leave it no room. The message names the engine, since the test's
      // title does not.
      for (const [each, value] of Object.entries(truth))
        expect(Math.abs(figure(each) - value), `${each} ${particle}: ${figure(each)}`).toBeLessThan(
          0.015 + 0.015 * Math.abs(value),
        );
    }
  });
});

// Either finding is possible by itself, with a chance of 0.3 at the source and 0.2 at the reader;
// they exclude each other because B.x is the number of A.x. The calculation must see this over the
// link, with either engine, instead of giving figures for an event that cannot happen.
test.each([true, false])(
  'ranges found here and at their source may contradict (particles: %s)',
  async (particle) => {
    const text = `A.x: num[0 - 2, 2 - 4, 4 - 8] = [[0.3],[0.5],[0.2]]
    A.z(x): num = Normal(x, 1)
    B.x: num[0 - 2, 2 - 4, 4 - 8] = Normal(0, 1)
    B.z: num = Normal(0, 1)
    B.sum(x,z): num = Arithmetic(x + z)
    A.x -> B.x MarginalForward
    A.z -> B.z MarginalForward
    see A.x = 0 - 2
    see B.x = 4 - 8`;
    // The promise goes to expect unresolved, since rejects needs the failure itself, and the await
    // keeps the test from ending before it. The text has to be a part of the message, not the
    // whole of it.
    await expect(calculated(text, particle)).rejects.toThrow('inconsistent');
  },
);

// Labels that are read by labels may differ in name and then go by position, as "trocken" takes
// the chance of "dry" in KNOWN. Here the reader has two states as well but is of another type, so
// position must not count and the reading has to fail.
test.each(['rank[Low, High]', 'real[1, 2]', 'bool[No, Yes]'])(
  'a label is no state of %s, though there are as many',
  async (type) => {
    const text = `A.part: label[good, bad] = [[0.3],[0.7]]
      B.risk: ${type} = [[0.5],[0.5]]
      A.part -> B.risk Marginals`;
    // The message names both nodes without their networks, and the first state that finds no
    // counterpart.
    await expect(calculated(text)).rejects.toThrow(
      '“risk” takes the value of “part”, but has no state “good”.',
    );
  },
);

// The two causes together come with a chance of about 0.0003, so a thousand plain draws would meet
// 0.3 of them on average and mostly none. A good figure has to come from something better than
// counting such draws.
test('a thousand draws tell of events that come once in ten thousand', async () => {
  const { figure } = await calculated(
    `A.fire: bool[No, Yes] = [[0.9999],[0.0001]]
    A.flood: bool[No, Yes] = [[0.9998],[0.0002]]
    A.burnt(fire): num = Arithmetic(0) | LogNormal(6, 1)
    A.drowned(flood): num = Arithmetic(0) | LogNormal(6, 1)
    A.paid(burnt,drowned): num = Arithmetic(burnt + drowned)`,
    true,
    1000,
  );
  const error = figure('A.paid particleSamplingError');
  // 0.19954 is 0.0003 times the mean of LogNormal(6, 1), exp(6.5) = 665.14. The room allowed is
  // four times the reported error, so the error is tested too: if it is far too small, this line
  // fails, and if it is merely large, the next one does.
  expect(Math.abs(figure('A.paid') - 0.19954)).toBeLessThan(4 * error);
  expect(error).toBeLessThan(0.04);
});

// Rareness has to survive a link: C and D read numbers that are 0 in nearly all cases. D gets
// burnt twice, straight from A and doubled by way of C, beside an independent loss from B.
test('networks that read rare losses of others know as much of them', async () => {
  const { figure } = await calculated(
    `A.fire: bool[No, Yes] = [[0.9999],[0.0001]]
      A.size: num = LogNormal(6, 0.3)
      A.burnt(fire,size): num = Arithmetic(if(fire, size, 0))
      B.flood: bool[No, Yes] = [[0.999],[0.001]]
      B.drowned(flood): num = Arithmetic(0) | LogNormal(4, 0.3)
      C.burnt: num = Normal(0, 1)
      C.double(burnt): num = Arithmetic(2 * burnt)
      D.burnt: num = Normal(0, 1)
      D.double: num = Normal(0, 1)
      D.drowned: num = Normal(0, 1)
      D.all(burnt,double,drowned): num = Arithmetic(burnt + double + drowned)
      D.off(burnt,double): num = Arithmetic(double - 2 * burnt)
      A.burnt -> C.burnt MarginalForward
      A.burnt -> D.burnt MarginalForward
      C.double -> D.double MarginalForward
      B.drowned -> D.drowned MarginalForward`,
    true,
    1000,
  );
  // The mean of LogNormal(6, 0.3) is exp(6.045), about 422, and that of LogNormal(4, 0.3) about
  // 57.1. So double is 2 * 0.0001 * 422 = 0.0844, and all is 0.0422 + 0.0844 + 0.001 * 57.1 =
  // 0.1837.
  for (const [name, truth] of [
    ['C.double', 0.0844],
    ['D.all', 0.1837],
  ] as const) {
    const error = figure(`${name} particleSamplingError`);
    expect(Math.abs(figure(name) - truth)).toBeLessThan(4 * error);
    // This bound keeps the check above from being passed by a figure that knows nothing, such as a
    // mean of 0 with a huge error.
    expect(error).toBeLessThan(0.3 * truth);
  }
  // Exactly 0 and not merely near it: doubling loses nothing in floating point, so the difference
  // vanishes in each draw if both numbers come from the same one. A single draw in which they part
  // would give an sd above 0.
  expect(figure('D.off sd')).toBe(0);
});

// A row has a line added to the model, then the means of D.others and D.all. Fire and flood cost
// 57.1 on average, with chances of 0.001 and 0.002: all is 0.0571 + 0.1142 = 0.1713, and others,
// less the flood, 0.0571. Setting C.drowned to 0 takes the flood from the total but not from what
// D reads of B, hence 0.0571 - 0.1142. Given that the total is above 0, it is 0.1713 / 0.002998 =
// 57.1, of which the fire has about a third.
test.each([
  ['', 0.0571, 0.1713],
  ['set C.drowned = 0', -0.0571, 0.0571],
  ['see D.high = Yes', 18.97, 57.1],
])('a total stands beside its rare parts: %s', async (known, others, all) => {
  // D gets the total by way of C and one of its parts from B itself. If the two were not of one
  // draw, finding the total above 0 would leave drowned at 0.1142, and others would come out near
  // 57 instead of 19.
  const { figure } = await calculated(
    `A.fire: bool[No, Yes] = [[0.999],[0.001]]
      A.burnt(fire): num = Arithmetic(0) | LogNormal(4, 0.3)
      B.flood: bool[No, Yes] = [[0.998],[0.002]]
      B.drowned(flood): num = Arithmetic(0) | LogNormal(4, 0.3)
      C.burnt: num = Normal(0, 1)
      C.drowned: num = Normal(0, 1)
      C.all(burnt,drowned): num = Arithmetic(burnt + drowned)
      D.all: num = Normal(0, 1)
      D.drowned: num = Normal(0, 1)
      D.others(all,drowned): num = Arithmetic(all - drowned)
      D.high(all): bool[No, Yes] = Comparative(if(all > 0, "Yes", "No"))
      A.burnt -> C.burnt MarginalForward
      B.drowned -> C.drowned MarginalForward
      C.all -> D.all MarginalForward
      B.drowned -> D.drowned MarginalForward
      ${known}`,
    true,
    4000,
  );
  for (const [name, truth] of [
    ['D.others', others],
    ['D.all', all],
  ] as const) {
    const error = figure(`${name} particleSamplingError`);
    expect(Math.abs(figure(name) - truth)).toBeLessThan(4 * error);
    // The truth can be negative here, so the bound goes by its size.
    expect(error).toBeLessThan(0.2 * Math.abs(truth));
  }
});

test.each([true, false])(
  'a rare loss over a One-way link, above a typed table (particles: %s)',
  async (particle) => {
    // Triangle(1, 4, 2) and Triangle(10, 40, 20) have the means 7/3 and 70/3, with the product
    // 54.44. A fire makes the loss a hundred times as large, so its mean is 0.98 * 54.44 + 0.02 *
    // 5444 = 162.2, and total is 1.2 times that, 194.7. About two thirds of it come from the 2
    // percent with a fire and lie in the range without an end, of which the table of delay reads
    // just the state.
    const { figure } = await calculated(
      `A.fire: bool[No, Yes] = [[0.98],[0.02]]
      A.days: num = Triangle(1, 4, 2)
      A.rate: num = Triangle(10, 40, 20)
      A.loss(fire,days,rate): num = Arithmetic(days * rate) | Arithmetic(days * rate * 100)
      B.loss: num = Normal(0, 1)
      B.total(loss): num[-Infinity - -1, -1 - 1, 1 - Infinity] = Arithmetic(1.2 * loss)
      B.delay(total): bool[No, Yes] = [[1,1,0.5],[0,0,0.5]]
      A.loss -> B.loss MarginalForward`,
      particle,
      1000,
    );
    // With dynamic discretisation no sampling error is read; 1 is taken instead, which lets the
    // figure be off by 4, about 2 percent. The last bound then says something for particles alone.
    const error = particle ? figure('B.total particleSamplingError') : 1;
    expect(Math.abs(figure('B.total') - 194.7)).toBeLessThan(4 * error);
    expect(error).toBeLessThan(15);
  },
);

describe('a narrow finding below several nodes of one source, by a thousand draws', () => {
  // The total of 3000 is 100 + 50 * heat + 200 * n, so heat is 58 - 4 * n: 30 with 7 stops, 26
  // with 8, 22 with 9. hot begins above 25, so warm is Yes for up to 8 stops. Weighing these pairs
  // by the law of heat and the Poisson of stops gives Yes 0.724 and about 8 stops. B reads cost, n
  // and warm over three links, yet all three go back to heat, so it must get them from the same
  // draws.
  const calculatedWith = (found: string) =>
    calculated(
      `A.heat: ${OPEN} = Normal(20, 25)
      A.stops(heat): int[0, 1 - 5, 6 - Infinity] = Poisson(0.2 * max(heat, 0))
      A.repair(heat): ${OPEN} = Arithmetic(100 + 50 * heat)
      A.hot(heat): bool[No, Yes] = Comparative(if(heat > 25, "Yes", "No"))
      B.apart: ${OPEN} = Gamma(2, 1)
      B.sum(apart): ${OPEN} = Gamma(apart, 1)
      C.warm: bool[No, Yes] = [[0.5],[0.5]]
      B.warm -> C.warm MarginalForward
      B.cost: ${OPEN} = Normal(0, 1)
      B.n: int[0, 1 - 5, 6 - Infinity] = Poisson(1)
      B.warm: bool[No, Yes] = [[0.5],[0.5]]
      B.total(cost,n): ${OPEN} = Arithmetic(cost + 200 * n)
      A.repair -> B.cost MarginalForward
      A.stops -> B.n MarginalForward
      A.hot -> B.warm MarginalForward
      see B.total = ${found}`,
      true,
      1000,
    );

  // One truth serves all three findings: for a given number of stops, a range of 20 lets heat move
  // by just 0.4 and one of 10 by 0.2, which does not carry 26 or 22 across the limit of 25.
  test.each(['3000', '{"min":2990,"max":3010}', '{"min":2995,"max":3005}'])('%s', async (found) => {
    const { figure, results, warnings } = await calculatedWith(found);
    // Both B and C have a node called warm, and find takes the one that comes first. Its two
    // states have chances that add up to 1, so the error at index 0, that of No, is the error of
    // Yes as well.
    const { stateSamplingErrors } = results.find(({ node }) => node === 'warm')!.summaryStatistics!;
    expect(Math.abs(figure('B.warm: Yes') - 0.724)).toBeLessThan(4 * stateSamplingErrors![0]);
    expect(stateSamplingErrors![0]).toBeLessThan(0.08);
    expect(figure('B.n')).toBeCloseTo(8, 0);
    // A keeps the mean of its own law, though 26 is the likeliest heat behind the finding: what is
    // found in B is not passed back over a MarginalForward link. The comparison allows 0.005,
    // while a mean of a thousand plain draws with an sd of 5 would be off by about 0.16.
    expect(figure('A.heat')).toBeCloseTo(20);
    expect(warnings).toBeUndefined();
  });

  // The range is 0.08 wide, less than a hundredth of the narrowest one above, so the few draws
  // that agree say little about warm. That has to show in both networks that have the node.
  test('has a wide error where hardly a draw agrees with it, and a warning', async () => {
    const { figure, results, warnings } = await calculatedWith('{"min":2999.96,"max":3000.04}');
    for (const { summaryStatistics } of results.filter(({ node }) => node === 'warm')) {
      // Either figure may be absent and then counts as no error. With neither, the maximum is 0
      // and the expectation fails, so a result that keeps silent about its doubt does not pass.
      const { stateSamplingErrors = [], unresolvedState } = summaryStatistics!;
      expect(Math.max(...stateSamplingErrors, unresolvedState?.bound ?? 0)).toBeGreaterThan(0.15);
    }
    // sum hangs on apart, which shares nothing with the total that was found. The scarcity of
    // draws that agree must not spoil its error.
    expect(figure('B.sum particleSamplingError')).toBeLessThan(0.15);
    expect(warnings).toEqual([expect.stringContaining('agrees with only about')]);
  });

  // At a width of 0.001 no draw is left, yet the event can happen. The message must therefore
  // differ from the "inconsistent" that findings get when they exclude each other.
  test('is told to be improbable, not impossible, where no draw agrees with it', async () => {
    await expect(calculatedWith('{"min":2999.999,"max":3000}')).rejects.toThrow('too improbable');
  });
});

// Two things are scarce at once: draws that meet the narrow range of cost in B and, among these,
// the one in about 25 whose heat is above 31, which is what the finding in C asks for. Draws that
// suffice for the first finding may be far too few for both.
test('a rare state found behind a narrow finding rests on enough draws, too', async () => {
  const { figure } = await calculated(
    `A.heat: num = Normal(20, 25)
    A.stops(heat): int = Poisson(0.2 * max(heat, 0))
    A.hot(heat): bool[No, Yes] = Comparative(if(heat > 31, "Yes", "No"))
    B.heat: num = Normal(0, 1)
    B.stops: int = Poisson(1)
    B.hot: bool[No, Yes] = [[0.5],[0.5]]
    B.cost(heat,stops): num = Arithmetic(100 + 50 * heat + 200 * stops)
    C.heat: num = Normal(0, 1)
    C.hot: bool[No, Yes] = [[0.5],[0.5]]
    A.heat -> B.heat MarginalForward
    A.stops -> B.stops MarginalForward
    A.hot -> B.hot MarginalForward
    B.heat -> C.heat MarginalForward
    B.hot -> C.hot MarginalForward
    see B.cost = {"min":2995,"max":3005}
    see C.hot = Yes`,
    true,
    1000,
  );
  // With the cost near 3000, heat is close to 58 - 4 * stops, so above 31 it is 34 with 6 stops
  // or, in about one case of twenty, 38 with 5. That gives a mean of 34.2 and an sd near 0.9.
  // Draws that had met just the first would have an sd below 0.1, so the bound of 0.4 tells that
  // both are there.
  expect(figure('C.heat sd')).toBeGreaterThan(0.4);
  expect(Math.abs(figure('C.heat') - 34.21)).toBeLessThan(4 * figure('C.heat particleSamplingError'));
});

test('draws that a request brings are not made again, however few agree with a finding', async () => {
  // Ninety values from 5 to 34.67 in steps of a third. A row is a draw and holds one number, as
  // the prior below names a single node.
  const values = Array.from({ length: 90 }, (_, i) => [5 + i / 3]);
  // The two runs differ in the finding alone. B has the 90 values of x to go by, however many
  // draws the settings ask for, while apart hangs on v and has nothing to do with x.
  const withFinding = (lines = '') =>
    calculated(
      `A.x: num = Normal(20, 25)
      B.x: num = Normal(0, 1)
      B.y(x): num = Normal(x, 2)
      B.v: num = Normal(0, 1)
      B.apart(v): num = Normal(v^2, 1)
      A.x -> B.x MarginalForward
      ${lines}`,
      true,
      8000,
      { results: [], particlePrior: [{ network: 'A', nodes: ['x'], values }] },
    );
  const [free, found] = [await withFinding(), await withFinding('see B.y = 33')];
  // Equal to the last digit, since nothing about apart has changed and both runs draw alike. Had
  // the finding led to further draws, apart would have been drawn anew with them and its mean
  // would differ.
  expect(found.figure('B.apart')).toBe(free.figure('B.apart'));
  // A few of the 90 explain it.
  expect(found.figure('B.x particleSamplingError')).toBeGreaterThan(0.3);
});

// y is all that B reads of A, and the finding fixes it, so it does not matter how seldom A draws a
// y near 15. Below it, z has the mean 15 and sum the mean of z, by laws that are fully known.
test('a rare number found of all that is read of a source leaves nothing open', async () => {
  const { figure, warnings } = await calculated(
    `A.x: ${OPEN} = Gamma(2, 1)
    A.y(x): ${OPEN} = Gamma(x, 1)
    B.y: ${OPEN} = Normal(0, 1)
    B.z(y): ${OPEN} = Gamma(y, 1)
    B.sum(z): ${OPEN} = Gamma(z, 1)
    A.y -> B.y MarginalForward
    see B.y = 15`,
    true,
    1000,
  );
  expect(figure('B.sum')).toBeCloseTo(15, 0);
  // sum has the variance 15 + 15 = 30, so a thousand useful draws give an error near 0.17. An
  // error of 0.5 would mean that just about 120 of them counted.
  expect(figure('B.sum particleSamplingError')).toBeLessThan(0.5);
  expect(warnings).toBeUndefined();
});

// The law of A.b depends on a, so how likely 1 or 2 is has to be averaged over a at the source,
// while the finding stands in B.
test('several numbers found are as likely where their source is asked for them', async () => {
  const { diagnostics } = await calculated(`A.a: num = Gamma(2, 1)
    A.b(a): num = Gamma(a, 1)
    B.b: num = Normal(0, 1)
    B.c(b): num = Normal(b, 1)
    A.b -> B.b MarginalForward
    see B.b = 1 or 2`);
  // The densities of b at 1 and 2 are about 0.27 and 0.18. With weights of 1 they are added, not
  // averaged: log(0.45) is -0.798. The evidence is read from B, the network in which the finding
  // stands.
  expect(diagnostics!.B.evidence!.log).toBeCloseTo(-0.798, 1);
});

// Twenty causes with a chance of 0.00001 each come to 0.0002 together, so a thousand plain draws
// would hardly meet one. Looking closely at one cause must not cost the others their part in the
// sum.
test('of many rare causes each has its part', async () => {
  const causes = Array.from({ length: 20 }, (_, i) => `c${i}`);
  const nodes = causes.map(
    (cause) => `A.${cause}: bool[No, Yes] = [[0.99999],[0.00001]]
      A.l${cause}(${cause}): num = Arithmetic(0) | LogNormal(10, 0.3)`,
  );
  // Put into the template below as it is, this array becomes "lc0,lc1" and so on, with commas and
  // no blanks, which is the form that modelOf needs for a list of parents.
  const losses = causes.map((cause) => `l${cause}`);
  const { figure } = await calculated(
    `${nodes.join('\n')}
      A.all(${losses}): num = Arithmetic(${losses.join(' + ')})`,
    true,
    1000,
  );
  const error = figure('A.all particleSamplingError');
  // LogNormal(10, 0.3) has the mean exp(10.045), about 23,040; times 0.00001 and twenty causes
  // this is 4.608.
  expect(Math.abs(figure('A.all') - 4.608)).toBeLessThan(4 * error);
  expect(error).toBeLessThan(0.3);
});

// a has a law of its own and may be called exact. Its square is known by draws, and so is the
// share of them in each state; the typed table below inherits that, although its own numbers are
// certain.
test('what only draws tell of the numbers in a state is not called exact', async () => {
  const { results } = await calculated(`A.a: ${OPEN} = Gamma(4, 3)
    A.b(a): ${OPEN} = Arithmetic(a * a)
    A.high(b): bool[No, Yes] = [[1,1,0],[0,0,1]]
    A.c(b): bool[No, Yes] = Comparative(if(b > 100, "Yes", "No"))`);
  const [own, square, typed, reader] = results.map(({ summaryStatistics }) => summaryStatistics!.exact);
  expect([own, square, typed, reader]).toEqual([true, undefined, undefined, undefined]);
});

test('a figure that rests on the guessed width of a range is not called exact', async () => {
  const { results } = await calculated(`A.t: ${OPEN} = [[0.1],[0.2],[0.7]]
    A.cost(t): ${RANGES} = Arithmetic(2 * t)
    A.high(t): bool[No, Yes] = [[1,1,0],[0,0,1]]`);
  const [own, reader, other] = results.map(({ summaryStatistics }) => summaryStatistics!);
  // The first and the last range have no end, and their chances of 0.1 and 0.7 make up the 0.8
  // that rests on a guess. cost calculates with the number in the range and is no more exact than
  // the guess, while high reads which state it is, and that the typed chances settle.
  expect(own).toMatchObject({ guessedWidth: expect.closeTo(0.8) });
  expect([own.exact, reader.exact, other.exact]).toEqual([undefined, undefined, true]);
});

// The two findings that stay exact leave nothing of the open state to guess: 90 is a number, and
// 22 to 23 lies inside the last state. 15 to 25 reaches over the border at 20, so the shares on
// either side depend on how the chance of 0.4 is spread beyond 20, and 22 upwards has no end at
// all.
test.each([
  ['90', true],
  ['{"min": 22, "max": 23}', true],
  ['{"min": 15, "max": 25}', undefined],
  ['{"min": 22}', undefined],
])('what was found in a state without an end is no guess, whoever reads it: %s', async (found, exact) => {
  // alone has no reader and a has one. The same finding on both, and the number made of it in b,
  // must agree on whether they are exact.
  const ranges = 'num[0 - 10, 10 - 20, 20 - Infinity] = [[0.3],[0.3],[0.4]]';
  const { results } = await calculated(`A.alone: ${ranges}
    A.a: ${ranges}
    A.b(a): num = Arithmetic(2 * a)
    see A.alone = ${found}
    see A.a = ${found}`);
  expect(results.map(({ summaryStatistics }) => summaryStatistics!.exact)).toEqual([exact, exact, exact]);
});

test('figures that rest on probabilities that were scaled to add up to 1 are not called exact', async () => {
  const { results } = await calculated(`A.rain: bool[No, Yes] = [[0.7],[0.52]]
    A.wet(rain): bool[No, Yes] = [[0.9,0.2],[0.1,0.8]]
    A.wind: bool[No, Yes] = [[0.7],[0.3]]
    B.wet: bool[No, Yes] = [[3],[1]]
    A.wet -> B.wet MarginalForward`);
  const exact = results.map(({ summaryStatistics }) => summaryStatistics!.exact);
  expect(exact).toEqual([undefined, undefined, true, undefined]);
});

// The formula in C breaks off, and modelOf passes it on as text. A and B are what is asked for, so
// C must neither reject the calculation nor leave a warning, although it reads both of them.
test('an unfinished network that reads others does not stop them', async () => {
  const text = `A.a: num = Normal(3, 1)
    B.a: num = Normal(0, 1)
    C.a: num = Normal(0, 1)
    C.b: num = Normal(0, 1)
    C.c(a,b): num = Arithmetic(a +
    A.a -> B.a MarginalForward
    A.a -> C.a MarginalForward
    B.a -> C.b MarginalForward`;
  const { figure, warnings } = await calculated(text, true, 1000, { networkIds: ['A', 'B'], results: [] });
  // To six digits the mean is that of the law itself; a mean of a thousand plain draws would be
  // off by about 0.03.
  expect([figure('B.a'), warnings]).toEqual([expect.closeTo(3, 6), undefined]);
});

// The model's list of data sets is empty, so there is no “Sites” to be found. B gets a warning
// with the reason, C one that names B as the cause, and A its results. The promise is fulfilled in
// spite of both.
test('a network that cannot be calculated leaves the others their results', async () => {
  const { results, warnings } = await calculated(`A.a: bool[No, Yes] = [[0.3],[0.7]]
    B.u: bool[No, Yes] = [[0.5],[0.5]]
    B.l(u): num = AggregateLoss("Sites", "n", u, "Yes", u)
    C.l: num = Normal(0, 1)
    B.l -> C.l MarginalForward`);
  expect(results.map(({ network }) => network)).toEqual(['A']);
  expect(warnings).toEqual([
    expect.stringMatching(/^“B” could not be calculated\. .*“Sites”/),
    '“C” could not be calculated, as it reads “B”.',
  ]);
});

// What a law puts beyond a node's states is told as a share. LogNormal(8, 1) exceeds 10,000 with a
// chance of 0.11 and 3000 with 0.5; Poisson(4) exceeds 5 with 0.21. Not told are paid, whose last
// state has no end, cut, whose law itself ends at 10, edge, whose last state leaves room above the
// level, and seen, where the finding lies within the states.
test.each([true, false])(
  'a law beyond all states is told, and not called exact (particles: %s)',
  async (particle) => {
    const { results } = await calculated(
      `A.storm: bool[No, Yes] = [[0.9],[0.1]]
    A.size: num = LogNormal(8, 1)
    A.level: num[0 - 1000, 1000 - 5000, 5000 - 10000] = LogNormal(8, 1)
    A.band(size): num[0 - 1000, 1000 - 5000, 5000 - 10000] = Arithmetic(size)
    A.hits: int[0 - 2, 3 - 5] = Poisson(4)
    A.loss(storm): num[0 - 5, 5 - 10] = Normal(5, 1) | Normal(10, 4)
    A.paid(size): num[0 - 5000, 5000 - Infinity] = Arithmetic(size)
    A.edge(level): num[0 - 5000, 5000 - 10100] = Normal(level, 100)
    A.cut: num[0 - 5, 5 - 10] = Normal(100, 25, 0, 10)
    A.seen: num[0 - 5, 5 - 10] = Normal(10, 4)
    B.taken: num[0 - 1000, 1000 - 3000] = Uniform(0, 3000)
    A.size -> B.taken MarginalForward
    see A.seen = 5 - 10
    ${particle ? 'A.sum(size): num[0 - 5000, 5000 - 10000] = CompoundSum(size, 1)' : ''}`,
      particle,
    );
    // Nodes with no share outside fall away here, be it 0 or absent. One decimal tells the shares
    // apart and hides the noise of the draws.
    const told = results.flatMap(({ node, summaryStatistics: { outsideStates, exact } = {} }) =>
      outsideStates ? [[node, exact, Number(outsideStates.toFixed(1))]] : [],
    );
    // loss is told with 0.5, the share beyond 10 under a storm, and not with the 0.05 that this
    // makes over all cases, so the figure is that of the worst case. sum stands before taken,
    // although its line comes last, as it belongs to network A.
    expect(told).toEqual([
      ['level', undefined, 0.1],
      ['band', undefined, 0.1],
      ['hits', undefined, 0.2],
      ['loss', undefined, 0.5],
      ...(particle ? [['sum', undefined, 0.1]] : []),
      ['taken', undefined, 0.5],
    ]);
  },
);

/**
 * Finds a node's statistics by "network.node"; a name without a result throws. exact is given as
 * false where the statistics lack it, but a key that is there with the value undefined would
 * overwrite the false, as the spread comes last.
 */
const errorsOf = (results: NodeResult[], name: string) => {
  const { summaryStatistics = {} } = results.find(({ network, node }) => `${network}.${node}` === name)!;
  return { exact: false, ...summaryStatistics };
};

// hit is drawn, so its chance has an error, and what is calculated from that chance has to carry
// the error on in proportion. 6 * pTrue makes it six times as large, and the factor 1000 in B
// makes it 6000 times, after a Mean link and again after the MarginalForward link to C.
test('a figure is as unsure as what it has read of draws, however often that is passed on', async () => {
  const { results, figure } = await calculated(
    `A.threat: num = Normal(0, 1)
      A.resistance: num = Normal(2, 1)
      A.hit(threat,resistance): bool[False, True] = Comparative(if(threat > resistance, "True", "False"))
      A.events(hit): num = Arithmetic(6 * pTrue(hit))
      A.sure(hit): num = Arithmetic(pTrue(hit) + pFalse(hit))
      B.events: num = Normal(0, 1)
      B.loss(events): num = Normal(1000 * events, 1)
      C.loss: num = Normal(0, 1)
      C.high(loss): bool[No, Yes] = Comparative(if(loss > 0, "Yes", "No"))
      A.events -> B.events Mean
      B.loss -> C.loss MarginalForward`,
    true,
    1000,
  );
  const [, error] = errorsOf(results, 'A.hit').stateSamplingErrors!;
  expect(error).toBeGreaterThan(1e-3);
  expect(errorsOf(results, 'A.events').particleSamplingError! / error).toBeCloseTo(6, 0);
  for (const name of ['B.loss', 'C.loss']) {
    const { exact, particleSamplingError, percentileSamplingErrors } = errorsOf(results, name);
    expect(exact).toBe(false);
    expect(particleSamplingError! / error / 6000).toBeCloseTo(1, 1);
    // loss is a Normal whose centre moves with events while its width stays the same, so an unsure
    // centre shifts the 95th percentile by as much as the mean. Both errors therefore have the
    // factor 6000.
    expect(percentileSamplingErrors!['95'] / error / 6000).toBeCloseTo(1, 1);
  }
  // pTrue and pFalse of one node add up to 1 whatever the draws say, so their errors must cancel
  // instead of adding up. An absent error counts as 0.
  expect(figure('A.sure')).toBeCloseTo(1, 12);
  expect(errorsOf(results, 'A.sure').particleSamplingError ?? 0).toBeCloseTo(0, 12);
});

test('a network calculated from stored results is as unsure as these', async () => {
  const text = `A.x: num = Normal(0, 1)
      A.y: num = Normal(0, 1)
      A.high(x,y): bool[False, True] = Comparative(if(x * y > 0.3, "True", "False"))
      B.high: bool[False, True] = [[0.5],[0.5]]
      B.late(high): bool[False, True] = [[0.8,0.2],[0.2,0.8]]
      A.high -> B.high MarginalForward`;
  const { results } = await calculated(text, true, 1000);
  // The second run calculates B alone and knows A by the results of the first, so the error has to
  // come from what was stored.
  const alone = await calculated(text, true, 1000, { networkIds: ['B'], results });
  const [, error] = errorsOf(results, 'A.high').stateSamplingErrors!;
  const [high, late] = ['B.high', 'B.late'].map((name) => errorsOf(alone.results, name));
  expect([high.exact, late.exact]).toEqual([false, false]);
  expect(high.stateSamplingErrors![1]).toBeCloseTo(error, 10);
  // The chance of late is 0.2 + 0.6 * p for a chance p of high, so the error shrinks to 0.6 of its
  // size. Ten digits can agree since the table adds no error of its own.
  expect(late.stateSamplingErrors![1]).toBeCloseTo(0.6 * error, 10);
});

// In the first model c is k plus noise of variance 1, so c - k has an sd of 1. Read as two
// separate laws they would give nearly 5: k has the variance 143 / 12 = 11.9, counted twice, plus
// 1. In the second, most of l lies in the range without an end, where the chance of the state
// alone does not give the spread.
test.each([
  [
    'two values with a common origin',
    `A.k: int = Uniform(1, 12)
      B.k: int = Uniform(0, 3)
      B.c(k): num = Normal(k, 1)
      C.k: int = Uniform(0, 3)
      C.c: num = Normal(0, 1)
      C.x(k,c): num = Arithmetic(c - k)
      A.k -> B.k MarginalForward
      A.k -> C.k MarginalForward
      B.c -> C.c MarginalForward`,
  ],
  [
    'a range without an end',
    `A.f: ${OPEN} = Gamma(4, 3)
      A.l(f): num[-Infinity - 10, 10 - 20, 20 - Infinity] = Arithmetic(f * f)
      C.x: num = Normal(0, 1)
      A.l -> C.x MarginalForward`,
  ],
])('a network calculated alone reads %s as in the whole model', async (_, text) => {
  const whole = await calculated(text, true, 4000);
  // The whole model has to be run first, as its results are the stored ones here. Dividing the two
  // sds makes the tolerance of 0.05 a relative one.
  const alone = await calculated(text, true, 4000, { networkIds: ['C'], results: whole.results });
  expect(alone.figure('C.x sd') / whole.figure('C.x sd')).toBeCloseTo(1, 1);
});

// C reads x from A, and from B a y that follows x. As two separate laws they would differ with an
// sd of 1.42, the root of 1 + 1.01; as a value and its own reading they differ by 0.1, the root of
// the variance 0.01.
test('what is read of stored results by two ways is one value', async () => {
  const text = `A.x: num = Normal(0, 1)
    B.x: num = Normal(0, 1)
    B.y(x): num = Normal(x, 0.01)
    C.x: num = Normal(0, 1)
    C.y: num = Normal(0, 1)
    C.off(x,y): num = Arithmetic(y - x)
    A.x -> B.x MarginalForward
    A.x -> C.x MarginalForward
    B.y -> C.y MarginalForward`;
  const { results } = await calculated(text, true, 1000);
  const stored = { networkIds: ['C'], results, storedOnly: ['A'] };
  const { figure } = await calculated(text, true, 1000, stored);
  expect(figure('C.off sd')).toBeCloseTo(0.1, 2);
});

// C reads k straight from A and, by way of B, as a part of c. Where the engine of A draws, A is
// solved again along with B, so that both ways can meet in one draw. With dynamic discretisation B
// and C are enough.
test.each([
  ['particle', ['A', 'B', 'C']],
  ['dd', ['B', 'C']],
])(
  'a network calculated alone has a common origin calculated again that is drawn: %s',
  async (engine, again) => {
    const text = `A.k: num = Gamma(2, 3)
    B.k: num = Normal(0, 1)
    B.c(k): num = Normal(k, 1)
    C.k: num = Normal(0, 1)
    C.c: num = Normal(0, 1)
    A.k -> B.k MarginalForward
    A.k -> C.k MarginalForward
    B.c -> C.c MarginalForward
    use A ${engine}
    use B ${engine}`;
    const { results } = await calculated(text, true, 1000);
    // The text is parsed a second time, as calculated keeps its model and case to itself. The plan
    // is then asked for directly, since the results would not show which networks were solved for
    // them.
    const { model, data } = modelOf(text);
    const request = { token: 'm', particle: true, networkIds: ['C'] };
    const known = engineModelOf(model, true);
    const { places } = planOf({ model: known, request, data: { ...data, results } });
    // A place is an index into the groups, and a group holds indices into the networks, so two
    // lookups lead to the ids. toEqual checks the order too: sources stand before their readers.
    const solved = places.flatMap((place) => known.groups[place].networks.map((i) => known.networks[i].id));
    expect(solved).toEqual(again);
  },
);

test('errors go along with what lies in a state, and through dynamic discretisation', async () => {
  // Several chains start at one drawn chance, that of A.high. cost is 100 times this chance plus
  // noise, in closed ranges, and goes on to B. C takes the chance through dynamic discretisation
  // and must still hand its error to D. E to G does the same for a number, the square of a loss
  // that is now and then near 50.
  const { results } = await calculated(
    `A.x: num = Normal(0, 1)
      A.y: num = Normal(0, 1)
      A.high(x,y): bool[False, True] = Comparative(if(x * y > 0.3, "True", "False"))
      A.cost(high): num[0 - 60, 60 - 65, 65 - 200] = Normal(100 * pTrue(high), 1)
      A.large(cost): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      B.cost: num[0 - 60, 60 - 65, 65 - 200] = Normal(0, 1)
      C.high: bool[False, True] = [[0.5],[0.5]]
      C.late(high): bool[False, True] = [[0.8,0.2],[0.2,0.8]]
      D.late: bool[False, True] = [[0.5],[0.5]]
      A.cost -> B.cost MarginalForward
      A.high -> C.high MarginalForward
      C.late -> D.late MarginalForward
      E.rare: bool[No, Yes] = [[0.99],[0.01]]
      E.loss(rare): num = Normal(0, 1) | Normal(50, 1)
      E.square(loss): num = Arithmetic(loss * loss)
      F.square: num = Normal(0, 1)
      G.square: num = Normal(0, 1)
      E.square -> F.square MarginalForward
      F.square -> G.square Mean
      use C dd
      use F dd`,
    true,
    1000,
  );
  const [, error] = errorsOf(results, 'A.high').stateSamplingErrors!;
  // Dividing by 100, the factor between chance and cost, leaves 1 if the ranges and the link have
  // neither lost the error nor added to it.
  for (const name of ['A.cost', 'B.cost'])
    expect(errorsOf(results, name).particleSamplingError! / error / 100).toBeCloseTo(1, 1);
  const late = errorsOf(results, 'D.late');
  expect(late.exact).toBe(false);
  // 0.6 is the step from 0.2 to 0.8 that high makes in the table of late.
  expect(late.stateSamplingErrors![1] / error / 0.6).toBeCloseTo(1, 1);
  expect(errorsOf(results, 'G.square').particleSamplingError).toBeGreaterThan(0.1);
});

test('what reads figures that are not exact is not called so', async () => {
  const { results } = await calculated(`A.f: ${OPEN} = Gamma(4, 3)
    A.l(f): num[-Infinity - 10, 10 - 20, 20 - Infinity] = Arithmetic(f * f)
    A.typed(l): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
    B.l: num[-Infinity - 10, 10 - 20, 20 - Infinity] = Normal(0, 1)
    B.mean: num = Normal(0, 1)
    C.x: num = Gamma(2, 1.5)
    C.y(x): num = Arithmetic(sqrt(x))
    D.y: num = Normal(0, 1)
    A.l -> B.l MarginalForward
    A.l -> B.mean Mean
    C.y -> D.y Mean
    use C dd`);
  // l is a square in ranges, which B reads both as a law and as a mean, and D.y is the mean of a
  // root that was passed through dynamic discretisation. Both false and undefined will do here; a
  // claim of true fails.
  for (const name of ['A.l', 'B.l', 'B.mean', 'D.y']) expect(errorsOf(results, name).exact).not.toBe(true);
});

// Pareto(5, 1.8) has no finite variance, as its exponent is below 2. A lower bound on net, or the
// state above 9, leaves the tail open, so the reason stays. An upper bound of 400 cuts the tail
// off, and a reading of 9 with a variance of 1 makes large losses unlikely far faster than a
// finite variance needs.
test.each([
  ['a number that it is above', 'see A.net = {"min": 40}', true],
  ['a number that it is below', 'see A.net = {"max": 400}', false],
  ['a state that is likely far out', 'see A.high = Yes', true],
  ['a value beside it', 'see A.known = 9', false],
])(
  'an infinite variance stays so after a finding, unless it rules out the tail: %s',
  async (_, found, stays) => {
    const { results } = await calculated(`A.loss: num = Pareto(5, 1.8)
    A.index: num = Normal(1.1, 0.01)
    A.net(loss,index): num = Arithmetic(loss * index)
    A.high(net): bool[No, Yes] = Comparative(if(net > 9, "Yes", "No"))
    A.known(loss): num = Normal(loss, 1)
    ${found}`);
    // The reason has to be absent once the variance is finite, so one that lingers fails just like
    // one that is missing.
    expect(results.find(({ node }) => node === 'net')!.summaryStatistics!.momentsReason).toBe(
      stays ? 'no finite variance' : undefined,
    );
  },
);

test('a number that is drawn has errors, though tables read its state', async () => {
  // high reads which state cube is in, while read calculates with the number. The second reader is
  // why the number itself matters here and its errors have to be told.
  const { results, figure } = await calculated(
    `A.x: num = Normal(0, 1)
      A.cube(x): num[-Infinity - 0, 0 - 1, 1 - Infinity] = Arithmetic(x * x * x)
      A.high(cube): bool[No, Yes] = [[0.9,0.5,0.1],[0.1,0.5,0.9]]
      A.read(cube): num = Arithmetic(cube * 2)
      see A.high = Yes`,
  );
  const { particleSamplingError, percentileSamplingErrors } = errorsOf(results, 'A.cube');
  // A cube keeps the borders 0 and 1, so x falls into the same states. The parts of the mean of x
  // cubed in them, -0.798, 0.072 and 0.726, weighed with 0.1, 0.5 and 0.9, give 0.6095. The chance
  // of the finding is 0.05 + 0.1707 + 0.1428 = 0.3635, and the quotient is 1.677.
  expect(Math.abs(figure('A.cube') - 1.677)).toBeLessThan(4 * particleSamplingError!);
  expect(particleSamplingError).toBeLessThan(0.1);
  expect(percentileSamplingErrors!['95']).toBeGreaterThan(0.001);
});

// 4 is a state by itself and has the chance 0.6. 3 lies in the range from 0 to 4, where a chance
// of 0.4 is spread over a width of 4, so the density 0.1 counts. In A nothing reads the number, in
// B a formula does, and both must say the same.
test.each([
  ['4', 0.6],
  ['3', 0.1],
])('a finding is as likely whether others read the number or its state: %s', async (found, chance) => {
  const { diagnostics } = await calculated(`A.a: num[0 - 4, 4] = [[0.4],[0.6]]
    B.a: num[0 - 4, 4] = [[0.4],[0.6]]
    B.b(a): num = Arithmetic(a)
    see A.a = ${found}
    see B.a = ${found}`);
  // The evidence is kept as a logarithm for each network; exp turns it back into the chance or the
  // density.
  for (const network of ['A', 'B'])
    expect(Math.exp(diagnostics![network].evidence!.log!), network).toBeCloseTo(chance, 1);
});

test('how likely findings are is as unsure as the numbers that their network has read', async () => {
  // cost reaches B as a bare mean that A has estimated by draws. paid has the variance 4 around
  // it, a law that is itself certain, so what makes the density at 20 unsure is the error of that
  // mean.
  const { results, diagnostics } = await calculated(
    `A.x: num = Normal(0, 1)
      A.y: num = Normal(0, 1)
      A.high(x,y): bool[False, True] = Comparative(if(x * y > 0.3, "True", "False"))
      A.cost(high): num = Arithmetic(100 * pTrue(high))
      B.cost: num = Normal(0, 1)
      B.paid(cost): num = Normal(cost, 4)
      A.cost -> B.cost Mean
      see B.paid = 20`,
    true,
    1000,
  );
  const { particleSamplingError: error, mean } = errorsOf(results, 'A.cost');
  const { evidence, logEvidenceExact } = diagnostics!.B;
  expect([logEvidenceExact, evidence!.exact]).toEqual([false, undefined]);
  // Half the squared distance in standard deviations, so its slope times the error.
  expect(evidence!.se! / ((error! * (mean! - 20)) / 4)).toBeCloseTo(1, 0);
});

test('a number between whose states there are gaps belongs to the number whose state chose its law', async () => {
  // b chooses both laws: below 5, c is near 10 and x with it; from 5 on, c is near 20 and x 100
  // above it. The two humps of x lie 110 apart, which with chances of 0.6288 and 0.3712 gives an
  // sd of 110 * 0.483 = 53.1. If c were drawn without regard to the b that chose its law, x would
  // have humps near 20 and 110 as well.
  const { figure } = await calculated(`
    A.b: int[0 - 4, 5 - Infinity] = Poisson(4)
    A.c(b): num[0 - 12, 15 - 40] = Normal(10, 1) | Normal(20, 1)
    A.x(b,c): num = Normal(c, 1) | Normal(c + 100, 1)`);
  // Five or more come with 0.3712: x is near 10 or near 120.
  expect(figure('A.x sd') / 53.1).toBeCloseTo(1, 2);
});

// Gamma(2, 10) is above 1 with a chance of 0.995, so nearly everything lies in the one state
// without an end. Its chance alone cannot place the 5th and the 95th percentile; these have to
// come from what is known of the numbers within the state.
test('percentiles are those of the number, however wide its states are', async () => {
  for (const particle of [true, false]) {
    const { results } = await calculated(
      'A.a: num[-Infinity - -1, -1 - 1, 1 - Infinity] = Gamma(2, 10)',
      particle,
    );
    // Statistics and bins are both taken from the first result, which is the node itself, as the
    // model has no other.
    const read = (percent: number) =>
      valueAtPercentile(percent, { statistics: results[0].summaryStatistics, bins: numberBins(results[0]) })
        .value;
    // Gamma(2, 1) has its 5 percent point at 0.355 and its 95 percent point at 4.744, both
    // stretched here by the scale of 10. closeTo with 0 digits allows 0.5 either way, for both
    // engines.
    expect([read(5), read(95)]).toEqual([expect.closeTo(3.55, 0), expect.closeTo(47.44, 0)]);
  }
});
