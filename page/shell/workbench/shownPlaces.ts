import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';
import type { Workspace } from '../../model/store/storeRecords';
import { CENTRE } from './workbenchPanes';

/** The workspace that shows: one without a view gives way to the network. */
export function useShownWorkspace(): Workspace {
  return useModelStore(({ workspace }) => (CENTRE[workspace] ? workspace : 'network'));
}

/** The working mode that shows: without a view of its analyses, a data analysis is an ordinary model. */
export function useShownMode(): 'build' | 'use' | 'analyse' {
  return useModelStore(({ usageMode, model }) => {
    const mode = usageModeOf(usageMode, model);
    return mode === 'analyse' && !CENTRE.analyses ? 'build' : mode;
  });
}
