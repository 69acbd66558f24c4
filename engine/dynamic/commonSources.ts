import type { CalculationMode, Model, Network, Observation } from '../../common/document/documentTypes';
import type { DbnPrecisionRequest, DbnStepPlan, StepNode } from '../../common/routes/dynamicTypes';
import { calculationGroup } from '../document/calculationGroup';
import { readCase } from '../document/findings';
import { records } from '../document/foreignRecords';
import type { ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { withNumberNodes } from '../document/numberNodes';
import { settingOfNumbers } from '../document/numberSetting';
import { readModel } from '../document/readModel';
import { isNumber } from '../document/states';
import { numbersRead, type ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { noiseOf } from '../particles/noise';
import { emptyDraws } from '../particles/plan';
import { columnsFor, samplingOf, valuesOf } from '../particles/sampling';
import { stepOf } from '../particles/steps';
import { intervalFactor, UPPER_TAIL } from '../results/errors';
import { statesHolding } from '../results/numberStates';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';
import { percentileFigures } from '../results/statistics';
import { tailErrors } from '../results/tailErrors';
import { Refusal } from '../work/refusal';
import type { Run } from '../work/taskContext';
import { SEED } from './calculateStep';
import { drawnFigures } from './figures';
import { follow } from './followers';
import { type Calculation, likelihoodsOf, pointsAt } from './likelihoods';
import { type Points, priorPoints } from './parameters';
import { resampled } from './particleSteps';
import { pathsAt } from './pointPaths';
import { type Paths, stateShares } from './series';
import { type StepModel, stepValueName } from './stepModel';
import { type StepRoute, stepRoute } from './stepRoute';

/** Dynamic networks that read the same ordinary networks step by step. */
export interface SharedRequest {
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
    for (let count = precision?.start || outer; ; count = Math.min(2 * count, precision!.maxParticles)) {
      const answer = await sharedAt(request, Math.max(1, Math.floor(count)), calculation);
      if (!precision) return answer;
      // The error of a mean against the spread of its node.
      const relCi = 1.645 / Math.sqrt(answer.ess);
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
    if (error instanceof Refusal) return { refused: error.message };
    throw error;
  }
}

interface Chain {
  request: SharedRequest['chains'][number];
  model: StepModel;
  /** What its route takes; the other nodes only follow from it. */
  core: Pick<StepRoute, 'model' | 'kind'>;
  points: Points;
  logs: Float64Array;
}

async function sharedAt(request: SharedRequest, outer: number, calculation: Calculation) {
  const { seed = SEED, calculationMode, rows = outer } = request;
  const key = { seed };
  const sources = drawSources(request, outer, key, calculation);
  const chains: Chain[] = [];
  for (const [place, chain] of records(request.chains).entries()) {
    const plan = withDrawnFixed(withDrawnInputs(chain), chain, sources);
    const route = stepRoute(plan, calculationMode);
    const { model, parameters, core = route } = route;
    const own = { ...key, node: place };
    const fixed = priorPoints(parameters, outer, own, plan.particlePrior?.draws.length === outer);
    const points = new Map([...fixed, ...inputPoints(chain, model, sources)]);
    const logs = await likelihoodsOf(core.model, core.kind.route, own, calculation)(points, outer);
    chains.push({ request: chain, model, core, points, logs });
  }

  const together = chains.filter(({ request: { oneWay } }) => !oneWay);
  const joint = weighed([sources.logs, ...together.map(({ logs }) => logs)]);
  const start = randomStream({ ...key, purpose: 1 }).uniform();
  const chosen = inRandomOrder(resampled(joint.weights, start), key);
  calculation.run.report({ phase: 'smoothing' });
  const answers = chains.map((chain) => {
    const { oneWay, id, paths } = chain.request;
    const own = oneWay ? weighed([sources.logs, chain.logs]) : joint;
    const lineage = oneWay ? inRandomOrder(resampled(own.weights, start), key) : chosen;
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
  const paths = pathsAt(core.model, core.kind.route, points, count, key, run);
  return core.model === model ? paths : follow(model, core.model, { paths, points }, key, run).paths;
}

interface Sources {
  /** What the sources' own findings say of each draw. */
  logs: Float64Array;
  columnsOf(hub: string, node: string): { columns: ParentColumns; node: ModelNode };
  figuresOf(hub: string, node: string, chosen: Int32Array, asked: { rows: number; ess: number }): object;
}

function drawSources(
  { hubs, hubLinks = [] }: SharedRequest,
  outer: number,
  key: RandomKey,
  { run }: Calculation,
): Sources {
  const document = {
    id: 'sources',
    networks: hubs.map(({ id, name, nodes, links }) => ({ id, name, nodes, links })),
    links: hubLinks.map(({ sourceHub, sourceNode, targetHub, targetNode }) => ({
      sourceNetwork: sourceHub,
      sourceNode,
      targetNetwork: targetHub,
      targetNode,
      type: 'Marginals',
    })),
    settings: { engine: 'particle', particle: { crossNetwork: 'combineAll' } },
  } as unknown as Model;
  const model = readModel(document, true);
  const observations = hubs.flatMap(({ id, observations: own }) =>
    records(own).map((each) => ({ ...each, network: id })),
  );
  const setting = readCase(model, { id: '', observations });
  const logs = new Float64Array(outer);
  const columns = new Map<string, ParentColumns>();
  model.groups.forEach((each, place) => {
    const all = calculationGroup(model, each);
    // Any number may be read, also of nodes that have states.
    const { group } = withNumberNodes(all, { read: new Set(all.variables.keys()), fed: new Map() });
    const sampling = samplingOf({ group, setting: settingOfNumbers(group, setting), feeds: new Map() });
    const draws = emptyDraws(outer, { ...key, group: place }, run.stop);
    for (const variable of group.variables) {
      const step = stepOf(sampling, variable, { known: sampling.known[variable.index] });
      draws.columns[variable.index] = columnsFor(group, variable, new Float64Array(outer));
      step.run(draws, noiseOf(step, outer, draws.key));
      for (const node of variable.as) columns.set(nodeKey(node), draws.columns[variable.index]);
    }
    for (let i = 0; i < outer; i++) logs[i] += draws.weight[i];
  });
  const columnsOf = (hub: string, id: string) => {
    const node = model.networks.find((network) => network.id === hub)?.nodes.find((each) => each.id === id);
    if (!node) throw new Refusal(`A dynamic network reads “${id}”, which is no node of its common source.`);
    const own = columns.get(nodeKey(node))!;
    if (!isNumber(node)) return { columns: own, node };
    return { columns: { ...own, states: statesHolding(node.states!, node, own.numbers) }, node };
  };
  return {
    logs,
    columnsOf,
    figuresOf(hub, id, chosen, { rows, ess }) {
      const { columns: own, node } = columnsOf(hub, id);
      const chosenOf = (column: Float64Array) => Float64Array.from(chosen, (draw) => column[draw]);
      const drawn = own.states && chosenOf(own.states);
      const ofStates = drawn && {
        states: node.states!.labels,
        marginal: Array.from(stateShares(drawn, node.states!.labels.length)),
        ...errorsOf(node.states!.labels, [drawn], ess),
      };
      if (ofStates && !isNumber(node)) return ofStates;
      const values = chosenOf(own.numbers);
      const { mean, sd } = drawnFigures(values);
      return {
        ...ofStates,
        mean,
        sd,
        rows: Array.from(values.subarray(0, rows)),
        ...errorsOf(undefined, [values], ess),
        percentileSe: percentileErrors(values, ess, node.type === 'IntegerInterval'),
      };
    },
  };
}

/** The plan whose shared inputs take their values from the draws. */
function withDrawnInputs({ step, inputs }: SharedRequest['chains'][number]): DbnStepPlan {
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
  { id, fixed = {} }: SharedRequest['chains'][number],
  sources: Sources,
): DbnStepPlan {
  const read = plan.nodes.filter((node) => Object.hasOwn(fixed, node.id));
  if (!read.length) return plan;
  const columns = read.map((node) => {
    const { hub, node: source } = fixed[node.id];
    return valuesOf(sourceColumns(sources.columnsOf(hub, source), node, id));
  });
  const { names, draws } = plan.particlePrior ?? { names: [], draws: [[]] };
  // What other networks gave goes on by itself, in its own order.
  const others = names.flatMap((name, place) => (Object.hasOwn(fixed, name) ? [] : [{ name, place }]));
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
      if (nodes.length < steps)
        throw new Refusal(`“${input}” of “${id}” has no common source at step ${nodes.length + 1}.`);
      const reader = { id: input, states: step.nodes.find((node) => node.id === input)?.states };
      return nodes
        .slice(0, steps)
        .map((node, at): [string, ParentColumns] => [
          stepValueName(input, at),
          sourceColumns(sources.columnsOf(hub, node), reader, id),
        ]);
    }),
  );
}

/** A source's values as a node of a dynamic network takes them: its states stand in its own order. */
function sourceColumns(
  { columns, node: source }: ReturnType<Sources['columnsOf']>,
  { id, states }: Pick<StepNode, 'id' | 'states'>,
  network: string,
): ParentColumns {
  if (!states) return { numbers: numbersRead(source, columns) };
  const place = source.states?.labels.map((label) => states.indexOf(label)) ?? [];
  if (!place.length || place.includes(-1))
    throw new Refusal(`“${id}” of “${network}” has other states than “${source.name}”, which it reads.`);
  const positions = valuesOf(columns).map((state) => place[state]);
  return { states: positions, numbers: positions };
}

/** Joint weights from the logarithms of likelihoods, and what the draws are worth with them. */
function weighed(all: Float64Array[]) {
  const logs = all[0].map((_, i) => {
    const sum = all.reduce((total, each) => total + each[i], 0);
    return Number.isNaN(sum) ? -Infinity : sum;
  });
  const largest = logs.reduce((most, log) => Math.max(most, log), -Infinity);
  if (largest === -Infinity)
    throw new Refusal('No draw of the common sources agrees with what the networks found together.');
  const raw = logs.map((log) => Math.exp(log - largest));
  const sum = raw.reduce((total, weight) => total + weight, 0);
  const weights = raw.map((weight) => weight / sum);
  return {
    weights,
    ess: 1 / weights.reduce((total, weight) => total + weight * weight, 0),
    logMean: largest + Math.log(sum / logs.length),
  };
}

/** Copies of one draw stand apart, so that any part of the list is a fair sample. */
function inRandomOrder(chosen: Int32Array, key: RandomKey): Int32Array {
  const source = randomStream({ ...key, purpose: 2 });
  for (let i = chosen.length - 1; i > 0; i--) {
    const j = Math.floor(source.uniform() * (i + 1));
    [chosen[i], chosen[j]] = [chosen[j], chosen[i]];
  }
  return chosen;
}

/** Standard errors by step, from what the draws are worth. */
function errorsOf(states: string[] | undefined, steps: ArrayLike<number>[], ess: number) {
  if (!states)
    return { meanSe: steps.map((values) => drawnFigures(Float64Array.from(values)).sd / Math.sqrt(ess)) };
  return {
    marginalSe: steps.map((values) => {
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
  const tail = tailErrors(draws, law, { whole, distinct: ess });
  return percentileFigures((share) => {
    if (share >= UPPER_TAIL) return tail.quantile(share) / intervalFactor(Infinity);
    const by = Math.sqrt((share * (1 - share)) / ess);
    return (law.quantile(share + by) - law.quantile(Math.max(0, share - by))) / 2;
  });
}
