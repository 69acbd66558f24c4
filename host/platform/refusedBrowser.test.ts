import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { startBrowser, WindowFailure } from './browserProcess';

const folder = mkdtempSync(join(tmpdir(), 'refused-'));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

test('a browser that a policy keeps from being driven is ended at once, and not started again', async () => {
  const program = join(folder, 'browser');
  const starts = join(folder, 'starts');
  writeFileSync(
    program,
    `#!/bin/sh
echo started >> '${starts}'
trap 'exit 0' TERM
echo 'DevTools remote debugging is disallowed by the system admin.' >&2
sleep 60 & wait`,
  );
  chmodSync(program, 0o755);
  vi.stubEnv('ZORVIK_USER_DATA', folder);
  vi.stubEnv('ZORVIK_BROWSER', program);
  await expect(startBrowser('http://127.0.0.1:1/', {})).rejects.toThrow(WindowFailure);
  expect(readFileSync(starts, 'utf8')).toBe('started\n');
});
