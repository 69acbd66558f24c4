import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { appPaths, type PlatformOptions, startPlatform } from '../platform/index';

/**
 * Asks the user one question about an AI app, in a small window of its own: the modeller need not run.
 * The question comes as a line of JSON over standard input, {"title", "message", "detail"}; the answer is printed as
 * {"answer": "later" | "refuse" | "allow"}. The window closes when standard input ends, since nobody waits any more.
 * Where no window can open, the program ends with a failure.
 */
export const QUESTION_SWITCH = '--mcp-question';

/** The first has the focus, and is what Enter, Escape and closing mean: no key pressed by chance allows anything. */
const BUTTONS = ['Not now', 'Don’t allow', 'Allow'];
const ANSWERS = ['later', 'refuse', 'allow'];
const WINDOW = { width: 480, height: 280, background: '#3A60C4' };
const PAGE = '<!doctype html><html lang="en"><meta charset="utf-8"><title>AI apps</title>';

export async function answerAgentQuestion(options: Pick<PlatformOptions, 'name' | 'bridgeScript'>) {
  const asker = createInterface({ input: process.stdin });
  const left = new Promise<void>((settle) => asker.once('close', settle));
  const line = new Promise<string>((settle) => asker.once('line', settle));
  const { title, message, detail } = JSON.parse(await Promise.race([line, left.then(() => '')]));
  const folder = mkdtempSync(join(appPaths().temporary, 'modeller-question-'));
  try {
    writeFileSync(join(folder, 'index.html'), PAGE);
    // Standard output is for the answer alone.
    const platform = await startPlatform({ ...options, page: { folder }, log: console.error });
    const window = platform.kind === 'window' && (await platform.openWindow(WINDOW));
    // It may have turned out only now that there is no display.
    if (!window || platform.kind !== 'window') throw new Error('No window can be opened for the question.');
    const box = { type: 'question', title, message, detail, buttons: BUTTONS } as const;
    const pressed = await Promise.race([
      platform.showMessageBox({ ...box, defaultButton: 0, cancelButton: 0 }),
      Promise.race([platform.ended, left]).then(() => 0),
    ]);
    console.log(JSON.stringify({ answer: ANSWERS[pressed] }));
    platform.end();
    await platform.ended;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
