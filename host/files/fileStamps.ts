import { stat } from 'node:fs/promises';

/** The files as they were when they were last read or written here. */
const stamps = new Map<string, string>();

export async function noteStamp(path: string): Promise<void> {
  const stamp = await stampOf(path);
  if (stamp) stamps.set(path, stamp);
}

/** Whether a save would destroy what another program or window has written. A file that is gone holds nothing. */
export async function isChangedByOthers(path: string): Promise<boolean> {
  const before = stamps.get(path);
  const now = before && (await stampOf(path));
  return Boolean(now && now !== before);
}

async function stampOf(path: string): Promise<string | undefined> {
  const found = await stat(path).catch(() => undefined);
  return found && `${found.mtimeMs} ${found.size}`;
}
