/*
 * Runs the comparison of separately built networks on the observations of one case, from the
 * choices to the result. The question is derived from the model and the analysis settings, and
 * each edit goes to the store as a settings update, from which the question is derived again. A
 * run hands the question to compareByFacts and stores what it finds together with the settings and
 * scope used. The page then checks that report against the present model and question to say
 * whether it still holds. questionParts describes the foldable parts once, for both the row of
 * titles and the opened sections.
 */
import { Button, Checkbox, makeStyles } from '@fluentui/react-components';
import { type ReactNode, useMemo, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { Chooser, ChooserRow } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { useParticleRead } from '../particles/useParticleRead';
import { CasePicker } from '../pickers/CasePicker';
import { RunOutcome } from '../run/RunOutcome';
import { type ComparisonFact, mergeFacts, pairFacts } from './comparisonFacts';
import type { ModelComparisonSettings } from './comparisonSettings';
import { userProbabilities } from './comparisonTexts';
import { AveragedNodes, FactPriors, OwnConclusions } from './FactChoices';
import { FactResult } from './FactResult';
import { FactsTable } from './FactsTable';
import { compareByFacts, factEngineMode, factReportOf, isSameQuestion } from './factComparison';
import { comparableByFacts, uncertainFindings } from './factNetworks';
import { type FactQuestion, factQuestion, nodeName, obstacleOf } from './factQuestion';
import { namesBeside } from './findingsBeside';
import { SetByUser } from './SetByUser';

/**
 * `outdated` fades only the SVG images of a result that no longer matches; its text and tables
 * stay at full strength.
 */
const useStyles = makeStyles({
  networks: {
    flex: '1 1 420px',
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(180px, 1fr))',
    gap: '0 16px',
    minWidth: 0,
    '& .fui-Checkbox': { minHeight: '26px', alignItems: 'center' },
    '& .fui-Checkbox__indicator': { margin: '5px 8px 5px 0' },
    '& .fui-Checkbox__label': { padding: '4px 0', fontSize: '12px', lineHeight: '16px' },
  },
  head: { gridColumn: '1 / -1', fontWeight: 600 },
  parts: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 20px', minHeight: '24px' },
  run: { marginLeft: 'auto' },
  proposal: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px' },
  outdated: { '& svg[role="img"]': { opacity: 0.45 } },
});

