/*
 * Shows a hypothesis analysis: a choice of network until a testable one is set, then the question,
 * the run bar and the last result. The question being edited is kept apart from the settings
 * stored with the result. A run turns the question into settings, reads the tests and stores both
 * together, so comparing the two tells whether the result still answers what is asked. An old
 * result stays visible, faded when it is stale or answers another question, and a single note says
 * how it stands.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import {
  canCompareNodeSet,
  continuousNodesOf,
  dbnHasStaticNodes,
  HYPOTHESIS_KINDS,
  hypothesisNeedsParticleNote,
  hypothesisTestNetworks,
} from '../../engine/figures/hypothesisNetworks';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { analysisCaseId, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { PageColumn } from '../blocks/Choosers';
import { type ParticleRead, useParticleRead } from '../particles/useParticleRead';
import {
  type AnalysisRunStatus,
  assessAnalysisStatus,
  describeParticleRecalc,
} from '../run/analysisRunStatus';
import { RunOutcome } from '../run/RunOutcome';
import { HypothesisControls } from './HypothesisControls';
import { HypothesisResult } from './HypothesisResult';
import {
  credibleLevelOf,
  isSameQuestion,
  marginOf,
  settingsOfQuestion,
  useHypothesisQuestion,
} from './hypothesisQuestion';
import { type HypothesisData, readHypothesis } from './hypothesisRead';

type HypothesisAnalysis = AnalysisOf<'hypothesis'>;

/** Which parameters of a network are larger, by how much, and above which value. */
export function HypothesisPage({ analysis }: { analysis: HypothesisAnalysis }) {
  const model = useModelStore((state) => state.model);
  // A network chosen on this page is written to the settings and therefore wins over the one in
  // the scope.
  const networkId = analysis.settings.networkId ?? analysis.scope.networkId;
  // Undefined means that the network cannot be tested, and leads to the choice. The key remounts
  // the tests for another network, so local state such as the classical switch starts afresh and
  // does not carry over.
  const of = testedParameters(model, networkId);
  return of ? (
    <NetworkTests key={networkId} {...{ analysis, networkId, of }} />
  ) : (
    <NetworkChoice analysis={analysis} />
  );
}

/** Whose parameters are tested: what was learned, what a dynamic network learns, or nodes that the user picks. */
type TestedParameters = 'learned' | 'dynamic' | 'nodes';

/**
 * The order of the checks decides. A network with a construct is judged by its kind alone and
 * never falls through to picking nodes, and a dynamic network with static nodes is taken before
 * the general case.
 */
function testedParameters(model: Model, networkId: string): TestedParameters | undefined {
  const construct = constructOfNetwork(model, networkId);
  if (construct) return HYPOTHESIS_KINDS.includes(construct.kind) ? 'learned' : undefined;
  if (dbnHasStaticNodes(model, networkId)) return 'dynamic';
  return canCompareNodeSet(model, networkId) ? 'nodes' : undefined;
}

/**
 * Picking a network only writes `networkId` to the settings; the page reads it from there and
 * swaps this choice for the tests.
 */
function NetworkChoice({ analysis }: { analysis: HypothesisAnalysis }) {
  const model = useModelStore((state) => state.model);
  const learning = hypothesisTestNetworks(model);
  const others = userNetworks(model).filter(({ id }) => canCompareNodeSet(model, id));
  // A network can be in both lists, and its id is the key of its option, so duplicates must go.
  // Learning networks a and b with others b and c make a, b, c.
  const networks = [...learning, ...others.filter(({ id }) => !learning.some((each) => each.id === id))];
  return (
    <PageColumn>
      <div>
        Hypothesis tests ask questions about a network’s parameters. Choose the network to test (every
        learning network and regression, the parameters a dynamic network learns, and any other network, whose
        parameters you then pick).
      </div>
      {networks.length ? (
        <Dropdown
          size="small"
          aria-label="Network"
          placeholder={learning.length ? 'Learning network' : 'Network'}
          disabled={analysis.locked}
          style={{ alignSelf: 'flex-start', minWidth: 320 }}
          onOptionSelect={(_, { optionValue }) =>
            useModelStore.getState().updateAnalysisSettings(analysis.id, { networkId: optionValue })
          }
        >
          {networks.map(({ id, name }) => (
            <Option key={id} value={id}>
              {name || id}
            </Option>
          ))}
        </Dropdown>
      ) : (
        <MutedText>
          This model has no such network yet: add one from Add network → Learn from data. Of other networks,
          those with two or more continuous nodes can be tested.
        </MutedText>
      )}
    </PageColumn>
  );
}

