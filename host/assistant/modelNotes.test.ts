/*
 * Runs the notes against real files in a test user folder, with the date held still and moved by
 * hand. Results are read partly through the module and partly from the stored file, which also
 * shows what the module no longer reports.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ModelAttempt } from '../../common/bridge/assistantTypes';
import { testUserFolder } from '../testing/testPlatform';
import * as notes from './modelNotes';

const DAY = 24 * 3_600_000;
let folder: string;

beforeEach(() => {
  // Only the date is faked; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-05-01T10:00:00Z') });
  folder = join(testUserFolder(), '.zorvik', 'vedodive');
  // The log test writes its file before the module has had a chance to create the folder.
  mkdirSync(join(folder, 'logs'), { recursive: true });
});
afterEach(() => void vi.useRealTimers());

const attempt = (outcome: ModelAttempt['outcome'], error?: string): ModelAttempt => ({
  model: 'a/b',
  outcome,
  error,
  requests: 1,
  ms: 5,
});
const stored = () => JSON.parse(readFileSync(join(folder, 'llm-models.json'), 'utf8')).models['a/b'];

test('notes lapse after their time, and a damaged file starts anew', () => {
  // JSON that breaks off reads as no notes, and the first note then replaces the file.
  writeFileSync(join(folder, 'llm-models.json'), '{"models": ');
  const read = () => [notes.busyReason('a/b'), notes.unavailableReason('a/b'), notes.startingRungOf('a/b')];
  notes.noteBusy('a/b', 'rate-limited');
  notes.noteUnavailable('a/b', 'blocked');
  notes.noteStartingRung('a/b', 0);
  // Rung 0 is a real value and must not be mistaken for a missing one.
  expect(read()).toEqual(['rate-limited', 'blocked', 0]);
  // Exactly at the end of the ten minutes a model no longer counts as busy.
  vi.setSystemTime(Date.now() + 10 * 60_000);
  expect(read()).toEqual([undefined, 'blocked', 0]);
  vi.setSystemTime(Date.now() + 14 * DAY);
  expect(read()).toEqual([undefined, undefined, undefined]);
});

test('a turn counts its outcomes; an answer or a new key ends a refusal', () => {
  notes.noteUnavailable('a/b', 'blocked');
  // The cancelled attempt raises the turns alone: three turns, but one failure and one truncation.
  notes.noteTurn('a/b', [attempt('error', 'no'), attempt('cancelled'), attempt('truncated')]);
  expect(stored()).toMatchObject({ turns: 3, failed: 1, truncated: 1, answered: 0, unavailable: 'blocked' });
  notes.noteTurn('a/b', [attempt('error', 'no'), attempt('answered')]);
  expect(stored()).toMatchObject({ turns: 5, failed: 2, answered: 1, lastOutcome: 'answered' });
  // The last attempt had no error, and JSON leaves out undefined values, so the earlier error text
  // is gone from the file.
  expect(stored()).not.toHaveProperty('lastError');
  expect(notes.unavailableReason('a/b')).toBeUndefined();

  // Noted again, because the answer above has already ended the first refusal.
  notes.noteUnavailable('a/b', 'blocked');
  notes.forgetRefusals();
  expect(notes.unavailableReason('a/b')).toBeUndefined();
});

test('the log is put aside once it has passed 1 MiB', () => {
  const log = join(folder, 'logs', 'llm-turns.jsonl');
  // With the line break this is exactly 1,048,576 bytes, which is not yet past the limit. The
  // first turn is therefore appended, and only the second finds the file too large.
  writeFileSync(log, `${'x'.repeat(1_048_575)}\n`);
  notes.noteTurn('a/b', [attempt('answered')]);
  expect(existsSync(`${log}.old`)).toBe(false);
  notes.noteTurn('c', [attempt('answered')]);
  expect(readFileSync(`${log}.old`).length).toBeGreaterThan(1_048_576);
  // Parsing the whole file as one value also proves that the new log holds a single line.
  expect(JSON.parse(readFileSync(log, 'utf8'))).toMatchObject({
    at: '2030-05-01T10:00:00.000Z',
    requested: 'c',
    attempts: [{ model: 'a/b' }],
  });
});
