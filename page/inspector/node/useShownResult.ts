import { useState } from 'react';
import type { Case, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { type DbnStepShown, useDbnStepLabel } from '../../calculation/dynamicReport/useDbnStepLabel';
import { caseById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';

export interface ShownResult {
  networkId: string;
  caseId: string;
  dataSet?: Case;
  /** Chooses another case for this card alone. */
  choose(caseId: string): void;
  /** The step shown of a dynamic network, whose result then stands in place of the case's. */
  step: DbnStepShown;
  result: NodeResult | null;
  /** There is none because the value is known at the step. */
  isGiven: boolean;
}

/** The result that a card shows of a node: of the case chosen in the card, else of the active one. */
export function useShownResult(node: Node | undefined): ShownResult {
  const networkId = useCurrentNetworkId();
  const model = useModelStore((state) => state.model);
  const active = useModelStore((state) => state.activeCaseId);
  const resultFor = useModelStore((state) => state.nodeResultFor);
  const step = useDbnStepLabel(networkId);
  const [choice, setChoice] = useState({ place: '', caseId: '' });
  const nodeId = node?.id ?? '';
  // The choice belongs to the node that it was made for; another network may have one of the same id.
  const place = `${networkId} ${nodeId}`;
  const chosen = choice.place === place && ownCases(model).some(({ id }) => id === choice.caseId);
  const caseId = chosen ? choice.caseId : active;
  return {
    networkId,
    caseId,
    dataSet: caseById(model, caseId),
    choose: (id) => setChoice({ place, caseId: id }),
    step,
    isGiven: step.isGiven(nodeId),
    result: !node ? null : step.dynamic ? step.resultFor(nodeId) : resultFor(networkId, nodeId, caseId),
  };
}
