import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { hasSemicolons } from '../../../common/files/delimitedText';
import { networkById } from '../../model/document/modelLookUps';
import type { ObservationEdit } from '../../model/networkEdits/findings';
import { userNetworks } from '../../model/networks/ownedNetworks';
import {
  type CaseCellTarget,
  type CaseImportSummary,
  cellToCaseEdit,
  closedCell,
  noState,
  parseObservationCell,
  softPairs,
  stateInPair,
} from './caseCells';
import {
  type CaseTable,
  type CaseTableRow,
  caseColumnKey,
  caseTableRows,
  LEGACY_SOFT_EVIDENCE_PREFIX,
  parseCaseTable,
  splitRow,
  TEMPLATE_COLUMNS,
} from './caseTables';

/** What a text asks to be changed. Reading it changes nothing yet. */
export interface CaseEdits {
  edits: ObservationEdit[];
  summary: CaseImportSummary;
  /** Cases that the text names and the model does not have. */
  unknownCases?: string[];
}

interface CaseImportResult extends CaseEdits {
  /** The layout found: the observations table, the file of cases, or the desktop template. */
  mode: 'app' | 'cases' | 'java';
}

const MOST_REASONS = 8;
/** Begins the reason of each cell of such a case. */
export const UNKNOWN_CASE = 'unknown case';
/** So much of a line that can't be read is shown. */
const MOST_SHOWN = 80;

function newImportSummary(): CaseImportSummary {
  return { set: 0, cleared: 0, skipped: 0, reasons: [] };
}

/** Counts a refused cell and keeps its reason. */
function skipWithReason(summary: CaseImportSummary): (reason: string) => void {
  return (reason) => {
    summary.skipped++;
    if (summary.reasons.length < MOST_REASONS && !summary.reasons.includes(reason))
      summary.reasons.push(reason);
  };
}

/** Reads a file of any of the three layouts. A desktop template fills the case of that id. */
export function importCasesText(model: Model, text: string, caseId: string): CaseImportResult {
  const [firstLine] = text.split(/[\r\n]/, 1);
  const hasTabs = splitRow(firstLine, '\t').length > 1;
  const parsed = parseCaseTable(text, hasTabs ? '\t' : hasSemicolons(firstLine) ? ';' : ',');
  if (!parsed)
    return { edits: [], summary: { ...newImportSummary(), reasons: ['file is empty'] }, mode: 'app' };
  if (parsed.kind === 'structured') return { ...cellsToCaseEdits(model, parsed), mode: 'app' };
  const table = readCasesLayout(model, parsed.grid, userNetworks(model));
  if (table) return { ...cellsToCaseEdits(model, table), mode: 'cases' };
  if (!parsed.grid.some((cells) => isTemplateLine(model, cells))) {
    const summary = { ...newImportSummary(), reasons: [unknownLayout(model, firstLine)] };
    return { edits: [], summary, mode: 'app' };
  }
  return { ...readLegacyCasesLayout(model, parsed.grid, caseId), mode: 'java' };
}

/** A wide table of other data may reach as far as the column that names the network. */
function isTemplateLine(model: Model, cells: readonly string[]) {
  const network = cells[7]?.trim();
  return cells.length === TEMPLATE_COLUMNS || (!!network && !!findNetworkByIdOrName(model, network, network));
}

function unknownLayout(model: Model, firstLine: string) {
  const [row] = caseTableRows({ ...model, dataSets: [] }).rows;
  const found = firstLine.length > MOST_SHOWN ? `${firstLine.slice(0, MOST_SHOWN)}…` : firstLine;
  const columns = row ? `, such as “Case,${caseColumnKey(row)}”` : '';
  return `the first line should be “Case” and then nodes of this model${columns}; it is “${found}”`;
}

type Column = Pick<CaseTableRow, 'networkId' | 'nodeId' | 'constant' | 'unclear'>;

/**
 * A table with a line for each case; nothing when no column of it belongs to the model. A column may also bear the id
 * or the name alone that a node has in one of the networks.
 */
