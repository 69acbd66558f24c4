/*
 * Turns run records into tab-separated text, one line per record under a line of heads. Each
 * column pairs its head with a reader, so heads and cells cannot get out of step.
 */
import type { RunRecord } from '../../../common/document/resultTypes';
import { coresBusy, ENGINE_RUN_LABELS, runActionText } from '../../engine/records/runRecordTexts';
import { tsvFromRows } from '../../kit/text/clipboardText';

type Cell = string | number | undefined;

/**
 * Durations and sizes stay plain numbers in the unit that the head names, so that a spreadsheet
 * can calculate with them. "networks" holds either the word "all" or a count. A reader that finds
 * nothing gives undefined, which becomes an empty cell.
 */
const COLUMNS: readonly (readonly [head: string, read: (record: RunRecord) => Cell])[] = [
  ['finished', ({ at }) => at],
  ['ran by', runActionText],
  ['action', ({ action }) => action],
  ['engine', ({ engine }) => engine && ENGINE_RUN_LABELS[engine]],
  ['networks', ({ scope, networks }) => (scope === 'all' ? 'all' : networks)],
  ['cases', ({ cases }) => cases],
  ['time ms', ({ ms }) => ms],
  ['engine time ms', ({ engineMs }) => engineMs],
  ['CPU time ms', ({ cpuMs }) => cpuMs],
  ['cores busy', (record) => coresBusy(record)?.toFixed(2)],
  ['peak memory bytes', ({ peakHeapBytes }) => peakHeapBytes],
  ['threads', ({ threads }) => threads],
  ['engine calls', ({ calls }) => calls],
  ['processor', ({ machine }) => machine?.processor],
  ['clock MHz', ({ machine }) => machine?.clockMHz],
  ['logical processors', ({ machine }) => machine?.logicalProcessors],
  ['memory bytes', ({ machine }) => machine?.memoryBytes],
  ['engine memory limit bytes', ({ machine }) => machine?.heapMaxBytes],
  ['os', ({ machine }) => machine?.os],
  ['java', ({ machine }) => machine?.java],
];

/** The runs as a table for a spreadsheet, in the order given. */
export function runHistoryTsv(records: readonly RunRecord[]): string {
  const heads = COLUMNS.map(([head]) => head);
  const rows = records.map((record) => COLUMNS.map(([, read]) => read(record)));
  // Falls back to the heads alone when no table text comes back, so callers get a string in any
  // case.
  return tsvFromRows(heads, rows) ?? heads.join('\t');
}
