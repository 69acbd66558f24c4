import { afterAll, vi } from 'vitest';
import { dismissAllNotes } from '../../notices/notifications';
import { useModelStore } from '../modelStore';
import { startState } from '../storeState';

// Files that share their modules begin as in a fresh window.
useModelStore.setState(startState());
dismissAllNotes();

afterAll(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
