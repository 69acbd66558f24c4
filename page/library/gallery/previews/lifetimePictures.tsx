/*
 * Draws two pictures from example rows: step curves of the share of units still working, one per
 * group, and a failure count set against a power-law fit. For the first, the law is looked up by
 * its value, its groups are collected, and every group is scaled to one shared time axis before
 * its corners are computed. The second works out its estimate directly from the failure times.
 * Both read a row's a as the time and a b of '1' as a failure.
 */
import { LIFETIME_LAWS, type LifetimeExampleRow } from '../../../../common/learning/lifetimeLaws';
import type { Point } from '../../../dynamic/charts/seriesChartFrame';
import { EXAMPLE_ROWS } from '../../../learning/dialog/dialogExamples';
import { Axis, Curve, Label } from './PreviewMarks';
import { BLUE, evenValues, type Preview, previewColor, RED, scaleTo } from './preview';

/** The share of units that still work; nothing for an unknown law. */
export function lifetimePicture(value: string): Preview | undefined {
  const law = LIFETIME_LAWS.find((each) => each.value === value);
  if (!law) return undefined;
  // A Set keeps the order of first appearance, and the legend and the curves both colour by this
  // index, so they agree. The legend names at most three groups, while a curve is drawn for each
  // one.
  const groups = [...new Set(law.example.map(({ group }) => group))];
  return {
    caption:
      'The example: the share of units still working over time, per group (ticks: units still working when the test ended). The fit gives the curve behind it.',
    legend: groups.slice(0, 3).map((label, i) => ({ label, color: previewColor(i) })),
    marks: <SurvivalCurves rows={law.example} groups={groups} />,
  };
}

function SurvivalCurves({ rows, groups }: { rows: readonly LifetimeExampleRow[]; groups: string[] }) {
  const x = scaleTo([0, Math.max(...rows.map(({ a }) => Number(a)))], [36, 308]);
  const y = scaleTo([0, 1], [124, 12]);
  return (
    <>
      <Axis from={[36, 124]} to={[308, 124]} />
      <Axis from={[36, 124]} to={[36, 12]} />
      {groups.map((group, i) => {
        const { steps, working } = survivalSteps(rows.filter((row) => row.group === group));
        // Ticks are centred on the height at which the group's curve ends, reaching 4 above and 4
        // below it, whatever their own time.
        const foot = y(steps.at(-1)![1]);
        return (
          <g key={group}>
            <Curve
              points={steps.map(([t, share]): Point => [x(t), y(share)])}
              color={previewColor(i)}
              width={1.8}
            />
            <path
              d={working.map((time) => `M${x(time)},${foot - 4}V${foot + 4}`).join('')}
              stroke={previewColor(i)}
              strokeWidth={1.5}
            />
          </g>
        );
      })}
      <Label at={[32, y(1) + 3]} anchor="end">
        100%
      </Label>
      <Label at={[32, y(0) + 3]} anchor="end">
        0%
      </Label>
      <Label at={[308, 134]} anchor="end">
        time
      </Label>
    </>
  );
}

/** The share still working after each failure, and when the others were last seen. */
function survivalSteps(rows: readonly LifetimeExampleRow[]) {
  // The order by time matters: the index of a unit below counts how many left the test before it.
  const units = rows
    .map(({ a, b }) => ({ time: Number(a), failed: b === '1' }))
    .sort((a, b) => a.time - b.time);
  const steps: Point[] = [[0, 1]];
  let share = 1;
  units.forEach(({ time, failed }, before) => {
    if (!failed) return;
    const atRisk = units.length - before;
    // The share shrinks by the part of the units at risk that failed. With four units of which the
    // first and third in time fail, it goes 1 × 3/4 = 0.75, then 0.75 × 1/2 = 0.375; the second,
    // still working, lowers only the number at risk.
    const next = (share * (atRisk - 1)) / atRisk;
    // Two points at one time make the vertical drop of the step.
    steps.push([time, share], [time, next]);
    share = next;
  });
  // Carries the curve on to the last time seen, even when that unit did not fail. The rows must
  // not be empty, which holds because the groups are taken from the rows themselves.
  steps.push([units.at(-1)!.time, share]);
  return { steps, working: units.filter(({ failed }) => !failed).map(({ time }) => time) };
}

/** Failures so far, and the power law that they follow while a system is improved. */
export function growthPicture(): Preview {
  const rows = EXAMPLE_ROWS.reliabilityGrowth;
  const end = Math.max(...rows.map(({ a }) => Number(a)));
  // Sorted because the position of a time is used below as the number of failures before it.
  const times = rows.flatMap(({ a, b }) => (b === '1' ? [Number(a)] : [])).sort((a, b) => a - b);
  const count = times.length;
  // The maximum likelihood estimate for a test that stops at a fixed time. Failures at 10 and 100
  // in a test of 1000 give 2 / (ln 100 + ln 10) ≈ 0.29; early failures add large logarithms and so
  // pull the power down.
  const power = count / times.reduce((sum, time) => sum + Math.log(end / time), 0);
  const x = scaleTo([0, end], [26, 308]);
  const y = scaleTo([0, count + 1], [118, 12]);
  // The third failure (i = 2) rises from 2 to 3 at its time.
  const steps = times.flatMap((time, i): Point[] => [
    [time, i],
    [time, i + 1],
  ]);
  // At the end of the test the ratio is 1, so the fitted curve meets the steps at the full count.
  const fitted = evenValues([0, end], 121).map((time): Point => [time, count * (time / end) ** power]);
  const placed = (points: Point[]) => points.map(([time, failures]): Point => [x(time), y(failures)]);
  return {
    caption: `The example: failures so far against test time (steps) and the power law the fit finds (β = ${power.toFixed(2)}): β below 1, failures coming more slowly, the system is improving.`,
    legend: [
      { label: 'failures so far', color: BLUE },
      { label: 'Crow-AMSAA fit', color: RED, dashed: true },
    ],
    marks: (
      <>
        <Axis from={[26, 118]} to={[308, 118]} />
        <Curve points={placed([[0, 0], ...steps, [end, count]])} color={BLUE} width={1.8} />
        <Curve points={placed(fitted)} color={RED} dash="4 3" />
        <Label at={[22, y(count) + 3]} anchor="end">
          {count}
        </Label>
        <Label at={[308, 128]} anchor="end">
          {end} h
        </Label>
      </>
    ),
  };
}
