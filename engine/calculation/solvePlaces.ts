import type { Case, Model } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import type { SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import { passesDistribution } from '../document/links';
import type { CaseSetting, EngineModel, ModelLink, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import type { TaskContext } from '../work/taskContext';
import { feedsOf } from './feeds';
import { basisOf } from './heldBasis';
import { priorFeeds, sampledTables } from './particlePriors';
import { drawsOf, heldBasis } from './populations';
import { readableVariable, withNumber } from './readNumbers';
import { guessedReaders, isDrawn, withSampledNumbers } from './sampledNumbers';
import { type Solved, solveInStages } from './solveInStages';
import { type Source, sourceFromResult } from './sources';

/** What a run asks of every one of its cases. */
export interface CaseRequest {
  token: string;
  /** Particles are the engine of networks that name none. */
  particle: boolean;
  /** Networks to calculate; absent = all. */
  networkIds?: string[];
  /** With them every network that they read. */
  ancestors?: boolean;
  /** Networks whose stored results are read as they are. */
  storedOnly?: string[];
  /** Only the evidence is asked for, so impossible findings are an answer. */
  evidence?: boolean;
  logPeOnly?: boolean;
  /** Joint draws that stand in for nodes of dynamic networks. */
  particlePrior?: ParticlePrior[];
}

/** One case on its way. */
export interface CaseState {
  document: Model;
  model: EngineModel;
  request: CaseRequest;
  data: Case;
  setting: CaseSetting;
  /** What the attempt before this one found. */
  solved: SolvedGroups;
}

type Asked = Pick<CaseState, 'model' | 'request' | 'data'>;

/** By the place of the group. */
export type SolvedGroups = ReadonlyMap<number, Solved>;

export interface Plan {
  /** Groups to solve, in order. */
  places: number[];
  /** Networks whose results are told. */
  told: ReadonlySet<string>;
}

/** Sources are solved again where their stored results do not say enough; `held`: networks whose draws are known. */
export function planOf(
  { model, request: { networkIds, ancestors, storedOnly = [] }, data }: Asked,
  held: ReadonlySet<string> = new Set(),
): Plan {
  const { groups, networks, links } = model;
  const all = groups.map((_, place) => place);
  const asked = new Set(networkIds ?? networks.map(({ id }) => id));
  if (!networkIds) return { places: all, told: asked };
  const idsOf = (place: number) => groups[place].networks.map((network) => networks[network].id);
  const stored = new Set((data.results ?? []).map(({ network }) => network));
  const needed = new Set(all.filter((place) => idsOf(place).some((id) => asked.has(id))));
  for (const place of needed) {
    for (const source of groups[place].after) {
      const read = links.filter(
        (link) =>
          passesDistribution(link) &&
          groups[source].networks.includes(link.sourceNetwork) &&
          groups[place].networks.includes(link.targetNetwork),
      );
      const isStored = idsOf(source).every((id) => stored.has(id));
      const isGiven = isStored && idsOf(source).every((id) => storedOnly.includes(id));
      // Stored results say nothing of how two nodes go together. And without any there is nothing to read.
      const enough =
        isGiven || (isStored && read.length < 2 && links.every((link) => isKnown(link, source, place)));
      if (ancestors || !enough) needed.add(source);
    }
  }
  const told = ancestors ? new Set([...needed].flatMap(idsOf)) : asked;
  return { places: all.filter((place) => needed.has(place)), told };

  /** Ranges of a sampled node are too coarse to be read: they stand for its chart. */
  function isKnown(link: ModelLink, source: number, place: number) {
    if (
      !groups[source].networks.includes(link.sourceNetwork) ||
      !groups[place].networks.includes(link.targetNetwork)
    )
      return true;
    const { id, nodes } = networks[link.sourceNetwork];
    const result = data.results.find(
      ({ network, node }) => network === id && node === nodes[link.sourceNode].id,
    );
    return !isSampled(result) || (passesDistribution(link) && held.has(id));
  }
}

function isSampled({ summaryStatistics: statistics }: Partial<NodeResult> = {}) {
  // What leaves out a part of a law is not called exact, but may be computed all the same.
  const isComputed = statistics?.exact || (statistics?.outsideStates && !statistics.stateSamplingErrors);
  return !!statistics?.percentiles && !isComputed;
}

/** The plan for what is held of the case. */
export async function planWithHeld(
  asked: Asked,
  modelId: string,
  { held }: Pick<TaskContext, 'held'>,
): Promise<Plan> {
  const { request, data } = asked;
  const known = new Set<string>();
  if (request.networkIds && !request.ancestors)
    for (const id of new Set((data.results ?? []).filter(isSampled).map(({ network }) => network!)))
      if ((await heldBasis(held, modelId, data.id, id)) === basisOf(data, id, request.token)) known.add(id);
  return planOf(asked, known);
}

/** The run's work on groups: each is solved, and then its figures are taken, which can last as long. */
export function wholeWorkOf(model: EngineModel, places: readonly number[], { logPeOnly }: CaseRequest) {
  return (logPeOnly ? 1 : 2) * workOf(model, places);
}

/** A node's share, so large that it can be divided. */
const NODE_WORK = 1000;

/** One of the two steps. */
export function workOf({ groups, networks }: EngineModel, places: readonly number[]): number {
  return places
    .flatMap((place) => groups[place].networks)
    .reduce((sum, network) => sum + NODE_WORK * networks[network].nodes.length, 0);
}

const NEWS_MS = 100;

/**
 * Solves the groups in order, with so many draws where they are sampled. `left`: takes those that cannot be calculated,
 * with the reason, as long as there are others; without it one ends the run.
 */
export async function solvePlaces(
  state: CaseState,
  places: readonly number[],
  count: number,
  context: TaskContext & SolverContext,
  left?: Map<number, string>,
): Promise<SolvedGroups> {
  const { model, request, solved: before } = state;
  const solved = new Map<number, Solved>();
  let told = performance.now();
  let first: Refusal | undefined;
  for (const [i, place] of places.entries()) {
    context.stop.check();
    const { after, networks } = model.groups[place];
    if (places.length > 1 && performance.now() - told > NEWS_MS) {
      context.run.say(`${model.networks[networks[0]].name}: ${i + 1} of ${places.length} networks`);
      told = performance.now();
    }
    const known = before.get(place);
    // What was solved exactly from exact sources stays as it is when others are sampled again.
    const same = known && !known.answer.draws && after.every((from) => solved.get(from) === before.get(from));
    const missing = after.find((from) => left?.has(from));
    if (missing !== undefined) {
      const [reader, source] = [place, missing].map((each) => namesOf(model, each));
      left!.set(place, `${reader} could not be calculated, as it reads ${source}.`);
      continue;
    }
    let done: Solved;
    try {
      done = same ? known : await solvePlace({ ...state, solved }, place, count, context);
    } catch (error) {
      // With less memory than it takes the others would not be better off.
      const alone = error instanceof Refusal && !error.message.includes('exceeds available heap');
      if (!left || !alone) throw error;
      first ??= error;
      left.set(place, `${namesOf(model, place)} could not be calculated. ${error.message}`);
      continue;
    }
    if (done.answer.logEvidence === -Infinity && !request.evidence) {
      throw new Refusal(
        `The observations of case “${state.setting.id}” are inconsistent: together they have probability 0.`,
      );
    }
    solved.set(place, done);
    context.run.done(workOf(model, [place]));
  }
  if (first && !solved.size) throw first;
  return solved;
}

function namesOf({ groups, networks }: EngineModel, place: number) {
  return groups[place].networks.map((network) => `“${networks[network].name}”`).join(', ');
}

async function solvePlace(
  state: CaseState,
  place: number,
  count: number,
  context: TaskContext & SolverContext,
): Promise<Solved> {
  const { model, request, solved } = state;
  const { group, fed, numbers } = preparedGroup(model, place);
  const address = { token: request.token, particle: request.particle, place, count };
  const read = [
    ...fed.map(({ source }) => source),
    ...numbers.flatMap((each) => (each.variable === undefined ? [each.source] : [])),
  ];
  const sources = new Map<ModelNode, Source>();
  for (const node of read) sources.set(node, await sourceOf(state, place, node, context));

  const nothing = [...sources.values()].find((source) => source.solved?.answer.logEvidence === -Infinity);
  if (nothing) {
    const task = groupTask(model, { ...address, setting: state.setting, feeds: new Map() });
    return { task, answer: { ...nothing.solved!.answer } };
  }
  let { setting } = state;
  for (const number of numbers) {
    if (number.variable === undefined)
      setting = withNumber(setting, number, readable(sources.get(number.source)!));
  }
  const taken = fed.map(({ variable, source }) => ({ variable, source: sources.get(source)! }));
  const feeds = new Map([
    ...feedsOf(model, place, taken, count),
    ...priorFeeds(group, request.particlePrior ?? []),
  ]);
  const variableOf = ({ node, solved: from }: Source) => from?.task.group.positions.get(nodeKey(node)) ?? -1;
  const isDrawnSource = (source: Source) =>
    source.solved ? isDrawn(source.solved, variableOf(source)) : !!source.sampled;
  const readers = numbers
    .filter(({ variable, source }) => variable === undefined && isDrawnSource(sources.get(source)!))
    .map(({ target }) => group.positions.get(nodeKey(target))!);
  const fedByReaders = taken
    .filter(({ source }) => source.solved?.drawn?.has(variableOf(source)))
    .map(({ variable }) => variable);
  const contents = new Map(
    taken.flatMap(({ variable, source }) => {
      const inside = source.inside ?? source.solved?.task.address.contents?.get(nodeKey(source.node));
      return inside ? [[nodeKey(group.variables[variable].node), inside] as const] : [];
    }),
  );
  const done = await solveInStages(model, { ...address, setting, feeds, contents }, context);
  const estimated = sampledTables(group, request.particlePrior ?? []);
  return withSampledNumbers(done, numbers, [
    ...readers,
    ...fedByReaders,
    ...estimated,
    ...guessedReaders(done),
  ]);

  function readable({ node, solved: from, readable: known }: Source) {
    if (known) return known;
    const { group } = from!.task;
    const variable = group.variables.find(({ as }) =>
      as.some(({ id, network }) => id === node.id && network === node.network),
    )!;
    return { ...readableVariable(variable, from!.answer), node };
  }

  async function sourceOf(
    { data, document }: CaseState,
    reader: number,
    node: ModelNode,
    { held }: TaskContext,
  ): Promise<Source> {
    const from = solved.get(model.groups.findIndex(({ networks }) => networks.includes(node.network)));
    if (from) return { node, solved: from };
    const network = model.networks[node.network];
    const result = data.results?.find((each) => each.node === node.id && each.network === network.id);
    if (!result) {
      const target = model.networks[model.groups[reader].networks[0]];
      throw new Refusal(
        `The links between “${network.name}” and “${target.name}” go round in a circle, so neither can be calculated first.`,
      );
    }
    const source = { ...sourceFromResult(node, result), sampled: isSampled(result) };
    if (!isSampled(result) || request.storedOnly?.includes(network.id)) return source;
    const modelId = String(document.id ?? '');
    if ((await heldBasis(held, modelId, data.id, network.id)) !== basisOf(data, network.id, request.token))
      return source;
    const { nodes, index, count: drawn } = await drawsOf(context, modelId, data.id, network.id);
    const { column } = nodes.get(node.id)!;
    const draws = sharedColumn(drawn);
    for (let i = 0; i < drawn; i++) draws[i] = column[index ? index[i] : i];
    return { ...source, marginal: { kind: 'draws' }, draws };
  }
}
