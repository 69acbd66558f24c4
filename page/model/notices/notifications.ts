import { logMessage } from './messageLog';

/** A short notice to the user that stops nothing. */
export interface Notification {
  /** A notice replaces the one shown with the same id. */
  id?: string;
  intent: 'info' | 'success' | 'warning' | 'error';
  title: string;
  /** A text, or content that the page can draw. */
  body?: unknown;
  /** Milliseconds; without a time above 0 the notice stays until it is dismissed. */
  timeout?: number;
  /** Where the notice comes from, as the message log shows it. */
  source?: string;
  /** Goes to the message log only. */
  logOnly?: boolean;
}

/** Tells what a data file held, until an analysis of it is set up. */
export const DATA_OPENED_NOTE = 'data-opened';

/** Tells what the last edit made of tables that somebody has filled. */
export const KEPT_GRIDS_NOTE = 'kept-grids';

export type ShownNotification = Notification & { id: string };

let shown: readonly ShownNotification[] = [];
let numbered = 0;
const timers = new Map<string, ReturnType<typeof setTimeout>>();
const listeners = new Set<() => void>();

/** Logs and shows a notice; answers its id. */
export function notify(notice: Notification): string {
  const id = notice.id ?? `note-${++numbered}`;
  logMessage({ ...notice, id });
  if (notice.logOnly) return id;
  stopTimer(id);
  if (notice.timeout && notice.timeout > 0)
    timers.set(
      id,
      setTimeout(() => dismissNote(id), notice.timeout),
    );
  change([...shown.filter((each) => each.id !== id), { ...notice, id }]);
  return id;
}

export function dismissNote(id: string): void {
  stopTimer(id);
  if (shown.some((each) => each.id === id)) change(shown.filter((each) => each.id !== id));
}

export function dismissAllNotes(): void {
  if (!shown.length && !timers.size) return;
  for (const id of [...timers.keys()]) stopTimer(id);
  change([]);
}

/** The notices on the screen, the oldest first. */
export function shownNotes(): readonly ShownNotification[] {
  return shown;
}

/** Calls back when the notices on the screen change; the answer ends that. */
export function subscribeNotes(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function stopTimer(id: string) {
  clearTimeout(timers.get(id));
  timers.delete(id);
}

function change(next: readonly ShownNotification[]) {
  shown = next;
  for (const listener of [...listeners]) listener();
}
