import { useCallback } from 'react';
import { type DraftPlace, draftAt } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';

/** `useState` for what the model can't take yet: it is there again when the place is shown the next time. */
export function useDraft<Value>({
  table,
  network,
  node,
  field,
}: DraftPlace): [value: Value | undefined, setValue: (value: Value | undefined) => void] {
  const value = useModelStore(({ drafts }) => draftAt(drafts, { table, network, node, field }));
  const setValue = useCallback(
    (next: Value | undefined) => useModelStore.getState().setDraft({ table, network, node, field }, next),
    [table, network, node, field],
  );
  return [value as Value | undefined, setValue];
}
