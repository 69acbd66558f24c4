/*
 * Turns run records into the short texts that describe them, and folds the runs of one user action
 * into a single record. Grouping comes first: its heads are ordinary records, so the same
 * formatters serve single and folded runs. Missing figures become a dash or a question mark, or
 * their part is dropped, and the remaining parts are joined with a middle dot.
 */
import type { EngineMachine, RunRecord } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';
import { runtimeText } from '../routes/engineVersion';
import { knownFields, largestOf, sumOf } from './runRecords';

const NOTHING = '—';

export const ENGINE_RUN_LABELS: Record<NonNullable<RunRecord['engine']>, string> = {
  dd: 'DD',
  particle: 'TRAVEX',
  mixed: 'DD + TRAVEX',
};

/** What a run of the Calculate command was asked for, as far as its name depends on it. */
interface RunKindRequest {
  sharpen?: unknown;
  refine?: unknown;
  takeOffered?: boolean;
  takeOffers?: readonly string[];
}

/** The kind of action that the request is. */
export function runKindLabel({ sharpen, refine, takeOffered, takeOffers }: RunKindRequest): string {
  // The order decides: `sharpen` wins over `refine`, and both win over offers. An empty
  // `takeOffers` counts as none.
  if (sharpen) return 'Run to precision (one figure)';
  if (refine) return 'Run to precision (whole model)';
  return takeOffered || takeOffers?.length ? 'Make exact' : 'Calculate';
}

/** One action of the user: its runs, oldest first, and what they come to together. */
export interface RunGroup {
  head: RunRecord;
  parts: RunRecord[];
}

/**
 * Groups come in the order in which their first record appears, since a Map keeps insertion order.
 */
export function groupRuns(records: readonly RunRecord[]): RunGroup[] {
  const groups = new Map<unknown, RunRecord[]>();
  for (const record of records) {
    // A record without an action is its own key, so it stays alone.
    const key = record.action || record;
    const group = groups.get(key);
    if (group) group.push(record);
    else groups.set(key, [record]);
  }
  return [...groups.values()].map((group) => {
    // Sorts a copy by comparing `at` as text, which follows time as long as all stamps share one
    // format, as ISO stamps do.
    const parts = [...group].sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0));
    return { head: group.length > 1 ? folded(group, parts.at(-1)!) : named(group[0]), parts };
  });
}

/**
 * Returns the same object unless a source has to be filled in.
 */
function named(record: RunRecord): RunRecord {
  return record.action && !record.source ? { ...record, source: kindOf(record.action) } : record;
}

/**
 * `withRunAction` builds ids as kind, colon, time and count, so a kind must not contain a colon
 * itself.
 */
function kindOf(action: string) {
  return action.split(':')[0];
}

function folded(runs: RunRecord[], latest: RunRecord): RunRecord {
  const listOf = <K extends keyof RunRecord>(key: K) => runs.map((run) => run[key]);
  const isAll = runs.some(({ scope }) => scope === 'all');
  const engines = new Set(listOf('engine'));
  // What is not listed here, such as `at`, comes from the latest run. A listed field that comes
  // out undefined still replaces the latest run's value and is then removed, so a processor time
  // known for only some runs does not pass for the total. A run without `calls` counts as one.
  return knownFields<RunRecord>({
    ...latest,
    source: kindOf(runs[0].action ?? '') || latest.source,
    engine: engines.size > 1 ? 'mixed' : latest.engine,
    scope: isAll ? 'all' : 'some',
    networks: isAll ? undefined : runs.reduce((sum, { networks = 0 }) => sum + networks, 0),
    cases: largestOf(listOf('cases')),
    ms: sumOf(listOf('ms')) ?? latest.ms,
    engineMs: sumOf(listOf('engineMs')),
    cpuMs: sumOf(listOf('cpuMs')),
    peakHeapBytes: largestOf(listOf('peakHeapBytes')),
    threads: largestOf(listOf('threads')),
    calls: runs.reduce((sum, { calls = 1 }) => sum + calls, 0),
    precision: runs.find(({ precision }) => precision)?.precision,
  });
}

/** How many cores the engine kept busy. */
export function coresBusy({ cpuMs, engineMs, ms }: RunRecord): number | undefined {
  // The engine's own time is preferred to the whole duration: 8000 ms of processor time in 2000 ms
  // gives 4. A zero time gives no figure instead of a division by zero.
  const wall = engineMs ?? ms ?? 0;
  return cpuMs !== undefined && wall > 0 ? cpuMs / wall : undefined;
}

