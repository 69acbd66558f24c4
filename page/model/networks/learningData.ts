import type { Case, Model, Observation } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { workingLikelihoodNodes } from '../learning/workingNodes';

/** Cases that held other data for a learning network than the case whose data it keeps. */
export interface LearningDataConflict {
  network: string;
  kept: string;
  cases: string[];
}

/**
 * The data of a learning network are one data set: held by its construct, and repeated as observations on
 * its working nodes in every case. A change of them in one case goes into all.
 */
export function mergeLearningData(
  before: Model,
  model: Model,
  preferredCaseId: string | null | undefined,
): { model: Model; conflicts: LearningDataConflict[] } {
  const conflicts: LearningDataConflict[] = [];
  if (!model.dataSets.length || !model.constructs?.some(({ network }) => network))
    return { model, conflicts };
  // Another model that is put in place was not edited here, whatever its cases are called.
  const previous = before.id === model.id ? before : model;
  let dataSets = model.dataSets;
  const constructs = model.constructs.map((construct) => {
    const { network } = construct;
    const nodes = workingNodesOf(construct);
    if (!network || !nodes.size || !model.networks.some(({ id }) => id === network)) return construct;
    const place: Place = { network, nodes };
    const { data, conflict } = dataOf(construct, place, previous, dataSets, preferredCaseId);
    if (conflict) conflicts.push(conflict);
    if (!data) return construct;
    dataSets = withDataInEveryCase(dataSets, data, place);
    if (construct.data && dataFingerprint(construct.data) === dataFingerprint(data)) return construct;
    return { ...construct, data: data.map((each) => ({ ...each, network })) };
  });
  const sameConstructs = constructs.every((each, i) => each === model.constructs![i]);
  if (sameConstructs && dataSets === model.dataSets) return { model, conflicts };
  return {
    model: { ...model, dataSets, constructs: sameConstructs ? model.constructs : constructs },
    conflicts,
  };
}

/** The nodes of a network that hold a construct's data. */
interface Place {
  network: string;
  nodes: Set<string>;
}

function dataOf(
  construct: LearningConstruct,
  place: Place,
  previous: Model,
  dataSets: Case[],
  preferredCaseId: string | null | undefined,
): { data?: Observation[]; conflict?: LearningDataConflict } {
  const preferred = (cases: Case[]) => cases.find(({ id }) => id === preferredCaseId) ?? cases[0];
  const changed =
    previous.dataSets === dataSets ? [] : dataSets.filter((each) => changedData(previous, each, place));
  const before = previous.constructs?.find(({ id }) => id === construct.id);
  if (changed.length && construct.data === before?.data)
    return { data: observationsAt(preferred(changed).observations, place) };
  if (construct.data) return { data: construct.data };

  const holders = dataSets.filter(({ observations }) => observationsAt(observations, place).length);
  if (!holders.length) return {};
  const kept = preferred(holders);
  const cases = holders
    .filter((each) => fingerprint(each.observations, place) !== fingerprint(kept.observations, place))
    .map(({ id }) => id);
  return {
    data: observationsAt(kept.observations, place),
    ...(cases.length && { conflict: { network: place.network, kept: kept.id, cases } }),
  };
}

function changedData(previous: Model, { id, observations }: Case, place: Place) {
  const before = previous.dataSets.find((each) => each.id === id)?.observations;
  return (
    !!before && before !== observations && fingerprint(before, place) !== fingerprint(observations, place)
  );
}

function withDataInEveryCase(dataSets: Case[], data: Observation[], place: Place): Case[] {
  const wanted = dataFingerprint(data);
  const here = data.map((each) => ({ ...each, network: place.network }));
  const result = dataSets.map((each) => {
    if (fingerprint(each.observations, place) === wanted) return each;
    const others = each.observations.filter((observation) => !isAt(observation, place));
    return { ...each, observations: [...others, ...here] };
  });
  return result.every((each, i) => each === dataSets[i]) ? dataSets : result;
}

function isAt({ network, node, constantName }: Observation, place: Place) {
  return network === place.network && !constantName && place.nodes.has(node);
}

function observationsAt(observations: Observation[], place: Place) {
  return observations.filter((observation) => isAt(observation, place));
}

/** The sets are kept with the roles they come from, so that fingerprints can be kept with the sets. */
const nodesOfRoles = keptFor((roles: NonNullable<LearningConstruct['roles']>) =>
  workingLikelihoodNodes({ roles }),
);

function workingNodesOf({ roles }: LearningConstruct): Set<string> {
  return roles ? nodesOfRoles(roles) : new Set();
}

const placeFingerprints = new WeakMap<Observation[], WeakMap<Set<string>, Map<string, string>>>();

/** Of a case's data at the place. Kept per observation list, as every change of the model asks for it. */
function fingerprint(observations: Observation[], place: Place): string {
  let ofList = placeFingerprints.get(observations);
  if (!ofList) placeFingerprints.set(observations, (ofList = new WeakMap()));
  let ofNodes = ofList.get(place.nodes);
  if (!ofNodes) ofList.set(place.nodes, (ofNodes = new Map()));
  let text = ofNodes.get(place.network);
  if (text === undefined)
    ofNodes.set(place.network, (text = entriesText(observationsAt(observations, place))));
  return text;
}

const dataFingerprint = keptFor(entriesText);

function entriesText(data: Observation[]) {
  const pairs = data.map(({ node, entries }) => [node, entries] as const);
  return JSON.stringify(pairs.sort(([a], [b]) => a.localeCompare(b)));
}
