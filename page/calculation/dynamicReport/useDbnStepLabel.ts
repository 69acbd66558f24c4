import { useMemo } from 'react';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { NodeResult } from '../../../common/document/resultTypes';
import { networkById } from '../../model/document/modelLookUps';
import {
  type DbnView,
  drawsAtStep,
  isGivenAtStep,
  nodeResultAtStep,
} from '../../model/dynamic/dbnNodeResults';
import { dbnStepCount, stepLabels } from '../../model/dynamic/dbnResult';
import { shownStep } from '../../model/dynamic/shownStep';
import { timeWithUnit } from '../../model/links/stepLinks';
import { useModelStore } from '../../model/store/modelStore';

/** The step at which a dynamic network's nodes are shown. */
export interface DbnStepShown {
  dynamic: boolean;
  /** "Step 3", or the time; null without a result. */
  label: string | null;
  resultFor(nodeId: string): NodeResult | null;
  /** The node has no result because its value is known there. */
  isGiven(nodeId: string): boolean;
  /** How many independent draws the figures that are not exact are worth. */
  drawn: number;
}

const nothing = { label: null, resultFor: () => null, isGiven: () => false, drawn: 0 };

/** The step that the user picked of a dynamic network; its results stand in place of the case's. */
export function useDbnStepLabel(networkId: string): DbnStepShown {
  const model = useModelStore((state) => state.model);
  const stored = useModelStore((state) => entryOf(state.dbnResults, networkId));
  const step = useModelStore((state) => shownStep(state, networkId));
  const view = useModelStore((state) => entryOf(state.dbnView, networkId)) ?? 'smoothed';
  return useMemo(() => {
    const network = networkById(model, networkId);
    const dynamic = !!network && isDynamicNetwork(network) && !network.unrolledFrom;
    if (!dynamic || !stored) return { dynamic, ...nothing };
    const { result } = stored;
    const time = network.dbn?.timeColumn?.trim();
    const at = stepLabels(model, network, dbnStepCount(result), result.dataSteps)[step] ?? String(step + 1);
    return {
      dynamic,
      label: timeWithUnit(time || 'Step', at),
      resultFor: (nodeId) => nodeResultAtStep(result, nodeId, step, view as DbnView),
      isGiven: (nodeId) => isGivenAtStep(network, nodeId, result, step),
      drawn: drawsAtStep(result, step),
    };
  }, [model, networkId, stored, step, view]);
}
