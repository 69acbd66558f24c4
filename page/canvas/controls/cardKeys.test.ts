/*
 * Checks through the model store how storeKeyMove groups moves by key into undo steps, with fake
 * timers in place of waiting.
 */
import { expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { storeKeyMove } from './cardKeys';

test('moves by key that follow one another quickly are one step to undo', () => {
  vi.useFakeTimers();
  const node = { id: 'a', name: 'A', configuration: { type: 'Boolean' as const } };
  const model = { id: 'M', networks: [{ id: 'net', name: 'Net', nodes: [node], links: [] }], dataSets: [] };
  useModelStore.setState({ model, activeNetworkId: 'net', past: [] });
  const moveTo = (x: number) =>
    storeKeyMove(() => useModelStore.getState().setCanvasPositions({ a: { x, y: 0 } }));
  const steps = () => useModelStore.getState().past.length;
  for (const x of [5, 10, 15]) moveTo(x);
  expect(steps()).toBe(1);
  vi.advanceTimersByTime(5000);
  moveTo(20);
  useModelStore.getState().renameNetwork('net', 'Other');
  moveTo(25);
  // The three quick moves count one, the move after the pause two, the renaming three. The last
  // move is quick too, but the model is no longer the one the move before left, so it counts four.
  expect(steps()).toBe(4);
  vi.useRealTimers();
});
