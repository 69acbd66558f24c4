/*
 * Carries the particle draws and node results of a calculated case out of the held state into a
 * zip archive, and back into it. Saving gathers the draws, writes a Parquet table per network,
 * adds the results and records as JSON, and finishes with a manifest that holds the calculation
 * signature and a checksum per member. Loading goes the other way: the checksums come first, then
 * the signature is compared with the open document, then the networks are decoded, and the held
 * state is touched last. A refusal on the way therefore leaves what was held before as it was.
 */
import { createHash } from 'node:crypto';
import { pathToFileURL } from 'node:url';
import type { Case, Model } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { foundEntryText } from '../../common/document/readFinding';
import type { NetworkDiagnostics, NodeResult } from '../../common/document/resultTypes';
import { readZipEntries } from '../../common/files/zipEntries';
import { type AnalysisRequest, settingsOf } from '../calculation/caseForAnalyses';
import { basisOf } from '../calculation/heldBasis';
import {
  type HeldDraws,
  heldNetwork,
  heldRun,
  holdNetwork,
  holdPopulation,
  holdRun,
} from '../calculation/populations';
import { sourceFromResult } from '../calculation/sources';
import { engineModelOf } from '../document/engineModel';
import type { GroupAddress, Marginal } from '../document/groupAnswer';
import type { ModelNetwork } from '../document/networkModel';
import { isNumber } from '../document/states';
import { knownOf } from '../results/calculatedNode';
import { equalWeightIndex } from '../results/equalWeights';
import { effectiveSize } from '../results/errors';
import { readBuildFacts } from '../work/buildFacts';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { calculationSignature } from './calculationSignature';
import { drawnParquet, uniqueName } from './drawnTable';
import { calculatedDraws, fileStem } from './particleFiles';
import { readSavedColumns, type SavedColumns, savedColumns, unfit } from './savedDraws';
import { readRecords, recordsText } from './savedRecords';
import { type WrittenFile, writeFileFor } from './writtenFile';
import { writeZip } from './zipArchive';

/** The signature of every case of a model. */
export async function caseSignatures(request: { model?: Model }, { documents }: RouteContext) {
  const { model } = await documents.of(request);
  return (model.dataSets ?? []).map((data) => ({
    dataSet: data.id,
    signature: calculationSignature(model, data),
  }));
}

interface SaveSettings {
  header: string;
  modelName: string;
  modelHash: string;
  /** "float": numbers of 32 bits. */
  precision: string;
  /**
   * When given, it is written in place of the signature computed from the document. Loading
   * compares it with one computed afresh, so a value made in another way yields a set that is
   * refused.
   */
  signature: string;
  user: string;
  appVersion: string;
  note: string;
  location: string;
  out: string;
}

/**
 * Together with the Parquet member that `file` names, this is what loading needs to rebuild the
 * draws of a network; the inherited fields describe how its columns were saved.
 */
interface SetNetwork extends SavedColumns {
  id: string;
  name: string;
  file: string;
  particles: number;
  replicates: number;
  diagnostics?: NetworkDiagnostics;
}

/**
 * The part of the manifest that loading relies on. Saving writes more, such as the user, the seed
 * and the note, which loading does not look at.
 */
interface Manifest {
  model: { signature: string; case: { dataSet: string; evidence: Record<string, unknown> } };
  networks: SetNetwork[];
  checksum: { algorithm: string; members: Record<string, string> };
}

/** What is calculated from the draws, and what they were calculated from. */
interface SetResults {
  /**
   * Stands in for the case on loading when the document lists no cases, both for the signature and
   * for what is held.
   */
  data: Pick<Case, 'observations' | 'interventions'>;
  results: NodeResult[];
}

/** What else is known of the nodes, and of the calculation that they come from. */
interface SetRecords {
  /** By network and node. */
  known: Map<string, Map<string, Marginal>>;
  /** By place of the group. */
  addresses: Map<number, GroupAddress>;
  /** These count nodes and links in the order that this tells. */
  order: string;
}

/**
 * The tables end in `.parquet`, so a network's name cannot clash with these members.
 */
