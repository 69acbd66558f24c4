import { type ReactNode, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isOneArgument } from '../../../common/expressions/expressionCall';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { ExpressionInput } from '../expression/ExpressionInput';
import { useFormStyles } from '../forms/useFormStyles';
import type { ExpressionParent } from '../functions/parentInsertion';

interface PredictorInputProps {
  label: ReactNode;
  value: string;
  placeholder: string;
  onCommit(text: string): void;
  place: PredictorPlace;
}

/** What the predictors of a form may name. */
interface PredictorPlace {
  node: Node;
  network: Network;
  meta: FunctionsMeta;
  parents: readonly ExpressionParent[];
  partitionParentIds?: readonly string[];
}

/** One argument of a node's expression, over its parents. */
export function PredictorInput({ label, value, placeholder, onCommit, place }: PredictorInputProps) {
  const styles = useFormStyles();
  const [refused, setRefused] = useState(false);
  const { node, network, meta, parents, partitionParentIds } = place;
  return (
    <div>
      <div className={styles.word}>{label}</div>
      <ExpressionInput
        functions={{}}
        allTokens={new Set(Object.values(meta.functions).map(({ token }) => token))}
        parents={parents}
        partitionParentIds={partitionParentIds}
        nodeIds={network.nodes.map(({ id }) => id)}
        variables={(node.configuration.variables ?? []).map(({ name }) => name)}
        mathFunctions
        placeholder={placeholder}
        value={value}
        onCommit={(text) => {
          setRefused(!isOneArgument(text));
          if (text !== value && isOneArgument(text)) onCommit(text);
        }}
      />
      {refused && (
        <div role="alert" className={styles.problem}>
          {NOT_ONE_ARGUMENT}
        </div>
      )}
    </div>
  );
}

/** An expression inside a sentence. */
export const CODE = { fontFamily: 'var(--fontFamilyMonospace)', fontVariantLigatures: 'none' } as const;

export const NOT_ONE_ARGUMENT =
  'Not applied: this must be one expression. Look for a comma or bracket too many, and write decimals with a point.';
