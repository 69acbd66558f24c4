/*
 * Calculates several dynamic networks that read the same source networks, so that they agree on
 * what the sources are. The sources are drawn jointly first, and place i of every array then means
 * the same draw throughout. Each dynamic network gets the sources' values as given and returns a
 * log likelihood for each draw. These logs become weights, the draws are chosen again by weight,
 * and whole runs are made at the chosen ones. With a precision to meet, all of this is repeated
 * with more draws.
 */
import type { CalculationMode, Model, Network, Node, Observation } from '../../common/document/documentTypes';
import type { NodeTable } from '../../common/document/tableTypes';
import type { DbnPrecisionRequest, DbnStepPlan, StepNode } from '../../common/routes/dynamicTypes';
import { type DrawnNode, populationsOf } from '../calculation/populations';
import { calculationGroup } from '../document/calculationGroup';
import { readCase } from '../document/findings';
import { records } from '../document/foreignRecords';
import { withNumberNodes } from '../document/numberNodes';
import { settingOfNumbers } from '../document/numberSetting';
import { preparedGroup } from '../document/preparedGroup';
import { readModel } from '../document/readModel';
import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { noiseOf } from '../particles/noise';
import { emptyDraws } from '../particles/particlePlan';
import { columnsFor, samplingOf, valuesOf } from '../particles/sampling';
import { stepOf } from '../particles/steps';
import { intervalFactor, UPPER_TAIL } from '../results/errors';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';
import { percentileFigures } from '../results/statistics';
import { tailErrors } from '../results/tailErrors';
import { Refusal } from '../work/refusal';
import type { Run } from '../work/taskContext';
import { SEED } from './calculateStep';
import { drawnFigures } from './drawnFigures';
import { follow } from './followers';
import { type Points, priorPoints } from './parameters';
import { resampled } from './particleSteps';
import { type Calculation, likelihoodsOf, pointsAt } from './pointLikelihoods';
import { pathsAt } from './pointPaths';
import { type Paths, stateShares } from './series';
import { type StepModel, stepValueName } from './stepModel';
import { type StepRoute, stepRoute } from './stepRoute';

/** Dynamic networks that read the same ordinary networks step by step. */
export interface SharedRequest {
  /**
   * Findings here weigh the draws for every chain, those that read One-way included.
   */
  hubs: (Pick<Network, 'id' | 'name' | 'nodes' | 'links'> & {
    observations?: Pick<Observation, 'node' | 'entries'>[];
  })[];
  chains: {
    id: string;
    step: DbnStepPlan;
    /** Node → the source and its node that is read at each step. */
    inputs: Record<string, { hub: string; nodes: string[] }>;
    /** Node → the source and its node that is read for the whole run. */
    fixed?: Record<string, { hub: string; node: string }>;
    /**
     * The nodes whose runs are handed out. Names that the model does not have are left out of the
     * answer.
     */
    paths: string[];
    oneWay?: boolean;
  }[];
  hubLinks?: { sourceHub: string; sourceNode: string; targetHub: string; targetNode: string }[];
  /** Joint draws of the sources. */
  outer?: number;
  /** How many values of each source's node are handed out. */
  rows?: number;
  precision?: DbnPrecisionRequest;
  seed?: number;
  calculationMode?: CalculationMode;
}

const OUTER = 1000;

/**
 * Draws the common sources jointly, calculates every dynamic network at each draw, and weighs the draws by what all of
 * them found. A network that reads One-way weighs the draws for itself alone.
 */
