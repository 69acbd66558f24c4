import { isStatisticLink } from '../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink, Node, ParentLink } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { dynamicLinkNames } from '../../common/document/linkedValueNames';
import type {
  DbnForecast,
  DbnNodeSeries,
  DbnParameter,
  DbnResult,
  ExactForm,
} from '../../common/document/resultTypes';
import { drawsOfRun, linksReadTogether, valueRead } from '../../common/document/valuesReadTogether';
import { normalChain } from '../../common/expressions/normalChain';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import { texts } from '../document/foreignRecords';
import { nodeWith } from './ordinaryNodes';

interface StandIns {
  /** The model with ordinary networks in the places of the dynamic ones. */
  model: Model;
  /** How each link out of a dynamic network was served. */
  notes: string[];
  particlePriors: ParticlePrior[];
  networkIds?: string[];
  /** Dynamic networks without a result, and the networks that wait for it. */
  awaiting: { dbns: string[]; blocked: string[] };
}

/** Clients keep the results of networks with such an id to themselves. */
const HELPER = '__dbnEnd';

export function isStandIn(networkId: string): boolean {
  return networkId.endsWith(HELPER);
}

/**
 * Replaces every dynamic network by what others read of its last run: an ordinary network with all that is read together,
 * and for each step that is read by itself another one. Links then come from there as they came from the dynamic network.
 */
export function standInsOf(model: Model, networkIds?: string[]): StandIns {
  const dynamic = new Map(
    model.networks.filter(({ kind }) => kind === 'dynamic').map((each) => [each.id, each]),
  );
  const notes: string[] = [];
  const dbns = new Set<string>();
  const blocked = new Set<string>();
  const helpers = new Map<string, Helper>();
  const readTogether = [...linksReadTogether(model)].filter(
    ({ targetNetwork }) => !dynamic.has(targetNetwork),
  );
  const together = new Set(readTogether.map(valueRead));
  const tied = new Set(
    model.links
      ?.filter((link) => dynamic.has(link.sourceNetwork) && !isStatisticLink(link) && isTied(model, link))
      .map(valueRead),
  );
  const links = (model.links ?? []).flatMap((link): NetworkLink[] => {
    const source = dynamic.get(link.sourceNetwork);
    if (dynamic.has(link.targetNetwork)) return [];
    if (!source) return [link];
    const result = source.dbnResult?.result;
    const target = model.networks.find(({ id }) => id === link.targetNetwork);
    if (!target) return [];
    if (!result) {
      dbns.add(source.id);
      blocked.add(target.id);
      return [];
    }
    const { step: at, ...plain } = link;
    const step = typeof at === 'number' && at >= 1 ? at : undefined;
    const value = valueRead(link);
    const alone = !together.has(value);
    const id = `${source.id}${alone && step !== undefined ? `__${step}` : ''}${HELPER}`;
    const helper = helpers.get(id) ?? { id, source, result, nodes: new Map() };
    const known = helper.nodes.get(value) ?? servedNode(helper, link.sourceNode, step, alone);
    const served = known && tied.has(value) && !helper.nodes.has(value) ? apart(known) : known;
    const place = `“${target.name || target.id}” reads “${nameOf(source, link.sourceNode)}” of “${source.name || source.id}”`;
    const when = step === undefined ? 'at the end of its run' : `at step ${step}`;
    if (!served) {
      notes.push(`${place} ${when}, but its last run holds no figures of it: the node keeps its own table.`);
      return [];
    }
    if (!helper.nodes.has(value)) takePlace(helper, served, model, link);
    helper.nodes.set(value, served);
    helpers.set(id, helper);
    notes.push(`${place} ${when}: ${served.how}.`);
    return [{ ...plain, sourceNetwork: id, sourceNode: served.node.id }];
  });

  const made = [...helpers.values()].map((helper) => ({ ...helper, links: linkedByLaw(helper) }));
  const asked = new Set(networkIds);
  const widened = made.filter(({ id }) =>
    links.some(({ sourceNetwork, targetNetwork }) => sourceNetwork === id && asked.has(targetNetwork)),
  );
  return {
    model: {
      ...model,
      networks: [
        ...model.networks.filter(({ id }) => !dynamic.has(id)),
        ...made.map(({ id, source, nodes, links: own }) => ({
          id,
          name: source.name,
          nodes: [...nodes.values()].map(({ node }) => node),
          links: own,
          settings: { engine: 'particle' as const },
        })),
      ],
      links: solvedAlong(links, made, model),
    },
    notes,
    particlePriors: made.flatMap(priorOf),
    ...(networkIds && {
      networkIds: [...networkIds.filter((id) => !dynamic.has(id)), ...widened.map(({ id }) => id)],
    }),
    awaiting: { dbns: [...dbns], blocked: [...blocked] },
  };
}

