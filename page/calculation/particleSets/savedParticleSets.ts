import { createElement } from 'react';
import type { ParticleSetFile } from '../../../common/bridge/bridgeTypes';
import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { counted } from '../../../common/text/countTexts';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { hasWarmModel } from '../../engine/client/modelToken';
import {
  type CalculationSignature,
  deleteCloudParticleSet,
  getCalculationSignatures,
  getParticleSetLocations,
  type LoadParticleSet,
  loadParticleSet,
  lookupCloudParticleSets,
} from '../../engine/routes/particleSetRoutes';
import { caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { withCalculationLock } from '../run/calculationLock';
import { runInEngine } from '../run/engineRun';
import { BusyLine } from './BusyLine';
import { type ParticleSetManifest, readParticleManifest } from './particleSetManifest';
import type { ParticleSetEntry, ParticleSetMatch } from './particleSetTypes';

const desktop = () => globalThis.window?.desktop;

/** The saved sets from which cases of the model can be loaded, the newest first. Never fails. */
export async function matchingParticleSets(model: Model): Promise<ParticleSetMatch[]> {
  const files = await savedFiles();
  const { cloud: hasCloud } = await getParticleSetLocations();
  // The engine needs the whole model to sign its cases.
  if (!files.length && !hasCloud) return [];
  const signed = (await getCalculationSignatures(model)).filter(({ signature }) => signature);
  const local = signed.flatMap(({ dataSet, signature }) =>
    files
      .filter(({ name }) => isNamedBy(name, signature!))
      .map((file) => localMatch(file, dataSet, signature)),
  );
  const cloud = hasCloud ? await Promise.all(signed.map(cloudMatches)) : [];
  return newestFirst([...local, ...cloud.flat()], (match) => match);
}

/** Every saved set on this computer, the newest first. */
export async function listAllParticleSets(): Promise<ParticleSetEntry[]> {
  const entries: ParticleSetEntry[] = [];
  for (const file of await savedFiles()) {
    const manifest = await loadParticleSetManifest(file.path);
    const { case: saved, signature } = manifest?.model ?? {};
    entries.push({ match: localMatch(file, saved?.dataSet, signature), manifest });
  }
  return newestFirst(entries, ({ match }) => match);
}

export async function loadParticleSetManifest(path: string): Promise<ParticleSetManifest | null> {
  return readParticleManifest(
    await desktop()
      ?.readParticleSetManifest?.(path)
      .catch(() => null),
  );
}

/** The file's bytes as Base64 text. */
async function readParticleSetBase64(path: string): Promise<string | null> {
  return (
    (await desktop()
      ?.readParticleSetFile?.(path)
      .catch(() => null)) ?? null
  );
}

/** True once the set is gone. */
export async function deleteSavedParticleSet({ source, setId, path }: ParticleSetMatch): Promise<boolean> {
  if (source === 'cloud') return deleteCloudParticleSet(setId);
  const answer = path
    ? await desktop()
        ?.deleteParticleSet?.(path)
        .catch(() => null)
    : null;
  return !!answer?.ok;
}

async function savedFiles(): Promise<ParticleSetFile[]> {
  return (
    (
      await desktop()
        ?.listParticleSets?.()
        .catch(() => null)
    )?.sets ?? []
  );
}

/** The host puts " (2)" behind the name of a second set of the same calculation. */
function isNamedBy(name: string, signature: string) {
  const stem = name.toLowerCase().replace(/\.qups$/, '');
  const wanted = signature.toLowerCase();
  return stem === wanted || stem.startsWith(`${wanted} `);
}

function localMatch(file: ParticleSetFile, dataSet = '', signature = ''): ParticleSetMatch {
  const { path, name, modified, size } = file;
  return { dataSet, signature, source: 'local', path, name, modified, size };
}

async function cloudMatches({
  dataSet = '',
  signature = '',
}: CalculationSignature): Promise<ParticleSetMatch[]> {
  const sets = await lookupCloudParticleSets(signature).catch(() => []);
  return sets.flatMap((found) => {
    const manifest = readParticleManifest(found);
    if (!manifest) return [];
    const { id: setId, savedAt, createdAt, size } = manifest;
    const modified = Date.parse(savedAt ?? createdAt ?? '') || 0;
    return { dataSet, signature, source: 'cloud' as const, setId, modified, size, manifest };
  });
}

function newestFirst<Item>(items: Item[], matchOf: (item: Item) => ParticleSetMatch): Item[] {
  return items.sort((a, b) => matchOf(b).modified - matchOf(a).modified);
}

/** Loads the sets into the engine and their results into the open model, and tells the user how it went. */
export async function loadParticleSets(matches: readonly ParticleSetMatch[]): Promise<void> {
  if (!matches.length || refusedWhileCalculating()) return;
  notify({
    id: NOTE,
    intent: 'info',
    title: 'Loading saved particle set…',
    body: createElement(BusyLine, { text: 'Reading the saved particles…' }),
  });
  const told = await withCalculationLock(() => loadIntoModel(matches));
  if (told && told !== 'busy') notify({ id: NOTE, ...told });
  else dismissNote(NOTE);
}

const NOTE = 'saved-set-load';

/** A calculation that took no time. Answers what to tell; nothing when that was told, or the user cancelled. */
async function loadIntoModel(matches: readonly ParticleSetMatch[]) {
  const { model } = useModelStore.getState();
  let failed: string[] = [];
  let loaded: string[] = [];
  const { outcome } = await runInEngine({
    model,
    caseIds: matches.map(({ dataSet }) => dataSet),
    networkIds: null,
    ddNetworks: [],
    isLoaded: true,
    label: 'Loading saved particle set…',
    log: '[load saved set]',
    async calculate({ signal }) {
      const end = await loadIntoEngine(model, matches, signal);
      failed = end.failed;
      loaded = end.loaded.map(({ id }) => id);
      return end.loaded;
    },
  });
  return outcome === 'ok' || outcome === 'nothing' ? loadedNotice(loaded, failed) : undefined;
}

function loadedNotice(loaded: readonly string[], failed: readonly string[]) {
  const { model } = useModelStore.getState();
  const { length: count } = loaded;
  // A case may have been saved before all of its networks were calculated.
  const isPart = loaded.some((id) => caseNeedsCalc(model, caseById(model, id)!));
  const whole = isPart ? 'calculate the networks that were not saved' : 'no recalculation needed';
  // Its figures are those of another engine.
  const outcome = modelDefaultEngine(model) === 'dd' ? 'choose TRAVEX to see the results' : whole;
  if (!failed.length)
    return {
      intent: 'success' as const,
      timeout: 7000,
      title: 'Saved results loaded',
      body: `${counted(count, 'case')} loaded from saved particle sets — ${outcome}.`,
    };
  return {
    intent: count ? ('warning' as const) : ('error' as const),
    title: count ? 'Some saved results loaded' : 'Could not load saved results',
    body: `Loaded ${count}; could not load ${failed.length} (${failed.join(', ')}).`,
  };
}

/** The engine gets the model with the first set, and puts the others beside that one. */
async function loadIntoEngine(
  model: Model,
  matches: readonly ParticleSetMatch[],
  signal?: AbortSignal | null,
) {
  const loaded: CaseCalcResult[] = [];
  const failed: string[] = [];
  let token: string | undefined;
  for (const match of matches) {
    throwIfCancelled(signal);
    try {
      const set = await loadParticleSet(model, { ...(await sourceOf(match)), token });
      const { modelToken = token, ...results } = set;
      token = modelToken;
      loaded.push({ id: match.dataSet, ...results });
    } catch (error) {
      console.error('[load saved set]', match.dataSet, error);
      failed.push(match.dataSet);
    }
  }
  return { loaded, failed };
}

async function sourceOf({ dataSet, source, setId, path }: ParticleSetMatch): Promise<LoadParticleSet> {
  if (source === 'cloud' && setId) return { dataSet, setId };
  const fileBase64 = path && (await readParticleSetBase64(path));
  if (!fileBase64) throw new Error('The particle set could not be read.');
  return { dataSet, fileBase64 };
}

/** Gives the engine the newest set of each case, or of any case, without a word. The cases stay as they are. */
async function loadSavedSetsForCases(
  model: Model,
  caseIds: readonly string[],
  isHeld: () => boolean,
): Promise<boolean> {
  const found = await matchingParticleSets(model);
  await calculationEnded();
  // What was calculated meanwhile is newer.
  if (isHeld()) return true;
  const newest = (caseId: string) => found.find(({ dataSet }) => dataSet === caseId) ?? [];
  const picks = caseIds.length ? [...new Set(caseIds)].flatMap(newest) : found.slice(0, 1);
  return (await loadIntoEngine(model, picks)).loaded.length > 0;
}

/** Sees to it that the engine holds particles of the model; `force` loads a saved set also when it does. */
export async function ensureParticlesLoaded(
  model: Model,
  caseIds: readonly string[],
  { force = false }: { force?: boolean } = {},
): Promise<boolean> {
  const isHeld = () => !force && hasWarmModel(undefined, model.id);
  return isHeld() || loadSavedSetsForCases(model, caseIds, isHeld);
}
