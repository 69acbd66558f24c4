import { readFile, stat } from 'node:fs/promises';
import { writeFileWhole } from '../files/writeFileWhole';

/** The remembered Java runtime, while its executable is still the one that qualified. */
export async function cachedJava(file: string): Promise<string | null> {
  try {
    const { path, size, changed } = JSON.parse(await readFile(file, 'utf8'));
    const now = await stat(path);
    return now.isFile() && now.size === size && now.mtimeMs === changed ? path : null;
  } catch {
    return null;
  }
}

/** Spares later launches a run of every runtime they find. A failure only costs that time again. */
export async function rememberJava(file: string, path: string): Promise<void> {
  try {
    const { size, mtimeMs } = await stat(path);
    await writeFileWhole(file, JSON.stringify({ path, size, changed: mtimeMs }));
  } catch {}
}
