/*
 * Runs the reveal against the real store with few and with many hidden nodes, answers its dialog
 * as a user would, and compares the number returned with the nodes still hidden.
 */
import { expect, test } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { revealWorkingNodes } from './revealAndConvert';

const { getState, setState } = useModelStore;

function openWithHidden(count: number) {
  const nodes = Array.from({ length: count }, (_, i) => ({
    id: `n${i}`,
    name: `Node ${i}`,
    configuration: { type: 'Boolean' as const },
    graphics: { visible: false },
  }));
  setState({
    activeNetworkId: 'net',
    model: { networks: [{ id: 'net', name: 'Net', nodes, links: [] }], dataSets: [] },
  });
}
const stillHidden = () =>
  getState().model.networks[0].nodes.filter(({ graphics }) => graphics?.visible === false).length;

// An undefined answer means that no dialog may open; null is a dialog closed without a choice. Of
// 75 nodes, 'first' shows 40 and leaves 35 hidden.
test.each([
  { hidden: 60, answer: undefined, shown: 60 },
  { hidden: 75, answer: 'first', shown: 40 },
  { hidden: 75, answer: 'all', shown: 75 },
  { hidden: 75, answer: null, shown: 0 },
])('of $hidden hidden nodes $shown are shown after the answer $answer', async ({ hidden, answer, shown }) => {
  openWithHidden(hidden);
  // Not awaited yet: with a dialog open the promise settles only after closeAppDialog.
  const revealed = revealWorkingNodes('net', 'all');
  expect(getState().appDialog !== null).toBe(answer !== undefined);
  if (answer !== undefined) getState().closeAppDialog(answer);
  expect(await revealed).toBe(shown);
  expect(stillHidden()).toBe(hidden - shown);
});