/** Networks that were built apart, weighed by how well each explains the observations of one case. */
export function FactComparisonPage({ analysis }: { analysis: AnalysisOf<'modelComparison'> }) {
  const styles = useStyles();
  // Subscribes to the whole model, since the question, the staleness check and the names shown all
  // draw on it.
  const model = useModelStore((state) => state.model);
  const question = useMemo(() => factQuestion(model, analysis), [model, analysis]);
  const { dataSetId, networkIds, facts } = question;
  const report = factReportOf(analysis);
  // Running, cancelling and errors are all read from this hook; the page keeps no copy of them.
  const read = useParticleRead({ caseId: dataSetId, source: 'Model comparison', needsParticles: false });
  const locked = !!analysis.locked;
  // Choices are closed during a run as well as under a lock, so these controls cannot change the
  // question while it is being calculated.
  const disabled = locked || read.running;
  // Stale means that the model has changed under the result; `isOther` below means that the
  // choices have. A locked analysis counts as neither, because its result is kept on purpose.
  const stale = !!report && !locked && isAnalysisStale(model, analysis);
  // Held back while a run is going, as that run is about to answer the present question.
  const isOther = !!report && !locked && !read.running && !isSameQuestion(model, question, report);
  const obstacle = obstacleOf(question);
  // Read on the first render only: with a report everything starts folded so that the result is in
  // view, without one the observations are open. A report that arrives later does not change it,
  // which is why `run` folds the parts itself.
  const [opened, setOpened] = useState<readonly string[]>(report ? [] : ['observations']);

  // Goes through getState() because it only calls an action when the user edits something and
  // needs no subscription for that.
  const set = (settings: ModelComparisonSettings) =>
    useModelStore.getState().updateAnalysisSettings(analysis.id, { ...settings });
  const run = async () => {
    const isDone = await read.run(async (reading) => {
      // Calculation comes before storing, so if it throws, nothing is stored and an earlier report
      // stays in place.
      const found = await compareByFacts(reading, question);
      // The facts go into the stored settings as they were used, even when they had only been
      // built from the case. The result thus keeps its own list of observations, with merges and
      // probabilities.
      await reading.store(analysis.id, found, factEngineMode(found), {
        settings: { networkIds, dataSetId, facts },
        scope: { networkId: '*', scopeNetworkIds: networkIds, dataSetId },
      });
    });
    // Folds the parts only when the run reports that it is done. After a cancelled or failed run
    // they stay as the user left them.
    if (isDone) setOpened([]);
  };
  // Built anew on each render, so the sections always work with the present question. An id that
  // no longer leads to a network yields an empty list, which flatMap drops; `networks` can
  // therefore be shorter than `networkIds`.
  const parts = questionParts({
    ...{ model, question, disabled },
    networks: networkIds.flatMap((id) => networkById(model, id) ?? []),
    onChange: set,
  });
  // The disclosures have no body: they form a compact row of titles, and the opened parts are
  // drawn below in the order of `parts`, not in the order of opening. Choosing another case
  // empties the facts, because they belong to the old one; the rebuild button sends the same empty
  // list to have them built from the case again. An outdated result stays visible, but faded.
  return (
    <>
      <ChooserRow>
        <div className={styles.networks}>
          <AppTooltip
            content="Any networks - built independently, with their own nodes and names - compared on the same observations, those of one case."
            relationship="description"
          >
            <span className={styles.head}>Networks compared</span>
          </AppTooltip>
          {comparableByFacts(model).map(({ id, name }) => (
            <Checkbox
              key={id}
              label={name || id}
              checked={networkIds.includes(id)}
              disabled={disabled}
              onChange={(_, { checked }) =>
                set({ networkIds: checked ? [...networkIds, id] : networkIds.filter((each) => each !== id) })
              }
            />
          ))}
        </div>
        <Chooser label="The observations in">
          <CasePicker
            value={dataSetId}
            ariaLabel="The observations in"
            disabled={disabled}
            onChange={(caseId) => set({ dataSetId: caseId, facts: [] })}
          />
          <AppTooltip
            content="Build the observations again from the case (your merges and probabilities are replaced)."
            relationship="description"
          >
            <Button size="small" disabled={disabled} onClick={() => set({ facts: [] })}>
              Rebuild from the case
            </Button>
          </AppTooltip>
        </Chooser>
      </ChooserRow>
      <div className={styles.parts}>
        {parts.map(({ id, title, aside }) => (
          <Disclosure
            key={id}
            closed={title}
            aside={aside}
            isOpen={opened.includes(id)}
            onToggle={(open) => setOpened(open ? [...opened, id] : opened.filter((each) => each !== id))}
          >
            {null}
          </Disclosure>
        ))}
        <div className={styles.run}>
          <AnalysisRunBar
            inline
            hasResult={!!report}
            running={read.running}
            cancelling={read.cancelling}
            disabled={locked}
            disabledReason={locked ? undefined : obstacle}
            emphasis={!locked && (!report || stale || isOther)}
            tip="Calculates each network on the observations it models (with its own engine), as many times as the comparison needs, then compares. Nothing is added to the model."
            onRun={() => void run()}
            onCancel={read.cancel}
          />
        </div>
      </div>
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {!read.running && !read.error && (
        <StateLine hasReport={!!report} {...{ locked, stale, isOther }} canRun={!obstacle} />
      )}
      {parts
        .filter(({ id }) => opened.includes(id))
        .map(({ id, title, note, content }) => (
          <AnalysisSection key={id} title={title} note={note}>
            {content}
          </AnalysisSection>
        ))}
      {report && (
        <div className={stale || isOther ? styles.outdated : undefined}>
          <FactResult {...{ model, report, question }} />
        </div>
      )}
    </>
  );
}

interface StateLineProps {
  hasReport: boolean;
  locked: boolean;
  stale: boolean;
  isOther: boolean;
  /**
   * False while something stands in the way of a run, such as an unfinished choice. The run bar is
   * given that reason, so this line need not repeat it.
   */
  canRun: boolean;
}

/**
 * Shows at most one message, so the order of the tests is the order of importance.
 */
function StateLine({ hasReport, locked, stale, isOther, canRun }: StateLineProps) {
  if (hasReport && locked) return <MutedText>Locked — showing the preserved result.</MutedText>;
  // Comes before the other warning because both can be true at once: if the model and the choices
  // have changed, only this one is shown. Recalculating settles both.
  if (stale)
    return (
      <WarningText>
        The networks or the observations have changed since this comparison — Recalculate to update it.
      </WarningText>
    );
  if (isOther)
    return <WarningText>The result is that of other choices — Recalculate to update it.</WarningText>;
  // Silent in two cases: the result is up to date, or there is none and a run is not possible yet.
  // What remains is a question that is ready but not calculated.
  if (hasReport || !canRun) return null;
  return <MutedText>Calculate to see which network the observations favour.</MutedText>;
}

interface QuestionPart {
  /**
   * Serves as the React key and as the entry in the page's `opened` list, so it must be unique and
   * stay the same between renders. The page also names 'observations' directly as the part that is
   * open at the start.
   */
  id: string;
  title: string;
  /** The choice, beside the title of the folded part. */
  aside: string;
  note: string;
  /**
   * Creating the element costs little, as React runs the component behind it only once the part is
   * open and drawn.
   */
  content: ReactNode;
}

