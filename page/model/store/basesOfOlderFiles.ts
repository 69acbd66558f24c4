/*
 * Turns the older records into the bases that staleness is judged by today. Each answer or
 * analysis is first compared with the model as opened, by rebuilding the key or text that the file
 * holds; if they agree, its basis is taken from that same model. An analysis that fails the
 * comparison, or whose figures were read in another way, gets bases that mark it as out of date.
 * Records that already have a basis pass the comparison by, so opening a converted model again
 * does not date them anew.
 */
import type { Analysis, AnalysisProvenance } from '../../../common/document/analysisTypes';
import type { Case, Model, Network, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResultEntry } from '../../../common/document/resultTypes';
import { basesIn, fitsBasis } from '../basis/basis';
import { answerFor, basisOfAnswer } from '../basis/resultBases';
import { findObservationEntry } from '../cases/observationIndex';
import { tablesNamedBy } from '../dataTables/tableReaders';
import { networkById } from '../document/modelLookUps';
import { timeTableOf } from '../document/timeTable';
import { dbnResultKey } from '../dynamic/stepKeys';
import { dbnStepPlan } from '../dynamic/stepPlan';
import { analysisProvenance, caseOfKey, READING } from './analysisStaleness';
import { sameNetworks, sameObservations, tableFingerprint } from './fingerprints';

/*
 * Files of older versions say in other words what the answers of dynamic networks and the analyses were calculated
 * from. Whichever are current when such a file is opened get the basis that they have then.
 */

export function withBasesOfOlderFiles(model: Model): Model {
  const networks = model.networks.map((network) => withAnswerBases(model, network));
  const analyses = model.analyses?.map((analysis) => {
    const known = withAnalysisBases(model, analysis);
    // Has to ask the analysis as it was in the file: `known` may already carry the present
    // `READING` from `analysisProvenance` and would pass as read in today's way.
    return isReadOtherwise(analysis) ? outdated(known) : known;
  });
  return { ...model, networks, ...(analyses && { analyses }) };
}

/** Kinds of analyses that read figures from a few percentiles once, or named rows of data by other places. */
const READ_ANEW: readonly string[] = ['risk', 'hypothesis', 'acrossNetworks', 'counterfactual', 'dataFit'];

function isReadOtherwise({ kind, provenance, data }: Analysis) {
  if (!READ_ANEW.includes(kind) || provenance?.read?.reading === READING) return false;
  return kind !== 'counterfactual' || holdsFigures(data as TwinRecord);
}

interface TwinRecord {
  read?: unknown;
  byCase?: Record<string, TwinRecord | undefined>;
}

/** Without its own, a counterfactual takes them from the results of its generated network, as they are read today. */
function holdsFigures(data: TwinRecord | null | undefined): boolean {
  // Figures may lie in the record itself or in that of a single case, so it looks through `byCase`
  // at any depth. Missing data holds none.
  return !!data?.read || Object.values(data?.byCase ?? {}).some((each) => holdsFigures(each));
}

function outdated(analysis: Analysis): Analysis {
  const { provenance } = analysis;
  // Without bases there is nothing to mark; `withAnalysisBases` leaves it so where an analysis has
  // no provenance or was never computed.
  if (!provenance?.read?.bases) return analysis;
  const bases = Object.entries(provenance.read.bases).map(([key, kept]) => [
    key,
    Object.fromEntries(Object.keys(kept).map((id) => [id, ''])),
  ]);
  // Drops `before` and `reading` along with the old bases. An earlier basis kept there could still
  // fit and make the analysis current again.
  return { ...analysis, provenance: { ...provenance, read: { bases: Object.fromEntries(bases) } } };
}

function withAnswerBases(model: Model, network: Network): Network {
  let { dbnResult, dbnCaseResults = {} } = network;
  if (!isDynamicNetwork(network)) return network;
  for (const each of model.dataSets) {
    // Asks the network as it came in, so a basis given in an earlier round does not hide the
    // shared answer from later cases.
    const answer = answerFor(network, each.id);
    if (!answer || answer.basis || each.derivedFor || !isCurrentAnswer(model, network, each, answer))
      continue;
    const now = basesIn(model, each)[network.id];
    const known = { ...answer, basis: basisOfAnswer(answer.result, now) };
    // The first case for which the shared answer is current gives it its basis. If a later case
    // has another basis, it gets a copy of its own under its id, as does an answer that was not
    // the shared one.
    if (answer === network.dbnResult && !dbnResult!.basis) dbnResult = known;
    else if (answer !== network.dbnResult || !fitsBasis(dbnResult!.basis, now))
      dbnCaseResults = { ...dbnCaseResults, [each.id]: known };
  }
  // Compares by identity, which works because changes above replace these objects and never write
  // into them.
  const isSame =
    dbnResult === network.dbnResult && dbnCaseResults === (network.dbnCaseResults ?? dbnCaseResults);
  // An unchanged network is returned as the same object, and an empty `dbnCaseResults` is not
  // added to one that had none.
  return isSame
    ? network
    : { ...network, dbnResult, ...(Object.keys(dbnCaseResults).length && { dbnCaseResults }) };
}

