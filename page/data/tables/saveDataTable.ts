import type { DataTable } from '../../../common/document/documentTypes';
import { saveDataTableAndRebuild } from '../../engine/constructs/rebuildFromTables';
import { withoutBlankSteps } from '../../model/document/timeTable';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';

/** Stores an edited table and builds the analyses that read it again; answers what to say of it. */
export async function saveDataTable(table: DataTable): Promise<string> {
  if (refusedWhileCalculating()) return '';
  const names = await saveDataTableAndRebuild(withoutBlankSteps(useModelStore.getState().model, table));
  if (!names.length) return 'Saved.';
  const [which, them] = names.length > 1 ? [`${names.length} analyses`, 'them'] : ['the analysis', 'it'];
  return `Saved. Updated ${which}: ${names.join(', ')} - calculate ${them} to see the new results.`;
}
