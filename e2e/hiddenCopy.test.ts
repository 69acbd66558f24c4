/*
 * Starts the application with `--mcp`, lets a program create a model in it through the engine, and
 * closes it without a question being answered. A second start on the same folder has to offer that
 * model for recovery. The test speaks to the engine over a connection of its own, opened with the
 * pipe named in the engine's home folder.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Connection } from '../host/engine/connection';
import { engineHome, startApplication } from './application';
import { asks, engineIsReady, networksAre, press } from './workbenchPage';

/**
 * The same name and path are stored as an allowed agent and sent with the call, so the two have to
 * agree.
 */
const CALLER = { name: 'Writer', path: '/apps/writer' };

test('a modeller that nobody has seen closes without a question, and its unsaved model is offered at the next start', async () => {
  const hidden = await startApplication({ args: ['--mcp'] });
  await hidden.logged(/tool manifest for agents written/);
  await engineIsReady(hidden);
  const address = join(engineHome(hidden.folder), 'sidecar.json');
  const engine = await Connection.open(JSON.parse(readFileSync(address, 'utf8')).pipe);
  // The handshake goes first, before the other requests on this connection.
  await engine.request('handshake', { protocol: '0.36' });
  const value = JSON.stringify({ agents: [{ ...CALLER, allowed: true }] });
  // The permission has to be stored before the call that relies on it.
  await engine.request('shared.put', { name: 'zorvik.agents', value, expectedVersion: 0 });
  const args = { network_name: 'Storm' };
  await engine.request('app.call', { tool: 'vedodive_new_model', arguments: args, caller: CALLER });

  await hidden.closeWindow();
  // Had a question about unsaved changes been asked, nobody would answer it and this wait would
  // not end.
  expect(await hidden.ended).toBe(0);
  const next = await startApplication({ folder: hidden.folder });
  await asks(next, 'Recover unsaved work?');
  await press(next, 'Restore');
  await networksAre(next, ['Storm, net']);
}, 120_000);
