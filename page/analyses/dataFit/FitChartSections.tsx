/*
 * Turns the chart parts of a fit report into page sections: quantile plots, calibration by class
 * and survival curves. They share one frame that limits a chart's width, adds the menu for its
 * picture and puts an optional line of text below. The quantile section itself deals with missing
 * or scanty data, while the other two rely on the caller to have checked that there is something
 * to draw. Names of saved pictures join the caller's base, the kind of chart and, where needed, a
 * number counted from one.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { FitCheckReport, SurvivalPlot } from '../../../common/routes/learningRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { CalibrationChart } from './CalibrationChart';
import { bandText, QqPlot } from './QqPlot';
import { SurvivalChart } from './SurvivalChart';
import { survivalVerdict } from './survivalVerdict';

/** With fewer values a plot says nothing. */
const ENOUGH_TO_PLOT = 8;

/**
 * Charts start from 280px, grow to fill the row and wrap when it is full; `minWidth: 0` lets one
 * shrink below the width of its content. The upper limit isn't here but comes from each chart's
 * `maxWidth`.
 */
const useStyles = makeStyles({
  charts: { display: 'flex', flexWrap: 'wrap', gap: '12px 24px' },
  chart: { flex: '1 1 280px', minWidth: 0, display: 'flex', flexDirection: 'column', gap: '2px' },
});

interface ChartProps {
  baseName: string;
  /**
   * In pixels when applied to the frame; the image menu gets the same number, so the two stay in
   * agreement.
   */
  maxWidth: number;
  /** Said below the chart. */
  text?: string;
  children: ReactNode;
}

function Chart({ baseName, maxWidth, text, children }: ChartProps) {
  return (
    <div className={useStyles().chart} style={{ maxWidth }}>
      <ChartImageMenu baseName={baseName} maxWidth={maxWidth}>
        {children}
      </ChartImageMenu>
      {text && <MutedText>{text}</MutedText>}
    </div>
  );
}

interface QuantileSectionProps {
  fit: FitCheckReport;
  isDynamic: boolean;
  fileBase: string;
}

export function QuantileSection({ fit: { qq, replicates }, isDynamic, fileBase }: QuantileSectionProps) {
  // Called ahead of the early returns below, since hooks must run in the same order on every
  // render.
  const styles = useStyles();
  if (!qq) return null;
  const { scale, panels } = qq;
  // Points are counted over the panels together: two panels of 5 make 10 and both are drawn, while
  // a single panel of 7 gives the message instead.
  const count = panels.reduce((sum, { points }) => sum + points.length, 0);
  // With no points the section vanishes without a word; with 1 to 7 the reader is told why there
  // is no plot.
  if (!count) return null;
  if (count < ENOUGH_TO_PLOT)
    return <div>Too few values for a Q-Q plot ({count}): the check below weighs them.</div>;
  const made = replicates.toLocaleString('en-GB');
  // Being dynamic is tested before the scale, so the forecast wording wins whatever the scale
  // says. After that 'data' describes values in their own units and anything else describes normal
  // scores.
  const note = isDynamic
    ? 'Each observed value’s place in its one-step-ahead forecast - the forecast from the steps before it - as a normal score, in order, against the normal quantiles: on the line when the network forecasts its data as well as it says it does. The band is the 95% range.'
    : scale === 'data'
      ? `The data’s values in order (up) against where the calculated network expects them (across), from ${made} replicate data sets drawn from it. The band holds 95% of the replicates at each point; replicates are set on the data’s own mean and spread first, so the plot compares shape. Points outside it are drawn larger.`
      : `Each row’s position among the network’s ${made} replicates of it, as a normal score, in order, against the normal quantiles: on the line when the network describes the rows. The band is the 95% range under the network.`;
  // A single panel is saved with the ending `-qq`; two panels become `-qq-1` and `-qq-2`, so their
  // pictures don't get the same name.
  return (
    <AnalysisSection title="Q-Q plot" note={note}>
      <div className={styles.charts}>
        {panels.map((panel, i) => (
          <Chart
            key={i}
            baseName={`${fileBase}-qq${panels.length > 1 ? `-${i + 1}` : ''}`}
            maxWidth={360}
            text={bandText(panel)}
          >
            <QqPlot panel={panel} scale={scale} />
          </Chart>
        ))}
      </div>
    </AnalysisSection>
  );
}

