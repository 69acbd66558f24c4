import { useEffect } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { keepAnalysisData } from '../../calculation/run/storeDrafts';
import { ANALYSIS_DATA } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';

/** Data typed into the form of an analysis are a draft of the model until the analysis has them. */
export function useTypedData(typed: DataTable | undefined): void {
  useEffect(() => {
    const isFilled = typed?.rows.some((row) => row.some((cell) => cell?.trim()));
    useModelStore.getState().setDraft(ANALYSIS_DATA, isFilled ? typed : undefined);
  }, [typed]);
  // Another form may take its place, which asks nothing.
  useEffect(() => keepAnalysisData, []);
}
