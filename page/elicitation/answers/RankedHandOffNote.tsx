/*
 * Offers to switch a ranked node from a ranked function to a fitted odds model, and back again.
 * Which side is shown follows from the record and the fit alone, so there is no local state. Each
 * button commits a changed record, and the note changes once the parent passes that record back
 * in.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { MutedText } from '../../kit/text/MutedText';
import { isRankedLogit, toRankedLogit } from '../../model/elicitation/elicitationRecord';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import type { AnswersFit } from '../fit/elicitationClient';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px', fontSize: '12px' },
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    padding: '10px',
    border: '1px solid var(--colorStatusWarningBorder1)',
    borderRadius: '6px',
    background: 'var(--colorStatusWarningBackground1)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  choice: { display: 'flex', alignItems: 'center', gap: '10px' },
  button: { flexShrink: 0 },
});

interface RankedHandOffNoteProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  /**
   * Without a fit there are no suggestions to read, so the switch is not offered; the way back
   * doesn't depend on it.
   */
  fit: AnswersFit | undefined;
  /**
   * Takes a whole record, not just the part that changed.
   */
  onCommit(record: ElicitationRecord): void;
}

/** Where no ranked function follows the answers: offers a table that does, and the way back. */
export function RankedHandOffNote({ network, node, record, fit, onCommit }: RankedHandOffNoteProps) {
  const styles = useStyles();
  // Comes first, since both offers below make sense for ranked nodes only.
  if (elicitationKind(node) !== 'ranked') return null;
  // Stands before the look at the fit, so that the way back stays in reach whatever the fit
  // suggests by then. Going back sets only the model's link to 'auto'; the answers and the model's
  // other fields are carried over.
  if (isRankedLogit(node, record))
    return (
      <span className={styles.line}>
        {node.name}’s table is filled from the answers by multiplying odds, and kept as that fitted odds
        model.
        <Button
          size="small"
          onClick={() => onCommit({ ...record, model: { ...record.model, link: 'auto' } })}
        >
          Go back to a ranked function
        </Button>
      </span>
    );
  // A missing fit gives undefined here, which counts as no suggestion, so one test covers both
  // cases.
  if (!fit?.suggestions.some(({ kind }) => kind === 'handOff')) return null;
  // The new record is built on the click and not while rendering, so merely showing the offer
  // changes nothing.
  return (
    <div className={styles.box}>
      <span>
        <b>No ranked function reproduces these answers.</b> A ranked node’s table is one smooth curve, shifted
        by a weighted score of its factors; these answers need more than that, so the table cannot follow
        them.
      </span>
      <span className={styles.choice}>
        <Button
          size="small"
          appearance="primary"
          className={styles.button}
          onClick={() => onCommit(toRankedLogit(network, record))}
        >
          Fill the table from the answers instead
        </Button>
        <MutedText>
          Each factor multiplies the odds of each grade, as for a labelled node, with equal steps between a
          factor’s grades, so no new questions are needed. The node keeps the fitted odds model as its
          expression, which you can edit or refit.
        </MutedText>
      </span>
    </div>
  );
}
