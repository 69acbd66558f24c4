// `npm test`: installs what is missing and runs every check. Ends with a line "N passed, N failed".
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { installBrowser, installPackages } from './setUp.mjs';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
/** The packages' programs as files for Node.js: Windows cannot start those in node_modules/.bin from here. */
const programs = {
  tsc: 'typescript/bin/tsc',
  biome: '@biomejs/biome/bin/biome',
  vitest: 'vitest/vitest.mjs',
};
/**
 * Holds the JSON reports of the test runs, from which `tests` takes its counts.
 */
const reports = mkdtempSync(join(tmpdir(), 'modeller-test-'));

const counts = { passed: 0, failed: 0 };

installPackages();
await check('Build', ['scripts/build.mjs']);
// The search for a browser is part of the built host, so it has to wait for a build that
// succeeded. The checks below run either way.
if (counts.failed === 0) await installBrowser();
// These run side by side; `check` collects the output of each and prints it in one piece, so that
// they don't mix.
await Promise.all([
  check('Types', [program('tsc'), '-p', '.']),
  check('Format and lint', [program('biome'), 'ci', '--error-on-warnings', '--colors=off', '.']),
  check('Imports', ['scripts/checkImports.mjs']),
]);
await tests('Unit tests', []);
await tests('Tests of the running application', ['--config', 'e2e/vitest.config.ts']);

rmSync(reports, { recursive: true, force: true });
console.log(`${counts.passed} passed, ${counts.failed} failed`);
process.exit(counts.failed ? 1 : 0);

function program(name) {
  return join(root, 'node_modules', programs[name]);
}

async function check(title, args) {
  const { code, output } = await run(args, true);
  counts[code === 0 ? 'passed' : 'failed'] += 1;
  console.log(`${code === 0 ? '✓' : '✗'} ${title}`);
  if (code !== 0) console.log(output);
}

async function tests(title, options) {
  console.log(`\n${title}`);
  // The length of the title names the file, here `10.json` and `32.json`. Titles of equal length
  // would share one report.
  const report = join(reports, `${title.length}.json`);
  const args = [
    program('vitest'),
    'run',
    ...options,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ];
  const { code } = await run(args, false);
  try {
    const { numPassedTests, numFailedTests, numFailedTestSuites } = JSON.parse(readFileSync(report, 'utf8'));
    counts.passed += numPassedTests;
    // A test file that fails to load can end the run with an error and no failed test. Then the
    // failed suites count, and at least one: exit code 1 with 0 tests and 0 suites adds 1.
    counts.failed += numFailedTests || (code === 0 ? 0 : Math.max(1, numFailedTestSuites));
  } catch {
    // Without a readable report, the whole run counts as one failure.
    counts.failed += 1;
  }
}

/**
 * Resolves even when the program cannot be started, so one failure doesn't stop the other checks.
 * A child ended by a signal gives the code null, which `check` counts as failed.
 */
function run(args, quiet) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, {
      cwd: root,
      stdio: ['ignore', quiet ? 'pipe' : 'inherit', quiet ? 'pipe' : 'inherit'],
    });
    let output = '';
    child.stdout?.on('data', (data) => (output += data));
    child.stderr?.on('data', (data) => (output += data));
    child.on('error', (error) => resolve({ code: 1, output: String(error) }));
    // Waits for 'close' rather than 'exit', as output may still arrive after the process has
    // ended.
    child.on('close', (code) => resolve({ code, output }));
  });
}
