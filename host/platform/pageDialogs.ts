/*
 * Asks the user for paths and answers by sending a question over the page's channel and waiting
 * for the reply. While a dialog is drawn, the page can look through folders with the requests
 * registered here. The path dialogs share `askForPath`, which gets its first folder and offered
 * name from `startOf`. A chosen folder goes into the platform state, where the next dialog without
 * a default path finds it.
 */
import { basename, dirname, resolve } from 'node:path';
import { appPaths } from './appPaths';
import type { FileQuestion, MessageQuestion } from './dialogTypes';
import { dialogPlaces, findPath, isFolderInReach, listFolder, makeFolder } from './folderView';
import type { OpenDialogOptions, PageLoad, Platform } from './index';
import type { PageChannels } from './pageChannels';
import { keepPlatformState, readPlatformState } from './platformState';

type Dialogs = Pick<Platform, 'showOpenDialog' | 'showSaveDialog' | 'showFolderDialog' | 'showMessageBox'>;

const TEXTS = {
  open: { title: 'Open', buttonLabel: 'Open' },
  save: { title: 'Save as', buttonLabel: 'Save' },
  folder: { title: 'Choose a folder', buttonLabel: 'Choose folder' },
};

/** Dialogs that the layer's own script draws in the window. */
export function pageDialogs(channels: PageChannels): Dialogs {
  channels.onRequest('platform:listFolder', (path: string) => listFolder(path));
  channels.onRequest('platform:findPath', ({ folder, text }: { folder: string; text: string }) =>
    findPath(folder, text),
  );
  channels.onRequest('platform:makeFolder', ({ folder, name }: { folder: string; name: string }) =>
    makeFolder(folder, name),
  );

  async function askForPath(kind: FileQuestion['kind'], options: OpenDialogOptions, page?: PageLoad) {
    const { start, name } = await startOf(options.defaultPath);
    const question: FileQuestion = {
      kind,
      title: options.title || TEXTS[kind].title,
      buttonLabel: options.buttonLabel || TEXTS[kind].buttonLabel,
      filters: options.filters ?? [],
      places: await dialogPlaces(),
      start,
      name: kind === 'save' ? name : '',
    };
    const path = await channels.ask<string | null>('platform:fileDialog', question, page);
    // A file "/a/b/c.txt" keeps "/a/b"; a chosen folder "/a/b" is kept itself. A cancelled dialog
    // leaves the last folder as it was.
    if (path) keepPlatformState({ folder: kind === 'folder' ? path : dirname(path) });
    return path ?? null;
  }

  return {
    showOpenDialog: (options = {}, page) => askForPath('open', options, page),
    showSaveDialog: (options = {}, page) => askForPath('save', options, page),
    showFolderDialog: (options = {}, page) => askForPath('folder', options, page),
    async showMessageBox({ type = 'info', title = '', buttons = ['OK'], ...rest }, page) {
      // With the buttons "No" and "Yes" the default is 1 and cancel is 0; with "OK" alone both are
      // 0.
      const { defaultButton = buttons.length - 1, cancelButton = 0, message, detail } = rest;
      const question: MessageQuestion = {
        type,
        title,
        message,
        detail,
        buttons,
        defaultButton,
        cancelButton,
      };
      // `??` and not `||`, since 0 is the index of a real button.
      return (await channels.ask<number>('platform:messageBox', question, page)) ?? cancelButton;
    },
  };
}

/** The folder to start in, the first that can be looked into, and the name offered. */
async function startOf(defaultPath: string | undefined) {
  const { documents, home } = appPaths();
  let name = '';
  const wanted = [readPlatformState().folder, documents, home];
  if (defaultPath) {
    const path = resolve(defaultPath);
    // The folder around it first: where that does not answer, the path would not either.
    const folder = (await isFolderInReach(dirname(path))) && (await isFolderInReach(path));
    // For "/docs/plan.txt" the name is "plan.txt" and "/docs" is tried first. The name stays even
    // when that folder cannot be listed and another one is shown.
    name = folder ? '' : basename(path);
    wanted.unshift(folder ? path : dirname(path));
  }
  for (const folder of wanted) {
    if (!folder || !(await isFolderInReach(folder))) continue;
    // A folder in reach may still refuse to be listed; then the next one has its turn.
    const start = await listFolder(folder).catch(() => undefined);
    if (start) return { start, name };
  }
  return { start: await listFolder(resolve('/')), name };
}
