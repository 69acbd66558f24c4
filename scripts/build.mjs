// Builds what has changed: the page, the desktop host with its bridge script, the engine service.
//   node scripts/build.mjs [--out <folder>] [--force]
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { makeStarter } from './routerStarter.mjs';
import { takeTurn } from './takeTurn.mjs';
import { watPlugin } from './watPlugin.mjs';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
/** The folder of the built application; `ZORVIK_BUILD` names another, so that builds stand side by side. */
export const dist = resolve(process.env.ZORVIK_BUILD || join(root, 'dist'));

const shared = ['common', 'package-lock.json', 'scripts/build.mjs', 'scripts/watPlugin.mjs'];
const parts = [
  {
    name: 'page',
    sources: ['page', 'library', 'vite.config.ts', 'scripts/libraryPlugin.mjs', ...shared],
    build: buildPage,
  },
  { name: 'host', sources: ['host', ...shared], build: buildHost },
  { name: 'engine', sources: ['engine', ...shared], build: buildEngine },
  { name: 'mcp', sources: ['host', ...shared, 'scripts/routerStarter.mjs'], build: buildRouter },
];

export async function build({
  out = dist,
  only = parts.map(({ name }) => name),
  force = false,
  log = console.log,
} = {}) {
  const staleParts = () =>
    parts.filter(
      ({ name, sources }) => only.includes(name) && (force || isStale(join(out, name, '.built'), sources)),
    );
  if (staleParts().length === 0) return;
  if (/[#?]/.test(root)) {
    console.error(
      `The modeller cannot be built in a folder with "#" or "?" in its path. Move it from ${root}`,
    );
    process.exit(1);
  }
  mkdirSync(out, { recursive: true });
  const endTurn = takeTurn(join(out, '.building'));
  try {
    // Another process may have built them meanwhile.
    const stale = staleParts();
    const started = Date.now();
    const isBuilt = await Promise.all(stale.map((part) => buildPart(part, join(out, part.name))));
    const names = stale.filter((_, i) => isBuilt[i]).map(({ name }) => name);
    if (names.length) log(`Built ${names.join(', ')} in ${((Date.now() - started) / 1000).toFixed(1)} s`);
  } finally {
    endTurn();
  }
}

async function buildPart(part, folder) {
  const newest = newestChange(part.sources);
  mkdirSync(folder, { recursive: true });
  // What was not made is tried again at the next start.
  if ((await part.build(folder)) === false) return false;
  writeFileSync(join(folder, '.built'), String(newest));
  return true;
}

function isStale(stamp, sources) {
  return !existsSync(stamp) || Number(readFileSync(stamp, 'utf8')) !== newestChange(sources);
}

/** The newest change of any file; a removed file shows in its folder's time. */
function newestChange(sources) {
  let newest = 0;
  const visit = (path) => {
    const { mtimeMs } = statSync(path);
    newest = Math.max(newest, Math.round(mtimeMs));
  };
  for (const source of sources) {
    const path = join(root, source);
    if (!existsSync(path)) continue;
    visit(path);
    if (statSync(path).isDirectory())
      for (const entry of readdirSync(path, { recursive: true }))
        if (!/\.test\.tsx?$/.test(entry)) visit(join(path, entry));
  }
  return newest;
}

/** A window that is open goes on loading parts of the build before: they stay until the next one. */
async function buildPage(folder) {
  const list = join(folder, '.files');
  const last = existsSync(list) && readFileSync(list, 'utf8').split('\n');
  const { build: viteBuild } = await import('vite');
  // A test that builds names another environment, and would get React's slow development code.
  process.env.NODE_ENV = 'production';
  const { output } = await viteBuild({
    configFile: join(root, 'vite.config.ts'),
    // Its warnings are about the packages that the page uses.
    logLevel: 'error',
    build: { outDir: folder, emptyOutDir: false },
  });
  const files = output.map(({ fileName }) => fileName);
  writeFileSync(list, files.join('\n'));
  if (last) removeOthers(folder, new Set([...last, ...files]));
}

function removeOthers(folder, kept) {
  for (const part of ['assets', 'library'])
    for (const entry of readdirSync(join(folder, part), { recursive: true })) {
      const file = `${part}/${entry.replaceAll('\\', '/')}`;
      if (!kept.has(file) && statSync(join(folder, file)).isFile()) rmSync(join(folder, file));
    }
}

async function buildHost(folder) {
  const programs = ['main', 'engineLauncher', 'platform/findBrowser'];
  await bundle({
    input: Object.fromEntries(programs.map((name) => [basename(name), `host/${name}.ts`])),
    folder,
  });
  await bundle({ input: { bridge: 'host/bridge.ts' }, folder, platform: 'browser', format: 'iife' });
  writeFileSync(join(folder, 'build.json'), JSON.stringify({ version: packageVersion() }));
}

async function buildEngine(folder) {
  await bundle({ input: { main: 'engine/service/main.ts', worker: 'engine/service/worker.ts' }, folder });
  writeFileSync(join(folder, 'build.json'), JSON.stringify(engineBuild()));
}

/** The server that AI apps start. It is copied to where they find it, so its code is one file that needs no other. */
async function buildRouter(folder) {
  // Only the older kind of module fits into an executable.
  const format = process.platform === 'win32' ? 'cjs' : 'esm';
  const oneFile = { codeSplitting: false, minify: true, sourcemap: false };
  await bundle({ input: { 'zorvik-mcp': 'host/mcp/main.ts' }, folder, format, output: oneFile });
  try {
    makeStarter(folder, `zorvik-mcp${EXTENSIONS[format]}`);
  } catch (error) {
    if (process.platform !== 'win32') throw error;
    // A virus scanner may hold a new program, or take it away.
    console.error(`AI apps cannot use the modeller yet: zorvik-mcp.exe was not made. ${error.message}`);
    return false;
  }
  const changed = newestChange(['host', 'common', 'package-lock.json']);
  writeFileSync(join(folder, 'build.json'), JSON.stringify({ version: packageVersion(), changed }));
}

const EXTENSIONS = { esm: '.mjs', cjs: '.cjs', iife: '.js' };

async function bundle({ input, folder, platform = 'node', format = 'esm', output = {} }) {
  const { rolldown } = await import('rolldown');
  const task = await rolldown({
    cwd: root,
    input: Object.fromEntries(Object.entries(input).map(([name, file]) => [name, join(root, file)])),
    platform,
    // What a package wrote for Node alone may load its parts only while it runs.
    resolve: { mainFields: ['module', 'main'] },
    plugins: [watPlugin()],
    logLevel: 'warn',
  });
  const extension = EXTENSIONS[format];
  await task.write({
    dir: folder,
    format,
    entryFileNames: `[name]${extension}`,
    chunkFileNames: `[name]-[hash]${extension}`,
    sourcemap: true,
    ...output,
  });
  await task.close();
}

/** Which engine this is: the release, the number of commits and the commit; and when its own code last changed. */
function engineBuild() {
  const commits = git('rev-list', '--count', 'HEAD', '--', 'engine', 'common');
  const commit = git('log', '-1', '--format=%h', '--', 'engine', 'common');
  const changed = git('status', '--porcelain', '--', 'engine', 'common');
  const coreBuild =
    changed || !commit
      ? new Date(newestChange(['engine', 'common'])).toISOString()
      : git('log', '-1', '--format=%cI', '--', 'engine', 'common');
  // A release without its history is told from another by its time alone.
  const count = commits || Math.round(Date.parse(coreBuild) / 60_000);
  return {
    build: `b1-${count}-g${commit || '0000000'}`,
    version: packageVersion(),
    coreBuild: new Date(coreBuild).toISOString(),
  };
}

function packageVersion() {
  return JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version;
}

function git(...args) {
  try {
    return execFileSync('git', args, {
      cwd: root,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch {
    return '';
  }
}

if (process.argv[1] && import.meta.url === pathToFileURL(realpathSync(process.argv[1])).href) {
  const at = process.argv.indexOf('--out');
  await build({
    out: at > 0 ? resolve(process.argv[at + 1]) : undefined,
    force: process.argv.includes('--force'),
  });
}
