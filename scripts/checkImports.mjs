// Checks that imports go one way through the folders, that no files import each other in a circle,
// and that no two files share a name.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, dirname, join, posix, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const folders = ['common', 'host', 'engine', 'page', 'e2e', 'bench'];

/** What each folder may import besides itself, the most exact folder first. */
const layers = [
  ['common/', []],
  ['host/', ['common/']],
  ['engine/', ['common/', 'scripts/']],
  ['page/', ['common/']],
  ['e2e/', ['common/', 'host/', 'engine/', 'page/', 'scripts/']],
  ['bench/', ['common/', 'host/', 'engine/', 'page/', 'scripts/']],
];
/** The rooms of a folder from the ground up: each imports only itself and the rooms before it. */
const rooms = {
  page: 'kit model rules engine widgets tables calculation elicitation inspector data learning dynamic files canvas analyses library commands assistant shell',
  engine:
    'work numeric document expressions results exact elicitation particles discretise learning calculation dynamic causal analyses files routes service',
};
/** Folders without user-interface code. */
const plain = ['common/', 'page/model/', 'page/rules/', 'page/engine/', 'engine/'];
/**
 * The closing group ends the name at a slash or at the end, so `react-dom/client` matches and a
 * package such as `reactive` does not.
 */
const userInterface = /^(react|react-dom|@fluentui|@xyflow|page\/kit)(\/|$)/;
/** The table of the threads' tasks stands with the service; whoever spreads work reads its types. */
const taskTypes = 'engine/service/tasks.ts';
const entryPoints = new Set(['main.ts', 'main.tsx', 'worker.ts']);

const files = folders.flatMap((folder) => sources(join(root, folder)));
/**
 * Filled before the checks run, since `directionFaults` and `circles` read this map. Its keys are
 * the scanned files, so a target that is no key is a package, a script or a path that was not
 * found.
 */
const imports = new Map(files.map((file) => [file, importsOf(file)]));
const faults = [...directionFaults(), ...circles(), ...sharedNames()];

for (const fault of faults) console.error(fault);
console.log(`${files.length} files, ${faults.length} import faults`);
process.exit(faults.length ? 1 : 0);

function sources(folder) {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return sources(path);
    // Forward slashes on Windows too, because the layers, the rooms and the task types are
    // compared as text with `/` in them.
    return /\.(ts|tsx|mjs)$/.test(entry.name) ? [relative(root, path).replaceAll('\\', '/')] : [];
  });
}

function importsOf(file) {
  const text = readFileSync(join(root, file), 'utf8');
  const found = [];
  // Group 2 is set for `import type` or `export type`, group 3 holds the target of a static import
  // or re-export, group 4 that of `import('…')`. A list over several lines still matches, as the
  // middle part stops only at quotes and semicolons. In `import { type A } from './b'` group 2
  // stays empty, so that counts as an import that runs code.
  const pattern =
    /(?:^|\n)\s*(import|export)\s+(type\s+)?(?:[^'";]*?\sfrom\s+)?['"]([^'"]+)['"]|import\(\s*['"]([^'"]+)['"]\s*\)/g;
  for (const match of text.matchAll(pattern)) {
    const target = match[3] ?? match[4];
    const lazy = match[4] !== undefined;
    found.push({
      target: target.startsWith('.') ? resolved(file, target) : target,
      typeOnly: !!match[2],
      lazy,
    });
  }
  return found;
}

/**
 * Turns a relative target into a path from the root, as the keys of `imports` are written:
 * `../rules/a?raw` in `page/model/b.ts` becomes `page/rules/a.ts` if that file exists. The check
 * for a file keeps a folder from winning over its own `index.ts`. Without a match the bare path is
 * returned, which still goes through the direction check.
 */
function resolved(file, target) {
  const path = posix.join(posix.dirname(file), target.split('?')[0]);
  const candidates = [path, `${path}.ts`, `${path}.tsx`, `${path}/index.ts`];
  return (
    candidates.find((each) => existsSync(join(root, each)) && statSync(join(root, each)).isFile()) ?? path
  );
}

function directionFaults() {
  const result = [];
  for (const [file, targets] of imports) {
    // A folder added to `folders` needs an entry in `layers` as well, or this destructuring
    // throws.
    const [own, allowed] = layers.find(([layer]) => file.startsWith(layer));
    const isTest = /\.test\.tsx?$/.test(file) || file.includes('/testing/');
    for (const { target, typeOnly } of targets) {
      const inside = folders.concat('scripts').some((folder) => target.startsWith(`${folder}/`));
      // Stands before the `continue` below, which skips packages: `react` lies in none of the
      // folders and would otherwise go unseen.
      if (userInterface.test(target) && plain.some((layer) => file.startsWith(layer)) && !isTest)
        result.push(`${file} imports user-interface code: ${target}`);
      if (!inside || (isTest && /^(scripts|engine\/testing)\//.test(target))) continue;
      const fits = target.startsWith(own) || allowed.some((layer) => target.startsWith(layer));
      const upwards = !isTest && !(typeOnly && target === taskTypes) && runsUpwards(file, target);
      if (!fits || upwards) result.push(`${file} may not import ${target}`);
    }
  }
  return result;
}

/**
 * Compares places in the list of rooms: `page/model` (1) importing from `page/rules` (2) runs
 * upwards, the reverse does not. Files directly in `page` or `engine` belong to no room and may
 * import from every one.
 */
function runsUpwards(file, target) {
  const [folder, room] = file.split('/');
  const [targetFolder, targetRoom] = target.split('/');
  const order = rooms[folder]?.split(' ');
  if (!order || folder !== targetFolder || !file.includes('/', folder.length + 1)) return false;
  // A room missing from the list is reported for whatever it imports within its folder, so a new
  // room has to be entered in `rooms`.
  if (!order.includes(room)) return true;
  return order.indexOf(targetRoom) > order.indexOf(room);
}

/** Circles of imports that run code; types alone may refer to each other. */
function circles() {
  // A file is 'open' while the walk is still below it and 'done' once all its imports have been
  // followed. Meeting an open file again closes a circle; a done one needs no second walk.
  const state = new Map();
  const result = [];
  const visit = (file, path) => {
    if (state.get(file) === 'done') return;
    if (state.get(file) === 'open') {
      // Drops the way that led to the circle: with the path a, b, c and b met again, it prints b →
      // c → b.
      result.push(`Import circle: ${[...path.slice(path.indexOf(file)), file].join(' → ')}`);
      return;
    }
    state.set(file, 'open');
    for (const { target, typeOnly, lazy } of imports.get(file) ?? [])
      if (!typeOnly && !lazy && imports.has(target)) visit(target, [...path, file]);
    state.set(file, 'done');
  };
  for (const file of files) visit(file, []);
  return result;
}

function sharedNames() {
  const byName = new Map();
  for (const file of files) {
    const name = basename(file);
    if (file.startsWith('bench/') || entryPoints.has(name) || name.startsWith('index.')) continue;
    // The engine may call a thing by the name that it has in the page.
    const key = file.startsWith('engine/') ? `engine/${name}` : name;
    // Two files `x.ts` in `page` and `common` share a key and are reported; one in `engine` gets
    // `engine/x.ts` and clashes only with others there.
    byName.set(key, [...(byName.get(key) ?? []), file]);
  }
  return [...byName]
    .filter(([, places]) => places.length > 1)
    .map(([name, places]) => `${name} stands twice: ${places.join(', ')}`);
}
