// `npm run engine -- --home <folder> --directoryWorking <folder>`: the engine service alone, in the foreground.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installPackages } from './setUp.mjs';

installPackages();
const { build, dist } = await import('./build.mjs');
await build({ only: ['engine'], log: () => {} });
const service = spawn(process.execPath, [join(dist, 'engine', 'main.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => service.kill(signal));
service.on('exit', (code) => process.exit(code ?? 1));