interface QuestionPartsOptions {
  model: Model;
  question: FactQuestion;
  /**
   * The compared networks that were found in the model, in the order of the question's ids.
   */
  networks: readonly Network[];
  disabled: boolean;
  onChange(settings: ModelComparisonSettings): void;
}

function questionParts(options: QuestionPartsOptions): QuestionPart[] {
  const { model, question } = options;
  const { average, facts, priorsOn, condition } = question;
  // Keeps the order of the compared networks, so `answering[0]` below is the first of them with a
  // node chosen.
  const answering = question.networkIds.filter((id) => entryOf(average, id));
  // Decides the text beside the title. With nodes chosen in 2 of 3 networks it reads "chosen in 2
  // of 3 networks"; with all 3 chosen, the first network's node name stands for the rest, which
  // may call it something else. With no networks both lengths are 0, but the test for an empty
  // list comes first and gives "none".
  const isAnswered = answering.length === question.networkIds.length;
  return [
    {
      id: 'observations',
      title: 'Observations',
      aside: String(facts.length),
      note: 'Each observation and the node that carries it in each network. Observations on nodes with the same name and state are matched; one a network ignores counts against it at the probability shown.',
      content: <Observations {...options} />,
    },
    {
      id: 'average',
      title: 'The averaged answer',
      aside: !answering.length
        ? 'none'
        : isAnswered
          ? nodeName(model, answering[0], average[answering[0]])
          : `chosen in ${answering.length} of ${question.networkIds.length} networks`,
      note: 'The node whose probability is averaged over the networks, each network’s answer weighted by how probable the network is given the observations. Each network holds it under its own name, with the same states.',
      content: <AveragedNodes {...options} />,
    },
    {
      id: 'priors',
      title: 'Prior probabilities',
      aside: priorsOn ? 'yours' : 'equal',
      note: 'How probable each network is before the observations. Probabilities (0.8, 0.2) or relative weights (8, 2): they are scaled to add up to 1.',
      content: <FactPriors {...options} />,
    },
    {
      id: 'conclusions',
      title: 'Own conclusions',
      aside: condition ? 'on' : 'off',
      note: 'Optional, and a diagnostic only: how well each network explains the observations if the conclusion it puts forward is granted. It never changes the probabilities of the networks or the averaged answer.',
      content: <OwnConclusions {...options} />,
    },
  ];
}

function Observations({ model, question, networks, disabled, onChange }: QuestionPartsOptions) {
  const styles = useStyles();
  const { facts, dataSetId } = question;
  // Replaces the whole list, so callers pass every fact and not just the changed one.
  const setFacts = (changed: ComparisonFact[]) => onChange({ facts: changed });
  // Has to stay below the useStyles call, because hooks must run in the same order on each render.
  // It counts the networks found in the model, not the chosen ids.
  if (networks.length < 2) return <MutedText>Choose at least two networks.</MutedText>;
  // Listed under the table so that the user can see why an observation of the case has no row
  // there.
  const uncertain = uncertainFindings(model, dataSetId, question.networkIds);
  const known = namesBeside(model, question);
  // The texts can carry ** as emphasis marks. They are stripped when the list is joined below,
  // since it is shown as plain text. An unnamed network is called by its id.
  const own = userProbabilities(
    facts,
    networks.map(({ id, name }) => ({ id, label: name || id })),
  );
  // Proposed pairs hold ids only, so the wording is looked up here. The pairs are worked out from
  // the present facts on each render; accepting one replaces the list of facts, and the remaining
  // proposals follow from the merged list.
  const labelOf = (factId: string) => facts.find(({ id }) => id === factId)?.label;
  return (
    <>
      {facts.length ? (
        <FactsTable {...{ model, question, networks, disabled }} onChange={setFacts} />
      ) : (
        <MutedText>The case has no observations on these networks. Observe them in the case.</MutedText>
      )}
      {uncertain.length > 0 && (
        <MutedText>Left out, because it is uncertain what was observed: {uncertain.join(', ')}.</MutedText>
      )}
      {known.length > 0 && (
        <MutedText>
          Taken as known, because the networks compared read from there: {known.join(', ')}.
        </MutedText>
      )}
      {pairFacts(facts).map(({ from, into }) => (
        <div key={from} className={styles.proposal}>
          “{labelOf(from)}” and “{labelOf(into)}” may be the same observation in different words.
          <Button size="small" disabled={disabled} onClick={() => setFacts(mergeFacts(facts, from, into))}>
            Same observation
          </Button>
        </div>
      ))}
      {own.length > 0 && (
        <div>
          <SetByUser>Set by you</SetByUser>{' '}
          {own.length > 1
            ? 'Observations a network ignores count at the probabilities you gave them, not 1 / their number of states: '
            : 'An observation a network ignores counts at the probability you gave it, not 1 / its number of states: '}
          {own.join('; ').replaceAll('**', '')}.
        </div>
      )}
    </>
  );
}
