import { useModelStore } from '../../model/store/modelStore';

/** Whether a calculation runs that somebody asked for. One that began by itself is over before a view could tell. */
export function useCalculationBusy(): boolean {
  return useModelStore(
    ({ calculating, calcIsAuto, calcSequence, dbnCalculating }) =>
      ((calculating || calcSequence) && !calcIsAuto) || dbnCalculating !== null,
  );
}
