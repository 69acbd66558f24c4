/*
 * Drives the running application to see stored analyses computed anew. The model on disk holds
 * five analyses whose fingerprint of the network does not match it, so they count as stale once
 * the file is open. The test recomputes the one that a filter shows, then the other four, then
 * makes all five stale by an edit and cancels that run. Every stage relies on the count that the
 * stage before it left behind.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApplication } from './application';
import { asks, card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

const simulated = (id: string, name: string, expression: string) => ({
  ...{ id, name },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true, states: [] },
    table: { type: 'Expression', expressions: [expression] },
  },
});
const ref = (node: string) => ({ node, network: 'port' });
/** Computed from a network that was another one then. */
const old = (id: string, kind: string, settings: object) => ({
  ...{ id, title: id, kind, settings, engine: 'tpx', data: { kind: 'none' } },
  scope: { networkId: 'port', dataSetId: 'Monday' },
  ...{ computedAt: '2026-01-01T00:00:00.000Z', provenance: { fp: { port: 'other' }, obs: {} } },
});
/**
 * Spare has no links and no analysis names it, so it can be copied later without altering any node
 * that the analyses ask about.
 */
const model = {
  networks: [
    {
      ...{ id: 'port', name: 'Port' },
      nodes: [
        simulated('wind', 'Wind', 'Normal(10, 9)'),
        simulated('crew', 'Crew', 'Normal(5, 1)'),
        simulated('spare', 'Spare', 'Normal(5, 1)'),
        simulated('delay', 'Delay', 'wind * crew'),
      ],
      links: ['wind', 'crew'].map((parent) => ({ parent, child: 'delay' })),
    },
  ],
  settings: { particle: { count: 100000 } },
  dataSets: ['Monday', 'Friday'].map((id) => ({ id, observations: [], results: [] })),
  analyses: [
    old('Together', 'bivariate', { nodes: [ref('wind'), ref('delay')] }),
    old('Matrix', 'dependency', { selNodes: ['wind', 'crew', 'delay'].map(ref) }),
    old('Tails', 'risk', { selNodes: [ref('delay')], selCases: ['Monday', 'Friday'] }),
    old('Surface', 'responseSurface', { target: ref('delay'), nodes: [ref('wind'), ref('crew')], bins: 8 }),
    old('Drivers', 'sensitivity', {
      ...{ targetNode: 'delay', targetNetwork: 'port', sensitivityNodes: ['wind', 'crew'] },
      ...{ selCases: ['Monday', 'Friday'], reportSettings: { percentiles: [5, 95] } },
    }),
  ],
};

test('analyses that are out of date are computed anew together, until a cancel', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Port.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Port.cmpx');
  await press(application, 'Analyses');
  // Those that the filters show, then the rest.
  await page.getByRole('button', { name: /^Tail and risk analysis/ }).click();
  // Of the five analyses the filter leaves Tails alone, hence the 1 here and in the menu.
  await press(application, 'These 1…');
  await page.getByRole('menuitem', { name: 'Recompute those that need it (1)' }).click();
  await asks(application, 'Analyses: 1 recomputed');
  await press(application, 'OK');
  // Tails is up to date by now, so 5 - 1 = 4 remain.
  await press(application, 'Recompute stale (4)');
  await asks(application, 'Analyses: 4 recomputed');
  await press(application, 'OK');

  await press(application, 'Network');
  await card(application, 'Spare').click();
  await page.keyboard.press('Control+C');
  // The pasted node changes the network, which puts all five out of date again, also those just
  // recomputed.
  await page.keyboard.press('Control+V');
  await press(application, 'Analyses');
  await press(application, 'Recompute stale (5)');
  await page.getByRole('button', { name: 'Cancel', exact: true }).click();
  await asks(application, 'cancelled');
  await press(application, 'OK');
  // How many were done at the cancel depends on timing: none done leaves 5, four done leave 1. A
  // run that had gone through would leave no such count, and this wait would time out.
  await page.getByRole('button', { name: /^Recompute stale \([1-5]\)$/ }).waitFor();
});
