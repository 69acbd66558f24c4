import type {
  Model,
  Network,
  Node,
  Observation,
  ObservationEntry,
} from '../../../common/document/documentTypes';
import { isContinuousNode, isSummaryNode } from '../../../common/document/nodePredicates';
import { foundEntryText } from '../../../common/document/readFinding';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { isIntervalNodeWithStates } from '../../inspector/observations/rangeLikelihood';
import { isRangeText } from '../../kit/text/rangeText';
import { typedNumber } from '../../kit/text/typedNumber';
import { findFindingEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import { stateInCell } from '../../model/document/stateNames';
import type { ObservationEdit } from '../../model/networkEdits/findings';
import { typedRange } from '../../rules/entries/entryText';

/*
 * The text of one cell of a table of cases: a node's observation, or the value that a case gives one of the
 * node's constants. Every layout writes and reads cells in this way.
 */

/** What a row of cells is about. */
export interface CaseCellTarget {
  network: Network;
  node: Node;
  /** Absent for the node's observation. */
  constantName?: string;
}

type ParsedObservation =
  | { kind: 'clear' }
  | { kind: 'soft' | 'hard'; entries: ObservationEntry[] }
  | { kind: 'invalid'; reason: string };

type ParsedConstant =
  { kind: 'clear' } | { kind: 'set'; value: number } | { kind: 'invalid'; reason: string };

/** "High:0.7", one of the pairs of soft evidence. The name of a state may hold colons too. */
const WEIGHTED_STATE = /^.+:(?:\d+(?:\.\d+)?|\.\d+)(?:e[-+]?\d+)?$/s;

/** The pairs of soft evidence, which stand between bars. A name that holds a bar is in quotes. */
export function softPairs(text: string): string[] {
  const pairs = text.match(/"(?:[^"]|"")*"[^|"]*|[^|]+/g) ?? [];
  // A bar too many is not to be read past: what is left may say something else.
  return pairs.join('|') === text ? pairs : [text];
}

export const nameInPair = (name: string): string =>
  /^"|\|/.test(name) ? `"${name.replaceAll('"', '""')}"` : name;

export function stateInPair(node: Node, name: string): string | null {
  const [, quoted] = /^"(.*)"$/s.exec(name) ?? [];
  return stateInCell(node, name) ?? (quoted ? stateInCell(node, quoted.replaceAll('""', '"')) : null);
}

export function formatObservationCell(observation: Pick<Observation, 'entries'> | null | undefined): string {
  const { entries = [] } = observation ?? {};
  const [entry, ...others] = entries;
  if (!entry) return '';
  if (!others.length && (entry.censoring || (entry.weight ?? 1) === 1))
    return foundEntryText(entry, ['>=', '<=']);
  return softEvidenceText(entries);
}

function softEvidenceText(entries: readonly ObservationEntry[]): string {
  return entries.map(({ value, weight = 1 }) => `${nameInPair(String(value))}:${weight}`).join('|');
}

export function parseObservationCell(text: string, node: Node): ParsedObservation {
  const typed = text.trim();
  if (!typed) return { kind: 'clear' };
  const hard = (entry: ObservationEntry): ParsedObservation => ({
    kind: 'hard',
    entries: [{ ...entry, weight: 1 }],
  });
  const state = isContinuousNode(node) ? null : stateInCell(node, typed);
  if (state !== null) return hard({ value: state });
  const pairs = softPairs(typed);
  if (pairs.every((pair) => WEIGHTED_STATE.test(pair))) return parseSoftCell(pairs, node);
  if (isIntervalNodeWithStates(node) && isRangeText(typed)) return hard({ value: typed });
  if (isContinuousNode(node)) {
    const censoring = typedRange(typed, node);
    if (censoring) return hard({ value: '', censoring });
    const number = typedNumber(typed);
    const isCount = node.configuration.type === 'IntegerInterval';
    if (number !== undefined && isCount && !Number.isInteger(number)) return noCount(typed);
    return number === undefined ? notANumber(typed) : hard({ value: number });
  }
  return noState(typed);
}

function parseSoftCell(pairs: string[], node: Node): ParsedObservation {
  const entries: ObservationEntry[] = [];
  for (const pair of pairs) {
    const cut = pair.lastIndexOf(':');
    const [name, weight] = [pair.slice(0, cut).trim(), pair.slice(cut + 1)];
    const isRange = isIntervalNodeWithStates(node) && isRangeText(name);
    const value = isRange ? name : stateInPair(node, name);
    if (value === null) return noState(name);
    if (Number(weight) > 0) entries.push({ value, weight: Number(weight) });
  }
  return entries.length ? { kind: 'soft', entries } : { kind: 'clear' };
}

export function constantCellText(value: number | null | undefined): string {
  return value === null || value === undefined ? '' : String(value);
}

function parseConstantCell(text: string): ParsedConstant {
  const typed = text.trim();
  if (!typed) return { kind: 'clear' };
  const value = typedNumber(typed);
  return value === undefined ? notANumber(typed) : { kind: 'set', value };
}

export const noState = (name: string) => ({ kind: 'invalid' as const, reason: `no state "${name}"` });
const noCount = (text: string) => ({ kind: 'invalid' as const, reason: `not a whole number: "${text}"` });
const notANumber = (text: string) => ({ kind: 'invalid' as const, reason: `not a number: "${text}"` });

export function findObservation(
  model: Model,
  caseId: string,
  networkId: string,
  nodeId: string,
): Observation | null {
  return findFindingEntry(caseById(model, caseId)?.observations, networkId, nodeId) ?? null;
}

export function findConstantValue(
  model: Model,
  caseId: string,
  networkId: string,
  nodeId: string,
  constantName: string,
): number | null {
  const found = caseById(model, caseId)?.observations.find(
    ({ network, node, constantName: name }) =>
      node === nodeId && name === constantName && (!network || network === networkId),
  );
  const value = found?.entries[0]?.value;
  return value === undefined || value === '' ? null : Number(value);
}

/** What became of the cells that were read. */
export interface CaseImportSummary {
  set: number;
  cleared: number;
  skipped: number;
  /** The first 8 different ones. */
  reasons: string[];
}

/** Why nothing can be set there: the store would pass over it without a word. */
export function closedCell({ network, node, constantName }: CaseCellTarget): string | undefined {
  const isClosed =
    isSteppedNetwork(network) ||
    (!constantName && (node.configuration.input || isSummaryNode(network, node)));
  return isClosed ? `${node.name || node.id} takes no observations` : undefined;
}

/** The edit that a cell asks for; a refused cell has none. Either way the summary counts it. */
export function cellToCaseEdit(
  { network, node, constantName }: CaseCellTarget,
  caseId: string,
  text: string,
  summary: CaseImportSummary,
  skip: (reason: string) => void,
): ObservationEdit | undefined {
  const place = { dataSetId: caseId, networkId: network.id, nodeId: node.id };
  const parsed = constantName ? parseConstantCell(text) : parseObservationCell(text, node);
  if (parsed.kind === 'invalid') {
    skip(parsed.reason);
    return undefined;
  }
  if (parsed.kind === 'clear') {
    summary.cleared++;
    return constantName ? { ...place, constantName, op: 'clear-const' } : { ...place, op: 'clear-evidence' };
  }
  const closed = closedCell({ network, node, constantName });
  if (closed) {
    skip(closed);
    return undefined;
  }
  summary.set++;
  return parsed.kind === 'set'
    ? { ...place, constantName, op: 'set-const', value: parsed.value }
    : { ...place, op: 'set-evidence', entries: parsed.entries };
}
