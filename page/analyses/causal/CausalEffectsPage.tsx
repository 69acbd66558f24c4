/*
 * Shows an analysis that forces one or more variables to each of several policies and compares
 * what that does to an outcome. At each render the question is derived anew from the model and the
 * analysis' settings, and the stored figures are looked up for that question and the displayed
 * case. The controls write changed settings to the store, which brings the new question back
 * through the next render. A run stores its results in the model too, so nothing is returned to
 * the page directly. Generated networks that the stored results no longer name are dropped after
 * each completed run.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { AddRegular, CheckmarkCircleRegular } from '@fluentui/react-icons';
import { useMemo } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isSummaryNode } from '../../../common/document/nodePredicates';
import { causalNodeLabel } from '../../engine/causal/causalIdentification';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useCausalIdentification } from '../../widgets/useCausalIdentification';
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
import { caseFacts, caseInterventions, casesToAsk, displayedCaseId } from './causalCases';
import type { CausalEffectsSettings } from './causalEffectsKind';
import { type EffectsQuestion, effectsQuestion, statesIn } from './causalEffectsQuery';
import { calculateEffects, effectsIn, hasEffectsIn, storedEffects } from './causalEffectsRun';
import { EFFECTS_GLOSSARY } from './causalGlossaries';
import { heldInterventions } from './causalRequests';
import { causalNodeEntries, fullKeyOf, isCausalNetwork, keyInScope } from './causalScope';
import { notIdentifiableText, SAMPLED_RUN } from './causalTexts';
import { BeyondTheMean, LargestEffect, OutcomeLawsTable } from './EffectsResult';
import { endPolicies, leverPolicies, type Policy } from './effectPolicies';
import {
  dropUnusedCausalNetworks,
  GENERATED_FIGURES_NOTE,
  showCausalNetwork,
} from './generatedCausalNetworks';
import { OpenNetworkButton } from './OpenNetworkButton';
import { outdatedText } from './outdatedText';
import { eventFigures, PoliciesTable, policyFigures } from './PoliciesTable';
import { QuestionHead } from './QuestionHead';
import { cancelledText, useCaseRuns } from './useCaseRuns';

type EffectsAnalysis = AnalysisOf<'causalEffects'>;

/** What policies change in an outcome, when they are forced and not only observed. */
export function CausalEffectsPage({ analysis }: { analysis: EffectsAnalysis }) {
  const network = useModelStore(({ model }) => networkById(model, analysis.scope.networkId));
  if (!network) return <MutedText>This analysis’ network was removed.</MutedText>;
  // Checked here and not in Page, whose hooks would otherwise have to cope with a network that is
  // gone or of another kind.
  if (!isCausalNetwork(network)) return <MutedText>Causal effects run on a causal network.</MutedText>;
  return <Page analysis={analysis} />;
}