export async function calculateShared(request: SharedRequest, calculation: Calculation): Promise<object> {
  const { precision, outer = OUTER } = request;
  const started = performance.now();
  try {
    // Without a precision the first round returns, so the step of the loop never reads a missing
    // one. From 1000 with a maximum of 3000 the counts are 1000, 2000 and 3000.
    for (let count = precision?.start || outer; ; count = Math.min(2 * count, precision!.maxParticles)) {
      const answer = await sharedAt(request, Math.max(1, Math.floor(count)), calculation);
      if (!precision) return answer;
      // The error of a mean against the spread of its node.
      const relCi = 1.645 / Math.sqrt(answer.ess);
      // What the weighted draws are worth decides, not their number: a target of 0.05 needs an ess
      // of about 1083, however many draws that takes.
      const met = relCi <= precision.target;
      if (!met && count < precision.maxParticles) continue;
      const diagnostics = {
        precision: met ? 'met' : 'not reached',
        relCi,
        target: precision.target,
        outer: count,
        particles: count,
        elapsedMs: performance.now() - started,
      };
      return { ...answer, diagnostics };
    }
  } catch (error) {
    // A refusal becomes an answer that the caller can show; any other error goes on up.
    if (error instanceof Refusal) return { refused: error.message };
    throw error;
  }
}

interface Chain {
  request: SharedRequest['chains'][number];
  model: StepModel;
  /** What its route takes; the other nodes only follow from it. */
  core: Pick<StepRoute, 'model' | 'kind'>;
  /**
   * Values of the fixed nodes and of the shared inputs at each draw, before any choice by weight.
   */
  points: Points;
  /**
   * The log likelihood of this network's findings at each draw.
   */
  logs: Float64Array;
}

async function sharedAt(request: SharedRequest, outer: number, calculation: Calculation) {
  const { seed = SEED, calculationMode, rows = outer } = request;
  const key = { seed };
  // Drawn once, before the loop, because all the chains must see the same draws for their logs to
  // be added place by place.
  const sources = drawSources(request, outer, key, calculation);
  const chains: Chain[] = [];
  for (const [place, chain] of records(request.chains).entries()) {
    const plan = withDrawnFixed(withDrawnInputs(chain), chain, sources);
    const route = stepRoute(plan, calculationMode);
    const { model, parameters, core = route } = route;
    // Its place gives each chain random numbers of its own.
    const own = { ...key, node: place };
    // The last argument is true when the prior has exactly one row for each joint draw, as
    // withDrawnFixed makes it.
    const fixed = priorPoints(parameters, outer, own, plan.particlePrior?.draws.length === outer);
    const points = new Map([...fixed, ...inputPoints(chain, model, sources)]);
    // Only the core is needed for the likelihood; the nodes that follow from it come in later, in
    // wholeRuns.
    const logs = await likelihoodsOf(core.model, core.kind.route, own, calculation)(points, outer);
    chains.push({ request: chain, model, core, points, logs });
  }

  // A One-way network has no say in the weights that the sources and the other networks share.
  const together = chains.filter(({ request: { oneWay } }) => !oneWay);
  const joint = weighed([sources.logs, ...together.map(({ logs }) => logs)]);
  const start = randomStream({ ...key, purpose: 1 }).uniform();
  // Places of draws, where one with a large weight stands several times and one with a tiny weight
  // perhaps not at all.
  const chosen = inRandomOrder(resampled(joint.weights, start), key);
  calculation.run.report({ phase: 'smoothing' });
  const answers = chains.map((chain) => {
    const { oneWay, id, paths } = chain.request;
    // A One-way network is weighed by the sources' findings and its own, and not by those of the
    // other networks.
    const own = oneWay ? weighed([sources.logs, chain.logs]) : joint;
    const lineage = oneWay ? inRandomOrder(resampled(own.weights, start), key) : chosen;
    // The points are rearranged by lineage first, so that each run is made at a draw that already
    // agrees with the findings and needs no weight.
    const points = pointsAt(chain.points, lineage);
    const drawn = wholeRuns(chain, points, outer, key, calculation.run);
    // What is fixed for the run has one value in each.
    const fixed = chain.model.slices[0].fixed.map(({ node: { id: name, states } }) => ({
      id: name,
      states,
      values: [valuesOf(points.get(name)!)] as ArrayLike<number>[],
    }));
    const changing = chain.model.changing.map((node, place) => ({ ...node, values: drawn[place] }));
    const all = new Map([...fixed, ...changing].map((node) => [node.id, node]));
    const read = paths.filter((node) => all.has(node));
    const valuesAt = (node: string) => all.get(node)!.values;
    // Values are kept by step and then draw, and are turned here so that each draw has its whole
    // run. The evidence is that of this network once the sources' findings are known. With two
    // draws, source logs of 0 and likelihoods of 0.2 and 0.4, it is log 0.3. The lineage lets a
    // caller match One-way runs to the joint draws.
    return [
      id,
      {
        paths: Object.fromEntries(
          read.map((node) => [
            node,
            Array.from({ length: outer }, (_, draw) => valuesAt(node).map((values) => values[draw])),
          ]),
        ),
        nodes: Object.fromEntries(
          read.map((node) => [node, errorsOf(all.get(node)!.states?.labels, valuesAt(node), own.ess)]),
        ),
        logEvidence: weighed([sources.logs, chain.logs]).logMean - weighed([sources.logs]).logMean,
        ...(oneWay && { oneWay, ess: own.ess, lineage: Array.from(lineage) }),
      },
    ] as const;
  });
  const names = request.hubs.map(({ name }) => name).join(', ');
  // The sources' figures use the joint choice, so the findings of One-way networks do not show in
  // them.
  return {
    chains: Object.fromEntries(answers),
    hubs: Object.fromEntries(
      request.hubs.map(({ id, nodes }) => [
        id,
        Object.fromEntries(
          nodes.map((node) => [node.id, sources.figuresOf(id, node.id, chosen, { rows, ess: joint.ess })]),
        ),
      ]),
    ),
    ess: joint.ess,
    outer,
    method: `${outer} joint draws of ${names}, every dynamic network calculated at each and the draws weighed by what all networks found`,
  };
}

