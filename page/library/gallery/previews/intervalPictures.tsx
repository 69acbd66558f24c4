/*
 * Draws a 90% interval and a middle point for each unit or group, with a dashed reference line for
 * them together. The two exported pictures work out the rows and the reference in natural units;
 * IntervalRows then places them on a plain or a logarithmic axis.
 */
import { formatSignificant } from '../../../../common/document/stateIntervals';
import { gammaQuantile } from '../../../../common/laws/inverseFunctions';
import { EXAMPLE_ROWS } from '../../../learning/dialog/dialogExamples';
import { Label } from './PreviewMarks';
import { BLUE, type Preview, scaleTo } from './preview';

interface IntervalRow {
  label: string;
  lo: number;
  mid: number;
  hi: number;
}

interface Intervals {
  rows: IntervalRow[];
  log?: true;
  reference: { value: number; label: string };
}

/** Each unit's rate from its own record. */
export function unitRatesPicture(): Preview {
  const units = EXAMPLE_ROWS.unitRates.map(({ group, a, b }) => ({ group, events: +a, hours: +b }));
  // Events and hours are summed before dividing, so the fleet's rate gives units with more hours
  // more weight than a mean of the rates would.
  const total = (of: 'events' | 'hours') => units.reduce((sum, unit) => sum + unit[of], 0);
  // Half an event is added to the gamma shape, so a unit without events still has a rate above
  // zero, which the log axis needs. With 5 events in 10 thousand hours the middle is 0.55.
  const rows = units.map(({ group, events, hours }) => ({
    label: group,
    lo: gammaQuantile(events + 0.5, 0.05) / hours,
    mid: (events + 0.5) / hours,
    hi: gammaQuantile(events + 0.5, 0.95) / hours,
  }));
  return {
    caption:
      'The example (ten pumps): each unit’s failure rate per thousand hours from its own record, with 90% intervals. The network learns the fleet’s spread and pulls the poorly known units towards it.',
    marks: (
      <IntervalRows rows={rows} log reference={{ value: total('events') / total('hours'), label: 'fleet' }} />
    ),
  };
}

export function groupMeansPicture(): Preview {
  const groups = EXAMPLE_ROWS.normal.map(({ group, a, b }) => ({ group, mean: +a, error: +b }));
  const weight = groups.reduce((sum, { error }) => sum + 1 / error ** 2, 0);
  // Weights each mean by 1 / error², so errors must not be 0: means 10 and 20 with errors 1 and 2
  // give 15 / 1.25 = 12.
  const pooled = groups.reduce((sum, { mean, error }) => sum + mean / error ** 2, 0) / weight;
  // 1.645 standard errors either way leave 5% in each tail of a normal distribution.
  const rows = groups.map(({ group, mean, error }) => ({
    label: `group ${group}`,
    lo: mean - 1.645 * error,
    mid: mean,
    hi: mean + 1.645 * error,
  }));
  return {
    caption:
      'The example: each group’s measured mean with its 90% interval. The network learns the population’s mean and spread and pulls each group towards it, the less certain ones most.',
    marks: <IntervalRows rows={rows} reference={{ value: pooled, label: 'pooled' }} />,
  };
}

const TOP = 10;
const BOTTOM = 124;

function IntervalRows({ rows, log, reference }: Intervals) {
  // The x scale takes values that have passed through here, so values on a log axis must be
  // positive.
  const on = (value: number) => (log ? Math.log10(value) : value);
  const low = Math.min(...rows.map(({ lo }) => on(lo)));
  const high = Math.max(...rows.map(({ hi }) => on(hi)));
  const room = 0.04 * (high - low);
  // The range comes from the intervals alone, widened by 4% on each side; the reference does not
  // extend it.
  const x = scaleTo([low - room, high + room], [58, 306]);
  const height = (BOTTOM - TOP) / rows.length;
  // Log ticks are exponents, kept when within 0.3 (about a factor of two) of the data, and raised
  // back for the label: −1 reads as 0.1. A plain axis marks the two extremes.
  const ticks = log ? [-2, -1, 0, 1].filter((each) => each >= low - 0.3 && each <= high + 0.3) : [low, high];
  return (
    <>
      <path
        d={`M${x(on(reference.value))},${TOP}V${BOTTOM}`}
        stroke="var(--colorNeutralForeground2)"
        strokeDasharray="3 3"
      />
      <Label at={[x(on(reference.value)) + 3, 17]}>{reference.label}</Label>
      {rows.map(({ label, lo, mid, hi }, i) => {
        // The middle of the row's band. Text and dots shrink with the band, so many rows still
        // fit: ten rows get 11.4 each and keep the full size of 9.
        const y = TOP + (i + 0.5) * height;
        return (
          <g key={label}>
            <Label at={[52, y + 3]} anchor="end" size={Math.min(9, height)} strong>
              {label}
            </Label>
            <path d={`M${x(on(lo))},${y}H${x(on(hi))}`} stroke={BLUE} strokeWidth={2} />
            <circle cx={x(on(mid))} cy={y} r={Math.min(3, height / 2.5)} fill={BLUE} />
          </g>
        );
      })}
      {ticks.map((tick) => (
        <Label key={tick} at={[x(tick), 142]} anchor="middle">
          {formatSignificant(log ? 10 ** tick : tick, 2)}
        </Label>
      ))}
    </>
  );
}