function Page({ analysis }: { analysis: EffectsAnalysis }) {
  // Subscribes to the whole model, because the question, the stored figures and their staleness
  // can each change with an edit made elsewhere.
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const runs = useCaseRuns();
  const { settings, scope: place } = analysis;
  const { networkId } = place;
  // Figures, errors, staleness and the run all go by this one id, so they speak of the same case.
  const caseId = displayedCaseId(model, analysis, activeCaseId);
  const question = effectsQuestion(model, networkId, settings);
  const { scope, levers, policies, referenceIndex, outcome, outcomeNode, incomplete } = question;
  // Hooks must run at each render, so a question without levers or outcome is passed on as an
  // undefined outcome instead of skipping the call.
  const identification = useCausalIdentification(
    model,
    levers.map(scope.refOf),
    levers.length && outcome !== undefined ? scope.refOf(outcome) : undefined,
  );
  // Read again only when the model or the analysis' data changes, not when a run merely reports
  // its progress.
  const stored = useMemo(() => storedEffects(model, analysis.data), [model, analysis.data]);
  // Looked up by question as well as by case, so after a change of settings the old figures stay
  // stored but are not shown as the answer to the new question.
  const answer = effectsIn(stored, question, caseId);
  const { contrasts, outcomeLaws, drawn, overridden = [] } = answer ?? {};
  // Contrasts take precedence; the laws of the outcome serve when there are none. With neither,
  // this stays undefined: the headline is left out, while the policies table still appears so that
  // policies can be edited before the first run.
  const figures = contrasts
    ? policyFigures(contrasts, referenceIndex)
    : outcomeLaws && eventFigures(question, outcomeLaws);
  // The case has stored figures, but none that answer the present question.
  const hasOther = !answer && hasEffectsIn(stored, caseId);
  const locked = !!analysis.locked;
  // Editing stops during a run as well, so the settings cannot move away from the question being
  // calculated. The case picker is held by the run alone, which leaves the cases of a locked
  // analysis open to view.
  const fixed = locked || runs.running;
  // A locked analysis cannot be recalculated, so it gets no hint to do so. The two flags exclude
  // each other: the first needs the answer to be absent, the second needs it to be there.
  const outdated = locked
    ? undefined
    : outdatedText({ isOther: hasOther, isStale: !!answer && isAnalysisStale(model, analysis, caseId) });
  // Callers pass just the fields that differ, such as the outcome alone, so this relies on the
  // store keeping the other settings. Errors go first, since they belong to the question as it
  // was.
  const change = (changed: CausalEffectsSettings) => {
    runs.clearErrors();
    useModelStore.getState().updateAnalysisSettings(analysis.id, { ...changed });
  };
  // In the whole-model scope the outcome may lie in another network than the analysis' own, so its
  // network is taken from its reference.
  const home = outcome === undefined ? undefined : networkById(model, scope.refOf(outcome).network);
  const isSummary = !!home && !!outcomeNode && isSummaryNode(home, outcomeNode);
  // Undefined when the answer has no network of its own; the note about generated figures and the
  // button to open the network then disappear together.
  const generated = networkById(model, answer?.networkId);

  const run = async () => {
    await runs.run(casesToAsk(model, networkId, caseId), (current) => calculateEffects(current, analysis));
    // The model captured by this render dates from before the run, so the store is read again.
    // With the old one, the networks just generated would not be among those in use and would be
    // dropped.
    const { model: now } = useModelStore.getState();
    const { generated: used } = storedEffects(now, now.analyses?.find(({ id }) => id === analysis.id)?.data);
    // Comes after the results are stored. The networks to keep are the main one and those listed
    // in networkIds; optional chaining covers an analysis that has no results or was removed
    // meanwhile.
    dropUnusedCausalNetworks(analysis.id, [used?.networkId, ...Object.values(used?.networkIds ?? {})]);
  };

  // The largest effect is marked doubtful if the effect is not identifiable, except when no path
  // leads to the outcome, as then there is nothing to confound. An outdated answer keeps its
  // figures and gets a caveat above them.
  return (
    <PageColumn>
      <QuestionHead
        run={
          <AnalysisRunBar
            hasResult={!!answer}
            running={runs.running}
            cancelling={runs.cancelling}
            disabled={locked}
            disabledReason={locked ? 'Locked - unlock to change' : incomplete}
            emphasis={!answer || !!outdated}
            onRun={() => void run()}
            onCancel={runs.cancel}
          />
        }
        under={
          outcome !== undefined && (
            <>
              <Identifiability {...{ model, question, identification }} hasFigures={!!answer} />
              <CaseLine
                facts={caseFacts(model, caseId, networkId)}
                scope={scope}
                held={heldInterventions(caseInterventions(model, caseId, networkId), levers.map(scope.refOf))}
                kept={overridden.map(({ node, network = networkId }) =>
                  scope.nameOf(fullKeyOf({ node, network }, scope)),
                )}
              />
            </>
          )
        }
      >
        <ShowCasePicker analysis={analysis} disabled={runs.running} />
        <WholeModelSwitch
          scope={scope}
          disabled={fixed}
          onChange={(wholeModel) => change(inOtherScope(model, question, wholeModel))}
        />
        <CausalNodePicker
          label="Outcome"
          scope={scope}
          max={1}
          selected={outcome === undefined ? [] : [outcome]}
          disabled={fixed}
          onChange={([outcomeKey]) => change({ outcomeNode: outcomeKey })}
        />
        <CausalNodePicker
          label="Policy variables"
          scope={scope}
          selected={levers}
          disabled={fixed}
          onChange={(next) => change(withLevers(question, next))}
        />
      </QuestionHead>
      <OtherNetworksNote scope={scope} />
      {outdated && <Caveat>{outdated}</Caveat>}
      <RunOutcome error={entryOf(runs.errors, caseId)} cancelled={runs.cancelled && !runs.running}>
        {cancelledText(runs)}
      </RunOutcome>
      {figures && (
        <LargestEffect
          {...{ question, caseId, figures }}
          isDoubtful={identification.result?.identifiable === false && !identification.result.noPath}
        />
      )}
      {!answer && !runs.running && (
        <MutedText>
          The effect on the outcome of FORCING the policy variables to a policy — do(), not observing. Pick
          the variables, the specific policies to compare, and the outcome; the effect column is each policy’s
          causal effect against the reference, given the active case (its observations are the factual world;
          a case with none gives the population figure).
        </MutedText>
      )}
      {levers.length > 0 && (
        <AnalysisSection
          title="Policies to compare (one per row)"
          actions={<PolicyShortcuts question={question} disabled={fixed} onChange={change} />}
        >
          {policies.length > 0 && (
            <PoliciesTable {...{ question, figures, isSummary }} disabled={fixed} onChange={change} />
          )}
        </AnalysisSection>
      )}
      {contrasts && !isSummary && <BeyondTheMean {...{ question, contrasts }} />}
      {outcomeLaws && <OutcomeLawsTable {...{ question, caseId }} laws={outcomeLaws} />}
      {drawn && <MutedText>{SAMPLED_RUN}</MutedText>}
      {contrasts && (
        <MutedText>
          The engine's between-world contrasts: world A under the reference policy, world B under each policy;
          each figure B - A as the engine computed it.{generated && ` ${GENERATED_FIGURES_NOTE}`}
        </MutedText>
      )}
      {generated && (
        <OpenNetworkButton
          label="Open the generated network"
          tip="The figures above are read from this analysis's generated network: the reference and a world per policy, sharing one background, each policy's do()s baked in. Open it to see every world laid out side by side; Add to my model gives you a copy to arrange and calculate. What it is changes only here — change the query and press Recalculate."
          onOpen={() => showCausalNetwork(generated.id, caseId)}
        />
      )}
      <CausalGlossary items={EFFECTS_GLOSSARY} />
    </PageColumn>
  );
}

