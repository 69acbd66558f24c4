/*
 * Lets the user put a question about the best policy, runs it and shows the answer for the
 * displayed case. The question is derived anew on each render from the model and the analysis'
 * settings, and the stored result counts as its answer only if it was made for the same request or
 * the analysis is locked. The controls hold no settings of their own: they report changes, which
 * go to the store and come back as a new question. Running hands the cases to ask to the shared
 * case runner, which also supplies the errors and the cancelled state shown here.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { NumberTextInput, type NumberTextInputProps } from '../../kit/controls/NumberTextInput';
import { MutedText } from '../../kit/text/MutedText';
import { typedPercent } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { Chooser, PageColumn } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { CaseLine } from '../causal/CaseLine';
import { Caveat } from '../causal/CausalAnswer';
import {
  CausalGlossary,
  CausalNodePicker,
  OtherNetworksNote,
  ShowCasePicker,
  WholeModelSwitch,
} from '../causal/CausalControls';
import { caseDataOf, caseFacts, casesToAsk, displayedCaseId } from '../causal/causalCases';
import { causalNodeEntries, fullKeyOf, isCausalNetwork, keyInScope } from '../causal/causalScope';
import { IdentifiabilityNotice } from '../causal/IdentifiabilityNotice';
import { outdatedText } from '../causal/outdatedText';
import { QuestionHead } from '../causal/QuestionHead';
import { cancelledText, useCaseRuns } from '../causal/useCaseRuns';
import { RunOutcome } from '../run/RunOutcome';
import { PolicyResult } from './PolicyResult';
import { leversFor, PolicyVariables } from './PolicyVariables';
import type { PolicySearchSettings } from './policyKind';
import {
  isSameRequest,
  MOST_VARIABLES,
  numericKeys,
  type PolicyQuestion,
  policyQuestion,
} from './policyQuestion';
import { calculatePolicy, heldInCase, type PolicyCaseData } from './policyRun';
import { leverText, POLICY_GLOSSARY, searchHint } from './policyTexts';

type PolicyAnalysis = AnalysisOf<'policySearch'>;

/** Which do() settings make an outcome best. */
export function PolicySearchPage({ analysis }: { analysis: PolicyAnalysis }) {
  // Looked up in the store each time, because the analysis can outlast its network.
  const network = useModelStore(({ model }) => networkById(model, analysis.scope.networkId));
  if (!network) return <MutedText>This analysis’ network was removed.</MutedText>;
  if (!isCausalNetwork(network)) return <MutedText>Policy search runs on a causal network.</MutedText>;
  // A component of its own, so that its hooks run only once the network is known to fit; hooks
  // placed after the early returns above would differ in number between renders.
  return <Page analysis={analysis} />;
}

