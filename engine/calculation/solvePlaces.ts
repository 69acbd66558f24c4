import type { Case, Model } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import { meetingOrigins } from '../document/drawSources';
import type { SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import { isLearning } from '../document/learningGroups';
import { passesDistribution } from '../document/links';
import type { CaseSetting, EngineModel, ModelLink, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import { preparedGroup } from '../document/preparedGroup';
import { isNumber } from '../document/states';
import { variableResult } from '../results/nodeResult';
import { isTooLarge, Refusal } from '../work/refusal';
import type { TaskContext } from '../work/taskContext';
import { byPart, type Doubts, doubtedSource, fewDraws, hasErrors } from './doubts';
import { FEW, solveWithEnough } from './enoughDraws';
import { feedsOf } from './feeds';
import { isEnough, sourcesAsFound } from './findingsBelow';
import { withGuesses } from './guessedNumbers';
import { basisOf } from './heldBasis';
import { priorFeeds, sampledTables } from './particlePriors';
import { drawsOf, heldBasis } from './populations';
import { type Reading, readingOf, sourceWithoutParts, withNumber } from './readNumbers';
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
  const { groups, networks, links, settings } = model;
  const climbs = !!settings.particle.targetSe || !!settings.particle.sharpen;
  const all = groups.map((_, place) => place);
  const asked = new Set(networkIds ?? networks.map(({ id }) => id));
  if (!networkIds) return { places: all, told: asked };
  const idsOf = (place: number) => groups[place].networks.map((network) => networks[network].id);
  const stored = new Set((data.results ?? []).map(({ network }) => network));
  const needed = new Set(all.filter((place) => idsOf(place).some((id) => asked.has(id))));
  for (const place of needed) {
    // What comes from one origin by several ways belongs together.
    const origins = groups[place].engine === 'dd' ? [] : meetingOrigins(model, place);
    for (const origin of origins) if (!isGiven(origin)) needed.add(origin);
    for (const source of groups[place].after) {
      const read = links.filter(
        (link) =>
          passesDistribution(link) &&
          groups[source].networks.includes(link.sourceNetwork) &&
          groups[place].networks.includes(link.targetNetwork),
      );
      // Stored results say nothing of how two nodes go together. And without any there is nothing to read.
      const enough =
        isGiven(source) ||
        (isStored(source) && read.length < 2 && links.every((link) => isKnown(link, source, place)));
      if (ancestors || !enough) needed.add(source);
    }
  }
  const told = ancestors ? new Set([...needed].flatMap(idsOf)) : asked;
  return { places: all.filter((place) => needed.has(place)), told };

  function isStored(place: number) {
    return idsOf(place).every((id) => stored.has(id));
  }

  function isGiven(place: number) {
    return isStored(place) && idsOf(place).every((id) => storedOnly.includes(id));
  }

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
    // Results of older versions tell numbers by states alone.
    if (result && !result.numbers && isNumber(nodes[link.sourceNode])) return false;
    // Dynamic discretisation tells no errors of what it has read.
    if (groups[place].engine !== 'dd' && groups[source].engine === 'dd' && groups[source].after.length)
      return false;
    // More draws of the reader alone would not make it more precise.
    if (climbs && hasErrors(result?.summaryStatistics)) return false;
    const target = networks[link.targetNetwork];
    const found = data.observations?.find(
      ({ network, node }) => network === target.id && node === target.nodes[link.targetNode].id,
    );
    const share = result?.resultValues.find(({ label }) => label === found?.entries[0]?.value)?.value ?? 0;
    // Few draws may agree with what was found; nor do they tell the errors of the numbers that they were made with.
    const isRare =
      !!found && !isEnough(share, settings.particle.count) && !isLearning(preparedGroup(model, source));
    const tellsAll =
      passesDistribution(link) &&
      held.has(id) &&
      !isRare &&
      !restsOnFew(result) &&
      !preparedGroup(model, source).numbers.length;
    return !isSampled(result) || tellsAll;
  }
}

function isVague({ summaryStatistics: statistics }: Partial<NodeResult> = {}) {
  return !statistics?.exact && !hasErrors(statistics);
}

function isSampled({ summaryStatistics: statistics }: Partial<NodeResult> = {}) {
  return !!statistics?.percentiles && hasErrors(statistics);
}