export function readCasesLayout(
  model: Model,
  [head, ...lines]: string[][],
  networks: readonly Network[],
): CaseTable | undefined {
  const known = new Map<string, Column>();
  for (const row of caseTableRows({ ...model, dataSets: [] }).rows) known.set(caseColumnKey(row), row);
  const columnOf = (key: string) => known.get(key) ?? namedColumn(networks, key);
  const columns = head.slice(1).map((key) => columnOf(key.trim()));
  // Under another word than "Case" the names of the cases stand where all other columns are nodes.
  const isCase = head[0].trim() === 'Case';
  const hasCases = isCase ? columns.some(Boolean) : columns.length > 0 && columns.every(Boolean);
  if (!hasCases || (!isCase && columnOf(head[0].trim()))) return undefined;
  const filled = lines.filter((cells) => cells.some((cell) => cell.trim()));
  return {
    cases: filled.map(([caseId]) => caseId.trim()),
    rows: columns.map((column, i): CaseTableRow => {
      const { networkId, nodeId, constant, unclear } = column ?? unknownColumn(head[i + 1].trim());
      const cells = filled.map((each) => each[i + 1] ?? '');
      return { networkId, networkName: '', nodeId, constant, unclear, cells };
    }),
  };
}

/** The node that an id, else a name, belongs to. Of several it is the one that can be observed. */
function namedColumn(networks: readonly Network[], key: string): Column | undefined {
  const nodes = networks.flatMap((network) => network.nodes.map((node) => ({ network, node })));
  const withId = nodes.filter(({ node }) => node.id === key);
  const found = withId.length ? withId : nodes.filter(({ node }) => node.name === key);
  const open = found.filter((target) => !closedCell(target));
  const [{ network, node } = { network: undefined, node: undefined }] = open.length ? open : found;
  if (!network) return undefined;
  const ids = open.map((each) => `${each.network.id}.${each.node.id}`);
  return {
    networkId: network.id,
    nodeId: node.id,
    ...(ids.length > 1 && { unclear: severalCalled('nodes', key, ids) }),
  };
}

function severalCalled(what: string, name: string, ids: string[]) {
  return `several ${what} are called "${name}", so name one by its id: ${ids.join(', ')}`;
}

function unknownColumn(key: string): Column {
  const [networkId, ...rest] = key.split('.');
  return { networkId, nodeId: rest.join('.') };
}

/** Each column fills the case of its id or, with `caseOfColumn`, the one named there for its place. */
export function cellsToCaseEdits(
  model: Model,
  { cases, rows }: CaseTable,
  caseOfColumn?: readonly (string | undefined)[],
): CaseEdits {
  const summary = newImportSummary();
  const skip = skipWithReason(summary);
  const caseIds = new Set(model.dataSets.map(({ id }) => id));
  const filled = cases.map((id, column) => (caseOfColumn ? caseOfColumn[column] : id));
  const edits = rows.flatMap((row) => {
    const target = targetOf(model, row, skip);
    if (!target) return [];
    return row.cells.flatMap((text, column) => {
      const caseId = filled[column];
      if (caseId !== undefined && caseIds.has(caseId))
        return cellToCaseEdit(target, caseId, text, summary, skip) ?? [];
      if (cases[column]) skip(`${UNKNOWN_CASE} "${cases[column]}"`);
      return [];
    });
  });
  const unknownCases = cases.filter((id, column) => id && !caseIds.has(filled[column] ?? ''));
  return { edits, summary, unknownCases: [...new Set(unknownCases)] };
}

function targetOf(
  model: Model,
  { networkId, networkName, nodeId, constant, unclear }: CaseTableRow,
  skip: (reason: string) => void,
): CaseCellTarget | undefined {
  if (unclear) return void skip(unclear);
  const network = findNetworkByIdOrName(model, networkId, networkName);
  if (!network) return void skip(`unknown network "${networkId || networkName}"`);
  const node = network.nodes.find(({ id }) => id === nodeId);
  if (!node) return void skip(unknownNode(nodeId, network));
  if (constant && !hasConstant(node, constant)) return void skip(unknownConstant(constant, node));
  return { network, node, constantName: constant || undefined };
}

function findNetworkByIdOrName(model: Model, id: string, name?: string): Network | undefined {
  return (
    networkById(model, id) ?? (name ? model.networks.find((network) => network.name === name) : undefined)
  );
}

