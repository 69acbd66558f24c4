/*
 * Edits one argument of a larger call. predictorScope narrows what the node's whole expression may
 * contain, ExpressionInput edits within that scope, and a committed text goes on to the form when
 * it differs from value and passes isOneArgument. A refused text leaves the expression as it was
 * and brings up an alert.
 */
import { type ReactNode, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isOneArgument } from '../../../common/expressions/expressionCall';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { ExpressionInput } from '../expression/ExpressionInput';
import { expressionPlace } from '../expression/expressionEditorRules';
import type { ExpressionScope } from '../expression/expressionScope';
import { useFormStyles } from '../forms/useFormStyles';
import type { ExpressionParent } from '../functions/parentInsertion';

interface PredictorInputProps {
  label: ReactNode;
  value: string;
  placeholder: string;
  onCommit(text: string): void;
  place: PredictorPlace;
}

/** Where the predictors of a form stand. */
interface PredictorPlace {
  node: Node;
  network: Network;
  meta: FunctionsMeta;
  parents: readonly ExpressionParent[];
  /**
   * The forms pass their excludeParentIds here, so these ids are missing from parents as well.
   */
  partitionParentIds?: readonly string[];
}

/** A predictor may name what the node's whole expression may, but gives a number and calls no engine function. */
function predictorScope({
  node,
  network,
  meta,
  parents,
  partitionParentIds,
}: PredictorPlace): ExpressionScope {
  const { scope } = expressionPlace(meta, network, node, partitionParentIds);
  // The spread comes first so that the entries after it win over those of the whole expression.
  return {
    ...scope,
    parents,
    functions: {},
    mathFunctions: true,
    comparative: false,
    wrapToken: undefined,
  };
}

/** One argument of a node's expression, over its parents. */
export function PredictorInput({ label, value, placeholder, onCommit, place }: PredictorInputProps) {
  const styles = useFormStyles();
  const [refused, setRefused] = useState(false);
  return (
    <div>
      <div className={styles.word}>{label}</div>
      <ExpressionInput
        {...predictorScope(place)}
        placeholder={placeholder}
        value={value}
        onCommit={(text) => {
          // Set before the comparison with value, so going back to a valid old text clears the
          // alert. A comma matters because the text becomes part of a call: 0,5 as a Probit
          // predictor would read back as predictor 0 and scale 5, and push the cut-points along.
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
