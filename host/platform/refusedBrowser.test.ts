/*
 * Checks that `startBrowser` fails with `WindowFailure` when the program says that remote
 * debugging is disallowed, and that it runs the program just once. A small Node script plays the
 * browser: it notes its start in a file, prints the refusal and then stays alive until it is told
 * to end.
 */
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

// What stands for the browser is a script that Windows does not run.
test.skipIf(process.platform === 'win32')(
  'a browser that a policy keeps from being driven is ended at once, and not started again',
  async () => {
    const program = join(folder, 'browser');
    const starts = join(folder, 'starts');
    writeFileSync(
      program,
      `#!/usr/bin/env node
require('node:fs').appendFileSync(${JSON.stringify(starts)}, 'started\\n');
process.on('SIGTERM', () => process.exit(0));
console.error('DevTools remote debugging is disallowed by the system admin.');
setTimeout(() => {}, 60_000);`,
    );
    chmodSync(program, 0o755);
    vi.stubEnv('ZORVIK_USER_DATA', folder);
    vi.stubEnv('ZORVIK_BROWSER', program);
    await expect(startBrowser('http://127.0.0.1:1/', {})).rejects.toThrow(WindowFailure);
    // Each start appends a line, so a second try would show as "started" twice.
    expect(readFileSync(starts, 'utf8')).toBe('started\n');
  },
);
