/*
 * Lets the user pick nodes and cases, runs the tail figures for them and shows the stored result.
 * The chosen cases decide which nodes are eligible, and both choices feed `read.run`, whose
 * callback gets the figures from readRiskFigures and stores the report together with the selection
 * it was made from. Later renders compare that stored selection with the one on screen, and
 * storedRiskCases turns the stored data into what RiskResults draws. A run that would replace a
 * result of the other engine first waits for an answer in EngineWarning.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { engineTitle, modelDefaultEngine } from '../../../common/document/engineChoice';
import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText } from '../../kit/text/MutedText';
import { caseById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useFollowed } from '../../widgets/useFollowed';
import { AnalysisBanners } from '../AnalysisBanners';
import { Chooser, ChooserRow, PageColumn } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { overTimeNote, resolveParticleScope, WHOLE_MODEL } from '../particles/particleScope';
import { ParticleStatus, type ParticleStatusTexts } from '../particles/ScopeChoosers';
import { isSameSet, nodeRefsOf, useChosenNodes } from '../particles/useParticlePage';
import { type ParticleRead, useParticleRead } from '../particles/useParticleRead';
import { CaseChips } from '../pickers/CaseChips';
import { NodeMultiPicker } from '../pickers/NodeMultiPicker';
import { labelOf, networkLabelOf } from '../pickers/nodeTip';
import { assessAnalysisStatus, describeParticleRecalc } from '../run/analysisRunStatus';
import { RunOutcome } from '../run/RunOutcome';
import { RiskResults } from './RiskResults';
import { type NotShownNode, riskEligibleNodes } from './riskEligibleNodes';
import type { RiskSettings } from './riskKind';
import { leftOutNotes, readRiskFigures } from './riskRead';
import { storedRiskCases } from './riskReport';

type RiskAnalysis = AnalysisOf<'risk'>;

const USUAL_LEVEL = 99.5;

/** What the upper tails of numeric nodes hold, in one or more cases. */
export function RiskPage({ analysis }: { analysis: RiskAnalysis }) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const { settings } = analysis;
  const locked = !!analysis.locked;
  const scope = useMemo(() => resolveParticleScope(model, particle, WHOLE_MODEL), [model, particle]);
  // Begins with startCases and is then state of the page. On a rename each id is mapped to its new
  // one, so the case stays chosen.
  const [chosenCases, setChosenCases] = useFollowed(
    () => startCases(model, analysis),
    (ids, renames) => ids.map(renames.caseId),
    { of: analysis, as: 'cases' },
  );
  // A chosen case may since have left the model, so its id is dropped here. All that follows, from
  // the eligible nodes to the stored settings, works on `caseIds` and not on `chosenCases`.
  const caseIds = useMemo(() => chosenCases.filter((id) => caseById(model, id)), [model, chosenCases]);
  const { eligible, notShown } = useMemo(
    () => riskEligibleNodes(model, scope, caseIds),
    [model, scope, caseIds],
  );
  const {
    selected,
    setSelected,
    entries: nodes,
    changed,
  } = useChosenNodes({ analysis, scope, networkId: WHOLE_MODEL }, settings.selNodes, eligible);
  const read = useParticleRead({ caseId: caseIds, source: 'Risk', anyEngine: true });
  const sampled = caseIds.filter((id) => caseById(model, id)?.engine === 'particle');
  useSavedSetPickup(model, sampled, read.caseReady && sampled.length > 0);
  const cases = useMemo(
    () => storedRiskCases(analysis.data, settings.dataSetId ?? analysis.scope.dataSetId ?? ''),
    [analysis.data, settings.dataSetId, analysis.scope.dataSetId],
  );

  const overTime = overTimeNote(model.networks);
  const hasReport = cases.length > 0;
  const ready = nodes.length > 0 && caseIds.length > 0;
  const stale = hasReport && isAnalysisStale(model, analysis);
  // Settings without `selCases` name their single case in `dataSetId`. Both sides are compared as
  // sets, so the order does not count: stored ['a', 'b'] and chosen ['b', 'a'] are the same
  // choice.
  const storedCases = settings.selCases ?? (settings.dataSetId ? [settings.dataSetId] : []);
  const isOther = changed || !isSameSet(new Set(storedCases), new Set(caseIds));
  // A result by discretisation is whole without the case's own results, as after it was computed anew.
  const isCurrent = hasReport && !stale && !isOther && !read.showsSampled;
  // Only what the user is told goes by this eased copy: a current result then asks for no
  // calculation. `askToRun` keeps to `read`, because a new run may still have to calculate first.
  const shownRead = isCurrent ? { ...read, mustCalc: false } : read;
  const status = assessAnalysisStatus({
    ...{ ...shownRead, hasReport, stale, locked, ready },
    configDirty: isOther,
  });
  const disabled = locked || read.running;

  /** The engine of the next result, while it is not the one that the user has. */
  const [otherEngine, setOtherEngine] = useState<AnalysisEngine>();
  // Drops the engine question first, so the banner goes once the run starts, from wherever it was
  // started. The callback uses `refs` and `caseIds` as they were at the click, so the figures and
  // the stored selection belong together.
  const run = () => {
    setOtherEngine(undefined);
    const refs = nodeRefsOf(nodes);
    // Nodes of one network share an entry: refs in networks A, A and B give [A, B].
    const networkIds = [...new Set(refs.map(({ network }) => network!))];
    void read.run(async (reading) => {
      const { report, engine, isNetworkMissing } = await readRiskFigures(reading, { nodes: refs, caseIds });
      if (isNetworkMissing) reading.networksMissing();
      // Has to come after the await: the settings of this closure would put back the old level if
      // the percentile cursor was moved meanwhile.
      const { level } = currentSettings(analysis);
      // Later renders compare the page's choice with the selection stored here. The first of
      // `caseIds` also serves as `dataSetId`.
      await reading.store(analysis.id, report, engine, {
        caseIds,
        settings: { selNodes: refs, selCases: caseIds, level, dataSetId: caseIds[0] },
        scope: { networkId: WHOLE_MODEL, dataSetId: caseIds[0], scopeNetworkIds: networkIds },
      });
    }, networkIds);
  };
  // Foresees the engine of the next result and asks first if it differs from that of the stored
  // one. With a 'dd' result stored and 'tpx' next, the banner opens; with 'tpx' stored, or no
  // engine noted, the run starts at once.
  const askToRun = () => {
    const usual = modelDefaultEngine(model) === 'particle' ? 'tpx' : 'dd';
    // If a calculation must come first and `notInLastCalc` is not set, the model's default engine
    // counts. Otherwise the next result follows what the read shows now.
    const next = read.mustCalc && !read.notInLastCalc ? usual : read.showsSampled ? 'tpx' : 'dd';
    if (hasReport && analysis.engine && analysis.engine !== next) setOtherEngine(next);
    else run();
  };

  return (
    <PageColumn>
      <ChooserRow>
        <Chooser label="Cases">
          <CaseChips
            ariaLabel="Cases"
            caseIds={ownCases(model).map(({ id }) => id)}
            chosen={caseIds}
            disabled={disabled}
            onToggle={(id) => setChosenCases(toggledCases(model, caseIds, id))}
          />
        </Chooser>
        <ParticleStatus
          page={{ analysis, model, read: shownRead }}
          state={{ hasReport, locked, stale, ready, status, dirty: hasReport && isOther && !read.running }}
          texts={{
            ...STATUS_TEXTS,
            mustCalculate: shownRead.mustCalc ? calculationNote(model, read) : undefined,
          }}
        />
        <AnalysisRunBar
          hasResult={hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={locked || !ready}
          emphasis={status.needsAction && !otherEngine}
          onRun={askToRun}
          onCancel={read.cancel}
        />
      </ChooserRow>
      {otherEngine && (
        <EngineWarning
          from={analysis.engine!}
          to={otherEngine}
          onRun={run}
          onKeep={() => setOtherEngine(undefined)}
        />
      )}
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {cases.map((each) => {
        // An empty join is falsy, so a case with nothing left out adds no line.
        const notes = leftOutNotes(each).join(' ');
        return (
          notes && (
            <MutedText key={each.caseId}>
              {cases.length > 1 && `${each.caseId}: `}
              {notes}
            </MutedText>
          )
        );
      })}
      <AnalysisBanners locked={locked} stale={stale} what="this" />
      <NodeMultiPicker
        eligible={eligible}
        selected={selected}
        onChange={setSelected}
        entryKey={scope.entryKey}
        wholeModel
        grouped
        scopeNetIds={model.networks.map(({ id }) => id)}
        netById={scope.netById}
        disabled={disabled}
      />
      {overTime && <MutedText>{overTime}</MutedText>}
      {notShown.length > 0 && <NotShownNodes nodes={notShown} netById={scope.netById} />}
      {hasReport ? (
        <RiskResults analysis={analysis} cases={cases} level={startLevel(settings)} running={read.running} />
      ) : (
        !read.running &&
        !read.error && (
          <MutedText>
            Pick continuous nodes and one or more cases above, then Calculate for VaR / CVaR / exceedance.
          </MutedText>
        )
      )}
    </PageColumn>
  );
}

