import { passesToOrFromRun, runsOverTime } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnResult } from '../../../common/document/resultTypes';
import { canBePlanned } from '../../model/basis/canBePlanned';
import { timeTableOf } from '../../model/document/timeTable';
import { isStepLink } from '../../model/links/stepLinks';
import { groupProblems } from './groupProblems';

// Dynamic networks that read the same ordinary networks step by step must be calculated together with them: a
// finding in one informs the common source, and through it the others.

/** A common source is an ordinary network that dynamic networks read. */
export interface SharedHubGroup {
  hubs: string[];
  /** The dynamic networks, in model order. */
  chains: string[];
}

export interface SharedInputs {
  /** Node id → the source and its node that is read at step 1, 2, 3 and so on. */
  inputs: Record<string, { hub: string; nodes: string[] }>;
  problems: string[];
  /** Every common source is read One-way. */
  oneWay: boolean;
}

interface DynamicFeeds {
  /** Node id → the node of another dynamic network that it reads at every step. */
  inputs: Record<string, { source: string; node: string }>;
  problems: string[];
}

export const ONE_WAY_HUB_NOTE =
  "This engine cannot calculate dynamic networks together with a common source they read One-way: each step reads the source network's own law.";

/** The engine can calculate common sources that are read One-way. */
let sharesOneWay = false;

export function setSharedOneWay(on: boolean): void {
  sharesOneWay = on;
}

/** What the user should know of a dynamic network that reads its source One-way, where the engine cannot share it. */
export function oneWayHubNote(model: Model, networkId: string): string | null {
  const readsOneWay = ordinaryStepLinks(model, networkId).some((link) => typeOf(link) === 'MarginalForward');
  return !sharesOneWay && readsOneWay ? ONE_WAY_HUB_NOTE : null;
}

/** A Combined link that acts as One-way promises more than the run can take up. */
function forwardOnlyNote(model: Model, networkId: string): string | null {
  const network = model.networks.find(({ id }) => id === networkId);
  const runs = runsOverTime(model);
  const promising = (model.links ?? []).filter(
    (link) =>
      link.targetNetwork === networkId && typeOf(link) === 'Marginals' && passesToOrFromRun(link, runs),
  );
  if (!promising.length || !timeTableOf(model, network)?.rows.length) return null;
  const ids = [...new Set(promising.map(({ sourceNetwork }) => sourceNetwork))];
  const names = ids.map((id) => `“${networkName(model, id)}”`).join(', ');
  return `The time table of “${networkName(model, networkId)}” tells nothing about ${names}: a network over time runs by itself, and its Combined links from there act as One-way.`;
}

/** The steps of another dynamic network are read one by one, wherever both are not calculated as one. */
function stepsApartNote(model: Model, networkId: string): string | null {
  const sources = model.networks
    .filter(isDynamicNetwork)
    .filter(({ id }) => stepLinksInto(model, networkId).some(({ sourceNetwork }) => sourceNetwork === id));
  if (!sources.length) return null;
  const names = sources.map(({ id }) => `“${networkName(model, id)}”`).join(', ');
  return `“${networkName(model, networkId)}” reads each step of ${names} by itself, as if the steps had nothing to do with one another.`;
}

/** The answer with those notes among its warnings. */
export function withOneWayHubNote(result: DbnResult, model: Model, networkId: string): DbnResult {
  return withNotes(result, [
    oneWayHubNote(model, networkId),
    forwardOnlyNote(model, networkId),
    stepsApartNote(model, networkId),
    ...sharedHubGroups(model, [networkId]).notes,
  ]);
}

/** The same for an answer at draws of common sources, which other dynamic networks are read without. */
export function withStepsApartNote(result: DbnResult, model: Model, networkId: string): DbnResult {
  return withNotes(result, [stepsApartNote(model, networkId)]);
}

