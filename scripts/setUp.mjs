// Installs what is missing: the packages of package-lock.json, and a browser for the window.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { takeTurn } from './takeTurn.mjs';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');

const OLDEST_NODE = 20;

/**
 * Companies that look into secure connections add a certificate to Windows, and name their way out in HTTPS_PROXY.
 * Node follows both only when told, and older ones not at all.
 */
const TRUST = '--use-system-ca';
export const networkFlags = [TRUST, '--use-env-proxy'].filter(
  (flag) => process.platform === 'win32' && process.allowedNodeEnvironmentFlags.has(flag),
);

export function installPackages() {
  if (Number.parseInt(process.versions.node, 10) < OLDEST_NODE)
    fail(
      `The modeller needs Node.js ${OLDEST_NODE} or newer, and this is ${process.versions.node}. Get it from https://nodejs.org`,
    );
  if (root.startsWith('\\\\'))
    fail(`The modeller cannot be set up in a network folder. Copy it to a disk of this computer: ${root}`);
  if (isInstalled()) return;
  mkdirSync(join(root, 'dist'), { recursive: true });
  const endTurn = takeTurn(join(root, 'dist', '.installing'));
  const done = isInstalled() || runInstall();
  endTurn();
  if (!done) fail('The packages could not be installed. Is the npm registry within reach?');
}

function runInstall() {
  console.log('Installing packages …');
  const options = [process.env.NODE_OPTIONS, networkFlags.find((flag) => flag === TRUST)];
  // On Windows npm is a script, which only a shell starts.
  const { status } = spawnSync('npm ci --no-audit --no-fund --loglevel=error', {
    cwd: root,
    stdio: 'inherit',
    shell: true,
    env: { ...process.env, NODE_OPTIONS: options.filter(Boolean).join(' ') },
  });
  return status === 0;
}

/** Whether every package that package-lock.json asks for stands in node_modules in its version. */
function isInstalled() {
  const present = join(root, 'node_modules', '.package-lock.json');
  if (!existsSync(present)) return false;
  const [wanted, installed] = [join(root, 'package-lock.json'), present].map(
    (file) => JSON.parse(readFileSync(file, 'utf8')).packages,
  );
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
  );
}

/** Installs Debian's Chromium when no browser is found and this user may install packages. Needs the built host. */
export async function installBrowser() {
  const { dist } = await import('./build.mjs');
  const { findBrowser } = await import(pathToFileURL(join(dist, 'host', 'findBrowser.mjs')).href);
  if (!problemOf(findBrowser)) return;
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  // Elsewhere "sudo" may be another program.
  if (process.platform === 'linux' && run([...asRoot, 'apt-get', '--version'], 'ignore')) {
    console.log('Installing Chromium …');
    run([...asRoot, 'apt-get', 'update', '-qq']);
    run([...asRoot, 'apt-get', 'install', '-y', '-qq', 'chromium']);
  }
  const problem = problemOf(findBrowser);
  if (problem) fail(problem);
}

function problemOf(action) {
  try {
    action();
  } catch (error) {
    return error.message;
  }
}

function run([command, ...args], stdio = ['ignore', 'ignore', 'inherit']) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  return spawnSync(command, args, { stdio, env }).status === 0;
}

function fail(sentence) {
  console.error(sentence);
  process.exit(1);
}
