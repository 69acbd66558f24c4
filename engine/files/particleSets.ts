import { createHash } from 'node:crypto';
import { pathToFileURL } from 'node:url';
import { parquetRead } from 'hyparquet';
import type { Case, Model } from '../../common/document/documentTypes';
import type { NetworkDiagnostics, NodeResult } from '../../common/document/resultTypes';
import { readZipEntries } from '../../common/files/zipEntries';
import { type AnalysisRequest, settingsOf } from '../calculation/calculatedCase';
import { basisOf } from '../calculation/heldBasis';
import {
  type DrawnNode,
  type HeldDraws,
  heldNetwork,
  heldRun,
  holdNetwork,
  holdPopulation,
  holdRun,
} from '../calculation/populations';
import { engineModelOf } from '../document/engineModel';
import type { ModelNetwork } from '../document/networkModel';
import { equalWeightIndex } from '../results/equalWeights';
import { effectiveSize } from '../results/errors';
import { readBuildFacts } from '../work/buildFacts';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { sharedColumn } from '../work/sharedColumns';
import { calculationSignature } from './calculationSignature';
import { type DrawnColumn, drawnColumns, drawnParquet, uniqueName } from './drawnTable';
import { calculatedDraws, fileStem } from './particleFiles';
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
  signature: string;
  user: string;
  appVersion: string;
  note: string;
  location: string;
  out: string;
}

interface SetNetwork {
  id: string;
  name: string;
  file: string;
  particles: number;
  /** The nodes of the columns, in order; the column behind them holds the weights. */
  nodes: string[];
  replicates: number;
  diagnostics?: NetworkDiagnostics;
}

interface Manifest {
  model: { signature: string; case: { dataSet: string; evidence: Record<string, unknown> } };
  networks: SetNetwork[];
  checksum: { algorithm: string; members: Record<string, string> };
}

/** What is calculated from the draws, and what they were calculated from. */
interface SetResults {
  data: Pick<Case, 'observations' | 'interventions'>;
  results: NodeResult[];
}

