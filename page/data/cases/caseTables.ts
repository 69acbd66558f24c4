import type { Model, Network, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { nodeKey } from '../../../common/document/ids';
import { wholeRows } from '../../../common/files/delimitedText';
import { withDecimalPoints } from '../../../common/files/writtenNumbers';
import { isAnalysisOwnedNetwork, isLearningNetwork } from '../../model/networks/ownedNetworks';
import {
  constantCellText,
  findConstantValue,
  findObservation,
  formatObservationCell,
  nameInPair,
} from './caseCells';

/** The observations of some cases, a row for each node or constant. */
export interface CaseTable {
  /** Case ids, one a column. */
  cases: string[];
  rows: CaseTableRow[];
}

export interface CaseTableRow {
  networkId: string;
  networkName: string;
  nodeId: string;
  /** Only written. */
  nodeName?: string;
  constant?: string;
  /** Why it can't be told which node is meant. */
  unclear?: string;
  cells: string[];
}

type ParsedCaseText = ({ kind: 'structured' } & CaseTable) | { kind: 'values'; grid: string[][] };

const HEAD = ['Network', 'NetworkId', 'Node', 'NodeId', 'Constant'];

/** All that is known in every case. */
export function caseTableRows(model: Model): CaseTable {
  const cases = model.dataSets.map(({ id }) => id);
  const rows = model.networks.flatMap((network) =>
    network.nodes.flatMap((node) => [
      caseTableRow(model, network, node, undefined, cases),
      ...(node.configuration.variables ?? []).map(({ name }) =>
        caseTableRow(model, network, node, name, cases),
      ),
    ]),
  );
  return { cases, rows };
}

export function caseTableRow(
  model: Model,
  { id, name }: Network,
  node: Node,
  constant: string | undefined,
  cases: readonly string[],
): CaseTableRow {
  const cell = (caseId: string) =>
    constant === undefined
      ? formatObservationCell(findObservation(model, caseId, id, node.id))
      : constantCellText(findConstantValue(model, caseId, id, node.id, constant));
  return {
    ...{ networkId: id, networkName: name, nodeId: node.id, nodeName: node.name, constant },
    cells: cases.map(cell),
  };
}

/** The table as it is copied: a line for each node. */
export function writeCaseTable({ cases, rows }: CaseTable, separator = '\t'): string {
  const lines = rows.map(({ networkName, networkId, nodeName = '', nodeId, constant = '', cells }) => [
    ...[networkName, networkId, nodeName, nodeId, constant],
    ...cells,
  ]);
  return writeLines([[...HEAD, ...cases], ...lines], separator);
}

/**
 * Analyses work on copies of findings, which each run makes anew. Learned networks have hundreds of nodes that nobody sees:
 * only those are written on which something was found.
 */
function networksToWrite(model: Model): Network[] {
  const found = new Set(
    model.dataSets.flatMap(({ observations }) =>
      observations.map(({ network = '', node }) => nodeKey(network, node)),
    ),
  );
  return model.networks.flatMap((network) => {
    if (!isLearningNetwork(model, network)) return isAnalysisOwnedNetwork(model, network) ? [] : network;
    const nodes = network.nodes.filter(({ id }) => found.has(nodeKey(network.id, id)));
    return nodes.length ? { ...network, nodes } : [];
  });
}

/** Every case of the model as a line of a CSV file. */
export function writeCasesLayout(model: Model): string {
  const { cases, rows } = caseTableRows({ ...model, networks: networksToWrite(model) });
  const lines = cases.map((caseId, i) => [caseId, ...rows.map(({ cells }) => cells[i] ?? '')]);
  return writeLines([['Case', ...rows.map(caseColumnKey)], ...lines], ',');
}

export function caseColumnKey({ networkId, nodeId, constant }: CaseTableRow): string {
  return [networkId, nodeId, ...(constant ? [constant] : [])].join('.');
}

export const LEGACY_SOFT_EVIDENCE_PREFIX = 'Soft Evidence {';

/** Of the desktop template. */
export const TEMPLATE_COLUMNS = 11;

/** One case in the layout of the desktop template, of whose columns these five are used. */
export function writeLegacyCasesFile(model: Model, caseId: string): string {
  const lines = networksToWrite(model).flatMap((network) =>
    network.nodes.flatMap((node) => {
      const line = (value: string, constant = '') => [
        ...['', '', '', value, node.name, constant, node.id, network.name, '', '', ''],
      ];
      const entries = findObservation(model, caseId, network.id, node.id)?.entries ?? [];
      const constants = (node.configuration.variables ?? []).flatMap(({ name }) => {
        const value = findConstantValue(model, caseId, network.id, node.id, name);
        return value === null ? [] : [line(String(value), name)];
      });
      return [line(legacyValue(entries)), ...constants];
    }),
  );
  return writeLines(lines, ',');
}

function legacyValue(entries: ObservationEntry[]) {
  const isSoft = entries.length > 1 || (entries[0]?.weight ?? 1) !== 1;
  if (!isSoft) return formatObservationCell({ entries });
  const weights = entries.map(({ value, weight = 1 }) => `${nameInPair(String(value))}=${weight}`);
  return `${LEGACY_SOFT_EVIDENCE_PREFIX}${weights.join('|')}}`;
}

function writeLines(lines: string[][], separator: string) {
  return lines
    .map((cells) => cells.map((cell) => quoteCell(guarded(cell), separator)).join(separator))
    .join('\n');
}

function quoteCell(text: string, separator: string): string {
  const needsQuotes = text.includes(separator) || /["\n\t]/.test(text);
  return needsQuotes ? `"${text.replaceAll('"', '""')}"` : text;
}

/** A spreadsheet would take "=a" for a formula and "-10 - 0" for a sum. Numbers stay numbers. */
function guarded(text: string) {
  return /^[=+\-@]/.test(text) && Number.isNaN(Number(text)) ? `'${text}` : text;
}

const unguarded = (text: string) => text.replace(/^'(?=[=+\-@])/, '');

/** Nothing for an empty text. Without a separator, a tab outside of quotes makes the text tab-separated. */
export function parseCaseTable(text: string, separator?: string): ParsedCaseText | undefined {
  const plain = text.replace(/\r\n?/g, '\n').replace(/\n+$/, '');
  if (!plain) return undefined;
  const lines = plain.split('\n');
  const between = separator ?? (lines.some((line) => splitRow(line, '\t').length > 1) ? '\t' : ',');
  const cells = wholeRows(lines, between).map((line) => splitRow(line, between).map(unguarded));
  const grid = between === ';' ? withDecimalPoints(cells) : cells;
  const [head, ...others] = grid;
  const names = head.map((name) => name.trim());
  const isStructured =
    names.length > HEAD.length && HEAD.every((name, i) => names[i].toLowerCase() === name.toLowerCase());
  if (!isStructured) return { kind: 'values', grid };
  const cases = names.slice(HEAD.length);
  const rows = others
    .filter((cells) => cells.some((cell) => cell !== ''))
    .map((cells): CaseTableRow => {
      const [networkName, networkId = '', , nodeId = '', constant = ''] = cells.map((cell) => cell.trim());
      return { networkName, networkId, nodeId, constant, cells: cells.slice(HEAD.length, names.length) };
    });
  return { kind: 'structured', cases, rows };
}

/** The cells of a line. A quote may open and close anywhere; two quotes inside quotes are one. */
export function splitRow(line: string, separator: string): string[] {
  if (!line.includes('"')) return line.split(separator);
  const cells = [''];
  let quoted = false;
  for (let i = 0; i < line.length; i++) {
    const character = line[i];
    if (character === '"' && quoted && line[i + 1] === '"') {
      cells[cells.length - 1] += '"';
      i++;
    } else if (character === '"') quoted = !quoted;
    else if (character === separator && !quoted) cells.push('');
    else cells[cells.length - 1] += character;
  }
  return cells;
}
