/*
 * Writes the draws of particle calculations to files. One route draws anew from a model stripped
 * of its findings and puts all wanted networks side by side in one table; the other takes the
 * draws still held for a calculated case and writes one table for each network, zipped with a
 * manifest when there are several. Both describe a table by its columns and a `drawAt` that maps a
 * row to a draw, and leave the writing to the same helpers. Requests that must be refused are
 * refused before the file is written.
 */
import type { Case, Model } from '../../common/document/documentTypes';
import { type AnalysisRequest, calculatedCase, settingsOf } from '../calculation/caseForAnalyses';
import {
  drawsOf,
  type HeldDraws,
  heldNetwork,
  heldNetworkIds,
  populationsOf,
} from '../calculation/populations';
import { type CaseState, planOf, solvePlaces } from '../calculation/solvePlaces';
import { engineModelOf } from '../document/engineModel';
import { readCase } from '../document/findings';
import { texts } from '../document/foreignRecords';
import type { ModelNetwork } from '../document/networkModel';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import {
  csvPieces,
  type DrawnColumn,
  type DrawnTable,
  drawnColumns,
  drawnParquet,
  uniqueName,
} from './drawnTable';
import { type WrittenFile, writeFileFor } from './writtenFile';
import { writeZip } from './zipArchive';

interface TableFormat {
  /** "name": columns are called by their nodes' names. */
  header?: string;
  gzip?: boolean;
  format?: 'csv' | 'parquet' | (string & {});
  /** The path of the file to write. */
  out?: string;
}

const CSV = 'text/csv';
const GZIP = 'application/gzip';
const PARQUET = 'application/vnd.apache.parquet';
const ZIP = 'application/zip';

interface GenerateRequest extends TableFormat {
  model?: Model;
  rows?: number;
  seed?: number;
  /** Absent: all. */
  network?: string;
}

/**
 * Counts rows times columns, so a wide table reaches it with fewer rows.
 */
const MOST_VALUES = 10_000_000;

/** Draws from a model as it is, without any findings. */
export async function generateParticles(
  request: GenerateRequest,
  context: RouteContext,
): Promise<WrittenFile> {
  // Fractions are cut off: 10.7 gives 10 rows, while 0.5 gives 0 and is refused. The negated test
  // below also catches NaN, which a missing or unreadable number becomes.
  const rows = Math.floor(Number(request.rows));
  if (!(rows > 0)) throw new Refusal('The number of rows must be a positive whole number.');
  const { model } = await context.documents.of(request);
  const wanted = model.networks.filter(({ id }) => !request.network || id === request.network);
  if (!wanted.length) throw new Refusal('The model has no such network.');
  // Only several linked networks together are refused. A single one may have links, since
  // `priorDraws` then asks for its ancestors as well.
  if (wanted.length > 1 && model.links?.length)
    throw new Refusal('The networks of this model are linked with one another: choose one of them.');
  const values = rows * wanted.reduce((sum, { nodes }) => sum + nodes.length, 0);
  // Stands before the drawing, so that a request that is too large costs no calculation.
  checkValues(values);
  const populations = await priorDraws(model, rows, request, context);
  // One set for all networks, because their columns share one table and the same name may occur in
  // several of them.
  const taken = new Set<string>();
  const columns = populations.flatMap(({ network, draws }) =>
    drawnColumns(network.nodes, draws, request.header, taken),
  );
  return writeTable({ columns, rows, drawAt: (row) => row }, request, context);
}

function checkValues(values: number) {
  if (values > MOST_VALUES)
    throw new Refusal(
      `That would be ${values.toLocaleString('en')} values, and ${MOST_VALUES.toLocaleString('en')} are the most. Ask for fewer rows or for one network.`,
    );
}

/** Independent runs of equal length make up the draws. */
const RUNS = 8;

