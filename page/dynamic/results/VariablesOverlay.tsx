/*
 * Lets the reader put several variables on one chart and choose how their scales are reconciled.
 * The chosen variables are stored in the network's settings, while the way of drawing is local
 * state and is lost when the component unmounts. On each render the stored ids are checked against
 * the present variables, turned into series by seriesOf, and used to pick a default drawing and to
 * warn of lines that would look flat.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { useModelStore } from '../../model/store/modelStore';
import { AllSeriesChart, type ChartSeries, findFlatSeries } from '../charts/AllSeriesChart';
import { isFullBand } from '../charts/seriesChartFrame';
import { SERIES_COLORS, seriesScalesDiffer } from '../charts/seriesCharts';
import { VariableChoice } from './VariableChoice';
import { bandsOf, flatBands, type OverTime, type OverTimeVariable } from './variablesOverTime';

/**
 * One variable per colour, so no two lines share one; lengthening the palette raises the limit
 * with it.
 */
const MOST = SERIES_COLORS.length;

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px 10px' },
  title: { fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
});

type Drawing = 'measured' | 'standardised' | 'stacked';

/**
 * Each entry is value, label and options, in the form SegmentedChoice takes. The satisfies clause
 * makes the compiler reject a value that is not a Drawing.
 */
const DRAWINGS = [
  ['measured', 'As measured', { tip: 'Each variable in its own units, on one shared axis.' }],
  [
    'standardised',
    'Standardised',
    {
      tip: 'Each variable as (value − its mean) / its SD over the data, so variables on very different scales can be compared on one axis.',
    },
  ],
  [
    'stacked',
    'Stacked',
    {
      tip: "Each variable in a panel of its own, on its own axis in its own units, all sharing the time axis: an intervention's step directly above the variables it acts on.",
    },
  ],
] as const satisfies readonly (readonly [Drawing, string, object])[];

interface VariablesOverlayProps {
  network: Network;
  over: OverTime;
  view: DbnView;
}

/** Draws variables that the user picks on one chart. */
export function VariablesOverlay({ network, over, view }: VariablesOverlayProps) {
  const styles = useStyles();
  // Undefined means that the reader has not picked, which leaves the default below free to change
  // with the chosen variables.
  const [wanted, setWanted] = useState<Drawing>();
  // Variables with states have no single number per step and are left out. Inputs have no series
  // at all, so they pass the test and can be chosen.
  const candidates = over.variables.filter(({ series }) => !series?.states);
  if (!candidates.length) return null;
  // Stored ids may name nodes that have gone or have since been given states; these are skipped
  // and the rest is cut to the limit. The stored list itself is not touched until the reader
  // changes the choice.
  const chosen = (network.dbn?.overlayNodes ?? [])
    .filter((id) => candidates.some(({ node }) => node.id === id))
    .slice(0, MOST);
  // The lookup cannot miss, because chosen was just filtered down to ids found among the
  // candidates.
  const series = chosen.map((id) =>
    seriesOf(candidates.find(({ node }) => node.id === id)!, over.dataSteps, view),
  );
  const isSeveral = series.length > 1;
  // A single variable is drawn as measured, even if another drawing was picked earlier; that pick
  // returns once a second variable is added. With several and no pick, differing scales lead to
  // 'standardised'.
  const drawing = !isSeveral
    ? 'measured'
    : (wanted ?? (seriesScalesDiffer(series) ? 'standardised' : 'measured'));
  // Flat lines are looked for just where variables share one measured axis, since the other two
  // drawings are the very remedies the warning proposes.
  const flat = isSeveral && drawing === 'measured' ? findFlatSeries(series) : [];
  // An empty choice is stored as undefined, not as an empty list, and reading the settings back
  // treats the two alike. getState is called at the click, so the component does not subscribe to
  // the store.
  const store = (ids: string[]) =>
    useModelStore.getState().setDbnSettings(network.id, { overlayNodes: ids.length ? ids : undefined });
  const given = view === 'filtered' ? 'given the data so far' : 'given all the data';
  return (
    <section className={styles.box} aria-label="Overlay">
      <div className={styles.head}>
        <span className={styles.title}>Overlay</span>
        <VariableChoice
          label={chosen.length ? `${chosen.length} chosen` : 'Choose variables'}
          variables={candidates.map(({ node, name, series: own }) => ({
            id: node.id,
            name: own ? name : `${name} (input)`,
          }))}
          chosen={chosen}
          onChange={store}
          most={MOST}
          note={
            <MutedText>
              One to see it alone, two or more to draw them together - up to {MOST}, one colour each.
            </MutedText>
          }
          actions={
            chosen.length > 0 && (
              <Button size="small" onClick={() => store([])}>
                Clear
              </Button>
            )
          }
        />
        {isSeveral && (
          <SegmentedChoice<Drawing>
            ariaLabel="How the variables are drawn"
            value={drawing}
            options={DRAWINGS}
            onChange={setWanted}
          />
        )}
      </div>
      {!chosen.length ? (
        <MutedText>
          Choose variables to draw on one chart - an input such as an intervention with the variables it acts
          on, for example.
        </MutedText>
      ) : (
        <>
          <MutedText>
            Through the data each variable's median at each step ({given}), an input its values; in the shaded
            region the forecasts (dashed median in a light 90% band).
            {drawing === 'standardised' &&
              ' Each in its own standard-deviation units; hovering reads the values as measured.'}
            {drawing === 'stacked' &&
              ' Each on its own axis, in its own units; the hover line runs through them all.'}
          </MutedText>
          {flat.length > 0 && (
            <WarningText>
              {flat.join(', ')} {flat.length > 1 ? 'are' : 'is'} too small on this shared axis to see{' '}
              {flat.length > 1 ? 'their' : 'its'} changes: choose Standardised or Stacked.
            </WarningText>
          )}
          <ChartImageMenu baseName={`${network.name} - overlay`}>
            <AllSeriesChart
              times={over.labels}
              series={series}
              standardised={drawing === 'standardised'}
              stacked={drawing === 'stacked'}
            />
          </ChartImageMenu>
        </>
      )}
    </section>
  );
}

/**
 * Splits one variable at dataSteps into a line through the data and bands for the forecast. An
 * input with values 1, 2, 3, 4 and three data steps gives 1, 2, 3 as observed and a flat band made
 * from 4.
 */
function seriesOf(
  { name, series, inputs = [] }: OverTimeVariable,
  dataSteps: number,
  view: DbnView,
): ChartSeries {
  if (!series)
    return { name, observed: inputs.slice(0, dataSteps), forecast: flatBands(inputs.slice(dataSteps)) };
  const bands = bandsOf(series, view);
  // Index 2 is the median of a full band. An incomplete band gives null, a gap in the line, while
  // forecast bands are passed on whole for the chart to shade.
  return {
    name,
    observed: bands.slice(0, dataSteps).map((band) => (isFullBand(band) ? band[2] : null)),
    forecast: bands.slice(dataSteps),
  };
}
