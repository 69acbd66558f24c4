import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { changeInSteps, changePlaces, isRecord, mapEntries } from '../document/changePlaces';

/** Joins a network id and a node id where analyses of the whole model keep a node as one text. */
export const ANALYSIS_KEY_SEPARATOR = '\u0001';

/** Chosen chart colours, by "<network id>·<node id>", the separator and the case id. */
export const COLOR_MAP = 'settings.nodeColors';
const ANALYSIS_COLOR_MAPS = [`analyses.*.${COLOR_MAP}`];

/** Fields that name networks, alone or in lists, anywhere inside an analysis. */
const NETWORK_ID_KEYS = [
  'network',
  'networkId',
  'targetNetwork',
  'sensitivityNetwork',
  'sourceNetwork',
  'scopeNetworkIds',
  'networkIds',
  'bestNetwork',
];
/** The same in what the engine tells of a run. */
const RUN_NETWORK_KEYS = [...NETWORK_ID_KEYS, 'nodeNetwork', 'sourceNet', 'unlawedRootNetwork'];

const NETWORK_ID_PLACES = [
  'networks.*.id',
  'networks.*.derivedFrom.source',
  'networks.*.derivedFrom.homeOf.*.network',
  'networks.*.seriesViewOf.network',
  'networks.*.unrolledFrom.network',
  'networks.*.fittedFrom.network',
  'networks.*.fromSeries.network',
  'links.*.sourceNetwork',
  'links.*.targetNetwork',
  'dataSets.*.observations.*.network',
  'dataSets.*.interventions.*.network',
  'dataSets.*.results.*.network',
  'dataSets.*.engineResults.*.results.*.network',
  'dataSets.*.derivedFor.network',
  'groups.*.members.*',
  'nodeGroups.*.network',
  'constructs.*.network',
  'constructs.*.data.*.network',
  'constructs.*.spec.elicitedFrom.network',
  'constructs.*.next.elicitedFrom.network',
  'riskTable.*.questions.*.network',
  'elicitationArchive.*.network',
  'annotations.*.linkedNetworkId',
  'analyses.*.data.asked.networks.*.id',
  'analyses.*.data.average.byNetwork.*.id',
  'analysesView.networks.*',
  'settings.particle.sharpen.network',
  'settings.particle.requiredNodes.*.network',
  'settings.particle.ignoredNodes.*.network',
];

/** In an analysis: what networks of other words know, each under its id. */
export const COMPARED_NETWORK_MAPS = [
  ...['settings.facts', 'data.asked.facts'].flatMap((facts) => [`${facts}.*.in`, `${facts}.*.ignored`]),
  ...['settings.average', 'settings.assertions', 'data.averaged', 'data.engines'],
];

/** Maps whose keys are network ids. */
const NETWORK_ID_MAPS = [
  ...COMPARED_NETWORK_MAPS.map((place) => `analyses.*.${place}`),
  'mapSavedLayout',
  'dataSets.*.bases',
  'dataSets.*.diagnostics',
  'dataSets.*.engineBuilds',
  'dataSets.*.arcStrengths',
  'dataSets.*.retained.nets',
  'dataSets.*.engineResults.*.diagnostics',
  'dataSets.*.engineResults.*.fp',
  'dataSets.*.engineResults.*.obs',
  'analyses.*.provenance.fp',
  'analyses.*.provenance.obs',
  'analyses.*.provenance.read.bases.*',
  'analyses.*.provenance.read.before.*.*',
];

const ANALYSIS_RECORDS = ['analyses.*.scope', 'analyses.*.settings', 'analyses.*.data'];
const RUN_RECORDS = ['dataSets.*.precisionReport', 'dataSets.*.runStopReason', 'dataSets.*.sharpen'];

/** Whether the analysis asks about the network. */
export function analysisNamesNetwork(analysis: Analysis, networkId: string): boolean {
  const renamed = (value: unknown) => rewriteNetworkIdsInValue(value, networkId, `${networkId}_`);
  return changePlaces(analysis, ['scope', 'settings'], renamed) !== analysis;
}

/** The model with the network, and all that refers to it, under its new id. */
export function renameNetworkId(model: Model, from: string, to: string): Model {
  return changeInSteps(model, [
    [NETWORK_ID_PLACES, (id) => (id === from ? to : id)],
    [NETWORK_ID_MAPS, (map) => renameKey(map, from, to)],
    [ANALYSIS_RECORDS, (value) => rewriteNetworkIdsInValue(value, from, to)],
    [['analyses.*'], (analysis) => renameCompared(analysis as Analysis, from, to)],
    [ANALYSIS_COLOR_MAPS, (map) => renameKeyStarts(map, `${from}·`, `${to}·`)],
    [['dataSets.*.diagnostics', ...RUN_RECORDS], (value) => rewriteFields(value, RUN_NETWORK_KEYS, from, to)],
  ]);
}

