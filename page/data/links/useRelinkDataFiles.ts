import { useEffect } from 'react';
import { unreadLinkedTables } from '../../model/dataTables/linkedFiles';
import { useModelStore } from '../../model/store/modelStore';
import { readAllLinkedTables } from './linkedTables';

/** Reads linked data files after a model was opened, and looks for them anew when it was saved elsewhere. */
export function useRelinkDataFiles(): void {
  const unread = useModelStore((state) =>
    unreadLinkedTables(state)
      .map(({ id }) => id)
      .join(','),
  );
  const path = useModelStore(({ saveTarget }) => (saveTarget?.kind === 'desktop' ? saveTarget.path : ''));
  const opening = useModelStore((state) => state.opening);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each model has its own files, and a relative link is told from the model's
  useEffect(() => {
    if (unread) void readAllLinkedTables();
  }, [unread, path, opening]);
}

/** Draws nothing; it stands in the frame of the workbench. */
export function DataFileLinks() {
  useRelinkDataFiles();
  return null;
}