/** The same question in another scope, as far as that has its nodes. */
function inOtherScope(
  model: Model,
  { scope, networkId, levers, outcome, policies }: EffectsQuestion,
  wholeModel: boolean,
): CausalEffectsSettings {
  const next = causalNodeEntries(model, networkId, wholeModel);
  // Translates a key of the present scope into one of the next, and gives undefined for a node
  // that the next scope does not offer, so that no setting names a node its picker lacks.
  const moved = (key: string) => {
    const found = keyInScope(key, scope, next);
    return next.offers(found) ? found : undefined;
  };
  // Policies lose their entries for missing nodes but are never removed themselves, even when
  // emptied. That keeps positions stable, so referenceIndex need not be written. With B missing,
  // [A=on], [A=off, B=on], [B=on] become [A=on], [A=off], [], and index 2 still means the third
  // policy.
  return {
    wholeModel,
    levers: levers.flatMap((key) => moved(key) ?? []),
    outcomeNode: outcome && moved(outcome),
    policies: policies.map((policy) =>
      policy.flatMap(({ node, value }) => {
        const key = moved(node);
        return key === undefined ? [] : [{ node: key, value }];
      }),
    ),
  };
}

/**
 * Choosing other policy variables replaces the policies where a full set can be made from the
 * states of the levers, and otherwise trims the existing ones.
 */
