/*
 * Finds references to networks and nodes that don't exist, and offers two remedies.
 * findDanglingReferences gathers findings from one helper for each part of the model, then removes
 * repeats. dropDanglingReferences removes the idle ones by the same tests, so a finding's
 * removable flag and the dropping must change together; links and analyses are reported but never
 * dropped. repairSanitizedNetworkIds instead renames references whose network id is an old form of
 * an existing one. Functions that change nothing return the object they were given, which lets
 * callers compare by identity.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network } from '../../../common/document/documentTypes';
import { sanitizeIdentifier } from '../../../common/document/identifiers';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { isRecord } from '../document/changePlaces';
import { groupableMembers } from './groups';
import { renameNetworkId } from './idRenames';

/** Something in the model that names a network or node that is no longer there. */
export interface DanglingReference {
  /** What refers. */
  where: string;
  /** The id, or "<network id>.<node id>". */
  missing: string;
  /** The repair may drop it. */
  removable: boolean;
  /** The id is an old form of an existing network's id. */
  repairable: boolean;
}

/**
 * A helper that leaves removable out means false; the default is filled in where the findings are
 * gathered.
 */
type Finding = Pick<DanglingReference, 'where' | 'missing'> & { removable?: boolean };

export function findDanglingReferences(model: Model): DanglingReference[] {
  const lookup = lookupOf(model);
  const repairs = repairableNetworkIds(model);
  // A finding may be a bare network id or have a node behind it: with “weather!” as the old id,
  // both “weather!” and “weather!.wet” match.
  const isOldForm = (missing: string) =>
    [...repairs.keys()].some((old) => missing === old || missing.startsWith(`${old}.`));
  const seen = new Set<string>();
  return [
    ...inNetworkGroups(model, lookup),
    ...inNodeGroups(model, lookup),
    ...inConstructs(model, lookup, repairs),
    ...inLinks(model, lookup),
    ...(model.analyses ?? []).flatMap((analysis) => inAnalysis(analysis, lookup)),
    ...inQuestions(model, lookup),
  ].flatMap(({ where, missing, removable = false }) => {
    // The same pair can be found twice, for instance when an analysis names a network in its scope
    // and its settings. The first finding wins, and the null character keeps the two parts from
    // running together.
    const key = `${where}\0${missing}`;
    if (seen.has(key)) return [];
    seen.add(key);
    return [{ where, missing, removable, repairable: isOldForm(missing) }];
  });
}

/** The model without the references that say nothing any more; the same model when there are none. */
export function dropDanglingReferences(model: Model): Model {
  // The lists of groups below are always rebuilt, so this early return is what keeps the model's
  // identity when nothing can go.
  if (!findDanglingReferences(model).some(({ removable }) => removable)) return model;
  const lookup = lookupOf(model);
  const repairs = repairableNetworkIds(model);
  const { groups, nodeGroups, constructs, riskTable } = model;
  // A question is dropped if its network exists but its node doesn't. If the network is gone too,
  // it stays and is only reported, as in inQuestions.
  const asksForNothing = (question: unknown) =>
    isRecord(question) &&
    !!question.node &&
    lookup.networks.has(question.network as string) &&
    !lookup.hasNode(question.network, question.node);
  // Each list is written only where the model has it, so an absent list stays absent. A network
  // group that loses its last member stays as an empty group.
  return {
    ...model,
    ...(groups && {
      groups: groups.map((group) => ({
        ...group,
        members: group.members.filter((id) => lookup.networks.has(id)),
      })),
    }),
    ...(nodeGroups && {
      nodeGroups: nodeGroups
        .filter(({ network }) => lookup.networks.has(network))
        .map((group) => ({
          ...group,
          members: group.members.filter((key) => lookup.hasMember(group.network, key)),
        })),
    }),
    ...(constructs && {
      constructs: sameOrFiltered(constructs, (each) => !isOrphan(each, lookup, repairs)),
    }),
    ...(Array.isArray(riskTable) && {
      riskTable: sameOrMapped(riskTable as (Questionnaire | null)[], (questionnaire) => {
        const questions = questionnaire?.questions;
        if (!Array.isArray(questions)) return questionnaire;
        const kept = sameOrFiltered(questions, (question) => !asksForNothing(question));
        // An untouched questionnaire keeps its identity, so that sameOrMapped can tell that the
        // whole table is unchanged.
        return kept === questions ? questionnaire : { ...questionnaire, questions: kept };
      }) as unknown as Model['riskTable'],
    }),
  };
}

