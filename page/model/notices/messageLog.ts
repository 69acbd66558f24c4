import type { Notification } from './notifications';

/** One line of the message log. */
export interface MessageLogEntry {
  /** The notice's id. */
  key: string;
  /** When it was last logged, in milliseconds since the epoch. */
  at: number;
  intent: Notification['intent'];
  title: string;
  source: string;
  /** The name of the model that was open. */
  model: string;
  text: string;
  /** How often it was logged. */
  count: number;
}

const MOST_ENTRIES = 500;

/** The source of a notice without one, by how its id begins. */
const SOURCES: [starts: string[], source: string][] = [
  [['dbn', 'shared-hubs', 'combined'], 'Dynamic networks'],
  [['calc', 'case-calc', 'stage'], 'Calculation'],
  [['precision', 'refine', 'sharpen', 'accuracy'], 'Run to precision'],
  [['archive'], 'Particle sets'],
  [['file', 'save', 'open', 'load'], 'File'],
  [['library'], 'Library'],
];

let entries: readonly MessageLogEntry[] = [];
let seenAt = 0;
let modelName = '';
let openHandler: (() => void) | null = null;
const listeners = new Set<() => void>();

/** The newest first. */
export function messageLog(): readonly MessageLogEntry[] {
  return entries;
}

/** Calls back after every change; the answer ends that. */
export function subscribeMessageLog(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Puts a notice at the top, where it replaces the entry with its id. */
export function logMessage({ id, intent, title, body, source }: Notification & { id: string }): void {
  const previous = entries.find(({ key }) => key === id);
  const entry: MessageLogEntry = {
    key: id,
    at: Date.now(),
    intent,
    title,
    source: source ?? messageSourceFromId(id),
    model: modelName,
    text: plainText(body).trim(),
    count: (previous?.count ?? 0) + 1,
  };
  change([entry, ...entries.filter((each) => each !== previous)].slice(0, MOST_ENTRIES));
}

export function clearMessageLog(): void {
  seenAt = 0;
  change([]);
}

/** The warnings and errors since the log was last seen. */
export function unreadMessageCount(): number {
  return entries.filter(({ intent, at }) => at > seenAt && (intent === 'warning' || intent === 'error'))
    .length;
}

export function markMessagesSeen(): void {
  seenAt = Date.now();
  change(entries);
}

export function messageLogTsv(lines: readonly MessageLogEntry[] = entries): string {
  const fields = lines.map(({ at, intent, source, model, title, text }) => [
    new Date(at).toLocaleTimeString('en-GB'),
    intent,
    source,
    model,
    title,
    text,
  ]);
  return [['Time', 'Kind', 'Source', 'Model', 'Title', 'Text'], ...fields]
    .map((line) => line.map((field) => field.replace(/[\t\r\n]+/g, ' ')).join('\t'))
    .join('\n');
}

/** The model's name in later entries. */
export function setMessageLogModel(name: string): void {
  modelName = name;
}

/** What "Details in Messages" does. */
export function setOpenMessagesHandler(handler: (() => void) | null): void {
  openHandler = handler;
}

export function openMessages(): void {
  openHandler?.();
}

function messageSourceFromId(id: string): string {
  return SOURCES.find(([starts]) => starts.some((start) => id.startsWith(start)))?.[1] ?? 'App';
}

function change(next: readonly MessageLogEntry[]) {
  entries = next;
  for (const listener of [...listeners]) listener();
}

/** The words of a text or of drawn content. */
function plainText(body: unknown): string {
  if (typeof body === 'string' || typeof body === 'number') return String(body);
  if (Array.isArray(body)) return body.map(plainText).join('');
  const content = body as { props?: { children?: unknown } } | null | undefined;
  return content && typeof content === 'object' ? plainText(content.props?.children) : '';
}
