import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../store/modelStore';

/** The page shows one dialog at a time, and a new one would end the one that is open. */
export function appDialogClosed(): Promise<void> {
  if (!useModelStore.getState().appDialog) return Promise.resolve();
  return new Promise((resolve) => {
    const end = useModelStore.subscribe(({ appDialog }) => {
      if (appDialog) return;
      end();
      resolve();
    });
  });
}

let last: Promise<unknown> = Promise.resolve();

/** Starts once everything told before has ended and no dialog is open. */
export function inDialogTurn(tell: () => unknown): void {
  last = last
    .then(appDialogClosed)
    .then(tell)
    .catch((error) => console.error('[open] notice failed', error));
}

/** A notice that waits for its turn. */
export function noticeInTurn(title: string, message: string): void {
  inDialogTurn(() => useModelStore.getState().showNotice(title, message));
}

/** So long a model that was read may take to replace the open one. */
const PLACING_TIME = 2000;

/** Whether the page goes on to work with a model that was just read: some are only read for their networks. */
export function modelPutInPlace({ id }: Model): Promise<boolean> {
  const isOpen = () => useModelStore.getState().model.id === id;
  return new Promise((resolve) => {
    const end = (placed: boolean) => {
      clearTimeout(timer);
      stop();
      resolve(placed);
    };
    const timer = setTimeout(() => end(isOpen()), PLACING_TIME);
    const stop = useModelStore.subscribe(() => {
      if (isOpen()) end(true);
    });
    if (isOpen()) end(true);
  });
}
