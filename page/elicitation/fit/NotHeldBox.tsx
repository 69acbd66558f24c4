/*
 * Explains, below an answer that the fit could not hold, what the fitted table has for that case,
 * and offers ways to settle it. `fittedWords` puts the fitted figures into the sentence. The
 * buttons only call `onUseTable` and `onBeSure`, so changing the record is left to the caller. The
 * props decide what appears: the marks are mentioned for kinds that are not numeric, the second
 * button needs `onBeSure`, and the hint about two factors needs `hasSeveralFactors`.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { useInk } from '../../widgets/charts/useInk';
import { LAVENDER_GROUND, LAVENDER_MARK } from '../charts/answerColours';
import { formatThreeSignificant, frequencyWords } from '../record/answerTexts';
import { outOf100Text } from '../record/outOf100';
import { trueProbabilityOf } from '../record/yesNoAnswers';
import { answerValueText, isNumericKind } from './answerVerdicts';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    padding: '10px',
    borderRadius: '6px',
    background: LAVENDER_GROUND,
    fontSize: '12px',
    lineHeight: '16px',
  },
  choice: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
});

interface NotHeldBoxProps {
  node: Node;
  kind: ElicitationKind;
  fitted: FittedFigures;
  hasSeveralFactors: boolean;
  onUseTable(): void;
  /** Left out when the answer can't get more weight. */
  onBeSure?(): void;
}

/** Under an answer that the fitted table can't match: what it has, and what to do. */
export function NotHeldBox({ node, kind, fitted, hasSeveralFactors, onUseTable, onBeSure }: NotHeldBoxProps) {
  const styles = useStyles();
  const ink = useInk();
  return (
    <div className={styles.box}>
      <span>
        The table cannot match this answer together with the others. It has {fittedWords(node, kind, fitted)}
        {!isNumericKind(kind) && (
          <>
            {' '}
            — the <b style={{ color: ink(LAVENDER_MARK) }}>lavender marks</b> above
          </>
        )}
        .
      </span>
      <span className={styles.choice}>
        <Button size="small" onClick={onUseTable}>
          Use the table’s values
        </Button>
        <MutedText>The expert accepts the values consistent with the other answers.</MutedText>
      </span>
      {onBeSure && (
        <span className={styles.choice}>
          <Button size="small" onClick={onBeSure}>
            Be sure of this answer
          </Button>
          <MutedText>The table moves towards it; other columns adjust instead.</MutedText>
        </span>
      )}
      {hasSeveralFactors && (
        <MutedText>
          If the expert holds that this case really is different, two factors may depend on each other:
          Facilitator view → Set-up → Its effect changes with another factor?
        </MutedText>
      )}
    </div>
  );
}

/**
 * Tries the forms in turn: one share for a yes/no node, a share for each state, then the numeric
 * figures.
 */
function fittedWords(node: Node, kind: ElicitationKind, fitted: FittedFigures) {
  const { probabilities, typical, value } = fitted;
  // Stays undefined for other kinds. If a binary node yields no share either, its probabilities
  // are listed state by state below.
  const share = kind === 'binary' ? trueProbabilityOf(node, fitted) : undefined;
  if (share !== undefined) return frequencyWords(share);
  // States and shares are paired by position, so both must be in the same order: 0.1 and 0.9 for
  // states a and b read "a 10 · b 90".
  const { states = [] } = node.configuration;
  if (probabilities)
    return probabilities.map((each, state) => `${states[state]} ${outOf100Text(each)}`).join(' · ');
  // The range alone may be what it cannot match.
  return typical === undefined && value !== undefined
    ? formatThreeSignificant(value)
    : `typically ${answerValueText(kind, fitted)}`;
}
