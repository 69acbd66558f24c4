/*
 * Turns the answers of a policy comparison into one row of figures per policy and renders them as
 * an editable table with a small range chart in the rows. A numeric outcome is read from
 * contrasts, one in words from its distributions; both ways give the same figures in the order of
 * the policies, so a policy, its figures and its row share one index. One axis is derived from all
 * the ranges and handed to the marks and to the tick numbers, which place values by the same
 * function and therefore line up. The table keeps no state of its own: edits leave as partial
 * settings through onChange.
 */
import { Button, makeStyles, mergeClasses, Radio } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import type { Contrast, ResultValue } from '../../../common/document/resultTypes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { boundedNiceTicks } from '../../kit/charts/axisTicks';
import { intervalAxisRange } from '../../kit/charts/intervalCharts';
import { linearScale, type Scale } from '../../kit/charts/scales';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { useInk } from '../../widgets/charts/useInk';
import type { CausalEffectsSettings } from './causalEffectsKind';
import type { EffectsQuestion } from './causalEffectsQuery';
import { causalFigure, signedFigure } from './causalTexts';
import { defaultOutcomeEvent } from './counterfactualQuery';
import { type Policy, valueIn, withoutPolicy, withValue } from './effectPolicies';
import { SettingField } from './SettingField';

const useStyles = makeStyles({
  table: { width: '100%', '& tbody td': { height: '36px' } },
  reference: { background: 'var(--colorNeutralBackground2)' },
  // A long name takes a few lines, not one for each word.
  outcome: { minWidth: '130px' },
  marks: { width: '300px' },
  narrow: { width: '40px' },
  axis: { '& tr td': { height: '18px', color: 'var(--colorNeutralForeground3)' } },
});

const BLUE = '#2F6FE0';
const GREY = '#3B4256';
/**
 * In pixels. The 14 free at both sides keep a dot or a centred tick number at the end of the axis
 * from being cut off, which leaves 262 of the 290 for the axis itself.
 */
const MARKS = { width: 290, height: 24, side: 14 };

/** The mean of the outcome under a policy, and the range that holds the middle 80 %. */
export interface PolicyFigures {
  mean?: number;
  /**
   * The difference from the mean of the reference, left out for the reference itself.
   */
  effect?: number;
  /**
   * P10 first, then P90. Figures of an event have none, so their table gets no axis and no chart.
   */
  range?: [number, number];
}

/** What each policy does, the reference included: its world is the first one of every comparison. */
export function policyFigures(
  contrasts: readonly (readonly Contrast[] | null)[],
  referenceIndex: number,
): PolicyFigures[] {
  // The reference has no comparison with itself, but the others hold it as worldA, so the first
  // one with an answer serves. With [null, c1, c2] and reference 0, row 0 reads worldA of c1. If
  // all are null, the figures stay empty.
  const told = contrasts.find(Boolean);
  return contrasts.map((own, i) => {
    const isReference = i === referenceIndex;
    const world = isReference ? 'worldA' : 'worldB';
    // The level matters only for the quantile shifts, which share one name: without it the search
    // for P90 could end at P10.
    const at = (name: Contrast['name'], level?: number) =>
      (isReference ? told : own)?.find(
        (each) => each.name === name && (level === undefined || each.level === level),
      );
    const [mean, low, high] = [at('ace'), at('quantileShift', 10), at('quantileShift', 90)];
    // The effect is taken from the contrast and not subtracted here. A range needs both its ends,
    // or it is left out.
    return {
      mean: mean?.[world],
      ...(!isReference && { effect: mean?.value }),
      ...(low && high && { range: [low[world], high[world]] as [number, number] }),
    };
  });
}

/** The state that yes/no figures are about; nothing for a numeric outcome. */
export function outcomeEvent({ isNumeric, outcomeNode }: EffectsQuestion): string | undefined {
  // The table reads this nothing as the sign to show values without a unit instead of percentages.
  return isNumeric ? undefined : defaultOutcomeEvent(outcomeNode);
}

