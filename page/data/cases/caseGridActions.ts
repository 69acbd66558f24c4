import type { Case, Network } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { pickTextFile } from '../../model/files/pickTextFile';
import { saveTextFile } from '../../model/files/saveFiles';
import type { ObservationEdit } from '../../model/networkEdits/findings';
import { useModelStore } from '../../model/store/modelStore';
import { isModelLocked } from '../../widgets/useModelLocked';
import { csvFileName } from '../files/writeDataFiles';
import type { CaseImportSummary } from './caseCells';
import { cellTarget, networkRows, type PlacedRow } from './caseGridRows';
import { type CaseSelection, spanEnds, spanItems } from './caseGridSelection';
import {
  type CaseEdits,
  cellsToCaseEdits,
  importCasesText,
  readCasesLayout,
  structuredTableEdits,
  UNKNOWN_CASE,
} from './caseImport';
import {
  caseTableRow,
  parseCaseTable,
  writeCasesLayout,
  writeCaseTable,
  writeLegacyCasesFile,
} from './caseTables';

/*
 * What the case grid does with many cells at once. Each answers what to say of it; nothing when there is
 * nothing to say.
 */

/** The grid as it is now. */
export interface GridContent {
  networks: readonly Network[];
  rows: readonly PlacedRow[];
  caseIds: readonly string[];
  selection: CaseSelection;
}

export type Said = string | undefined;

const READ_ONLY = 'Read-only while calculating';
const store = useModelStore.getState;

async function copyRows(rows: readonly PlacedRow[], cases: readonly string[], said: string): Promise<Said> {
  if (!cases.length || !rows.length) return undefined;
  const { model } = store();
  const table = rows.map((placed) => {
    const { network, node, constantName } = cellTarget(placed);
    return caseTableRow(model, network, node, constantName, cases);
  });
  const copied = await copyToClipboard(writeCaseTable({ cases: [...cases], rows: table }));
  return copied ? said : 'Copy failed — clipboard unavailable';
}

/** Who sees results might take the cells for them. */
const ofWhat = () => (store().dataTableMode === 'results' ? 'the observations of ' : '');

/** Every row of the networks, also those that are hidden. */
export function copyCases(networks: readonly Network[], cases: readonly string[]): Promise<Said> {
  const { model } = store();
  const rows = networks.flatMap((network) => {
    const { nodeRows, constRows } = networkRows(model, network);
    return [...nodeRows, ...constRows].map((row) => ({ network, row }));
  });
  return copyRows(rows, cases, `Copied ${ofWhat()}${rows.length} rows × ${counted(cases.length, 'case')}`);
}

export function copySelection({ rows, caseIds, selection }: GridContent): Promise<Said> {
  const [lines, cases] = [spanItems(selection.rows, rows), spanItems(selection.cases, caseIds)];
  return copyRows(lines, cases, `Copied ${lines.length} × ${cases.length} (with names)`);
}

/**
 * Pastes from the clipboard. A table with its names finds its rows by itself, and its cases too, unless
 * cases are selected; plain values go from the corner of the selection on, as the grid shows them.
 */
export async function pasteCells(read: () => GridContent): Promise<Said> {
  const text = await navigator.clipboard.readText().catch(() => null);
  if (text === null) return 'Paste failed — clipboard unavailable';
  return pasteText(text, read());
}

export function pasteText(text: string, { networks, rows, caseIds, selection }: GridContent): Said {
  if (isModelLocked(store())) return READ_ONLY;
  const { model } = store();
  const parsed = parseCaseTable(text);
  if (!parsed) return 'Nothing to paste';
  const [firstRow] = spanEnds(selection.rows, rows.length);
  const [firstCase] = spanEnds(selection.cases, caseIds.length);
  const cases = caseIds.slice(firstCase);
  if (parsed.kind === 'structured')
    return applyEdits(cellsToCaseEdits(model, parsed, selection.cases ? cases : undefined));
  const named = readCasesLayout(model, parsed.grid, networks);
  return named
    ? applyEdits(cellsToCaseEdits(model, named))
    : pasteValues(parsed.grid, rows.slice(firstRow), cases);
}

/** All of the block or nothing: half of it would be looked for in vain. */
function pasteValues(block: string[][], rows: readonly PlacedRow[], cases: readonly string[]): Said {
  const isTurned = store().caseTableLayout === 'casesAsRows';
  const longest = block.reduce((most, { length }) => Math.max(most, length), 0);
  const grid = isTurned
    ? Array.from({ length: longest }, (_, column) => block.map((cells) => cells.at(column)))
    : block;
  const width = isTurned ? block.length : longest;
  if (grid.length > rows.length || width > cases.length)
    return `Nothing pasted: the block has ${counted(grid.length, 'node')} × ${counted(width, 'case')}, and there is room for ${rows.length} × ${cases.length}`;
  return applyEdits(structuredTableEdits(rows.map(cellTarget), cases, grid));
}

