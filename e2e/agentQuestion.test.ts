import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';

/** Asks with no modeller open, as the server does that AI apps talk to. */
function ask() {
  const question = {
    title: 'May “Writer” use the modeller?',
    message: 'It could then change models.',
    detail: '/apps/writer',
  };
  return startApplication({ args: ['--mcp-question'], input: JSON.stringify(question) });
}

test.each<[how: string, act: (asked: Application) => Promise<unknown>, answer: string]>([
  ['Allow', ({ dialogs }) => dialogs.click('Allow'), 'allow'],
  ['Don’t allow', ({ dialogs }) => dialogs.click('Don’t allow'), 'refuse'],
  ['Enter', ({ page }) => page.keyboard.down('Enter'), 'later'],
  ['closing the window', (asked) => asked.closeWindow(), 'later'],
])('the question about an AI app, answered by %s', async (_, act, answer) => {
  const asked = await ask();
  expect(await asked.dialogs.texts('Allow')).toContain('/apps/writer');
  // The window goes with the answer, often before the act is known to have ended.
  await act(asked).catch(() => {});
  expect(await asked.ended).toBe(0);
  expect(asked.log).toContain(JSON.stringify({ answer }));
});
