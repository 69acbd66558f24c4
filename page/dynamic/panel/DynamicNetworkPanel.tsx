/*
 * Draws the controls above a dynamic network: its status, the steps ahead, the time table, the
 * Calculate button, the More menu and the last result. The planned step for the active case is the
 * centre of it, as it decides the status, whether Calculate is blocked and whether an unrolled
 * view is out of date. A result that no longer fits the model stays visible but is marked as
 * outdated. Handlers that change something read the store again when clicked, since the model can
 * have moved on after the last drawing.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { useMemo, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { counted } from '../../../common/text/countTexts';
import { withCalculationLock } from '../../calculation/run/calculationLock';
import { useCalculationBusy } from '../../calculation/run/useCalculationBusy';
import { MissingStepsButton } from '../../data/timeTable/MissingStepsButton';
import { StepsAheadInput } from '../../data/timeTable/StepsAheadInput';
import { TimeTableDialog } from '../../data/timeTable/TimeTableDialog';
import { saveDataTableAndRebuild } from '../../engine/constructs/rebuildFromTables';
import { calculateDynamicNetwork } from '../../engine/dynamicRun/dynamicNetworkRun';
import { plannedStepIn } from '../../engine/dynamicRun/dynamicStepKeys';
import { calculationRefusal } from '../../engine/planning/calculationRefusal';
import { DBN_UNAVAILABLE } from '../../engine/routes/dbnRoutes';
import { PanelBox } from '../../kit/blocks/PanelBox';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { caseById, networkById } from '../../model/document/modelLookUps';
import {
  timeTableColumns,
  timeTableOf,
  unreadColumns,
  unreadColumnsText,
} from '../../model/document/timeTable';
import { forecastStepsOf, inputNodesOf } from '../../model/dynamic/forecastSteps';
import { missingStepsText } from '../../model/dynamic/forecastTable';
import { jsonKey, seriesViewOutdated } from '../../model/dynamic/stepKeys';
import { approximationNotes } from '../../model/dynamic/stepPlan';
import { timeTableGaps, withMissingSteps } from '../../model/dynamic/timeTableGaps';
import { unrolledViewsOf } from '../../model/dynamic/writeOutNetworks';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DbnMoreMenu } from './DbnMoreMenu';
import { DbnProgressView } from './DbnProgressView';
import { type DbnStatus, dbnStatus } from './dbnStatus';
import { StepRow } from './StepRow';
import { useDbnReadiness } from './useDbnReadiness';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '2px 6px' },
  notes: {
    maxWidth: '520px',
    whiteSpace: 'normal',
    color: 'var(--colorStatusWarningForeground1)',
  },
  status: { display: 'inline-flex', alignItems: 'center', gap: '4px', fontWeight: 600 },
  old: { display: 'inline-flex', gap: '4px', color: 'var(--colorStatusWarningForeground1)' },
});

/** The controls of a dynamic network, over its drawing. */
export function DynamicNetworkPanel({ networkId }: { networkId: string }) {
  // The network is looked up here, apart from the panel, so that Panel can rely on having one.
  // After a deletion the id finds nothing and nothing is drawn.
  const model = useModelStore((state) => state.model);
  const network = networkById(model, networkId);
  return network ? <Panel model={model} network={network} /> : null;
}