/** Its draws alone would look surer: all runs have taken the same few of an earlier network. */
function restsOnFew({ summaryStatistics: statistics }: Partial<NodeResult> = {}) {
  const { standardDeviation, particleSamplingError: error = 0 } = statistics ?? {};
  return error ** 2 * FEW > (standardDeviation ?? Infinity) ** 2;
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
      done = same
        ? known
        : await solveWithEnough({ ...state, solved }, place, count, (...asked) =>
            solvePlace(...asked, context),
          );
    } catch (error) {
      // With less memory than it takes the others would not be better off.
      const alone = error instanceof Refusal && !isTooLarge(error);
      if (!left || !alone) throw error;
      first ??= error;
      left.set(place, `${namesOf(model, place)} could not be calculated. ${error.message}`);
      continue;
    }
    if (done.answer.logEvidence === -Infinity && !request.evidence) {
      const { sourceDraws } = done.answer;
      const why =
        sourceDraws === undefined
          ? 'are inconsistent: together they have probability 0.'
          : `agree with none of ${done.task.count.toLocaleString('en')} draws of what ${namesOf(model, place)} reads from other networks: they are inconsistent, or too improbable for so few.`;
      throw new Refusal(`The observations of case “${state.setting.id}” ${why}`, {
        reason: 'inconsistent_findings',
      });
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
  const before = new Map<ModelNode, Source>();
  for (const node of read) before.set(node, await sourceOf(state, place, node, context));
  const found = await sourcesAsFound(model, place, before, state.setting, context);
  const { sources } = found;

  const nothing = [...sources.values()].find((source) => source.solved?.answer.logEvidence === -Infinity);
  if (nothing) {
    const task = groupTask(model, { ...address, setting: state.setting, feeds: new Map() });
    return { task, answer: { ...nothing.solved!.answer } };
  }
  const taken = fed.map(({ variable, source }) => ({ variable, source: sources.get(source)! }));
  const brought = priorFeeds(group, request.particlePrior ?? []);
  const feeds = new Map([...feedsOf(model, place, taken, { count, setting: state.setting }), ...brought]);
  let { setting } = state;
  // Dynamic discretisation tells no errors, but others may read what it makes of them.
  const below = new Set([place]);
  for (const [each, { after }] of model.groups.entries())
    if (after.some((source) => below.has(source))) below.add(each);
  const tellsErrors = [...below].some((each) => model.groups[each].engine !== 'dd');
  let doubts: Doubts | undefined = tellsErrors
    ? { settings: byPart(() => setting), isMoved: false, feeds: doubtedFeeds() }
    : undefined;
  for (const number of numbers) {
    if (number.variable !== undefined) continue;
    ({ setting, doubts } = withNumber(setting, doubts, number, reading(before.get(number.source)!)));
  }
  const done = await solveInStages(model, { ...address, setting, feeds }, context, doubts);
  return withGuesses({ ...done, answer: found.withEvidence(done.answer) }, [
    ...numbers
      .filter(({ variable, source }) => variable === undefined && isGuessed(before.get(source)!))
      .map(({ target }) => group.positions.get(nodeKey(target))!),
    ...taken.filter(({ source }) => isGuessed(source)).map(({ variable }) => variable),
    ...sampledTables(group, request.particlePrior ?? []),
  ]);

  /** Whether a figure is not exact for other reasons than draws, whose errors go along. */
  function isGuessed({ node, solved: from, stored }: Source) {
    if (!from) return isVague(stored);
    const { variables, positions } = from.task.group;
    const index = positions.get(nodeKey(node))!;
    if (from.answer.variables[index].marginal.kind === 'draws') return !!from.guessed?.has(index);
    return isVague(variableResult(asKnown(variables[index], from.task), from.answer));
  }

  function reading(source: Source): Reading {
    const { node, solved: from, readable } = source;
    if (!from) {
      const doubted = doubtedSource(source);
      return {
        whole: readable!,
        ...(doubted && { withoutPart: (figure, part) => figure(doubted.without[part].readable!) }),
      };
    }
    const { variables, positions } = from.task.group;
    return readingOf(from, variables[positions.get(nodeKey(node))!], node);
  }

  /** Laws that the group takes from others whose own inputs have errors. */
  function doubtedFeeds(): Doubts['feeds'] {
    const isDrawn = model.groups[place].engine !== 'dd';
    const doubted = new Map(
      taken.map(({ source }) => [source, isDrawn ? doubtedSource(source) : sourceWithoutParts(source)]),
    );
    const priors = request.particlePrior ?? [];
    const isOff = brought.size > 0 && priors.some(({ error }) => error);
    if (!isOff && ![...doubted.values()].some((source) => source)) return undefined;
    const feedsBy = (part?: number) => {
      const read = taken.map(({ variable, source }) => {
        const known = doubted.get(source);
        return {
          variable,
          source: known ? (part === undefined ? known.whole : known.without[part]) : source,
        };
      });
      const moved = new Map([
        ...feedsOf(model, place, read, { count: fewDraws(count), setting: state.setting }),
        ...priorFeeds(group, priors, part),
      ]);
      return { feeds: moved };
    };
    return { whole: feedsBy(), without: byPart(feedsBy) };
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
    const source = { ...sourceFromResult(node, result), stored: result };
    if (!isSampled(result) || request.storedOnly?.includes(network.id)) return source;
    const modelId = String(document.id ?? '');
    if ((await heldBasis(held, modelId, data.id, network.id)) !== basisOf(data, network.id, request.token))
      return source;
    const { nodes, ...draws } = await drawsOf(context, modelId, data.id, network.id);
    const { column, numbers = column } = nodes.get(node.id)!;
    const { group, fed } = preparedGroup(model, reader);
    const taker = fed.find((each) => each.source === node)?.variable;
    const byState = taker !== undefined && !!group.variables[taker].node.states;
    const drawn = { ...draws, columns: [byState ? column : numbers] };
    return { ...source, marginal: { kind: 'draws' }, states: { kind: 'draws' }, draws: drawn };
  }
}