function Page({ analysis }: { analysis: PolicyAnalysis }) {
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const runs = useCaseRuns();
  // Undefined until the user opens or closes the values: they are then open just while there is no
  // answer to show.
  const [valuesOpen, setValuesOpen] = useState<boolean>();
  const { settings, scope: place } = analysis;
  const { networkId } = place;
  const caseId = displayedCaseId(model, analysis, activeCaseId);
  const question = policyQuestion(model, networkId, settings);
  const { scope, levers, target, kind, incomplete } = question;
  // The last result of this case, whichever question it was for.
  const stored = caseDataOf<PolicyCaseData>(analysis, caseId);
  const locked = !!analysis.locked;
  // A locked analysis keeps its result, whatever becomes of the model.
  const isAnswer = target !== undefined && (locked || isSameRequest(stored?.request, question.request));
  // Set only when there is a target, which is why the outcome can be asserted where the record is
  // drawn.
  const record = isAnswer ? stored : undefined;
  // Freezes what would change the question. The choice of case is held only during a run, so a
  // locked analysis can still be read case by case.
  const fixed = locked || runs.running;
  // A stored result that does not fit the question is reported as one for another question, and
  // one that fits may still be stale against the model. A locked analysis or an empty store gives
  // no warning.
  const outdated =
    locked || !stored
      ? undefined
      : outdatedText({ isOther: !record, isStale: isAnalysisStale(model, analysis, caseId) });
  // The errors of the last run belong to the question before the change, so they go first. The
  // controls pass just the fields that they alter.
  const change = (changed: PolicySearchSettings) => {
    runs.clearErrors();
    useModelStore.getState().updateAnalysisSettings(analysis.id, { ...changed });
  };
  // Forgetting the user's choice lets the values fold away once the answer arrives. The
  // calculation uses the analysis as it was when this handler was rendered. The promise is not
  // awaited here, since progress shows through the state of the runner.
  const run = () => {
    setValuesOpen(undefined);
    void runs.run(casesToAsk(model, networkId, caseId), (current) => calculatePolicy(current, analysis));
  };

  return (
    <PageColumn>
      <QuestionHead
        run={
          <AnalysisRunBar
            hasResult={!!record}
            running={runs.running}
            cancelling={runs.cancelling}
            disabled={locked}
            disabledReason={locked ? 'Locked - unlock to change' : incomplete}
            emphasis={!record || !!outdated}
            onRun={run}
            onCancel={runs.cancel}
          />
        }
        under={
          target !== undefined && (
            <CaseLine
              facts={caseFacts(model, caseId, networkId)}
              held={heldInCase(model, caseId, question)}
              scope={scope}
              kept={record?.results.overridden?.map(({ node, network = networkId }) =>
                scope.nameOf(fullKeyOf({ node, network }, scope)),
              )}
            />
          )
        }
      >
        <ShowCasePicker analysis={analysis} disabled={runs.running} />
        <WholeModelSwitch
          scope={scope}
          disabled={fixed}
          onChange={(wholeModel) => change(inOtherScope(model, question, settings, wholeModel))}
        />
        <ObjectiveFields question={question} disabled={fixed} onChange={change} />
        <CausalNodePicker
          label="Policy variables"
          scope={scope}
          max={MOST_VARIABLES}
          selected={levers.map(({ node }) => node)}
          disabled={fixed}
          onChange={(keys) => change({ levers: leversFor({ model, caseId, scope, levers }, keys) })}
        />
      </QuestionHead>
      <OtherNetworksNote scope={scope} />
      {levers.length > 0 && (
        <Disclosure
          closed="Values to try"
          aside={levers.map((lever) => leverText(lever, scope)).join(' · ')}
          isOpen={valuesOpen ?? !record}
          onToggle={setValuesOpen}
        >
          <PolicyVariables
            {...{ model, caseId, scope, levers }}
            disabled={fixed}
            onChange={(next) => {
              // Pins the table open while it is edited. Otherwise an edit that happens to restore
              // the stored request would bring the record back and fold the table under the user's
              // hands.
              setValuesOpen(true);
              change({ levers: next });
            }}
          />
        </Disclosure>
      )}
      {outdated && <Caveat>{outdated}</Caveat>}
      <RunOutcome error={entryOf(runs.errors, caseId)} cancelled={runs.cancelled && !runs.running}>
        {cancelledText(runs)}
      </RunOutcome>
      {record ? (
        <>
          <IdentifiabilityNotice
            model={model}
            treatments={levers.map(({ node }) => scope.refOf(node))}
            outcome={scope.refOf(target!)}
          />
          <PolicyResult question={question} record={record} />
        </>
      ) : (
        !runs.running && <MutedText>{searchHint(kind)}</MutedText>
      )}
      <CausalGlossary items={POLICY_GLOSSARY} />
    </PageColumn>
  );
}