function Panel({ model, network }: { model: Model; network: Network }) {
  const styles = useStyles();
  const { id, name } = network;
  const caseId = useModelStore((state) => state.activeCaseId);
  const stored = useModelStore((state) => entryOf(state.dbnResults, id));
  // Kept between renders: opening the time table or a change in the results does not plan the step
  // again, but a change of the model, the network or the case does.
  const plan = useMemo(() => plannedStepIn(model, id, caseId), [model, id, caseId]);
  const { step } = plan;
  const result = stored?.result;
  const shown = caseById(model, caseId);
  // Needs a stored result and a case that still exists; without either, nothing is called
  // outdated.
  const outdated = !!stored && !!shown && !hasCurrentAnswer(model, network, shown);
  // An outdated result is withheld as null, so the status describes the step as it is now and not
  // an answer to an earlier network.
  const status = dbnStatus(plan, (!outdated && result) || null, useDbnReadiness(step, network));
  const unread = unreadColumns(model, network);
  // Warnings shown above the controls: what is approximated in this step, then the columns of the
  // time table that the network does not read. They are keyed by their own text when drawn.
  const notes = [
    ...approximationNotes(model, id, step),
    ...(unread.length ? [unreadColumnsText(unread)] : []),
  ];
  // The networks written out from this one. The first stands for the whole set: its stored key is
  // compared with the key of the current step, and a difference shows the "Unrolled, out of date"
  // mark.
  const views = unrolledViewsOf(model, id);
  const [isTableOpen, setTableOpen] = useState(false);
  // Disables the field for the steps ahead; the other controls in the row don't take it from here.
  const locked = useModelLocked();
  const { setDbnSettings } = useModelStore.getState();
  // Calculate gets one reason for being blocked, an unsuitable engine before the problems of the
  // plan. It is the primary button while there is no result or an outdated one, and steps back
  // once the answer is current.
  return (
    <PanelBox>
      {notes.length > 0 && (
        <div className={styles.notes}>
          {notes.map((note) => (
            <div key={note}>{note}</div>
          ))}
        </div>
      )}
      {network.seriesViewOf && <SeriesOrigin model={model} network={network} />}
      <div className={styles.row}>
        <StatusMark status={status} />
        <StepsAheadInput
          compact
          fromData={timeTableOf(model, network)?.rows.length}
          ahead={forecastStepsOf(network)}
          disabled={locked}
          onAhead={(horizon) => setDbnSettings(id, { horizon })}
          dataWord="table"
          tip="The time steps the network runs over: one per row of the time table (its data), then the steps you add after it (a forecast, or - with no table - the whole run)."
        />
        <AppTooltip
          relationship="description"
          content="The time table: a row per step, a column per variable, the time column, and the inputs over the added steps."
        >
          <Button size="small" onClick={() => setTableOpen(true)}>
            Time table
          </Button>
        </AppTooltip>
        <MissingSteps model={model} network={network} />
        <CalculateNetwork
          networkId={id}
          blocked={status.tooOld ? DBN_UNAVAILABLE : step ? null : `Not ready: ${plan.problems.join(' ')}`}
          prominent={!result || outdated}
        />
        {views.length > 0 && views[0].unrolledFrom!.key !== jsonKey(step) && (
          <AppTooltip
            relationship="description"
            content={`The unrolled view was written out from ${name} as it was: the network or its time table has changed since. Unroll again (in More) to bring it up to date.`}
          >
            <span className={styles.old}>
              <WarningRegular fontSize={16} /> Unrolled, out of date
            </span>
          </AppTooltip>
        )}
        <DbnMoreMenu
          network={network}
          plan={plan}
          views={views}
          exact={status.exact}
          tooOld={status.tooOld}
        />
      </div>
      {result && <StepRow model={model} network={network} result={result} outdated={outdated} />}
      <TimeTableDialog networkId={id} open={isTableOpen} onClose={() => setTableOpen(false)} />
    </PanelBox>
  );
}

/**
 * The keys are the tones that dbnStatus can give, so a new tone needs its colour here.
 */
const TONES = {
  warning: 'var(--colorStatusWarningForeground1)',
  success: 'var(--colorStatusSuccessForeground1)',
  neutral: 'var(--colorNeutralForeground2)',
};
/**
 * Signs in front of the status label, so that it does not rely on colour alone.
 */
const MARKS = { warning: <WarningRegular fontSize={16} />, exact: '▲', about: '≈' };

/**
 * Shows the status in short, with the rest in its tip. A label such as "Exact · 12 steps" is cut
 * at the first " · " and reads "Exact" in the row, while the tip and the accessible name keep it
 * whole.
 */
function StatusMark({ status: { label, mark, tone, explanation, warnings } }: { status: DbnStatus }) {
  const { status } = useStyles();
  // The warnings stand before the explanation, as they are about this network and its present
  // state.
  const tip = (
    <>
      <strong>{label}</strong>
      {warnings.length > 0 && <div>{warnings.join(' ')}</div>}
      <div>{explanation}</div>
    </>
  );
  return (
    <AppTooltip content={tip} relationship="description">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: its tip says what no other place does */}
      <span className={status} style={{ color: TONES[tone] }} tabIndex={0} role="img" aria-label={label}>
        {MARKS[mark]} {label.split(' · ', 1)[0]}
      </span>
    </AppTooltip>
  );
}

interface CalculateNetworkProps {
  /**
   * Compared with the id of the running calculation, to tell this network's run from one of
   * another network.
   */
  networkId: string;
  /** Why the network can't be calculated. */
  blocked: string | null;
  /**
   * Draws the button as the primary one; it has no influence on whether it can be pressed.
   */
  prominent: boolean;
}

/**
 * The Calculate button, with the progress beside it while this network runs. It is disabled during
 * other calculations too, but the spinner and the progress appear just for its own. Being disabled
 * yet focusable, it still lets keyboard users reach the tip that says why it is blocked.
 */