async function priorDraws(
  { id, ...model }: Model,
  rows: number,
  { seed, network }: GenerateRequest,
  context: RouteContext,
): Promise<{ network: ModelNetwork; draws: HeldDraws }[]> {
  // Rounded up so that the runs are equally long: 1001 rows need ceil(125.125) * 8 = 1008 draws.
  // The table then takes the first 1001 and leaves the last seven.
  const count = Math.ceil(rows / RUNS) * RUNS;
  // Later keys win over the model's own settings: a saved seed stays unless the request brings
  // one, whereas a saved count or `targetSe` is always replaced.
  const particle = {
    ...model.settings?.particle,
    ...(seed !== undefined && { seed }),
    count,
    targetSe: undefined,
    evenDraws: true,
  };
  // The copy has an id of its own and no data sets. The engine is set on each network too, so that
  // none keeps a different one from its own settings.
  const changed: Model = {
    ...model,
    id: `${id} without findings`,
    dataSets: [],
    networks: model.networks.map((each) => ({ ...each, settings: { ...each.settings, engine: 'particle' } })),
    settings: { ...model.settings, engine: 'particle', particle },
  };
  // The changed model is handed in as a document of its own, because the calculation below refers
  // to it by token.
  const { token, model: document } = await context.documents.of({ model: changed });
  const engineModel = engineModelOf(document, true);
  const data: Case = { id: '', observations: [], results: [] };
  // The case is empty, so nothing is observed. With one network chosen, its ancestors are solved
  // along with it, as their draws feed its linked nodes.
  const state: CaseState = {
    document,
    model: engineModel,
    request: { token, particle: true, ...(network && { networkIds: [network], ancestors: true }) },
    data,
    setting: readCase(engineModel, data),
    solved: new Map(),
  };
  const solved = await solvePlaces(state, planOf(state).places, count, { ...context, workers: context });
  // An answer either carries its draws or makes them on demand through `drawJointly`; both end up
  // in one map by network id.
  const drawn = new Map(
    [...solved.values()].flatMap(({ task, answer }) => [
      ...populationsOf(task, answer.draws ?? answer.drawJointly!(count)),
    ]),
  );
  // Ancestors that were solved only to feed the chosen network are dropped here.
  return engineModel.networks
    .filter((each) => !network || each.id === network)
    .map((each) => ({ network: each, draws: drawn.get(each.id)! }));
}

interface ExportSettings extends TableFormat {
  /** Absent: all that were calculated. */
  network: string;
  /** Rows to write: draws come again until there are so many. */
  count: number;
}

/** The draws of a calculated case, each of the same weight. */
export async function exportParticles(
  request: AnalysisRequest<ExportSettings>,
  context: RouteContext,
): Promise<WrittenFile> {
  const settings = settingsOf(request);
  const populations = await calculatedDraws(request, context);
  const tables = populations.map(({ network, draws, exact }) => {
    // No shared set of names is passed: each network gets a table of its own, so names need to
    // differ only within it.
    const columns = drawnColumns(network.nodes, draws, settings.header);
    // Must give the same nodes in the same order as `columns`, because the test for exact laws
    // below pairs the two by position.
    const drawnNodes = network.nodes.filter(({ id }) => draws.nodes.has(id));
    const { count, index } = draws;
    const table: DrawnTable = {
      columns,
      rows: Number(settings.count) > 0 ? Math.floor(Number(settings.count)) : count,
      // Rows beyond the last draw start again from the first: with 2000 draws, row 2000 repeats
      // row 0. Where there is an `index`, the place is looked up in it to find the draw.
      drawAt: (row) => (index ? index[row % count] : row % count),
    };
    const exactLawColumns = columns.filter((_, i) => exact(drawnNodes[i].id)).map(({ name }) => name);
    return { network, table, exactLawColumns };
  });
  // What was calculated can be written whole, however much it is.
  const isRepeated = populations.some(({ draws }, i) => tables[i].table.rows > draws.count);
  // Counted over all tables together: a billion rows for networks of three and two columns make
  // five billion values.
  if (isRepeated) checkValues(tables.reduce((sum, { table }) => sum + table.rows * table.columns.length, 0));
  const headers = {
    'x-particle-networks': String(tables.length),
    'x-exact-law-columns': headerText(tables.flatMap(({ exactLawColumns }) => exactLawColumns)),
  };
  const [first] = tables;
  if (tables.length === 1) return { ...(await writeTable(first.table, settings, context)), headers };
  const parquet = settings.format === 'parquet';
  // Different networks can have the same name, or names that become equal once `fileStem` has
  // replaced their signs, and members of the archive must not collide.
  const taken = new Set<string>();
  const files = tables.map(({ network, table, exactLawColumns }) => {
    const file = `${uniqueName(fileStem(network), taken)}.${parquet ? 'parquet' : 'csv'}`;
    const bytes = parquet
      ? drawnParquet(table, context.stop)
      : Buffer.concat(Array.from(csvPieces(table, context.stop), (piece) => Buffer.from(piece)));
    return { file, bytes, id: network.id, name: network.name, exactLawColumns };
  });
  // Each entry keeps the file's name beside the network's id and name, so a reader can match
  // members to networks even where the name had to be altered. Only the bytes are left out.
  const manifest = { networks: files.map(({ bytes: _, ...told }) => told) };
  const archive = writeZip([
    { name: 'manifest.json', bytes: Buffer.from(JSON.stringify(manifest, null, 2)) },
    ...files.map(({ file, bytes }) => ({ name: file, bytes })),
  ]);
  return { path: await writeFileFor(settings.out, [archive]), contentType: ZIP, headers };
}