/** A whole run of the network at each of the draws. */
function wholeRuns({ model, core }: Chain, points: Points, count: number, key: RandomKey, run: Run): Paths {
  // Paths of the core come first, as the remaining nodes are drawn from them.
  const paths = pathsAt(core.model, core.kind.route, points, count, key, run);
  return core.model === model ? paths : follow(model, core.model, { paths, points }, key, run).paths;
}

interface Sources {
  /** What the sources' own findings say of each draw. */
  logs: Float64Array;
  /** What a dynamic network's node takes of a source's, draw by draw. */
  valuesRead(reader: Reader, from: SourceNode): ParentColumns;
  figuresOf(hub: string, node: string, chosen: Int32Array, asked: { rows: number; ess: number }): object;
}

interface SourceNode {
  hub: string;
  node: string;
}

type Reader = Pick<StepNode, 'states' | 'nodeType'>;

function nodeOf({ nodes }: DbnStepPlan, id: string): StepNode {
  const node = nodes.find((each) => each.id === id);
  if (!node) throw new Refusal(`The request names “${id}”, which is no node of its dynamic network.`);
  return node;
}

/** A network of nodes that read the sources as those of the dynamic networks do. */
const READERS = 'readers of the common sources';

/** What a reader is called: those alike are one. */
function readerId({ states, nodeType }: Reader, { hub, node }: SourceNode): string {
  // The order of the states counts. Two inputs that read the same node with the same states and
  // type share one reader, and so the same values.
  return JSON.stringify([hub, node, nodeType, states]);
}

