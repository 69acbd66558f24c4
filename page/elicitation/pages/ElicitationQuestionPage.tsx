/*
 * Runs the questioning of one node, moving between a warm-up, single questions and a review. The
 * outer component settles which question is shown, and the inner one turns everything the user
 * does into events for nextStep, whose result gives the next view and perhaps a question to go to.
 * Answers travel separately: save builds a changed record and gives it to the session, as a draft
 * while typing or as a commit when final. Numbers that don't add up are held in the steps, where
 * the banner, and the table for a node with a grid, can use them. The review shows a table for
 * such a node and curves for the others.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useEffect, useMemo, useState } from 'react';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText } from '../../kit/text/MutedText';
import { asksEveryCase } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { normalisedShares } from '../../model/tables/normalisedShares';
import type { StateCounts } from '../answers/pastedAnswer';
import { ABOVE_THE_QUESTION, QuestionCountLine, QuestionNavigator } from '../answers/QuestionNavigator';
import { RankedHandOffNote } from '../answers/RankedHandOffNote';
import { isNumericKind } from '../fit/answerVerdicts';
import {
  type AnsweredGrid,
  answeredGridWithFallback,
  columnIndexOf,
  configOfColumn,
  hasOnlyDiscreteParents,
  replaceGridColumn,
} from '../record/answeredColumns';
import { setAnswer } from '../record/answers';
import { oneDecimal, sharesOf } from '../record/outOf100';
import { answerKey, type ElicitationQuestion, isPossibleCase } from '../record/questionCases';
import { checksEnabled, requiredAnswers } from '../record/questionCounts';
import { planAllQuestions } from '../record/questionPlan';
import { CurvesReview } from './CurvesReview';
import { ElicitationWarmup } from './ElicitationWarmup';
import { EstimatedCard, useQuestionStyles } from './EstimatedCard';
import { fitStatusText } from './fitStatusText';
import { type AnswerPatch, draftPlace, QuestionAnswer } from './QuestionAnswerCard';
import { QuestionMoves } from './QuestionMoves';
import { QuestionPicture } from './QuestionPicture';
import { openQuestions } from './questionNavigation';
import type { QuestionPageProps, ReviewProps } from './questionPageProps';
import {
  firstStep,
  type Move,
  nextStep,
  type QuestionSteps,
  type StepEvent,
  typedShares,
} from './questionSteps';
import { TableReview } from './TableReview';
import { UndecidedCase } from './UndecidedCase';
import { useAnswerFocus } from './useAnswerFocus';
import { type ElicitationSession, hasCurves } from './useElicitationSession';

const useStyles = makeStyles({
  page: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '16px' },
  navigator: {
    flex: '1 1 200px',
    maxWidth: '260px',
    minWidth: 0,
    [ABOVE_THE_QUESTION]: { flexBasis: '100%', maxWidth: 'none' },
  },
  main: { flex: '100 1 420px', minWidth: 0, display: 'flex', flexDirection: 'column', gap: '10px' },
  side: {
    flex: '80 1 360px',
    minWidth: 0,
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    ':empty': { display: 'none' },
  },
});

/** Leads an expert through the questions, one at a time. */
export function ElicitationQuestionPage(props: QuestionPageProps) {
  const { network, record, selected, select } = props.session;
  // Answers about states that are gone are told to the facilitator alone.
  const plan = props.session.plan.filter(({ config }) => isPossibleCase(network, record, config));
  // The selected question is used as long as it is still in the plan; otherwise the first open
  // one, then the first of all. With an empty plan there is no question and nothing is drawn.
  const question = plan.find(({ key }) => key === selected) ?? openQuestions(plan, record)[0] ?? plan[0];
  const shownKey = question?.key;
  // Once answered, the first open question would be another one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: selecting is new at each drawing
  useEffect(() => {
    // Writes the fallback back as the selection, so the question stays on screen after it is
    // answered. The comparison stops the effect from selecting again what is selected already.
    if (shownKey !== undefined && shownKey !== selected) select(shownKey);
  }, [shownKey, selected]);
  // The session is passed on with the filtered plan, so the navigator, the counts and the review
  // all work with the same questions. As a question was found, that plan has at least one entry,
  // which is why the warm-up can read plan[0].
  return question && <QuestionPage {...props} session={{ ...props.session, plan }} question={question} />;
}