const hasConstant = ({ configuration }: Node, constant: string) =>
  !!configuration.variables?.some(({ name }) => name === constant);
const unknownNode = (node: string, { name }: Network) => `unknown node "${node}" in ${name}`;
const unknownConstant = (constant: string, { name }: Node) => `unknown constant "${constant}" on ${name}`;

/**
 * A plain grid: its lines go to the targets and its cells to the cases, each in order. A cell that a line lacks
 * changes nothing.
 */
export function structuredTableEdits(
  targets: readonly (CaseCellTarget | undefined)[],
  caseIds: readonly (string | undefined)[],
  grid: readonly (string | undefined)[][],
): CaseEdits {
  const summary = newImportSummary();
  const skip = skipWithReason(summary);
  const edits = grid.flatMap((cells, line) => {
    const target = targets[line];
    if (!target) return [];
    return cells.flatMap((text, column) => {
      const caseId = caseIds[column];
      return caseId === undefined || text === undefined
        ? []
        : (cellToCaseEdit(target, caseId, text, summary, skip) ?? []);
    });
  });
  return { edits, summary };
}

/** The desktop template sets values; an empty one clears nothing. */
function readLegacyCasesLayout(model: Model, grid: readonly string[][], caseId: string): CaseEdits {
  const summary = newImportSummary();
  const skip = skipWithReason(summary);
  const edits = grid.flatMap((cells): ObservationEdit | never[] => {
    const [, , , value, , constantName, nodeKey, networkKey] = cells.map((cell) => cell.trim());
    if (networkKey === undefined || !nodeKey) return [];
    const networks = found(model.networks, networkKey, ['name', 'id']);
    const [network] = networks;
    if (!network) return skipped(`unknown network "${networkKey}"`);
    if (networks.length > 1) return skipped(severalCalled('networks', networkKey, networks.map(idOf)));
    const nodes = found(network.nodes, nodeKey, ['id', 'name']);
    const [node] = nodes;
    if (!node) return skipped(unknownNode(nodeKey, network));
    if (nodes.length > 1) return skipped(severalCalled('nodes', nodeKey, nodes.map(idOf)));
    if (!value) return [];
    const place = { dataSetId: caseId, networkId: network.id, nodeId: node.id };
    const closed = closedCell({ network, node, constantName });
    if (constantName) {
      if (!hasConstant(node, constantName)) return skipped(unknownConstant(constantName, node));
      const number = Number(value);
      if (!Number.isFinite(number)) return skipped(`constant not a number: "${value}"`);
      if (closed) return skipped(closed);
      summary.set++;
      return { ...place, op: 'set-const', constantName, value: number };
    }
    const parsed = value.startsWith(LEGACY_SOFT_EVIDENCE_PREFIX)
      ? parseLegacySoftEvidence(value, node)
      : parseObservationCell(value, node);
    if (parsed.kind === 'invalid') return skipped(parsed.reason);
    if (parsed.kind === 'clear') return [];
    if (closed) return skipped(closed);
    summary.set++;
    return { ...place, op: 'set-evidence', entries: parsed.entries };
  });
  return { edits, summary };

  function skipped(reason: string): never[] {
    skip(reason);
    return [];
  }
}

/** The items whose first member is the key, else those whose second one is. */
function found<T extends { id: string; name: string }>(
  items: readonly T[],
  key: string,
  [first, second]: ('id' | 'name')[],
): T[] {
  const those = items.filter((item) => item[first] === key);
  return those.length ? those : items.filter((item) => item[second] === key);
}

const idOf = ({ id }: { id: string }) => id;

function parseLegacySoftEvidence(text: string, node: Node): ReturnType<typeof parseObservationCell> {
  const pairs = softPairs(text.slice(LEGACY_SOFT_EVIDENCE_PREFIX.length).replace(/}$/, ''));
  const entries = [];
  for (const pair of pairs) {
    const cut = pair.lastIndexOf('=');
    if (cut < 0) return { kind: 'clear' };
    const name = pair.slice(0, cut).trim();
    const value = stateInPair(node, name);
    if (value === null) return noState(name);
    const weight = Number(pair.slice(cut + 1));
    if (weight > 0) entries.push({ value, weight });
  }
  return entries.length ? { kind: 'soft', entries } : { kind: 'clear' };
}