const RESULTS = 'results.json';
/**
 * Optional on loading: a set without it gets its marginals from the results instead.
 */
const RECORDS = 'records.json';
const MANIFEST = 'manifest.json';

/** Writes a case's draws and results into a file that can stand in for the calculation. */
export async function saveParticleSet(
  request: AnalysisRequest<SaveSettings & { network: string }>,
  context: RouteContext,
): Promise<WrittenFile> {
  const settings = settingsOf(request);
  if (settings.location === 'cloud') throw new Refusal('This engine has no cloud store.');
  const { model: document } = await context.documents.of(request);
  const modelId = String(document.id ?? '');
  const populations = await calculatedDraws(request, context);
  // The first population names the case for the whole set.
  const dataSet = populations[0].caseId;
  const run = await heldRun(context.held, modelId, dataSet);
  // Without a held run the set is saved as one without findings, and the signature below is
  // computed on that basis.
  const data = run?.data ?? { observations: [] };
  const signature = settings.signature || calculationSignature(document, data);

  // Shared by all rounds of the loop, so that two networks with the same file stem still get
  // members of different names.
  const taken = new Set<string>();
  const results: NodeResult[] = [];
  const members: { name: string; bytes: Uint8Array }[] = [];
  const networks: SetNetwork[] = [];
  const records: SetRecords = { known: new Map(), addresses: new Map(), order: orderOf(document) };
  const single = settings.precision === 'float';
  for (const { network, draws } of populations) {
    const file = `${uniqueName(fileStem(network), taken)}.parquet`;
    // The columns go into the Parquet table; the rest goes into the manifest, where
    // `readSavedColumns` gets it back when loading.
    const { columns, ...saved } = savedColumns(network, draws, { header: settings.header, single });
    // Row and draw are the same number: the draws are written as they are held, weights included
    // where there are any, and not resampled.
    const table = { columns, rows: draws.count, drawAt: (row: number) => row };
    members.push({ name: file, bytes: drawnParquet(table, context.stop, single) });
    networks.push({
      id: network.id,
      name: network.name,
      file,
      particles: draws.count,
      ...saved,
      replicates: draws.replicates,
      diagnostics: entryOf(run?.diagnostics, network.id) ?? { particles: draws.count },
    });
    // Counts on the network's nodes being held as well as its draws; without them this throws.
    const nodes = [...(await heldNetwork(context.held, modelId, dataSet, network.id))!.nodes];
    results.push(...nodes.map(([, { result }]) => result));
    records.known.set(network.id, new Map(nodes.map(([id, { known }]) => [id, known])));
    // Keyed by the group's place, so networks of one group share an entry. Loading looks it up by
    // the index of the group in the model.
    if (draws.address) records.addresses.set(draws.address.place, draws.address);
  }
  const kept: SetResults = { data, results };
  members.push({ name: RESULTS, bytes: Buffer.from(JSON.stringify(kept)) });
  // The records hold Maps, which `JSON.stringify` would turn into empty objects, hence a writer of
  // their own.
  members.push({ name: RECORDS, bytes: Buffer.from(recordsText(records)) });

  const { modelName, modelHash, user, appVersion, note } = settings;
  const { particle } = engineModelOf(document, true).settings;
  // Built after all other members, since it lists their checksums. It cannot contain its own, so
  // it is absent from that list.
  const manifest = {
    createdBy: { user },
    createdAt: new Date().toISOString(),
    model: { modelName, modelHash, signature, case: { dataSet, evidence: evidenceOf(data) } },
    how: {
      engine: 'TRAVEX',
      crossNetworkJoint: particle.crossNetwork === 'combineAll',
      engineBuild: { coreBuild: coreBuild() },
      appVersion,
      seed: particle.seed,
    },
    networks,
    checksum: {
      algorithm: 'SHA-256',
      members: Object.fromEntries(members.map(({ name, bytes }) => [name, checksumOf(bytes)])),
    },
    note,
  };
  const archive = writeZip([
    { name: MANIFEST, bytes: Buffer.from(JSON.stringify(manifest, null, 2)) },
    ...members,
  ]);
  return {
    path: await writeFileFor(settings.out, [archive]),
    contentType: 'application/zip',
    headers: { 'x-particle-set-signature': signature },
  };
}

