/*
 * Tests how particle sets are saved, matched, loaded and exported, by running the real commands on
 * the model store and the engine that engineForTests supplies. Functions of the desktop bridge are
 * replaced by ones over an in-memory map, so a set that a test saves can be listed and read back
 * in it. The usual round is to calculate a small model, save, open it again without results, load,
 * and compare figures or notices. Store and engine are shared by the tests: beforeEach clears the
 * folder, the notes and the request log, and a test that needs a model sets it itself.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ParticleSetFile } from '../../../common/bridge/bridgeTypes';
import type { Model, Node } from '../../../common/document/documentTypes';
import { readZipEntries } from '../../../common/files/zipEntries';
import { forgetModelToken, hasWarmModel } from '../../engine/client/modelToken';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { fetchNodeSamples } from '../../engine/routes/analysisRoutes';
import { arcStrengths } from '../../engine/routes/arcStrengths';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { calculateCommand } from '../run/calculateCommand';
import { calculateForAnalysis } from '../run/calculateForAnalysis';
import { exportParticles } from './exportParticles';
import { formatByteSize, saveParticleSets } from './particleArchive';
import { readParticleManifest } from './particleSetManifest';
import { PRIOR_CHOICE } from './particleSetTexts';
import { ensureParticlesLoaded, loadParticleSets, matchingParticleSets } from './savedParticleSets';

/**
 * Records its requests, which `asked` filters by route to show what was sent.
 */
