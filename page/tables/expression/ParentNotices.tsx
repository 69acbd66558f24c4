import type { Network } from '../../../common/document/documentTypes';
import { MutedText } from '../../kit/text/MutedText';
import { type ExpressionPlace, unusedParents } from './expressionEditorRules';
import { LagFixPanel } from './LagFixPanel';
import { UnusedParentsNotice } from './UnusedParentsNotice';

/** What all views of one expression are given. */
export interface ExpressionViewProps {
  place: ExpressionPlace;
  network: Network;
  value: string;
  onChange(expression: string): void;
  /** The table's other expressions. */
  contextExprs: readonly string[];
  firstStep: boolean;
}

/** Which parents the expression still has to read, and which it may. */
export function ParentNotices({ place, network, value, contextExprs, firstStep }: ExpressionViewProps) {
  const { node, scope, numericPartitionParents } = place;
  const { parents, partitionParentIds = [], lagged } = scope;
  const { initialExpressions = [] } = node.configuration.table ?? {};
  const names = numericPartitionParents.map(({ name }) => name).join(', ');
  return (
    <>
      {/* The editor of the later steps tells it for the whole table. */}
      {!firstStep && (
        <UnusedParentsNotice
          parents={unusedParents(
            parents.filter(({ id }) => !partitionParentIds.includes(id)),
            [value, ...contextExprs, ...(lagged ? initialExpressions : [])],
          )}
          where="in the expression"
        />
      )}
      {names && (
        <MutedText>
          {`You can also use ${names} in the formula — ${numericPartitionParents.length > 1 ? 'each takes' : 'it takes'} its value for the partition state (a Ranked parent contributes values across the state’s range).`}
        </MutedText>
      )}
      {lagged && !firstStep && <LagFixPanel network={network} nodeId={node.id} expr={value} />}
    </>
  );
}
