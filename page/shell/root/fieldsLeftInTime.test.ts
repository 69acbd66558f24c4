/*
 * Checks which changes of the store make the focused field lose the keyboard. A stub document
 * stands in for the page, with one object that passes for a text input and counts its blur calls.
 * Each case starts from the same place, makes its changes in one go and counts after a microtask.
 */
import { expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { leaveFieldsInTime } from './fieldsLeftInTime';

const { selectNode, setWorkspace, renameNode, setModel } = useModelStore.getState();
const activeElement = {
  tagName: 'INPUT',
  type: 'text',
  matches: () => false,
  closest: () => null,
  blur: vi.fn(),
};
vi.stubGlobal('document', { activeElement });
leaveFieldsInTime();

test.each<[string, (() => unknown)[], boolean]>([
  ['another node is selected', [() => selectNode('wet')], true],
  ['another page shows', [() => renameNode('wet', 'Wet'), () => setWorkspace('data')], true],
  [
    'a tool selects a node and puts the other one back',
    [() => selectNode('wet'), () => selectNode('rain')],
    false,
  ],
  ['only the model changes', [() => renameNode('wet', 'Wet')], false],
  ['another model is opened', [() => setModel(linkedModel({ id: 'other' }), {})], false],
])(
  'the field with the keyboard is left in time, if needed, when %s by itself',
  async (_, changes, isLeft) => {
    setModel(linkedModel({ id: 'model' }), {});
    useModelStore.setState({ activeNetworkId: 'weather', workspace: 'network' });
    selectNode('rain');
    // The setup changes the store too. Its queued check has to run before the mock is cleared, or
    // its blur could count for the case.
    await Promise.resolve();
    activeElement.blur.mockClear();
    for (const change of changes) change();
    await Promise.resolve();
    expect(activeElement.blur).toHaveBeenCalledTimes(Number(isLeft));
  },
);
