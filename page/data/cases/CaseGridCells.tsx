/*
 * Draws the cells that hold results or constants, and works out how much room results need.
 * CaseCellValue shows the first that applies: an observation, a sign for no figure, a chart with
 * its figures, or bars for states. The measuring functions use the same sizes as the drawing, and
 * figuresWidth takes its text from figureLines as the cell does, so a change to one side has to
 * keep the other in step. ConstantValueInput stands apart: it reads a case's constant from the
 * store and writes it back.
 */
import { makeStyles } from '@fluentui/react-components';
import { memo } from 'react';
import type { Case, Model, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { findingText } from '../../../common/document/readFinding';
import type { NodeResult } from '../../../common/document/resultTypes';
import { numberBins } from '../../../common/results/marginalBins';
import { meanAndIntervalLines } from '../../calculation/results/resultLines';
import type { AccuracyDisplay } from '../../engine/figures/figureAccuracy';
import { samplingContextOf } from '../../engine/figures/figureTexts';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { figureWidthAt, widestText } from '../../kit/charts/textMeasure';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { useTypedText } from '../../kit/controls/useTypedText';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { typedNumber } from '../../kit/text/typedNumber';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { tellOfNoNumber } from '../../tables/tellOfNoNumber';
import { CompactMarginalChart } from '../../widgets/charts/CompactMarginalChart';
import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import { nodeChartInput } from '../../widgets/charts/nodeChartInput';
import { StateBars } from '../../widgets/charts/StateBars';
import { useModelLocked } from '../../widgets/useModelLocked';

export const CASE_CELL_CHART_WIDTH = 150;
const CHART_HEIGHT = 70;
/**
 * The limit for bars, used in the style, in StateBars and in resultHeight. If these differed, bars
 * would be cut off or the row would be too high.
 */
const STATES_HEIGHT = 150;
const STATE_HEIGHT = 14;
const LABEL_WIDTH = 96;
const LINE_HEIGHT = 14;
/**
 * The style and figuresWidth both use this size; text measured at another one would not fit its
 * column.
 */
const FIGURES_SIZE = 10;

const useStyles = makeStyles({
  observed: {
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  none: { color: 'var(--colorNeutralForegroundDisabled)' },
  chart: { width: `${CASE_CELL_CHART_WIDTH}px` },
  figures: {
    fontSize: `${FIGURES_SIZE}px`,
    lineHeight: `${LINE_HEIGHT}px`,
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground2)',
  },
  line: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  states: { width: '100%', maxHeight: `${STATES_HEIGHT}px`, overflow: 'hidden' },
  constant: {
    width: '100%',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 9px',
    border: 'none',
    borderRadius: 0,
    outline: 'none',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    fontVariantNumeric: 'tabular-nums',
    '::placeholder': { color: 'var(--colorNeutralForeground3)', fontStyle: 'italic' },
    ':focus': {
      boxShadow: 'inset 0 -2px 0 var(--colorBrandStroke1)',
      background: 'var(--colorNeutralBackground1)',
    },
    ':disabled': { color: 'var(--colorNeutralForegroundDisabled)' },
  },
});

/**
 * The comparison at the end of the component lists the props that cause a redraw. A prop added
 * here has to be added there too, or a change of it alone won't show.
 */
interface CaseCellValueProps {
  model: Model;
  network: Network;
  node: Node;
  result?: NodeResult;
  observation?: Observation | null;
  caseId: string;
  /**
   * Compared by its ends and not by identity, because each edit of the model makes a new frame,
   * often with the same numbers.
   */
  axis?: ChartFrame;
}

/** What is known of a node in a case after a calculation. */
export const CaseCellValue = memo(
  function CaseCellValue({ model, network, node, result, observation, caseId, axis }: CaseCellValueProps) {
    const styles = useStyles();
    // Read through the hook inside the component, so a change of the display setting redraws the
    // cell although the props stay the same.
    const display = useModelStore((state) => state.accuracyDisplay);
    const { entries = [] } = observation ?? {};
    // An observation goes before any result, which may be there as well.
    if (entries.length)
      return (
        <DelayedTooltip content={entries.length > 1 ? 'Soft observation' : 'Observed'}>
          <div className={styles.observed}>◆ {findingText(entries)}</div>
        </DelayedTooltip>
      );
    if (!result?.resultValues?.length) return <span className={styles.none}>{NO_FIGURE}</span>;

    const each = caseById(model, caseId);
    // Only nodes of numbers get an input for a chart. The node is taken as it stands in this case,
    // with the case's constants.
    const input = isContinuousNode(node)
      ? nodeChartInput(model, network, nodeInCase(network, node, each), result)
      : null;
    // A node of numbers whose result gives no bins falls back to the bars, like a node with
    // states.
    const bins = input && numberBins(result, node.configuration.type === 'IntegerInterval');
    if (!input || !bins)
      return (
        <div className={styles.states}>
          <StateBars
            values={result.resultValues}
            color={node.chart?.color ?? BRAND_BLUE}
            height={0}
            rowHeight={STATE_HEIGHT}
            maxHeight={STATES_HEIGHT}
            maxLabelWidth={LABEL_WIDTH}
          />
        </div>
      );
    return (
      <div className={styles.figures}>
        <div className={styles.chart}>
          <CompactMarginalChart
            input={input}
            width={CASE_CELL_CHART_WIDTH}
            height={CHART_HEIGHT}
            frame={axis}
            hover={false}
          />
        </div>
        {figureLines(network, node, each, result, display).map((line, i) => (
          <div key={i} className={styles.line} title={line}>
            {line}
          </div>
        ))}
      </div>
    );
  },
  // The model changes with every edit; what a result looks like follows from the rest.
  (before, now) =>
    before.node === now.node &&
    before.network === now.network &&
    before.result === now.result &&
    before.observation === now.observation &&
    before.caseId === now.caseId &&
    before.axis?.lo === now.axis?.lo &&
    before.axis?.hi === now.axis?.hi,
);

/** What stands below the chart of a node: the mean with the variance, and the interval. */
function figureLines(
  network: Network,
  node: Node,
  each: Case | undefined,
  result: NodeResult,
  display: AccuracyDisplay,
): string[] {
  const bins = numberBins(result, node.configuration.type === 'IntegerInterval');
  // Only an explicit false turns the figures off; a chart that says nothing about them shows them.
  if (!bins || node.chart?.showStats === false) return [];
  const precision = { basis: samplingContextOf(each, network.id), display };
  const interval = node.chart?.interval ?? [5, 95];
  const lines = meanAndIntervalLines(bins, result.summaryStatistics, interval, precision);
  // These are two lines at most, and resultHeight reserves room for just two. A third would need
  // more there.
  return [lines.meanLine, lines.intervalLine];
}

/** The width that a node's figures need in a case. */
export function figuresWidth(network: Network, node: Node, each: Case): number {
  // This is false for a node without numbers and empty for a case without a result; both end as a
  // width of 0.
  const result = isContinuousNode(node) && findObservationEntry(each.results, network.id, node.id);
  if (!result) return 0;
  // A plain function can't use the hook, so nothing is measured again by itself when the display
  // setting changes; that is up to the caller.
  const { accuracyDisplay } = useModelStore.getState();
  const lines = figureLines(network, node, each, result, accuracyDisplay);
  // The 0 covers a node without figures, since the maximum of nothing is minus infinity. Rounding
  // up, say from 120.3 to 121, keeps the last character from giving way to an ellipsis.
  return Math.max(0, ...lines.map((line) => Math.ceil(figureWidthAt(line, FIGURES_SIZE))));
}

/** The height that a node's result needs at most. */
export function resultHeight(node: Node): number {
  // That is 70 + 2 × 14 = 98 with the figures and 70 without.
  if (isContinuousNode(node)) return CHART_HEIGHT + (node.chart?.showStats === false ? 0 : 2 * LINE_HEIGHT);
  // A node without a list of states counts as one with a single empty label, so the height is
  // never 0 for want of a list.
  const { states = [''] } = node.configuration;
  // A bar with its label beside it, or above it where one is long, and the gap to the next bar.
  const each = widestText(states, 11) + 2 > LABEL_WIDTH ? 34 : 20;
  // One long label makes every bar count as 34: three states need 3 × 20 = 60 if all are short,
  // but 3 × 34 = 102 if one is long. Eight short ones would need 160 and are held to 150.
  return Math.min(STATES_HEIGHT, each * states.length);
}

interface ConstantValueInputProps {
  node: Node;
  name: string;
  /** What holds where the case says nothing. */
  defaultValue: number | string;
  each: Case;
  networkId: string;
}

/** The value that a case gives a node's constant. */
export function ConstantValueInput({ node, name, defaultValue, each, networkId }: ConstantValueInputProps) {
  const styles = useStyles();
  const calculating = useModelLocked();
  // The functions are taken without subscribing to the store. The constant is read anew each time
  // this input is drawn, and a change of it alone doesn't cause that.
  const { constantObservationFor, setConstantObservation, clearConstantObservation } =
    useModelStore.getState();
  const stored = constantObservationFor(node.id, name, each.id, networkId);
  // Null means that the case has no value of its own; the field is then empty and the placeholder
  // shows the default. A stored 0 shows as "0".
  const shown = stored === null ? '' : String(stored);
  const [text, setText] = useTypedText(shown, [networkId, node.id, each.uid]);
  const commit = () => {
    const typed = text.trim();
    const value = typedNumber(typed);
    // Leaving the field without a change writes nothing, so going through the cells makes no
    // edits.
    if (typed === shown) return;
    // An emptied field removes the case's own value, and the default holds again. The test for a
    // number is against undefined, so that 0 is stored.
    if (!typed) clearConstantObservation(node.id, name, each.id, networkId);
    else if (value !== undefined) setConstantObservation(node.id, name, value, each.id, networkId);
    else {
      // The store keeps what it had, and the field goes back to it once the user has been told.
      tellOfNoNumber(typed);
      setText(shown);
    }
  };
  return (
    <input
      className={styles.constant}
      aria-label={`${name} of ${node.name} in ${each.id}`}
      inputMode="decimal"
      disabled={calculating}
      placeholder={String(defaultValue)}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onBlur={commit}
      onKeyDown={commitOnEnter}
    />
  );
}