/**
 * One-way links pass draws, which have no example of what is far from all of them. They keep what is found in one network
 * from others that read the same: where nobody else reads a joint law, it is solved along with its reader.
 */
function solvedAlong(
  links: NetworkLink[],
  helpers: { id: string; links: ParentLink[] }[],
  { constructs = [] }: Model,
): NetworkLink[] {
  // Who learns from data would have to learn all anew, and by slower ways.
  const learning = new Set(constructs.map(({ network }) => network));
  const alone = new Set(
    helpers.flatMap(({ id, links: { length } }) => {
      const own = links.filter(({ sourceNetwork }) => sourceNetwork === id);
      const [reader, ...others] = new Set(own.map(({ targetNetwork }) => targetNetwork));
      const isFree = !others.length && !learning.has(reader) && !own.some(isStatisticLink);
      return length && isFree ? [id] : [];
    }),
  );
  return links.map((link) => (alone.has(link.sourceNetwork) ? { ...link, type: 'Marginals' } : link));
}

/** Whether the reader also knows otherwise of what the run itself reads: the stand-in knows nothing of that. */
function isTied({ links = [] }: Model, { sourceNetwork, targetNetwork }: NetworkLink): boolean {
  const above = (id: string, without?: string) => {
    const found = new Set([id]);
    for (const each of found)
      for (const link of links)
        if (link.targetNetwork === each && link.sourceNetwork !== without && !isStatisticLink(link))
          found.add(link.sourceNetwork);
    return found;
  };
  const origins = above(sourceNetwork);
  return [...above(targetNetwork, sourceNetwork)].some((id) => id !== targetNetwork && origins.has(id));
}

interface Helper {
  id: string;
  source: Network;
  result: DbnResult;
  /** By the value that is read. */
  nodes: Map<string, Served>;
}

interface Served {
  node: Node;
  /** Joint with those of all other nodes of the run. */
  draws?: (number | string)[];
  /** The run's own error of their mean, in standard deviations; without draws, of what the table says. */
  error?: number;
  /** Its place in the run's joint law. */
  joint?: number;
  /** A number or a normal law that is off by an error of its own. */
  law?: Pick<ParticlePrior, 'law' | 'error'>;
  how: string;
}

/** A node that is read at several steps needs an id for each. Formulas that know it by its own go on doing so. */
function takePlace({ source, nodes }: Helper, { node }: Served, model: Model, link: NetworkLink) {
  const own = node.id;
  const taken = new Set([...nodes.values()].map((each) => each.node.id));
  if (!taken.has(own)) return;
  for (const { id } of source.nodes) taken.add(id);
  node.id = `${own}__${link.step ?? 'end'}`;
  while (taken.has(node.id)) node.id += '_';
  const [byName, byId = byName] = dynamicLinkNames(model, link);
  const target = model.networks.find(({ id }) => id === link.targetNetwork)?.nodes;
  const formulas = target?.find(({ id }) => id === link.targetNode)?.configuration.table?.expressions ?? [];
  if (!formulas.some((text) => text.includes(byName)) && formulas.some((text) => text.includes(byId)))
    node.name = own;
}

function nameOf({ nodes }: Network, id: string) {
  return nodes.find((node) => node.id === id)?.name || id;
}

