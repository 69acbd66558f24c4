/*
 * Renders two muted notes that put a question in context: what was said about each change alone,
 * and what the baseline answer was. The first compares the case with its reference, rebuilds a
 * case for each changed factor and asks the caller's lookups for its answer and number. The second
 * only words the answer that it is given. Neither stores anything.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { answerSummary, factorValueWords, formatThreeSignificant } from '../record/answerTexts';
import { partReferenceConfig } from '../record/elicitationParts';
import { factorNode } from '../record/questionCases';

interface CombinedChangesNoteProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind | undefined;
  configuration: ElicitationCase;
  /**
   * Is asked about cases with a single change. Nothing found is fine: answerSummary words that
   * too.
   */
  answerOf: (config: ElicitationCase) => ElicitationAnswer | undefined;
  /** From 1; nothing for a case that is not asked about. */
  questionNumberOf: (config: ElicitationCase) => number | undefined;
}

/** Under a question about several changes at once: what the expert said about each of them. */
export function CombinedChangesNote({
  network,
  node,
  record,
  kind,
  configuration,
  answerOf,
  questionNumberOf,
}: CombinedChangesNoteProps) {
  const reference = partReferenceConfig(record, configuration);
  // Keeps the order of the record's parents, so the lines below follow that order and not the one
  // in the configuration.
  const changed = record.parents.filter(({ id }) => entryOf(configuration, id) !== entryOf(reference, id));
  // With a single change the case would only repeat itself, and without one there is nothing to
  // list.
  if (changed.length < 2) return null;
  return (
    <MutedText>
      This case combines these changes; on their own the expert said:
      {changed.map(({ id }) => {
        // The reference with one factor moved. If the reference is False for both wet and worn and
        // the case has True for both, the line for wet looks up wet True with worn False.
        const alone = { ...reference, [id]: configuration[id] };
        const parent = factorNode(network, id);
        const number = questionNumberOf(alone);
        // A factor that isn't found in the network is shown by its id.
        return (
          <div key={id}>
            {parent?.name ?? id} {factorValueWords(parent, configuration[id])} alone
            {number ? ` (question ${number})` : ''}: {answerSummary(kind, node, answerOf(alone))}
          </div>
        );
      })}
    </MutedText>
  );
}

/** The answer that the other questions of a numeric node start from, with the line it has in their charts. */
export function BaselineAnswerLine({ answer }: { answer: ElicitationAnswer | undefined }) {
  const { typical, low10, high10 } = answer ?? {};
  // Compares with undefined, so a typical value of 0 is still told. A missing answer and one
  // without a typical value end up here alike.
  if (typical === undefined) return <MutedText>The baseline is not answered yet.</MutedText>;
  // The dash is for one missing tail beside a given one; where both are missing, the whole clause
  // is dropped.
  const figure = (value: number | undefined) => (value === undefined ? '—' : formatThreeSignificant(value));
  const tails =
    low10 === undefined && high10 === undefined
      ? ''
      : `; 1 in 10 below ${figure(low10)}, 1 in 10 above ${figure(high10)}`;
  return (
    <MutedText>
      <span aria-hidden style={SWATCH} />
      Baseline (question 1): typically {formatThreeSignificant(typical)}
      {tails}.
    </MutedText>
  );
}

/**
 * An empty inline block whose top border shows as a short line. It is read only while rendering,
 * so it can stand below the component.
 */
const SWATCH = {
  display: 'inline-block',
  width: '16px',
  marginRight: '6px',
  verticalAlign: 'middle',
  borderTop: '2px solid var(--colorNeutralStroke1)',
} as const;
