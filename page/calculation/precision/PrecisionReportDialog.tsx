/*
 * Draws the window that tells how precise the last particle run was and from which a further run
 * can be started. The exported component decides between nothing, a waiting window and the report
 * itself. The report merges what the model's cases stored about their precision, weighs the run's
 * case to work out the next offer, and lets the reader look at one case in detail. Open flag,
 * model and last request live in the model store, so closing, marking a node and starting a run
 * all go through it.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { TargetRegular } from '@fluentui/react-icons';
import { useMemo, useState } from 'react';
import type { Case, Model, NodeRef, SharpenRequest } from '../../../common/document/documentTypes';
import { particleCountOf, refineTargetOf } from '../../../common/document/particleSettings';
import type { SharpenedFigure } from '../../../common/document/resultTypes';
import { dateTimeText } from '../../../common/text/dateTexts';
import { precisionLadderOffer } from '../../engine/figures/precisionLadder';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { exactWord, isExactThroughout } from '../../model/cases/figureExactness';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { DialogFooterSlot, FloatingWindow } from '../../widgets/FloatingWindow';
import { CaseSelector } from '../../widgets/pickers/CaseSelector';
import { maxParticlesUsed } from '../offers/exactRouteOffers';
import { reportTimesNote, scopeLabel } from '../offers/offerTexts';
import {
  PrecisionCostsSection,
  PrecisionSummarySection,
  ReportSection,
} from '../offers/PrecisionOfferSections';
import { mergedPrecisionReport, type OfferChoice, runRequestForOffer } from '../offers/precisionOffers';
import { useSaveParticleSetDialog } from '../particleSets/particleDialogStores';
import { calculateCommand } from '../run/calculateCommand';
import { useCalculationBusy } from '../run/useCalculationBusy';
import { nodeNames } from './PrecisionCard';
import { PrecisionCaseDetail } from './PrecisionCaseDetail';
import { type PrecisionAnalysis, precisionAnalysis } from './precisionAnalysis';
import { type PrecisionMark, withPrecisionMark } from './precisionMarks';
import { type DescribedRun, lastAccuracyRun, precisionStaleNote, runSummaryLine } from './runSummary';

const useStyles = makeStyles({
  report: {
    display: 'flex',
    flexDirection: 'column',
    gap: '16px',
    padding: '4px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  head: { display: 'flex', flexDirection: 'column', gap: '4px' },
  stale: { fontWeight: 600, color: 'var(--colorStatusWarningForeground1)' },
  footer: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  hint: { flex: 1, minWidth: 0 },
  leftOut: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 1fr) max-content',
    alignItems: 'center',
    gap: '4px 12px',
  },
});

/**
 * Handlers read the store through this at the moment they run, without subscribing; components use
 * the hook for what they draw.
 */
const store = useModelStore.getState;
const close = () => store().setAccuracyRunOpen(false);

/** What the last calculation with particles reached, case by case, and what more precision would cost. */
export function PrecisionReportDialog() {
  // The hooks come before the early returns, because React needs the same hooks in the same order
  // on each render.
  const isOpen = useModelStore((state) => state.accuracyRunOpen);
  const busy = useCalculationBusy();
  const model = useModelStore((state) => state.model);
  const stored = useModelStore((state) => state.lastAccuracyRun);
  if (!isOpen) return null;
  // Being busy comes before looking up a run, so an older report does not stand there while a new
  // one is being calculated.
  if (busy) return <CalculatingWindow />;
  const run = lastAccuracyRun(model, stored);
  // Without a run to describe nothing is drawn, although the open flag stays set.
  return run && <ReportWindow run={run} />;
}

/**
 * Stands in for the report during a calculation. Closing it merely clears the open flag; stopping
 * the run goes through the cancel function in the store.
 */
function CalculatingWindow() {
  const styles = useStyles();
  // The store may hold no cancel function; the null is turned into undefined below, where the bar
  // takes an optional handler.
  const cancel = useModelStore((state) => state.calcCancel);
  return (
    <FloatingWindow
      title="Precision report"
      icon={<TargetRegular />}
      initial={{ x: 120, y: 48, w: Math.min(520, window.innerWidth - 48), h: 170 }}
      onClose={close}
    >
      <div className={styles.report}>
        Calculating: the report appears here when every stage of the run has finished.
      </div>
      <DialogFooterSlot>
        <AnalysisRunBar inline hasResult={false} running onRun={() => {}} onCancel={cancel ?? undefined} />
      </DialogFooterSlot>
    </FloatingWindow>
  );
}