function applyEdits({ edits, summary: { set, cleared, skipped, reasons } }: CaseEdits): Said {
  if (skipped) return `Nothing pasted: ${reasons.join('; ')}`;
  if (!edits.length) return 'Nothing to paste';
  store().applyObservationEdits(edits);
  return `Pasted: ${set} set · ${cleared} cleared`;
}

export function clearCells({ rows, caseIds, selection }: GridContent): Said {
  if (isModelLocked(store())) return READ_ONLY;
  const [lines, cases] = [spanItems(selection.rows, rows), spanItems(selection.cases, caseIds)];
  const edits = lines.map(cellTarget).flatMap(({ network, node, constantName }) =>
    cases.map((dataSetId): ObservationEdit => {
      const place = { dataSetId, networkId: network.id, nodeId: node.id };
      return constantName
        ? { ...place, constantName, op: 'clear-const' }
        : { ...place, op: 'clear-evidence' };
    }),
  );
  store().applyObservationEdits(edits);
  return `Cleared ${lines.length} × ${cases.length} cells`;
}

export async function exportCases(): Promise<Said> {
  const { model } = store();
  return save(
    writeCasesLayout(model),
    'cases.csv',
    `Exported ${ofWhat()}${counted(model.dataSets.length, 'case')} to CSV${withoutDo(model.dataSets)}`,
  );
}

/** Neither layout has a place for what a case sets by do(). */
function withoutDo(cases: readonly Case[]): string {
  return cases.some(({ interventions }) => interventions?.length) ? ', without do()' : '';
}

export async function exportCaseTemplate(): Promise<Said> {
  const { model, activeCaseId } = store();
  const text = writeLegacyCasesFile(model, activeCaseId);
  const said = `Exported case ${activeCaseId} as the desktop template`;
  const exported = model.dataSets.filter(({ id }) => id === activeCaseId);
  return save(text, csvFileName(activeCaseId), said + withoutDo(exported));
}

/** After a cancelled dialog there is nothing to say. */
async function save(text: string, name: string, said: string): Promise<Said> {
  try {
    return (await saveTextFile(text, name)) ? said : undefined;
  } catch {
    return 'Export failed';
  }
}

export async function importCases(): Promise<Said> {
  const read = await importCasesFile();
  if (!read || typeof read === 'string') return read ?? undefined;
  const { name, into, summary } = read;
  const { set, cleared, reasons } = summary;
  // What was not taken of a file needs more than a line that soon goes.
  if (reasons.length || !(set + cleared)) return tellImported(read);
  return `Imported ${name}${into}: ${set} set · ${cleared} cleared`;
}

/** The same with a notice, for use outside the grid. */
export async function importCasesWithNotice() {
  const read = await importCasesFile();
  if (!read) return;
  if (typeof read === 'string') store().showNotice('Import cases from CSV', read);
  else tellImported(read);
}

function tellImported({ name, into, summary, unknownCases }: CasesImported): undefined {
  const { set, cleared, skipped } = summary;
  const reasons = summary.reasons.filter((reason) => !reason.startsWith(UNKNOWN_CASE));
  const lines = [
    `${set} set · ${cleared} cleared · ${skipped} skipped${into}`,
    unknownCases.length && unknownCasesText(unknownCases),
    reasons.length && `(${reasons.join('; ')})`,
  ];
  const title = set + cleared ? `Imported “${name}”` : `Nothing imported from “${name}”`;
  store().showNotice(title, lines.filter(Boolean).join('\n'));
}

/** So many are named. */
const MOST_NAMED = 5;

function unknownCasesText(ids: readonly string[]) {
  const more = ids.length - MOST_NAMED;
  const named = ids.slice(0, MOST_NAMED).map((id) => `“${id}”`);
  return `The model does not have ${ids.length === 1 ? 'this case' : 'these cases'} of the file: ${named.join(', ')}${more > 0 ? ` and ${more} more` : ''}. Add cases with the same names and import the file again.`;
}

interface CasesImported {
  name: string;
  summary: CaseImportSummary;
  unknownCases: string[];
  /** The case that a desktop template filled. */
  into: string;
}

/** Lets the user choose a file and puts its cases into the model; null when none was chosen, a text when it can't be. */
async function importCasesFile(): Promise<CasesImported | string | null> {
  if (isModelLocked(store())) return READ_ONLY;
  const file = await pickTextFile('.csv,text/csv');
  if (!file) return null;
  if (isModelLocked(store())) return READ_ONLY;
  const { model, activeCaseId, applyObservationEdits } = store();
  const { edits, summary, mode, unknownCases = [] } = importCasesText(model, file.text, activeCaseId);
  if (edits.length) applyObservationEdits(edits);
  return {
    name: file.name,
    summary,
    unknownCases,
    into: mode === 'java' ? ` (Java file → case "${activeCaseId}")` : '',
  };
}
