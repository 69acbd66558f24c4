import { readFile } from 'node:fs/promises';
import { linuxParent } from './runningPrograms';

const DISPLAYS = ['DISPLAY', 'WAYLAND_DISPLAY'];
const DESKTOP = [...DISPLAYS, 'XAUTHORITY', 'XDG_RUNTIME_DIR', 'XDG_CONFIG_HOME', 'DBUS_SESSION_BUS_ADDRESS'];

/**
 * The environment for a program with a window. AI apps start their servers with little more than a path; on Linux
 * the display is then that of the nearest parent that has one.
 */
export async function desktopEnvironment(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux' || hasDisplay(process.env)) return process.env;
  for (let pid = process.ppid; pid > 1; pid = await linuxParent(pid).catch(() => 0)) {
    const found = environmentIn(await readFile(`/proc/${pid}/environ`, 'utf8').catch(() => ''));
    if (hasDisplay(found)) return { ...found, ...process.env };
  }
  throw new Error('There is no display on which the modeller could open a window.');
}

const hasDisplay = (environment: NodeJS.ProcessEnv) =>
  DISPLAYS.some((name) => environment[name]) || environment.ZORVIK_HEADLESS === '1';

function environmentIn(text: string): NodeJS.ProcessEnv {
  const pairs = text.split('\0').map((pair) => [pair.split('=', 1)[0], pair.slice(pair.indexOf('=') + 1)]);
  return Object.fromEntries(pairs.filter(([name]) => DESKTOP.includes(name)));
}