function withNotes(result: DbnResult, notes: readonly (string | null)[]): DbnResult {
  const { warnings = [] } = result;
  const added = notes.filter((note): note is string => note !== null && !warnings.includes(note));
  return added.length ? { ...result, warnings: [...warnings, ...added] } : result;
}

/** The common sources of one dynamic network. */
function sharedHubsOf(model: Model, networkId: string): string[] {
  const links = ordinaryStepLinks(model, networkId).filter(isShared);
  return [...new Set(links.map(({ sourceNetwork }) => sourceNetwork))];
}

/** The groups that these dynamic networks belong to and that can be calculated together; a note for each that cannot. */
export function sharedHubGroups(
  model: Model,
  networkIds: readonly string[],
): { groups: SharedHubGroup[]; notes: string[] } {
  const groups: SharedHubGroup[] = [];
  const notes: string[] = [];
  for (const group of joinedGroups(model)) {
    if (!group.chains.some((id) => networkIds.includes(id))) continue;
    const { hubs, problems } = groupProblems(model, group.hubs);
    problems.push(...group.chains.flatMap((id) => sharedInputsOf(model, id).problems));
    if (!problems.length) {
      groups.push({ hubs, chains: group.chains });
      continue;
    }
    const names = (ids: string[]) => ids.map((id) => networkName(model, id)).join(', ');
    const [source, its] = hubs.length > 1 ? ['sources', 'their'] : ['source', 'its'];
    notes.push(
      `${names(group.chains)}: not calculated together with their common ${source}, ${names(hubs)} (${problems.join('; ')}) - each reads ${its} result step by step on its own.`,
    );
  }
  return { groups, notes };
}

/** The ordinary networks that are only calculated with the dynamic networks that tell them of their data. */
export function commonSourceIds(model: Model): string[] {
  const chains = model.networks.filter(isDynamicNetwork).map(({ id }) => id);
  return sharedHubGroups(model, chains)
    .groups.filter((group) => hearsOfData(model, group))
    .flatMap(({ hubs }) => hubs);
}

/** Read One-way alone, the sources keep their own results. */
export function hearsOfData(model: Model, { hubs, chains }: SharedHubGroup): boolean {
  return hubs.length > 0 && !chains.every((id) => sharedInputsOf(model, id).oneWay);
}

/**
 * Dynamic networks that share a source or read each other, whether or not they can be calculated together. One that is
 * not drawn to the end has nothing to tell the others.
 */
function joinedGroups(model: Model): SharedHubGroup[] {
  const chains = model.networks.filter(
    (network) => isDynamicNetwork(network) && !network.unrolledFrom && canBePlanned(model, network),
  );
  const feedsOf = new Map(chains.map(({ id }) => [id, dynamicSourcesOf(model, id)]));
  const isFeeding = new Set([...feedsOf.values()].flat());
  let groups: SharedHubGroup[] = [];
  for (const { id } of chains) {
    const hubs = sharedHubsOf(model, id);
    const feeds = feedsOf.get(id)!;
    if (!hubs.length && !feeds.length && !isFeeding.has(id)) continue;
    const meets = (group: SharedHubGroup) =>
      group.hubs.some((hub) => hubs.includes(hub)) ||
      group.chains.some((chain) => feeds.includes(chain) || feedsOf.get(chain)!.includes(id));
    const joined = [...groups.filter(meets), { hubs, chains: [id] }];
    groups = [
      ...groups.filter((group) => !meets(group)),
      {
        hubs: [...new Set(joined.flatMap((group) => group.hubs))],
        chains: joined.flatMap((group) => group.chains),
      },
    ];
  }
  const place = (id: string) => chains.findIndex((each) => each.id === id);
  return groups
    .map(({ hubs, chains: ids }) => ({ hubs, chains: ids.sort((a, b) => place(a) - place(b)) }))
    .sort((a, b) => place(a.chains[0]) - place(b.chains[0]));
}

