/*
 * Lets the user pick a state for one combination while what is stored remains an expression. The
 * text is read back as a state, and a choice is written as a literal expression, so the cell has
 * no format of its own.
 */
import type { Node } from '../../../common/document/documentTypes';
import { stateLiteralExpression, stateOfLiteralExpression } from '../../model/tables/clauseRules';
import { Chooser } from './Chooser';
import { useFormStyles } from './useFormStyles';

interface PartitionCellProps {
  node: Node;
  /** The partition's expression. */
  value: string;
  onChange(expression: string): void;
  label?: string;
}

/** Gives one combination of the parents' states a state of the node. */
export function PartitionCell({ node, value, onChange, label = 'State' }: PartitionCellProps) {
  const styles = useFormStyles();
  const state = stateOfLiteralExpression(value);
  // Blank text is no formula: the chooser stays enabled and shows its placeholder. Text that is
  // not blank and is not a single state disables the chooser, so that a pick cannot overwrite it.
  const isFormula = state === undefined && !!value.trim();
  return (
    <>
      <Chooser
        label={label}
        placeholder="choose a state"
        disabled={isFormula}
        value={state}
        unknown={state}
        options={(node.configuration.states ?? []).map((each) => [each] as const)}
        onChange={(chosen) => onChange(stateLiteralExpression(chosen))}
      />
      {isFormula && (
        <span className={styles.note}>
          This cell holds a formula, not a single state: <code>{value.trim()}</code>
        </span>
      )}
    </>
  );
}
