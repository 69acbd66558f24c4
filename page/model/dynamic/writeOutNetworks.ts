import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type {
  Model,
  Network,
  NetworkLink,
  Node,
  Observation,
  ParentLink,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type { NodeTable } from '../../../common/document/tableTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { counted, grouped } from '../../../common/text/countTexts';
import { networkById } from '../document/modelLookUps';
import { timeTableOf } from '../document/timeTable';
import { withPosition } from '../layout/nodePositions';
import { isStepLink } from '../links/stepLinks';
import { stepLabels } from './dbnResult';
import { type UnrolledNetwork, type WrittenOnce, writeEqualStepsOnce } from './stepCopies';
import { nodeOf, startsSeries } from './stepPlanSources';
import { stepCount, writtenOutClash } from './writtenOutResult';

/** More nodes than this are not written out. */
const UNROLL_NODE_LIMIT = 500;

/** The networks that show the network written out over its steps. */
export function unrolledViewsOf({ networks }: Model, networkId: string): Network[] {
  return networks.filter(({ unrolledFrom }) => unrolledFrom?.network === networkId);
}

/** What the user is told instead of writing the network out, when it can't be. */
export function tooBigToUnroll(plan: DbnStepPlan, name: string): { title: string; body: string } | null {
  const clash = writtenOutClash(plan);
  if (clash) return { title: `${name} cannot be written out`, body: clash };
  const steps = stepCount(plan);
  const changing = plan.nodes.filter(({ role }) => (role ?? 'dynamic') === 'dynamic').length;
  const fixed = plan.nodes.filter(({ role }) => role === 'static' || role === 'link').length;
  const total = steps * changing + fixed;
  if (total <= UNROLL_NODE_LIMIT) return null;
  const size =
    `${grouped(total)} nodes (${grouped(steps)} steps x ${grouped(changing)} node${changing === 1 ? '' : 's'} ` +
    `that change over time${fixed ? `, plus ${grouped(fixed)} fixed for the run` : ''})`;
  return {
    title: `${name} is too big to unroll`,
    body: `Written out it would have ${size}, over the limit of ${UNROLL_NODE_LIMIT}. Calculate it and view it as the dynamic network instead: its charts and tables show every step.`,
  };
}

export interface WriteOutOptions {
  /** Steps in one network; absent: all. */
  perNetwork?: number;
  /** One-way or Combined. */
  link: 'MarginalForward' | 'Marginals';
}

interface WrittenOutLayout {
  networks: Network[];
  links: NetworkLink[];
  observations: Observation[];
  /** Id of a copy that was left out → the id of the one that stands for it. */
  aliases: Record<string, string>;
}

/**
 * Lays the written-out nodes out as ordinary networks of some steps each. A value that a later network needs
 * is handed on from network to network.
 */
export function writeOutNetworks(
  model: Model,
  network: Network,
  unrolled: UnrolledNetwork,
  observations: readonly Pick<Observation, 'node' | 'entries'>[],
  idBase: string,
  nameBase: string,
  options: WriteOutOptions,
): WrittenOutLayout {
  const written = writeEqualStepsOnce(
    network,
    unrolled,
    observations.map(({ node }) => node),
  );
  const labelOf = stepLabeller(model, network);
  const sheets = makeSheets(written, labelOf, idBase, nameBase, options.perNetwork);
  const homes = homeSheets(written, sheets);
  const feeds = feedsOfCopies(model, network);
  const layout: Layout = { written, sheets, homes, feeds, draw: nodeDrawer(network, written, labelOf) };
  const links = written.nodes.flatMap((node) => placeNode(layout, node, options.link));
  for (const link of written.links) sheets[homes.get(link.child)!].links.push(link);

  const description = describe(network, written, sheets, options.link);
  return {
    networks: sheets.map(({ id, name, nodes, links: inside }) => ({
      id,
      name,
      nodes,
      links: inside,
      settings: { engine: 'particle' },
      description,
    })),
    links,
    observations: observations.flatMap(({ node, entries }) => {
      const home = homes.get(node);
      if (home === undefined) return [];
      return [{ node, network: sheets[home].id, entries: entries.map(({ value }) => ({ value })) }];
    }),
    aliases: Object.fromEntries(written.aliases),
  };
}

interface Layout {
  written: WrittenOnce;
  /** In the order in which they read one another. */
  sheets: Sheet[];
  /** Node id → the place of its network in `sheets`. */
  homes: Map<string, number>;
  /** Node id → the link by which another network feeds it. */
  feeds: Map<string, Omit<NetworkLink, 'targetNetwork' | 'targetNode'>>;
  draw(node: Node, sheet: Sheet): Node;
}

/** One of the ordinary networks in the making. */
interface Sheet {
  id: string;
  name: string;
  /** Absent for the network of the nodes that hold for the whole run. */
  steps?: { first: number; count: number };
  nodes: Node[];
  links: ParentLink[];
}

/**
 * The copies go on reading other networks where the dynamic network does, so that values that belong together stay so.
 * It runs by itself: what is found in its steps says nothing of its sources.
 */
function feedsOfCopies(model: Model, { id }: Network): Layout['feeds'] {
  const feeds: Layout['feeds'] = new Map();
  for (const link of model.links ?? []) {
    const { targetNetwork, targetNode, step, ...from } = link;
    const source = nodeOf(model, link.sourceNetwork, link.sourceNode);
    // The first step's law stands in its own formula.
    const isWritten = step !== undefined && !isStepLink(link);
    if (targetNetwork !== id || isWritten || !source || startsSeries(source)) continue;
    const ofRun = isStepLink(link) && isDynamicNetwork(networkById(model, link.sourceNetwork));
    feeds.set(isStepLink(link) ? `${targetNode}_${step! - 1}` : targetNode, {
      ...from,
      type: isStatisticLink(link) ? link.type : 'MarginalForward',
      ...(ofRun && { step }),
    });
  }
  return feeds;
}

function stepLabeller(model: Model, network: Network) {
  const rows = timeTableOf(model, network)?.rows.length ?? 0;
  const labels = stepLabels(model, network, rows + Math.max(0, Math.floor(network.dbn?.horizon ?? 0)));
  return (step: number) => labels[step] ?? String(step + 1);
}

function makeSheets(
  written: WrittenOnce,
  labelOf: (step: number) => string,
  idBase: string,
  nameBase: string,
  perNetwork = 0,
): Sheet[] {
  const steps = 1 + Math.max(0, ...[...written.copies.values()].map(({ step }) => step));
  const count = Math.max(1, Math.min(steps, Math.floor(perNetwork) || steps));
  const parts = Math.ceil(steps / count);
  if (parts === 1) return [{ id: idBase, name: nameBase, steps: { first: 0, count }, nodes: [], links: [] }];
  const sheets = Array.from({ length: parts }, (_, i): Sheet => {
    const first = i * count;
    const last = Math.min(first + count, steps) - 1;
    const range = first === last ? labelOf(first) : `${labelOf(first)} to ${labelOf(last)}`;
    return {
      id: `${idBase}_${i + 1}`,
      name: `${nameBase} [${range}]`,
      steps: { first, count },
      nodes: [],
      links: [],
    };
  });
  if (!written.nodes.some(({ id }) => holdsForRun(written, id))) return sheets;
  return [
    { id: `${idBase}_fixed`, name: `${nameBase} [fixed for the run]`, nodes: [], links: [] },
    ...sheets,
  ];
}

function holdsForRun({ copies, once }: WrittenOnce, id: string) {
  return !copies.has(id) || once.has(id);
}

function homeSheets(written: WrittenOnce, sheets: Sheet[]): Map<string, number> {
  const stepSheets = sheets[0].steps ? 0 : 1;
  const homes = new Map<string, number>();
  const homeOf = (id: string): number => {
    const known = homes.get(id);
    if (known !== undefined) return known;
    homes.set(id, 0);
    // A node without steps that reads one, as a forecast does, lies where that step does.
    const home = holdsForRun(written, id)
      ? Math.max(0, ...written.links.filter(({ child }) => child === id).map(({ parent }) => homeOf(parent)))
      : stepSheets + Math.floor(written.copies.get(id)!.step / sheets[stepSheets].steps!.count);
    homes.set(id, home);
    return home;
  };
  for (const { id } of written.nodes) homeOf(id);
  return homes;
}

/** Names a node for its step and puts it on the grid: a row for each node of the dynamic network, a column for each step. */
function nodeDrawer(
  network: Network,
  written: WrittenOnce,
  labelOf: (step: number) => string,
): Layout['draw'] {
  const rows = new Map(network.nodes.map(({ id }, row) => [id, row]));
  return (node, { steps }) => {
    const copy = written.copies.get(node.id);
    const base = copy?.base ?? node.id;
    const row = rows.get(base) ?? rows.size;
    const name = network.nodes[row]?.name || node.name || base;
    const holds = holdsForRun(written, node.id);
    const column = holds || !steps ? 0 : Math.max(0, copy!.step - steps.first + 1);
    const named = { ...node, name: holds ? name : `${name} [${labelOf(copy!.step)}]` };
    return withPosition(named, { x: 60 + 230 * column, y: 60 + 170 * row });
  };
}

const LINK_WORDS = { MarginalForward: 'One-way', Marginals: 'Combined' };

/** Puts a node into its network and input copies of it into the later ones that need it; gives the links between them. */
function placeNode(layout: Layout, node: Node, type: WriteOutOptions['link']): NetworkLink[] {
  const { written, sheets, homes, feeds, draw } = layout;
  const home = homes.get(node.id)!;
  const readers = written.links
    .filter(({ parent }) => parent === node.id)
    .map(({ child }) => homes.get(child)!)
    .filter((reader) => reader > home);
  const feed = feeds.get(node.id);
  const own = draw(node, sheets[home]);
  const links: NetworkLink[] = [];
  let source = { sheet: sheets[home], id: node.id };
  if (feed) {
    const input = withConfiguration(own, { input: true, table: placeholderTable(node, false) });
    sheets[home].nodes.push(input);
    links.push({ ...feed, targetNetwork: sheets[home].id, targetNode: node.id });
    // What the readings of one step tell of it holds in all others.
    if (readers.length) source = carryOn(input, sheets[home], 'the networks after this one');
  } else sheets[home].nodes.push(readers.length ? withConfiguration(own, { output: true }) : own);

  const farthest = Math.max(...readers);
  const fromFixed = !sheets[home].steps;
  const table = placeholderTable(node, !written.links.some(({ child }) => child === node.id));
  for (let at = home + 1; at <= farthest; at++) {
    if (fromFixed && !readers.includes(at)) continue;
    const sheet = sheets[at];
    const input: Node = {
      ...withConfiguration(draw(node, sheet), { input: true, output: false, table }),
      description: `From ${source.sheet.name} by a ${LINK_WORDS[type]} link; the placeholder is replaced.`,
    };
    sheet.nodes.push(input);
    links.push({
      sourceNetwork: source.sheet.id,
      sourceNode: source.id,
      targetNetwork: sheet.id,
      targetNode: node.id,
      type,
    });
    if (fromFixed || at === farthest) continue;
    source = carryOn(input, sheet, sheets[at + 1].name);
  }
  return links;
}

/** What stands in a node until a link passes its value. */
export function placeholderTable(node: Node, isRoot: boolean): NodeTable | undefined {
  const { states = [], table } = node.configuration;
  if (isDiscreteNode(node)) return { type: 'Manual', probabilities: states.map(() => [1 / states.length]) };
  return isRoot ? table : { type: 'Expression', expressions: ['Normal(0, 1)'] };
}

/** Passes an input's value on, since an input can't be an output too. */
function carryOn(input: Node, sheet: Sheet, next: string) {
  const carried = carryNode(input, next);
  sheet.nodes.push(carried);
  sheet.links.push({ parent: input.id, child: carried.id });
  return { sheet, id: carried.id };
}

function carryNode(input: Node, nextNetwork: string): Node {
  const { type, states = [] } = input.configuration;
  const { name } = input;
  const { x, y } = input.graphics!.graph!.position!;
  const carried: Node = {
    id: `${input.id}_carry`,
    name: `${name} (carried on)`,
    description: `${name} passed on to ${nextNetwork}.`,
    configuration: isDiscreteNode(input)
      ? {
          type,
          states,
          output: true,
          table: {
            type: 'Manual',
            probabilities: states.map((_, i) => states.map((__, j) => (i === j ? 1 : 0))),
          },
        }
      : {
          type,
          simulated: true,
          output: true,
          table: { type: 'Expression', expressions: [`Arithmetic(${input.id})`] },
        },
  };
  return withPosition(carried, { x, y: y + 80 });
}

function withConfiguration(node: Node, changes: Partial<Node['configuration']>): Node {
  return { ...node, configuration: { ...node.configuration, ...changes } };
}

function describe(
  network: Network,
  written: WrittenOnce,
  sheets: Sheet[],
  link: WriteOutOptions['link'],
): string {
  const count = sheets.at(-1)!.steps!.count;
  const perNetwork = `${counted(count, 'step')} to a network`;
  const oneWay = `${perNetwork}, One-way links between them: each network is given the steps before it and none after (smoothed within its own steps, filtered across networks).`;
  const combined = `${perNetwork}, Combined links between them: calculated as one, the same answer as one network.`;
  const several = link === 'MarginalForward' ? oneWay : combined;
  const summary = sheets.length === 1 ? 'Calculated as one ordinary network.' : several;
  const fixed = sheets[0].steps ? '' : `, in ${sheets[0].name}, which the others read`;
  const equal = written.nodes.some(({ id }) => holdsForRun(written, id))
    ? ` The nodes that are the same at every step are written once${fixed}.`
    : '';
  return `${network.name} written out over its steps: node <id>_<t> is that node at step t (from 0). ${summary}${equal}`;
}