/** What a dynamic network reads from other dynamic networks at every step. */
export function dynamicFeedsOf(model: Model, networkId: string): DynamicFeeds {
  const dynamic = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  const links = stepLinksInto(model, networkId).filter(({ sourceNetwork }) => dynamic.has(sourceNetwork));
  const feeds: DynamicFeeds = { inputs: {}, problems: [] };
  for (const [node, own] of byTargetNode(links)) {
    if (!own.every((link) => typeOf(link) === 'Marginals')) continue;
    const [{ sourceNetwork: source, sourceNode }] = own;
    const place = `${networkName(model, networkId)}: ${node}`;
    if (own.some((link) => link.sourceNetwork !== source || link.sourceNode !== sourceNode))
      feeds.problems.push(`${place} reads more than one node of another dynamic network`);
    else if (!coversSteps(own)) feeds.problems.push(`${place} has no link for some steps`);
    else feeds.inputs[node] = { source, node: sourceNode };
  }
  return feeds;
}

/** The dynamic networks that this one reads at every step. */
export function dynamicSourcesOf(model: Model, networkId: string): string[] {
  return Object.values(dynamicFeedsOf(model, networkId).inputs).map(({ source }) => source);
}

/** What a dynamic network reads from its common sources. */
export function sharedInputsOf(model: Model, networkId: string): SharedInputs {
  const name = networkName(model, networkId);
  const inputs: SharedInputs['inputs'] = {};
  const problems: string[] = [];
  const types = new Set<NetworkLinkType>();
  for (const [node, links] of byTargetNode(ordinaryStepLinks(model, networkId))) {
    if (!links.some(isShared)) continue;
    const hub = links[0].sourceNetwork;
    const own = new Set(links.map(typeOf));
    if (links.some(({ sourceNetwork }) => sourceNetwork !== hub))
      problems.push(`${name}: ${node} is linked from more than one network`);
    else if (own.size > 1) problems.push(`${name}: ${node} mixes Combined and One-way links`);
    else {
      types.add(typeOf(links[0]));
      if (coversSteps(links))
        inputs[node] = { hub, nodes: inStepOrder(links).map((link) => link.sourceNode) };
      else problems.push(`${name}: ${node} has no link for some steps`);
    }
  }
  if (types.size > 1) problems.push(`${name}: reads its common sources both Combined and One-way`);
  return { inputs, problems, oneWay: types.size === 1 && types.has('MarginalForward') };
}

function networkName({ networks }: Model, networkId: string): string {
  return networks.find(({ id }) => id === networkId)?.name || networkId;
}

function stepLinksInto({ links = [] }: Model, networkId: string): NetworkLink[] {
  return links.filter((link) => link.targetNetwork === networkId && isStepLink(link));
}

function ordinaryStepLinks(model: Model, networkId: string): NetworkLink[] {
  const networks = new Map<string, Network>(model.networks.map((network) => [network.id, network]));
  return stepLinksInto(model, networkId).filter(
    ({ sourceNetwork }) => !isDynamicNetwork(networks.get(sourceNetwork)),
  );
}

function typeOf({ type = 'Marginals' }: NetworkLink): NetworkLinkType {
  return type;
}

function isShared(link: NetworkLink): boolean {
  return typeOf(link) === 'Marginals' || (sharesOneWay && typeOf(link) === 'MarginalForward');
}

function byTargetNode(links: NetworkLink[]): Map<string, NetworkLink[]> {
  const groups = new Map<string, NetworkLink[]>();
  for (const link of links) groups.set(link.targetNode, [...(groups.get(link.targetNode) ?? []), link]);
  return groups;
}

function inStepOrder(links: NetworkLink[]): NetworkLink[] {
  return [...links].sort((a, b) => a.step! - b.step!);
}

/** The steps are 1, 2, 3 and so on, each once. */
function coversSteps(links: NetworkLink[]): boolean {
  return inStepOrder(links).every(({ step }, i) => step === i + 1);
}