const STATUS_TEXTS: ParticleStatusTexts = {
  notReady: 'select at least one continuous node and one case',
  changed: 'the node or case selection changed — Recalculate to update',
  upToDate: 'the nodes, cases or settings',
  nothingYet: 'pick nodes and cases, then Calculate',
};

/** Why a calculation comes first, and on which engine. */
function calculationNote(model: Model, { caseReady }: ParticleRead) {
  // With `caseReady` set only the particles are lacking; otherwise a case has no results yet. The
  // second sentence then tells what Calculate will do about it under the model's default engine.
  const reason = caseReady
    ? 'the TRAVEX particles aren’t loaded (they aren’t saved with the model).'
    : 'a selected case isn’t calculated.';
  const isSampled = modelDefaultEngine(model) === 'particle';
  return `${reason} ${isSampled ? describeParticleRecalc(model) : 'Calculate runs DD for it.'}`;
}

/**
 * Settings with alphas [95, 99] and no level give 99, the last one, while a stored level wins over
 * the alphas. The usual level is left for settings with neither.
 */
function startLevel({ level, alphas }: RiskSettings): number {
  return level ?? alphas?.at(-1) ?? USUAL_LEVEL;
}

/** The level may have been changed while the figures were read. */
function currentSettings({ id, settings }: RiskAnalysis) {
  // Looks in the store at the time of the call, not in the rendered model. If the analysis is gone
  // by then, the settings passed in still give a level.
  const { analyses } = useModelStore.getState().model;
  const now = analyses?.find((each) => each.id === id) as RiskAnalysis | undefined;
  return { level: startLevel(now?.settings ?? settings) };
}