/**
 * The auto margin pushes the run bar to the right end of the controls' first row. `stale` fades
 * only graphics with the role of an image, so figures and texts of an old result stay readable.
 */
const useStyles = makeStyles({
  run: { marginLeft: 'auto' },
  stale: { '& svg[role="img"]': { opacity: 0.45 } },
});

interface NetworkTestsProps {
  analysis: HypothesisAnalysis;
  networkId: string;
  /**
   * Decides whether particles are needed and whether the user picks the nodes.
   */
  of: TestedParameters;
}

function NetworkTests({ analysis, networkId, of }: NetworkTestsProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { settings } = analysis;
  // An analysis without a case of its own takes the first data set of the model, if there is one.
  const caseId = analysisCaseId(analysis) || model.dataSets[0]?.id || '';
  const isDynamic = of === 'dynamic';
  // The tests of a dynamic network do without particles, so no particle calculation is asked for.
  // For the same reason the pickup of a saved set below stays off; otherwise it waits until the
  // case is ready, and is skipped when `calcedDD` is set.
  const read = useParticleRead({ caseId, source: 'Hypothesis tests', needsParticles: !isDynamic });
  useSavedSetPickup(model, [caseId], !isDynamic && read.caseReady && !read.calcedDD);
  const data: HypothesisData = analysis.data ?? {};
  const { question, change } = useHypothesisQuestion(settings, data, analysis.scope.networkId);
  // Kept here and not in the analysis, so it is on again after a remount. Both the controls and
  // the result section change it.
  const [hasClassical, setClassical] = useState(true);

  // Without parameters there is no result that could be stale or answer another question, so the
  // two checks below depend on this one.
  const hasReport = !!data.parameters?.length;
  const locked = !!analysis.locked;
  const stale = hasReport && isAnalysisStale(model, analysis);
  // Held back during a run: the settings change only when the run stores its result, and until
  // then the new question would count as another one.
  const isOther = hasReport && !read.running && !isSameQuestion(question, settings);
  // The text for the banner, or nothing. Where there is one, it blocks the run and suppresses the
  // state note, yet an earlier result stays visible.
  const onDd = hypothesisNeedsParticleNote(model, networkId);
  // The first gap found, which is also the reason given at the disabled button. With an invalid
  // level and just one node picked, only the level is mentioned; the node message follows once the
  // level is right.
  const missing = !credibleLevelOf(question)
    ? 'The credible level lies between 50% and 100%.'
    : of === 'nodes' && question.nodes.length < 2
      ? 'Pick two or more parameters to compare.'
      : undefined;
  const ready = !missing && !onDd;
  const status = assessAnalysisStatus({ ...read, hasReport, stale, locked, configDirty: isOther, ready });

  // The promise is dropped with `void` because progress, failure and cancelling come back through
  // `read`, which the page renders.
  const run = () =>
    void read.run(
      async (reading) => {
        // One `asked` serves both the reading and the stored settings, so a result cannot be saved
        // beside a question it does not answer.
        const asked = settingsOfQuestion(question);
        const found = await readHypothesis(reading, { networkId, caseId }, asked);
        // Goes into the settings and the scope alike, so that both name the network and data set
        // of this result.
        const place = { networkId, dataSetId: caseId };
        await reading.store(analysis.id, found, 'tpx', { settings: { ...asked, ...place }, scope: place });
      },
      [networkId],
    );
  // The run bar appears only when there is something to do: no result yet, a run in progress, an
  // old or mismatched result, particles to calculate, or a gap in the question. The node picker
  // also appears when the settings already hold a `set`, even if the network is not of the kind
  // whose nodes are picked.
  return (
    <PageColumn>
      <HypothesisControls
        question={question}
        onChange={change}
        report={data}
        nodes={of === 'nodes' || settings.set ? continuousNodesOf(model, networkId) : undefined}
        nameOf={(id) => networkById(model, networkId)?.nodes.find((node) => node.id === id)?.name || id}
        disabled={read.running || locked}
        classical={data.classical && { isOn: hasClassical, onChange: setClassical }}
      >
        {(!hasReport || read.running || isOther || stale || read.mustCalc || missing) && (
          <div className={styles.run}>
            <AnalysisRunBar
              inline
              hasResult={hasReport}
              running={read.running}
              cancelling={read.cancelling}
              disabled={!ready || locked}
              disabledReason={locked ? undefined : missing}
              emphasis={status.needsAction}
              onRun={run}
              onCancel={read.cancel}
            />
          </div>
        )}
      </HypothesisControls>
      {question.hasMargin && !marginOf(question) && (
        <WarningText>
          The difference that is too small to matter must be a number above 0. Without it, nobody asks whether
          parameters are practically the same.
        </WarningText>
      )}
      {onDd && (
        <Banner intent="warning">
          {onDd} Choose TRAVEX for it to test it.
          {hasReport && ' The results below were computed earlier with the particle engine.'}
        </Banner>
      )}
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {!read.running && !read.error && !onDd && (
        <ResultState {...{ model, read, status, hasReport, locked, stale, isOther }} />
      )}
      {hasReport && (
        <div className={(stale || isOther) && !locked ? styles.stale : undefined}>
          <HypothesisResult
            analysis={analysis}
            networkId={networkId}
            data={data}
            classical={{ isOn: hasClassical, onChange: setClassical }}
          />
        </div>
      )}
    </PageColumn>
  );
}

