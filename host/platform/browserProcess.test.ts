import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { startBrowser } from './browserProcess';

vi.mock('node:fs', async (original) => ({
  ...(await original<typeof import('node:fs')>()),
  writeFileSync() {
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  },
}));

const folder = mkdtempSync(join(tmpdir(), 'full-'));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

test('a full disk ends the start, where a folder in use leads to the next one', async () => {
  vi.stubEnv('ZORVIK_USER_DATA', folder);
  vi.stubEnv('ZORVIK_BROWSER', process.execPath);
  await expect(startBrowser('http://127.0.0.1:1/', {})).rejects.toMatchObject({
    code: 'ENOSPC',
    path: join(folder, 'window'),
  });
});
