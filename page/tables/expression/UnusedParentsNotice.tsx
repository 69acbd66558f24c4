/*
 * Names the given parents in one warning, leaving it to the caller to find out which are unused.
 * An empty list renders nothing.
 */
import { WarningText } from '../../kit/text/MutedText';
import type { ExpressionParent } from '../functions/parentInsertion';

interface UnusedParentsNoticeProps {
  parents: readonly ExpressionParent[];
  /** "in the expression" */
  where: string;
}

export function UnusedParentsNotice({ parents, where }: UnusedParentsNoticeProps) {
  if (!parents.length) return null;
  // One parent gives "Unused parent: A. Reference it …", two give "Unused parents: A, B. Reference
  // them …".
  const several = parents.length > 1;
  return (
    <div role="status">
      <WarningText>
        {`Unused parent${several ? 's' : ''}: ${parents.map(({ name }) => name).join(', ')}. Reference ${several ? 'them' : 'it'} ${where}, or remove the link — the engine rejects unused parents.`}
      </WarningText>
    </div>
  );
}
