import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { EnginePriority } from './engine/enginePriority';
import { writeFileWhole } from './files/writeFileWhole';

/**
 * What the engine service is started with. The file is shared by every program that may start
 * the one service, so that it runs the same whichever of them does.
 */
export interface SidecarStart {
  /** The service's memory in GiB, always a figure: the writer has resolved its automatic value. */
  heapGb: number;
  /** Options of the Java runtime. */
  jvmOptions: string[];
  /** Calculation threads; 0 leaves them to the engine. */
  threads: number;
  /** Free engine options, one token each. */
  engineOptions: string[];
  priority: EnginePriority;
  writtenBy?: string;
  /** ISO 8601 time. */
  written?: string;
}

/** The shared start file; null when it is missing or holds anything that is not valid. */
export async function readSidecarStart(file: string): Promise<SidecarStart | null> {
  try {
    const record = JSON.parse(await readFile(file, 'utf8'));
    const heapGb = wholeNumber(record.heapGb);
    const threads = wholeNumber(record.threads ?? 0);
    const { jvmOptions = [], engineOptions = [], priority, writtenBy, written } = record;
    if (heapGb === null || heapGb < 1 || threads === null) return null;
    if (!isTextList(jvmOptions) || !isTextList(engineOptions)) return null;
    return {
      heapGb,
      jvmOptions,
      threads,
      engineOptions,
      priority: priority === 'normal' ? 'normal' : 'below-normal',
      ...(typeof writtenBy === 'string' && { writtenBy }),
      ...(typeof written === 'string' && { written }),
    };
  } catch {
    return null;
  }
}

async function writeSidecarStart(start: SidecarStart, file: string): Promise<SidecarStart> {
  const { heapGb, jvmOptions, threads, engineOptions, priority, writtenBy } = start;
  const written = start.written ?? new Date().toISOString();
  const record = { heapGb, jvmOptions, threads, engineOptions, priority, writtenBy, written };
  await mkdir(dirname(file), { recursive: true });
  await writeFileWhole(file, JSON.stringify(record, null, 2));
  return record;
}

/** Writes only the named fields into a valid file, so that what another program set stays; else writes all. */
export async function publishSidecarStart(
  mine: SidecarStart,
  fields: (keyof SidecarStart)[] | undefined,
  file: string,
): Promise<SidecarStart> {
  const theirs = fields && (await readSidecarStart(file));
  if (!theirs) return writeSidecarStart(mine, file);
  const changed = Object.fromEntries(fields.map((field) => [field, mine[field]]));
  return writeSidecarStart({ ...theirs, ...changed, writtenBy: mine.writtenBy, written: undefined }, file);
}

/** Splits options as a shell would, without escapes: --name 'a b' gives --name and a b. */
export function parseEngineOptions(text = ''): string[] {
  return (text.match(/(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\s"'])+/g) ?? []).map((token) =>
    token.replace(/"([^"]*)(?:"|$)|'([^']*)(?:'|$)/g, '$1$2'),
  );
}

/** A whole number from 0, also when written as text. */
function wholeNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isSafeInteger(number) && number >= 0 ? number : null;
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}