/** The same question in another scope, as far as that has its nodes. */
function inOtherScope(
  model: Model,
  { scope, networkId, levers }: PolicyQuestion,
  { outcomeNode, utilityNode }: PolicySearchSettings,
  wholeModel: boolean,
): PolicySearchSettings {
  const next = causalNodeEntries(model, networkId, wholeModel);
  // Translates a key from the present scope into the next and gives undefined when it is unset or
  // the next scope does not offer it.
  const moved = (key: string | undefined) => {
    const found = key && keyInScope(key, scope, next);
    return next.offers(found) ? found : undefined;
  };
  // Outcome and utility node are both moved, though only one is in use, so that the other is still
  // there when the statistic changes back.
  return {
    wholeModel,
    outcomeNode: moved(outcomeNode),
    utilityNode: moved(utilityNode),
    levers: levers.flatMap((lever) => {
      // A variable that the new scope lacks is dropped, and the others keep the rest of their
      // values: of two variables with one outside the scope, one remains with its range and steps.
      const node = moved(lever.node);
      return node === undefined ? [] : [{ ...lever, node }];
    }),
  };
}

const useStyles = makeStyles({
  choice: { minWidth: '110px' },
  number: { width: '72px', minWidth: 0 },
});

/**
 * The keys are the values kept in the settings, the texts are only for show, and the order here is
 * that of the options.
 */
const KINDS = { max: 'Maximise', min: 'Minimise' };
const STATISTICS = {
  mean: 'the mean',
  quantile: 'a percentile',
  exceedance: 'P(exceed)',
  utility: 'a utility',
};

/**
 * What the change handler receives is partial: a single field for each control.
 */
interface ObjectiveFieldsProps {
  question: PolicyQuestion;
  disabled: boolean;
  onChange(settings: PolicySearchSettings): void;
}

/** The figure that policies are to make best. */
function ObjectiveFields({ question, disabled, onChange }: ObjectiveFieldsProps) {
  const styles = useStyles();
  const { scope, target, kind, statistic, percentile, threshold } = question;
  // Ties the options to the keys of the given names, so that the value picked has the type that
  // the setting expects. A selection without a value is ignored.
  const choice = <Value extends string>(
    label: string,
    names: Record<Value, string>,
    value: Value,
    pick: (value: Value) => void,
  ) => (
    <Chooser label={label}>
      <Dropdown
        size="small"
        className={styles.choice}
        aria-label={label}
        value={names[value]}
        selectedOptions={[value]}
        disabled={disabled}
        onOptionSelect={(_, { optionValue }) => optionValue && pick(optionValue as Value)}
      >
        {(Object.keys(names) as Value[]).map((each) => (
          <Option key={each} value={each}>
            {names[each]}
          </Option>
        ))}
      </Dropdown>
    </Chooser>
  );
  // The given props come last and therefore win over the shared ones.
  const number = (label: string, props: NumberTextInputProps) => (
    <Chooser label={label}>
      <NumberTextInput className={styles.number} aria-label={label} disabled={disabled} {...props} />
    </Chooser>
  );
  // One picker serves two settings, and this decides which of them it writes. Clearing the
  // selection yields an empty list, so the key is undefined and that setting is emptied.
  const isUtility = statistic === 'utility';
  return (
    <>
      {choice('Objective', KINDS, kind, (objective) => onChange({ objective }))}
      {choice('Of', STATISTICS, statistic, (next) => onChange({ statistic: next }))}
      {statistic === 'quantile' &&
        number('Percentile (%)', {
          value: percentile,
          placeholder: '90',
          read: typedPercent,
          // The typed text goes into the settings as the field reports it, not as a number worked
          // out here.
          onText: (pct) => onChange({ pct }),
        })}
      {statistic === 'exceedance' &&
        number('Threshold', { value: threshold, onText: (t) => onChange({ t }) })}
      <CausalNodePicker
        label={isUtility ? 'Utility node' : 'Outcome'}
        scope={scope}
        keys={numericKeys(scope)}
        max={1}
        selected={target === undefined ? [] : [target]}
        disabled={disabled}
        onChange={([key]) => onChange(isUtility ? { utilityNode: key } : { outcomeNode: key })}
      />
    </>
  );
}
