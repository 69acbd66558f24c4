/*
 * Has the engine pack the particles of calculated cases and puts each case's set into the library,
 * a place of the user's choice or the cloud. saveParticleSets serves a request to save,
 * archiveCaseParticles a calculation; both run saveCase for one case after another and collect how
 * each ended. A plan from planParticleArchive carries what the sets have in common and the
 * signatures, from which saveCase picks that of its case. The outcomes are summed up in a single
 * notice.
 */
import { createElement } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { hasWarmModel } from '../../engine/client/modelToken';
import {
  getCalculationSignatures,
  type SaveParticleSet,
  saveParticleSet,
} from '../../engine/routes/particleSetRoutes';
import { caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { saveBinaryFile, saveParticleSetFile } from '../../model/files/saveFiles';
import { ownCases } from '../../model/networks/ownedNetworks';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { BusyLine } from './BusyLine';
import type { ParticleArchivePlan } from './particleSetTypes';

type Place = 'library' | 'choose' | 'cloud';

export interface SaveSetsOptions {
  modelName: string;
  note?: string;
  /** "choose": the user says where. */
  location: Place;
}

/**
 * Shared by progress, outcome and dismissal, so that all three concern the same notice.
 */
const NOTICE = 'particle-set-save';

/** Saves the particles of each case in a set of its own, and tells the user how it went. */
export async function saveParticleSets(
  model: Model,
  caseIds: readonly string[],
  { modelName, note, location }: SaveSetsOptions,
): Promise<void> {
  const { length: count } = caseIds;
  if (!count) return;
  // Told before the plan is made, because that already waits for the signatures.
  tellProgress(count, 1);
  const plan = await planParticleArchive(model, modelName);
  // A case that was changed since has another signature now than its particles: the engine knows theirs.
  plan.sigs = plan.sigs.filter(({ dataSet = '' }) => {
    // For a case whose entry is dropped, saveCase finds no signature and sends none; the file's
    // name then depends on what the engine returns.
    const each = caseById(model, dataSet);
    return each && !caseNeedsCalc(model, each);
  });
  const ends: SetEnd[] = [];
  for (const caseId of caseIds) {
    // The sets that have ended, plus the one at hand: with one of three done this tells "Saving 2
    // of 3…".
    tellProgress(count, ends.length + 1);
    const token = caseById(model, caseId)?.retained?.token;
    ends.push(await saveCase(model, caseId, plan, { token, note }, location));
  }
  const notice = savedNotice(ends, location);
  // There is no notice when each set was cancelled, and then the progress line must be taken away.
  if (notice) notify({ id: NOTICE, ...notice });
  else dismissNote(NOTICE);
}

function tellProgress(count: number, at: number) {
  notify({
    id: NOTICE,
    intent: 'info',
    title: count > 1 ? 'Saving particle sets…' : 'Saving particle set…',
    body: createElement(BusyLine, {
      text: count > 1 ? `Saving ${at} of ${count}…` : 'Building the archive…',
    }),
  });
}

/** What can be told of the sets before there are any. */
export async function planParticleArchive(model: Model, modelName: string): Promise<ParticleArchivePlan> {
  const { account } = useModelStore.getState();
  // Without a window, a bridge or this function the version is undefined, and so it is when the
  // call fails. The plan then has no appVersion, and saving goes on.
  const appVersion = await globalThis.window?.desktop?.getVersion?.().catch(() => undefined);
  return {
    modelName: modelName || 'particle-set',
    ...(account.status === 'signedIn' && { user: account.name }),
    ...(appVersion && { appVersion }),
    sigs: await getCalculationSignatures(model),
  };
}

/** What became of one case's set. */
type SetEnd =
  | { caseId: string; end: 'saved'; size?: number; path?: string; downloaded?: boolean }
  | { caseId: string; end: 'cancelled' }
  | { caseId: string; end: 'failed'; reason: string };

/**
 * Errors from the engine or from writing the file become an end of "failed", so that one bad case
 * does not stop the loop over the others.
 */
async function saveCase(
  model: Model,
  caseId: string,
  { sigs, ...plan }: ParticleArchivePlan,
  request: SaveParticleSet,
  location: Place = 'library',
): Promise<SetEnd> {
  const failed = (reason: string) => ({ caseId, end: 'failed' as const, reason });
  try {
    // `sigs` was split off from the plan, so that the request carries the signature of this case
    // and not the whole list.
    const set = await saveParticleSet(model, {
      ...request,
      ...plan,
      dataSet: caseId,
      header: 'name',
      precision: 'float',
      signature: sigs.find(({ dataSet }) => dataSet === caseId)?.signature,
      ...(location === 'cloud' && { location }),
    });
    // The set is already stored, so no file is written and no size is told.
    if (set.location === 'cloud') return { caseId, end: 'saved' };
    const bytes = new Uint8Array(set.bytes);
    const { length: size } = bytes;
    if (!size) return failed('the engine returned no particle data');
    // The signature as a name lets a set be matched to a case later without opening the file.
    const name = set.signature ? `${set.signature}.qups` : set.filename;
    if (location === 'choose') {
      const isWritten = await saveBinaryFile(bytes, name, 'application/zip');
      // Nothing written means here that the user cancelled, which is told apart from a failure and
      // leads to no message.
      return isWritten ? { caseId, end: 'saved', size } : { caseId, end: 'cancelled' };
    }
    const file = await saveParticleSetFile(bytes, name);
    if (file.where === 'failed') return failed(file.message);
    const place = file.where === 'library' ? { path: file.path } : { downloaded: true };
    return { caseId, end: 'saved', size, ...place };
  } catch (error) {
    console.error('[save particle set]', caseId, error);
    return failed((error as Error).message || 'save failed');
  }
}

/** Nothing to say of sets that the user did not want after all. */
function savedNotice(ends: SetEnd[], location: Place) {
  const saved = ends.filter(({ end }) => end === 'saved') as Extract<SetEnd, { end: 'saved' }>[];
  const failures = ends.flatMap((each) => (each.end === 'failed' ? [each] : []));
  const { length: count } = saved;
  // Failures come first, even beside successes. With one set saved and "wet" failed, the notice is
  // a warning with "Saved 1; could not save 1 (wet)." and the reason of the first failure.
  // Cancelled sets count on neither side.
  if (failures.length) {
    const none = ends.length > 1 ? 'Could not save particle sets' : 'Save failed';
    const caseIds = failures.map(({ caseId }) => caseId);
    return {
      intent: count ? ('warning' as const) : ('error' as const),
      title: count ? 'Some particle sets saved' : none,
      body: `${notSavedText(count, caseIds)}\n${failures[0].reason}`,
    };
  }
  if (!count) return null;
  return {
    intent: 'success' as const,
    timeout: 8000,
    title: count === 1 ? 'Particle set saved' : 'Particle sets saved',
    body: savedText(saved, location),
  };
}

function savedText(saved: Extract<SetEnd, { end: 'saved' }>[], location: Place) {
  const { length: count } = saved;
  const cases = counted(count, 'case');
  const size = formatByteSize(saved.reduce((sum, each) => sum + (each.size ?? 0), 0));
  const offered = `${count === 1 ? 'it’ll' : 'they’ll'} be offered automatically when you reopen this model.`;
  if (location === 'cloud') return `${cases} saved to your cloud particle-set library — ${offered}`;
  if (location === 'choose')
    return `${cases} (${size}) saved to the location${count === 1 ? '' : 's'} you chose.`;
  // A single download is enough for this wording; the text after it names a path in the library.
  if (saved.some(({ downloaded }) => downloaded))
    return `${cases} (${size}) downloaded (no managed library in the browser).`;
  return count === 1
    ? `Saved ${size} to the particle sets library:\n${saved[0].path}`
    : `${cases} (${size}) saved to the particle sets library — ${offered}`;
}

function notSavedText(saved: number, caseIds: readonly string[]) {
  const names = caseIds.join(', ');
  return saved ? `Saved ${saved}; could not save ${caseIds.length} (${names}).` : `Could not save ${names}.`;
}

/** "12.4 KB"; empty when there is no size. */
export function formatByteSize(bytes: number | undefined): string {
  if (bytes === undefined) return '';
  if (bytes < 1024) return `${bytes} B`;
  // MB is the largest unit, so 2 GB reads "2048.0 MB".
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

/** Which cases were archived during a calculation, and which could not be. */
export interface ArchivedCases {
  ok: string[];
  failed: string[];
}

/** Saves the sets of cases that were just calculated among those on this computer. */
export async function archiveCaseParticles(
  model: Model,
  caseIds: readonly string[],
  token: string,
  plan: ParticleArchivePlan,
): Promise<ArchivedCases> {
  const archived: ArchivedCases = { ok: [], failed: [] };
  for (const caseId of caseIds) {
    // Without a location saveCase takes the library, so no dialog interrupts the calculation.
    const { end } = await saveCase(model, caseId, plan, { token });
    // "cancelled" arises only from a place that the user picks, so what is not saved here has
    // failed. The reason is not kept.
    archived[end === 'saved' ? 'ok' : 'failed'].push(caseId);
  }
  return archived;
}

/**
 * With both lists empty no notice appears.
 */
export function tellArchived({ ok: { length: saved }, failed }: ArchivedCases): void {
  if (failed.length)
    notify({
      id: 'archive-particles',
      intent: saved ? 'warning' : 'error',
      title: saved ? 'Some particle sets archived' : 'Could not archive particle sets',
      body: notSavedText(saved, failed),
    });
  else if (saved)
    notify({
      id: 'archive-particles',
      intent: 'success',
      timeout: 6000,
      title: 'Particle sets archived',
      body: `${counted(saved, 'case')} saved to the particle sets library — reload instantly next time, no recalculation.`,
    });
}

/** The user's own cases that were calculated with particles. */
export function particleCaseIds(model: Model): string[] {
  // Goes by the engine noted in the case, not by the one now chosen in the settings.
  return ownCases(model).flatMap(({ id, engine }) => (engine === 'particle' ? [id] : []));
}

/** Those whose particles the engine still holds. */
export function casesWithParticles(model: Model): string[] {
  // The engine is asked about the model as a whole: if it no longer holds it, no case is offered.
  return hasWarmModel(undefined, model.id) ? particleCaseIds(model) : [];
}

/** Saves the sets of all cases of the open model that were calculated with particles. */
export function archiveParticleCases(model: Model): Promise<void> {
  return saveParticleSets(model, particleCaseIds(model), {
    modelName: openModelName(),
    location: 'library',
  });
}

/** As the open file is called, without its ending. */
export function openModelName(): string {
  // Only the last ending goes: "dam.v2.json" gives "dam.v2". A name that is nothing but an ending
  // leaves an empty text, which `||` replaces as it does a missing name.
  return useModelStore.getState().fileName?.replace(/\.[^.]*$/, '') || 'particle-set';
}
