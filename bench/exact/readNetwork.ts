/*
 * Turns the .bif files of a folder into named networks of sizes and factors. The folder is listed
 * and narrowed by name before anything is parsed, so files that were not asked for are not opened.
 * Parsing takes two passes over the text: variables first, since their order of appearance gives
 * the numbers by which the probability blocks then point to their child and parents.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { Factor, FactorNetwork } from '../../engine/exact/factors';

/** The networks of a folder: all, or those of some names with commas between. */
export function networksIn(folder = '', names?: string) {
  const files = existsSync(folder) ? readdirSync(folder).filter((file) => /\.bif(\.gz)?$/.test(file)) : [];
  if (!files.length) console.log('Which networks? Name a folder of .bif or .bif.gz files.');
  return files
    .map((file) => ({ name: file.split('.')[0], file }))
    .filter(({ name }) => !names || names.split(',').includes(name))
    .map(({ name, file }) => ({ name, network: readBif(join(folder, file)) }));
}

/** Reads a `.bif` file, gzipped or not: only what benchmarks need. */
function readBif(path: string): FactorNetwork {
  const content = readFileSync(path);
  const text = (path.endsWith('.gz') ? gunzipSync(content) : content).toString('latin1');
  const names = new Map<string, number>();
  const states: Map<string, number>[] = [];
  for (const [, name, labels] of text.matchAll(
    /variable\s+(\S+)\s*\{\s*type discrete \[ \d+ \] \{([^}]*)\}/g,
  )) {
    names.set(name, states.length);
    states.push(new Map(labels.split(',').map((label, i) => [label.trim(), i])));
  }
  const factors: Factor[] = [];
  for (const [, head, body] of text.matchAll(/probability \(([^)]*)\)\s*\{([^}]*)\}/g)) {
    const [child, ...parents] = head.split(/[|,]/).map((name) => names.get(name.trim())!);
    const size = states[child].size;
    const columns = parents.reduce((product, parent) => product * states[parent].size, 1);
    const table = new Float64Array(columns * size);
    // A row begins with the word table or with the labels of the parents in brackets. Without
    // labels the column stays 0.
    for (const [, given, numbers] of body.matchAll(/(?:table|\(([^)]*)\))\s*([^;]*);/g)) {
      const labels = given?.split(',').map((label) => label.trim()) ?? [];
      // Mixed radix with the last parent fastest: for parents of 2 and 3 states, the labels at
      // places 1 and 2 give 1 * 3 + 2 = column 5.
      const column = labels.reduce(
        (at, label, i) => at * states[parents[i]].size + states[parents[i]].get(label)!,
        0,
      );
      const values = numbers.split(',').map(Number);
      // Rounded figures need not add up to one, so each column is divided by its sum.
      const sum = values.reduce((total, value) => total + value, 0);
      values.forEach((value, state) => {
        table[column * size + state] = value / sum;
      });
    }
    // The child stands last because its states run fastest in the table.
    factors.push({ variables: [...parents, child], table, child });
  }
  return { sizes: states.map((labels) => labels.size), factors };
}
