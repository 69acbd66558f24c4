/*
 * Renders one learned figure as a table row that opens and closes on a click. The row holds the
 * name with a possible warning, then either the separate figures or a single cell of state
 * probabilities, and last a small chart. Whether the row has states settles both the middle cells
 * and the kind of chart. The parts read the model from the store themselves, and the sampling
 * details and the state results both come from its first case.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import type { NodeRole } from '../../../common/document/learningTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import type { LowSampleNode } from '../../engine/constructs/posteriorSummary';
import { displayedError } from '../../engine/figures/figureAccuracy';
import { samplingContextOf } from '../../engine/figures/figureTexts';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { FoldButton } from '../../kit/controls/FoldButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { formatParameterNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { useModelStore } from '../../model/store/modelStore';
import { CompactMarginalChart } from '../../widgets/charts/CompactMarginalChart';
import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import { StateBars } from '../../widgets/charts/StateBars';
import { ChartNotes } from './ChartNotes';
import { ExceedanceCell } from './ExceedanceCell';
import { figureMarks, markedScale } from './figureMarks';
import { type ParameterRow, parameterChartInput } from './parameterRows';

/**
 * The chart column, the box around the state bars and the small chart all take this width, so the
 * column does not shift between kinds of rows.
 */
const CHART_WIDTH = 240;
const CHART_HEIGHT = 64;

const useStyles = makeStyles({
  line: {
    cursor: 'pointer',
    ':hover > td': { background: 'var(--colorSubtleBackgroundHover)' },
  },
  open: { '& > td, &:hover > td': { background: 'var(--colorBrandBackground2)' } },
  name: { overflowWrap: 'anywhere' },
  bold: { fontWeight: 600 },
  id: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
  unreliable: { marginLeft: '20px', color: 'var(--colorStatusWarningForeground1)' },
  figure: { whiteSpace: 'nowrap' },
  chart: { width: `${CHART_WIDTH}px` },
});

interface ParameterLineProps {
  network: Network;
  row: ParameterRow;
  role: NodeRole | undefined;
  /**
   * A fraction such as 0.95, not a percentage.
   */
  level: number;
  /**
   * The text as typed, trimmed by the table. When it is empty the column of exceedance
   * probabilities is left out, here and in the table's head.
   */
  threshold: string;
  isOpen: boolean;
  /** Set when the figure rests on too few draws. */
  lowSample: LowSampleNode | undefined;
  /**
   * May be empty; the tooltip then falls back to a general sentence about few effective draws.
   */
  lowSampleWhy: string;
  /** Of its chart; null lets the chart choose. */
  frame: ChartFrame | null;
  /**
   * Hangs on the whole row, so a click in any cell counts; FoldButton is given no handler of its
   * own.
   */
  onToggle(): void;
}

/** One learned figure, with its distribution in small. */
export function ParameterLine({
  network,
  row,
  role,
  level,
  threshold,
  isOpen,
  lowSample,
  lowSampleWhy,
  frame,
  onToggle,
}: ParameterLineProps) {
  const styles = useStyles();
  // With states, one cell stands in for mean, SD, median and interval, hence a span of 4, or 5
  // with the threshold's column. The span has to equal the number of cells that FigureCells
  // renders, or the chart slips out of its column.
  const { nodeId, name, states } = row;
  return (
    <tr className={mergeClasses(styles.line, isOpen && styles.open)} onClick={onToggle}>
      <td>
        <FoldButton open={isOpen}>
          <span className={mergeClasses(styles.name, isOpen && styles.bold)}>{name}</span>
          {nodeId !== name && <span className={styles.id}>{nodeId}</span>}
        </FoldButton>
        {lowSample && (
          <AppTooltip
            content={lowSampleWhy || 'This figure rests on few effective draws.'}
            relationship="description"
          >
            <span className={styles.unreliable} data-unreliable={nodeId}>
              unreliable (ESS {sampleSizeText(lowSample.ess)})
            </span>
          </AppTooltip>
        )}
      </td>
      {states ? (
        <td colSpan={threshold ? 5 : 4}>
          {states.map(({ label, p }) => `${label} ${formatParameterNumber(p)}`).join(' · ')}
        </td>
      ) : (
        <FigureCells {...{ network, row, role, level, threshold }} />
      )}
      <td className={styles.chart}>
        <Distribution network={network} row={row} frame={frame} />
      </td>
    </tr>
  );
}

