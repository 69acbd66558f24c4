/*
 * Lets the user pick one cause, two of its settings and an outcome event, asks the engine how
 * necessary and sufficient the cause was in the current case, and shows the stored answer. The
 * choice becomes a config, and stored results appear only while their own config asks the same
 * question. A run does not keep its results here: it writes them into the case's data, and they
 * return through the record. Changed facts or a changed network do not hide an answer but mark it
 * as out of date.
 */
import { Dropdown, makeStyles, mergeClasses, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { CounterfactualConfig, NecessityReport } from '../../../common/routes/causalRouteTypes';
import { grouped } from '../../../common/text/countTexts';
import { causalCounterfactual } from '../../engine/routes/causalRoutes';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { isSameData } from '../../model/basis/digests';
import { analysisProvenance, isAnalysisStale } from '../../model/store/analysisStaleness';
import { Chooser, ChooserRow } from '../blocks/Choosers';
import { RunOutcome } from '../run/RunOutcome';
import { Caveat } from './CausalAnswer';
import { CausalNodePicker } from './CausalControls';
import type { CaseFacts } from './causalCases';
import { NECESSITY_EXPLANATIONS, NECESSITY_HINT } from './causalGlossaries';
import { causalFigure } from './causalTexts';
import {
  type CounterfactualQuestion,
  defaultTreatment,
  missingEvent,
  necessityConfig,
  possibleCauses,
  storedTreatment,
  type Treatment,
  treatmentOf,
} from './counterfactualQuery';
import type { CounterfactualCaseData } from './counterfactualRun';
import { withEngineProgress } from './engineProgress';
import { IdentifiabilityNotice } from './IdentifiabilityNotice';
import { storeCaseData } from './storeCaseData';
import { useCaseRuns } from './useCaseRuns';

/**
 * The last column holds whole sentences, so its cells must be allowed to wrap.
 */
const useStyles = makeStyles({
  state: { minWidth: '120px' },
  table: { alignSelf: 'flex-start', '& tbody td': { whiteSpace: 'normal', padding: '4px 8px' } },
});

interface NecessitySectionProps {
  model: Model;
  analysis: AnalysisOf<'counterfactual'>;
  question: CounterfactualQuestion;
  facts: CaseFacts;
  record?: CounterfactualCaseData;
  disabled: boolean;
  /**
   * The event belongs to the parent's question, so a choice is passed up, while the cause and its
   * settings stay local.
   */
  onEvent(event: string): void;
}

/** How necessary and how sufficient one cause is for an event. */
export function NecessitySection({
  model,
  analysis,
  question,
  facts,
  record,
  disabled,
  onEvent,
}: NecessitySectionProps) {
  const styles = useStyles();
  const { scope, outcome, event, caseId } = question;
  // Undefined until the user picks something, so that a stored answer can set the starting choice.
  const [chosen, setChosen] = useState<Treatment>();
  const runs = useCaseRuns('necessity');
  const causes = possibleCauses(scope, outcome);
  const stored = record?.necessity;
  // The user's pick comes first, but only while it is still a possible cause; after a change of
  // outcome it may not be. Next comes the treatment of the stored answer, so that this answer
  // shows again on return, and last a default made from the case's facts.
  const treatment =
    chosen && causes.includes(chosen.node)
      ? chosen
      : (storedTreatment(stored?.config, scope) ?? defaultTreatment(question, facts));
  // Placed after the hooks, which must run in each render. The code below may rely on an outcome.
  if (outcome === undefined) return null;
  // Without a treatment there is nothing to ask, and the config stays undefined.
  const config = treatment && necessityConfig(model, question, treatment);
  // The facts and the data set are left out, so an answer with older facts still counts as the
  // same question. Otherwise it would vanish instead of being shown as out of date.
  const isSame = !!config && isSameData(withoutCase(stored?.config), withoutCase(config));
  const shown = isSame ? stored?.results : undefined;
  // A locked analysis is never called old. For others, either the facts differ from those asked
  // with, or the staleness check finds a change. That check uses the provenance stored with this
  // answer, since it may have been calculated at another time than the rest of the analysis;
  // without one, the analysis's own serves.
  const isOld =
    !!(shown && config) &&
    !analysis.locked &&
    (!isSameData(stored!.config.factual, config.factual) ||
      isAnalysisStale(model, { ...analysis, provenance: stored!.provenance ?? analysis.provenance }));
  const states = treatment ? (scope.node(treatment.node)?.configuration.states ?? []) : [];
  const events = scope.node(outcome)?.configuration.states ?? [];
  // Builds one labelled dropdown. The defaults fit the two settings of the cause. They are
  // evaluated only when left out, so the event dropdown, which passes its own node and options,
  // also works without a treatment.
  const setting = (
    label: string,
    value: string,
    change: (state: string) => void,
    node = treatment!.node,
    options = states,
  ) => (
    <Chooser label={label}>
      <Dropdown
        size="small"
        className={styles.state}
        aria-label={label}
        disabled={disabled || runs.running}
        value={scope.stateText(node, value)}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => optionValue && change(optionValue)}
      >
        {options.map((state) => (
          <Option key={state} value={state}>
            {scope.stateText(node, state)}
          </Option>
        ))}
      </Dropdown>
    </Chooser>
  );

  const run = () =>
    runs.run([[caseId]], async (current) => {
      // The model handed over by the run is used for the request, the provenance and the storing
      // alike, so the answer is tied to the network it was calculated from, even if the page
      // renders a newer one meanwhile.
      const { model: asked, signal, calcId } = current;
      const results = await withEngineProgress(
        current,
        causalCounterfactual<NecessityReport>(asked, config!, { signal, calcId }),
      );
      const provenance = analysisProvenance(asked, { scope: analysis.scope, engine: 'tpx' }, [caseId]);
      // The config is stored beside the results because later renders compare it with the current
      // one to decide whether the results may be shown.
      const necessity = { caseId, config: config!, results, provenance };
      // The update spreads what the case already holds and replaces only the necessity part, so a
      // read stored earlier survives.
      await storeCaseData<CounterfactualCaseData>(
        { model: asked, signal, caseId },
        analysis.id,
        (before) => ({ ...before, caseId, necessity }),
        { adds: !!record?.read },
      );
    });
  // The run bar gives one reason at a time, in this order: no cause, two equal settings, then
  // whatever is missing about the event.
  return (
    <AnalysisSection title="Necessary and sufficient cause" note={NECESSITY_HINT}>
      <ChooserRow>
        <CausalNodePicker
          label="Cause"
          scope={scope}
          keys={new Set(causes)}
          max={1}
          selected={treatment ? [treatment.node] : []}
          disabled={disabled || runs.running}
          onChange={([key]) => setChosen(key === undefined ? undefined : treatmentOf(key, scope))}
        />
        {treatment &&
          setting('Set to (with the cause)', treatment.treated, (treated) =>
            setChosen({ ...treatment, treated }),
          )}
        {treatment &&
          setting('Compared with (without it)', treatment.control, (control) =>
            setChosen({ ...treatment, control }),
          )}
        {event !== undefined &&
          setting(`Outcome event (${scope.nameOf(outcome)})`, event, onEvent, outcome, events)}
        <AnalysisRunBar
          hasResult={!!shown}
          running={runs.running}
          cancelling={runs.cancelling}
          emphasis={false}
          disabled={disabled}
          disabledReason={
            !treatment
              ? 'Pick a cause with states.'
              : treatment.treated === treatment.control
                ? 'Pick two different settings.'
                : missingEvent(question)
          }
          onRun={run}
          onCancel={runs.cancel}
        />
      </ChooserRow>
      {event === undefined && (
        <MutedText>
          PN, PS and PNS need a yes/no outcome: choose an outcome with states (for example a “more than” event
          node) above. For {scope.nameOf(outcome)} the engine gives the individual effect only.
        </MutedText>
      )}
      <RunOutcome error={entryOf(runs.errors, caseId)} cancelled={runs.cancelled && !runs.running} />
      {isOld && (
        <Caveat>
          Out of date: the case or the network has changed since these were calculated. Calculate to update.
        </Caveat>
      )}
      {shown && treatment && (
        <>
          <IdentifiabilityNotice
            model={model}
            treatments={[scope.refOf(treatment.node)]}
            outcome={scope.refOf(outcome)}
          />
          <NecessityFigures {...{ question, treatment }} results={shown} />
        </>
      )}
    </AnalysisSection>
  );
}