function QuestionPage(props: QuestionPageProps & { question: ElicitationQuestion }) {
  const { session, written, compare, question, wanted, onWantedShown, onReview } = props;
  const { network, node, kind, record, plan, fitting } = session;
  const styles = useStyles();
  const { card } = useQuestionStyles();
  // Stays undefined until the first event. Up to then the steps are worked out from the record at
  // each drawing; afterwards the record no longer decides the view.
  const [taken, setSteps] = useState<QuestionSteps>();
  // Until the expert goes anywhere: answers may come back meanwhile.
  const steps = taken ?? firstStep(record);
  // The place in the table review is kept here because the review is taken down when a case is
  // opened. Coming back then returns to the same place.
  const [reviewed, setReviewed] = useState(0);
  // Taken from the steps by question key; either may be undefined when nothing has been typed for
  // this question.
  const { shares, sum } = typedShares(steps, question.key);

  // The text changes with the view and with the question, so the focus helper can tell one place
  // from another.
  const answering = useAnswerFocus(`${steps.view} ${question.key}`);

  // The single way to change the steps. It works from the steps and question of the present
  // drawing, so one handler should send one event: a second in the same handler would start from
  // the same old steps and overwrite the first.
  const step = (event: StepEvent) => {
    const [next, target] = nextStep(steps, event, question.key);
    setSteps(next);
    // Focus follows when there is a question to go to or the view changes. An event with neither,
    // in the same view, leaves it where the user is typing.
    if (target || next.view !== steps.view) answering.follow();
    // A target that brings a config is asked for as a case, which serves places reached from a
    // column or an undecided case; one without is selected by its key.
    if (target?.config) session.ask(target.config);
    else if (target) session.select(target.key);
  };
  const go = (move: Move) => step({ type: 'go', move });
  // Finishes with the typed numbers of this question. The draft's place is taken from the question
  // still shown, and the settle event after it may lead to another one.
  const settle = () => {
    useModelStore.getState().setDraft(draftPlace(session, question));
    step({ type: 'settle' });
  };
  const goToQuestion = (key: string) => go({ to: 'question', key });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new wish is followed
  useEffect(() => {
    // An undefined wish means that there is none. Otherwise the page around is told first that the
    // wish is taken, and then the move is made like any other, so an unbalanced answer is treated
    // in the same way.
    if (wanted === undefined) return;
    onWantedShown();
    goToQuestion(wanted);
  }, [wanted]);
  const goToCase = (config: ElicitationCase) =>
    go({ to: 'question', key: answerKey(config, record), config });
  // Columns of the table are turned into the case they stand for. A column for which no config is
  // found is ignored.
  const goToColumn = (column: number) => {
    const config = configOfColumn(network, node, column);
    if (config) goToCase(config);
  };
  // Callers pass false for isFinal while the user is still typing; left out, the answer counts as
  // final.
  const save = (patch: AnswerPatch, isFinal = true) => {
    // An empty patch is passed on as it is, without a source, while a real one is marked as typed.
    const changed = setAnswer(record, question, patch && { ...patch, source: 'typed' });
    (isFinal ? session.commit : session.draft)(changed);
  };
  // Undefined for a node with parents that aren't discrete, which also decides between the two
  // reviews further down.
  const grid = shownGrid(session, question, shares);
  const isReview = steps.view === 'review';
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page around is told once
  useEffect(() => {
    onReview(isReview);
    // The clean-up also runs when the page is taken down during a review, so the page around is
    // not left believing that a review is on.
    return () => onReview(false);
  }, [isReview]);
  const statusText = fitStatusText(node.name, fitting.fit, written, isReview);
  // A check that is still to come decides as well.
  const checkIsOpen = openQuestions(plan, record).some(({ moved }) => moved.length > 1);
  // Drawn under the moves as well as in the review. The undecided case is held back on the
  // question pages while an open question has moved more than one factor; the review shows it
  // regardless.
  const status = (
    <>
      {statusText && <MutedText>{statusText}</MutedText>}
      {(isReview || !checkIsOpen) && <UndecidedCase session={session} onAsk={goToCase} />}
    </>
  );

  // This return stands after all the hooks. Moving it above one of them would change the number of
  // hooks between drawings, which React does not allow.
  if (isReview) {
    const review: ReviewProps = {
      ...props,
      status,
      start: answering.section,
      onBack: () => goToQuestion(question.key),
      onQuestion: goToQuestion,
      onColumn: goToColumn,
    };
    // The curves review gets neither grid nor position, as it lists all cases at once.
    return grid ? (
      <TableReview {...review} grid={grid} position={reviewed} onPosition={setReviewed} />
    ) : (
      <CurvesReview {...review} />
    );
  }

  const isWarmup = steps.view === 'warmup';
  return (
    <div className={styles.page}>
      <div className={styles.navigator}>
        <QuestionNavigator
          network={network}
          record={record}
          plan={plan}
          current={isWarmup ? undefined : question.key}
          warmup={record.parents.length > 0}
          onWarmup={() => go({ to: 'warmup' })}
          onSelect={goToQuestion}
          colours={hasCurves(session)}
          footer={<CountsLine session={session} />}
        />
      </div>
      {isWarmup ? (
        <div className={styles.main}>
          <ElicitationWarmup
            network={network}
            node={node}
            record={record}
            numeric={isNumericKind(kind)}
            questionCount={plan.length}
            firstCase={plan[0].config}
            onCommit={session.commit}
            onStart={() => {
              // The mark is committed before leaving, so the record remembers that the warm-up is
              // done. The move then goes to the first question of the plan, whether or not it has
              // an answer.
              session.commit({ ...record, warmedUp: true });
              goToQuestion(plan[0].key);
            }}
          />
        </div>
      ) : (
        <>
          <div className={styles.main}>
            <EstimatedCard session={session} question={question} />
            <section
              ref={answering.section}
              className={card}
              aria-label="The question"
              onKeyDown={answering.onKeyDown}
            >
              <QuestionAnswer
                session={session}
                question={question}
                compare={compare}
                onSave={save}
                onLive={(typed, addsTo100) => {
                  // The numbers enter the steps at every change, also when they don't add up; that
                  // is what the banner and the grid draw on.
                  step({ type: 'typed', shares: typed });
                  // A balanced set is saved as a draft as well, with 0 for a field left empty:
                  // 0.6, empty and 0.4 become 0.6, 0 and 0.4. Anything else stays out of the
                  // record.
                  if (typed && addsTo100) save({ probabilities: typed.map((share) => share ?? 0) }, false);
                }}
              />
              {steps.held && shares && sum !== undefined && (
                <UnbalancedAnswer
                  shares={shares}
                  sum={sum}
                  onNormalise={(normalised) => {
                    // The normalised answer is saved as final before settling, since settling may
                    // move on to another question.
                    save({ probabilities: sharesOf(normalised) });
                    settle();
                  }}
                  onLeave={settle}
                  onStay={() => step({ type: 'stay' })}
                />
              )}
            </section>
            <QuestionMoves
              session={session}
              question={question}
              visited={steps.visited}
              status={status}
              onwards={answering.onwards}
              onMove={go}
            />
          </div>
          <aside className={styles.side}>
            <QuestionPicture session={session} question={question} grid={grid} onColumn={goToColumn} />
            <RankedHandOffNote
              network={network}
              node={node}
              record={record}
              fit={fitting.fit}
              onCommit={session.commit}
            />
          </aside>
        </>
      )}
    </div>
  );
}

