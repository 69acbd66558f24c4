/*
 * Checks the ground the application stands on: engine, file dialogs, failed writes, closing and
 * recovery after a crash. The first four tests share one application and run in order, each taking
 * the model as the one before left it. The fourth ends that application, so a test that needs it
 * must come earlier; the last one starts its own.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import {
  answerUnsaved,
  changeModel,
  engineIsReady,
  fileTitle,
  modelText,
  noticeShows,
  pressOpen,
  pressSaveAs,
} from './groundPage';

let application: Application;

beforeAll(async () => {
  application = await startApplication();
});

test('starts with an engine that answers', async () => {
  await engineIsReady(application);
  const answer = await application.page.evaluate(() => window.desktop!.engine.request('version').promise);
  expect(answer).toMatchObject({ answer: { status: 'success', threads: 2 } });
});

test('a model is saved by keyboard and opened by mouse', async () => {
  const { page, dialogs, documents } = application;
  // Letters beyond ASCII show that the file is written as UTF-8 and read back unchanged.
  const text = '{"name": "Hafenbrücke 橋"}';
  await changeModel(application, text);
  await pressSaveAs(application);
  // Waits until the file dialog is there; keys sent earlier would go to the page.
  await dialogs.texts('Save');
  // Typed without an extension, yet the file is expected as 'Harbour.cmpx': it has to be added on
  // saving.
  await page.keyboard.type('Harbour');
  await page.keyboard.press('Enter');
  await noticeShows(application, 'Harbour.cmpx');
  expect(readFileSync(join(documents, 'Harbour.cmpx'), 'utf8')).toBe(text);
  expect(await fileTitle(application)).not.toContain('•');

  writeFileSync(join(documents, 'Bridge.cmpx'), '{"name": "Bridge"}');
  await pressOpen(application);
  await dialogs.click('Bridge.cmpx', 2);
  await noticeShows(application, 'Bridge.cmpx');
  expect(await modelText(application)).toBe('{"name": "Bridge"}');
});

test('a write that fails is told, and the model stays unsaved as it was', async () => {
  const { page, dialogs } = application;
  await changeModel(application, 'only here');
  await pressSaveAs(application);
  await dialogs.texts('Save');
  // Selects the suggested name so that the long one replaces it.
  await page.keyboard.press('Control+a');
  // Longer than any file system takes.
  await page.keyboard.insertText('x'.repeat(300));
  await page.keyboard.press('Enter');
  await noticeShows(application, 'name too long');
  // A failed write must neither lose the text nor clear the mark of unsaved changes.
  expect(await modelText(application)).toBe('only here');
  expect(await fileTitle(application)).toContain('•');
});

test('the window closes with unsaved changes only when the user agrees', async () => {
  await changeModel(application, 'not saved');
  await application.closeWindow();
  await answerUnsaved(application, 'Cancel');
  expect(await modelText(application)).toBe('not saved');

  await application.closeWindow();
  await answerUnsaved(application, 'Close without saving');
  // The exit code has to be 0: the process ended in the ordinary way.
  expect(await application.ended).toBe(0);
});

test('after a crash the next start finds the data of the last', async () => {
  const crashed = await startApplication();
  mkdirSync(join(crashed.documents, 'Ports'));
  writeFileSync(join(crashed.documents, 'Ports', 'Harbour.cmpx'), 'harbour');
  await pressOpen(crashed);
  await crashed.dialogs.click('Ports', 2);
  await crashed.dialogs.click('Harbour.cmpx', 2);
  await noticeShows(crashed, 'Harbour.cmpx');
  // Killed, so nothing can be written on the way out. What the next start knows was stored before.
  await crashed.kill();

  const next = await crashed.startAgain();
  await engineIsReady(next);
  await pressOpen(next);
  // This time 'Ports' is not entered first: the dialog has to open in the folder of the last file.
  await next.dialogs.click('Harbour.cmpx', 2);
  await noticeShows(next, 'Harbour.cmpx');
  expect(await modelText(next)).toBe('harbour');
});
