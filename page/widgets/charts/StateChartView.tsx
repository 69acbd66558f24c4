/*
 * Shows the state probabilities of the chosen cases, with controls for the colour, the picture
 * export and the cases to compare. Two or more chosen cases go to StateProbabilityBars, otherwise
 * the focus case alone goes to StateBars. The colour is written to the node in the store, while
 * the choice of cases goes back through onChange.
 */
import { makeStyles } from '@fluentui/react-components';
import { stateBoundOf, unreachedStateBound } from '../../engine/figures/unreachedStates';
import { chartFileBase, exportChart } from '../../kit/charts/chartExport';
import { BRAND_BLUE, CASE_SERIES_COLORS } from '../../kit/charts/displayColours';
import { ColorPicker } from '../../kit/controls/ColorPicker';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { ChartOptions, CompareStrip, ExportImageMenu, OptionsBlock } from './ChartPanelControls';
import type { ChartViewProps } from './NodeChartPanel';
import { StateBars } from './StateBars';
import { StateProbabilityBars } from './StateProbabilityBars';
import { statesBarChartSvg } from './statesBarChartSvg';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '10px' },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
});

/** The probabilities of a node's states. */
export function StateChartView({ network, node, listed, chosen, focus, view, onChange }: ChartViewProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const setNodeChart = useModelStore((state) => state.setNodeChart);
  const color = node.chart?.color ?? BRAND_BLUE;
  const { statistics } = focus;
  // Worked out for the focus case, which needn't be the active one, so that the bound belongs to
  // the values that are drawn.
  const fallback = unreachedStateBound(model, caseById(model, focus.id), network.id);
  // The picture holds only the focus case in the node's colour, even while several cases are
  // compared. A failed export ends as a console warning.
  const save = (format: 'png' | 'svg') => {
    const picture = statesBarChartSvg(focus.values, color, node.name || node.id);
    exportChart(picture, chartFileBase(node.name || node.id), format).catch((error) =>
      console.warn('[chart] the picture was not saved', error),
    );
  };
  // A single chosen case keeps its own colour while others are listed, so it matches the
  // comparison. The maxHeight of 100,000 px has room for 2,777 stacked rows of 36 px, so below
  // that the compact chart isn't used.
  return (
    <div className={styles.panel}>
      <div className={styles.head}>
        <ChartOptions minWidth={200}>
          <OptionsBlock caption="Colour">
            <ColorPicker
              color={color}
              swatches={CASE_SERIES_COLORS}
              onPick={(picked) => setNodeChart(node.id, { color: picked }, network.id)}
            />
          </OptionsBlock>
          <ExportImageMenu onExport={save} />
        </ChartOptions>
        <CompareStrip listed={listed} chosen={view.cases} onChange={(cases) => onChange({ cases })} />
      </div>
      {chosen.length > 1 ? (
        <StateProbabilityBars
          cases={chosen.map(({ id, color: own, values }) => ({ id, color: own, marginals: values }))}
          maxLabelWidth={260}
          fontSize={12}
          showValues
        />
      ) : (
        <StateBars
          values={focus.values}
          color={listed.length > 1 && chosen.length ? focus.color : color}
          fontSize={12}
          rowHeight={26}
          maxHeight={100_000}
          maxLabelWidth={260}
          zeroBound={stateBoundOf(statistics, fallback)}
          impossibleStates={statistics?.impossibleStates}
          exact={statistics?.exact}
        />
      )}
    </div>
  );
}