function ReportWindow({ run }: { run: DescribedRun }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const failure = useModelStore((state) => state.lastRunFailure);
  const calculating = useCalculationBusy();
  // Null until the reader picks a case, so that until then the detail follows the active case.
  const [picked, setPicked] = useState<string | null>(null);
  // The case of the run may have been deleted since; the first case then takes its place.
  const runCase = caseById(model, run.dataSetId) ?? model.dataSets[0];
  // A picked id whose case no longer exists finds nothing and falls through to the active case,
  // then to the case of the run.
  const shown = (picked && caseById(model, picked)) || caseById(model, activeCaseId) || runCase;
  // Cases without a report add an empty list and so drop out: with reports on two of three cases,
  // two are merged.
  const report = useMemo(
    () => mergedPrecisionReport(model.dataSets.flatMap(({ precisionReport }) => precisionReport ?? [])),
    [model.dataSets],
  );
  // The returned function carries its own cache, so it must be kept between renders. A change of
  // model or run case makes a new one, which keeps old analyses from outliving the model they were
  // made for.
  const analysisOf = useMemo(() => caseAnalysis(model, runCase), [model, runCase]);
  const exact = isExactThroughout(model, runCase);
  // Rests on the case of the run, not on the one shown: picking another case in the selector
  // leaves the footer's offer as it is. The exact flag is either false or the word that describes
  // the exactness.
  const offer = reportOffer(model, analysisOf(runCase), {
    calculating,
    exact: exact && exactWord(runCase),
  });
  // Both lists default to empty, as a model may have no particle settings at all.
  const { requiredNodes = [], ignoredNodes = [] } = model.settings?.particle ?? {};
  const without = useMemo(() => casesWithoutReport(model), [model]);
  const stale = precisionStaleNote(run.at, failure);
  const cases = ownCases(model).length;
  const times = reportTimesNote(report?.footing);
  const nameOf = nodeNames(model);
  // Closes first, then reads the last request at the time of the click, so the new run builds on
  // the latest one. The promise is deliberately not awaited.
  const take = (choice: OfferChoice) => {
    close();
    const { lastRunRequest } = store();
    void calculateCommand(
      runRequestForOffer(lastRunRequest, choice, offer.startCount, maxParticlesUsed(model)),
    );
  };
  // The size is capped by the browser window: at 900 by 700 pixels the dialog becomes 852 by 628
  // instead of 1040 by 820.
  return (
    <FloatingWindow
      title="Precision report"
      icon={<TargetRegular />}
      initial={{
        x: 120,
        y: 48,
        w: Math.min(1040, window.innerWidth - 48),
        h: Math.min(820, window.innerHeight - 72),
      }}
      onClose={close}
    >
      <div className={styles.report}>
        <div className={styles.head}>
          <span>
            {runSummaryLine(model, run)}
            {run.fromHistory && ` · from the Run history, ${dateTimeText(run.at)}`}
          </span>
          {stale && <span className={styles.stale}>{stale}</span>}
        </div>
        {report ? (
          <>
            <PrecisionSummarySection
              report={report}
              onTake={take}
              busy={calculating}
              nameOf={nameOf}
              mustMeet={requiredNodes.length > 0}
            />
            <PrecisionCostsSection
              report={report}
              asked={run.target > 0 ? run.target : undefined}
              onTake={take}
              busy={calculating}
              nameOf={nameOf}
            />
            {times && <MutedText>{times}</MutedText>}
            {without.open.length > 0 && (
              <MutedText>{`No report for ${without.open.join(', ')}: to be calculated again.`}</MutedText>
            )}
            {without.others.length > 0 && (
              <MutedText>{`No report for ${without.others.join(', ')}: ${NOT_REPORTED}.`}</MutedText>
            )}
          </>
        ) : (
          <ReportSection title="Summary" scope={scopeLabel('summary', cases)}>
            {without.open.length
              ? 'The model has changed since this run, so its report no longer holds. Calculate again for a new one.'
              : `This run has no precision report: it was ${NOT_REPORTED}.`}
          </ReportSection>
        )}
        <ReportSection
          title={cases > 1 ? 'In detail, for one case' : 'In detail'}
          scope={scopeLabel('detail', cases)}
        >
          <CaseSelector value={shown.id} onChange={setPicked} />
          <PrecisionCaseDetail
            key={shown.id}
            dataSet={shown}
            run={run}
            analysis={analysisOf(shown)}
            report={report}
            onMark={setMark}
          />
        </ReportSection>
        {ignoredNodes.length > 0 && <LeftOutNodes nodes={ignoredNodes} />}
      </div>
      <DialogFooterSlot>
        <ReportFooter offer={offer} runCase={runCase} allExact={exact} />
      </DialogFooterSlot>
    </FloatingWindow>
  );
}

