import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { StoreState } from '../store/storeState';
import { dbnStepCount } from './dbnResult';

/** The step of a dynamic network that is shown everywhere: the chosen one, as far as the answer goes. */
export function shownStep(
  { dbnStepIndex, dbnResults }: Pick<StoreState, 'dbnStepIndex' | 'dbnResults'>,
  networkId: string,
): number {
  return stepWithin(entryOf(dbnResults, networkId)?.result, entryOf(dbnStepIndex, networkId));
}

/** The last step of an answer that ends before the chosen one. */
export function stepWithin(result: DbnResult | undefined, chosen = 0): number {
  const count = result ? dbnStepCount(result) : 0;
  return count ? Math.min(chosen, count - 1) : chosen;
}
