/*
 * Runs and shows a comparison of networks that learn from the same data. The chosen networks live
 * in the analysis settings in the store, while prior probabilities are typed into local state and
 * are saved only together with a result. From both the page builds one choice in each render; a
 * run compares that choice and stores it beside the report, and later choices are checked against
 * it. Differing data, a wrong prior or fewer than two networks block a run, and messages around
 * the result say what has changed since.
 */
import { Input, makeStyles, Switch } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { comparableNetworks } from '../../engine/constructs/comparableNetworks';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useParticleRead } from '../particles/useParticleRead';
import { RunOutcome } from '../run/RunOutcome';
import { ComparisonResult } from './ComparisonResult';
import { describeComparisonChange, describeUnfairEvidence } from './comparisonNotices';
import type { ComparisonReport } from './comparisonReport';
import { buildComparisonConfig, distinguishCandidates } from './comparisonRequest';
import { compareNetworks } from './comparisonRun';
import type { ModelComparisonSettings } from './comparisonSettings';
import { type DataSignatures, fnv1aHex, useDataSignatures } from './dataSignatures';
import { factReportOf } from './factComparison';
import { NetworksCompared } from './NetworksCompared';

type ComparisonAnalysis = AnalysisOf<'modelComparison'>;

const useStyles = makeStyles({
  question: { display: 'flex', flexWrap: 'wrap', gap: '10px 24px', alignItems: 'flex-end' },
  networks: { flex: '1 1 420px', minWidth: 0 },
  run: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-end',
    gap: '4px',
    marginLeft: 'auto',
    '& .fui-Switch__label': { paddingRight: 0, fontSize: '12px', lineHeight: '16px' },
  },
  priors: { display: 'flex', flexWrap: 'wrap', gap: '8px 16px', alignItems: 'center' },
  prior: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  priorField: { width: '72px' },
});

