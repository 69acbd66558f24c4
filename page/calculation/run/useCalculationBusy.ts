import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';

/** Whether a calculation runs that somebody asked for. One that began by itself is over before a view could tell. */
export function useCalculationBusy(): boolean {
  return useModelStore(isCalculationBusy);
}

export function isCalculationBusy({
  calculating,
  calcIsAuto,
  calcSequence,
  dbnCalculating,
}: Pick<StoreState, 'calculating' | 'calcSequence' | 'calcIsAuto' | 'dbnCalculating'>): boolean {
  return (calculating || calcSequence || dbnCalculating !== null) && !calcIsAuto;
}
