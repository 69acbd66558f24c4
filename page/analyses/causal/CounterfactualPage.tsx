/*
 * Shows what an outcome would have been in a case under forced values, next to what it was. The
 * question comes from the settings and the displayed case, while the record holds the last stored
 * result, which may answer an earlier question; comparing the two tells whether the result is
 * outdated. Running writes to the store and then drops generated networks that no case uses any
 * more. Code that continues after a run must read the store again, because the values of the
 * render are from before it.
 */
import { useMemo } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import { entryOf } from '../../../common/document/entryOf';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { MutedText } from '../../kit/text/MutedText';
import { isSameData } from '../../model/basis/digests';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { PageColumn } from '../blocks/Choosers';
import { RunOutcome } from '../run/RunOutcome';
import { CaseLine } from './CaseLine';
import { Caveat } from './CausalAnswer';
import {
  CausalGlossary,
  CausalNodePicker,
  OtherNetworksNote,
  ShowCasePicker,
  WholeModelSwitch,
} from './CausalControls';
import { CounterfactualResult } from './CounterfactualResult';
import { analysisCases, caseDataOf, caseFacts, casesToAsk, displayedCaseId } from './causalCases';
import { COUNTERFACTUAL_GLOSSARY } from './causalGlossaries';
import { outcomeReachable, type StoredIntervention } from './causalRequests';
import { causalNodeEntries, fullKeyOf, isCausalNetwork, keyInScope } from './causalScope';
import { doText } from './causalTexts';
import type { CounterfactualSettings } from './counterfactualKind';
import { counterfactualQuestion, forcedByKey, whatIsMissing } from './counterfactualQuery';
import {
  type CounterfactualCaseData,
  calculateCounterfactual,
  counterfactualRecord,
} from './counterfactualRun';
import { dropUnusedCausalNetworks, showCausalNetwork } from './generatedCausalNetworks';
import { IdentifiabilityNotice } from './IdentifiabilityNotice';
import { InterventionEditor } from './InterventionEditor';
import { NecessitySection } from './NecessitySection';
import { OpenNetworkButton } from './OpenNetworkButton';
import { outdatedText } from './outdatedText';
import { QuestionHead } from './QuestionHead';
import { cancelledText, useCaseRuns } from './useCaseRuns';

type CounterfactualAnalysis = AnalysisOf<'counterfactual'>;

/** What would have happened in a case, had something been forced to another value. */
export function CounterfactualPage({ analysis }: { analysis: CounterfactualAnalysis }) {
  const network = useModelStore(({ model }) => networkById(model, analysis.scope.networkId));
  // Page relies on both checks: it later asserts that the network exists when it tests whether the
  // outcome can be reached.
  if (!network) return <MutedText>This analysis’ network was removed.</MutedText>;
  if (!isCausalNetwork(network)) return <MutedText>Counterfactuals run on a causal network.</MutedText>;
  return <Page analysis={analysis} />;
}

