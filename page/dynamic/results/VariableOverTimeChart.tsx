/*
 * Draws one variable over the steps of a run, picking the chart by what the variable is. One with
 * states gets a line per state, an input gets its given values, and a number goes to
 * NumberOverTime, where the reader can choose what the data is compared with. The number and input
 * charts split their arrays at dataSteps: what comes before is data, what comes after is forecast.
 */
import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { DbnNodeSeries, DbnResult, DbnSignal } from '../../../common/document/resultTypes';
import { stepMeanIntervals } from '../../calculation/dynamicReport/stepPrecision';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { AllSeriesChart } from '../charts/AllSeriesChart';
import { FanChart } from '../charts/FanChart';
import { isFullBand } from '../charts/seriesChartFrame';
import { bandsOf, flatBands, type OverTime, type OverTimeVariable } from './variablesOverTime';

const useStyles = makeStyles({
  head: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: '4px 10px',
    marginRight: 'auto',
    fontSize: '12px',
    lineHeight: '16px',
  },
  title: { fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  muted: { color: 'var(--colorNeutralForeground3)' },
});

interface VariableOverTimeChartProps {
  /** The name of the network, for the picture's file. */
  networkName: string;
  variable: OverTimeVariable;
  over: OverTime;
  result: DbnResult;
  view: DbnView;
}

/** One variable over every step: its data, what is known of it, and its forecast. */
export function VariableOverTimeChart(props: VariableOverTimeChartProps) {
  const { networkName, variable, over } = props;
  const { name, series, inputs } = variable;
  const { labels, dataSteps } = over;
  const styles = useStyles();
  const baseName = `${networkName} - ${name}`;
  // Numbers leave here, so below this line a series has states, and no series means an input. The
  // inputs! assertions further down rest on that second case: a variable without a series must
  // carry inputs.
  if (series && !series.states) return <NumberOverTime {...props} series={series} baseName={baseName} />;
  const title = series
    ? `${name}: the probability of each state`
    : `${name} (an input: the time table's values)`;
  return (
    <ChartImageMenu
      baseName={baseName}
      before={
        <div className={styles.head}>
          <span className={styles.title}>{title}</span>
        </div>
      }
    >
      {series ? (
        <AllSeriesChart
          times={labels}
          series={statesOverTime(series, props.view)}
          what="the probability of each state"
        />
      ) : (
        <FanChart
          times={labels}
          observed={inputs!.slice(0, dataSteps)}
          band={[]}
          forecast={flatBands(inputs!.slice(dataSteps))}
          bandLabel="Given"
        />
      )}
    </ChartImageMenu>
  );
}

/**
 * Turns a list of steps into a list of states: steps [0.2, 0.8] and [0.5, 0.5] become 0.2, 0.5 for
 * the first state and 0.8, 0.5 for the second. If the filtered view is asked for but was not
 * computed, the probabilities are drawn instead. All steps go into observed, forecast steps too,
 * and a missing step becomes null.
 */
function statesOverTime({ states = [], probabilities = [], filtered }: DbnNodeSeries, view: DbnView) {
  const shares = view === 'filtered' && filtered ? filtered : probabilities;
  return states.map((name, i) => ({
    name,
    observed: shares.map((each) => each?.[i] ?? null),
    forecast: [],
  }));
}

type Against = 'smoothed' | 'oneStep' | 'data';

interface Choice {
  value: Against;
  label: string;
  bandLabel: string;
  tip: string;
}

/**
 * The empty bandLabel of 'data' is deliberate: the chart then falls back to the text that says
 * which data the bands are given.
 */
const CHOICES: Choice[] = [
  {
    value: 'smoothed',
    label: 'Smoothed level',
    bandLabel: "Smoothed level: the model's value given all the data",
    tip: "The model's value of the variable without its noise (its expression's location), given all the data, past and future.",
  },
  {
    value: 'oneStep',
    label: 'One step ahead',
    bandLabel: 'One step ahead: the reading expected from the data before each step',
    tip: 'The reading the model expected at each step from the data before it, its noise included: how surprising each observed value was.',
  },
  {
    value: 'data',
    label: 'Data only',
    bandLabel: '',
    tip: "The data alone, as the network's answer gives it at each step.",
  },
];

