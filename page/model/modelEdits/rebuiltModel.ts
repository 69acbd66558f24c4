import type {
  Case,
  Model,
  Network,
  Node,
  NodeGroup,
  Observation,
} from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  ConstructDataBinding,
  ConstructSubgraph,
  GlmRow,
  LearningConstruct,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { type CorrectedTexts, correctedTexts } from '../../../common/learning/correctedTexts';
import { insertConstructNodes } from '../clipboard/constructInsertion';
import { conformTables } from '../document/childTables';
import { networkById, withNetwork } from '../document/modelLookUps';
import { withPlacesKept } from '../learning/keptPlaces';
import { workingLikelihoodNodes } from '../learning/workingNodes';
import { renameDynamicNamesAfterSourceChange } from '../links/linkedNameRepairs';
import { withoutEntries, withoutNodes } from '../networkEdits/nodes';
import { memberNodeId } from '../networks/constructLookups';
import { nextNodeGroupId } from '../networks/groups';
import type { StoreState } from '../store/storeState';
import { nodeMadeAgain, type Rebuild, withStatesOf } from './nodeMadeAgain';
import { withoutFormerViews } from './removedNetworks';

/**
 * The model with a construct built anew; nothing when its network is gone. The engine says which nodes there are and how
 * they are calculated. All else on them is their user's and stays, and a node that is no longer made goes as if deleted.
 */
export function rebuiltModel(
  { model }: Pick<StoreState, 'model'>,
  constructId: string,
  subgraph: ConstructSubgraph,
  spec: LearningSpec,
  dataTable?: ConstructDataBinding,
): Model | undefined {
  const construct = model.constructs?.find(({ id }) => id === constructId);
  const group = model.nodeGroups?.find(({ id }) => id === construct?.group);
  const network = networkById(model, construct?.network ?? group?.network);
  if (!construct || !network) return undefined;
  const members = new Set(group?.members.map(memberNodeId));
  const nodes = network.nodes.filter(({ id }) => construct.network || members.has(id));
  const before = new Map(nodes.map((node) => [node.id, node]));
  const built = builtApart(network, before, construct, subgraph, spec);
  let texts: CorrectedTexts | undefined;
  const corrected = () => {
    texts ??= correctedTexts(construct.spec, spec) ?? [];
    return texts;
  };
  const rebuild: Rebuild = { construct, network, before, links: built.links, corrected };

  const changed = withNodesOf(built, withoutGone(built, model, rebuild), rebuild);
  const { nodeGroups, group: ownGroup } = groupsWith(built, changed, rebuild);
  const own = { ...built.construct, group: ownGroup, ...(dataTable && { dataTable }) };
  const rebuilt: Model = {
    ...changed,
    ...(nodeGroups && { nodeGroups }),
    dataSets: changed.dataSets.map((each) => withData(built, each, rebuild)),
    constructs: changed.constructs!.map((each) => (each.id === constructId ? own : each)),
  };
  return withoutFormerViews(withNamesInReaders(model, rebuilt, rebuild), network.id);
}

/** What the engine made. */
interface Built extends Pick<Network, 'nodes' | 'links'> {
  construct: LearningConstruct;
  group?: NodeGroup;
  data: Observation[];
  /** The nodes that were there before. */
  again: ReadonlySet<string>;
}

/** Lets the engine's nodes into a model of their own that holds nothing but the network's other nodes. */
function builtApart(
  network: Network,
  before: ReadonlyMap<string, Node>,
  old: LearningConstruct,
  subgraph: ConstructSubgraph,
  spec: LearningSpec,
): Built {
  const others: Network = {
    ...network,
    nodes: network.nodes.filter(({ id }) => !before.has(id)),
    links: network.links.filter(({ parent, child }) => !before.has(parent) && !before.has(child)),
  };
  const apart: Model = { networks: [others], dataSets: [{ id: 'data', observations: [], results: [] }] };
  const { model } = insertConstructNodes(apart, network.id, 'data', subgraph, old.kind, spec, {
    own: !!old.network,
    id: old.id,
  });
  const [{ nodes, links }] = model.networks;
  const [construct] = model.constructs!;
  const made = nodes.slice(others.nodes.length);
  const isWorking = ({ roles }: LearningConstruct, id: string) => !!entryOf(roles, id)?.working;
  return {
    ...{ nodes: made, links, construct },
    group: model.nodeGroups?.[0],
    data: model.dataSets[0].observations,
    again: new Set(
      made.flatMap(({ id }) => (before.has(id) && isWorking(old, id) === isWorking(construct, id) ? id : [])),
    ),
  };
}

