/*
 * Writes several worlds side by side as ordinary networks: a node that is forced, or that carries
 * a change on to the outcome, gets a copy for that world, and what no world changes stays single
 * and is shared. The networks that take part are settled first, then one draft for each is filled,
 * world by world and parents first; whatever cannot be written ends in undefined. The returned
 * object still works on these drafts, so `addEffect` has to be called before `finish`, which turns
 * them into networks and sorts the links by whether their source is among them.
 */
import type {
  DerivedFrom,
  GeneratedNodes,
  Network,
  NetworkLink,
  Node,
} from '../../common/document/documentTypes';
import type { GeneratedNetwork, NodeSetting } from '../../common/routes/causalRouteTypes';
import { records } from '../document/foreignRecords';
import { passesDistribution } from '../document/links';
import type { CaseSetting, EngineModel, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { isNumber } from '../document/states';
import { copiedNode, forcedNode, joinedNode } from './copiedNode';
import type { Question } from './question';

export interface World {
  /** Ends the ids of its nodes. */
  suffix: string;
  /**
   * Stands in brackets after the names of its copies, and under their ids in `Draft.worlds`.
   */
  label: string;
  forced: CaseSetting['interventions'];
}

/** A network of the question with its copies of nodes in other worlds. */
interface Draft {
  /**
   * Stays as it is: `nodes` and `links` are arrays of the draft's own, to which copies are
   * appended.
   */
  source: Network;
  nodes: Node[];
  links: Network['links'];
  /** By node id. */
  worlds: Record<string, string>;
  /**
   * For a node that is fed from another network of the group this names the source there, else the
   * node itself. Copies take over the entry of their original.
   */
  homeOf: NonNullable<DerivedFrom['homeOf']>;
}

/** The worlds side by side, in one network for each that the question spans. Nothing where that cannot be written. */
export function worldNetworks(question: Question, outcome: ModelNode, worlds: World[]) {
  const { document, model, facts } = question;
  const spanned = networksSpanned(question, outcome, worlds);
  if (!spanned) return undefined;
  const place = model.groups.findIndex(({ networks }) => networks.includes(outcome.network));
  const { variables, positions } = preparedGroup(model, place).group;
  // Where its state is all that is given, the number in it has a noise of its own.
  if (isNumber(outcome) && variables[positions.get(nodeKey(outcome))!].node.states) return undefined;
  // The order matters twice below: a change reaches a node only if its sources were visited
  // before, and a copy finds the new ids of its parents in `names`. Nodes without a place in their
  // network are left out, since `own.index` picks from the source's nodes.
  const parentsFirst = variables
    .flatMap(({ as }) => as)
    .filter(({ index, network }) => index >= 0 && spanned.includes(network));

  const drafts = new Map(spanned.map((network) => [network, draftOf(question, network)]));
  const home = drafts.get(outcome.network)!;
  const ids = [...drafts.values()].map(({ source }) => source.id);
  // Ids are compared in lower case and across all drafts, so that one id names one node even where
  // `finish` looks up sets by id alone.
  const taken = new Set([...drafts.values()].flatMap(({ nodes }) => nodes.map(({ id }) => id.toLowerCase())));
  // A taken id gets a number from 2 on: asking for `effect` three times gives `effect`, `effect2`
  // and `effect3`.
  const freeId = (text: string) => {
    let id = text;
    for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${text}${n}`;
    taken.add(id.toLowerCase());
    return id;
  };
  const incoming = records(document.links).filter(({ targetNetwork }) => ids.includes(targetNetwork));
  // A list of its own, because `incoming` must keep to the originals: otherwise links made for one
  // world would be among those searched for the next.
  const into = incoming.slice();
  const sets: NodeSetting[] = [];
  const outcomes: string[] = [];
  for (const { suffix, label, forced } of worlds) {
    const copies = new Map(spanned.map((network) => [network, new Map<string, string>()]));
    const asked = leadingTo(model, outcome, parentsFirst, forced);
    // Forced nodes and all that follows from them in this world. With X → Y ← M and X forced, X
    // and Y are changed, while M is not and goes on feeding both the old Y and its copy.
    const changed = new Set<string>();
    for (const own of parentsFirst) {
      const set = forced.get(nodeKey(own));
      const sources = sourcesOf(model, own);
      if (!set && !sources.some((source) => changed.has(nodeKey(source)))) continue;
      changed.add(nodeKey(own));
      const draft = drafts.get(own.network)!;
      draft.worlds[own.id] = 'factual';
      // A changed node that doesn't lead to the outcome needs no copy, though it stays in
      // `changed` for those after it. A forced one is copied in any case, so that its set has a
      // node to name.
      if (!set && !asked.has(nodeKey(own))) continue;
      const node = draft.source.nodes[own.index];
      const names = copies.get(own.network)!;
      const text = { id: freeId(`${own.id}_${suffix}`), name: `${own.name} (${label})` };
      const put = set && forcedNode(model, own, node, text, names, set);
      const joins = own.fedBy !== undefined;
      const copy = set ? put : joins ? joinedNode(node, text) : copiedNode(model, own, node, text, names);
      if (!copy) return undefined;
      names.set(own.id, text.id);
      draft.nodes.push(copy.node);
      draft.links.push(...copy.parents.map((parent) => ({ parent, child: text.id })));
      draft.worlds[text.id] = label;
      draft.homeOf[text.id] = draft.homeOf[own.id];
      if (put) sets.push({ node: text.id, ...put.set });
      const read = incoming.filter(
        ({ targetNetwork, targetNode }) => targetNetwork === draft.source.id && targetNode === own.id,
      );
      const [source] = sources;
      // The only source of a joined node must have changed for this line to be reached, and it
      // leads to the outcome because this node does. So its copy was made earlier in the order,
      // and the link is moved to run from copy to copy.
      if (joins && !set) {
        const sourceNode = copies.get(source.network)!.get(source.id)!;
        const joining = read.find(
          (link) => link.sourceNetwork === model.networks[source.network].id && link.sourceNode === source.id,
        )!;
        into.push({ ...joining, sourceNode, targetNode: text.id });
      } else if (own.passed.size && put?.set.value === undefined)
        into.push(...read.map((link) => ({ ...link, targetNode: text.id })));
    }
    // Where nothing that is forced reaches the outcome, it has no copy and the original answers
    // for this world too.
    outcomes.push(copies.get(outcome.network)!.get(outcome.id) ?? outcome.id);
  }

  return {
    outcomes,
    // Adds a node for the difference of two outcomes to the outcome's network and returns its id.
    // Both ids are the same when neither world changes the outcome; the set then leaves one link
    // instead of two equal ones.
    addEffect(there: string, before: string, words: string): string {
      const id = freeId('effect');
      home.nodes.push({
        id,
        name: `Effect ${words} on ${outcome.name}`,
        configuration: {
          type: 'ContinuousInterval',
          simulated: true,
          states: [],
          table: { type: 'Expression', expressions: [`Arithmetic(${there} - ${before})`] },
        },
      });
      home.links.push(...[...new Set([there, before])].map((parent) => ({ parent, child: id })));
      return id;
    },
    // Only the outcome's network gets the answers to read. With several networks, `split` holds
    // them all, and `network` is the first, which is the outcome's because `networksSpanned`
    // starts with it.
    finish(read: GeneratedNodes, more: Pick<DerivedFrom, 'contrasts'> = {}): GeneratedNetwork {
      const isSplit = drafts.size > 1;
      const links = into.filter(({ sourceNetwork }) => ids.includes(sourceNetwork));
      const fixedInputLinks = into.filter((link) => !links.includes(link));
      const answers = { outcome: outcome.id, read, ...more };
      const networks = [...drafts.values()].map((draft) =>
        networkOf(draft, links, {
          ...(draft === home && answers),
          worlds: draft.worlds,
          ...(isSplit && { homeOf: draft.homeOf }),
          do: sets.filter(({ node }) => Object.hasOwn(draft.worlds, node)),
        }),
      );
      const observations = facts.observations.flatMap(
        ({ node, network = home.source.id, entries: [{ value }] }): NodeSetting[] =>
          // Others are known where they are: the question reads them from there.
          ids.includes(network)
            ? [
                {
                  node,
                  ...(isSplit && { network }),
                  ...(typeof value === 'number' ? { value } : { state: String(value) }),
                },
              ]
            : [],
      );
      const [network] = networks;
      // Here all sets are listed, whereas each network in `split` lists those of its own nodes.
      const derivedFrom = { ...network.derivedFrom, do: sets };
      return {
        network: { ...network, derivedFrom },
        observations,
        interventions: [],
        fixedInputLinks,
        read,
        ...(isSplit && {
          split: { networks, links, outcomeNetwork: home.source.id, observations, fixedInputLinks },
        }),
      };
    },
  };
}

/**
 * Positions of the networks that say something of the question, the outcome's first: where something is known or forced,
 * and all that these read as a part of the same calculation.
 */
function networksSpanned(
  { document, model, facts }: Question,
  outcome: ModelNode,
  worlds: World[],
): number[] | undefined {
  const { networks, links } = model;
  const together = model.groups.find((group) => group.networks.includes(outcome.network))!.networks;
  // A key begins with the position of the node's network, and parseInt stops at the first
  // character that is no digit.
  const forced = worlds.flatMap((world) => [...world.forced.keys()].map((key) => Number.parseInt(key, 10)));
  // Noise is carried over inside a group only.
  if (forced.some((network) => !together.includes(network))) return undefined;
  const known = facts.observations.map(({ network }) => networks.findIndex(({ id }) => id === network));
  // The outcome's network goes in first and a set keeps that order, which `finish` relies on.
  // Observations in other groups, or in networks that the model doesn't have, are dropped here.
  const spanned = new Set([
    outcome.network,
    ...forced,
    ...known.filter((network) => together.includes(network)),
  ]);
  // Links between two different networks of one group. Followed backwards from target to source,
  // they bring in what the spanned networks read, directly or through others.
  const joins = links.filter(({ inside, sourceNetwork, targetNetwork }) => {
    return inside && sourceNetwork !== targetNetwork;
  });
  // A set also goes through what is added to it on the way.
  for (const network of spanned)
    for (const { sourceNetwork, targetNetwork } of joins)
      if (targetNetwork === network) spanned.add(sourceNetwork);
  const isPlain = (position: number) =>
    document.networks.find(({ id }) => id === networks[position].id)!.kind !== 'dynamic' &&
    networks[position].nodes.every(
      ({ table }) =>
        table.kind !== 'expressions' || table.expressions.every(({ kind }) => kind !== 'generated'),
    );
  // A figure of a node, or a value read by the node's name, is another one in each world.
  const isJoined = (link: (typeof joins)[0]) =>
    !spanned.has(link.targetNetwork) ||
    (passesDistribution(link) && !networks[link.targetNetwork].nodes[link.targetNode].passed.size);
  // One network or link that cannot be copied faithfully gives up the whole, as the worlds would
  // otherwise differ by more than what is forced. Links into networks that aren't spanned don't
  // count.
  return [...spanned].every(isPlain) && joins.every(isJoined) ? [...spanned] : undefined;
}

function draftOf({ document, model }: Question, network: number): Draft {
  const { id, nodes } = model.networks[network];
  const source = document.networks.find((each) => each.id === id)!;
  // A source outside the group gives no entry in `sourcesOf`, so such a node is its own home.
  const homes = nodes.map((node) => {
    const from = node.fedBy === undefined ? undefined : sourcesOf(model, node)[0];
    const home = from ?? node;
    return [node.id, { network: model.networks[home.network].id, node: home.id }] as const;
  });
  return {
    source,
    nodes: source.nodes.slice(),
    links: source.links.map(({ parent, child }) => ({ parent, child })),
    worlds: Object.fromEntries(source.nodes.map((node) => [node.id, 'shared'])),
    homeOf: Object.fromEntries(homes),
  };
}

/** What a node follows from, as far as it is calculated together with it. */
function sourcesOf({ links, networks }: EngineModel, { network, fedBy, parents }: ModelNode): ModelNode[] {
  // A fed node follows its link instead of its parents. If the link comes from outside the group
  // the list is empty, so no change passes along it.
  if (fedBy === undefined) return parents.map((parent) => networks[network].nodes[parent]);
  const { inside, sourceNetwork, sourceNode } = links[fedBy];
  return inside ? [networks[sourceNetwork].nodes[sourceNode]] : [];
}

/** Keys of the nodes on which the outcome hangs, itself included: what is forced hangs on none. */
function leadingTo(
  model: EngineModel,
  outcome: ModelNode,
  parentsFirst: readonly ModelNode[],
  forced: World['forced'],
): ReadonlySet<string> {
  // Going backwards, all children of a node are seen before the node itself, so one pass is
  // enough. With A → B → Y and B forced, Y and B are found but A is not.
  const found = new Set([nodeKey(outcome)]);
  for (const node of parentsFirst.toReversed())
    if (found.has(nodeKey(node)) && !forced.has(nodeKey(node)))
      for (const source of sourcesOf(model, node)) found.add(nodeKey(source));
  return found;
}

function networkOf(
  { source: { id, name, settings }, nodes, links }: Draft,
  between: readonly NetworkLink[],
  derivedFrom: DerivedFrom,
): Network {
  // Nodes that another of these networks reads are marked as outputs, on a copy, so that the
  // document's own nodes don't change.
  const feeds = new Set(between.flatMap((link) => (link.sourceNetwork === id ? link.sourceNode : [])));
  const asOutput = ({ configuration, ...node }: Node): Node => ({
    ...node,
    configuration: { ...configuration, output: true },
  });
  return {
    id,
    name,
    kind: 'causal',
    nodes: nodes.map((node) => (feeds.has(node.id) ? asOutput(node) : node)),
    links,
    ...(settings && { settings }),
    derivedFrom,
  };
}