interface UnbalancedAnswerProps {
  shares: StateCounts;
  /**
   * A fraction, not a percentage: 0.9 is told as 90 in the banner.
   */
  sum: number;
  onNormalise(shares: number[]): void;
  onLeave(): void;
  onStay(): void;
}

/** An answer that doesn't add up is not left without a word. */
function UnbalancedAnswer({ shares, sum, onNormalise, onLeave, onStay }: UnbalancedAnswerProps) {
  // May give nothing when the numbers can't be scaled. The button is disabled then, and the test
  // in its handler also assures the type checker that there is something to pass on.
  const normalised = normalisedShares(shares);
  return (
    <Banner
      intent="warning"
      actions={
        <>
          <Button
            size="small"
            appearance="primary"
            disabled={!normalised}
            onClick={() => normalised && onNormalise(normalised)}
          >
            Normalise it and go on
          </Button>
          <Button size="small" onClick={onLeave}>
            Leave it unanswered
          </Button>
          <Button size="small" onClick={onStay}>
            Keep editing
          </Button>
        </>
      }
    >
      This answer adds to {oneDecimal(sum * 100)}, so it has not been kept. An answer is kept when it adds to
      100.
    </Banner>
  );
}

/** The table as the answers give it, with the numbers being typed; nothing for a node whose table is no grid. */
function shownGrid(
  { network, node, record, fitting }: ElicitationSession,
  { config }: ElicitationQuestion,
  shares: StateCounts | undefined,
): AnsweredGrid | undefined {
  // Without this a node with a continuous parent would be asked for columns it does not have.
  if (!hasOnlyDiscreteParents(network, node)) return undefined;
  // The fitted probabilities are handed over as the fallback for the answers; they are undefined
  // as long as there is no fitted table.
  const grid = answeredGridWithFallback(network, node, record, fitting.fit?.table?.probabilities);
  // An empty field becomes NaN here and not 0, so the picture can tell "not typed yet" from a
  // typed zero: 0.7 and empty give 0.7 and NaN. The draft saved above uses 0 instead.
  const typed = shares?.map((share) => share ?? NaN);
  // The typed numbers replace the one column that belongs to the question's case; the others stay
  // as answered or fitted.
  return grid && replaceGridColumn(grid, columnIndexOf(network, node, config), typed);
}

