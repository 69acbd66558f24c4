import { expect } from 'vitest';
import { type Application, until } from './application';

/** All that the tests know of the page's looks. */

export const engineText = ({ page }: Application) => page.getByText(/^The engine is /).innerText();

export const engineIsReady = (application: Application) =>
  until('the page shows a ready engine', async () =>
    (await engineText(application)).startsWith('The engine is ready'),
  );

export const pressOpen = ({ page }: Application) => page.getByRole('button', { name: 'Open' }).click();
export const pressSaveAs = ({ page }: Application) => page.getByRole('button', { name: 'Save as' }).click();

const modelField = ({ page }: Application) => page.getByLabel('Text of the model');
export const modelText = (application: Application) => modelField(application).inputValue();
export const changeModel = (application: Application, text: string) => modelField(application).fill(text);

/** The file's name, with a mark before it while changes are unsaved. */
export const fileTitle = ({ page }: Application) => page.locator('header').innerText();

/** Waits for what the page tells about the last file. */
export const noticeShows = ({ page }: Application, text: string) =>
  expect.poll(() => page.getByRole('status').innerText()).toContain(text);

/** Answers the question about unsaved changes. */
export const answerUnsaved = ({ page }: Application, answer: string) =>
  page.getByRole('dialog').getByRole('button', { name: answer }).click();
