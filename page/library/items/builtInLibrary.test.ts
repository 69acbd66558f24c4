import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { buildLibraryIndex } from '../../../library/buildLibraryIndex';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { type RealEngine, realEngine } from '../../engine/client/testing/realEngine';
import { parseModelText } from '../../model/document/readModelText';
import { useModelStore } from '../../model/store/modelStore';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { libraryModelFileKeys } from './openLibraryItem';

const LIBRARY = join(import.meta.dirname, '../../../library');
const { items } = buildLibraryIndex(LIBRARY);
const read = (path: string, file: string) => readFileSync(join(LIBRARY, path, file), 'utf8');
const store = () => useModelStore.getState();

let engine: RealEngine;
beforeAll(async () => {
  engine = await realEngine();
}, 60_000);
afterAll(() => engine.stop());

/** What the stories tell: item, case, node, the chance that it is true. */
const TOLD: [string, string, string, number][] = [
  ['first-diagnosis', 'Alarm', 'worn', 0.372],
  ['first-diagnosis', 'Alarm, oil hot', 'worn', 0.806],
  ['first-diagnosis', 'Alarm, oil normal', 'worn', 0.165],
  ['two-causes', 'Water', 'pipe', 0.135],
  ['two-causes', 'Water, after a dry night', 'pipe', 0.828],
  ['two-causes', 'Water, after heavy rain', 'pipe', 0.032],
  ['seeing-is-not-doing', 'Seen: took the course', 'faultless', 0.84],
  ['seeing-is-not-doing', 'Done: everybody is sent', 'faultless', 0.75],
  ['seeing-is-not-doing', 'Done: nobody is', 'faultless', 0.675],
  ['kidney-stones', 'Seen: open surgery', 'cured', 0.78],
  ['kidney-stones', 'Seen: small cut', 'cured', 0.826],
  ['will-the-money-last', 'No quotes yet', 'over', 0.68],
  ['will-the-money-last', 'Timber quoted at 62', 'over', 0.8],
  ['footbridge', 'As planned', 'late', 0.26],
  ['footbridge', 'Borehole: soft', 'late', 0.35],
  ['footbridge', 'Steel in week 8', 'late', 0.09],
];

/** The same of means. */
const TOLD_MEANS: typeof TOLD = [
  ['cholera', 'Autumn of 1854', 'Deaths_in_100_houses_SouthwarkandVauxhall', 3.15],
  ['cholera', 'Autumn of 1854', 'Deaths_in_100_houses_Lambeth', 0.38],
];

const models = items.flatMap((item) =>
  libraryModelFileKeys(item).map((key) => [item.files[key], item] as const),
);

test.each(models)(
  '%s calculates without a problem, and says what its story tells',
  async (file, { id, path }) => {
    store().setModel(parseModelText(read(path, file)), {});
    expect(findModelProblems(store().model)).toEqual([]);
    await calculateCommand();
    const { model, calcError } = store();
    expect(calcError).toBeNull();
    for (const { id: network, kind, nodes, dbnResult } of model.networks)
      if (kind === 'dynamic') expect(dbnResult).toBeTruthy();
      else
        for (const { results } of model.dataSets)
          expect(results.filter((result) => result.network === network)).toHaveLength(nodes.length);

    const told = TOLD.filter(([item]) => id === `zorvik/${item}`);
    for (const [, caseId, node, chance] of told) {
      const { results } = model.dataSets.find((each) => each.id === caseId)!;
      const values = results.find((result) => result.node === node)!.resultValues;
      const exact = model.settings?.engine === 'dd';
      expect(values.find(({ label }) => label === 'True')!.value).toBeCloseTo(chance, exact ? 3 : 1);
    }
    for (const [, caseId, node, mean] of TOLD_MEANS.filter(([item]) => id === `zorvik/${item}`)) {
      const { results } = model.dataSets.find((each) => each.id === caseId)!;
      const { summaryStatistics } = results.find((result) => result.node === node)!;
      expect(summaryStatistics!.mean).toBeCloseTo(mean, 2);
    }
  },
);

test('the data sets hold the columns that they describe, and say that they are made up', () => {
  const dataSets = items.filter(({ shelf }) => shelf === 'dataSet');
  expect(dataSets.length).toBeGreaterThan(0);
  for (const { path, files, columns = [], real, storyText, summary } of dataSets) {
    expect(parseDelimitedText(read(path, files.data))!.columns).toEqual(columns.map(({ name }) => name));
    expect([real, /made up/.test(storyText!), /made up/.test(summary)]).toEqual([false, true, true]);
  }
});
