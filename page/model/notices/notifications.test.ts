/*
 * Sends notices through notify and looks at both places they reach, the screen and the message
 * log. What is shown outlasts a test, so both are emptied before each one, on a fake clock that
 * moves only when the test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  clearMessageLog,
  markMessagesSeen,
  messageLog,
  messageLogTsv,
  setMessageLogModel,
  unreadMessageCount,
} from './messageLog';
import { dismissAllNotes, notify, shownNotes } from './notifications';

beforeEach(() => {
  vi.useFakeTimers();
  clearMessageLog();
  dismissAllNotes();
});
afterEach(() => {
  vi.useRealTimers();
});

const shown = () => shownNotes().map(({ title }) => title);

test('a notice replaces the one with its id, on the screen and in the log', () => {
  notify({ id: 'calc-error', intent: 'error', title: 'First', timeout: 1000 });
  notify({ id: 'save', intent: 'success', title: 'Saved', timeout: -1 });
  vi.advanceTimersByTime(900);
  notify({ id: 'calc-error', intent: 'error', title: 'Second', timeout: 1000 });
  notify({ intent: 'info', title: 'For the log', logOnly: true });
  expect(shown()).toEqual(['Saved', 'Second']);
  expect(messageLog().map(({ source, title, count }) => [source, title, count])).toEqual([
    ['App', 'For the log', 1],
    ['Calculation', 'Second', 2],
    ['File', 'Saved', 1],
  ]);
  // The second notice is due at 900 + 1000 = 1900. Had the first one's timer lived on, it would
  // have dismissed this id at 1000, before the check at 1800.
  vi.advanceTimersByTime(900);
  expect(shown()).toEqual(['Saved', 'Second']);
  vi.advanceTimersByTime(100);
  expect(shown()).toEqual(['Saved']);
});

test('warnings and errors since the log was seen count as unread', () => {
  notify({ intent: 'warning', title: 'Before' });
  // The steps give the warning, the look at the log and the error different times: 0, 1 and 2.
  vi.advanceTimersByTime(1);
  markMessagesSeen();
  vi.advanceTimersByTime(1);
  notify({ intent: 'error', title: 'After' });
  notify({ intent: 'info', title: 'News' });
  expect(unreadMessageCount()).toBe(1);
});

test('the log copies as a table, drawn content as its words', () => {
  setMessageLogModel('Dam.cmpx');
  // The line break here and the tab in the title come out as spaces, which keeps the notice in one
  // row; false adds no word.
  const body = ['Line\none ', { props: { children: ['of ', 2, false] } }];
  notify({ intent: 'info', title: 'A\tB', body, source: 'Here' });
  const [head, line] = messageLogTsv().split('\n');
  expect(head).toBe('Time\tKind\tSource\tModel\tTitle\tText');
  expect(line).toMatch(/^\d\d:\d\d:\d\d\tinfo\tHere\tDam\.cmpx\tA B\tLine one of 2$/);
});
