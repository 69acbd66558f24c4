import { Button, makeStyles } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText } from '../../kit/text/MutedText';
import { CaseFactorsCard } from '../answers/CaseFactorsCard';
import type { StateCounts } from '../answers/pastedAnswer';
import { QuestionCountLine, QuestionNavigator } from '../answers/QuestionNavigator';
import { CombinedChangesNote } from '../answers/QuestionNotes';
import { RankedHandOffNote } from '../answers/RankedHandOffNote';
import { FittedCurvesChart } from '../charts/FittedCurvesChart';
import { isNumericKind, questionLabel } from '../fit/answerVerdicts';
import {
  type AnsweredGrid,
  answeredGridWithFallback,
  columnIndexOf,
  configOfColumn,
  hasOnlyDiscreteParents,
  replaceGridColumn,
} from '../record/answeredColumns';
import { answerForKey, setAnswer } from '../record/answers';
import { partReferenceConfig } from '../record/elicitationParts';
import { oneDecimal, sharesOf } from '../record/outOf100';
import { answerKey, type ElicitationQuestion } from '../record/questionCases';
import { checksEnabled, requiredAnswers } from '../record/questionCounts';
import { ElicitedTablePanel } from '../table/ElicitedTablePanel';
import { CurvesReview } from './CurvesReview';
import { ElicitationWarmup } from './ElicitationWarmup';
import { fitStatusText } from './fitStatusText';
import { type AnswerPatch, QuestionAnswer, ScaleChoice } from './QuestionAnswerCard';
import { nextQuestion, openQuestions, previousQuestion, unbalancedSum } from './questionNavigation';
import type { QuestionPageProps, ReviewProps } from './questionPageProps';
import { TableReview } from './TableReview';
import { type ElicitationSession, hasCurves } from './useElicitationSession';

const useStyles = makeStyles({
  page: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '16px' },
  navigator: { flex: '1 1 200px', maxWidth: '260px', minWidth: 0 },
  main: { flex: '100 1 420px', minWidth: 0, display: 'flex', flexDirection: 'column', gap: '10px' },
  side: { flex: '80 1 360px', minWidth: 0, display: 'flex', flexDirection: 'column', gap: '10px' },
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    padding: '10px 16px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
  },
  split: { display: 'flex', justifyContent: 'space-between', flexWrap: 'wrap', gap: '8px' },
  name: { fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  heading: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  status: { flex: '1 1 160px' },
});

interface LiveShares {
  key: string;
  shares: StateCounts;
}

