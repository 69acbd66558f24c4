/*
 * Plays one repair offer through the real store, from an open notice over the confirmation to the
 * closing message, and then checks that a model without dangling references raises no dialog.
 */
import { expect, test, vi } from 'vitest';
import { useModelStore } from '../store/modelStore';
import { linkedModel } from '../store/testing/storeFixture';
import { offerDanglingRepair } from './danglingRepairOffer';

const { getState, setState } = useModelStore;

test('the repair waits for an open dialog, and tells what is left', async () => {
  // The first link is repairable, as "weather!" without punctuation is the existing weather. The
  // second names a node that does not exist, so it has to be kept.
  const [link] = linkedModel().links!;
  const model = linkedModel({
    links: [
      { ...link, sourceNetwork: 'weather!' },
      { ...link, sourceNode: 'hail' },
    ],
  });
  setState({ model, past: [] });
  getState().showNotice('Opened');
  const offer = offerDanglingRepair(model);
  await Promise.resolve();
  expect(getState().appDialog?.title).toBe('Opened');

  getState().closeAppDialog();
  await vi.waitFor(() =>
    expect(getState().appDialog).toMatchObject({ kind: 'confirm', confirmLabel: 'Repair' }),
  );
  const { message } = getState().appDialog!;
  expect(message).toContain('This model refers to 2 network/node ids that no longer exist.');
  expect(message).toContain('  • “weather!” → weather');
  expect(message).toContain('  • Cross-network link into road.wet → “weather.hail”');

  getState().closeAppDialog(true);
  await offer;
  // Two references less one repaired leaves one. The single entry in past holds the model from
  // before, so one undo takes the repair back.
  expect(getState().appDialog?.message).toBe('1 reference repaired. 1 remain for you to review.');
  expect(getState().past).toMatchObject([{ model }]);

  getState().closeAppDialog();
  await offerDanglingRepair(linkedModel());
  expect(getState().appDialog).toBeNull();
});
