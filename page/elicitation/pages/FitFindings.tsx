/*
 * Reports what the fit makes of the answers: the verdicts, then open points, curves, the table so
 * far and the folded details. A node whose one answer is its whole table stops at a single
 * sentence. The verdict table is drawn even before there is a fit, while everything under it waits
 * for one. The buttons don't touch the fit itself: they commit a changed record through the
 * session, or move to another question.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { FitSuggestion } from '../../../common/routes/elicitationRouteTypes';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { ExpressionText } from '../../widgets/ExpressionText';
import { RankedHandOffNote } from '../answers/RankedHandOffNote';
import { FittedCurvesChart } from '../charts/FittedCurvesChart';
import { FittedShapesAtCases } from '../charts/FittedShapesAtCases';
import type { AnswersFit } from '../fit/elicitationClient';
import { FitVerdictTable } from '../fit/FitVerdictTable';
import {
  answeredGridWithFallback,
  columnIndexOf,
  configOfColumn,
  hasOnlyDiscreteParents,
  isRootDiscrete,
} from '../record/answeredColumns';
import { caseDescription } from '../record/answerTexts';
import { answerKey, factorNode } from '../record/questionCases';
import { CurveShapeChooser } from '../setup/CurveShapeChooser';
import { ElicitedTablePanel } from '../table/ElicitedTablePanel';
import { FittedTerms } from './FittedTerms';
import { applyFitAlternative, applyFitSuggestion } from './fitSuggestions';
import { UndecidedCase } from './UndecidedCase';
import { type ElicitationSession, hasCurves } from './useElicitationSession';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  details: { display: 'flex', flexDirection: 'column', gap: '10px' },
  expression: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '12px', lineHeight: '18px' },
});

interface FitFindingsProps {
  session: ElicitationSession;
  /** Selects a question and shows it among the others. */
  onQuestion(key: string): void;
}

/** What the fit makes of the answers, and what it still needs. */
export function FitFindings({ session, onQuestion }: FitFindingsProps) {
  const { network, node, kind, record, plan, fitting } = session;
  const { fit } = fitting;
  if (isRootDiscrete(network, node))
    return <MutedText>The one answer is the whole table, so nothing is fitted.</MutedText>;
  return (
    <>
      <FitVerdictTable {...{ network, node, record, kind, plan, fit }} onGo={onQuestion} />
      {fit && (
        <>
          <RankedHandOffNote
            network={network}
            node={node}
            record={record}
            fit={fit}
            onCommit={session.commit}
          />
          <OpenPoints session={session} fit={fit} />
          {hasCurves(session) && (
            <FittedCurvesChart
              network={network}
              node={node}
              record={record}
              fit={fit}
              plan={plan}
              current={session.selected}
              log={record.scale === 'log'}
            />
          )}
          <TableSoFar session={session} fit={fit} />
          <FitDetails session={session} fit={fit} />
        </>
      )}
    </>
  );
}

/**
 * The fit is required here, because FitFindings draws these parts only once it has one; they don't
 * test for it again.
 */
interface FindingProps {
  session: ElicitationSession;
  fit: AnswersFit;
}

/** Conflicts, suggestions, and effects that no answer has measured. */
function OpenPoints({ session, fit }: FindingProps) {
  const { network, record, commit, select, ask } = session;
  const styles = useStyles();
  // Falls back to the id, so that a factor that isn't found in the network still has something to
  // be called by.
  const nameOf = (id: string) => factorNode(network, id)?.name ?? id;
  // A conflict names its answers by id. Each id is turned into the words for that answer's case,
  // and an id that the record doesn't have is shown as it is.
  const caseOf = (id: string) => {
    const answer = record.answers.find((each) => each.id === id);
    return answer ? caseDescription(network, record, answer.config) : id;
  };
  // Only a partition with a known parent names its effect on the button; the others lean on the
  // message beside them. A hand-off gets no button in this list at all.
  const buttonOf = ({ kind, parent }: FitSuggestion) =>
    kind === 'partition' && parent ? `Partition by ${nameOf(parent)}` : 'Use this';
  return (
    <>
      {fit.conflicts.map(({ message, answers }, i) => (
        <WarningText key={i}>
          {message} ({answers.map(caseOf).join('; ')})
        </WarningText>
      ))}
      {fit.suggestions.map((suggestion, i) => (
        <div key={i} className={styles.line}>
          {suggestion.message}
          {suggestion.kind !== 'handOff' && (
            <Button size="small" onClick={() => commit(applyFitSuggestion(record, suggestion))}>
              {buttonOf(suggestion)}
            </Button>
          )}
        </div>
      ))}
      {fit.missing.map(({ parent, message, config }, i) => (
        <div key={i} className={styles.line}>
          {parent && `${nameOf(parent)}: `}
          {message}
          {config && (
            <Button size="small" onClick={() => select(answerKey(config, record))}>
              Show the question
            </Button>
          )}
        </div>
      ))}
      <UndecidedCase session={session} onAsk={ask} />
    </>
  );
}

