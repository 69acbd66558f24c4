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
  // biome-ignore lint/correctness/useExhaustiveDependencies: a relative link is told from the model's file
  useEffect(() => {
    if (unread) void readAllLinkedTables();
  }, [unread, path]);
}

/** Draws nothing; it stands in the frame of the workbench. */
export function DataFileLinks() {
  useRelinkDataFiles();
  return null;
}