/** What is asked, in whatever case. */
function withoutCase(config: Partial<CounterfactualConfig> = {}) {
  // Both fields are set to undefined on either side of the comparison, so they cannot make a
  // difference. The empty default stands for an answer that was never stored.
  return { ...config, dataSet: undefined, factual: undefined };
}

interface NecessityFiguresProps {
  question: CounterfactualQuestion;
  treatment: Treatment;
  results: NecessityReport;
}

/**
 * A replicate count of 0 is read as an exact calculation, and the closing line then speaks of no
 * sampling. The PN, PS and PNS table depends on PNS being there, whereas the individual effect is
 * shown in any case.
 */
function NecessityFigures({
  question: { scope, outcome, event },
  treatment,
  results: { pn, ps, pns, tianPearlBounds: bounds, interventionalOutcomes: forced, sampling, ite },
}: NecessityFiguresProps) {
  const styles = useStyles();
  const table = useTableStyles();
  // The section returns early without an outcome, so one is present here.
  const [cause, effect] = [scope.nameOf(treatment.node), scope.nameOf(outcome!)];
  const [treated, control] = [treatment.treated, treatment.control].map((state) =>
    scope.stateText(treatment.node, state),
  );
  // PN looks only at cases where the cause and the event both occurred, PS only at those where
  // neither did. If such cases have probability 0 the figure does not exist, and the pair fills in
  // the explanation: for PN "It never happens that Cause is yes and Outcome is high". PNS has no
  // such condition and needs no sentence.
  const figures = [
    { name: 'PN', of: pn, text: NECESSITY_EXPLANATIONS.pn, never: [treated, 'is'] },
    { name: 'PS', of: ps, text: NECESSITY_EXPLANATIONS.ps, never: [control, 'is not'] },
    { name: 'PNS', of: pns, text: NECESSITY_EXPLANATIONS.pns, never: undefined },
  ];
  const { mean, sd, quantiles } = ite;
  // The middle half runs from the 25th to the 75th percentile and is given only if no event is set
  // and both ends are finite. The first check also proves that the quantiles exist, so the second
  // can read them directly. These figures are rounded on the scale of the sd, or of 1 when it is 0
  // or missing.
  const hasMiddle = event === undefined && isFiniteNumber(quantiles?.[25]) && isFiniteNumber(quantiles[75]);
  return (
    <>
      {pns && (
        <table className={mergeClasses(table.table, styles.table)} aria-label="Probabilities of causation">
          <tbody>
            {figures.map(({ name, of, text, never }) => (
              <tr key={name}>
                <td>{name}</td>
                <td align="right">
                  <b>{causalFigure(of?.value)}</b>
                </td>
                <td>
                  {text}
                  {!isFiniteNumber(of?.value) &&
                    never &&
                    ` It never happens that ${cause} is ${never[0]} and ${effect} ${never[1]} ${event}.`}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {bounds && (
        <div>
          Tian–Pearl bounds on PNS: {causalFigure(bounds.lower)} to {causalFigure(bounds.upper)}.
        </div>
      )}
      {forced && (
        <div>
          P({effect} = {event} | do({cause} = {treated})) = {causalFigure(forced.pTreatedEvent)}; with do(
          {cause} = {control}): {causalFigure(forced.pControlEvent)}.
        </div>
      )}
      <div>
        Individual effect ({cause} {treated} minus {control}): mean <b>{causalFigure(mean, sd || 1)}</b>, sd{' '}
        {isFiniteNumber(sd) ? causalFigure(sd, sd || 1) : NO_FIGURE}
        {hasMiddle &&
          `, middle half ${causalFigure(quantiles[25], sd || 1)} to ${causalFigure(quantiles[75], sd || 1)}`}
      </div>
      <MutedText>
        {sampling.replicates
          ? `Sampled: ${grouped(sampling.particleCount)} particles × ${sampling.replicates} replicates. More particles tighten the figures (the error shrinks as 1/√N).`
          : 'Exact: no sampling was needed for this twin.'}
      </MutedText>
    </>
  );
}