interface CalculatedDraws {
  caseId: string;
  network: ModelNetwork;
  draws: HeldDraws;
  /** The node's law is known; the draws were made from it. */
  exact(node: string): boolean;
}

/** The networks of a case that have draws. Refuses when some of the networks `shown` have none here any more. */
export async function calculatedDraws(
  request: AnalysisRequest<{ network: string; shown: readonly string[] }>,
  context: RouteContext,
): Promise<CalculatedDraws[]> {
  const { network, shown } = settingsOf(request);
  const needed = texts(shown).filter((id) => !network || id === network);
  // Comes first because the loop below silently skips networks that were not calculated; without
  // this check a caller would get fewer networks than it shows.
  if (needed.length) await requireHeld(needed, request, context);
  // A refusal is given a reason that callers can tell apart by code; other errors pass through
  // unchanged.
  const calculated = await calculatedCase(request, context).catch((error) => {
    throw error instanceof Refusal ? new Refusal(error.message, { reason: 'model_not_cached' }) : error;
  });
  const { model, modelId, id, networks } = calculated;
  const found: CalculatedDraws[] = [];
  for (const each of model.networks) {
    if (!networks.has(each.id) || (network && each.id !== network)) continue;
    const known = await heldNetwork(context.held, modelId, id, each.id);
    // Networks solved by another engine have no particles and are skipped; this becomes a refusal
    // only if none is left.
    if (known?.engine !== 'particle') continue;
    const draws = await drawsOf(context, modelId, id, each.id);
    // A node without a result or statistics counts as not exact.
    const exact = (node: string) => known.nodes.get(node)?.result.summaryStatistics?.exact === true;
    found.push({ caseId: id, network: each, draws, exact });
  }
  // Callers can rely on at least one entry: the export takes its first table without checking.
  if (!found.length)
    throw new Refusal('There are no particles of this case: calculate it with the particle engine.', {
      reason: 'model_not_cached',
    });
  return found;
}

/** Figures outlast their draws: an undo brings them back after others were calculated in their place. */
async function requireHeld(
  needed: readonly string[],
  request: AnalysisRequest<unknown>,
  { documents, held }: RouteContext,
) {
  const { model } = await documents.of(request);
  const { dataSet = '', bases } = settingsOf(request);
  const here = await heldNetworkIds(held, String(model.id ?? ''), dataSet, bases);
  const missing = needed.filter((id) => !here.includes(id));
  if (!missing.length) return;
  const names = missing.map((id) => `“${model.networks.find((each) => each.id === id)?.name || id}”`);
  throw new Refusal(
    `The engine no longer holds the particles of ${names.join(', ')}. Choose Recalculate (force) on the menu beside Calculate, then try again.`,
    { reason: 'networks_not_calculated' },
  );
}

/** Letters, digits and a few signs that every system takes in a file's name. */
export function fileStem({ name, id }: Pick<ModelNetwork, 'name' | 'id'>): string {
  // A run of other signs becomes one underscore, and blanks are kept: “Flood / risk” gives “Flood
  // _ risk”.
  return (name || id).replace(/[^\p{L}\d_. -]+/gu, '_').trim() || id;
}

/** Headers hold plain letters alone. */
function headerText(columns: string[]) {
  return JSON.stringify(columns).replace(
    /[^\x20-\x7e]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

/**
 * `gzip` counts for CSV alone; a Parquet table is written as it is.
 */
async function writeTable(
  table: { columns: DrawnColumn[] } & DrawnTable,
  { format, gzip, out }: TableFormat,
  { stop }: RouteContext,
): Promise<WrittenFile> {
  if (format === 'parquet')
    return { path: await writeFileFor(out, [drawnParquet(table, stop)]), contentType: PARQUET };
  return { path: await writeFileFor(out, csvPieces(table, stop), { gzip }), contentType: gzip ? GZIP : CSV };
}