function isCurrentAnswer(model: Model, { id }: Network, each: Case, { key }: DbnResultEntry) {
  const resultOf = (network: string, node: string) => findObservationEntry(each.results, network, node);
  // The key is worked out afresh from the case's plan and the model's particle settings; only an
  // equal one shows that the answer still holds.
  return key === dbnResultKey(dbnStepPlan(model, id, resultOf, 'preview').step, model.settings?.particle);
}

/** What older files keep beside the fingerprints. */
interface OlderRead {
  /** Case uid or id → what it observes on each network, and all else that its results rest on. */
  cases?: Record<string, { obs: Record<string, string>; context: string }>;
  /** Dynamic network id → text of its record, time roles and time table. */
  dynamic?: Record<string, string>;
}

function withAnalysisBases(model: Model, analysis: Analysis): Analysis {
  const { provenance, computedAt, scope } = analysis;
  if (!provenance || !computedAt || provenance.read?.bases) return analysis;
  const { cases = {} } = (provenance.read ?? {}) as OlderRead;
  const read = Object.keys(cases).flatMap((key) => caseOfKey(model, key) ?? []);
  // Has to be undefined rather than an empty list: only then does `analysisProvenance` fall back
  // on the case in the scope.
  const caseIds = read.length ? read.map(({ id }) => id) : undefined;
  const now = analysisProvenance(model, analysis, caseIds);
  if (isCurrent(model, provenance, scope.dataSetId)) return { ...analysis, provenance: now };
  const outdated = Object.fromEntries(Object.keys(provenance.fp).map((id) => [id, '']));
  // The new `read` replaces the older one, so its texts are gone and the next opening returns
  // early on finding bases.
  return { ...analysis, provenance: { ...provenance, read: { bases: { '': outdated } } } };
}

function isCurrent(model: Model, { fp, obs, read }: AnalysisProvenance, caseId = ''): boolean {
  const { cases = {}, dynamic = {} } = (read ?? {}) as OlderRead;
  return (
    sameNetworks(model, fp) &&
    sameObservations(model, caseId, obs) &&
    (!read ||
      Object.keys(fp).every(
        (id) => dynamicText(model, networkById(model, id)!) === (entryOf(dynamic, id) ?? ''),
      )) &&
    Object.entries(cases).every(([key, known]) => {
      // A case that has been deleted makes the whole analysis count as changed, even if the others
      // still agree.
      const each = caseOfKey(model, key);
      return (
        !!each && sameObservations(model, each.id, known.obs) && contextText(model, each) === known.context
      );
    })
  );
}

function dynamicText(model: Model, network: Network) {
  if (!isDynamicNetwork(network)) return '';
  // A node without a time role counts as `dynamic`, so leaving it out and writing it give the same
  // text.
  const roles = network.nodes.map(({ timeRole = 'dynamic' }) => timeRole);
  const table = timeTableOf(model, network);
  return JSON.stringify({ dbn: network.dbn, roles, table: table ? tableFingerprint(table) : '' });
}

/**
 * The result is compared with the file's text character by character, so the order and the names
 * of the members must stay as they are.
 */
function contextText(model: Model, { interventions = [], observations = [] }: Case): string {
  const { iterations, convergence, tolerance, sampleSizeRanked, splitMetric, particle } =
    model.settings ?? {};
  // Settings that are undefined vanish in `JSON.stringify`, but `particle` stays even when empty.
  // With a sample size of 5 and 500 particles this gives
  // `{"sampleSizeRanked":5,"particle":{"count":500}}`.
  const settings = {
    iterations,
    convergence,
    tolerance,
    sampleSizeRanked,
    splitMetric,
    particle: { count: particle?.count, seed: particle?.seed },
  };
  const tables = namedTables(model);
  const ranges = observations
    .filter(({ entries }) => entries.some(({ censoring }) => censoring))
    .map(rangesText);
  // Tables and ranges appear only where there are some. The ranges are sorted, so the order of the
  // observations makes no difference.
  const members = [
    `"links":${JSON.stringify(model.links ?? [])}`,
    `"settings":${JSON.stringify(settings)}`,
    ...(tables.length ? [`"tables":${JSON.stringify(Object.fromEntries(tables))}`] : []),
    `"interventions":${JSON.stringify(interventions)}`,
    ...(ranges.length ? [`"ranges":[${ranges.sort().join(',')}]`] : []),
  ];
  return `{${members.join(',')}}`;
}

function rangesText({ network, node, entries }: Observation) {
  // An entry without `censoring` becomes null in the list, which keeps the others at their places.
  return JSON.stringify({ network, node, ranges: entries.map(({ censoring }) => censoring) });
}

function namedTables({ networks, dataTables = [] }: Model) {
  // Looks at the nodes of all networks, not just those in the analysis's scope, so a changed table
  // counts wherever it is named.
  const names = new Set(networks.flatMap(({ nodes }) => nodes.flatMap(tablesNamedBy)));
  return dataTables
    .filter(({ name }) => names.has(name))
    .map((table) => [table.name, tableFingerprint(table)] as const);
}
