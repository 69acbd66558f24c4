import { chooseFile } from './browserFiles';

/** Lets the user choose a text file, for example of ".csv,text/csv"; null when there is none to read. */
export async function pickTextFile(accept: string): Promise<{ name: string; text: string } | null> {
  const file = await chooseFile(accept);
  if (!file) return null;
  try {
    return { name: file.name, text: await file.text() };
  } catch (error) {
    console.error('[open text] failed:', error);
    return null;
  }
}