/** Every network id that the model refers to, there or not. */
function referencedNetworkIds(model: Model): Set<string> {
  // Gathers loosely typed values, since settings and questions may hold anything; the filter at
  // the end keeps the usable ids.
  const ids: unknown[] = [
    ...(model.groups ?? []).flatMap(({ members }) => members),
    ...(model.nodeGroups ?? []).map(({ network }) => network),
    ...(model.links ?? []).flatMap(({ sourceNetwork, targetNetwork }) => [sourceNetwork, targetNetwork]),
    ...(model.analyses ?? []).flatMap(networkIdsOfAnalysis),
    ...(model.constructs ?? []).map(({ network }) => network),
    ...questionsOf(model).map(({ network }) => network),
    ...model.dataSets.flatMap(({ diagnostics, observations, results }) => [
      ...Object.keys(diagnostics ?? {}),
      ...[...(observations ?? []), ...(results ?? [])].map(({ network }) => network),
    ]),
  ];
  // “*” means the whole model in an analysis's scope and is no network's id.
  return new Set(ids.filter((id): id is string => typeof id === 'string' && id !== '' && id !== '*'));
}

/** Old network id → the existing id that it became, where no other old id could have become it too. */
export function repairableNetworkIds(model: Model): Map<string, string> {
  const existing = new Set(model.networks.map(({ id }) => id));
  // An old id qualifies if no network bears it and its sanitized form is an existing id, such as
  // “weather!” for “weather”.
  const candidates = [...referencedNetworkIds(model)]
    .filter((old) => !existing.has(old))
    .map((old) => [old, sanitizeIdentifier(old, 'net_')] as const)
    .filter(([old, id]) => id !== old && existing.has(id));
  // Two old ids with the same sanitized form can't be told apart, so both are left out rather than
  // merged into one network.
  const isOnlyOne = (id: string) => candidates.filter((candidate) => candidate[1] === id).length === 1;
  return new Map(candidates.filter(([, id]) => isOnlyOne(id)));
}

export function repairSanitizedNetworkIds(model: Model): Model {
  // Each rename works on the result of the one before; without repairs the reduce returns the
  // model itself.
  return [...repairableNetworkIds(model)].reduce(
    (repaired, [old, id]) => renameNetworkId(repaired, old, id),
    model,
  );
}

/**
 * Built once for each run, so that the many checks are set lookups and not repeated searches
 * through the networks.
 */
interface Lookup {
  networks: ReadonlyMap<string, Network>;
  hasNode(networkId: unknown, nodeId: unknown): boolean;
  /** A node, or a constant of one. */
  hasMember(networkId: string, key: string): boolean;
}

function lookupOf(model: Model): Lookup {
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  // Kept apart from the nodes because node groups may also hold constants, which links, analyses
  // and questions can't refer to here.
  const members = new Map(model.networks.map((network) => [network.id, new Set(groupableMembers(network))]));
  const nodes = new Map(model.networks.map(({ id, nodes }) => [id, new Set(nodes.map((node) => node.id))]));
  return {
    networks,
    // Takes unknown values because settings and questions are untyped. An unknown network or an id
    // that isn't a string simply gives false.
    hasNode: (networkId, nodeId) => !!nodes.get(networkId as string)?.has(nodeId as string),
    hasMember: (networkId, key) => !!members.get(networkId)?.has(key),
  };
}

function inNetworkGroups({ groups = [] }: Model, { networks }: Lookup): Finding[] {
  return groups.flatMap(({ label, members }) =>
    members
      .filter((id) => !networks.has(id))
      .map((missing) => ({ where: `Network group “${label}”`, missing, removable: true })),
  );
}

function inNodeGroups({ nodeGroups = [] }: Model, { networks, hasMember }: Lookup): Finding[] {
  return nodeGroups.flatMap(({ label, network, members }) => {
    const where = `Node group “${label}”`;
    // A lost network is told once for the group, not again for each of its members.
    if (!networks.has(network)) return [{ where, missing: network, removable: true }];
    return members
      .filter((key) => !hasMember(network, key))
      .map((missing) => ({ where: `${where} in ${network}`, missing, removable: true }));
  });
}

/**
 * Both findings of a construct share one removable flag, which depends on its network alone. A
 * missing group on an existing network is therefore reported but not removable.
 */
function inConstructs(model: Model, lookup: Lookup, repairs: ReadonlyMap<string, string>): Finding[] {
  const groups = new Set(model.nodeGroups?.map(({ id }) => id));
  return (model.constructs ?? []).flatMap((construct) => {
    const { id, network, group } = construct;
    const removable = isOrphan(construct, lookup, repairs);
    return [
      ...(network && !lookup.networks.has(network)
        ? [{ where: `Learning network record ${id}`, missing: network, removable }]
        : []),
      ...(group && !groups.has(group)
        ? [{ where: `Learning network ${network || id}`, missing: group, removable }]
        : []),
    ];
  });
}

/** The construct's network was deleted. */
function isOrphan(
  { network }: LearningConstruct,
  { networks }: Lookup,
  repairs: ReadonlyMap<string, string>,
) {
  // A network id that can be repaired doesn't make an orphan: dropping the construct would lose a
  // record that a rename can reconnect. A construct that names no network isn't one either.
  return !!network && !networks.has(network) && !repairs.has(network);
}