/** Which of several networks that learn from the same data these favour. */
export function LearningComparisonPage({ analysis }: { analysis: ComparisonAnalysis }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { settings, scope } = analysis;
  // A comparison by observations may have chosen others.
  const comparable = new Set(comparableNetworks(model).map(({ id }) => id));
  // The user's choice wins over the scope of the analysis. The Set removes repeats, which would
  // otherwise let one network pass the test for two. Ids that are not comparable are skipped here
  // but stay in the settings: a, b, a with b not comparable gives just a.
  const networkIds = [...new Set(settings.networkIds ?? scope.scopeNetworkIds ?? [])].filter((id) =>
    comparable.has(id),
  );
  const priors = usePriors(settings, networkIds);
  // Filled for each network even while the switch is off; priorsOn says whether the values count.
  // The order follows networkIds, which matters because isSameChoice compares the priors as text.
  const chosen: ModelComparisonSettings = {
    networkIds,
    priorsOn: priors.on,
    priors: networkIds.map((network) => ({ network, value: priors.valueOf(network) })),
  };
  const { caseId, missing } = buildComparisonConfig(model, analysis, chosen);
  const signatures = useDataSignatures(model);
  const read = useParticleRead({ caseId, source: 'Model comparison', needsParticles: false });
  // The same analysis can hold a report by observations instead. That one is treated as no result,
  // so this page neither shows it nor calls it stale.
  const report = (factReportOf(analysis) ? {} : (analysis.data ?? {})) as ComparisonReport;
  const hasReport = !!report.candidates?.length;
  const locked = !!analysis.locked;
  const stale = hasReport && isAnalysisStale(model, analysis);
  // Stays false during a run, when the result on the page is about to be replaced.
  const isOther = hasReport && !read.running && !isSameChoice(report, chosen, settings);
  const unfair = describeUnfairEvidence(model, caseId, networkIds);
  // A single reason in unfair is enough to block the run. Missing evidence does not block it,
  // because the run calculates that first.
  const canRun = networkIds.length >= 2 && !unfair.length && !priors.isWrong;
  useOnlySameData(analysis, networkIds, signatures, hasReport);

  // The comparison and the stored settings both use the choice of the render in which the run was
  // started, so they belong together even if the page changes meanwhile. If compareNetworks fails,
  // the await throws before the store call and the earlier result stays.
  const run = () =>
    void read.run(async (reading) => {
      const found = await compareNetworks({ ...reading, calculates: true }, analysis, chosen);
      // The settings go in with the result because this is where the page saves the priors;
      // isSameChoice later reads them back from the analysis.
      await reading.store(analysis.id, found, 'tpx', {
        settings: { ...chosen, dataSetId: caseId },
        scope: { networkId: '*', scopeNetworkIds: networkIds, dataSetId: caseId },
      });
    });
  const namesOf = (ids: readonly string[]) => ids.map((id) => networkById(model, id)?.name || id).join(', ');
  return (
    <>
      <div className={styles.question}>
        <div className={styles.networks}>
          <NetworksCompared
            {...{ model, networkIds, signatures }}
            disabled={read.running || locked}
            onChange={(ids) =>
              useModelStore.getState().updateAnalysisSettings(analysis.id, { networkIds: ids })
            }
          />
        </div>
        <div className={styles.run}>
          <AppTooltip
            content="How likely you think each network is before seeing the data. Equal by default, which lets the data alone decide; anything else is shown with the result it changes."
            relationship="description"
          >
            <Switch
              label="Set prior probabilities"
              checked={priors.on}
              disabled={locked || read.running}
              onChange={(_, { checked }) => priors.setOn(checked)}
            />
          </AppTooltip>
          <AnalysisRunBar
            inline
            hasResult={hasReport}
            running={read.running}
            cancelling={read.cancelling}
            disabled={!canRun || locked}
            emphasis={!locked && (!hasReport || stale || isOther || missing.length > 0)}
            tip={
              missing.length
                ? `Calculates ${namesOf(missing)} with the particle engine in this case first (only these), then compares.`
                : undefined
            }
            onRun={run}
            onCancel={read.cancel}
          />
        </div>
      </div>
      {priors.on && <PriorFields {...{ model, networkIds, priors }} disabled={locked || read.running} />}
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {unfair.length > 0 && (
        <Banner intent="warning">
          {unfair.join(' ')}
          {hasReport && ' The results below were computed earlier.'}
        </Banner>
      )}
      {!read.running && !read.error && (
        <StateLine
          {...{ hasReport, locked, canRun }}
          isTooFew={networkIds.length < 2}
          {...{ stale, isOther }}
          missing={namesOf(missing)}
          severalMissing={missing.length > 1}
        />
      )}
      {hasReport && (
        <>
          <StoredComparison {...{ model, report, signatures, locked }} computedAt={analysis.computedAt} />
          <ComparisonResult model={model} report={report} />
        </>
      )}
    </>
  );
}

interface Priors {
  on: boolean;
  setOn(on: boolean): void;
  /**
   * The text exactly as typed, or an empty one, so that the input stays controlled.
   */
  textOf(networkId: string): string;
  setText(networkId: string, text: string): void;
  /**
   * A field without a number gives the usual value, so a network left blank still takes part.
   */
  valueOf(networkId: string): number;
  isWrongFor(networkId: string): boolean;
  /**
   * True only while the priors are switched on, so wrong text in hidden fields does not block a
   * run.
   */
  isWrong: boolean;
  /** Of every network while the user names none. */
  usual: number;
}

