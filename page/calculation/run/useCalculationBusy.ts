import { type ModelStore, useModelStore } from '../../model/store/modelStore';

/** Whether a calculation runs that somebody asked for. One that began by itself is over before a view could tell. */
export function useCalculationBusy(): boolean {
  return useModelStore(isCalculationBusy);
}

export function isCalculationBusy({
  calculating,
  calcIsAuto,
  calcSequence,
  dbnCalculating,
}: ModelStore): boolean {
  return ((calculating || calcSequence) && !calcIsAuto) || dbnCalculating !== null;
}