function drawSources(
  { hubs, hubLinks = [], chains }: SharedRequest,
  outer: number,
  key: RandomKey,
  { run }: Calculation,
): Sources {
  // The map keeps one entry for each reader id, however many chains, inputs and steps ask for it.
  const readers = new Map(
    records(chains).flatMap(({ step, inputs, fixed = {} }) => {
      const read = [
        ...Object.entries(inputs).flatMap(([id, { hub, nodes }]) => nodes.map((node) => ({ id, hub, node }))),
        ...Object.entries(fixed).map(([id, from]) => ({ id, ...from })),
      ];
      return read.map(({ id, ...from }) => {
        const reader = nodeOf(step, id);
        return [readerId(reader, from), { reader, from }] as const;
      });
    }),
  );
  // One model holds the sources and an added network with a node for each reader. The links into
  // that network turn a source's values into the states or numbers that the reader has, by the
  // same rules as links between ordinary networks.
  const document = {
    id: 'sources',
    networks: [
      ...hubs.map(({ id, name, nodes, links }) => ({ id, name, nodes, links })),
      { id: READERS, name: READERS, nodes: [...readers].map(([id, { reader }]) => readingNode(id, reader)) },
    ],
    links: [
      ...hubLinks.map(({ sourceHub, sourceNode, targetHub, targetNode }) => ({
        sourceNetwork: sourceHub,
        sourceNode,
        targetNetwork: targetHub,
        targetNode,
        type: 'Marginals',
      })),
      ...[...readers].map(([id, { from }]) => ({
        sourceNetwork: from.hub,
        sourceNode: from.node,
        targetNetwork: READERS,
        targetNode: id,
        type: 'Marginals',
      })),
    ],
    settings: { engine: 'particle', particle: { seed: key.seed, crossNetwork: 'combineAll' } },
  } as unknown as Model;
  const model = readModel(document, true);
  // Each finding gets the id of its source, as the case covers several networks at once.
  const observations = hubs.flatMap(({ id, observations: own }) =>
    records(own).map((each) => ({ ...each, network: id })),
  );
  const found = readCase(model, { id: '', observations });
  // Starts at 0, so a draw keeps weight 1 where no source has a finding.
  const logs = new Float64Array(outer);
  const drawn = new Map<string, ReadonlyMap<string, DrawnNode>>();
  model.groups.forEach((each, place) => {
    const [figure] = preparedGroup(model, place).numbers;
    if (figure)
      throw new Refusal(
        `“${figure.target.name}” reads a figure of “${figure.source.name}”, which no single draw of a common source has.`,
      );
    const base = calculationGroup(model, each);
    // Every variable counts as read, because any node's figures may be asked for later.
    const read = new Set(base.variables.map(({ index }) => index));
    const { group } = withNumberNodes(base, { read, fed: new Map() });
    const setting = settingOfNumbers(group, found);
    const sampling = samplingOf({ group, setting, feeds: new Map() });
    // The group's place in the key gives each group other random numbers.
    const draws = emptyDraws(outer, { ...key, group: place }, run.stop);
    for (const variable of group.variables) {
      const step = stepOf(sampling, variable, { known: sampling.known[variable.index] });
      // The column is put in place before the step runs and fills it.
      draws.columns[variable.index] = columnsFor(group, variable, new Float64Array(outer));
      step.run(draws, noiseOf(step, outer, draws.key));
    }
    // Groups are drawn apart but paired by place, so the log weights of draw i add up over them.
    for (let i = 0; i < outer; i++) logs[i] += draws.weight[i];
    const address = { token: '', particle: true, place, setting, count: outer, feeds: new Map() };
    const columns = draws.columns.map(valuesOf);
    const task = { group, setting, feeds: new Map(), count: outer, address };
    for (const [network, { nodes }] of populationsOf(task, { count: outer, columns, replicates: 1 }))
      drawn.set(network, nodes);
  });
  return {
    logs,
    // For a reader with states, the one column serves both as states and as numbers.
    valuesRead(reader, from) {
      const values = drawn.get(READERS)?.get(readerId(reader, from))?.column;
      if (!values)
        throw new Refusal(`A dynamic network reads “${from.node}”, which is no node of its common source.`);
      return reader.states ? { states: values, numbers: values } : { numbers: values };
    },
    figuresOf(hub, id, chosen, { rows, ess }) {
      // Without states the column itself holds the numbers. With states it holds their places, and
      // there are numbers only if the node has them besides.
      const { column, states, numbers = states ? undefined : column } = drawn.get(hub)!.get(id)!;
      // Takes the values in the chosen order, so that equal weights can be used from here on.
      const taken = (values: Float64Array) => Float64Array.from(chosen, (draw) => values[draw]);
      const { type } = hubs
        .find((each) => each.id === hub)!
        .nodes.find((each) => each.id === id)!.configuration;
      return {
        ...(states && shareFigures(states, taken(column), ess)),
        ...(numbers && numberFigures(taken(numbers), { rows, ess, whole: type === 'IntegerInterval' })),
      };
    },
  };
}

