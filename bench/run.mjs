// Bundles a benchmark written in TypeScript and runs it: node bench/run.mjs bench/exact/main.ts [its arguments]
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { rolldown } from 'rolldown';
import { watPlugin } from '../scripts/watPlugin.mjs';

const [entry, ...rest] = process.argv.slice(2);
if (!entry) {
  console.error('Which benchmark? node bench/run.mjs <file.ts> [its arguments]');
  process.exit(2);
}
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
try {
  const bundle = await rolldown({ input: entry, platform: 'node', plugins: [watPlugin()] });
  await bundle.write({ dir: folder, format: 'esm', entryFileNames: 'bench.mjs' });
  const { status } = spawnSync(process.execPath, ['--expose-gc', join(folder, 'bench.mjs'), ...rest], {
    stdio: 'inherit',
  });
  process.exitCode = status ?? 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}