/**
 * Completes two different sentences, one after a list of cases and one after "it was", so its
 * wording has to fit both. Being read during rendering, it may stand below the component.
 */
const NOT_REPORTED = 'not calculated with the particle engine, or by an engine before precision reports';

/** Those that lack results lost their report with them. */
function casesWithoutReport(model: Model) {
  // Splits the cases lacking a report by whether they still need calculating. If A has a report, B
  // has none and needs calculation, and C has none but needs nothing, open holds B and others
  // holds C. The two groups get different explanations in the window.
  const without = ownCases(model).filter(({ precisionReport }) => !precisionReport);
  const open = without.filter((each) => caseNeedsCalc(model, each));
  const others = without.filter((each) => !open.includes(each));
  return { open: open.map(({ id }) => id), others: others.map(({ id }) => id) };
}

/** Weighs the figures of any case by the same rule. */
function caseAnalysis(model: Model, { sharpen }: Case) {
  const settings = model.settings?.particle;
  // The figure comes from the run's case and is used for whichever case is analysed later, so all
  // are held against the same request.
  const { network, node, state } = sharpen ?? {};
  // Keyed by the case object, not its id, so a replaced case object counts as a new one. When the
  // case shown is the run's own, the offer and the detail share one analysis.
  const analyses = new Map<Case, PrecisionAnalysis>();
  return (dataSet: Case) => {
    const known = analyses.get(dataSet);
    // A sharpened figure is passed on when both network and node are known; its state may stay
    // undefined.
    const analysis =
      known ??
      precisionAnalysis(model, dataSet, {
        target: refineTargetOf(settings),
        ignored: settings?.ignoredNodes,
        sharpened: network && node ? { network, node, state } : null,
      });
    analyses.set(dataSet, analysis);
    return analysis;
  };
}

/**
 * Turns one case's analysis into the offer that the footer words and starts from.
 */
function reportOffer(
  { settings }: Model,
  analysis: PrecisionAnalysis,
  flags: Pick<Parameters<typeof precisionLadderOffer>[3], 'calculating' | 'exact'>,
) {
  // The widest relative interval of the networks decides. A network without one counts as 0: with
  // 0.04, 0.12 and a missing value the result is 0.12. The leading 0 keeps an empty list from
  // giving minus infinity.
  const widest = Math.max(0, ...analysis.networks.map(({ relCi = 0 }) => relCi));
  // A particle count of 0 falls back to the count in the settings, and a widest interval of 0 is
  // passed as undefined, meaning that nothing was measured.
  return precisionLadderOffer(
    settings?.particle,
    analysis.particles || particleCountOf(settings?.particle),
    widest || undefined,
    { calculated: analysis.sampled > 0, ...flags },
  );
}

/** A mark counts for every case. Results stay: only the rule of the next run changes. */
function setMark(node: NodeRef, mark: PrecisionMark) {
  // Reads the settings at the time of the click, so marks set one after another build on each
  // other.
  const { model, setModelSettings } = store();
  const particle = withPrecisionMark(model.settings?.particle, node, mark);
  // Settings left without a key are stored as undefined rather than as an empty object.
  setModelSettings({ particle: Object.keys(particle).length ? particle : undefined });
}

