import { useMemo } from 'react';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { refusedFindingStillCurrent } from '../../calculation/run/runOutcome';
import { closedEntry } from '../../inspector/observations/ObservationCell';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import { useModelStore } from '../../model/store/modelStore';
import { CaseEntryCell } from './CaseEntryCell';
import { CaseCellValue, ConstantValueInput } from './CaseGridCells';
import type { PlacedRow } from './caseGridRows';

/** What cells need to know of the whole model, found once for all of them. */
interface CaseCellFacts {
  model: Model;
  /** Why a node takes no observations. */
  closed(network: Network, node: Node): string | undefined;
  /** What the engine said against a node's observation, while it is the same. */
  refusal(caseId: string, network: Network, node: Node): string | undefined;
}

export function useCaseCellFacts(): CaseCellFacts {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const refused = useModelStore((state) => state.refusedFinding);
  return useMemo(() => {
    const known = new Map<Node, string | undefined>();
    const isCurrent = refused && refusedFindingStillCurrent(model, refused);
    return {
      model,
      closed(network, node) {
        if (!known.has(node)) known.set(node, closedEntry(model, network, node, particle)?.text);
        return known.get(node);
      },
      refusal: (caseId, network, node) =>
        isCurrent && refused.dataSet === caseId && refused.network === network.id && refused.node === node.id
          ? refused.message
          : undefined,
    };
  }, [model, particle, refused]);
}

interface CaseCellContentProps {
  placed: PlacedRow;
  each: Case;
  facts: CaseCellFacts;
  isResults: boolean;
}

export function CaseCellContent({ placed: { network, row }, each, facts, isResults }: CaseCellContentProps) {
  const { node } = row;
  if (row.kind === 'const')
    return (
      <ConstantValueInput
        node={node}
        name={row.varName}
        defaultValue={row.def}
        each={each}
        networkId={network.id}
      />
    );
  if (isResults)
    return (
      <CaseCellValue
        model={facts.model}
        network={network}
        node={node}
        result={findObservationEntry(each.results, network.id, node.id)}
        observation={findFindingEntry(each.observations, network.id, node.id)}
        caseId={each.id}
      />
    );
  return (
    <CaseEntryCell
      network={network}
      node={node}
      each={each}
      closed={facts.closed(network, node)}
      refusal={facts.refusal(each.id, network, node)}
    />
  );
}
