// Installs what is missing: the packages of package-lock.json, and a browser for the window.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const mark = join(root, 'node_modules', '.installed-for');

export function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return;
  console.log('Installing packages …');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) fail('The packages could not be installed. Is the npm registry within reach?');
  writeFileSync(mark, wanted);
}

/** Installs Debian's Chromium when no browser is found and this user may install packages. */
export async function installBrowser() {
  const { findBrowser } = await import('../host/platform/findBrowser.mjs');
  if (findBrowser()) return;
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  const mayInstall = run([...asRoot, 'apt-get', '--version'], 'ignore');
  if (mayInstall) {
    console.log('Installing Chromium …');
    run([...asRoot, 'apt-get', 'update', '-qq']);
    run([...asRoot, 'apt-get', 'install', '-y', '-qq', 'chromium']);
  }
  if (!findBrowser())
    fail('The modeller needs Chromium, Google Chrome or Microsoft Edge: please install one of them.');
}

function run([command, ...args], stdio = ['ignore', 'ignore', 'inherit']) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(command, args, { stdio, env }).status === 0;
}

function fail(sentence) {
  console.error(sentence);
  process.exit(1);
}