export function fmtDuration(ms: number | null | undefined): string {
  if (typeof ms !== 'number' || !Number.isFinite(ms)) return NOTHING;
  // Tests the rounded value, so 999.6 becomes "1.00 s" and not "1000 ms".
  if (Math.round(ms) < 1000) return `${Math.round(ms)} ms`;
  const seconds = ms / 1000;
  // Rounded before it is split, so that no part reaches 60.
  if (seconds < 9.995) return `${seconds.toFixed(2)} s`;
  // From 59.95 on, one decimal would print "60.0 s"; 59.96 goes on to become "1 min 0 s".
  if (seconds < 59.95) return `${seconds.toFixed(1)} s`;
  const whole = Math.round(seconds);
  if (whole < 3600) return `${Math.floor(whole / 60)} min ${whole % 60} s`;
  // Seconds are dropped from here on: 3723 s is 62 minutes, shown as "1 h 2 min".
  const minutes = Math.round(seconds / 60);
  return `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

const MIB = 2 ** 20;
const GIB = 2 ** 30;

export function fmtBytes(bytes: number | null | undefined): string {
  if (typeof bytes !== 'number' || !Number.isFinite(bytes)) return NOTHING;
  if (bytes < GIB) return `${Math.round(bytes / MIB)} MB`;
  const size = bytes / GIB;
  // One decimal below ten, none above: "1.5 GB", "12 GB".
  return `${size.toFixed(size < 10 ? 1 : 0)} GB`;
}

type Machine = EngineMachine | null | undefined;

function machineLine(machine: Machine): string {
  const { processor, clockMHz, logicalProcessors, memoryBytes } = machine ?? {};
  const parts = [
    processor && plainProcessor(processor),
    clockMHz && clockText(clockMHz),
    logicalProcessors && `${logicalProcessors} logical processors`,
    memoryBytes && `${fmtBytes(memoryBytes)} memory`,
  ];
  // Missing or zero figures are falsy and drop out; the dash appears only when nothing is left.
  return parts.filter(Boolean).join(' · ') || NOTHING;
}

/** "3.60 GHz" */
export function clockText(clockMHz: number): string {
  return `${(clockMHz / 1000).toFixed(2)} GHz`;
}

function plainProcessor(processor: string) {
  return oneSpaced(processor.replace(/\((?:R|TM)\)/g, ''));
}

function oneSpaced(text: string) {
  return text.replace(/\s+/g, ' ').trim();
}

/** The processor's model alone. */
export function processorText(machine: Machine): string {
  const name = plainProcessor(machine?.processor ?? '');
  // A name made up only of these words, like "Intel(R) CPU", ends up empty and gives the dash.
  return oneSpaced(name.replace(/\b(?:with Radeon Graphics|Intel|AMD|CPU|Processor)\b/gi, '')) || NOTHING;
}

/** Up to three lines. */
export function machineText(machine: Machine): string {
  const { heapMaxBytes, os, java } = machine ?? {};
  const lines = [
    machineLine(machine),
    heapMaxBytes && `Engine memory limit ${fmtBytes(heapMaxBytes)}`,
    [os, java && runtimeText(java)].filter(Boolean).join(' · '),
  ];
  // The first line is never empty, because `machineLine` falls back to the dash.
  return lines.filter(Boolean).join('\n');
}

export function precisionText({ target, max, reached, met }: NonNullable<RunRecord['precision']>): string {
  // The fixed locale keeps the commas of "16,000" whatever the user's language.
  const [most, used] = [max, reached].map((count) => count.toLocaleString('en-GB'));
  const end = met ? 'met' : 'stopped at the maximum';
  return `±${formatSignificant(100 * target, 3)}% · maximum ${most} · reached ${used} particles · ${end}`;
}

export function runActionText({ source, precision }: Partial<RunRecord>): string {
  return [source || 'Calculate', precision && precisionText(precision)].filter(Boolean).join(' · ');
}

export function runScopeText({ scope, networks, cases = 0 }: Partial<RunRecord>): string {
  const ofNetworks =
    scope === 'all' ? 'all networks' : `${networks ?? '?'} network${networks === 1 ? '' : 's'}`;
  return `${ofNetworks} · ${counted(cases, 'case')}`;
}