/** The user's own beliefs, which are stored with a result only. */
function usePriors(
  { priorsOn = false, priors = [] }: ModelComparisonSettings,
  networkIds: readonly string[],
): Priors {
  // The stored settings only seed this state on mount; later changes to them do not reach the
  // switch or the fields.
  const [on, setOn] = useState(priorsOn);
  // Values saved with the switch off are not brought back, since they did not count in that
  // result; the fields then start blank.
  const [texts, setTexts] = useState<Record<string, string>>(() =>
    priorsOn ? Object.fromEntries(priors.map(({ network, value }) => [network, String(value)])) : {},
  );
  // Four networks get 0.25 each. Math.max keeps an empty choice from dividing by zero.
  const usual = 1 / Math.max(1, networkIds.length);
  // Blank is accepted, while 0, a negative number or text without a number is wrong. The last case
  // needs this test because valueOf would quietly give it the usual value.
  const isWrongFor = (id: string) => !!entryOf(texts, id)?.trim() && !((typedNumber(texts[id]) ?? 0) > 0);
  return {
    ...{ on, setOn, usual, isWrongFor },
    textOf: (id) => entryOf(texts, id) ?? '',
    // Works from the latest state, so two changes in one batch both remain. The text of a network
    // that is unticked is kept and shows again when it is ticked.
    setText: (id, text) => setTexts((now) => ({ ...now, [id]: text })),
    valueOf: (id) => typedNumber(entryOf(texts, id) ?? '') ?? usual,
    isWrong: on && networkIds.some(isWrongFor),
  };
}

interface PriorFieldsProps {
  model: Model;
  networkIds: readonly string[];
  priors: Priors;
  disabled: boolean;
}

/**
 * The placeholder shows what a blank field counts for, to three decimals and without trailing
 * zeros: 0.333 for three networks, 0.5 for two. As the values are scaled, a 3 beside a blank field
 * gives 3 / 3.5 with two networks, about 86%.
 */
function PriorFields({ model, networkIds, priors, disabled }: PriorFieldsProps) {
  const styles = useStyles();
  const labels = distinguishCandidates(model, networkIds);
  return (
    <div className={styles.priors}>
      {networkIds.map((id) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the field is inside
        <label key={id} className={styles.prior}>
          {labels.get(id)}
          <Input
            size="small"
            className={styles.priorField}
            disabled={disabled}
            placeholder={String(Number(priors.usual.toFixed(3)))}
            value={priors.textOf(id)}
            aria-invalid={priors.isWrongFor(id)}
            onChange={(_, { value }) => priors.setText(id, value)}
          />
        </label>
      ))}
      <MutedText>
        Scaled to add up to 1. A prior probability of 0 rules a network out, so it cannot be compared.
      </MutedText>
    </div>
  );
}

/** The result is that of the networks and beliefs on the page. */
function isSameChoice(
  { candidates = [] }: ComparisonReport,
  { networkIds = [], priorsOn, priors }: ModelComparisonSettings,
  stored: ModelComparisonSettings,
): boolean {
  // The networks come from the report and not from the stored settings, because ticking a network
  // writes to those settings at once and they would agree with the page anyway. Equal length and
  // each id being found make the order of networks irrelevant. Priors are compared as JSON text,
  // where order does count, and only when they are switched on: with both sides off, differing
  // values make no difference.
  const compared = candidates.map(({ network }) => network);
  return (
    compared.length === networkIds.length &&
    networkIds.every((id) => compared.includes(id)) &&
    !!stored.priorsOn === !!priorsOn &&
    (!priorsOn || JSON.stringify(stored.priors) === JSON.stringify(priors))
  );
}

/** Before the first run, networks on other data are left out by themselves. */
function useOnlySameData(
  { id, locked }: ComparisonAnalysis,
  networkIds: readonly string[],
  signatures: DataSignatures,
  hasReport: boolean,
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when more is known of the data
  useEffect(() => {
    // The first network whose data are known sets the reference.
    const reference = networkIds.map((each) => signatures.get(each)).find(Boolean);
    // A result or a lock freezes the choice, and without a known signature there is nothing to
    // compare with.
    if (hasReport || locked || !reference) return;
    // A network whose data are still unknown is kept for now, as its signature may yet arrive:
    // with a on X, b unknown and c on Y, a and b remain.
    const same = networkIds.filter((each) => (signatures.get(each) ?? reference) === reference);
    // Writes only if something was dropped, which spares the store a needless update. As the
    // effect waits for new signatures, a network that the user ticks again is not dropped at once.
    if (same.length < networkIds.length)
      useModelStore.getState().updateAnalysisSettings(id, { networkIds: same });
  }, [signatures]);
}