function servedNode(
  { source, result }: Helper,
  id: string,
  step: number | undefined,
  alone: boolean,
): Served | undefined {
  const own = source.nodes.find((node) => node.id === id);
  if (!own) return undefined;
  const { type, states } = own.configuration;
  const named = (table: Node['configuration']['table']): Node => ({
    ...nodeWith({ states: states?.length ? states : undefined, nodeType: type }, id, table!),
    name: own.name,
  });
  const series = entryOf(result.nodes, id);
  const at = (step ?? result.steps ?? (series?.mean ?? series?.probabilities ?? []).length) - 1;
  if (series?.probabilities) {
    const shares = series.probabilities[at];
    if (!shares) return undefined;
    // A node's states may have been put in another order since.
    const byLabel = new Map(series.states?.map((label, state) => [label, shares[state]]));
    const labels = texts(states);
    const probabilities = labels.map((label) => [byLabel.get(label) ?? 0]);
    if (!probabilities.some(([share]) => share > 0)) return undefined;
    const node = named({ type: 'Manual', probabilities });
    const error = relativeErrorOf(shares, series.probabilitiesSe?.[at]);
    if (alone || shares.some((share) => share >= 1))
      return { node, error, how: 'by the probability of each state' };
    const draws = drawsOfRun(result, id, step)?.().map(String);
    return draws?.length && draws.every((label) => labels.includes(label))
      ? { node, draws, error, how: drawnFrom(draws) }
      : { node, error: 1, how: `by the probability of each state${APART}` };
  }
  const figures: DbnParameter | DbnForecast | undefined = series
    ? figuresAt(series, at)
    : (entryOf(result.parameters, id) ?? entryOf(result.forecasts, id));
  const law = figures && lawOfFigures(figures, result);
  if (!law) return undefined;
  const node = named({ type: 'Expression', expressions: [law] });
  node.configuration = { ...node.configuration, states: [], simulated: true };
  const { mean = 0, sd = 0 } = figures!;
  const ownError = (figures as DbnParameter).particleSamplingError ?? 0;
  const meanError = series?.meanSe?.[at] ?? series?.mcSe?.[at] ?? ownError;
  const off = meanError > 0 && { law: { law: normalForm(mean, sd), error: meanError } };
  if (law.startsWith('Arithmetic')) return { node, ...off, how: 'as the one value that it has there' };
  const isNormal = law.startsWith('Normal');
  // A law that is known as it is needs no draws, which would bring their error along.
  const draws = alone && isNormal ? undefined : numbersOf(drawsOfRun(result, id, step)?.());
  const how = isNormal ? 'by its normal law' : 'by its percentiles';
  if (!draws) return alone ? { node, ...(isNormal && off), how } : { node, error: 1, how: how + APART };
  const joint = meanError ? -1 : placeInJoint(result, id, step);
  return { node, draws, error: meanError / sd, ...(joint >= 0 && { joint }), how: drawnFrom(draws) };
}

function placeInJoint({ jointLaw, steps }: DbnResult, id: string, step = steps) {
  return jointLaw?.values.findIndex((value) => value.node === id && value.step === step) ?? -1;
}

/**
 * Values that are read together from a run whose joint law is known: each node gets its formula given those before it, which
 * knows what draws have no example of. Answers the links between them.
 */
function linkedByLaw({ nodes, result: { jointLaw } }: Helper): ParentLink[] {
  const together = [...nodes.values()].filter(({ draws }) => draws);
  if (!jointLaw || !together.length || !together.every(({ joint }) => joint !== undefined)) return [];
  const places = together.map(({ joint }) => joint!);
  const ids = together.map(({ node }) => node.id);
  const expressions = normalChain(ids, {
    means: places.map((place) => jointLaw.means[place]),
    covariance: places.map((a) => places.map((b) => jointLaw.covariance[a][b])),
  });
  for (const [i, served] of together.entries()) {
    served.draws = undefined;
    served.node.configuration.table = { type: 'Expression', expressions: [expressions[i]] };
  }
  return ids.flatMap((child, i) => ids.slice(0, i).map((parent) => ({ parent, child })));
}

function normalForm(mean: number, sd: number): ExactForm {
  const law = sd > 0 ? { family: 'Normal', params: [mean, sd ** 2] } : { family: 'Atom', params: [mean] };
  return { kind: 'mixture', components: [{ ...law, weight: 1 }] };
}

/** Nobody knows how far off figures are that are read as if they had nothing to do with the rest. */
function apart(served: Served): Served {
  return {
    ...served,
    error: 1,
    law: undefined,
    how: served.how.endsWith(APART) ? served.how : `${served.how}${APART_FROM_REST}`,
  };
}