/** Leads an expert through the questions, one at a time. */
export function ElicitationQuestionPage(props: QuestionPageProps) {
  const { session, written, compare } = props;
  const { network, node, kind, record, plan, fitting, selected, select } = session;
  const { fit } = fitting;
  const styles = useStyles();
  const [visited, setVisited] = useState<string[]>([]);
  const [reviewing, setReviewing] = useState(false);
  const [reviewed, setReviewed] = useState(0);
  const [live, setLive] = useState<LiveShares>();
  const [heldMove, setHeldMove] = useState<() => void>();
  const [warmingUp, setWarmingUp] = useState(
    record.parents.length > 0 && !record.warmedUp && !record.answers.length,
  );

  const open = openQuestions(plan, record);
  const question = plan.find(({ key }) => key === selected) ?? open[0] ?? plan[0];
  const shownKey = question?.key;
  // Once answered, the first open question would be another one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: selecting is new at each drawing
  useEffect(() => {
    if (shownKey !== undefined && shownKey !== selected) select(shownKey);
  }, [shownKey, selected]);
  if (!question) return null;
  const shares = live?.key === question.key ? live.shares : undefined;
  const sum = unbalancedSum(shares);

  const save = (patch: AnswerPatch, isFinal = true) => {
    const changed = setAnswer(record, question, patch && { ...patch, source: 'typed' });
    (isFinal ? session.commit : session.draft)(changed);
  };
  const goTo = (key: string) => {
    if (key !== question.key) setVisited([...visited, question.key]);
    select(key);
  };
  /** An answer that doesn't add up is not left without a word. */
  const guarded = (move: () => void) => () => {
    setHeldMove(sum === undefined ? undefined : () => move);
    if (sum === undefined) move();
  };
  const settle = () => {
    setLive(undefined);
    setHeldMove(undefined);
    heldMove?.();
  };
  const goToColumn = (column: number) => {
    const config = configOfColumn(network, node, column);
    if (!config) return;
    setReviewing(false);
    setWarmingUp(false);
    const key = answerKey(config, record);
    if (plan.some((each) => each.key === key)) return goTo(key);
    setVisited([...visited, question.key]);
    session.ask(config);
  };
  const next = nextQuestion(plan, record, question.key);
  const previous = previousQuestion(plan, visited, question.key);
  const grid = shownGrid(session, question, shares);
  const statusText = fitStatusText(node.name, fit, written);
  const status = statusText && <MutedText>{statusText}</MutedText>;

  if (reviewing) {
    const review: ReviewProps = {
      ...props,
      status,
      onBack: () => setReviewing(false),
      onQuestion(key) {
        setReviewing(false);
        goTo(key);
      },
      onColumn: goToColumn,
    };
    return grid ? (
      <TableReview {...review} grid={grid} position={reviewed} onPosition={setReviewed} />
    ) : (
      <CurvesReview {...review} />
    );
  }

  const review = guarded(() => setReviewing(true));
  return (
    <div className={styles.page}>
      <div className={styles.navigator}>
        <QuestionNavigator
          network={network}
          record={record}
          plan={plan}
          current={warmingUp ? undefined : question.key}
          warmup={record.parents.length > 0}
          onWarmup={guarded(() => setWarmingUp(true))}
          onSelect={(key) =>
            guarded(() => {
              setWarmingUp(false);
              goTo(key);
            })()
          }
          colours={hasCurves(session)}
          footer={<CountsLine session={session} />}
        />
      </div>
      {warmingUp ? (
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
              session.commit({ ...record, warmedUp: true });
              setWarmingUp(false);
              select(plan[0].key);
            }}
          />
        </div>
      ) : (
        <>
          <div className={styles.main}>
            <EstimatedCard session={session} question={question} />
            <section className={styles.card} aria-label="The question">
              <QuestionAnswer
                session={session}
                question={question}
                compare={compare}
                onSave={save}
                onLive={(typed, addsTo100) => {
                  setLive(typed && { key: question.key, shares: typed });
                  if (typed && addsTo100) save({ probabilities: typed.map((share) => share ?? 0) }, false);
                }}
              />
              {heldMove && sum !== undefined && (
                <Banner
                  intent="warning"
                  actions={
                    <>
                      <Button
                        size="small"
                        appearance="primary"
                        onClick={() => {
                          save({ probabilities: sharesOf(shares!) });
                          settle();
                        }}
                      >
                        Normalise it and go on
                      </Button>
                      <Button size="small" onClick={settle}>
                        Leave it unanswered
                      </Button>
                      <Button size="small" onClick={() => setHeldMove(undefined)}>
                        Keep editing
                      </Button>
                    </>
                  }
                >
                  This answer adds to {oneDecimal(sum * 100)}, so it has not been kept. An answer is kept when
                  it adds to 100.
                </Banner>
              )}
            </section>
            <div className={styles.line}>
              <Button
                size="small"
                disabled={!previous}
                onClick={guarded(() => {
                  setVisited(previous!.visited);
                  select(previous!.key);
                })}
              >
                Previous
              </Button>
              <span className={styles.status}>{status}</span>
              {next && (
                <Button size="small" appearance="subtle" onClick={review}>
                  Review the table
                </Button>
              )}
              <Button
                size="small"
                appearance={answerForKey(record, question.key) ? 'primary' : 'secondary'}
                onClick={next ? guarded(() => goTo(next.key)) : review}
              >
                {next ? `Next: ${questionLabel(network, record, next)}` : 'Review the table'}
              </Button>
            </div>
            {open.length > 0 && (
              <div className={styles.line}>
                <MutedText>Still to answer:</MutedText>
                {open.map((each) => (
                  <Button
                    key={each.key}
                    size="small"
                    disabled={each === question}
                    onClick={guarded(() => goTo(each.key))}
                  >
                    {plan.indexOf(each) + 1} · {questionLabel(network, record, each)}
                  </Button>
                ))}
              </div>
            )}
          </div>
          <aside className={styles.side}>
            {hasCurves(session) ? (
              <>
                <div className={styles.split}>
                  <h3 className={styles.heading}>All cases so far</h3>
                  <span className={styles.line}>
                    Scale
                    <ScaleChoice session={session} />
                  </span>
                </div>
                <FittedCurvesChart
                  net={network}
                  node={node}
                  el={record}
                  fit={fit}
                  plan={plan}
                  current={question.key}
                  log={record.scale === 'log'}
                />
              </>
            ) : (
              <>
                <h3 className={styles.heading}>{node.name}’s table</h3>
                {grid && (
                  <ElicitedTablePanel
                    net={network}
                    node={node}
                    el={record}
                    probabilities={grid}
                    current={columnIndexOf(network, node, question.config)}
                    intro="The outlined column is this question; click any column to go to it."
                    onColumnClick={goToColumn}
                    onCommit={session.commit}
                  />
                )}
              </>
            )}
            <RankedHandOffNote net={network} node={node} el={record} fit={fit} onCommit={session.commit} />
          </aside>
        </>
      )}
    </div>
  );
}

