import { useModelStore } from '../model/store/modelStore';
import type { StoreState } from '../model/store/storeState';

/**
 * Whether a calculation holds the model as it is: changes of it are refused. One that started by itself gives way to
 * the first change, and is over before a view could be dimmed.
 */
export function isModelLocked({ calculating, calcIsAuto }: Pick<StoreState, 'calculating' | 'calcIsAuto'>) {
  return calculating && !calcIsAuto;
}

export function useModelLocked(): boolean {
  return useModelStore(isModelLocked);
}