interface ResultStateProps {
  model: Model;
  read: ParticleRead;
  status: AnalysisRunStatus;
  hasReport: boolean;
  locked: boolean;
  stale: boolean;
  /** The question is not that of the result. */
  isOther: boolean;
}

/** How it stands with what the page shows. */
function ResultState({ model, read, status, hasReport, locked, stale, isOther }: ResultStateProps) {
  // The order of these checks ranks the notes, and the first that applies is the only one shown.
  // Locked comes first because such a result cannot be recalculated, so the calls to recalculate
  // further down would lead nowhere.
  if (locked) return hasReport ? <MutedText>Locked — showing the preserved result.</MutedText> : null;
  // Where `mustCalc` is set, the same button first calculates the network and then runs the tests,
  // which the note announces.
  if (!hasReport)
    return (
      <MutedText>
        {read.mustCalc
          ? `The network needs calculating with the particle engine first: Calculate does that, then runs the tests. ${describeParticleRecalc(model, { scoped: read.notInLastCalc })}`
          : 'Calculate to see the results.'}
      </MutedText>
    );
  // Ranks above another question, as changed data would still make the result old if the question
  // were put back as it was. One recalculation settles both.
  if (stale)
    return (
      <WarningText>
        The network or its data have changed since these tests were run — Recalculate to update them.
      </WarningText>
    );
  if (isOther)
    return (
      <WarningText>The results below answer another question — Recalculate to answer this one.</WarningText>
    );
  // From here on the result is neither stale nor an answer to another question; the remaining
  // notes only tell what a new run involves.
  if (read.notInLastCalc)
    return (
      <MutedText>
        The last calculation didn’t include this network, so its particles aren’t loaded in the engine.
        Recalculate calculates this network, then runs the tests.
      </MutedText>
    );
  // Null means that there is nothing to add to the result.
  return status.swarmOnly ? (
    <MutedText>
      Showing saved results — Recalculate to refresh them or to change the settings (particles aren’t saved
      with the model).
    </MutedText>
  ) : null;
}