function Page({ analysis }: { analysis: CounterfactualAnalysis }) {
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const runs = useCaseRuns();
  const { settings, scope: place } = analysis;
  const { networkId } = place;
  const caseId = displayedCaseId(model, analysis, activeCaseId);
  const question = counterfactualQuestion(model, networkId, settings, caseId);
  const { scope, outcome, event, forced } = question;
  const facts = caseFacts(model, caseId, networkId);
  // Looked up by case and not by question, so a result for earlier settings is still found; it
  // stays on show, marked as outdated.
  const record = useMemo(() => counterfactualRecord(model, analysis, caseId), [model, analysis, caseId]);
  // A record may lack a readable result. The page then counts as having none, whatever else the
  // record holds.
  const { read, generated } = record ?? {};
  // The interventions stored in the analysis itself, which the editor changes and a change of
  // scope carries over. Texts and comparisons use forced instead, which the question works out
  // with the case in view.
  const own = settings.interventions ?? [];
  const locked = !!analysis.locked;
  const fixed = locked || runs.running;
  const change = (changed: Partial<CounterfactualSettings>) => {
    runs.clearErrors();
    // An outcome that nobody chose is asked about too: a node added later must not take its place.
    const outcomeNode = outcome ?? settings.outcomeNode;
    // The changed fields are spread last, so an outcome just picked, or one explicitly cleared,
    // wins over the one filled in here.
    useModelStore.getState().updateAnalysisSettings(analysis.id, { outcomeNode, ...changed });
  };

  // Interventions are compared by content, as the question's are built anew at each render. The
  // event is left out on purpose: it only selects one of the figures already stored, so choosing
  // another needs no new run. A present result implies a record, hence the assertion.
  const isOther =
    !!read && (read.outcome !== outcome || !isSameData(record!.interventions, forcedByKey(question)));
  const isStale = !!read && isAnalysisStale(model, analysis, caseId);
  const outdated = locked ? undefined : outdatedText({ isOther, isStale });
  // Serves both as the reason why the run is disabled and as a condition for offering the network
  // button.
  const missing = whatIsMissing(question);

  // The run bar asks the default cases; opening the network passes the displayed case alone.
  const run = async (cases = casesToAsk(model, networkId, caseId)) => {
    await runs.run(cases, (current) => calculateCounterfactual(current, analysis));
    // Called without a case, usedNetworks covers all of them, so a run for one case does not
    // remove the networks behind the figures of the others.
    dropUnusedCausalNetworks(analysis.id, usedNetworks(analysis.id));
  };
  // Undefined if the result was given without a network, or if there is no result yet.
  const network = networkById(model, generated?.networkId);
  const openNetwork = async () => {
    // The network is made by running the analysis, so this step is skipped when it is already
    // there; opening it then changes no figures.
    if (!network) await run([[caseId]]);
    // The network variable of this render is still undefined after a run, so the id is taken from
    // the store.
    const [id] = usedNetworks(analysis.id, caseId);
    const { model: open, showNotice } = useModelStore.getState();
    const now = open.analyses?.find((each) => each.id === analysis.id);
    // Three endings: a network is shown; a result without a network gets a notice; and with
    // neither, as after a cancelled or failed run, nothing happens here, since the page reports
    // that itself.
    if (id) showCausalNetwork(id, caseId);
    else if (now && counterfactualRecord(open, now, caseId)?.read)
      showNotice(
        'No counterfactual network',
        'This question can’t be written as a network, so the engine answered it by itself. The result is on this page.',
      );
  };
  // Describes the question as it stands, for a network yet to be made. The tip for an existing
  // network uses the interventions of the record, since its figures came from those. Without a
  // network the button would start a run, so a lock disables it then, but not for a network that
  // is already there.
  const forcedText = doText(forcedByKey(question), scope);
  // A result without a network is one that the engine gave by itself.
  const openButton = (network || (!read && !missing && !scope.wholeModel)) && (
    <OpenNetworkButton
      label="Open the counterfactual network"
      tip={
        network
          ? `The figures above are read from this analysis's twin network: the factual world carrying the case's observations and the counterfactual world under ${doText(record!.interventions!, scope)}, sharing one background. Add to my model gives you a copy to arrange and calculate; what it is changes only here - change the query and press Recalculate.`
          : `The counterfactual is computed on this analysis's twin network: the factual world (carrying the case's observations) and the counterfactual world under ${forcedText}, its incoming links cut, sharing one background. Opening it runs the analysis, which generates the twin, and shows it on the canvas.`
      }
      disabled={runs.running || (!network && locked)}
      onOpen={() => void openNetwork()}
    />
  );
  // Tested within the analysis' own network only. In the whole-model scope the outcome counts as
  // reachable, so the caveat about it does not appear there.
  const isReachable =
    scope.wholeModel ||
    outcomeReachable(
      networkById(model, networkId)!,
      forced.map(({ node }) => node),
      outcome,
    );

  // Picking another outcome clears the event, which is the label of a state and might not exist
  // for the new outcome. The necessity section is keyed by case, so React mounts it afresh for
  // another case and its local state does not carry over.
  return (
    <PageColumn>
      <QuestionHead
        run={
          <AnalysisRunBar
            hasResult={!!read}
            running={runs.running}
            cancelling={runs.cancelling}
            disabled={locked}
            disabledReason={locked ? 'Locked - unlock to change' : missing}
            emphasis={!read || !!outdated}
            onRun={() => void run()}
            onCancel={runs.cancel}
          />
        }
        under={<CaseLine facts={facts} scope={scope} />}
      >
        <ShowCasePicker analysis={analysis} disabled={runs.running} />
        <WholeModelSwitch
          scope={scope}
          disabled={fixed}
          onChange={(wholeModel) => {
            const next = causalNodeEntries(model, networkId, wholeModel);
            // The outcome is added only if there is one, and becomes undefined if the next scope
            // lacks it.
            change({
              wholeModel,
              ...(outcome && { outcomeNode: keyInScope(outcome, scope, next) }),
              interventions: own.flatMap((each): StoredIntervention[] => {
                const node = keyInScope(each.node, scope, next);
                // An intervention whose node has no key in the next scope is dropped; the others
                // keep all their fields but the key.
                return node === undefined ? [] : [{ ...each, node }];
              }),
            });
          }}
        />
        <CausalNodePicker
          label="Read outcome"
          scope={scope}
          max={1}
          selected={outcome === undefined ? [] : [outcome]}
          disabled={fixed}
          onChange={([outcomeNode]) => change({ outcomeNode, event: undefined })}
        />
        <InterventionEditor
          {...{ scope, forced, own }}
          disabled={fixed}
          onChange={(interventions) => change({ interventions })}
        />
      </QuestionHead>
      <OtherNetworksNote scope={scope} />
      {!isReachable && outcome !== undefined && (
        <Caveat>
          <b>{scope.nameOf(outcome)}</b> is not downstream of the intervention (
          {forced.map((each) => scope.nameOf(fullKeyOf(each, scope))).join(', ')}), so do() cannot change it —
          the counterfactual would equal the factual (no effect). Pick an outcome the intervention can reach
          (a descendant of it).
        </Caveat>
      )}
      {outdated && <Caveat>{outdated}</Caveat>}
      <RunOutcome error={entryOf(runs.errors, caseId)} cancelled={runs.cancelled && !runs.running}>
        {cancelledText(runs)}
      </RunOutcome>
      {read ? (
        <>
          <IdentifiabilityNotice
            model={model}
            treatments={forced.map(({ node, network: id }) => ({ node, network: id }))}
            outcome={outcome === undefined ? undefined : scope.refOf(outcome)}
          />
          <CounterfactualResult record={{ ...record!, read }} {...{ scope, event }} isOld={!!outdated}>
            {openButton}
          </CounterfactualResult>
        </>
      ) : (
        !runs.running && (
          <>
            <MutedText>
              The factual world is a case — its observations are what actually happened. Ask what the outcome
              would have been under a different intervention. Any do() the case already declares belongs to
              the counterfactual world, not the factual one.
            </MutedText>
            {openButton}
          </>
        )
      )}
      <NecessitySection
        key={caseId}
        {...{ model, analysis, question, facts, record }}
        disabled={fixed}
        onEvent={(chosen) => change({ event: chosen })}
      />
      <CausalGlossary items={COUNTERFACTUAL_GLOSSARY} />
    </PageColumn>
  );
}

/** The networks from which the analysis's figures are, of one case or of all. */
function usedNetworks(analysisId: string, caseId?: string): string[] {
  // Reads the store at the time of the call and takes no model as argument, so that after a run it
  // sees the new results.
  const { model } = useModelStore.getState();
  const analysis = model.analyses?.find(({ id }) => id === analysisId);
  if (!analysis) return [];
  // Cases without a generated network add nothing: of three cases with two networks, two ids come
  // back.
  return (caseId === undefined ? analysisCases(model) : [caseId]).flatMap(
    (id) => caseDataOf<CounterfactualCaseData>(analysis, id)?.generated?.networkId ?? [],
  );
}
