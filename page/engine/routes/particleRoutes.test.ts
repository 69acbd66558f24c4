/*
 * Checks the particle files and saved particle sets from request body to returned facts, with the
 * desktop bridge or the engine replaced by a stub. Each test starts with a held token for the
 * model, because exporting and saving by default depend on one. The token is also what several
 * tests look at afterwards: a failed save must leave an unrelated one alone, and a load must put
 * its own in place.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { forgetModelToken, heldToken, rememberModelToken } from '../client/modelToken';
import { answeringEngine } from '../client/testing/realEngine';
import { exactLawNotice, exportParticlesCsv, generateParticlesCsv } from './particleRoutes';
import {
  getParticleSetLocations,
  loadParticleSet,
  particleSetFileName,
  saveParticleSet,
} from './particleSetRoutes';

const model: Model = { id: 'm', networks: [], dataSets: [] };

beforeEach(() => rememberModelToken('', '{}', 'token', 'm'));
afterEach(() => {
  vi.unstubAllGlobals();
  forgetModelToken();
});

/** An engine that answers every request with a file. */
function fileEngine(contentType: string, headers: Record<string, string>) {
  // Mimics the bridge's reply: an id, and a promise of the headers with the file's bytes, here the
  // single byte 7.
  const request = vi.fn((_route: string, _params: object) => ({
    id: 1,
    promise: Promise.resolve({ answer: { contentType, headers }, bytes: Uint8Array.of(7) }),
  }));
  vi.stubGlobal('window', { desktop: { engine: { request, cancel: () => {} } } });
  return request;
}

test('an export tells what is in its file', async () => {
  const request = fileEngine('application/gzip', {
    'x-particle-networks': '2',
    'x-exact-law-columns': '["a"]',
  });
  // The count 12.7 is cut to 12, and `gzip: false` is left out of the body like an absent member.
  const { bytes, ...facts } = await exportParticlesCsv(model, { count: 12.7, gzip: false, dataSet: 'c' });
  expect(new Uint8Array(bytes)).toEqual(Uint8Array.of(7));
  expect(facts).toEqual({ ext: 'csv.gz', networks: 2, exactLawColumns: ['a'] });
  expect(request.mock.calls[0][1]).toEqual({ modelToken: 'token', dataSet: 'c', count: 12 });
  // A seed of 0 is a real seed and must reach the engine, although other falsy members are
  // dropped.
  await generateParticlesCsv(model, { rows: 5, seed: 0 });
  expect(request.mock.calls[1][1]).toMatchObject({ model: { id: 'm' }, rows: 5, seed: 0 });
  await expect(generateParticlesCsv(model, { rows: 0 })).rejects.toThrow('rows must be a positive integer');
});

test("a case's own calculation is saved, and a failure is never taken for its file", async () => {
  const request = fileEngine('application/octet-stream', { 'x-particle-set-signature': 's' });
  expect(await saveParticleSet(model, { token: 'own', dataSet: 'c' })).toMatchObject({
    signature: 's',
    location: 'local',
  });
  expect(request.mock.calls[0][1]).toEqual({ modelToken: 'own', dataSet: 'c' });
  // From here the engine no longer knows the calculation. Only the token that was sent, "own", may
  // be forgotten, so the held one is still there at the end.
  answeringEngine({ 'tools/particles/save': () => ({ status: 'failure', reason: 'model_not_cached' }) });
  await expect(saveParticleSet(model, { token: 'own' })).rejects.toThrow('No particles to save');
  expect(heldToken()).toBe('token');
});

test('a loaded set can be read like a calculation', async () => {
  answeringEngine({
    'tools/particles/load': () => ({ status: 'success', dataSet: 'c', modelToken: 'loaded' }),
    version: () => ({ version: '1' }),
  });
  // With neither a file nor a set id the call fails before it asks the engine.
  await expect(loadParticleSet(model, { dataSet: 'c' })).rejects.toThrow('provide fileBase64');
  // The engine's answer has no results, which must become an empty list. No token is given, so the
  // model itself is sent and the new token is remembered for it.
  expect(await loadParticleSet(model, { dataSet: 'c', fileBase64: 'AA==' })).toMatchObject({ results: [] });
  expect(heldToken()).toBe('loaded');
  // The version answer names no locations: local then counts as possible and cloud as not.
  expect(await getParticleSetLocations()).toEqual({ local: true, cloud: false });
});

test('texts', () => {
  // Months count from 0, so 2 is March.
  const at = new Date(Date.UTC(2026, 2, 2, 9, 5, 3));
  expect(particleSetFileName('Flood/Risk: draft', 'c1', at)).toBe(
    'Flood_Risk_ draft c1 2026-03-02-09-05-03.qups',
  );
  // Six of the eight names are written out, which leaves 2 more.
  expect(exactLawNotice([...'abcdefgh'], 'csv')).toMatch(
    /^ 8 columns are .*: a, b, c, d, e, f and 2 more\.$/,
  );
  expect(exactLawNotice(['a'], 'csv')).toMatch(/^ 1 column is /);
});