function CalculateNetwork({ networkId, blocked, prominent }: CalculateNetworkProps) {
  // Holds the id of the network being calculated, not a mere yes or no.
  const running = useModelStore((state) => state.dbnCalculating);
  const isBusy = useCalculationBusy();
  const isOwn = running === networkId;
  // The refusal is worked out inside the lock and from the model in the store at that moment, not
  // from the one last drawn. A refusal is shown as the calculation error and the engine is not
  // asked.
  const calculate = () =>
    withCalculationLock(async () => {
      const { model, setCalcError } = useModelStore.getState();
      const refusal = calculationRefusal(model, [networkId]);
      if (refusal) setCalcError(refusal);
      else await calculateDynamicNetwork(networkId);
    });
  return (
    <>
      <AppTooltip
        content={blocked ?? 'Calculate the network over its time table.'}
        relationship="description"
      >
        <Button
          size="small"
          appearance={prominent ? 'primary' : 'secondary'}
          icon={isOwn ? <Spinner size="extra-tiny" /> : undefined}
          disabledFocusable={!!blocked || isBusy}
          onClick={calculate}
        >
          {isOwn ? 'Calculating…' : 'Calculate'}
        </Button>
      </AppTooltip>
      {isOwn && <DbnProgressView networkId={networkId} />}
    </>
  );
}

/**
 * Offers to insert rows for the time steps that the table skips. The rows are left blank for the
 * network to infer, which is why two cases are locked: a table linked to a file, and one with an
 * input, whose value has to be given at each step.
 */
function MissingSteps({ model, network }: { model: Model; network: Network }) {
  const gaps = timeTableGaps(model, network);
  const stored = timeTableOf(model, network);
  const columns = timeTableColumns(network, stored);
  // The first input node with a column in the table; it is named in the reason for the lock.
  const input = inputNodesOf(model, network).find(({ id }) => columns.has(id));
  // The table is fetched anew at the click, as cells may have been edited since the drawing. The
  // question whether a calculation runs comes last, so it is not asked when there is no table or
  // no gap.
  const fill = async () => {
    const { model: now } = useModelStore.getState();
    const table = timeTableOf(now, networkById(now, network.id));
    if (!table || !gaps || refusedWhileCalculating()) return;
    // Awaited, so that the notice appears after the rows are saved and what depends on the table
    // has been rebuilt.
    await saveDataTableAndRebuild(withMissingSteps(table, gaps));
    notify({
      intent: 'success',
      timeout: 6000,
      title: `${counted(gaps.missing.length, 'missing step')} inserted`,
      body: `Blank rows for ${missingStepsText(gaps)} in the time table; recalculate to infer them.`,
    });
  };
  // The link is named before the input, because a linked table has to be completed in its file in
  // either case. With neither, the reason is empty and the button is free to use.
  return (
    <MissingStepsButton
      gaps={gaps}
      onFill={fill}
      where="time table"
      lockedReason={
        stored?.link
          ? 'The time table is linked to a file, so add the missing rows there (blank values are inferred).'
          : input &&
            `${input.name} is set each step, so a blank row would lack its value: add the missing rows in the time table.`
      }
    />
  );
}

/** Where a network that shows a time series came from, and the way back. */
function SeriesOrigin({ model, network }: { model: Model; network: Network }) {
  const styles = useStyles();
  const { id, name, seriesViewOf } = network;
  // Undefined once the series has been deleted. The line then says so, and there is no button to
  // go back.
  const series = networkById(model, seriesViewOf?.network);
  // Going back removes this network together with its time table, so edits made here would be lost
  // with it.
  const goBack = async () => {
    const { askConfirm, backToSeries } = useModelStore.getState();
    const isEdited = seriesViewOutdated(model, network);
    // A view that was not edited goes back at once; the question is asked just when there is
    // something to lose, and refusing it leaves the network as it is.
    const isSure =
      !isEdited ||
      (await askConfirm(`Go back to ${series?.name || 'the series'}?`, {
        message: `${name} has been edited since it was shown from the series: going back removes it with its edits. You can undo it (Ctrl+Z).`,
        confirmLabel: 'Go back',
        danger: true,
      }));
    // Tested after the question and not before it, because a calculation can start while the
    // dialog is open.
    if (isSure && !refusedWhileCalculating()) backToSeries(id);
  };
  return (
    <div className={styles.row}>
      <AppTooltip
        relationship="description"
        content={
          series
            ? `${series.name} shown as its dynamic network. While its nodes and links are the series' own it calculates as the series - priors, fixed parameters, values and steps ahead may change; a change to its nodes, links or expressions calculates it as a step.`
            : 'The series this was shown from is no longer in the model: this is now a dynamic network of its own.'
        }
      >
        <span>Shown from {series?.name ?? 'a series no longer in the model'}</span>
      </AppTooltip>
      {series && (
        <AppTooltip
          relationship="description"
          content={`Back to ${series.name}: this view and its time table are removed (asked first if it has been edited).`}
        >
          <Button size="small" onClick={goBack}>
            Back to the series
          </Button>
        </AppTooltip>
      )}
    </div>
  );
}