/** The model without the nodes that are no longer made and without what names them or states that they had. */
function withoutGone({ nodes, again }: Built, model: Model, rebuild: Rebuild): Model {
  const { network, before } = rebuild;
  const respelled = nodes
    .filter(({ id }) => again.has(id))
    .reduce((changed, node) => withStatesOf(node, changed, network.id, rebuild), model);
  // The tables below them are written anew, so nothing has to follow here.
  const unlinked = withNetwork(respelled, network.id, (each) => ({ ...each, links: [] }));
  const gone = new Set([...before.keys()].filter((id) => !again.has(id)));
  return withoutNodes(unlinked, networkById(unlinked, network.id)!, gone);
}

function withNodesOf({ nodes, links, again, construct }: Built, model: Model, rebuild: Rebuild): Model {
  const { network, before, construct: old } = rebuild;
  const renewed = renewedPredictions(old, construct);
  const placed = old.network ? withPlacesKept(nodes, network, old) : nodes;
  const now = placed.map((node) =>
    again.has(node.id) && !renewed.has(node.id) ? nodeMadeAgain(node, rebuild) : node,
  );
  const changed = withNetwork(model, network.id, (each) => {
    const others = each.nodes.filter(({ id }) => !before.has(id));
    return withOuterLinks({ ...each, nodes: [...others, ...now], links }, rebuild);
  });
  if (!renewed.size) return changed;
  const isRenewed = ({ network: of, node }: { network?: string; node: string }) =>
    of === network.id && renewed.has(node);
  return { ...changed, dataSets: changed.dataSets.map((each) => withoutEntries(each, isRenewed)) };
}

/**
 * The predictions of a regression that explains another column now, or of another series. Who reads them goes on doing so,
 * but nothing that was said of them is true any more.
 */
function renewedPredictions({ spec: before }: LearningConstruct, { spec, roles = {} }: LearningConstruct) {
  const nameOf = ({ outcome, valueName }: LearningSpec) => outcome ?? valueName;
  const valuesOf = ({ rows, series }: LearningSpec) =>
    JSON.stringify((series ?? (rows as GlmRow[]))?.map(({ y }) => y));
  const isOther = nameOf(before) !== nameOf(spec) && valuesOf(before) !== valuesOf(spec);
  return new Set(isOther ? Object.keys(roles).filter((id) => roles[id].role === 'prediction') : []);
}

/** What other nodes read of the construct they go on reading, where it was made again. */
function withOuterLinks(now: Network, { network, before }: Rebuild): Network {
  const outgoing = network.links.filter(({ parent, child }) => before.has(parent) && !before.has(child));
  if (!outgoing.length) return now;
  const present = new Set(now.nodes.map(({ id }) => id));
  const readers = new Set(outgoing.map(({ child }) => child));
  const others = now.links.filter(({ child }) => !readers.has(child));
  const kept = network.links.filter(({ parent, child }) => readers.has(child) && present.has(parent));
  return conformTables({ ...now, links: [...others, ...kept] }, readers, network);
}

/** New nodes join the construct's node group, when its user has left it one. */
function groupsWith(
  { nodes, group }: Built,
  { nodeGroups = [] }: Model,
  { construct: { group: id }, before }: Rebuild,
): { nodeGroups?: NodeGroup[]; group: string } {
  if (nodeGroups.some((each) => each.id === id)) {
    const added = nodes.flatMap((node) => (before.has(node.id) ? [] : node.id));
    return {
      group: id,
      nodeGroups: nodeGroups.map((each) =>
        each.id === id ? { ...each, members: [...each.members, ...added] } : each,
      ),
    };
  }
  if (before.size || !group) return { group: '' };
  const first = { ...group, id: nextNodeGroupId(nodeGroups) };
  return { group: first.id, nodeGroups: [...nodeGroups, first] };
}

/** The data are the same in every case. */
function withData(
  { construct, data }: Built,
  each: Case,
  { construct: old, network: { id } }: Rebuild,
): Case {
  const holders = new Set([...workingLikelihoodNodes(old), ...workingLikelihoodNodes(construct)]);
  const others = each.observations.filter(
    ({ network = id, node, constantName }) => network !== id || constantName || !holders.has(node),
  );
  return { ...each, observations: [...others, ...data] };
}

/** Other networks read a linked node under its name. */
function withNamesInReaders(old: Model, model: Model, { network, before }: Rebuild): Model {
  return networkById(model, network.id)!
    .nodes.filter(({ id, name }) => before.has(id) && name !== before.get(id)!.name)
    .reduce((changed, { id }) => renameDynamicNamesAfterSourceChange(old, changed, network.id, id), model);
}
