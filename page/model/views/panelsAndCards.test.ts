/*
 * Checks how sections and model cards move between window and pinned card, and how the colour
 * painter starts. Actions are called on one early snapshot of the store, since they read the
 * current state themselves, but each result needs a fresh getState().
 */
import { expect, test } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

const place = { x: 10, y: 20 };

test('a window becomes a pinned card in its place, and a window again', () => {
  const store = linkedStore();
  const state = store.getState();
  state.selectNode('rain');
  state.openFloatingSection('npt', place);
  state.pinSection('npt');
  // Gives the same key, npt:weather:rain, so the list still holds one card; with the node named,
  // neither the window nor the positions are touched.
  state.pinSection('npt', 'rain');
  const key = 'npt:weather:rain';
  expect(store.getState()).toMatchObject({
    nptFloating: false,
    pinnedCards: [{ key, kind: 'npt', networkId: 'weather', nodeId: 'rain' }],
    cardPositions: { [key]: place },
  });
  // The card moves from 10, 20 to 1, 2, and unpinning hands that newer place to the window.
  state.setCardPosition(key, { x: 1, y: 2 });
  state.unpinCard(key);
  expect(store.getState()).toMatchObject({
    nptFloating: true,
    pinnedCards: [],
    cardPositions: { npt: { x: 1, y: 2 } },
  });
  state.toggleNptFloating();
  expect(store.getState().nptFloating).toBe(false);
});

test('a card of the model view is pinned and opened again the same way', () => {
  const store = linkedStore();
  const state = store.getState();
  state.openModelPopup('network');
  state.setCardPosition('network', place);
  state.pinModelCard('network');
  const key = 'mc:network:weather';
  expect(store.getState()).toMatchObject({ modelPopups: [], cardPositions: { [key]: place } });
  state.unpinModelCard(key);
  // Unpinning has opened the popup already, so its name must not appear twice.
  state.openModelPopup('network');
  expect(store.getState()).toMatchObject({ modelPopups: ['network'], pinnedModelCards: [] });
});

test('the painter starts with the selected colour, else with the one copied last', () => {
  const store = linkedStore();
  const state = store.getState();
  // With nothing selected and nothing copied, the painter stays off.
  state.toggleFormatPainter();
  expect(store.getState().colourPainting).toBe(false);
  state.setNodeBg(['wet'], '#123456');
  state.selectNode('wet');
  state.toggleFormatPainter();
  expect(store.getState()).toMatchObject({ colourPainting: true, colourClipboard: '#123456' });
  state.toggleFormatPainter();
  state.selectNode(null);
  state.toggleFormatPainter();
  expect(store.getState()).toMatchObject({ colourPainting: true, colourClipboard: '#123456' });
});
