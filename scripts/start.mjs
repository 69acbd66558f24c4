// `npm start`: installs what is missing, builds what has changed, opens the modeller.
//   --leave-terminal   ends once the window is open, so that the terminal may be closed; always so on Windows
import { spawn } from 'node:child_process';
import { closeSync, openSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { installBrowser, installPackages, networkFlags } from './setUp.mjs';

const LEAVE = '--leave-terminal';
const args = process.argv.slice(2).filter((each) => each !== LEAVE);

installPackages();
const { build, dist } = await import('./build.mjs');
await build();
await installBrowser();

const program = [...networkFlags, join(dist, 'host', 'main.mjs'), ...args];
// Windows ends all programs of a terminal that is closed, and gives them no time to save.
if (process.platform === 'win32' || process.argv.includes(LEAVE)) startApart();
else startHere();

function startHere() {
  const host = spawn(process.execPath, program, { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal));
  host.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
}

/** The host says when its window is open; what it prints stands in a file. */
function startApart() {
  const file = join(dist, 'modeller.log');
  const log = openSync(file, 'w');
  const host = spawn(process.execPath, program, {
    stdio: ['ignore', log, log, 'ipc'],
    detached: true,
    windowsHide: true,
  });
  closeSync(log);
  host.on('message', () => {
    console.log(
      `The modeller is open. This terminal can be closed; what the modeller reports stands in ${file}`,
    );
    process.exit(0);
  });
  host.on('exit', (code) => {
    console.error(readFileSync(file, 'utf8'));
    process.exit(code ?? 1);
  });
}
