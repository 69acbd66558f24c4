// `npm start`: installs what is missing, builds what has changed, opens the modeller.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installBrowser, installPackages } from './setUp.mjs';

installPackages();
const { build, dist } = await import('./build.mjs');
await build();
await installBrowser();

const host = spawn(process.execPath, [join(dist, 'host', 'main.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal));
host.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
