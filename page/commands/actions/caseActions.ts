import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';

const store = useModelStore.getState;

/** Shows the table of the cases with their observations. */
export function showCases() {
  showWorkspace('data');
  store().setDataTableMode('data');
  store().setDataSide('cases');
}

export function showResults() {
  showWorkspace('data');
  store().setDataTableMode('results');
}

/** Shows the tables that networks learn from. */
export function showDataSets() {
  showWorkspace('data');
  store().setDataTableMode('data');
  store().setDataSide('dataSets');
}

export async function renameCase() {
  const { activeCaseId: caseId, askPrompt } = store();
  showCases();
  const name = await askPrompt('Rename case', { label: 'Case name', value: caseId });
  if (name) store().renameCase(caseId, name);
}
