/*
 * Chooses the most telling picture that a node's data allows and draws it on the card. Several
 * cases go to an overlay chart; otherwise the choice falls through from a density chart to mean
 * and variance, state bars, a reason for having no value, and finally plain notes or the state
 * names. Each step relies on the earlier ones having found nothing to draw. Results marked stale
 * are still drawn, but pale and with a tip that says so. Most of the data arrives as a prop, while
 * the limits for unreached states are also worked out from the store.
 */
import { makeStyles } from '@fluentui/react-components';
import { memo, type ReactNode, useMemo } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import { marginalBins } from '../../../common/results/marginalBins';
import { resultPicture } from '../../../common/results/resultPicture';
import {
  formatRelativeToScale,
  formatVariance,
  meanVarianceText,
  noValueText,
} from '../../../common/results/resultTexts';
import { meanAndIntervalLines } from '../../calculation/results/resultLines';
import { stateBoundOf, unreachedStateBound, wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { caseById } from '../../model/document/modelLookUps';
import { drawsAtStep } from '../../model/dynamic/dbnNodeResults';
import { shownStep } from '../../model/dynamic/shownStep';
import { useModelStore } from '../../model/store/modelStore';
import { crossLinksOfNode } from '../../rules/links/linkWords';
import { CompactMarginalChart } from '../../widgets/charts/CompactMarginalChart';
import { StateBars } from '../../widgets/charts/StateBars';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import type { CanvasNodeData } from '../network/canvasProjection';
import { CaseOverlayChart } from './CaseOverlayChart';
import { isExactResult } from './NodeCardChips';
import { abbreviatedStates } from './nodeCardStyle';

const CHART_WIDTH = 166;
const CHART_HEIGHT = 84;
const PREVIOUS_RESULT = 'Previous result — recalculate to update';

const useStyles = makeStyles({
  stale: { opacity: 0.45 },
  note: {
    fontSize: '11px',
    lineHeight: '15px',
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
  line: { fontSize: '11px', lineHeight: '15px', fontVariantNumeric: 'tabular-nums' },
  viewNote: { fontSize: '10.5px', lineHeight: '14px', color: 'var(--colorPaletteDarkOrangeForeground1)' },
  states: { display: 'flex', flexWrap: 'wrap', gap: '3px' },
  state: {
    maxWidth: '100%',
    padding: '0 5px',
    borderRadius: '3px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: '10.5px',
    lineHeight: '16px',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
  },
});

interface ResultBodyProps {
  nodeId: string;
  data: CanvasNodeData;
}

/** What a card shows of its node's results, or of what there is before a calculation. */
export const ResultBody = memo(function ResultBody({ nodeId, data }: ResultBodyProps) {
  const styles = useStyles();
  const { cases, continuous } = data;
  // Bars of no case would be an empty card; its states say more.
  const hasBars = cases.some(({ rawMarginals, failed }) => rawMarginals?.length || failed);
  // A continuous node with several cases gets the overlay even before there are results. One with
  // states needs marginals or a failure in at least one case; otherwise it goes on to the single
  // form, which can end at its state names.
  if (cases.length > 1 && (continuous || hasBars))
    return (
      <Faded when={cases.some(({ stale }) => stale)}>
        <CaseOverlayChart {...data} width={CHART_WIDTH} />
      </Faded>
    );
  // Shown only when it is text, and only outside the overlay, which has returned by now.
  const { viewNote } = data.summaryStatistics ?? {};
  return (
    <>
      {typeof viewNote === 'string' && <div className={styles.viewNote}>{viewNote}</div>}
      <SingleResult nodeId={nodeId} data={data} />
    </>
  );
});

function SingleResult({ nodeId, data }: ResultBodyProps) {
  const styles = useStyles();
  const { continuous, rawMarginals, summaryStatistics, stale, chart } = data;
  // Called before any return, as it is a hook. For a node with states it gives null, and the steps
  // below take over.
  const input = useChartInput(data);
  if (input)
    return (
      <Faded when={stale} tip={<ChartTip data={data} />}>
        <CompactMarginalChart input={input} width={CHART_WIDTH} height={CHART_HEIGHT} />
      </Faded>
    );
  // Reached when a continuous node has no bins or picture to draw but does have a usable mean. An
  // infinite or missing mean falls through to the notes.
  if (continuous && Number.isFinite(summaryStatistics?.mean)) {
    // A missing deviation counts as 0. It also stands in for a missing variance by its square: a
    // deviation of 0.5 gives a variance of 0.25.
    const deviation = summaryStatistics!.standardDeviation ?? 0;
    // Digits are chosen relative to the spread. With a deviation of 0 there is no spread to
    // measure by, so the value's own size is the scale.
    const format = (x: number) => formatRelativeToScale(x, Math.abs(deviation || x), 4);
    const formatSpread = (x: number) => formatVariance(x, Math.abs(deviation), 4);
    return (
      <Faded when={stale}>
        <div className={styles.line}>
          {meanVarianceText(
            summaryStatistics!.mean,
            summaryStatistics!.variance ?? deviation ** 2,
            format,
            formatSpread,
          )}
        </div>
      </Faded>
    );
  }
  if (rawMarginals?.length)
    return (
      <Faded when={stale}>
        <StateBars
          values={rawMarginals}
          color={chart?.color ?? BRAND_BLUE}
          maxLabelWidth={84}
          {...particleBounds(data)}
        />
      </Faded>
    );
  // The reason for a missing value goes before the general notes, so that a node whose calculation
  // gave none does not merely invite the user to calculate. The state names are the last resort.
  const noValue = noValueText(summaryStatistics);
  if (noValue) return <div className={styles.note}>{noValue}</div>;
  if (data.isInput) return <InputNote nodeId={nodeId} />;
  if (data.simulated) return <div className={styles.note}>Simulation · calculate to see distribution</div>;
  return <StateChips states={data.states} />;
}

/** What a run of particles says of the states that none of them reached. */
function particleBounds(data: CanvasNodeData) {
  const { networkId, cases, summaryStatistics } = data;
  // Read once per render without subscribing, so a change in the store alone does not redraw the
  // bars; a change of the card's data does.
  const state = useModelStore.getState();
  const { model, activeCaseId } = state;
  const run = entryOf(state.dbnResults, networkId)?.result;
  const draws = run && drawsAtStep(run, shownStep(state, networkId));
  // A stepped run is judged by the draws at the step now shown. No draw out of that many reached
  // the state, and the Wilson bound for zero hits is still above zero, so the bar can say "less
  // than" rather than "impossible". More draws make the bound smaller.
  if (draws && summaryStatistics?.stateSamplingErrors) return { zeroBound: wilsonUpperBound(0, draws) };
  // The first case on the card, or the active one when the card lists none.
  const each = caseById(model, cases[0]?.id ?? activeCaseId);
  // The empty object is spread into the bars' props and adds no bound there.
  if (!isOnParticles(each, networkId)) return {};
  return {
    zeroBound: stateBoundOf(summaryStatistics, unreachedStateBound(model, each, networkId)),
    impossibleStates: summaryStatistics?.impossibleStates,
    exact: isExactResult(data),
  };
}

/** The chart's data as one record that stays the same while nothing of it changes. */
function useChartInput(data: CanvasNodeData) {
  const { continuous, rawMarginals, numbers, integer, summaryStatistics, smoothCurve, curveShape } = data;
  const { axisBounds, chart } = data;
  // Depends on the single fields and not on data as a whole. A new data object with the same
  // fields gives back the same record, so the bins and the picture are not worked out again.
  return useMemo(() => {
    if (!continuous || !rawMarginals) return null;
    const result = { resultValues: rawMarginals, numbers, summaryStatistics, smoothCurve, curveShape };
    const [bins, picture] = [marginalBins(numbers ?? rawMarginals, integer), resultPicture(result, integer)];
    // Without bins or a picture the result is falsy, and SingleResult goes on to the line with
    // mean and variance.
    return bins && picture && { picture, bins, summaryStatistics, axisBounds, chart, integer };
  }, [
    continuous,
    rawMarginals,
    numbers,
    integer,
    summaryStatistics,
    smoothCurve,
    curveShape,
    axisBounds,
    chart,
  ]);
}

/** The figures of the chart, worked out when the tip opens. */
function ChartTip({ data }: { data: CanvasNodeData }) {
  const { rawMarginals, integer, summaryStatistics, chart, stale } = data;
  const bins = marginalBins(rawMarginals, integer);
  // The interval is the one set for the chart, or else from the 5th to the 95th percentile.
  const figures = bins && meanAndIntervalLines(bins, summaryStatistics, chart?.interval ?? [5, 95]);
  // Parts that do not apply are false or undefined and are filtered out before joining, so they
  // leave no blank lines. The stale line must be repeated here because a tip passed to Faded
  // replaces its own.
  const lines = [
    figures?.meanLine,
    figures?.intervalLine,
    isExactResult(data) && 'exact — closed form, no sampling error',
    stale && PREVIOUS_RESULT,
    summaryStatistics?.viewNote && 'Shown smoothed: its calculation gave no filtered answer for this node.',
  ];
  return <span style={{ whiteSpace: 'pre-line' }}>{lines.filter(Boolean).join('\n')}</span>;
}

/** A result of before the last change is pale. */
function Faded({ when, tip, children }: { when: boolean; tip?: ReactNode; children: ReactNode }) {
  const styles = useStyles();
  // A given tip wins even for a stale result. With neither a tip nor staleness the content is
  // undefined.
  return (
    <DelayedTooltip content={tip ?? (when ? PREVIOUS_RESULT : undefined)}>
      <div className={when ? styles.stale : undefined}>{children}</div>
    </DelayedTooltip>
  );
}

function InputNote({ nodeId }: { nodeId: string }) {
  const styles = useStyles();
  const source = useInputSource(nodeId, true);
  // The general words stand in when no incoming link is found for the node.
  const from = source ? `${source.nodeName} · ${source.networkName}` : 'its source network';
  return <div className={styles.note}>Fed by {from} — calculate to see distribution</div>;
}

/** The node of another network that feeds this one. */
export function useInputSource(nodeId: string, isInput: boolean) {
  // For a node that is no input the selector gives null each time, so its card is not drawn again
  // at every change of the model. The hook itself still runs.
  const model = useModelStore((state) => (isInput ? state.model : null));
  const networkId = useCurrentNetworkId();
  // Searching the links is repeated only when the model, network or node changes. The first link
  // that comes from another network is taken, even if there are more.
  return useMemo(
    () =>
      model
        ? crossLinksOfNode(model, networkId, nodeId).find(({ direction }) => direction === 'from')
        : undefined,
    [model, networkId, nodeId],
  );
}

function StateChips({ states }: { states: string[] }) {
  const styles = useStyles();
  // The count of left-out states goes between the first and last ones, in their place in the
  // order. The label is also the key of its chip, so the states of a node must differ from one
  // another.
  const { first, more, last } = abbreviatedStates(states);
  const chips = (labels: string[]) =>
    labels.map((label) => (
      <span key={label} className={styles.state}>
        {label}
      </span>
    ));
  return (
    <div className={styles.states}>
      {chips(first)}
      {more > 0 && <span className={styles.note}>+{more} more…</span>}
      {chips(last)}
    </div>
  );
}