/** Another build of the engine may count otherwise. */
function orderOf({ networks, links = [] }: Model) {
  // Arrays keep the sequence in the text: network `n` with nodes `a` and `b` gives
  // `["n","a","b"]`, and swapping the two nodes gives another string. Loading then drops the group
  // addresses, which count by position, but still takes the draws.
  return JSON.stringify([
    coreBuild(),
    networks.map(({ id, nodes }) => [id, ...nodes.map((node) => node.id)]),
    links.map((link) => [link.sourceNetwork, link.sourceNode, link.targetNetwork, link.targetNode]),
  ]);
}

function evidenceOf({ observations }: SetResults['data']) {
  // A single entry stands bare and several stand as a list: one entry 3 gives 3, while 3 and 4
  // give [3, 4]. A censored entry is written as text, because its value alone would not tell that
  // it is a bound. Loading takes the findings from the results member, not from here.
  return Object.fromEntries(
    observations.map(({ node, entries }) => {
      const values = entries.map((entry) => (entry.censoring ? foundEntryText(entry) : entry.value));
      return [node, values.length === 1 ? values[0] : values];
    }),
  );
}

function coreBuild() {
  // Takes the build from the script that the process was started with, so `process.argv[1]` has to
  // be a path.
  return readBuildFacts(pathToFileURL(process.argv[1])).coreBuild;
}

function checksumOf(bytes: Uint8Array) {
  // Throws when the bytes are undefined, which `readSet` uses to notice a member that is listed
  // but absent.
  return createHash('sha256').update(bytes).digest('hex');
}

interface LoadRequest {
  model?: Model;
  modelToken?: string;
  /** The case that it is for, by default the one that it was saved of. */
  dataSet?: string;
  /** The set's bytes in base64. */
  file?: string;
  setId?: string;
}

/** Holds a saved set as if its case had just been calculated, and answers as that calculation did. */
export async function loadParticleSet(
  { file, setId, dataSet: asked, ...request }: LoadRequest,
  context: RouteContext,
) {
  if (setId) throw new Refusal('This engine has no cloud store.');
  if (typeof file !== 'string') throw new Refusal('The file did not come along.');
  const { token, model: document } = await context.documents.of(request);
  // `Buffer.from` skips characters that are not base64 instead of throwing, so a garbled text
  // shows up in `readSet` as a damaged set.
  const { manifest, members } = await readSet(Buffer.from(file, 'base64'));
  const { data, results } = JSON.parse(Buffer.from(members.get(RESULTS)!).toString('utf8')) as SetResults;
  const { signature } = manifest.model;
  const cases = document.dataSets ?? [];
  const dataSet = asked ?? manifest.model.case.dataSet;
  const home = cases.find(({ id }) => id === dataSet);
  // When the document lists cases, the wanted one must be among them, and its present findings are
  // what counts. When it lists none, the saved findings are used. A set may thus be loaded for
  // another case than its own, provided that the signatures agree.
  if ((cases.length && !home) || calculationSignature(document, home ?? data) !== signature)
    throw new Refusal(
      'The model or the findings have changed since these particles were saved: calculate again.',
    );

  const model = engineModelOf(document, true);
  const modelId = String(document.id ?? '');
  const records = members.has(RECORDS)
    ? readRecords<SetRecords>(Buffer.from(members.get(RECORDS)!).toString('utf8'), token)
    : undefined;
  // Addresses are positions, so they hold only for the same build and the same order of nodes and
  // links. The marginals in the records go by id and are used either way.
  const hasPlaces = records?.order === orderOf(document);
  const read = await Promise.all(
    manifest.networks.map(async (saved) => {
      const network = model.networks.find(({ id }) => id === saved.id);
      if (!network) throw unfit();
      // The results of all networks lie in one list, so this picks the network's own and drops
      // those of nodes that the model does not have.
      const own = results.filter(({ network: id, node }) => id === network.id && network.positions.has(node));
      const known = records?.known.get(network.id) ?? knownOfOlder(network, own);
      const nodes = new Map(own.map((result) => [result.node, { result, known: known.get(result.node)! }]));
      // Networks that were calculated as one keep their draws in step.
      const group = model.groups.findIndex(({ networks }) => networks.includes(network.index));
      const { particles: count, replicates, diagnostics } = saved;
      // The member is there: `readSet` has tested every file that the manifest names.
      const columns = await readSavedColumns(network, saved, members.get(saved.file)!, count);
      // Computed anew from the weights and the seed rather than read from the set.
      const index = equalWeightIndex({ ...columns, count }, model.settings.particle.seed, group);
      const address = hasPlaces ? records.addresses.get(group) : undefined;
      const draws: HeldDraws = { ...columns, count, replicates, index, address };
      return { network: network.id, nodes, draws, diagnostics };
    }),
  );
  // Starts once all networks have been read, so that one unfit network does not leave the case
  // half replaced.
  for (const { network, nodes, draws } of read) {
    const basis = basisOf(home ?? data, network, token);
    await holdNetwork(context.held, modelId, dataSet, network, { basis, engine: 'particle', nodes });
    await holdPopulation(context.held, modelId, dataSet, network, draws);
  }
  const diagnostics = Object.fromEntries(
    read.flatMap(({ network, diagnostics: own }) => (own ? [[network, own]] : [])),
  );
  // Nothing was calculated here, hence no time and no widths.
  await holdRun(context.held, modelId, dataSet, { ms: 0, widths: [], diagnostics, data: home ?? data });
  // The weakest network speaks for the whole set. With no networks `Math.min` gives Infinity, and
  // the answer then leaves `ess` out.
  const ess = Math.min(...read.map(({ draws }) => effectiveSize(draws)));
  return {
    dataSet,
    results: read.flatMap(({ nodes }) => Array.from(nodes.values(), ({ result }) => result)),
    engine: 'particle',
    ...(Number.isFinite(ess) && { ess }),
    diagnostics,
    modelToken: token,
  };
}