/** The same of an outcome whose states are words: how likely its event is, in per cent. */
export function eventFigures(
  question: EffectsQuestion,
  laws: readonly (readonly ResultValue[] | null)[],
): PolicyFigures[] {
  const event = outcomeEvent(question);
  // A law that is missing, or has no such label, counts as 0.
  const shares = laws.map((law) => 100 * (law?.find(({ label }) => label === event)?.value ?? 0));
  // Shares of 78 and 83 with reference 0 give the second policy an effect of 5 points.
  return shares.map((mean, i) => ({
    mean,
    ...(i !== question.referenceIndex && { effect: mean - shares[question.referenceIndex] }),
  }));
}

interface PoliciesTableProps {
  question: EffectsQuestion;
  /** Nothing before the first run. */
  figures?: readonly PolicyFigures[];
  /** The outcome sums up others, so its value is no expectation. */
  isSummary: boolean;
  disabled: boolean;
  /**
   * Gets only the settings that change, such as the policies alone, so the receiver has to merge
   * them into the rest.
   */
  onChange(settings: CausalEffectsSettings): void;
}

/** The policies to compare, each with what it does. */
export function PoliciesTable({ question, figures, isSummary, disabled, onChange }: PoliciesTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  const { scope, levers, policies, referenceIndex, outcome } = question;
  const name = outcome === undefined ? '' : scope.nameOf(outcome);
  const event = outcomeEvent(question);
  // For an outcome Leak this reads P(Leak = True) with the event True, plain Leak for a summary,
  // and E[Leak] otherwise.
  const head = event ? `P(${name} = ${event})` : isSummary ? name : `E[${name}]`;
  // A difference of percentages is told in points: from 40 % to 45 % is 5 pts.
  const [unit, points] = event ? ['%', ' pts'] : ['', ''];
  // In a skewed distribution the mean can lie outside P10 to P90, so it joins as an interval of no
  // length and the axis covers it. The NaN stands for a missing mean and is filtered out.
  const ranges = (figures ?? []).flatMap(({ range, mean = Number.NaN }) =>
    range ? [{ lo: range[0], hi: range[1] }, ...(Number.isFinite(mean) ? [{ lo: mean, hi: mean }] : [])] : [],
  );
  // Without a range there is no axis, and the chart column, its heading and the footer go with it.
  const ends = ranges.length ? intervalAxisRange(ranges) : undefined;
  const axis = ends && linearScale(ends, boundedNiceTicks(...ends), (tick) => causalFigure(tick));
  const reference = figures?.[referenceIndex]?.mean;
  // Puts the changed policy at place i of a new list and passes the others on as they are.
  const set = (i: number, lever: string, value: string) =>
    onChange({
      policies: policies.map((policy, k): Policy => (k === i ? withValue(policy, lever, value) : policy)),
    });
  // The empty footer cell spans what stands before the chart: Ref, the levers, the outcome and the
  // effect, so 5 columns for two levers. A new column before the chart must be counted there too.
  return (
    <div className={table.frame}>
      <table className={mergeClasses(table.table, styles.table)} aria-label="Policies to compare">
        <thead>
          <tr>
            <th className={styles.narrow}>Ref</th>
            {levers.map((lever) => (
              <th key={lever}>do( {scope.nameOf(lever)} )</th>
            ))}
            {figures && (
              <th align="right" className={styles.outcome}>
                {head}
              </th>
            )}
            {figures && <th align="right">Effect vs reference</th>}
            {axis && <th className={styles.marks}>P10 to P90, and the mean</th>}
            <th className={styles.narrow} aria-label="Remove" />
          </tr>
        </thead>
        <tbody>
          {policies.map((policy, i) => {
            const isReference = i === referenceIndex;
            // The empty object stands in before the first run and for a policy that has no figures
            // yet.
            const { mean, effect, range } = figures?.[i] ?? {};
            return (
              <tr key={i} className={isReference ? styles.reference : undefined}>
                <td>
                  <Radio
                    aria-label={`Policy ${i + 1} is the reference`}
                    name="reference"
                    checked={isReference}
                    disabled={disabled}
                    onChange={() => onChange({ referenceIndex: i })}
                  />
                </td>
                {levers.map((lever) => (
                  <td key={lever}>
                    <SettingField
                      label={`do( ${scope.nameOf(lever)} ) of policy ${i + 1}`}
                      node={scope.node(lever)}
                      placeholder="—"
                      value={valueIn(policy, lever)}
                      disabled={disabled}
                      onText={(value) => set(i, lever, value)}
                    />
                  </td>
                ))}
                {figures && <td align="right">{causalFigure(mean) + unit}</td>}
                {figures && (
                  <td align="right">
                    <b>{isReference ? NO_FIGURE : signedFigure(effect) + points}</b>
                  </td>
                )}
                {axis && (
                  <td>{range && <RangeMarks {...{ axis, range, mean, reference, isReference }} />}</td>
                )}
                <td>
                  <Button
                    size="small"
                    appearance="subtle"
                    icon={<DismissRegular />}
                    aria-label="remove policy"
                    disabled={disabled}
                    onClick={() => onChange(withoutPolicy(policies, referenceIndex, i))}
                  />
                </td>
              </tr>
            );
          })}
        </tbody>
        {axis && (
          <tfoot className={styles.axis}>
            <tr>
              <td colSpan={levers.length + 3} />
              <td>
                <AxisNumbers axis={axis} />
              </td>
              <td />
            </tr>
          </tfoot>
        )}
      </table>
    </div>
  );
}

