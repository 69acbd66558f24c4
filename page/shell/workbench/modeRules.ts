/*
 * Adjusts the store to the working mode by three effects: two act when a mode is entered, the
 * third also whenever the workspace changes.
 */
import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useShownMode } from './shownPlaces';

/** What the working modes need around them. */
export function useModeRules(): void {
  const mode = useShownMode();
  const workspace = useModelStore((state) => state.workspace);
  useEffect(() => {
    if (mode !== 'use') return;
    // Read at that moment and not subscribed to, so later changes to these are left alone.
    const { requestPanel, leftPanelTab, setLeftPanelTab, setShowNodeCharts } = useModelStore.getState();
    requestPanel('left', true);
    if (leftPanelTab === 'groups') setLeftPanelTab('explorer');
    setShowNodeCharts(true);
  }, [mode]);
  useEffect(() => {
    if (mode !== 'analyse') return;
    const { model, activeCaseId, setActiveCase } = useModelStore.getState();
    const firstCase = model.dataSets[0]?.id;
    if (firstCase && activeCaseId !== firstCase) setActiveCase(firstCase);
  }, [mode]);
  useEffect(() => {
    // A way out to another workspace is turned back: going to 'model' ends at 'analyses'.
    if (mode === 'analyse' && workspace !== 'analyses' && workspace !== 'data')
      useModelStore.getState().setWorkspace('analyses');
  }, [mode, workspace]);
}