const COMPARED_NETWORK_PLACES = [
  'parameters.*.node',
  'largest.*.node',
  'pairwise.*.a',
  'pairwise.*.b',
  'states.rows.*.node',
  'statePairs.*.a',
  'statePairs.*.b',
  'notCalculated.*',
].map((place) => `data.${place}`);

/** What is compared across networks bears their ids. */
function renameCompared(analysis: Analysis, from: string, to: string): Analysis {
  if (analysis.kind !== 'acrossNetworks') return analysis;
  return changePlaces(analysis, COMPARED_NETWORK_PLACES, (id) => (id === from ? to : id));
}

/** The value with the network's new id in every field that names networks. */
function rewriteNetworkIdsInValue<T>(value: T, from: string, to: string): T {
  const inNodeKey = (text: string) =>
    text.startsWith(from + ANALYSIS_KEY_SEPARATOR) ? to + text.slice(from.length) : text;
  return rewriteFields(value, NETWORK_ID_KEYS, from, to, inNodeKey);
}

const CASE_ID_KEYS = ['case', 'caseId', 'caseIds', 'caseName', 'dataSet', 'dataSetId', 'selCases'];

const CASE_ID_PLACES = [
  'dataSets.*.id',
  'networks.*.entryValidation.referenceCase',
  'networks.*.entryValidation.basisCase',
  'networks.*.nodes.*.chart.cases.*',
  'settings.particle.sharpen.case',
  'analysesView.cases.*',
];

/** Maps whose keys are case ids. */
const CASE_ID_MAPS = [
  'networks.*.dbnCaseResults',
  'analyses.*.provenance.read.bases',
  'analyses.*.provenance.read.before.*',
  'analyses.*.data.**.byCase',
  'analyses.*.data.generated.networkIds',
  'analyses.*.data.**.overriddenByCase',
  'analyses.*.data.**.drawnByCase',
];

/** The model with the case, and all that refers to it, under its new id. */
export function renameCaseId(model: Model, from: string, to: string): Model {
  const uid = model.dataSets.find(({ id }) => id === from)?.uid;
  const inFields = (value: unknown) => rewriteFields(value, CASE_ID_KEYS, from, to);
  return changeInSteps(model, [
    [CASE_ID_PLACES, (id) => (id === from ? to : id)],
    [CASE_ID_MAPS, (map) => renameKey(map, from, to)],
    [ANALYSIS_COLOR_MAPS, (map) => renameKeyEnds(map, from, to)],
    [['analyses.*.settings', 'analyses.*.data', ...RUN_RECORDS], inFields],
    [['analyses.*'], (analysis) => followCase(analysis as Analysis, from, to, uid)],
  ]);
}

/** An analysis knows its case by the uid, which stays, and only without one by the id. */
function followCase(analysis: Analysis, from: string, to: string, uid?: string): Analysis {
  const { scope, settings } = analysis;
  const reads = scope.dataSetUid && uid ? scope.dataSetUid === uid : scope.dataSetId === from;
  if (!reads) return analysis;
  return {
    ...analysis,
    scope: { ...scope, dataSetId: to },
    settings: settings.dataSetId ? { ...settings, dataSetId: to } : settings,
  };
}

/** The map with another start of all keys that have this one. */
export function renameKeyStarts<T>(map: T, from: string, to: string): T {
  return renameKeys(map, (key) => (key.startsWith(from) ? to + key.slice(from.length) : key));
}

function renameKeyEnds<T>(map: T, from: string, to: string): T {
  const end = ANALYSIS_KEY_SEPARATOR + from;
  return renameKeys(map, (key) => (key.endsWith(end) ? key.slice(0, -from.length) + to : key));
}

function renameKeys<T>(map: T, renamed: (key: string) => string): T {
  const keys = isRecord(map) ? Object.keys(map) : [];
  return keys.reduce((done, key) => renameKey(done, key, renamed(key)), map);
}

/** The map with one key renamed in its place; the same map when it has no such key. */
export function renameKey<T>(map: T, from: string, to: string): T {
  if (!isRecord(map) || Array.isArray(map) || !Object.hasOwn(map, from) || from === to) return map;
  const renamed: Record<string, unknown> = {};
  for (const key of Object.keys(map)) if (key !== to) renamed[key === from ? to : key] = map[key];
  return renamed as T;
}

/** Replaces a text wherever one of the fields holds it, alone or in a list; other texts go through `otherwise`. */
function rewriteFields<T>(
  value: T,
  fields: readonly string[],
  from: string,
  to: string,
  otherwise = (text: string) => text,
): T {
  const rewrite = (entry: unknown, field: string): unknown => {
    if (typeof entry === 'string') return entry === from && fields.includes(field) ? to : otherwise(entry);
    return mapEntries(entry, (inner, key) => rewrite(inner, Array.isArray(entry) ? field : key));
  };
  return rewrite(value, '') as T;
}
