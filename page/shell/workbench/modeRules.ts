import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useShownMode } from './shownPlaces';

/** What the working modes need around them. */
export function useModeRules(): void {
  const mode = useShownMode();
  const workspace = useModelStore((state) => state.workspace);
  const firstCase = useModelStore((state) => state.model.dataSets[0]?.id);
  const activeCase = useModelStore((state) => state.activeCaseId);
  useEffect(() => {
    if (mode !== 'use') return;
    const { requestPanel, leftPanelTab, setLeftPanelTab, setShowNodeCharts } = useModelStore.getState();
    requestPanel('left', true);
    if (leftPanelTab === 'groups') setLeftPanelTab('explorer');
    setShowNodeCharts(true);
  }, [mode]);
  useEffect(() => {
    if (mode !== 'analyse') return;
    const { setWorkspace, setActiveCase } = useModelStore.getState();
    if (workspace !== 'analyses' && workspace !== 'data') setWorkspace('analyses');
    if (firstCase && activeCase !== firstCase) setActiveCase(firstCase);
  }, [mode, workspace, firstCase, activeCase]);
}
