import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';

type Running = Pick<StoreState, 'calculating' | 'calcSequence' | 'dbnCalculating'>;

/** Whether a calculation runs that somebody asked for. One that began by itself is over before a view could tell. */
export function useCalculationBusy(): boolean {
  return useModelStore(isCalculationBusy);
}

export function isCalculationBusy(state: Running & Pick<StoreState, 'calcIsAuto'>): boolean {
  return isCalculating(state) && !state.calcIsAuto;
}

/** Whether a calculation runs, whoever began it. */
export function isCalculating({ calculating, calcSequence, dbnCalculating }: Running): boolean {
  return calculating || calcSequence || dbnCalculating !== null;
}
