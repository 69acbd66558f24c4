import type { Model, Network, NetworkLink, Observation } from '../../../common/document/documentTypes';
import { tablesNamedBy } from '../dataTables/tableReaders';
import { networkFingerprint, observationFingerprint, tableFingerprint } from './fingerprints';
import { caseById, networkById } from './storeModelHelpers';

/** What the user is told when an answer of the engine comes too late. */
export const MODEL_CHANGED_MEANWHILE = 'The model changed meanwhile, so nothing was applied.';

const ofLinks = new WeakMap<NetworkLink[], string>();

/**
 * What a case's results rest on beside networks and findings, as text: the links between networks, the
 * settings of the calculation, data tables that expressions name, and the case's interventions with the ranges of
 * its censored findings. It keeps their field names, by which the ids inside it follow a rename.
 */
export function calculationContext(model: Model, caseId: string): string {
  const { interventions = [], observations = [] } = caseById(model, caseId) ?? {};
  const known = `"interventions":${JSON.stringify(interventions)}${rangesText(observations)}`;
  const settings = calculationSettingsText(model);
  return `{"links":${linksText(model.links)},"settings":${settings}${tablesText(model)},${known}}`;
}

/** The settings on which the results of every network rest. */
export function calculationSettingsText({ settings = {} }: Model): string {
  const { iterations, convergence, tolerance, sampleSizeRanked, splitMetric, particle } = settings;
  return JSON.stringify({
    iterations,
    convergence,
    tolerance,
    sampleSizeRanked,
    splitMetric,
    particle: { count: particle?.count, seed: particle?.seed },
  });
}

const namedTables = new WeakMap<Network, string[]>();

/** Empty for most models: few expressions read a data table. */
function tablesText({ networks, dataTables = [] }: Model) {
  if (!dataTables.length) return '';
  const names = new Set(networks.flatMap(tablesNamedIn));
  const tables = dataTables.filter(({ name }) => names.has(name));
  const texts = Object.fromEntries(tables.map((table) => [table.name, tableFingerprint(table)]));
  return tables.length ? `,"tables":${JSON.stringify(texts)}` : '';
}

function tablesNamedIn(network: Network) {
  let names = namedTables.get(network);
  if (!names) namedTables.set(network, (names = network.nodes.flatMap(tablesNamedBy)));
  return names;
}

/** The ranges of censored findings, which the fingerprint of what is observed leaves out. */
function rangesText(observations: Observation[]) {
  const ranges = observations
    .filter(({ entries }) => entries.some(({ censoring }) => censoring))
    .map(({ network, node, entries }) =>
      JSON.stringify({ network, node, ranges: entries.map(({ censoring }) => censoring) }),
    );
  return ranges.length ? `,"ranges":[${ranges.sort().join(',')}]` : '';
}

function linksText(links: NetworkLink[] = []) {
  let text = ofLinks.get(links);
  if (text === undefined) ofLinks.set(links, (text = JSON.stringify(links)));
  return text;
}

/** Whether two contexts differ only in what is set and known in the case. */
export function onlyFindingsDiffer(context: string, other: string): boolean {
  const withoutThem = (text: string) => text.slice(0, text.lastIndexOf(',"interventions":'));
  return context !== other && withoutThem(context) === withoutThem(other);
}

/**
 * Whether an answer that the engine gave for a model may be written into the open one: it must still be the
 * same model, with the same networks, findings and settings. By default all networks and cases count.
 */
export function answerStillFits(
  sent: Model,
  open: Model,
  {
    networkIds = sent.networks.map(({ id }) => id),
    caseIds = sent.dataSets.map(({ id }) => id),
  }: { networkIds?: string[]; caseIds?: string[] } = {},
): boolean {
  if (sent === open) return true;
  if (sent.id !== open.id) return false;
  const sameNetwork = (id: string) => {
    const [before, now] = [networkById(sent, id), networkById(open, id)];
    return !!before && !!now && networkFingerprint(before) === networkFingerprint(now);
  };
  const sameCase = (id: string) =>
    !!caseById(open, id) &&
    calculationContext(sent, id) === calculationContext(open, id) &&
    networkIds.every(
      (network) => observationFingerprint(sent, id, network) === observationFingerprint(open, id, network),
    );
  return networkIds.every(sameNetwork) && caseIds.every(sameCase);
}