/**
 * The values are places in the list of states, not the states' names.
 */
function shareFigures(states: string[], places: Float64Array, ess: number) {
  return {
    states,
    marginal: Array.from(stateShares(places, states.length)),
    ...errorsOf(states, [places], ess),
  };
}

/**
 * The first rows of the values can stand for all of them because inRandomOrder has mixed the
 * draws.
 */
function numberFigures(
  values: Float64Array,
  { rows, ess, whole }: { rows: number; ess: number; whole: boolean },
) {
  const { mean, sd } = drawnFigures(values);
  return {
    mean,
    sd,
    rows: Array.from(values.subarray(0, rows)),
    ...errorsOf(undefined, [values], ess),
    percentileSe: percentileErrors(values, ess, whole),
  };
}

function readingNode(id: string, { states, nodeType }: Reader): Node {
  // No expression is needed, as the value comes by the link from the source.
  const table: NodeTable = { type: 'Expression', expressions: [] };
  return {
    id,
    name: id,
    configuration: states
      ? { type: nodeType ?? 'Labelled', states, table }
      : { type: nodeType ?? 'ContinuousInterval', simulated: true, table },
  };
}

/** The plan whose shared inputs take their values from the draws. */
function withDrawnInputs({ step, inputs }: SharedRequest['chains'][number]): DbnStepPlan {
  // Only the node's role and marks change. Its states and type stay, so readerId finds the same
  // reader before and after.
  return {
    ...step,
    nodes: step.nodes.map((node) =>
      Object.hasOwn(inputs, node.id) ? { ...node, role: 'input', perStepLink: true, fromPrior: true } : node,
    ),
  };
}

/** The plan whose fixed nodes take the value of a source in the same draws as its steps do. */
function withDrawnFixed(
  plan: DbnStepPlan,
  { fixed = {} }: SharedRequest['chains'][number],
  sources: Sources,
): DbnStepPlan {
  const read = plan.nodes.filter((node) => Object.hasOwn(fixed, node.id));
  if (!read.length) return plan;
  const columns = read.map((node) => valuesOf(sources.valuesRead(node, fixed[node.id])));
  const { names, draws } = plan.particlePrior ?? { names: [], draws: [[]] };
  // What other networks gave goes on by itself, in its own order.
  const others = names.flatMap((name, place) => (Object.hasOwn(fixed, name) ? [] : [{ name, place }]));
  // Rows from other networks are used in turn: with 3 of them, joint draw 4 takes row 1. Names and
  // columns must be in the same order, others first. A fixed node keeps its id, states and type
  // and loses its expression, since its values now come from these draws.
  return {
    ...plan,
    nodes: plan.nodes.map((node) => {
      const { states, nodeType } = node;
      return read.includes(node) ? { id: node.id, role: 'static', fromPrior: true, states, nodeType } : node;
    }),
    particlePrior: {
      names: [...others.map(({ name }) => name), ...read.map((node) => node.id)],
      draws: Array.from(columns[0], (_, i) => [
        ...others.map(({ place }) => draws[i % draws.length][place]),
        ...columns.map((column) => column[i]),
      ]),
    },
  };
}

/** The value of each shared input at each step, draw by draw. */
function inputPoints(
  { id, inputs, step }: SharedRequest['chains'][number],
  { steps }: StepModel,
  sources: Sources,
): Points {
  return new Map(
    Object.entries(inputs).flatMap(([input, { hub, nodes }]) => {
      // Too few source nodes are refused, while any beyond the last step are ignored.
      if (nodes.length < steps)
        throw new Refusal(`“${input}” of “${id}” has no common source at step ${nodes.length + 1}.`);
      const reader = nodeOf(step, input);
      // One entry for each step, under the name by which the step's input is looked up.
      return nodes
        .slice(0, steps)
        .map((node, at): [string, ParentColumns] => [
          stepValueName(input, at),
          sources.valuesRead(reader, { hub, node }),
        ]);
    }),
  );
}