/** Older versions saved no more than results and states, which tell too little of a number that lies in ranges. */
function knownOfOlder({ nodes, positions }: ModelNetwork, results: readonly NodeResult[]) {
  if (nodes.some(isNumber))
    throw new Refusal('These particles were saved by an older version: calculate again.');
  return new Map(
    results.map((result): [string, Marginal] => {
      const node = nodes[positions.get(result.node)!];
      // A function, so that the shares are computed only if `knownOf` asks for them.
      const shares = () => Float64Array.from(result.resultValues, ({ value }) => value);
      // An exact result can be turned back into its marginal; of another one it is only known that
      // it came from draws.
      const marginal: Marginal = result.summaryStatistics?.exact
        ? sourceFromResult(node, result).marginal!
        : { kind: 'draws' };
      return [node.id, knownOf(node, marginal, shares)];
    }),
  );
}

/** Everything in the file, once its checksums have been tested. */
async function readSet(bytes: Uint8Array): Promise<{ manifest: Manifest; members: Map<string, Uint8Array> }> {
  const damaged = new Refusal('This file is no particle set, or it is damaged.');
  const entries = await readZipEntries(bytes).catch(() => {
    throw damaged;
  });
  const members = new Map(entries.map((entry) => [entry.name, entry.bytes]));
  let manifest: Manifest;
  try {
    manifest = JSON.parse(Buffer.from(members.get(MANIFEST)!).toString('utf8'));
    // The records are not demanded here, since a set may lack them.
    const needed = [RESULTS, ...manifest.networks.map(({ file }) => file)];
    const { members: sums } = manifest.checksum;
    // Tests the union of what loading needs and what the manifest lists. A needed member without a
    // checksum fails because its hash never equals undefined; a listed member that is absent makes
    // `checksumOf` throw, and the catch below gives the same refusal.
    const whole = [...new Set([...needed, ...Object.keys(sums)])].every(
      (name) => checksumOf(members.get(name)!) === sums[name],
    );
    if (!whole || !manifest.model.signature) throw damaged;
  } catch {
    throw damaged;
  }
  return { manifest, members };
}
