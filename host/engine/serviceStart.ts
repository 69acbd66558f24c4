import { mkdir } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { SidecarError } from '../../common/protocol/errorCodes';
import { parseEngineOptions, type SidecarStart } from '../sidecarStart';
import { Connection } from './connection';
import { applyEnginePriority } from './enginePriority';
import type { EngineProgram } from './engineTypes';
import { type LaunchedChild, launchDetached } from './launch';

const START_LINE = '{"_sidecar":';
const LONGEST_LINE = 1_048_576;
const KEPT_OF_LONG_LINE = 65_536;
/** The last output may still be on its way when the process has already ended. */
const LAST_OUTPUT_MS = 200;

interface ServiceStart {
  program: EngineProgram;
  values: SidecarStart;
  /** The folder of the service's address, and the one it works in. */
  home: string;
  working: string;
  /** Takes the running service's place. */
  replace: boolean;
  /** The launcher program to start it through, where the system needs one. */
  launcher: string | null;
  timeout: number;
  log(line: string): void;
  /** Connects to a service that another app is starting. */
  awaitDescriptor(): Promise<Connection>;
}

/** Starts the engine service and connects to it once it says that it serves. The host never stops it. */
export async function startService(start: ServiceStart): Promise<Connection> {
  const { program, values, working, launcher, log } = start;
  await mkdir(working, { recursive: true });
  const { command, args, env } = engineCommand(start);
  log(`[engine] starting the engine service: ${command} ${args.join(' ')}`);
  const child = await launchDetached(command, args, env, log, launcher);
  applyEnginePriority(child.pid, values.priority, log);
  return awaitStart(child, program.builtIn ? 'The built-in engine' : 'Java', start);
}

/** The command line. The engine takes the first value of an option, so free options cannot move the folders. */
function engineCommand({
  program,
  values: { heapGb, jvmOptions, threads, engineOptions },
  home,
  working,
  replace,
}: Pick<ServiceStart, 'program' | 'values' | 'home' | 'working' | 'replace'>) {
  const runtime = program.builtIn
    ? [`--max-old-space-size=${heapGb * 1024}`, program.file]
    : [
        '--enable-native-access=ALL-UNNAMED',
        `-Xmx${heapGb}g`,
        ...jvmOptions,
        '-Dstdout.encoding=UTF-8',
        '-Dstderr.encoding=UTF-8',
        '-cp',
        program.file,
        'com.quellary.sidecar.Sidecar',
      ];
  const args = [
    ...runtime,
    '--home',
    home,
    ...(replace ? ['--replace'] : []),
    '--directoryWorking',
    working,
    ...(program.builtIn ? ['--memory', String(heapGb)] : []),
    ...engineOptions,
    ...parseEngineOptions(process.env.ZORVIK_ENGINE_ARGS),
  ];
  const env = { ...process.env, ...(threads > 0 && { ZORVIK_ENGINE_THREADS: String(threads) }) };
  return { command: program.command, args, env };
}

/** The first decisive event settles the start; whatever the service prints is logged for as long as it runs. */
function awaitStart(
  child: LaunchedChild,
  runtime: string,
  { timeout, log, awaitDescriptor }: ServiceStart,
): Promise<Connection> {
  return new Promise((resolve) => {
    let lastLine = '';
    let settled = false;
    const settle = (connect: () => Promise<Connection>) => {
      // A link made too late would belong to nobody, and keep the service alive.
      if (settled) return;
      settled = true;
      clearTimeout(timer);
      resolve(connect());
    };
    const fail = (message: string) => settle(() => Promise.reject(new SidecarError(message)));
    const timer = setTimeout(() => fail('The engine service did not start in time'), timeout);

    readLines(child.stdout, (line) => {
      log(`[engine] ${line}`);
      const start = parseStartLine(line);
      if (!start) lastLine = line;
      else if (start._sidecar === 'ready') settle(() => Connection.open(start.pipe ?? ''));
      else if (start._sidecar === 'running') settle(awaitDescriptor);
      else fail(start.reason || 'The engine service would not start');
    });
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      for (const piece of text.split(/\r?\n/).filter((line) => line.trim())) {
        lastLine = piece;
        log(`[engine] ${piece}`);
      }
    });
    child.on('error', (error: Error) => fail(`${runtime} could not be launched: ${error.message}`));
    child.on('exit', (code: number | null) => {
      setTimeout(() => {
        fail(lastLine || `The engine service exited (code ${code}) before it served`);
      }, LAST_OUTPUT_MS);
    });
  });
}

function parseStartLine(line: string): { _sidecar: string; pipe?: string; reason?: string } | null {
  if (!line.startsWith(START_LINE)) return null;
  try {
    return JSON.parse(line);
  } catch {
    return null;
  }
}

/** Calls back for each complete line that is not blank. Of a line without an end only the last part is kept. */
function readLines(stream: Readable | undefined, onLine: (line: string) => void): void {
  let unfinished = '';
  stream?.setEncoding('utf8').on('data', (text: string) => {
    const lines = (unfinished + text).split(/\r?\n/);
    unfinished = lines.pop() ?? '';
    if (unfinished.length > LONGEST_LINE) unfinished = unfinished.slice(-KEPT_OF_LONG_LINE);
    for (const line of lines) if (line.trim()) onLine(line);
  });
}