function withLevers({ scope, policies }: EffectsQuestion, levers: string[]): CausalEffectsSettings {
  const made = leverPolicies(levers, statesIn(scope));
  // The policies are new ones, so an old reference index would point at an unrelated policy or
  // past the end; the first becomes the reference.
  if (made) return { levers, policies: made, referenceIndex: 0 };
  // Drops entries for variables no longer chosen: without B, the policy A=on, B=off becomes A=on.
  // The number and order of policies stay, so the reference index is left alone. A newly added
  // variable is in none of them yet.
  const kept = policies.map((policy): Policy => policy.filter(({ node }) => levers.includes(node)));
  return { levers, policies: kept };
}

interface PolicyShortcutsProps {
  question: EffectsQuestion;
  disabled: boolean;
  /**
   * Receives only the settings that change, not a complete set.
   */
  onChange(settings: CausalEffectsSettings): void;
}

function PolicyShortcuts({
  question: { scope, levers, policies },
  disabled,
  onChange,
}: PolicyShortcutsProps) {
  const states = statesIn(scope);
  // One lever without listed states hides both state-based shortcuts. For no levers at all this
  // would be true, but the page shows the shortcuts only once a lever is chosen.
  const haveStates = levers.every((lever) => states(lever).length > 0);
  // The icon also decides the behaviour. A button without one replaces all policies and so resets
  // the reference to the first; the one with an icon appends, which leaves existing positions and
  // the reference valid.
  const button = (text: string, made: Policy[], icon?: typeof AddRegular) => {
    // JSX takes a lower-case tag for a plain HTML element, so the component needs a capitalised
    // name.
    const Icon = icon;
    return (
      <Button
        size="small"
        appearance="subtle"
        icon={Icon && <Icon />}
        disabled={disabled}
        onClick={() => onChange({ policies: made, ...(!Icon && { referenceIndex: 0 }) })}
      >
        {text}
      </Button>
    );
  };
  // One policy per state is offered for a single lever only, and the non-null assertion relies on
  // leverPolicies giving a result there. Adding a policy appends an empty one, which needs no
  // states.
  return (
    <>
      {haveStates && levers.length === 1 && button('Each state', leverPolicies(levers, states, 1e6)!)}
      {haveStates && button('All on / all off', endPolicies(levers, states))}
      {button('Add a policy', [...policies, []], AddRegular)}
    </>
  );
}

/**
 * The icon must not shrink when a long list of names fills the line.
 */
const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '6px', '& svg': { flexShrink: 0, fontSize: '16px' } },
  good: { color: 'var(--colorStatusSuccessForeground1)' },
});

interface IdentifiabilityProps {
  model: Model;
  question: EffectsQuestion;
  identification: ReturnType<typeof useCausalIdentification>;
  /**
   * Chooses the wording for an effect that is not identifiable: about figures already on the page,
   * or about the question alone.
   */
  hasFigures: boolean;
}

/** Whether the effect could be told from observed data, and what would have to be adjusted for. */
function Identifiability({
  model,
  question: { levers, networkId },
  identification: { result, pending, error },
  hasFigures,
}: IdentifiabilityProps) {
  const styles = useStyles();
  // The order of these checks matters: a pending or failed check is reported before any result is
  // read, and a missing path is handled before identifiability, so it does not end in the caveat.
  if (!levers.length) return null;
  if (pending) return <MutedText>Checking identifiability…</MutedText>;
  if (error) return <MutedText>{error}</MutedText>;
  if (!result) return null;
  // Then there is nothing to find out, and nothing to doubt.
  if (result.noPath) return <MutedText>Nothing to adjust for: {result.reason}.</MutedText>;
  if (!result.identifiable)
    return (
      <Caveat>
        {hasFigures
          ? notIdentifiableText(result.reason)
          : `Not identifiable by the back-door criterion — ${result.reason ?? ''}`}
      </Caveat>
    );
  // An empty adjustment set joins to an empty string, which selects the text that no adjustment is
  // needed. Two nodes labelled Age and Income give "adjust for { Age, Income }".
  const names = result.adjustmentSet.map((each) => causalNodeLabel(model, each, networkId)).join(', ');
  return (
    <div className={styles.line}>
      <CheckmarkCircleRegular className={styles.good} />
      {names ? `Identifiable — adjust for { ${names} }.` : 'Identifiable — no adjustment needed.'}
    </div>
  );
}