const RESULTS = 'results.json';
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
  const dataSet = populations[0].caseId;
  const run = await heldRun(context.held, modelId, dataSet);
  const data = run?.data ?? { observations: [] };
  const signature = settings.signature || calculationSignature(document, data);

  const taken = new Set<string>();
  const results: NodeResult[] = [];
  const members: { name: string; bytes: Uint8Array }[] = [];
  const networks: SetNetwork[] = [];
  for (const { network, draws } of populations) {
    const file = `${uniqueName(fileStem(network), taken)}.parquet`;
    const nodes = network.nodes.filter(({ id }) => draws.nodes.has(id));
    const names = new Set<string>();
    const columns = [...drawnColumns(nodes, draws, settings.header, names), weightColumn(draws, names)];
    const table = { columns, rows: draws.count, drawAt: (row: number) => row };
    members.push({ name: file, bytes: drawnParquet(table, context.stop, settings.precision === 'float') });
    networks.push({
      id: network.id,
      name: network.name,
      file,
      particles: draws.count,
      nodes: nodes.map(({ id }) => id),
      replicates: draws.replicates,
      diagnostics: run?.diagnostics?.[network.id] ?? { particles: draws.count },
    });
    const known = await heldNetwork(context.held, modelId, dataSet, network.id);
    results.push(...(known?.results.values() ?? []));
  }
  const kept: SetResults = { data, results };
  members.push({ name: RESULTS, bytes: Buffer.from(JSON.stringify(kept)) });

  const { modelName, modelHash, user, appVersion, note } = settings;
  const { particle } = engineModelOf(document, true).settings;
  const manifest = {
    createdBy: { user },
    createdAt: new Date().toISOString(),
    model: { modelName, modelHash, signature, case: { dataSet, evidence: evidenceOf(data) } },
    how: {
      engine: 'TRAVEX',
      crossNetworkJoint: particle.crossNetwork === 'combineAll',
      engineBuild: { coreBuild: readBuildFacts(pathToFileURL(process.argv[1])).coreBuild },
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

function weightColumn({ count, weights }: HeldDraws, taken: Set<string>): DrawnColumn {
  const sum = weights?.reduce((a, b) => a + b, 0) ?? 1;
  const values = weights ? weights.map((weight) => (weight / sum) * count) : new Float64Array(count).fill(1);
  return { name: uniqueName('weight', taken), values };
}

function evidenceOf({ observations }: SetResults['data']) {
  return Object.fromEntries(
    observations.map(({ node, entries }) => {
      const values = entries.map(({ value }) => value);
      return [node, values.length === 1 ? values[0] : values];
    }),
  );
}

function checksumOf(bytes: Uint8Array) {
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
  const { manifest, members } = await readSet(Buffer.from(file, 'base64'));
  const { data, results } = JSON.parse(Buffer.from(members.get(RESULTS)!).toString('utf8')) as SetResults;
  const { signature } = manifest.model;
  const cases = document.dataSets ?? [];
  const dataSet = asked ?? manifest.model.case.dataSet;
  const home = cases.find(({ id }) => id === dataSet);
  if ((cases.length && !home) || calculationSignature(document, home ?? data) !== signature)
    throw new Refusal(
      'The model or the findings have changed since these particles were saved: calculate again.',
    );

  const model = engineModelOf(document, true);
  const modelId = String(document.id ?? '');
  const diagnostics: Record<string, NetworkDiagnostics> = {};
  const loaded: NodeResult[] = [];
  let ess = Infinity;
  for (const saved of manifest.networks) {
    const network = model.networks.find(({ id }) => id === saved.id);
    if (!network) throw unfit();
    // Networks that were calculated as one keep their draws in step.
    const group = model.groups.findIndex(({ networks }) => networks.includes(network.index));
    const { seed } = model.settings.particle;
    const draws = await readDraws(network, saved, members.get(saved.file)!, { seed, group });
    const own = results.filter(({ network: id, node }) => id === network.id && network.positions.has(node));
    const byNode = new Map(own.map((result) => [result.node, result]));
    const basis = basisOf(home ?? data, network.id, token);
    await holdNetwork(context.held, modelId, dataSet, network.id, {
      basis,
      engine: 'particle',
      results: byNode,
    });
    await holdPopulation(context.held, modelId, dataSet, network.id, draws);
    loaded.push(...own);
    if (saved.diagnostics) diagnostics[network.id] = saved.diagnostics;
    ess = Math.min(ess, effectiveSize(draws));
  }
  await holdRun(context.held, modelId, dataSet, { ms: 0, widths: [], diagnostics, data: home ?? data });
  return {
    dataSet,
    results: loaded,
    engine: 'particle',
    ...(Number.isFinite(ess) && { ess }),
    diagnostics,
    modelToken: token,
  };
}

function unfit() {
  return new Refusal('These particles do not fit the model: a network or a node is missing.');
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
    const needed = [RESULTS, ...manifest.networks.map(({ file }) => file)];
    const whole = needed.every((name) => checksumOf(members.get(name)!) === manifest.checksum.members[name]);
    if (!whole || !manifest.model.signature) throw damaged;
  } catch {
    throw damaged;
  }
  return { manifest, members };
}

async function readDraws(
  network: ModelNetwork,
  { nodes: ids, particles, replicates }: SetNetwork,
  bytes: Uint8Array,
  { seed, group }: { seed: number; group: number },
): Promise<HeldDraws> {
  const columns: Float64Array[] = [...ids, ''].map(() => sharedColumn(particles));
  const nodes = ids.map((id) => network.nodes[network.positions.get(id) ?? -1]);
  if (nodes.some((node) => !node)) throw unfit();
  const places = new Map<string, number>();
  await parquetRead({
    file: new Uint8Array(bytes).buffer,
    geoparquet: false,
    onChunk({ columnName, columnData, rowStart }) {
      if (!places.has(columnName)) places.set(columnName, places.size);
      const place = places.get(columnName)!;
      const labels = nodes[place]?.states?.labels;
      const states = labels && new Map<unknown, number>(labels.map((label, state) => [label, state]));
      for (let i = 0; i < columnData.length && rowStart + i < particles; i++) {
        const value = columnData[i];
        const number = states ? states.get(value) : (value ?? Number.NaN);
        if (number === undefined) throw unfit();
        columns[place][rowStart + i] = Number(number);
      }
    },
  });
  if (places.size !== columns.length) throw unfit();
  const weights = columns.pop()!;
  const even = weights.every((weight) => weight === weights[0]);
  const drawn = nodes.map(({ id, type, states }, i): [string, DrawnNode] => [
    id,
    { column: columns[i], type, states: states?.labels },
  ]);
  return {
    count: particles,
    nodes: new Map(drawn),
    replicates,
    ...(!even && { weights, index: equalWeightIndex({ count: particles, weights }, seed, group) }),
  };
}
