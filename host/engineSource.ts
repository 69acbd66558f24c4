import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Where a development run takes its engine from: the installed tools, or a source checkout beside this one. */
export type EngineSource = 'tools' | 'checkout';

interface EngineSourceConfig {
  /** By branch name, or by the beginning of names when the key ends in "*". */
  branches?: Record<string, unknown>;
  default?: unknown;
}

/** Chooses the engine source of a development run by the repository's branch. */
export async function chooseEngineSource(
  repository: string,
  log: (line: string) => void,
): Promise<EngineSource> {
  const config = await readEngineSourceConfig(join(repository, 'engine-source.json'));
  const { source, rule } = engineSourceFor(config, await currentBranch(repository));
  log(`[engine] development engine source: ${source}, from engine-source.json for ${rule}`);
  return source;
}

async function readEngineSourceConfig(file: string): Promise<EngineSourceConfig | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch {
    return null;
  }
}

/** The branch checked out in a folder; null when there is none. */
async function currentBranch(dir: string): Promise<string | null> {
  try {
    const options = { cwd: dir, timeout: 5000, windowsHide: true };
    const { stdout } = await promisify(execFile)('git', ['rev-parse', '--abbrev-ref', 'HEAD'], options);
    const branch = stdout.trim();
    return branch && branch !== 'HEAD' ? branch : null;
  } catch {
    return null;
  }
}

/** The source for a branch, and the rule that gave it. */
export function engineSourceFor(
  config: EngineSourceConfig | null,
  branch: string | null,
): { source: EngineSource; rule: string } {
  const branches = config?.branches ?? {};
  if (branch !== null) {
    const own = Object.hasOwn(branches, branch) ? branches[branch] : null;
    if (isSource(own)) return { source: own, rule: `branch ${branch}` };
    const [match] = Object.entries(branches)
      .filter(([key, source]) => key.endsWith('*') && branch.startsWith(key.slice(0, -1)) && isSource(source))
      .sort(([a], [b]) => b.length - a.length);
    if (match) return { source: match[1] as EngineSource, rule: `branch ${branch} (${match[0]})` };
  }
  const source = isSource(config?.default) ? config.default : 'tools';
  return { source, rule: `${branch === null ? 'no branch' : `branch ${branch}`} (default)` };
}

/** The engine folder that the installed tools name as the current one. */
export async function toolsEngineHome(tools: string): Promise<{ home: string } | { error: string }> {
  const core = join(tools, 'core');
  const current = await readFile(join(core, 'current'), 'utf8').catch(() => '');
  if (current.trim()) return { home: join(core, current.trim()) };
  return {
    error: `No engine is installed in ${core}. Install it from Ventrix (Tools & Environment), or set ZORVIK_ENGINE_HOME.`,
  };
}

function isSource(value: unknown): value is EngineSource {
  return value === 'tools' || value === 'checkout';
}