/** An effective sample size; "?" when it is not known. */
export function sampleSizeText(ess: number): string {
  // Rounds first and then groups the digits: 1234.6 gives "1,235". NaN and infinity both give "?".
  return Number.isFinite(ess) ? Math.round(ess).toLocaleString('en-GB') : '?';
}

/**
 * The cells of a row without states: four, and a fifth with a threshold. Their order must follow
 * the head of the table.
 */
function FigureCells({
  network,
  row,
  role,
  level,
  threshold,
}: Pick<ParameterLineProps, 'network' | 'row' | 'role' | 'level' | 'threshold'>) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { nodeId, mean, sd, median, lo, hi, intervalNote } = row;
  // Undefined when the text cannot be read as a number. The column then stays, filled with the
  // sign for no figure, so that the row keeps its number of cells while someone is typing.
  const above = typedNumber(threshold);
  // Builds the attributes that tell which statistic of which node a cell holds, and on what scale.
  // Each cell spreads its own set, so a new statistic needs its name added to the union here.
  const marks = (stat: 'mean' | 'sd' | 'median' | 'interval') =>
    figureMarks({ source: 'posterior', scale: markedScale(role), quantity: nodeId, stat });
  return (
    <>
      <td align="right" className={styles.figure} {...marks('mean')}>
        {/* Behind the others stands an error, of any length. */}
        <span data-figure={row.exact || undefined}>{formatParameterNumber(mean)}</span>
        <Accuracy network={network} row={row} />
      </td>
      <td align="right" {...marks('sd')}>
        {formatParameterNumber(sd)}
      </td>
      <td align="right" {...marks('median')}>
        {formatParameterNumber(median)}
      </td>
      <AppTooltip content={intervalNote} relationship="description">
        <td align="right" className={styles.figure} {...marks('interval')} data-level={level}>
          {lo === undefined ? NO_FIGURE : `${formatParameterNumber(lo)} to ${formatParameterNumber(hi)}`}
        </td>
      </AppTooltip>
      {threshold && (
        <td align="right">
          {above === undefined || mean === undefined ? (
            NO_FIGURE
          ) : (
            <ExceedanceCell model={model} networkId={network.id} nodeId={nodeId} x={above} />
          )}
        </td>
      )}
    </>
  );
}

/** Behind a mean: that it is exact, or how far it may be off. */
function Accuracy({ network, row: { exact, se } }: Pick<ParameterLineProps, 'network' | 'row'>) {
  // This hook and the next run before the early returns, because React needs the same hooks in the
  // same order even when the figure is exact.
  const display = useModelStore((state) => state.accuracyDisplay);
  const { reps, particles } = useSamplingContext(network.id);
  if (exact)
    return (
      <ExactMark tip="Exact: the engine solved this figure in closed form, so it has no sampling error." />
    );
  // A missing, zero or negative error adds nothing behind the mean, so "± 0" is not shown.
  if (!se || se <= 0) return null;
  return (
    <AppTooltip
      content="The precision of the mean: how far it may be from what more particles would give."
      relationship="description"
    >
      <span>
        {' '}
        <MutedText>± {formatSignificant(displayedError(se, display, reps, particles), 2)}</MutedText>
      </span>
    </AppTooltip>
  );
}

function useSamplingContext(networkId: string) {
  const model = useModelStore((state) => state.model);
  return samplingContextOf(firstCase(model), networkId);
}

/**
 * Picks one of three pictures: bars for a row with states, a curve for other rows with a chart
 * input, and the sign for no figure when neither can be had.
 */
function Distribution({ network, row, frame }: Pick<ParameterLineProps, 'network' | 'row' | 'frame'>) {
  const model = useModelStore((state) => state.model);
  // Stays undefined for a row without states, which skips the bars and goes on to the curve.
  const values = row.states && nodeResult(firstCase(model), network.id, row.nodeId)?.resultValues;
  if (values?.length)
    return (
      <div style={{ width: CHART_WIDTH }}>
        <StateBars values={values} maxLabelWidth={70} maxHeight={90} />
      </div>
    );
  // A row with states gets no curve. If its result holds no values, the input is null and the next
  // line shows the sign for no figure.
  const input = row.states ? null : parameterChartInput(model, network, row.nodeId);
  if (!input) return <MutedText>{NO_FIGURE}</MutedText>;
  return (
    <>
      <CompactMarginalChart
        input={input}
        width={CHART_WIDTH}
        height={CHART_HEIGHT}
        overlay={row.lo === undefined || row.hi === undefined ? undefined : { band: [row.lo, row.hi] }}
        frame={frame ?? undefined}
      />
      <ChartNotes frame={frame} input={input} />
    </>
  );
}
