import type { ModelFileText } from '../../../common/bridge/bridgeTypes';
import type {
  Case,
  DataTable,
  Model,
  ModelSettings,
  Network,
  SavedNetworkKind,
} from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { dropLargeDbnPathLaws } from '../dynamic/dbnResult';
import { withoutDerivedDbnViews } from '../dynamic/derivedViews';
import { clearCompiledTable, hasStaleCompiledTable } from '../tables/compiledTables';
import { splitSpecFromTable } from './constructSpecs';
import { type JsonPieces, jsonPieces, listPieces, recordPieces } from './jsonPieces';
import { networkKindOf } from './networkKind';
import { pausesEvery } from './pageTurns';
import { compactPointPercentiles } from './pointPercentiles';
import { relativePathFrom } from './relativePath';

/** The text of a model's file. With the file's path, links to data files are written relative to it. */
export function serializeModel(model: Model, filePath?: string): string {
  return [...filePieces(model, filePath)].join('');
}

/**
 * The text for a file, made in slices. A long one comes as UTF-8 bytes, since handing on a long text alone
 * would hold the page up.
 */
export async function modelFileContents(model: Model, filePath?: string): Promise<ModelFileText> {
  const slices = await modelTextSlices(model, SLICE_MS, filePath);
  if (slices.reduce((sum, { length }) => sum + length, 0) < LONG_TEXT) return slices.join('');

  const pause = pausesEvery(SLICE_MS);
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  for (const slice of slices) {
    parts.push(encoder.encode(slice));
    await pause();
  }
  // Room for a long text takes a slice of its own.
  const ownSlice = pausesEvery(0);
  await ownSlice();
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  await ownSlice();
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
    await pause();
  }
  return bytes;
}

/** With what else the machine does, still less than a frame. */
const SLICE_MS = 5;
const LONG_TEXT = 2_000_000;

/**
 * The same text, made in slices of about so many milliseconds between which the page goes on. It stays in slices for who
 * hands it on bit by bit.
 */
export async function modelTextSlices(
  model: Model,
  sliceMs = SLICE_MS,
  filePath?: string,
): Promise<string[]> {
  const pause = pausesEvery(sliceMs);
  const slices: string[] = [];
  let slice: string[] = [];
  const endSlice = () => {
    slices.push(slice.join(''));
    slice = [];
  };
  for (const piece of filePieces(model, filePath)) {
    slice.push(piece);
    const turn = pause(endSlice);
    if (turn) await turn;
  }
  endSlice();
  return slices;
}

/** What can be made again on opening is left out: see `parseModelText`. */
function* filePieces(given: Model, filePath: string | undefined): JsonPieces {
  const { images = {}, networks, ...model } = dropLargeDbnPathLaws(withoutDerivedDbnViews(given));
  const usedImages = new Set<string>();
  const hasImages = Object.keys(images).length > 0;

  yield '{"model":';
  const pieces = recordPieces<Omit<Model, 'images'>>(
    { ...model, networks },
    {
      settings: (settings) => jsonPieces(withoutRefineSettings(settings)),
      constructs: (list) => listPieces(list, (each) => jsonPieces(splitSpecFromTable(given, each))),
      dataTables: (list) => listPieces(list, (table) => jsonPieces(withoutLinkedRows(table, filePath))),
      dataSets: (list) =>
        listPieces(list, model.settings?.saveResults === false ? casePiecesWithoutResults : casePieces),
      networks: (list) => listPieces(list, (network) => networkPieces(given, network)),
    },
  );
  let last = '';
  for (const piece of pieces) {
    yield last;
    last = piece;
    if (hasImages) for (const [, id] of piece.matchAll(/image:([\w-]+)/g)) usedImages.add(id);
  }
  // Only now it is known which pictures the texts show.
  const shown = Object.entries(images).filter(([id]) => usedImages.has(id));
  if (shown.length) {
    yield ',"images":';
    yield* recordPieces(Object.fromEntries(shown));
  }
  yield `${last}}`;
}

function* networkPieces(model: Model, network: Network): JsonPieces {
  const { learningType: _former, ...rest } = network as Network & { learningType?: string };
  const { kind, learningType } = networkKindOf(model, network);
  const saved: Omit<Network, 'kind'> & { kind: SavedNetworkKind; learningType?: string } = {
    ...rest,
    kind,
    ...(learningType && { learningType }),
    ...(learningType && !network.ownedBy && !network.derivedFrom && { ownedBy: 'user' }),
  };
  yield* recordPieces(saved, {
    nodes: (nodes) =>
      listPieces(nodes, (node) =>
        jsonPieces(hasStaleCompiledTable(network, node) ? clearCompiledTable(node) : node),
      ),
  });
}

const resultPieces = (result: NodeResult) => jsonPieces(compactPointPercentiles(result));

function casePieces(each: Case): JsonPieces {
  return recordPieces<Pick<Case, 'results' | 'engineResults'>>(each, {
    results: (results) => listPieces(results, resultPieces),
    engineResults: (modes) =>
      recordPieces(
        modes,
        Object.fromEntries(
          Object.entries(modes)
            .filter(([, saved]) => Array.isArray(saved))
            .map(([mode]) => [mode, (results: unknown) => listPieces(results as NodeResult[], resultPieces)]),
        ),
      ),
  });
}

/** What a calculation writes into a case; what it tells of its run repeats figures. */
const CALCULATED: ReadonlySet<string> = new Set<keyof Case>([
  'engine',
  'engineBuilds',
  'bases',
  'ess',
  'diagnostics',
  'engineResults',
  'arcStrengths',
  'precisionReport',
  'precisionTable',
  'sharpen',
  'runStopReason',
  'modelCouldBuyTotal',
  'retained',
]);

function casePiecesWithoutResults(each: Case): JsonPieces {
  const own = Object.entries(each).filter(([key]) => !CALCULATED.has(key));
  return jsonPieces({ ...Object.fromEntries(own), results: [] });
}

/** The target of a run to precision holds only as long as the model is open. */
function withoutRefineSettings(settings: ModelSettings): ModelSettings {
  if (!settings.particle) return settings;
  const { refineTarget, refineMax, ...particle } = settings.particle;
  return { ...settings, particle };
}

/** The rows of a linked table are in its data file. */
function withoutLinkedRows(table: DataTable, filePath: string | undefined): DataTable {
  const { link } = table;
  if (!link) return table;
  const path = filePath ? relativePathFrom(filePath, link.absPath) : (link.path ?? link.absPath);
  return { ...table, rows: [], link: { ...link, path } };
}