export function CalibrationSection({ fit, fileBase }: { fit: FitCheckReport; fileBase: string }) {
  const styles = useStyles();
  // The `!` holds because FitCheckSections renders this only when the calibration has at least one
  // class. Another caller would have to make the same test first, or this line throws.
  const { rows, bins, classes } = fit.calibration!;
  // Gives one line for each bin of each class, with the class repeated, so 3 classes of 10 bins
  // copy as 30 lines below the headings.
  const table = () =>
    tsvFromRows(
      ['class', 'rows', 'predicted from', 'predicted to', 'predicted share', 'observed share'],
      classes.flatMap((each) =>
        each.bins.map((bin) => [
          each.class,
          bin.rows,
          bin.predictedLo,
          bin.predictedHi,
          bin.predicted,
          bin.observed,
        ]),
      ),
    );
  // Pictures are numbered by the position of their class, which keeps characters in a class name
  // out of the file name.
  return (
    <AnalysisSection
      title="Calibration"
      note={`A categorical outcome has no Q-Q plot: for each class, the ${rows.toLocaleString('en-GB')} rows are binned by their predicted probability of it (${bins} bins of equal counts), each bin’s mean predicted share against the share of its rows in that class. On the line when the network’s probabilities are right; the check below sets the gaps against ${fit.replicates.toLocaleString('en-GB')} replicate data sets.`}
      copy={{ what: 'the calibration table', tsv: table }}
    >
      <div className={styles.charts}>
        {classes.map((each, i) => (
          <Chart key={each.class} baseName={`${fileBase}-calibration-${i + 1}`} maxWidth={300}>
            <CalibrationChart name={each.class} bins={each.bins} />
          </Chart>
        ))}
      </div>
    </AnalysisSection>
  );
}

interface SurvivalSectionProps {
  groups: readonly SurvivalPlot[];
  replicates: number;
  fileBase: string;
}

export function SurvivalSection({ groups, replicates, fileBase }: SurvivalSectionProps) {
  const styles = useStyles();
  // The default 'All units' names the group in the copied lines when the report gives none; the
  // chart below gets the group as it came. Each line is one point in time, with the data and their
  // range ahead of the fitted figures, matching the headings.
  const table = () =>
    tsvFromRows(
      ['group', 'time', 'data', 'data 2.5%', 'data 97.5%', 'fitted', 'fitted 2.5%', 'fitted 97.5%'],
      groups.flatMap(({ group = 'All units', points }) =>
        points.map((point) => [
          group,
          point.time,
          point.observed,
          point.observedLo,
          point.observedHi,
          point.fitted,
          point.fittedLo,
          point.fittedHi,
        ]),
      ),
    );
  // The index serves as key because `group` may be absent and so can't identify a chart.
  return (
    <AnalysisSection
      title="Survival"
      note={`Units still working: no Q-Q plot (the failures alone would mislead). Solid blue: the share of units still working in the data, with its 95% range dotted. Red dashed: what the fitted model predicts - the median of ${replicates.toLocaleString('en-GB')} simulated fleets, censored where the data were - with its 95% range shaded. If the blue line stays inside the shaded range, the model fits.`}
      copy={{ what: 'the survival curves', tsv: table }}
    >
      <div className={styles.charts}>
        {groups.map((group, i) => (
          <Chart
            key={i}
            baseName={`${fileBase}-survival-${i + 1}`}
            maxWidth={360}
            text={survivalVerdict(group)}
          >
            <SurvivalChart group={group} replicates={replicates} />
          </Chart>
        ))}
      </div>
    </AnalysisSection>
  );
}