/**
 * Keeps the stored cases that the model still has: ['a', 'b'] with 'b' deleted gives ['a']. If
 * none is left the page opens on the model's first own case, and without own cases the list is
 * empty.
 */
function startCases(model: Model, { settings, scope }: RiskAnalysis): string[] {
  const { selCases, dataSetId = scope.dataSetId } = settings;
  // An empty `selCases` counts as not set, so `dataSetId` stands in, from the settings or else
  // from the scope.
  const stored = selCases?.length ? selCases : dataSetId ? [dataSetId] : [];
  const known = stored.filter((id) => caseById(model, id));
  return known.length
    ? known
    : ownCases(model)
        .slice(0, 1)
        .map(({ id }) => id);
}

/** An added case takes its place in the model's order. */
function toggledCases(model: Model, chosen: readonly string[], caseId: string) {
  if (chosen.includes(caseId)) return chosen.filter((id) => id !== caseId);
  // Walks the model's cases instead of appending: with the order a, b, c and only c chosen, adding
  // a gives [a, c].
  return ownCases(model).flatMap(({ id }) => (id === caseId || chosen.includes(id) ? [id] : []));
}

interface EngineWarningProps {
  from: string;
  to: string;
  onRun(): void;
  onKeep(): void;
}

/** Before a result of one engine replaces that of the other. */
function EngineWarning({ from, to, onRun, onKeep }: EngineWarningProps) {
  const [old, next] = [engineTitle(from), engineTitle(to)];
  return (
    <Banner
      intent="warning"
      actions={
        <>
          <Button size="small" appearance="primary" onClick={onRun}>
            Recalculate under {next}
          </Button>
          <Button size="small" onClick={onKeep}>
            Keep {old} result
          </Button>
        </>
      }
    >
      This analysis was computed under {old}. Recalculating now replaces it with a {next} result.
    </Banner>
  );
}

const useStyles = makeStyles({
  list: { maxHeight: '160px', overflowY: 'auto', color: 'var(--colorNeutralForeground2)' },
});

interface NotShownNodesProps {
  nodes: readonly NotShownNode[];
  netById: Parameters<typeof networkLabelOf>[1];
}

/**
 * The network is named only if `netById` holds more than one. The key joins network and node id,
 * so equal node ids in two networks do not clash.
 */
function NotShownNodes({ nodes, netById }: NotShownNodesProps) {
  const styles = useStyles();
  return (
    <Disclosure closed={`${counted(nodes.length, 'node')} not shown — a tail needs a spread of values`}>
      <div className={styles.list}>
        {nodes.map((entry) => (
          <div key={`${entry.netId} ${entry.n.id}`}>
            {labelOf(entry.n)}
            {netById.size > 1 && ` · ${networkLabelOf(entry, netById)}`} — {entry.reason}
          </div>
        ))}
      </div>
    </Disclosure>
  );
}