/** The table as the answers give it, with the numbers being typed; nothing for a node whose table is no grid. */
function shownGrid(
  { network, node, record, fitting }: ElicitationSession,
  { config }: ElicitationQuestion,
  shares: StateCounts | undefined,
): AnsweredGrid | undefined {
  if (!hasOnlyDiscreteParents(network, node)) return undefined;
  const grid = answeredGridWithFallback(network, node, record, fitting.fit?.table?.probabilities);
  const typed = shares?.map((share) => share ?? NaN);
  return grid && replaceGridColumn(grid, columnIndexOf(network, node, config), typed);
}

function CountsLine({ session: { network, node, record, commit } }: { session: ElicitationSession }) {
  const { minimum, columns } = requiredAnswers(network, node, record);
  const checks = checksEnabled(network, node, record);
  const canCheck = record.parents.length > 1;
  const [count, verb] = minimum === 1 ? ['1 question', 's'] : [`${minimum} questions`, ''];
  const all = columns === 1 ? 'the one column' : `all ${columns} columns`;
  const what =
    columns === undefined ? `pin${verb} down ${node.name}` : `fill${verb} ${all} of ${node.name}’s table`;
  const isSmall = columns !== undefined && minimum * 2 > columns;
  return (
    <QuestionCountLine
      text={`${count} ${what}${checks && canCheck ? ', plus 2 checks' : ''}.${
        isSmall ? ' For a table this small, entering it directly (Manual grid) may be as quick.' : ''
      }`}
      checks={canCheck ? checks : undefined}
      onToggleChecks={() => commit({ ...record, checks: !checks })}
    />
  );
}

/** What is being estimated, and for which case. */
function EstimatedCard({
  session,
  question,
}: {
  session: ElicitationSession;
  question: ElicitationQuestion;
}) {
  const { network, node, kind, record, plan } = session;
  const styles = useStyles();
  const { role, config } = question;
  const { states = [] } = node.configuration;
  const what = { continuous: 'a quantity', integer: 'a count' }[kind as string];
  return (
    <section className={styles.card} aria-label="You are estimating">
      <div className={styles.split}>
        <MutedText>You are estimating</MutedText>
        <MutedText>
          Question {plan.indexOf(question) + 1} of {plan.length}
          {role === 'check' && ' · a check on the others'}
        </MutedText>
      </div>
      <div className={styles.line}>
        <span className={styles.name}>{node.name}</span>
        <MutedText>{what ?? `one of ${states.length} states: ${states.join(', ')}`}</MutedText>
      </div>
      <CaseFactorsCard
        net={network}
        node={node}
        el={record}
        config={config}
        previous={role === 'baseline' ? undefined : partReferenceConfig(record, config)}
      />
      <CombinedChangesNote
        network={network}
        node={node}
        record={record}
        kind={kind}
        configuration={config}
        answerOf={(each) => answerForKey(record, answerKey(each, record))}
        questionNumberOf={(each) =>
          plan.findIndex(({ key }) => key === answerKey(each, record)) + 1 || undefined
        }
      />
    </section>
  );
}