/** Joint weights from the logarithms of likelihoods, and what the draws are worth with them. */
function weighed(all: Float64Array[]) {
  // Logs are added because the findings are independent once the draw is given. A sum that is NaN
  // counts as impossible, since it would else spoil every weight through the total.
  const logs = all[0].map((_, i) => {
    const sum = all.reduce((total, each) => total + each[i], 0);
    return Number.isNaN(sum) ? -Infinity : sum;
  });
  const largest = logs.reduce((most, log) => Math.max(most, log), -Infinity);
  // Without this the weights would be 0 divided by 0.
  if (largest === -Infinity)
    throw new Refusal('No draw of the common sources agrees with what the networks found together.');
  // Taking away the largest log keeps the exponentials from all becoming 0: logs of -1000 and
  // -1001 give 1 and about 0.37.
  const raw = logs.map((log) => Math.exp(log - largest));
  const sum = raw.reduce((total, weight) => total + weight, 0);
  const weights = raw.map((weight) => weight / sum);
  // Weights of 0.5 and 0.5 are worth 2 draws, weights of 1 and 0 only one. logMean adds the
  // largest log back, so it is the log of the mean likelihood itself.
  return {
    weights,
    ess: 1 / weights.reduce((total, weight) => total + weight * weight, 0),
    logMean: largest + Math.log(sum / logs.length),
  };
}

/** Copies of one draw stand apart, so that any part of the list is a fair sample. */
function inRandomOrder(chosen: Int32Array, key: RandomKey): Int32Array {
  // Purpose 2 keeps these numbers apart from the one that starts the resampling.
  const source = randomStream({ ...key, purpose: 2 });
  // Mixes the list in place, so the caller's own array changes. Each place from the end swaps with
  // one at or before it, which makes every order equally likely.
  for (let i = chosen.length - 1; i > 0; i--) {
    const j = Math.floor(source.uniform() * (i + 1));
    [chosen[i], chosen[j]] = [chosen[j], chosen[i]];
  }
  return chosen;
}

/** Standard errors by step, from what the draws are worth. */
function errorsOf(states: string[] | undefined, steps: ArrayLike<number>[], ess: number) {
  // The ess stands in for the number of draws, as copies of one draw tell nothing new.
  if (!states)
    return { meanSe: steps.map((values) => drawnFigures(Float64Array.from(values)).sd / Math.sqrt(ess)) };
  return {
    marginalSe: steps.map((values) => {
      // A share of 0.2 with an ess of 400 has an error of √(0.16 / 400), which is 0.02.
      const shares = stateShares(values, states.length);
      return Object.fromEntries(
        states.map((state, i) => [state, Math.sqrt((shares[i] * (1 - shares[i])) / ess)]),
      );
    }),
  };
}

/** Standard errors of the percentiles, by per cent. */
function percentileErrors(values: Float64Array, ess: number, whole: boolean) {
  const draws = sortDraws(values);
  const law = drawsDistribution(draws, whole);
  // Copies are not distinct values, so the tail is judged by the ess too.
  const tail = tailErrors(draws, law, { whole, distinct: ess });
  return percentileFigures((share) => {
    // Far up, the tail's own interval is used, and dividing by the factor for unlimited replicates
    // turns its half-width into a standard error.
    if (share >= UPPER_TAIL) return tail.quantile(share) / intervalFactor(Infinity);
    // The error of the share is carried over to the values: for the median with an ess of 100 it
    // is 0.05, so the result is half the distance from the 45th to the 55th percentile. Shares
    // below 0 are held at 0.
    const by = Math.sqrt((share * (1 - share)) / ess);
    return (law.quantile(share + by) - law.quantile(Math.max(0, share - by))) / 2;
  });
}
