import { useModelStore } from '../store/modelStore';
import { download, type WritableHandle } from './browserFiles';

/** So many bytes become characters in one step. */
const BASE64_STEP = 32_768;

export function bytesToBase64(bytes: Uint8Array): string {
  const texts: string[] = [];
  for (let at = 0; at < bytes.length; at += BASE64_STEP)
    texts.push(String.fromCharCode(...bytes.subarray(at, at + BASE64_STEP)));
  return btoa(texts.join(''));
}

/** Saves a text where the user says; false when no file was written, and then the user knows why. */
export async function saveTextFile(text: string, name: string, type = 'text/csv'): Promise<boolean> {
  if (window.desktop?.saveText) return isWritten(window.desktop.saveText(text, name), name);
  download(text, name, type);
  return true;
}

/** A failed write must not end in a download that nobody looks for. */
async function isWritten(writing: Promise<string | null>, name: string): Promise<boolean> {
  try {
    return (await writing) !== null;
  } catch (error) {
    useModelStore.getState().showNotice(`Could not save “${name}”`, (error as Error).message);
    return false;
  }
}

/** Saves bytes where the user says; false when no file was written, and then the user knows why. */
export async function saveBinaryFile(
  bytes: Uint8Array<ArrayBuffer>,
  name: string,
  type = 'application/octet-stream',
): Promise<boolean> {
  if (window.desktop?.saveBinary)
    return isWritten(window.desktop.saveBinary(bytesToBase64(bytes), name), name);
  download(bytes, name, type);
  return true;
}

type ParticleSetSaveResult =
  { where: 'library'; path: string } | { where: 'failed'; message: string } | { where: 'download' };

/** Puts a particle set among the sets that the host keeps. */
export async function saveParticleSetFile(
  bytes: Uint8Array<ArrayBuffer>,
  name: string,
): Promise<ParticleSetSaveResult> {
  if (!window.desktop?.saveParticleSet) {
    const saved = await saveBinaryFile(bytes, name, 'application/zip');
    return saved ? { where: 'download' } : { where: 'failed', message: 'The particle set was not saved.' };
  }
  const unknown = 'The particle set could not be written to the library.';
  try {
    const saved = await window.desktop.saveParticleSet(bytesToBase64(bytes), name);
    if (saved.ok && saved.path) return { where: 'library', path: saved.path };
    return { where: 'failed', message: (!saved.ok && saved.message) || unknown };
  } catch (error) {
    return { where: 'failed', message: (error as Error | null)?.message || unknown };
  }
}

/** Asks the browser for permission to write to a file that was opened in it. */
export async function requestWritePermission(
  handle: WritableHandle,
): Promise<'granted' | 'denied' | 'unavailable'> {
  if (!handle.requestPermission) return 'unavailable';
  const answer = await handle.requestPermission({ mode: 'readwrite' }).catch(() => 'denied');
  return answer === 'granted' ? 'granted' : 'denied';
}
