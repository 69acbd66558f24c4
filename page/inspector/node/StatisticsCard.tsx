/*
 * Draws the figures of one node's result in the inspector. A continuous node gets a grid of
 * statistics with their errors, and other nodes are handed to the card of state probabilities. For
 * the grid, the shown result (or the single value of a settled node) is turned into bins, then
 * into rows of text, and those same rows feed both the grid and the copied table. Whether the
 * result counts as exact or as sampled from particles is settled first, because that decides which
 * errors, warnings, badge and footer appear. Percentiles typed in the header are stored on the
 * node in the model store, from where the rows read them on the next drawing.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { CopyRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import type { Case, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { SharpenedFigure, SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { type EndlessMass, numberBins, valuelessShare } from '../../../common/results/marginalBins';
import { halfWidthText } from '../../calculation/precision/reportNumbers';
import { SharpenButton } from '../../calculation/precision/SharpenButton';
import { mergedRouting } from '../../calculation/routing/routingRecords';
import { currentEngineBuild } from '../../engine/client/modelToken';
import { accuracyDisplayLabel } from '../../engine/figures/figureAccuracy';
import {
  fewDistinctParticlesNote,
  formatProbabilityAsPercent,
  samplingContextOf,
} from '../../engine/figures/figureTexts';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip, DelayedTooltip } from '../../kit/controls/Tooltips';
import { useTypedText } from '../../kit/controls/useTypedText';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { missingDecimals } from '../../kit/text/missingDecimals';
import { figureExactness, isExactState } from '../../model/cases/figureExactness';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { pointResult } from '../../model/dynamic/numberResults';
import { useModelStore } from '../../model/store/modelStore';
import { settledPoint } from '../../widgets/charts/nodeChartView';
import { endlessNote, missingShareNote, undefinedShareNote } from '../observations/undefinedShare';
import { ExactBadge } from './ExactBadge';
import { noMarginalsText, ResultChooser } from './ResultChooser';
import { StateProbabilitiesCard, samplingPrecisionText } from './StateProbabilitiesCard';
import {
  DEFAULT_PERCENTILES,
  isMeanUnsettled,
  parsePercentileList,
  type StatisticRow,
  type Statistics,
  statisticsOf,
  statisticsTsv,
} from './statisticsRows';
import { useFigureStyles } from './useFigureStyles';
import { useShownResult } from './useShownResult';

/**
 * Rows have no element of their own: label, figure and error are placed by their fixed grid
 * columns. A row without an error leaves column 3 empty, and the next label still starts a new
 * line because it asks for column 1. The hidden text after a figure takes up the width of the
 * decimals it lacks, so that right-aligned numbers line up at the decimal point.
 */