/**
 * Replaces the tip of the smoothed choice when that is locked. A locked one-step choice keeps its
 * usual tip.
 */
const NOT_GIVEN =
  "Not given by this calculation's route yet (it needs the value along the smoothed paths of a sampled step).";

function NumberOverTime({
  variable,
  over: { labels, dataSteps },
  result,
  view,
  series,
  baseName,
}: VariableOverTimeChartProps & { series: DbnNodeSeries; baseName: string }) {
  const styles = useStyles();
  // Stays undefined until the reader picks, so that the default can follow the result instead of
  // being frozen at the first render.
  const [chosen, setChosen] = useState<Against>();
  const { node, name } = variable;
  // Built to exactly dataSteps entries whatever the length of the recorded data, with null for a
  // gap, so that it lines up with the band below.
  const observed = Array.from({ length: dataSteps }, (_, step) => {
    const value = series.observed?.[step];
    return isFiniteNumber(value) ? value : null;
  });
  const signals = {
    smoothed: signalOf(series.smoothedSignal),
    oneStep: signalOf(series.oneStepAhead),
    data: null,
  };
  // There is something to choose when at least one value was observed and at least one signal can
  // be drawn. A hidden variable therefore gets no choice.
  const hasChoice = observed.some((value) => value !== null) && !!(signals.smoothed ?? signals.oneStep);
  // A pick whose signal the present result lacks is ignored but not erased, so it applies again
  // when a later result has that signal.
  const wanted = chosen && (chosen === 'data' || signals[chosen]) ? chosen : undefined;
  // With no pick, the smoothed level comes first and one step ahead second. A result with data and
  // just the one-step signal opens on 'oneStep'; without any data it is 'data', whatever was
  // picked before.
  const against = !hasChoice ? 'data' : (wanted ?? (signals.smoothed ? 'smoothed' : 'oneStep'));
  const signal = signals[against];
  const own = bandsOf(series, view);
  const givenWhat = view === 'filtered' ? 'Given the data so far' : 'Given all the data';
  // The signal replaces the variable's own bands over the data steps alone. The forecast is cut
  // from own in every case, so switching the choice leaves it unchanged.
  const shown = signal?.bands ?? own;
  return (
    <ChartImageMenu
      baseName={baseName}
      before={
        <div className={styles.head}>
          <span className={styles.title}>
            {name}
            {series.sampled ? ' (sampled)' : ''}
          </span>
          {hasChoice && (
            <SegmentedChoice<Against>
              ariaLabel={`What ${name}'s data is drawn against`}
              value={against}
              options={CHOICES.map(({ value, label, tip }) => {
                // 'data' needs no signal and so is never locked, which leaves one choice that can
                // be taken at any time.
                const locked = value !== 'data' && !signals[value];
                return [value, label, { tip: locked && value === 'smoothed' ? NOT_GIVEN : tip, locked }];
              })}
              onChange={setChosen}
            />
          )}
          {signal?.exact === false && <span className={styles.muted}>from the particles</span>}
        </div>
      }
    >
      <FanChart
        times={labels}
        observed={observed}
        band={Array.from({ length: dataSteps }, (_, step) => shown[step] ?? [])}
        forecast={own.slice(dataSteps)}
        bandLabel={CHOICES.find(({ value }) => value === against)!.bandLabel || givenWhat}
        sampling={signal ? undefined : stepMeanIntervals(result, node.id).slice(0, dataSteps)}
      />
    </ChartImageMenu>
  );
}

/**
 * A signal without a single full band counts as absent, so it is locked in the choice instead of
 * being drawn as an empty chart.
 */
function signalOf(signal: DbnSignal | undefined): DbnSignal | null {
  return signal?.bands?.some(isFullBand) ? signal : null;
}
