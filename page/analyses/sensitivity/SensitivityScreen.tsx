/*
 * Lays out the page of one sensitivity analysis from a single state object that the parent passes
 * in. The run bar, the mode choice and the engine banner call functions of that state, and the
 * other parts show what it then holds. Until there is a report the inputs and options stand open
 * on the page; afterwards they fold into a disclosure above the result. While an engine warning
 * stands, a banner lets the user keep the old result or recalculate it.
 */
import { Button } from '@fluentui/react-components';
import { engineTitle } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { Banner } from '../../kit/blocks/Banner';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText } from '../../kit/text/MutedText';
import { AnalysisBanners } from '../AnalysisBanners';
import { Chooser, ChooserRow, PageColumn } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { RunOutcome } from '../run/RunOutcome';
import { FurtherCases, ScopeText, SensitivityChoosers, SensitivityStatus } from './SensitivityChoosers';
import { inputsText, SensitivityInputs } from './SensitivityInputs';
import { optionsText, SensitivityOptions } from './SensitivityOptions';
import { SensitivityReportViews } from './SensitivityReportViews';
import type { SensitivityState } from './useSensitivityState';

/** The page of a sensitivity analysis, from the choice of its target to its charts. */
export function SensitivityScreen({ state }: { state: SensitivityState }) {
  const { choices, read, report, locked, status, inputs, stale } = state;
  // A run needs an unlocked page, a target and at least one input. The run bar gives up its
  // emphasis while the engine warning is up, because the banner then carries the primary button.
  // The cancelled notice waits until nothing is running, so it does not stand beside a new run.
  return (
    <PageColumn>
      <ChooserRow>
        <SensitivityChoosers state={state} />
        <SensitivityStatus state={state} />
        <AnalysisRunBar
          hasResult={!!report}
          running={read.running}
          cancelling={read.cancelling}
          disabled={locked || !choices.target || !inputs.length}
          emphasis={status.needsAction && !state.engineWarning}
          onRun={state.run}
          onCancel={() => {
            // One cancel button stands for two pieces of work: the reading of this case and the
            // calculation of the further cases. Both calls are needed, as neither object is told
            // about the other here.
            read.cancel();
            state.others.cancel();
          }}
        />
      </ChooserRow>
      <EngineWarning state={state} />
      <InputsAndOptions state={state} />
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      <OtherCase state={state} />
      <AnalysisBanners locked={locked} stale={stale} />
      <SensitivityReportViews state={state} />
    </PageColumn>
  );
}

/** How the result is made: a line that names it, once there is a result to read. */
function InputsAndOptions({ state }: { state: SensitivityState }) {
  // Built once and placed in one of two spots below, so the controls are the same with and without
  // a report.
  const choices = (
    <>
      <ScopeText state={state} />
      <ModeRow state={state} />
      <div>
        <SensitivityInputs state={state} />
        <FurtherCases state={state} />
        <SensitivityOptions state={state} />
      </div>
    </>
  );
  if (!state.report) return choices;
  const mode = state.choices.mode === 'auto' ? 'automatic' : 'manual';
  // The folded line still tells how the result was set up, with the mode and inputs first and the
  // options after the dot. Whether it is open is kept in the shared state, not in this component,
  // so other parts of the page can open or close it too.
  return (
    <Disclosure
      closed="Inputs and options"
      aside={[`${mode}, ${inputsText(state)}`, optionsText(state)].join(' · ')}
      isOpen={state.choicesOpen}
      onToggle={state.setChoicesOpen}
    >
      <PageColumn>{choices}</PageColumn>
    </Disclosure>
  );
}

/** A result of another engine is not replaced without a word. */
function EngineWarning({ state }: { state: SensitivityState }) {
  const { analysis, usesParticles, engineWarning, setEngineWarning, runNow } = state;
  if (!engineWarning) return null;
  // A result that records no engine counts as one of 'tpx'. With no engine recorded and
  // usesParticles false, the banner names the 'tpx' title as the old engine and the 'dd' title as
  // the new one.
  const before = engineTitle(analysis.engine ?? 'tpx');
  const now = engineTitle(usesParticles ? 'tpx' : 'dd');
  return (
    <Banner
      intent="warning"
      actions={
        <>
          <Button size="small" onClick={() => setEngineWarning(false)}>
            Keep {before} result
          </Button>
          <Button
            size="small"
            appearance="primary"
            onClick={() => {
              // The flag is cleared before the run starts, so the banner does not stay up while
              // the calculation goes on. The promise of runNow is dropped on purpose: nothing here
              // waits for it.
              setEngineWarning(false);
              void runNow();
            }}
          >
            Recalculate under {now}
          </Button>
        </>
      }
    >
      This analysis was computed under {before}. Recalculating now replaces it with a {now} result.
    </Banner>
  );
}

const MODE_HINTS = {
  auto: 'The tool finds the most influential inputs for you, ranked by mutual information.',
  manual: 'You choose exactly which inputs to test against your own expectations.',
};

function ModeRow({ state }: { state: SensitivityState }) {
  const { choices, change, fixed, usesParticles, read } = state;
  // Without particles there is no mode to choose, so an explanation takes the place of the
  // control.
  if (!usesParticles)
    return (
      <MutedText>
        Dynamic Discretisation runs a separate computation per input, so sensitivity is manual — choose the
        inputs to test. (Switch the model to the particle engine for automatic ranking.)
      </MutedText>
    );
  return (
    <Chooser label="Inputs">
      <SegmentedChoice
        ariaLabel="Choice of inputs"
        value={choices.mode}
        disabled={fixed}
        options={[
          ['auto', 'Automatic'],
          ['manual', 'Manual'],
        ]}
        onChange={(mode: 'auto' | 'manual') => {
          // Only the mode is handed over as a change. The error is cleared with it, since it
          // belongs to a run under the earlier mode and RunOutcome would go on showing it.
          change({ mode });
          read.setError(undefined);
        }}
      />
      <MutedText>{MODE_HINTS[choices.mode]}</MutedText>
    </Chooser>
  );
}

/**
 * Each text follows the case id and a colon in OtherCase, which is why they start in lower case.
 */
const CASE_TEXTS = {
  queued: 'calculating in the background (queued)…',
  running: 'calculating in the background…',
  cancelled: 'cancelled - Calculate runs it again.',
  notCalculated: 'not calculated - calculate this case first, then Calculate here.',
  failed: 'its sensitivity could not be calculated.',
};

/** How it stands with the further cases of the analysis. */
function OtherCase({ state: { others, choices } }: { state: SensitivityState }) {
  const status = entryOf(others.statuses, choices.caseId);
  // The status belongs to the chosen case, while isRunning covers the further cases together, so
  // either can be there alone. If the chosen case has no status but others are running, only the
  // cancel button shows.
  if (!status && !others.isRunning) return null;
  return (
    <span style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
      {status && (
        <MutedText>
          {choices.caseId}: {CASE_TEXTS[status]}
        </MutedText>
      )}
      {others.isRunning && (
        <Button size="small" onClick={others.cancel}>
          Cancel the other cases
        </Button>
      )}
    </span>
  );
}