const engine = engineForTests();
/** What lies in the folder of saved sets, as Base64 text by name. */
const folder = new Map<string, string>();
// Object.assign replaces just these functions and leaves the rest of the bridge in place.
beforeAll(() => {
  Object.assign(window.desktop!, {
    getVersion: async () => '1.0.0',
    listParticleSets: async () => ({ dir: '', sets: [...folder.keys()].map(fileOf) }),
    // A name that is taken gets " (2)" before its ending, so that a second save of the same
    // calculation lies beside the first.
    async saveParticleSet(base64: string, name: string) {
      const path = folder.has(name) ? name.replace('.qups', ' (2).qups') : name;
      folder.set(path, base64);
      return { ok: true, path, dir: '' };
    },
    readParticleSetFile: async (path: string) => folder.get(path) ?? null,
    // Stands for a user who cancels the save dialog. The export test puts a spy in its place to
    // have files written.
    saveBinary: async () => null,
  });
});
// The console is silenced anew before each test, because the export test ends by restoring all
// mocks.
beforeEach(() => {
  folder.clear();
  dismissAllNotes();
  engine.requests.length = 0;
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Called through `map`, so `i` is the position in the folder: the later a set was first saved, the
 * higher its `modified`. The order of matches in the tests rests on this.
 */
const fileOf = (name: string, i: number): ParticleSetFile => ({ name, path: name, size: 1, modified: i });
const store = () => useModelStore.getState();
/**
 * A body that is an element, such as the progress line, becomes an empty text, so that notices can
 * be compared as pairs of texts.
 */
const notices = () => shownNotes().map(({ title, body }) => [title, typeof body === 'string' ? body : '']);
const asked = (route: string) => engine.requests.filter((request) => request.route === route);

/** A sum that is observed, which only particles can answer. */
function leakModel(): Model {
  const node = (id: string, expression: string): Node => ({
    id,
    name: id,
    configuration: {
      type: 'ContinuousInterval',
      simulated: true,
      table: { type: 'Expression', expressions: [expression] },
    },
  });
  const nodes = [node('rate', 'Gamma(2, 3)'), node('loss', 'Normal(rate * rate, 1 + rate)')];
  // The cases observe different losses, 4 and 60, so that a set loaded into the wrong case would
  // show in the means.
  const observed = (value: number) => [{ network: 'dam', node: 'loss', entries: [{ value }] }];
  return {
    id: 'leak',
    networks: [{ id: 'dam', name: 'Dam', nodes, links: [{ parent: 'rate', child: 'loss' }] }],
    links: [],
    dataSets: [
      { id: 'dry', observations: observed(4), results: [] },
      { id: 'wet', observations: observed(60), results: [] },
    ],
    settings: { engine: 'particle', particle: { count: 400, seed: 7 } },
  };
}

/**
 * Lays the given settings over those of leakModel and returns the model as the store holds it
 * after the calculation, with its results.
 */
async function calculated(settings = {}) {
  const model = leakModel();
  store().setModel({ ...model, settings: { ...model.settings, ...settings } });
  await calculateCommand();
  return store().model;
}

/**
 * One entry per case in the order [dry, wet], undefined where the case has no result for "rate".
 * With two networks the first result of that node counts.
 */
const meansOf = ({ dataSets }: Model) =>
  dataSets.map(({ results }) => results.find(({ node }) => node === 'rate')?.summaryStatistics?.mean);

/** The same model opened anew, without its results and with an engine that knows nothing of it. */
function openAgain() {
  forgetModelToken();
  store().newModel();
  store().setModel(leakModel());
}

test('what was saved of two cases stands in for their calculation', async () => {
  const model = await calculated();
  await saveParticleSets(model, ['dry', 'wet'], {
    modelName: 'Leak',
    location: 'library',
    note: 'signed off',
  });
  expect(notices()).toEqual([
    ['Particle sets saved', expect.stringMatching(/^2 cases \(.*they’ll be offered/)],
  ]);
  // Sets are saved in the order of the case ids and a Map keeps that order, so the first one
  // belongs to "dry".
  const [first] = [...folder.values()];
  const members = await readZipEntries(Buffer.from(first, 'base64'));
  const manifest = members.find(({ name }) => name === 'manifest.json')!;
  expect(JSON.parse(Buffer.from(manifest.bytes).toString())).toMatchObject({
    model: { modelName: 'Leak', case: { dataSet: 'dry' } },
    note: 'signed off',
  });

  openAgain();
  const matches = await matchingParticleSets(store().model);
  // The newest comes first: "wet" was saved second and has `modified` 1 against 0.
  expect(matches.map(({ dataSet }) => dataSet)).toEqual(['wet', 'dry']);
  await loadParticleSets(matches);
  expect(notices().at(-1)![0]).toBe('Saved results loaded');
  expect(meansOf(store().model)).toEqual(meansOf(model));
  // casesWithParticles asks the same before it offers a case for saving, so loaded particles count
  // as held by the engine.
  expect(hasWarmModel(undefined, 'leak')).toBe(true);
  // The model is sent once only.
  const sent = asked('tools/particles/load').map(({ params }) => !!params.model);
  expect(sent).toEqual([true, false]);
});

test('particles of findings that were changed since are never taken for those of the new ones', async () => {
  await calculated();
  const [dry, ...others] = store().model.dataSets;
  // The same case by id, but with a loss of 5 instead of 4 and no results. The engine calculated
  // its particles for 4, and writing them under the new finding would pass them off as its answer.
  const changed = {
    ...dry,
    observations: [{ network: 'dam', node: 'loss', entries: [{ value: 5 }] }],
    results: [],
  };
  const model = { ...store().model, dataSets: [changed, ...others] };
  await saveParticleSets(model, ['dry'], { modelName: 'Leak', location: 'library' });
  expect(folder.size).toBe(0);
});

test('a full calculation keeps the particles of every case; a view gives them to the engine alone', async () => {
  await calculated({ keepParticleSets: true });
  expect(folder.size).toBe(2);
  expect(notices()).toContainEqual(['Particle sets archived', expect.stringContaining('2 cases')]);
  // Switched off so that the next calculation adds no sets. The folder keeps those of the first
  // run, with 400 particles, while the figures in the model become those of the refined one.
  store().setModelSettings({ keepParticleSets: false });
  await calculateCommand({ refine: { startCount: 5000 } });
  const precise = store().model;
  forgetModelToken();
  dismissAllNotes();
  expect(await ensureParticlesLoaded(precise, ['wet'])).toBe(true);
  const node = { dataSet: 'wet', network: 'dam', node: 'rate' };
  // 400 is the count of the archived run, which shows that the samples come from the loaded set.
  expect((await fetchNodeSamples(precise, node)).count).toBe(400);
  // Loading for a view must leave the refined figures as they are and tell the user nothing.
  expect(store().model.dataSets).toEqual(precise.dataSets);
  expect(shownNotes()).toEqual([]);

  // The same holds of a calculation that an analysis needs, but for what has no results.
  store().setObservation('loss', 5, 'dry', 'dam');
  const run = { calcId: 'analysis', signal: new AbortController().signal, source: 'Tail and risk' };
  await calculateForAnalysis([], run);
  // "wet" still had its results and keeps them; "dry" lost its own through the new observation and
  // is given figures by the analysis.
  expect(store().model.dataSets[1]).toEqual(precise.dataSets[1]);
  expect(meansOf(store().model)[0]).toEqual(expect.any(Number));
});

test('an analysis that needs particles leaves a case on discretisation as it is, also where figures are missing', async () => {
  const { networks, ...model } = leakModel();
  const dams = ['dam', 'weir'].map((id) => ({ ...networks[0], id }));
  // Without observations, as the observed sum of leakModel can be answered by particles only and
  // this test needs discretisation to give results.
  const cases = model.dataSets.map((each) => ({ ...each, observations: [] }));
  store().setModel({ ...model, networks: dams, dataSets: cases, settings: { engine: 'dd' } });
  await calculateCommand();
  store().setObservation('rate', 5, 'dry', 'weir');
  const [before] = store().model.dataSets;
  await calculateForAnalysis(['dry'], { calcId: 'a', signal: new AbortController().signal, source: 'Pairs' });
  // The two networks have four nodes together. After the observation in "weir" two results are
  // left, so the case has the gaps that the analysis must not fill.
  expect(before.results).toHaveLength(2);
  expect(store().model.dataSets[0]).toEqual(before);
});

test('a set goes to the case that it was chosen for, also when others know the same', async () => {
  const alike = leakModel();
  // Both cases now know the same, so the one set saved from "dry" fits either of them.
  alike.dataSets[1].observations = alike.dataSets[0].observations;
  store().setModel(alike);
  await calculateCommand();
  await saveParticleSets(store().model, ['dry'], { modelName: 'Leak', location: 'library' });
  forgetModelToken();
  store().newModel();
  store().setModel(alike);
  const matches = await matchingParticleSets(store().model);
  // One file gives two matches, one for each case with these findings.
  expect(matches).toHaveLength(2);
  await loadParticleSets(matches.filter(({ dataSet }) => dataSet === 'wet'));
  // Only the match for "wet" was loaded. "dry" stays without figures, although the set was saved
  // from it.
  expect(meansOf(store().model)).toEqual([undefined, expect.any(Number)]);
  await loadParticleSets(matches);
  expect(meansOf(store().model)).toEqual([expect.any(Number), expect.any(Number)]);
  // Loading results is not entered in the history as a run.
  expect(store().model.runHistory ?? []).toEqual([]);

  // With the other engine the model shows none of them.
  store().newModel();
  store().setModel({ ...alike, settings: { ...alike.settings, engine: 'dd' } });
  await loadParticleSets(matches);
  expect(notices().at(-1)![1]).toMatch(/choose TRAVEX to see the results/);
  expect(meansOf(store().model)).toEqual([undefined, undefined]);
  // No further load is needed: the figures loaded under the other engine were kept and show as
  // soon as the setting is "particle".
  store().setModelSettings({ engine: 'particle' });
  expect(meansOf(store().model)).toEqual([expect.any(Number), expect.any(Number)]);
});

/** With a second network that has nothing to do with the first. */
function twoNetworks(): Model {
  // The copy has the same nodes, but the observations name "dam", so "weir" has none.
  const { networks, ...leak } = leakModel();
  return { ...leak, networks: [...networks, { ...networks[0], id: 'weir', name: 'Weir' }] };
}

test('a set of some networks tells that the others are still to be calculated', async () => {
  store().setModel(twoNetworks());
  // Only "dam" has particles, so the saved set covers one network of two and the notice has to say
  // what remains.
  await calculateCommand({ only: ['dam'] });
  await saveParticleSets(store().model, ['dry'], { modelName: 'Leak', location: 'library' });
  forgetModelToken();
  store().newModel();
  store().setModel(twoNetworks());
  await loadParticleSets(await matchingParticleSets(store().model));
  expect(notices().at(-1)![1]).toMatch(/^1 case loaded .* calculate the networks that were not saved\.$/);
});

test('figures that came back without their particles are not left out of a file in silence', async () => {
  store().setModel(twoNetworks());
  await calculateCommand();
  // The loss goes from 4 to 9, is calculated there, and returns to 4. That brings the figures for
  // 4 back, but the engine last calculated "dam" for 9.
  const change = (loss: number) => {
    store().setObservation('loss', loss, 'dry', 'dam');
    return store().model;
  };
  change(9);
  await calculateCommand();
  const model = change(4);
  expect(meansOf(model)).toEqual([expect.any(Number), expect.any(Number)]);
  // Reads the store at each call, so that the second save sees the model after the forced
  // calculation.
  const save = () => saveParticleSets(store().model, ['dry'], { modelName: 'Leak', location: 'library' });
  await save();
  expect(folder.size).toBe(0);
  expect(notices().at(-1)).toEqual(['Save failed', expect.stringMatching(/“Dam”\. .*Recalculate \(force\)/)]);

  // Without `force` nothing would tell the command to calculate anew, as the figures are already
  // there.
  await calculateCommand({ force: true });
  await save();
  expect(notices().at(-1)![0]).toBe('Particle set saved');
});

test('influence is read from the particles of the model as it is, whichever engine calculated last', async () => {
  await calculated();
  const run = { calcId: 'a', signal: new AbortController().signal, source: 'Arc strengths' };
  const read = async () => (await arcStrengths(store().model, { dataSet: 'dry' })).map(({ mi }) => mi);
  const before = await read();
  expect(before).toEqual([expect.any(Number)]);
  store().setModelSettings({ engine: 'dd' });
  await calculateCommand();
  await calculateForAnalysis(['dry'], run);
  // The other engine calculated last, yet the analysis brings back the particles and the value is
  // the same as before.
  expect(await read()).toEqual(before);

  await calculateCommand({ force: true });
  store().setModelSettings({ engine: 'particle' });
  // After the forced calculation by the other engine there is nothing to read, and the call must
  // say so by its reason instead of giving a value. Calculating for the analysis then restores the
  // first one.
  await expect(read()).rejects.toMatchObject({ reason: 'not_calculated' });
  await calculateForAnalysis(['dry'], run);
  expect(await read()).toEqual(before);
});

test('a set that the user did not save after all is not told as saved', async () => {
  const model = await calculated();
  // "choose" goes through saveBinary, which answers null here. The set ends as cancelled, and the
  // progress notice has to go without another in its place.
  await saveParticleSets(model, ['dry'], { modelName: 'Leak', location: 'choose' });
  expect(shownNotes()).toEqual([]);
});

test('a damaged file is told by its case, and the others are loaded', async () => {
  const model = await calculated();
  await saveParticleSets(model, ['dry', 'wet'], { modelName: 'Leak', location: 'library' });
  openAgain();
  const matches = await matchingParticleSets(store().model);
  // matches[0] is "wet", the set saved last. Its content becomes valid Base64 of something that is
  // no zip, so that reading the archive fails and not the decoding.
  folder.set(matches[0].path!, btoa('no archive'));
  await loadParticleSets(matches);
  expect(notices().at(-1)).toEqual(['Some saved results loaded', 'Loaded 1; could not load 1 (wet).']);
  expect(meansOf(store().model)).toEqual([expect.any(Number), undefined]);
});

test.each([
  [{ caseId: PRIOR_CHOICE, particles: '12.7' }, 'Dam-particles.csv', '12 particles written to CSV.'],
  [{ rows: '900' }, 'Dam-particles.csv', '900 particles written to CSV.'],
  [{ compress: true }, 'Dam-particles.csv.gz', 'particles written to a compressed CSV.'],
  [{ format: 'parquet' as const }, 'Dam-particles.parquet', 'particles written to Parquet.'],
  [{ caseId: PRIOR_CHOICE, particles: '0' }, undefined, 'must be a positive whole number'],
])('exports %o', async (change, file, told) => {
  await calculated();
  const saveBinary = vi.spyOn(window.desktop!, 'saveBinary').mockResolvedValue({ path: '' } as never);
  // exportParticles takes showNotice from the store's state when it is called, so a spy on that
  // object catches it.
  const said = vi.spyOn(store(), 'showNotice').mockImplementation(() => {});
  const chosen = { caseId: 'dry', networkId: 'dam', particles: '', rows: '', compress: false };
  // A row without a file name expects no export, hence false.
  expect(await exportParticles({ ...chosen, format: 'csv', ...change })).toBe(!!file);
  expect(saveBinary.mock.lastCall?.[1]).toBe(file);
  expect(said.mock.lastCall?.[1]).toContain(told);
  // Nothing is said of a file that the user did not want after all.
  said.mockClear();
  saveBinary.mockResolvedValue(null as never);
  if (file) expect(await exportParticles({ ...chosen, format: 'csv', ...change })).toBe(false);
  if (file) expect(said).not.toHaveBeenCalled();
  // Puts back saveBinary and showNotice, which later tests would otherwise find replaced.
  vi.restoreAllMocks();
});

test('names of other calculations do not match, and a second save does', async () => {
  await calculated({ keepParticleSets: true });
  const [name] = folder.keys();
  folder.clear();
  const stem = name.replace('.qups', '');
  // The files are empty, since matching goes by name. An ending in capitals and the " (2)" of a
  // second save belong to the same stem; a stem with a letter more does not.
  for (const each of [`${stem}.QUPS`, `${stem} (2).qups`, `${stem}x.qups`]) folder.set(each, '');
  expect((await matchingParticleSets(store().model)).map((match) => match.name)).toEqual([
    `${stem} (2).qups`,
    `${stem}.QUPS`,
  ]);
});

test('a manifest from elsewhere is read as far as it makes sense', () => {
  expect(readParticleManifest('no manifest')).toBeNull();
  // Parts of the wrong type are dropped one by one: the numeric note, the textual relCi and the
  // network that is no object. What surrounds them is kept.
  const found = { note: 3, how: { seed: 7 }, networks: [{ id: 'a', diagnostics: { relCi: 'x' } }, 5] };
  expect(readParticleManifest(found)).toEqual({ how: { seed: 7 }, networks: [{ id: 'a', diagnostics: {} }] });
});

test.each([
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1024 ** 2, '1.0 MB'],
])('%i bytes are %s', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});
