/*
 * Plays a series of calculations through the store and checks which warning notes are on show
 * after each.
 */
import { expect, test } from 'vitest';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { watchCalculations } from './calcNotices';

test('warnings go with the next calculation without them, and closed ones come back only after one', () => {
  const stop = watchCalculations();
  // Stands for one calculation that ends with these warnings, or with none, and answers the texts
  // then shown.
  const shownAfter = (...warnings: string[]) => {
    useModelStore.getState().setCalcWarnings(warnings);
    return shownNotes().map(({ body }) => body);
  };
  expect(shownAfter('Rough.')).toEqual(['Rough.']);
  expect(shownAfter('Rough.')).toEqual(['Rough.']);
  dismissAllNotes();
  // The same text for the same model was closed by the user, so it isn't shown again, whereas a
  // different text is.
  expect(shownAfter('Rough.')).toEqual([]);
  expect(shownAfter('Rougher.')).toEqual(['Rougher.']);
  dismissAllNotes();
  // A calculation without warnings makes the watcher forget what was known, so the same text
  // appears once more.
  shownAfter();
  expect(shownAfter('Rougher.')).toEqual(['Rougher.']);
  expect(shownAfter()).toEqual([]);
  stop();
});