/**
 * Turns a value into a pixel. A fraction of 0 on the axis lands on 14, 0.5 on 145 and 1 on 276.
 */
const placeOn = (axis: Scale) => (value: number) =>
  MARKS.side + axis.to(value) * (MARKS.width - 2 * MARKS.side);

interface RangeMarksProps {
  axis: Scale;
  range: readonly [number, number];
  mean?: number;
  /**
   * The mean of the reference policy, not of this row.
   */
  reference?: number;
  isReference: boolean;
}

/**
 * Later shapes cover earlier ones, so the pale band from the reference to the mean comes first,
 * then the dashed line of the reference, the range, and the dot on top. In the row of the
 * reference the band has no width.
 */
function RangeMarks({ axis, range, mean, reference, isReference }: RangeMarksProps) {
  const ink = useInk();
  const x = placeOn(axis);
  const color = ink(isReference ? GREY : BLUE);
  // This is 12, so the band of height 8 runs from 8 to 16.
  const middle = MARKS.height / 2;
  return (
    <svg width={MARKS.width} height={MARKS.height} aria-hidden style={{ display: 'block' }}>
      {reference !== undefined && mean !== undefined && (
        <rect
          x={Math.min(x(reference), x(mean))}
          y={middle - 4}
          width={Math.abs(x(reference) - x(mean))}
          height={8}
          fill={color}
          opacity={0.15}
        />
      )}
      {reference !== undefined && (
        <line
          x1={x(reference)}
          x2={x(reference)}
          y2={MARKS.height}
          stroke={ink(GREY)}
          strokeDasharray="3 3"
          opacity={0.6}
        />
      )}
      <line x1={x(range[0])} x2={x(range[1])} y1={middle} y2={middle} stroke={color} strokeWidth={2} />
      {mean !== undefined && <circle cx={x(mean)} cy={middle} r={3.5} fill={color} />}
    </svg>
  );
}

/**
 * Has to keep the width and the placing of the row marks, or the numbers drift away from what they
 * measure.
 */
function AxisNumbers({ axis }: { axis: Scale }) {
  const x = placeOn(axis);
  return (
    <svg width={MARKS.width} height={16} aria-hidden style={{ display: 'block' }}>
      <g fontSize={11} fill="currentColor" textAnchor="middle">
        {axis.ticks.map(({ value, label }) => (
          <text key={value} x={x(value)} y={12}>
            {label}
          </text>
        ))}
      </g>
    </svg>
  );
}