/**
 * Words the line under the navigator: how many questions the table needs, how many checks are
 * planned, and a switch for the checks.
 */
function CountsLine({ session: { network, node, record, plan, commit } }: { session: ElicitationSession }) {
  const { minimum, columns } = requiredAnswers(network, node, record);
  const asked = plan.filter(({ role }) => role === 'check').length;
  // The setting that the switch would bring about, so the opposite of the present one. It serves
  // both the trial count below and the commit on a click.
  const checks = !checksEnabled(network, node, record);
  // Checks that are answered stay, and a table may have but one case to check.
  const added = useMemo(() => {
    const questions = (each: ElicitationRecord) => planAllQuestions(network, node, each).length;
    // Plans the questions twice, with the switch turned and as it is, and takes the difference.
    // From 9 to 12 gives 3 and offers to add them; from 12 to 10 gives -2 and offers to leave the
    // checks out; 0 gives an empty text for the switch. Planning twice is the reason for the memo.
    return asksEveryCase(record) ? 0 : questions({ ...record, checks }) - questions(record);
  }, [network, node, record, checks]);
  // The verb gets its s in the singular: "1 question fills", but "4 questions fill".
  const [count, verb] = minimum === 1 ? ['1 question', 's'] : [`${minimum} questions`, ''];
  const all = columns === 1 ? 'the one column' : `all ${columns} columns`;
  // Without a number of columns there is no table to fill, so the sentence says that the node is
  // pinned down.
  const what =
    columns === undefined ? `pin${verb} down ${node.name}` : `fill${verb} ${all} of ${node.name}’s table`;
  // A node with values in place of states has no grid to enter.
  const isSmall = !isContinuousNode(node) && columns !== undefined && minimum * 2 > columns;
  // The hint about entering the table directly needs more than half as many questions as columns:
  // 5 questions for 8 columns show it, as 10 is more than 8, but 4 questions don't.
  return (
    <QuestionCountLine
      text={`${count} ${what}${asked ? `, plus ${counted(asked, 'check')}` : ''}.${
        isSmall ? ' For a table this small, entering it directly (Manual grid) may be as quick.' : ''
      }`}
      toggle={added ? (added < 0 ? 'Leave out the checks' : `Add ${counted(added, 'check question')}`) : ''}
      onToggleChecks={() => commit({ ...record, checks })}
    />
  );
}
