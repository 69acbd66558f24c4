import { execFile } from 'node:child_process';
import { readFile, readlink } from 'node:fs/promises';
import { promisify } from 'node:util';
import { powershell } from '../../assistant/powershell';

const run = promisify(execFile);

/** A program that runs on this computer. */
export interface RunningProgram {
  /** Its executable. */
  file: string;
  /** What it was started with, its own name left out. */
  args: string[];
  /** The folder that it works in, where the system tells it. */
  folder?: string;
  /** What its file says of itself; only on Windows. */
  description?: string;
  /** Who signed it; only when the signature is valid. */
  publisher?: string;
}

/** How far up the chain of parents anything is looked for. */
const MOST_PARENTS = 4;

/** A process and those that started it, the nearest first. */
export function programsFrom(pid: number): Promise<RunningProgram[]> {
  if (process.platform === 'win32') return windowsPrograms(pid);
  return unixPrograms(pid, process.platform === 'darwin' ? macProgram : linuxProgram);
}

type Found = RunningProgram & { parent: number };

async function unixPrograms(pid: number, read: (pid: number) => Promise<Found>) {
  const programs: RunningProgram[] = [];
  for (let next = pid; next > 1 && programs.length < MOST_PARENTS; ) {
    // Processes of other users, and those that have ended, tell nothing.
    const program = await read(next).catch(() => undefined);
    if (!program) break;
    programs.push(program);
    next = program.parent;
  }
  return programs;
}

async function linuxProgram(pid: number): Promise<Found> {
  const [file, folder, line] = await Promise.all([
    readlink(`/proc/${pid}/exe`),
    readlink(`/proc/${pid}/cwd`),
    readFile(`/proc/${pid}/cmdline`, 'utf8'),
  ]);
  const args = line.replace(/\0+$/, '').split('\0').slice(1);
  // An update replaces the file of a program that runs on.
  return { file: file.replace(/ \(deleted\)$/, ''), folder, args, parent: await linuxParent(pid) };
}

export async function linuxParent(pid: number): Promise<number> {
  const stat = await readFile(`/proc/${pid}/stat`, 'utf8');
  // The name in brackets may hold anything.
  return Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[1]);
}

async function macProgram(pid: number): Promise<Found> {
  const ps = async (field: string) =>
    (await run('ps', ['-ww', '-p', String(pid), '-o', `${field}=`])).stdout.trim();
  const [file, line, parent] = await Promise.all([ps('comm'), ps('args'), ps('ppid')]);
  const open = await run('lsof', ['-a', '-p', String(pid), '-d', 'cwd', '-Fn']).catch(() => ({ stdout: '' }));
  return {
    file,
    args: (line.startsWith(file) ? line.slice(file.length) : line.replace(/^\S+/, ''))
      .split(' ')
      .filter(Boolean),
    folder: /^n(.+)$/m.exec(open.stdout)?.[1],
    parent: Number(parent),
  };
}

/** The developer whom Apple vouches for. A program can sign itself with any name. */
export async function macPublisher(file: string): Promise<string | undefined> {
  try {
    await run('codesign', ['--verify', '-R=anchor apple generic', file]);
    const { stderr } = await run('codesign', ['-d', '--verbose=2', file]);
    return /^Authority=(?:[^:\n]+: )?(.+?)(?: \(\w+\))?$/m.exec(stderr)?.[1];
  } catch {
    return undefined;
  }
}

/** One call for the whole chain: each start of PowerShell takes its time. */
const WINDOWS_SCRIPT = `
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$id = [int][Console]::In.ReadToEnd()
$found = @()
while ($id -and $found.Count -lt ${MOST_PARENTS}) {
  $process = Get-CimInstance Win32_Process -Filter "ProcessId=$id"
  if (-not $process.ExecutablePath) { break }
  $signature = Get-AuthenticodeSignature -LiteralPath $process.ExecutablePath
  $publisher = $null
  if ($signature.Status -eq 'Valid') { $publisher = $signature.SignerCertificate.GetNameInfo('SimpleName', $false) }
  $found += [pscustomobject]@{
    file = $process.ExecutablePath
    line = $process.CommandLine
    description = (Get-Item -LiteralPath $process.ExecutablePath).VersionInfo.FileDescription
    publisher = $publisher
  }
  $id = $process.ParentProcessId
}
ConvertTo-Json -Compress -InputObject @($found)
`;

async function windowsPrograms(pid: number): Promise<RunningProgram[]> {
  const found = JSON.parse(await powershell(WINDOWS_SCRIPT, String(pid))) as (RunningProgram & {
    line?: string;
  })[];
  return found.map(({ file, line, description, publisher }) => ({
    file,
    args: [...(line ?? '').matchAll(/"([^"]*)"|\S+/g)].map(([word, quoted]) => quoted ?? word).slice(1),
    description: description?.trim() || undefined,
    publisher: publisher || undefined,
  }));
}