function inLinks({ links = [] }: Model, { hasNode }: Lookup): Finding[] {
  return links.flatMap(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => {
    // The ends are checked separately, so a link that lost both gives two findings, each placed by
    // the opposite end.
    const [source, target] = [`${sourceNetwork}.${sourceNode}`, `${targetNetwork}.${targetNode}`];
    return [
      ...(hasNode(sourceNetwork, sourceNode)
        ? []
        : [{ where: `Cross-network link into ${target}`, missing: source }]),
      ...(hasNode(targetNetwork, targetNode)
        ? []
        : [{ where: `Cross-network link from ${source}`, missing: target }]),
    ];
  });
}

/** Nodes that an analysis is about: an id in its own network, or a record with the network. */
function nodeRefsOf({ scope, settings }: Analysis): unknown[] {
  const lists = [
    (scope as { nodeIds?: unknown }).nodeIds,
    settings?.nodes,
    settings?.selNodes,
    settings?.sensitivityNodes,
  ];
  // Settings that aren't lists count as empty. The single target may be undefined; inAnalysis
  // skips such entries.
  return [...lists.flatMap((list) => (Array.isArray(list) ? list : [])), settings?.target];
}

function networkIdsOfAnalysis({ scope, settings }: Analysis): unknown[] {
  const { nodes, selNodes, sensitivityNodes, target, targetNetwork, networkId, networkIds } = settings ?? {};
  // The target is wrapped in a list to be read like the others. Plain ids yield false here, which
  // referencedNetworkIds filters out along with everything else that isn't a string.
  const inRecords = [nodes, selNodes, sensitivityNodes, [target]].flatMap((list) =>
    Array.isArray(list) ? list.map((each) => isRecord(each) && each.network) : [],
  );
  return [
    scope?.networkId,
    ...(scope?.scopeNetworkIds ?? []),
    targetNetwork,
    ...inRecords,
    networkId,
    ...(Array.isArray(networkIds) ? networkIds : []),
  ];
}

function inAnalysis(analysis: Analysis, { networks, hasNode }: Lookup): Finding[] {
  const { scope, settings = {}, title } = analysis;
  const missing: unknown[] = [];
  const wholeModel = scope.networkId === '*';
  // Without a network of its own, a whole-model analysis gives no default to references that name
  // none.
  const own = wholeModel ? undefined : scope.networkId;
  const isGone = (id: unknown) => typeof id === 'string' && id !== '' && !networks.has(id);
  // Stops here, since every node of the lost network would otherwise be reported as well.
  if (own && isGone(own)) return [{ where: `Analysis “${title}”`, missing: own }];

  const listed = Array.isArray(settings.networkIds) ? settings.networkIds : [];
  missing.push(...[...(scope.scopeNetworkIds ?? []), ...listed].filter(isGone));
  // The target network in the settings counts only for a whole-model analysis; otherwise the
  // target node is looked up in the analysis's own network.
  const target = wholeModel ? settings.targetNetwork : own;
  if (isGone(target)) missing.push(target);
  const { targetNode } = settings;
  // The node is checked only in an existing network; a lost one has been reported just above.
  if (typeof targetNode === 'string' && targetNode && networks.has(target as string))
    if (!hasNode(target, targetNode)) missing.push(`${target}.${targetNode}`);

  for (const reference of nodeRefsOf(analysis)) {
    // A plain id becomes a record without a network, and the analysis's own network fills the gap.
    // A record that names its network keeps it.
    const { network = own, node } = isRecord(reference) ? reference : { node: reference };
    // A node that can't be placed in any network can't be called missing, so it is passed over.
    if (!network || !node || typeof node !== 'string') continue;
    if (isGone(network)) missing.push(network);
    else if (!hasNode(network, node)) missing.push(`${network}.${node}`);
  }
  return missing.map((each) => ({ where: `Analysis “${title}”`, missing: String(each) }));
}

interface Questionnaire {
  name?: string;
  questions?: unknown[];
}

/** The risk table is a list of questionnaires in some files, and a plain record in others. */
function questionsOf({ riskTable }: Model) {
  if (!Array.isArray(riskTable)) return [];
  return (riskTable as (Questionnaire | null)[]).flatMap((questionnaire) =>
    (Array.isArray(questionnaire?.questions) ? questionnaire.questions : []).filter(isRecord),
  );
}

function inQuestions(model: Model, { networks, hasNode }: Lookup): Finding[] {
  return questionsOf(model).flatMap(({ name, network, node }) => {
    // A question without a network or node refers to nothing yet and isn't reported.
    if (!network || !node || hasNode(network, node)) return [];
    return {
      where: `Risk-table question “${name ?? ''}”`,
      missing: `${network}.${node}`,
      removable: networks.has(network as string),
    };
  });
}

function sameOrFiltered<T>(list: T[], stays: (item: T) => boolean): T[] {
  const kept = list.filter(stays);
  // Filtering can only remove, so an equal length proves that nothing changed and the original
  // list can stand.
  return kept.length === list.length ? list : kept;
}

function sameOrMapped<T>(list: T[], change: (item: T) => T): T[] {
  const changed = list.map(change);
  // Compares by identity: the change must return the item itself when it leaves it alone, or the
  // list counts as changed.
  return changed.every((item, i) => item === list[i]) ? list : changed;
}
