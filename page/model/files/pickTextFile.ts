import { textOfBytes } from '../../../common/files/textOfBytes';
import { chooseFile } from './browserFiles';

/** Lets the user choose a text file, for example of ".csv,text/csv"; null when there is none to read. */
export async function pickTextFile(accept: string): Promise<{ name: string; text: string } | null> {
  const file = await chooseFile(accept);
  if (!file) return null;
  try {
    return { name: file.name, text: textOfBytes(new Uint8Array(await file.arrayBuffer())) };
  } catch (error) {
    console.error('[open text] failed:', error);
    return null;
  }
}