/** The table's columns as they fill in; each leads to its question. */
function TableSoFar({ session, fit }: FindingProps) {
  // Goes from the grid of columns to the questions and back: the selected key becomes a column to
  // outline, and a clicked column becomes a case to ask.
  const { network, node, record, plan, selected, ask, commit } = session;
  // Columns stand for combinations of parent states, so a parent that isn't discrete rules the
  // table out. Without a fitted table, at least one answer is needed to have a column to show.
  if (!hasOnlyDiscreteParents(network, node) || !(fit.table || record.answers.length)) return null;
  // The fit may have no table yet, so its probabilities go in as an optional fallback, and there
  // may still be no grid to draw.
  const grid = answeredGridWithFallback(network, node, record, fit.table?.probabilities);
  if (!grid) return null;
  // The selection is a key, but the panel wants a column number. A key that isn't in the plan
  // finds no question, and then no column is outlined.
  const question = plan.find(({ key }) => key === selected);
  // Goes through ask with the case, not through select with a key, because a column is known only
  // by its configuration. A column without one ignores the click.
  const goToColumn = (column: number) => {
    const config = configOfColumn(network, node, column);
    if (config) ask(config);
  };
  return (
    <>
      <MutedText>
        {fit.table && !fit.table.partial
          ? 'The table as it stands.'
          : 'The columns answered so far; the rest fill in once the answers pin every effect down.'}
      </MutedText>
      <ElicitedTablePanel
        network={network}
        node={node}
        record={record}
        probabilities={grid}
        current={question && columnIndexOf(network, node, question.config)}
        intro="The outlined column is the selected question; click a column to select its question."
        onColumnClick={goToColumn}
        onCommit={commit}
      />
    </>
  );
}

/**
 * Choosing an alternative changes the record, not the fit: the choice is applied to the record and
 * committed. Alternatives are listed from two upwards, since a single one leaves nothing to
 * choose. The messages are plain strings without an id, so their position serves as the key.
 */
function FitDetails({ session, fit }: FindingProps) {
  const { network, node, kind, record, plan, selected, commit } = session;
  const styles = useStyles();
  return (
    <FoldedPart title="Details of the fit: the shape, each factor’s effect, the expression">
      <div className={styles.details}>
        <CurveShapeChooser network={network} record={record} kind={kind} fit={fit} onCommit={commit} />
        <FittedTerms network={network} node={node} fit={fit} />
        {fit.alternatives.length > 1 && (
          <div className={styles.line}>
            Also fits:
            {fit.alternatives.map((alternative) => {
              // The chosen alternative is highlighted and disabled, so it can't be committed
              // twice. Another one marked as a near tie gets "(as good)" after its label; the
              // chosen one doesn't. Axis, parent and value together have to be unique, as they
              // form the key.
              const { axis, value, parent, label, chosen, nearTie } = alternative;
              return (
                <Button
                  key={`${axis} ${parent} ${value}`}
                  size="small"
                  appearance={chosen ? 'primary' : 'secondary'}
                  disabled={chosen}
                  onClick={() => commit(applyFitAlternative(record, alternative))}
                >
                  {label}
                  {nearTie && !chosen && ' (as good)'}
                </Button>
              );
            })}
          </div>
        )}
        {fit.messages.map((message, i) => (
          <MutedText key={i}>{message}</MutedText>
        ))}
        {hasCurves(session) && (
          <FittedShapesAtCases network={network} record={record} fit={fit} plan={plan} selected={selected} />
        )}
        {fit.expression && <ExpressionText className={styles.expression} expr={fit.expression} round />}
      </div>
    </FoldedPart>
  );
}