interface StateLineProps {
  hasReport: boolean;
  locked: boolean;
  canRun: boolean;
  isTooFew: boolean;
  /**
   * Takes precedence over isOther when both hold.
   */
  stale: boolean;
  /** Other networks or prior probabilities are chosen than those of the result. */
  isOther: boolean;
  /** Names of networks without evidence. */
  missing: string;
  severalMissing: boolean;
}

/** What has to be known before the next run. */
function StateLine(props: StateLineProps) {
  // The first message that applies wins, and too few networks comes first because no run is
  // possible then. For a locked result both warnings are skipped, as they ask for a recalculation
  // that the lock prevents.
  const { hasReport, locked, canRun, isTooFew, stale, isOther, missing, severalMissing } = props;
  if (isTooFew) return <MutedText>Choose at least two networks.</MutedText>;
  if (hasReport && stale && !locked)
    return (
      <WarningText>
        The networks or their data have changed since this comparison — Recalculate to update it.
      </WarningText>
    );
  if (hasReport && isOther && !locked)
    return (
      <WarningText>
        The result is that of other networks or prior probabilities — Recalculate to update it.
      </WarningText>
    );
  // A result that still fits needs no line. If a run is blocked although enough networks are
  // chosen, the cause shows elsewhere on the page, in the banner on unfair data or at the prior
  // field marked as invalid.
  if (hasReport || !canRun) return null;
  return (
    <MutedText>
      {missing
        ? `Not calculated with the particle engine in this case yet: ${missing}. Calculate calculates ${severalMissing ? 'them' : 'it'} first, then compares.`
        : 'Calculate to see which network the data favour.'}
    </MutedText>
  );
}

interface StoredComparisonProps {
  model: Model;
  report: ComparisonReport;
  signatures: DataSignatures;
  locked: boolean;
  computedAt?: string;
}

/** Whether a stored comparison still is one, and what a locked one was made of. */
function StoredComparison({ model, report, signatures, locked, computedAt }: StoredComparisonProps) {
  const change = describeComparisonChange(model, report, signatures);
  // A report without provenance gives an empty list, and the line for a locked result then leaves
  // out its data.
  const { caseName, data = [] } = report.provenance ?? {};
  // Stays undefined without a time, for which React renders nothing.
  const when = computedAt && `, computed ${new Date(computedAt).toLocaleString('en-GB')}`;
  // The report holds a fingerprint and not the signature, so the present signature is hashed
  // before the two are compared. If either side is unknown, the network is not marked as changed,
  // which avoids a false alarm while signatures are still missing.
  const isChanged = ({ network, fingerprint }: (typeof data)[number]) => {
    const signature = signatures.get(network);
    return !!signature && !!fingerprint && fnv1aHex(signature) !== fingerprint;
  };
  return (
    <>
      {change && (
        <Banner intent="error">
          <b>Invalid.</b> {change} The probabilities below were computed when they shared data and do not
          compare the networks as they are now.{' '}
          {locked
            ? 'Unlock it to compare them again, or keep it as a record of the earlier data.'
            : 'Make the data agree, or untick a network, and recalculate.'}
        </Banner>
      )}
      {locked && (
        <MutedText>
          Locked — showing the preserved result{when}
          {caseName && ` in ${caseName}`}.
          {data.length > 0 &&
            ` Data: ${data.map((each) => `${each.name} — ${each.summary}${isChanged(each) ? ' (changed since)' : ''}`).join('; ')}.`}
        </MutedText>
      )}
    </>
  );
}
