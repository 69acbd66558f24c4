import { statSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import type { AgentCaller } from '../../../common/bridge/agentTypes';
import { macPublisher, programsFrom, type RunningProgram } from './runningPrograms';

export type Caller = AgentCaller & { path: string };

/** A program that runs others' scripts: allowing it would allow them all. */
interface Interpreter {
  names: RegExp;
  runtime: string;
  /** Options followed by a value of their own. */
  valued?: string[];
  /** Options that bring code of their own, or a name in place of a file. */
  code: RegExp;
  /** Words before the file. */
  commands?: string[];
}

const INTERPRETERS: Interpreter[] = [
  {
    names: /^node(js)?$/,
    runtime: 'Node.js',
    valued: ['-C', '--conditions'],
    code: /^(-e|-p|-pe|--eval|--print|-i|--interactive|-r|--require|--import|--loader|--experimental-loader)(=|$)/,
  },
  { names: /^(python|pypy)[\d.]*w?$/, runtime: 'Python', valued: ['-W', '-X'], code: /^-[a-zA-Z]*[cm]/ },
  {
    names: /^deno$/,
    runtime: 'Deno',
    valued: ['-c', '--config', '--import-map'],
    code: /^eval$/,
    commands: ['run', 'serve'],
  },
  {
    names: /^bun$/,
    runtime: 'Bun',
    code: /^(-e|-p|--eval|--print|-r|--preload)(=|$)/,
    commands: ['run'],
  },
  { names: /^(ruby|perl)[\d.]*$/, runtime: 'script', code: /^-(\w*[eE]|[rM])/ },
  { names: /^(ba|da|z|k|fi)?sh$/, runtime: 'shell', valued: ['-o', '-O'], code: /^-[a-z]*[cs]/ },
  { names: /^(pwsh|powershell)$/, runtime: 'PowerShell', code: /^-(c|e)/i, commands: ['-file', '-f'] },
  { names: /^cmd$/, runtime: 'shell', code: /^\/k$/i, commands: ['/c', '/d', '/s'] },
];

/** A shell that was only started to run a command: whoever started it calls. */
const PASSES_ON: [names: RegExp, option: RegExp][] = [
  [/^(ba|da|z|k|fi)?sh$/, /^-[a-z]*c$/],
  [/^cmd$/, /^\/c$/i],
];

/** Which program started this one. What the program says of itself does not count: any can call itself anything. */
export async function identifyCaller(pid = process.ppid): Promise<Caller> {
  const caller = callerAmong(await programsFrom(pid));
  const publisher =
    process.platform === 'darwin' && !caller.script ? await macPublisher(caller.path) : undefined;
  return publisher ? { ...caller, publisher } : caller;
}

/** The caller among a process and its parents; fails with a sentence when it has no name that the user could allow. */
export function callerAmong(programs: RunningProgram[], isFile = isExistingFile): Caller {
  const program = programs.find(
    ({ file, args }) =>
      !PASSES_ON.some(
        ([names, option]) => names.test(programName(file)) && args.some((arg) => option.test(arg)),
      ),
  );
  if (!program) throw new Error('The program that calls could not be found out, so it cannot be allowed.');
  const { file: path, publisher, description } = program;
  const interpreter = INTERPRETERS.find(({ names }) => names.test(programName(path)));
  if (!interpreter) {
    const app = /^.*?\/([^/]+)\.app\//.exec(path)?.[1];
    const name = oneLine(app ?? description ?? titleOf(path));
    return { name, path, ...(publisher && { publisher }) };
  }
  const { runtime } = interpreter;
  const script = scriptOf(program, interpreter, isFile);
  if (!script) {
    throw new Error(
      `A program of ${fileName(path)} calls that is no file of its own, so it cannot be allowed. Start it from a script file, named by its full path.`,
    );
  }
  return { name: oneLine(fileName(script)), path, script, runtime };
}

function scriptOf(
  { args, folder }: RunningProgram,
  { valued = [], code, commands = [] }: Interpreter,
  isFile: (path: string) => boolean,
): string | undefined {
  for (let at = 0; at < args.length; at++) {
    const arg = args[at];
    if (code.test(arg)) return undefined;
    if (commands.includes(arg.toLowerCase())) continue;
    if (valued.includes(arg)) at++;
    else if (!arg.startsWith('-')) return existing(args.slice(at), folder, isFile);
  }
  return undefined;
}

/** Some systems tell the arguments as one line, where a path with blanks falls apart. */
function existing(words: string[], folder: string | undefined, isFile: (path: string) => boolean) {
  for (let count = 1; count <= words.length; count++) {
    const named = words.slice(0, count).join(' ');
    const { isAbsolute, resolve } = pathsOf(folder ?? named);
    if (!isAbsolute(named) && !folder) continue;
    const path = resolve(folder ?? '', named);
    if (isFile(path)) return path;
  }
  return undefined;
}

const pathsOf = (path: string) => (/^([a-z]:|\\\\)/i.test(path) ? win32 : posix);
const fileName = (path: string) => pathsOf(path).basename(path);
/** Some programs lie in a file named for its version, in a folder of the program's name. */
const titleOf = (path: string) =>
  path.split(/[\\/]/).findLast((part) => part && !/^(v?\d[\d.]*|versions)$/i.test(part)) ?? path;
const programName = (path: string) =>
  fileName(path)
    .toLowerCase()
    .replace(/\.exe$/, '');

function isExistingFile(path: string) {
  return statSync(path, { throwIfNoEntry: false })?.isFile() === true;
}

/** The name stands in a question to the user: nothing in it may break the line or turn the writing round. */
const oneLine = (name: string) =>
  name
    .replace(/\p{C}+/gu, ' ')
    .trim()
    .slice(0, 80);
