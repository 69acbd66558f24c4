// `npm run dev`: opens the modeller with a page that follows every change of its files at once.
// Host and engine are built at the start: start again after a change of theirs.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installBrowser, installPackages } from './setUp.mjs';

installPackages();
const { build, dist, root } = await import('./build.mjs');
const { createServer } = await import('vite');
await build({ only: ['host', 'engine'] });
await installBrowser();

const server = await createServer({ configFile: join(root, 'vite.config.ts') });
await server.listen();
const host = spawn(process.execPath, [join(dist, 'host', 'main.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, ZORVIK_VEDODIVE_DEV_URL: server.resolvedUrls.local[0] },
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => {
    // Windows tells the host too, and knows no signal that would let it finish.
    if (process.platform !== 'win32') host.kill(signal);
  });
host.on('exit', async (code, signal) => {
  await server.close();
  process.exit(code ?? (signal ? 1 : 0));
});
