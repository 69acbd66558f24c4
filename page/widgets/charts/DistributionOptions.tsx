/*
 * Renders the settings panel for a distribution chart: its type, orientation and colour, what is
 * shown with it, and the range in view. It holds no copy of the settings. Each control reads from
 * the properties and reports a change as a partial view holding just the altered keys, so the
 * owner of the view must merge it and pass the result back. The colour takes another path and is
 * written to the model store. The range fields work on the window now on screen, in that window's
 * own unit.
 */
import { Button, Checkbox, makeStyles, mergeClasses } from '@fluentui/react-components';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { BRAND_BLUE, CASE_SERIES_COLORS } from '../../kit/charts/displayColours';
import { ColorPicker } from '../../kit/controls/ColorPicker';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { typedNumber, typedPercent } from '../../kit/text/typedNumber';
import { useModelStore } from '../../model/store/modelStore';
import { ChartOptions, OptionsBlock } from './ChartPanelControls';
import type { ChartViewProps } from './NodeChartPanel';
import { type ChartRange, type ChartView, type ChartWindow, convertedRange } from './nodeChartView';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px', fontSize: '12px' },
  checks: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start' },
  check: { '& label': { padding: '3px 6px', fontSize: '12px', lineHeight: '16px' } },
  indented: { paddingLeft: '30px' },
});

type Switch = 'showStats' | 'showInterval' | 'showPercentile' | 'showLegend' | 'logY';

/**
 * `positive` decides whether a logarithmic value axis is offered. While it is false that box shows
 * unchecked and disabled, but `view.logX` is left as it was, so an earlier choice shows again once
 * the values allow it.
 */
interface DistributionOptionsProps extends ChartViewProps {
  seen: ChartWindow;
  /** Every value shown is above 0. */
  positive: boolean;
}

/** How a distribution is drawn, what is shown with it, and which part of it. */
export function DistributionOptions({
  network,
  node,
  focus,
  view,
  seen,
  positive,
  onChange,
}: DistributionOptionsProps) {
  const styles = useStyles();
  // The colour belongs to the node within its network, not to the view, so it bypasses `onChange`
  // and comes back through `node.chart`.
  const setNodeChart = useModelStore((state) => state.setNodeChart);
  // Serves the switches that are plain booleans of the view. Fluent may report `'mixed'` as well
  // as true or false, and `!!` turns that into true so that a boolean is stored.
  const check = (key: Switch, label: string) => (
    <Checkbox
      className={styles.check}
      label={label}
      checked={view[key]}
      onChange={(_, { checked }) => onChange({ [key]: !!checked })}
    />
  );
  return (
    <ChartOptions minWidth={236}>
      <OptionsBlock caption="Chart">
        <div className={styles.row}>
          <SegmentedChoice
            ariaLabel="Chart type"
            value={view.type}
            options={[
              ['line', 'Line'],
              ['histogram', 'Histogram'],
            ]}
            onChange={(type) => onChange({ type })}
          />
          <SegmentedChoice
            ariaLabel="Orientation"
            value={view.orientation}
            options={[
              ['vertical', 'Vertical'],
              ['horizontal', 'Horizontal'],
            ]}
            onChange={(orientation) => onChange({ orientation })}
          />
        </div>
        <ColorPicker
          color={node.chart?.color ?? BRAND_BLUE}
          swatches={CASE_SERIES_COLORS}
          onPick={(color) => setNodeChart(node.id, { color }, network.id)}
        />
      </OptionsBlock>
      <OptionsBlock caption="Show">
        <div className={styles.checks}>
          {check('showStats', 'Mean / median / mode')}
          {check('showInterval', 'Central interval')}
          {view.showInterval && <IntervalFields interval={view.interval} onChange={onChange} />}
          {check('showPercentile', 'Percentile cursor')}
          {check('logY', 'Log probability axis')}
          <AppTooltip
            relationship="description"
            content={
              positive
                ? 'Log-scale the value axis'
                : 'The value range must be strictly positive to use a log axis'
            }
          >
            <Checkbox
              className={styles.check}
              label="Log value axis"
              disabled={!positive}
              checked={positive && view.logX}
              onChange={(_, { checked }) => onChange({ logX: !!checked })}
            />
          </AppTooltip>
          {view.cases.length > 1 && check('showLegend', 'Legend')}
        </div>
      </OptionsBlock>
      <OptionsBlock caption="Range">
        <RangeFields {...{ focus, seen }} onChange={(range) => onChange({ range })} />
      </OptionsBlock>
    </ChartOptions>
  );
}

/**
 * The interval is one pair in the view, so a commit at either end sends both. With [5, 95],
 * committing 10 in the first field sends [10, 95].
 */
function IntervalFields({
  interval: [lo, hi],
  onChange,
}: Pick<ChartViewProps, 'onChange'> & Pick<ChartView, 'interval'>) {
  const styles = useStyles();
  const width = { width: 54 };
  return (
    <div className={mergeClasses(styles.row, styles.indented)}>
      P
      <CommitNumberField
        ariaLabel="Lower percentile"
        style={width}
        value={lo}
        onCommit={(value) => onChange({ interval: [value, hi] })}
      />
      to P
      <CommitNumberField
        ariaLabel="Upper percentile"
        style={width}
        value={hi}
        onCommit={(value) => onChange({ interval: [lo, value] })}
      />
    </div>
  );
}

interface RangeFieldsProps extends Pick<ChartViewProps, 'focus'> {
  seen: ChartWindow;
  /**
   * Undefined drops the chosen range, which is what the Reset button sends.
   */
  onChange(range: ChartRange | undefined): void;
}

function RangeFields({ focus, seen, onChange }: RangeFieldsProps) {
  const styles = useStyles();
  const { unit, shown, zoomed } = seen;
  const [lo, hi] = shown;
  const width = { width: 78 };
  // The parser must follow the unit, since the same two fields take either values of the variable
  // or percentiles.
  const read = unit === 'value' ? typedNumber : typedPercent;
  // Rounding is for display alone. With percentiles 2.46 to 97.5 the first field shows 2.5, yet
  // committing 90 in the second sends `lo` as 2.46, so editing one end does not shift the other.
  const rounded = (value: number) =>
    Number(unit === 'value' ? formatSignificant(value, 5) : value.toFixed(1));
  // Switching the unit converts the present window instead of relabelling its numbers, and
  // choosing the unit already in use sends nothing. Reset appears just while the window is zoomed.
  return (
    <div className={styles.row}>
      <CommitNumberField
        ariaLabel="Start of the range"
        style={width}
        value={rounded(lo)}
        read={read}
        onCommit={(value) => onChange({ unit, lo: value, hi })}
      />
      –
      <CommitNumberField
        ariaLabel="End of the range"
        style={width}
        value={rounded(hi)}
        read={read}
        onCommit={(value) => onChange({ unit, lo, hi: value })}
      />
      <SegmentedChoice
        ariaLabel="Unit of the range"
        value={unit}
        options={[
          ['value', 'x'],
          ['percentile', '%'],
        ]}
        onChange={(next) => next !== unit && onChange(convertedRange(next, seen, focus))}
      />
      {zoomed && (
        <Button size="small" appearance="subtle" onClick={() => onChange(undefined)}>
          Reset
        </Button>
      )}
    </div>
  );
}
