import { useState } from 'react';
import { compareWithAlternatives, type Variation } from '../../learning/compare/compareAlternatives';
import { compareWithoutRegressor, restoreRegressor } from '../../learning/compare/regressionInPlace';
import { useModelStore } from '../../model/store/modelStore';

export interface RegressionActions {
  /** One of them is at work. */
  busy: boolean;
  /** Makes a version of the network by itself, and compares the two. */
  compare(title: string, vary: Variation): void;
  /** Builds the network anew without a regressor. */
  leaveOut(regressor: string): void;
  /** Builds it anew with something that was left out, by the id of that alternative. */
  putBack(name: string, alternativeId: string): void;
}

/** Other forms of a learned network. */
export function useRegressionActions(networkId: string): RegressionActions {
  const [busy, setBusy] = useState(false);
  const { askConfirm, showNotice } = useModelStore.getState();
  const act = async (title: string, work: () => Promise<unknown>) => {
    setBusy(true);
    try {
      await work();
    } catch (error) {
      showNotice(title, (error as Error).message);
    } finally {
      setBusy(false);
    }
  };
  return {
    busy,
    compare: (title, vary) => void act(title, () => compareWithAlternatives(networkId, vary)),
    leaveOut: (regressor) =>
      void act('Leave out', async () => {
        const agreed = await askConfirm(`Leave ${regressor} out?`, {
          message: `This network is regenerated without ${regressor}, and its results are cleared. The values of ${regressor} stay with the data: tick it again in the regression's Settings to put it back.`,
          confirmLabel: 'Leave out',
        });
        if (agreed) await compareWithoutRegressor(networkId, regressor);
      }),
    putBack: (name, alternativeId) =>
      void act('Put back', async () => {
        const agreed = await askConfirm(`Put ${name} back?`, {
          message: `This network is regenerated with ${name} again, from the values kept when it was left out, and its results are cleared.`,
          confirmLabel: 'Put back',
        });
        if (agreed) await restoreRegressor(networkId, alternativeId);
      }),
  };
}