const useStyles = makeStyles({
  percentiles: { flex: '1 1 178px', minWidth: 0, display: 'flex', alignItems: 'center', gap: '6px' },
  // The usual five are seen whole.
  percentilesField: { flex: 1, minWidth: '112px' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  rows: {
    display: 'grid',
    gridTemplateColumns: '1fr auto auto',
    lineHeight: '22px',
    fontVariantNumeric: 'tabular-nums',
  },
  label: { gridColumn: 1, color: 'var(--colorNeutralForeground3)' },
  figure: {
    gridColumn: 2,
    marginLeft: '12px',
    fontWeight: 600,
    textAlign: 'right',
    '::after': { content: 'attr(data-missing)', visibility: 'hidden' },
  },
  error: { gridColumn: 3, marginLeft: '6px', color: 'var(--colorNeutralForeground2)' },
  dim: { color: 'var(--colorNeutralForeground3)' },
  sharpened: {
    padding: '8px',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontVariantNumeric: 'tabular-nums',
  },
});

/** The figures of a node's result. */
export function StatisticsCard({ node }: { node: Node }) {
  // The choice is made between two components rather than inside one, so the hooks of the numeric
  // card do not run for a node with discrete states.
  return isContinuousNode(node) ? <NumericStatistics node={node} /> : <StateProbabilitiesCard node={node} />;
}

/**
 * Gathers all that the numeric card shows. The order matters: result, then exactness, then bins
 * and rows, since the context given to the rows depends on whether the result is exact.
 */
function NumericStatistics({ node }: { node: Node }) {
  const styles = useStyles();
  const figureStyles = useFigureStyles();
  const model = useModelStore((state) => state.model);
  const display = useModelStore((state) => state.accuracyDisplay);
  const shown = useShownResult(node);
  const { networkId, dataSet, step } = shown;
  // A settled value takes precedence over the calculated intervals, but not at a time step of a
  // dynamic network, where the shown result is used as it is. Without a data set, or when nothing
  // is settled, the left side is falsy and the shown result is taken.
  const result = (!step.dynamic && dataSet && settledResult(dataSet, networkId, node)) || shown.result;
  const summaryStatistics = result?.summaryStatistics;
  const context = samplingContextOf(dataSet, networkId, step.dynamic);
  // False at a dynamic step even when the network runs on particles, so the exactness badge, the
  // particle warnings and the sampling footer stay away there.
  const isParticle = isOnParticles(dataSet, networkId) && !step.dynamic;
  const exactness = isParticle
    ? figureExactness(model, dataSet, networkId, node.id, summaryStatistics)
    : undefined;
  // Either source is enough: the result's own flag, which a settled value also sets, or the
  // exactness worked out for a node on particles. An exact result gets no sampling notes, no count
  // of distinct draws and no sampling footer.
  const exact = !!summaryStatistics?.exact || (!!exactness && isExactState(exactness));
  // May be missing, for instance while there is no result. Then there are no statistics either,
  // the copy button is disabled and a text takes the place of the grid.
  const bins = numberBins(result, node.configuration.type === 'IntegerInterval');
  // For an exact result the context is marked as not sampled and the numerical bound of its route
  // is passed along. For others the bound stays undefined, so the tips do not speak of a numerical
  // error.
  const statistics =
    bins &&
    statisticsOf({
      bins,
      statistics: summaryStatistics,
      display,
      percentiles: node.chart?.percentiles ?? DEFAULT_PERCENTILES,
      context: exact ? { ...context, sampled: false } : context,
      bound: exact ? entryOf(mergedRouting(model, networkId).nodes, node.id)?.bound : undefined,
    });
  // Worked out from the texts of all rows together and matched to them by index, so it has to keep
  // the order of the rows.
  const missing = missingDecimals(statistics?.rows.map(({ text }) => text) ?? []);
  const hasErrors = !!statistics?.rows.some(({ error }) => error !== undefined);
  // A guess is no matter of particles, nor is what lies outside of the states.
  const { computed, guessedWidth, outsideStates } = summaryStatistics ?? {};
  // One of these being set is enough to say that the figures do not come from plain counting of
  // particles.
  const isComputed = !!(computed || guessedWidth || outsideStates);
  // With errors to show, the footer explains them. Without errors it appears just for figures that
  // were not computed, to name the number of particles. So a computed figure without an error has
  // no footer, and no Sharpen button.
  const isSampled = isParticle && !exact && (hasErrors || !isComputed);
  // Without diagnostics the count is 0 here. The sampling notes then fall back on the count in the
  // model's settings, and on 1000 if that is not set.
  const { particles = 0, replicates } = entryOf(dataSet?.diagnostics, networkId) ?? {};
  // Belongs to the data set and not to this node, so network and node are both compared before its
  // box is drawn.
  const sharpened = dataSet?.sharpen;
  return (
    <div className={figureStyles.card}>
      <div className={figureStyles.head}>
        <ResultChooser shown={shown} />
        <span className={styles.percentiles}>
          <MutedText>Percentiles</MutedText>
          <PercentilesField node={node} networkId={networkId} />
        </span>
        <IconButton
          name="Copy statistics"
          tip="Copy statistics (for .csv)"
          icon={<CopyRegular />}
          disabled={!statistics}
          onClick={() => copyToClipboard(statisticsTsv(statistics!.rows, display))}
        />
      </div>
      {!step.dynamic && shown.result && <EngineBuildNote dataSet={dataSet} networkId={networkId} />}
      {exactness && (
        <ExactBadge
          ex={exactness}
          extra=" Its per-particle draws are still available for correlations and sensitivity."
        />
      )}
      {!exact && summaryStatistics && (
        <SamplingNotes
          {...{ summaryStatistics, isParticle }}
          endless={bins?.endless ?? NOTHING_ENDLESS}
          unsettled={!!statistics && isMeanUnsettled(summaryStatistics, statistics.summary.mean, context)}
          effective={entryOf(dataSet?.diagnostics, networkId)?.ess}
          particles={particles || (model.settings?.particle?.count ?? 1000)}
        />
      )}
      {statistics ? (
        <div className={styles.rows}>
          {statistics.rows.map((row, i) => (
            <FigureRow
              key={`${row.label} ${i}`}
              row={row}
              missing={missing[i]}
              label={accuracyDisplayLabel(display)}
            />
          ))}
        </div>
      ) : (
        <MutedText>{noMarginalsText(shown)}</MutedText>
      )}
      {statistics && !exact && !!summaryStatistics?.distinctDraws && (
        <MutedText>{distinctDrawsText(summaryStatistics.distinctDraws, step.dynamic)}</MutedText>
      )}
      {statistics && sharpened?.network === networkId && sharpened.node === node.id && (
        <SharpenedBox figure={sharpened} format={statistics.format} />
      )}
      {statistics && isSampled && (
        <div className={figureStyles.foot}>
          <AppTooltip
            relationship="description"
            content={
              hasErrors
                ? `Each ± is the precision of the ESTIMATE, not the spread of the quantity: the statistic the run is estimating lies within ± this of the figure shown, with 90% confidence (Student's t on ${(replicates ?? 2) - 1} df × the between-replicate standard error).`
                : 'This run carried no replicate error for these statistics.'
            }
          >
            <span className={styles.label}>
              {hasErrors
                ? samplingPrecisionText(particles, replicates)
                : `From ${particles.toLocaleString('en-GB')} particles.`}
            </span>
          </AppTooltip>
          <SharpenButton
            tip="Run again until one of these figures is as close as you need."
            preset={{ network: networkId, node: node.id, statistic: 'mean' }}
          />
        </div>
      )}
    </div>
  );
}

/** Where the node has intervals as its states, the result's figures are those of the whole interval. */
function settledResult(dataSet: Case, networkId: string, node: Node) {
  // A label that is a plain number, such as "25", gives 25. A range such as "0 - 2", or no settled
  // point at all, gives NaN, and the caller then falls back on the calculated result.
  const value = Number(settledPoint(dataSet, networkId, node)?.[0].label);
  // Marked exact so that the card treats it as a known value and leaves out the warnings about
  // sampling.
  return Number.isFinite(value) ? pointResult(node.id, value, { mean: value, exact: true }) : undefined;
}

/** The list of percentiles, taken when the user leaves the field. */
function PercentilesField({ node, networkId }: { node: Node; networkId: string }) {
  const styles = useStyles();
  const setNodeChart = useModelStore((state) => state.setNodeChart);
  const historyTick = useModelStore((state) => state.historyTick);
  // The list in its normal form, which is both what the field shows and what a typed list is
  // compared with.
  const stored = (node.chart?.percentiles ?? DEFAULT_PERCENTILES).join(', ');
  const [text, setText] = useTypedText(stored, [networkId, node.id, historyTick]);
  // Runs on Enter as well as on leaving the field. Enter does not move the focus, so leaving
  // afterwards runs it a second time.
  const commit = () => {
    const percentiles = parsePercentileList(text);
    // Puts the normal form back, also when the list did not change: "5 25 50 75 95" parses to the
    // usual five and should read "5, 25, 50, 75, 95" again. Without this the text as typed would
    // stay.
    setText(stored);
    // Lists are compared as joined text, so order and repeats count as differences. An equal list
    // is not written, which keeps a mere visit to the field from calling the store.
    if (percentiles.join(', ') !== stored) setNodeChart(node.id, { percentiles }, networkId);
  };
  return (
    <Input
      size="small"
      className={styles.percentilesField}
      aria-label="Percentiles"
      placeholder={DEFAULT_PERCENTILES.join(', ')}
      value={text}
      onChange={(_, data) => setText(data.value)}
      onBlur={commit}
      onKeyDown={(event) => event.key === 'Enter' && commit()}
    />
  );
}

/**
 * Tells that the result came from a different build of the engine than the one now running.
 */
function EngineBuildNote({ dataSet, networkId }: { dataSet?: Case; networkId: string }) {
  const styles = useStyles();
  const current = currentEngineBuild();
  const build = entryOf(dataSet?.engineBuilds, networkId);
  // Nothing can be compared while the current build is unknown. A result that carries no build
  // differs from a known one, so it does get the note, worded as an earlier build.
  if (!current || build === current) return null;
  const by = build ? `another engine build (${build})` : 'an earlier engine build';
  return (
    <div className={styles.warning}>Calculated by {by}. Calculate recalculates it with this engine.</div>
  );
}

/**
 * Stands in when there are no bins, so that the notes can read both sides without a check.
 */
const NOTHING_ENDLESS: EndlessMass = { below: 0, above: 0 };

interface SamplingNotesProps {
  summaryStatistics: SummaryStatistics;
  endless: EndlessMass;
  isParticle: boolean;
  /**
   * Decided by the card, as it needs the mean of the finished statistics. It is false when there
   * are none.
   */
  unsettled: boolean;
  /**
   * Taken from the diagnostics of the network, hence absent when those are.
   */
  effective?: number;
  particles: number;
}

/** What makes a sampled result less than it seems. */
function SamplingNotes({
  summaryStatistics,
  endless,
  isParticle,
  unsettled,
  effective,
  particles,
}: SamplingNotesProps) {
  const styles = useStyles();
  const { distinctFraction, moveFraction, guessedWidth, outsideStates } = summaryStatistics;
  // False for a result that is not on particles, which draws nothing.
  const few = isParticle && fewDistinctParticlesNote(effective, particles);
  // Takes the undefined share and the mass in endless ranges together, while the note on endless
  // ranges below looks at the latter alone.
  const missing = valuelessShare(summaryStatistics.undefined, endless);
  // At most one of the two notes is shown: the second is asked for just when the first has nothing
  // to say.
  const undefinedNote = undefinedShareNote(missing) ?? missingShareNote(missing);
  const infiniteNote = endlessNote(endless);
  // A clause for the tip of the last warning. A fraction of 0.37 gives " (the step changed 37% of
  // them)", and an absent one leaves the sentence whole without it.
  const moved =
    moveFraction === undefined ? '' : ` (the step changed ${(100 * moveFraction).toFixed(0)}% of them)`;
  // The warnings are independent, so several can stand together. A guessed width or outside share
  // of 0 draws nothing, and the last warning needs a distinct fraction under 0.5: 0.49 shows it,
  // 0.5 does not.
  return (
    <>
      {unsettled && (
        <Note
          className={styles.warning}
          tip="A few extreme particles decide this mean, so another calculation can give a very different one. Its sampling error is larger than the mean itself, and more particles help little: a tail this heavy may not have a mean at all. The median and percentiles settle; read those."
        >
          Mean not settled: the tail is too heavy for it. Read the median and percentiles.
        </Note>
      )}
      {few && <div>{few}</div>}
      {infiniteNote && <div>{infiniteNote}</div>}
      {undefinedNote && <div>{undefinedNote}</div>}
      {!!guessedWidth && (
        <Note
          className={styles.warning}
          tip="Nothing tells how far this range reaches, so its values are taken to be spread over a width like that of the range beside it. Give the range an end, or the node a distribution."
        >
          {formatProbabilityAsPercent(guessedWidth)} lies in a range without an end: these figures rest on a
          guessed width.
        </Note>
      )}
      {!!outsideStates && (
        <Note
          className={styles.warning}
          tip="Give the node states that cover its values: “−∞ start” and “+∞ end” add what lies beyond."
        >
          Up to {formatProbabilityAsPercent(outsideStates)} lies outside of the states: these figures are not
          those of the whole.
        </Note>
      )}
      {isParticle && distinctFraction !== undefined && distinctFraction < 0.5 && (
        <Note
          className={styles.danger}
          tip={`Only ${formatProbabilityAsPercent(distinctFraction)} of this node's particle values are distinct after the final refinement step${moved}: the calculation was not able to spread the particles over this distribution, so the shape shown rests on repeated copies of a few values. More particles may resolve it; if the flag stays, the observations on or below this node are sharper than the calculation can handle and this result should be treated with caution.`}
        >
          Result may be unreliable — the calculation could not resolve this distribution. Try more particles.
        </Note>
      )}
    </>
  );
}

/**
 * The short text stays in view and the longer reason goes into the tooltip, attached as a
 * description.
 */
function Note({ tip, className, children }: { tip: string; className: string; children: ReactNode }) {
  return (
    <AppTooltip relationship="description" content={tip}>
      <div className={className}>{children}</div>
    </AppTooltip>
  );
}

interface FigureRowProps {
  row: StatisticRow;
  /** What the figure lacks behind its point. */
  missing: string;
  /** Which error is shown. */
  label: string;
}

/**
 * Returns a fragment because its spans must be direct children of the grid. A wrapping element
 * would become one grid cell and break the columns shared by the rows.
 */
function FigureRow({ row, missing, label }: FigureRowProps) {
  const styles = useStyles();
  // An error that is too wide is still shown, but dimmed and with this other explanation.
  const errorTip = row.readable
    ? `Precision of the estimate (${label}), not the spread of the quantity.`
    : 'Not yet readable: the band is wider than the figure’s own scale at this particle count.';
  return (
    <>
      <span className={styles.label}>{row.label}</span>
      <DelayedTooltip content={row.tip}>
        <span className={styles.figure} data-missing={missing}>
          {row.text}
        </span>
      </DelayedTooltip>
      {row.errorText && (
        <DelayedTooltip content={errorTip}>
          <span className={mergeClasses(styles.error, !row.readable && styles.dim)}>
            {row.errorText}
            {!row.readable && ' · not yet readable'}
          </span>
        </DelayedTooltip>
      )}
    </>
  );
}

/**
 * With 10,000 draws the error is SD/√10,000, a hundredth of the SD. At a time step that is given
 * as the error itself, for a whole dynamic network as its lower limit.
 */
function distinctDrawsText(draws: number, atStep: boolean) {
  const count = draws.toLocaleString('en-GB');
  return atStep
    ? `From ${count} distinct trajectories at this step: the mean's error is SD/√${count}.`
    : `Computed from ${count} distinct paths of a dynamic network: the mean's error is at least SD/√${count}.`;
}

/**
 * Holds just the endings that need their own words. A status without an entry reads "within
 * tolerance", so a new status that means something else has to be added here.
 */
const SHARPENED_ENDS: Record<string, string> = {
  ceiling: 'at the maximum, tolerance not reached',
  exact: 'exact, nothing to sharpen',
};

/**
 * Borrows the formatter of the statistics above it, so its value is written on the same scale as
 * the rows.
 */
function SharpenedBox({ figure, format }: { figure: SharpenedFigure } & Pick<Statistics, 'format'>) {
  const styles = useStyles();
  const {
    statistic,
    percentile,
    state,
    relative,
    tolerance = 0,
    value,
    halfWidth,
    particles,
    status,
  } = figure;
  // A statistic that is neither the mean nor a percentile is taken to be the probability of a
  // state.
  const what =
    statistic === 'mean' ? 'mean' : statistic === 'percentile' ? `${percentile}th percentile` : `P(${state})`;
  // A relative tolerance is a fraction and is shown in percent, so 0.05 is written from 100 × 0.05
  // = 5. An absolute one is in the node's own unit and is written like the value.
  const within = relative ? `${formatSignificant(100 * tolerance, 3)}%` : format(tolerance);
  return (
    <AppTooltip
      relationship="description"
      content="The last Sharpen run was on this node. The figure, its 90% half-width, the tolerance you asked for and the particles it took."
    >
      <div className={styles.sharpened}>
        Sharpened {what} to within ±{within}: <strong>{format(value)}</strong>{' '}
        {halfWidthText(halfWidth, format)} from {particles.toLocaleString('en-GB')} particles ·{' '}
        {SHARPENED_ENDS[status] ?? 'within tolerance'}
      </div>
    </AppTooltip>
  );
}
