import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelAttempt } from '../../common/bridge/assistantTypes';
import { appPaths } from '../platform/index';
import { logTurn } from './turnLog';

/** What is remembered of a model that was asked. Times are ISO 8601. */
interface ModelNote {
  turns: number;
  answered: number;
  truncated: number;
  failed: number;
  /** Written for the readers of older files; never raised. */
  briefRecovered: number;
  lastOutcome?: ModelAttempt['outcome'];
  lastError?: string;
  updated?: string;
  /** The rung of the reasoning ladder on which the model last answered after stepping down. */
  startingRung?: number;
  rungSince?: string;
  /** Why the provider refused the model. */
  unavailable?: string;
  unavailableSince?: string;
  busy?: string;
  busyUntil?: string;
}

type Notes = Record<string, ModelNote>;

const RUNG_TTL_MS = 14 * 24 * 3_600_000;
const BUSY_MS = 10 * 60_000;
const NEW_NOTE: ModelNote = { turns: 0, answered: 0, truncated: 0, failed: 0, briefRecovered: 0 };
/** The count that an outcome raises, beside `turns`. */
const COUNTED = {
  answered: 'answered',
  truncated: 'truncated',
  timedOut: 'failed',
  error: 'failed',
} as const;

const folder = () => join(appPaths().home, '.zorvik', 'vedodive');
const notesFile = () => join(folder(), 'llm-models.json');

/** Records a finished turn in the notes of its models and in the log. */
export function noteTurn(requested: string, attempts: ModelAttempt[]): void {
  const at = new Date().toISOString();
  update((notes) => {
    for (const { model, outcome, error } of attempts) {
      const note: ModelNote = { ...NEW_NOTE, ...notes[model] };
      note.turns++;
      if (outcome !== 'cancelled') note[COUNTED[outcome]]++;
      if (outcome === 'answered') forgetRefusal(note);
      notes[model] = { ...note, lastOutcome: outcome, lastError: error, updated: at };
    }
  });
  logTurn(folder(), { at, requested, attempts });
}

export function noteBusy(model: string, words: string): void {
  merge(model, { busy: words, busyUntil: new Date(Date.now() + BUSY_MS).toISOString() });
}

export function noteUnavailable(model: string, reason: string): void {
  merge(model, { unavailable: reason, unavailableSince: new Date().toISOString() });
}

export function noteStartingRung(model: string, rung: number): void {
  merge(model, { startingRung: rung, rungSince: new Date().toISOString() });
}

/** What was refused to one key may be open to the next. */
export function forgetRefusals(): void {
  update((notes) => Object.values(notes).forEach(forgetRefusal));
}

export function startingRungOf(model: string): number | undefined {
  const note = load()[model];
  return isRecent(note?.rungSince) ? note?.startingRung : undefined;
}

export function unavailableReason(model: string): string | undefined {
  const note = load()[model];
  return isRecent(note?.unavailableSince) ? note?.unavailable : undefined;
}

export function busyReason(model: string): string | undefined {
  const note = load()[model];
  return Date.now() < Date.parse(note?.busyUntil ?? '') ? note?.busy : undefined;
}

const isRecent = (since = '') => Date.now() - Date.parse(since) < RUNG_TTL_MS;

function forgetRefusal(note: ModelNote) {
  delete note.unavailable;
  delete note.unavailableSince;
}

function merge(model: string, change: Partial<ModelNote>) {
  update((notes) => {
    notes[model] = { ...NEW_NOTE, ...notes[model], ...change };
  });
}

/** Read afresh each time: another run of the application writes the same file. */
function load(): Notes {
  try {
    const { models } = JSON.parse(readFileSync(notesFile(), 'utf8'));
    return models && typeof models === 'object' && !Array.isArray(models) ? models : {};
  } catch {
    return {};
  }
}

/** In one go, so that no other update of this process comes between. A change that cannot be written is lost. */
function update(change: (notes: Notes) => void) {
  try {
    const models = load();
    change(models);
    mkdirSync(folder(), { recursive: true });
    const temporary = `${notesFile()}.${process.pid}.tmp`;
    writeFileSync(temporary, JSON.stringify({ version: 1, models }, null, 1));
    renameSync(temporary, notesFile());
  } catch {
    // The notes only save time.
  }
}