const APART_FROM_REST = ', apart from what else is read of the same networks';

/** Said where values of one run are passed as if they had nothing to do with one another. */
const APART = ', apart from what else is read, as the run holds no draws of it';

const drawnFrom = ({ length }: unknown[]) => `from ${length} draws of the run`;

/** The error of a run's probabilities, in standard deviations of one draw. */
function relativeErrorOf(shares: number[], errors: readonly (number | null)[] = []) {
  const spread = Math.hypot(...shares.map((share) => Math.sqrt(Math.max(0, share * (1 - share)))));
  return spread > 0 ? Math.hypot(...errors.map((error) => error ?? 0)) / spread : 0;
}

function figuresAt(
  { mean, sd, bands, cumulative, exact, normal }: DbnNodeSeries,
  at: number,
): DbnParameter | undefined {
  const value = mean?.[at];
  if (value === null || value === undefined) return undefined;
  return {
    mean: value,
    sd: sd?.[at] ?? 0,
    bands: bands?.[at] ?? undefined,
    cumulative: cumulative?.[at] ?? undefined,
    exact: normal || (Array.isArray(exact) ? exact[at] : exact),
  };
}

/** The law that figures tell of: normal after an exact run, else even between the places that are known. */
function lawOfFigures(
  { mean, sd = 0, bands, cumulative, exact, normal: isNormal }: DbnParameter & Pick<DbnForecast, 'normal'>,
  { route }: DbnResult,
): string | undefined {
  if (typeof mean !== 'number' || !Number.isFinite(mean)) return undefined;
  if (!(sd > 1e-12 * Math.max(1, Math.abs(mean)))) return `Arithmetic(${mean})`;
  const normal = (exact || isNormal) && route === 'kalman';
  if (!normal && cumulative) {
    const { places, shares } = cumulative;
    return `Histogram(${[...places, ...shares.slice(1).map((share, i) => share - shares[i])].join(', ')})`;
  }
  if (normal || bands?.length !== 5 || !(bands[4] > bands[0])) return `Normal(${mean}, ${sd ** 2})`;
  const [low, first, middle, third, high] = bands;
  const edges = [low - (first - low) / 2, low, first, middle, third, high, high + (high - third) / 2];
  return `Histogram(${[...edges, 0.05, 0.2, 0.25, 0.25, 0.2, 0.05].join(', ')})`;
}

function numbersOf(values: unknown[] = []): number[] | undefined {
  const numbers = values.map(Number);
  return numbers.length && numbers.every(Number.isFinite) ? numbers : undefined;
}

/** The draws of a helper's nodes, a row for each joint draw, and how good the tables of the others are. */
function priorOf({ id, nodes, result }: Helper): ParticlePrior[] {
  const served = [...nodes.values()];
  const estimated = served.flatMap(({ node, draws, error, law }): ParticlePrior[] => {
    const one = { network: id, nodes: [node.id], values: [] };
    if (law) return [{ ...one, ...law }];
    return error && !draws ? [{ ...one, independent: Math.max(1, Math.round(error ** -2)) }] : [];
  });
  const drawn = served.flatMap(({ node, draws, error = 0 }) => (draws ? [{ node, draws, error }] : []));
  if (!drawn.length) return estimated;
  const count = Math.min(...drawn.map(({ draws }) => draws.length));
  const values = Array.from({ length: count }, (_, draw) => drawn.map(({ draws }) => draws[draw]));
  // As far as these are not all draws of the run, they vary about those, which vary themselves.
  const isContinuous = drawn.some(({ node }) => node.configuration.type === 'ContinuousInterval');
  const distinct = isContinuous ? new Set(values.map((draw) => draw.join())).size : count;
  const { trajectories = Infinity } = result.diagnostics ?? {};
  const error = Math.max(...drawn.map((each) => each.error));
  const variance = Math.max(1 / distinct, 1 / distinct - 1 / trajectories + error ** 2);
  const independent = Math.max(1, Math.round(1 / variance));
  return [{ network: id, nodes: drawn.map(({ node }) => node.id), values, independent }, ...estimated];
}