function LeftOutNodes({ nodes }: { nodes: readonly NodeRef[] }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  return (
    <FoldedPart title={`Nodes left out (${nodes.length})`}>
      <MutedText>
        Out of the sign-off rule for every case; still calculated. Bring one back to count it again.
      </MutedText>
      <div className={styles.leftOut}>
        {nodes.map(({ network: networkId, node: nodeId }) => {
          // The settings keep ids only, and the network or node may be gone or unnamed; the id is
          // then displayed instead.
          const network = networkById(model, networkId);
          const name = network?.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
          // Three siblings without a wrapping row, so that they fall into the three columns of the
          // grid. Elements in an array need keys, hence the suffixes.
          return [
            <span key={`${networkId} ${nodeId} network`}>{network?.name || networkId}</span>,
            <span key={`${networkId} ${nodeId} node`}>{name}</span>,
            <Button
              key={`${networkId} ${nodeId} back`}
              size="small"
              onClick={() => setMark({ network: networkId, node: nodeId }, 'none')}
            >
              Bring back
            </Button>,
          ];
        })}
      </div>
    </FoldedPart>
  );
}

interface ReportFooterProps {
  offer: ReturnType<typeof reportOffer>;
  runCase: Case;
  /** Nothing was sampled in that case. */
  allExact: boolean;
}

function ReportFooter({ offer, runCase, allExact }: ReportFooterProps) {
  const { sharpen } = runCase;
  const styles = useStyles();
  const calculating = useCalculationBusy();
  // Any case set to the particle engine is enough to offer saving, not just the case of the run.
  const hasParticles = useModelStore(({ model }) =>
    model.dataSets.some(({ engine }) => engine === 'particle'),
  );
  // Repeats the figure request if the run's case has one; otherwise the whole model is refined
  // from the offered start count.
  const request: RunRequest = sharpen
    ? { sharpen: sharpenRequestOf(sharpen) }
    : { refine: { startCount: offer.startCount } };
  // A figure request may be repeated even when the offer is disabled, since it does not depend on
  // the offer. A running calculation or an exact case blocks both kinds.
  const mayRerun = !calculating && !allExact && (!!sharpen || offer.enabled);
  // Swaps this window for the rule dialog, handing over the figure of this run or, without one,
  // the whole-model rule.
  const openRunToPrecision = () => {
    close();
    const { network, node, statistic, percentile } = sharpen ?? {};
    store().setSharpenOpen(
      true,
      sharpen ? { mode: 'figure', network, node, statistic, percentile } : { mode: 'model' },
    );
  };
  return (
    <div className={styles.footer}>
      <span className={styles.hint}>
        <MutedText>{offer.hint}</MutedText>
      </span>
      {hasParticles && !allExact && (
        <AppTooltip
          relationship="description"
          content="Save this run's particles so it can be reloaded later without recalculating."
        >
          <Button size="small" onClick={() => useSaveParticleSetDialog.getState().setOpen(true)}>
            Save particles
          </Button>
        </AppTooltip>
      )}
      <AppTooltip
        relationship="description"
        content={
          allExact
            ? `Nothing to run: every figure in this case is ${exactWord(runCase)}.`
            : 'Change the rule: the whole model, or one figure you name.'
        }
      >
        <Button size="small" disabledFocusable={calculating || allExact} onClick={openRunToPrecision}>
          Run to precision…
        </Button>
      </AppTooltip>
      <AnalysisRunBar
        inline
        hasResult
        running={false}
        emphasis={false}
        disabled={!mayRerun}
        tip={sharpen ? 'Run the same request again: the same node, statistic and closeness.' : offer.hint}
        onRun={() => void calculateCommand(request)}
      />
      <Button size="small" onClick={close}>
        Close
      </Button>
    </div>
  );
}

/** What was asked for, without what came of it. */
function sharpenRequestOf(figure: SharpenedFigure): SharpenRequest {
  // Peels off the outcome and keeps the rest as the request. An outcome field added to the type
  // later must be named here too, or it travels along with the next request; the cast keeps the
  // compiler from noticing.
  const { value, halfWidth, particles, status, toleranceAbs, attempts, ...request } = figure;
  return request as SharpenRequest;
}
