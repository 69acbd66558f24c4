/*
 * Follows a network over time through calculation, its time table, its charts, and an ordinary
 * network written out from it. The river's level depends on the level one step earlier, and the
 * gauge measures it with some noise. Both tests share one application, and the second goes on with
 * the network and the changed reading that the first leaves behind. They must therefore run in
 * this order.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { card, dropFile, engineIsReady, networksAre, press, startNetwork } from './workbenchPage';

let application: Application;
// Started once for both tests, and ready to calculate before either begins.
beforeAll(async () => {
  application = await startApplication();
  await engineIsReady(application);
});

/**
 * The expression may refer to the previous step, which the first step does not have, so `initial`
 * gives that step an expression of its own. Without it the key is left out entirely.
 */
function levelNode(id: string, name: string, expression: string, x: number, initial?: string) {
  const table = {
    type: 'Expression',
    expressions: [expression],
    ...(initial && { initialExpressions: [initial] }),
  };
  return {
    id,
    name,
    configuration: { type: 'ContinuousInterval', simulated: true, table },
    graphics: { graph: { position: { x, y: 200 } } },
  };
}

/** A river's level, measured in some of six years. */
const river = {
  id: 'river',
  networks: [
    {
      id: 'River',
      name: 'River',
      kind: 'dynamic',
      nodes: [
        levelNode('level', 'Level', 'Normal(Previous(level), 1)', 60, 'Normal(10, 4)'),
        levelNode('gauge', 'Gauge', 'Normal(level, 0.5)', 360),
      ],
      links: [
        { parent: 'level', child: 'level', lag: 1 },
        { parent: 'level', child: 'gauge' },
      ],
      dbn: { tableId: 'years', timeColumn: 'Year', horizon: 1 },
    },
  ],
  links: [],
  dataTables: [
    {
      id: 'years',
      name: 'Years',
      columns: ['Year', 'Gauge'],
      rows: [
        ['2001', '10'],
        ['2002', ''],
        ['2003', '12'],
      ],
    },
  ],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { engine: 'particle', particle: { count: 300 } },
};

/** The network has a button of the same name. */
const calculateModel = () => application.page.locator('[aria-label="Calculate"]').click();

test('a network over time is calculated, read step by step and changed in its time table', async () => {
  const { page, documents } = application;
  const path = join(documents, 'River.cmpx');
  writeFileSync(path, JSON.stringify(river));
  await startNetwork(application, 'New model');
  await dropFile(application, path);
  await networksAre(application, ['River']);
  await calculateModel();
  // The page opens on 2003, whose reading is 12. The exact match keeps other numbers that contain
  // 12 from counting.
  await card(application, 'Gauge').getByText('12', { exact: true }).waitFor();

  // The slider goes by keyboard.
  await page.getByRole('slider', { name: 'Step shown' }).press('ArrowLeft');
  // One step back is 2002, the year with an empty reading, so the 12 has to vanish from the card.
  await expect.poll(() => page.getByRole('combobox', { name: 'Time slice shown' }).innerText()).toBe('2002');
  await expect.poll(() => card(application, 'Gauge').getByText('12', { exact: true }).count()).toBe(0);

  await press(application, 'Time table');
  const dialog = page.getByRole('dialog', { name: 'Time table: River' });
  // Row 1, column 1 is the empty reading of 2002, both counted from zero.
  await dialog.locator('[data-cell="1,1"]').first().fill('11.5');
  await dialog.getByLabel('Forecast steps', { exact: true }).fill('2');
  await dialog.getByRole('button', { name: 'Close' }).click();
  // Waiting for the mark first shows that the change was noticed. Its absence after the next
  // calculation then means something.
  await page.getByText('Out of date', { exact: true }).waitFor();
  await card(application, 'Gauge').click();
  // Two buttons bear this name, and the last one is meant here, while `calculateModel` finds the
  // other by its label attribute.
  await page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
  await card(application, 'Gauge').getByText('11.5', { exact: true }).waitFor();
  expect(await page.getByText('Out of date', { exact: true }).count()).toBe(0);

  await press(application, 'Results');
  // In the results the reading stands behind a diamond, unlike on the card.
  await page.getByRole('grid').getByText('◆ 11.5').waitFor();
  await press(application, 'Network');
  await press(application, 'Over time');
  await page.getByRole('img', { name: 'Fan chart: Given all the data' }).first().waitFor();
  await page.getByRole('heading', { name: 'Model checks' }).waitFor();
  await page.keyboard.press('Escape');
});

test('it is written out over its steps, calculated as such, and taken back', async () => {
  const { page } = application;
  // The menu belongs to the network on view, so the right one must be open before this is called.
  const more = async (entry: string) => {
    await page.getByRole('button', { name: /^More: unroll/ }).click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await more('Unroll…');
  await press(application, 'Unroll');
  await networksAre(application, ['River', 'River (unrolled), River_unrolled']);
  await calculateModel();
  // Written out, each step has nodes of its own that carry the year in their names. The 11.5
  // entered in the time table must have come along as the observation for 2002.
  await card(application, 'Gauge [2002]').getByText('11.5', { exact: true }).waitFor();
  // The unrolled network is on view after its calculation. Retracting is a command of the
  // original, so River is opened first.
  await page.locator('[data-network-id="River"]').dblclick();
  await more('Retract the unrolled view');
  await networksAre(application, ['River']);
});
