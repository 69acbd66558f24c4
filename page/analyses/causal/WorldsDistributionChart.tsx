import { makeStyles } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import { focusRange } from '../../../common/results/binShapes';
import { validatedDensityCurve } from '../../../common/results/densityCurves';
import { binsInRange, marginalBins } from '../../../common/results/marginalBins';
import { displayCurve } from '../../../common/results/resultCurves';
import { truncateText } from '../../kit/charts/chartText';
import { MutedText } from '../../kit/text/MutedText';
import { FramedMarginalChart } from '../../widgets/charts/MarginalChart';
import { chartLook } from '../../widgets/charts/nodeChartInput';
import { StateProbabilityBars } from '../../widgets/charts/StateProbabilityBars';
import { useInk } from '../../widgets/charts/useInk';
import { CAUSAL_CHART_SIZE, causalFigure } from './causalTexts';
import { lawOf, type StoredLaw } from './outcomeLaws';

const FACTUAL_COLOR = '#3B4256';
const COUNTERFACTUAL_COLOR = '#B06A00';

const useStyles = makeStyles({
  chart: { display: 'flex', flexDirection: 'column', gap: '4px', maxWidth: '100%' },
  title: { textAlign: 'center', fontWeight: 600 },
  known: { display: 'flex', flexWrap: 'wrap', gap: '2px 14px' },
});

interface WorldSeries {
  id: string;
  color: string;
  law: StoredLaw;
}

export function worldSeries(factual: StoredLaw, counterfactual: StoredLaw): WorldSeries[] {
  return [
    { id: 'Counterfactual', color: COUNTERFACTUAL_COLOR, law: counterfactual },
    { id: 'Factual', color: FACTUAL_COLOR, law: factual },
  ];
}

interface WorldsDistributionChartProps {
  node: Node;
  series: readonly WorldSeries[];
}

/** The distributions of an outcome in several worlds, over each other. */
export function WorldsDistributionChart({ node, series }: WorldsDistributionChartProps) {
  const styles = useStyles();
  const ink = useInk();
  const { width, height } = CAUSAL_CHART_SIZE;
  const integer = node.configuration.type === 'IntegerInterval';
  const domain = node.chart?.domain;
  const read = series.map((each) => {
    const result = { node: node.id, resultValues: [], ...lawOf(each.law) };
    return { ...each, result, bins: marginalBins(result.resultValues, integer) };
  });
  // Words have no place on an axis.
  if (read.every(({ bins }) => !bins))
    return (
      <div className={styles.chart} style={{ width }}>
        <StateProbabilityBars
          cases={read.map(({ id, color, result }) => ({ id, color, marginals: result.resultValues }))}
          maxLabelWidth={140}
          fontSize={12}
          showValues
        />
        <Names series={series} />
      </div>
    );

  const drawn = read.flatMap(({ id, color, result, bins }) => {
    if (!bins || bins.bins.every(({ point, mass }) => point || !(mass > 0))) return [];
    return {
      key: id,
      label: id,
      color,
      ...binsInRange(bins, domain ?? focusRange(bins)),
      summaryStatistics: result.summaryStatistics,
      ...(!domain && {
        smoothCurve: validatedDensityCurve(displayCurve(result, integer), result.resultValues, integer),
        shape: result.curveShape,
      }),
    };
  });
  const points = read.filter(({ id, bins }) => bins && !drawn.some(({ key }) => key === id));
  const values = points.map(({ bins, color }) => ({ value: bins!.vmin, color }));
  const [main, ...others] = drawn;
  const greatest = (pick: (each: (typeof drawn)[number]) => number) => Math.max(...drawn.map(pick));
  return (
    <div className={styles.chart} style={{ width }}>
      {main && (
        <FramedMarginalChart
          {...main}
          {...chartLook(node.chart)}
          series={others}
          focusLabel={others.length ? main.label : undefined}
          vmin={Math.min(...drawn.map(({ vmin }) => vmin), ...values.map(({ value }) => value))}
          vmax={Math.max(
            greatest(({ vmax }) => vmax),
            ...values.map(({ value }) => value),
          )}
          maxMass={greatest(({ maxMass }) => maxMass)}
          maxDensity={greatest(({ maxDensity }) => maxDensity)}
          observed={values}
          integer={integer}
          width={width}
          height={height}
          hover
        />
      )}
      {main && <div className={styles.title}>{truncateText(node.name || node.id, 70)}</div>}
      <div className={styles.known}>
        {points.map(({ id, color, bins }) => (
          <span key={id}>
            <span style={{ color: ink(color) }}>◆</span> {id}: {causalFigure(bins!.vmin)}
          </span>
        ))}
      </div>
    </div>
  );
}

function Names({ series }: { series: readonly WorldSeries[] }) {
  const styles = useStyles();
  const ink = useInk();
  return (
    <div className={styles.known}>
      {series.map(({ id, color }) => (
        <span key={id}>
          <span style={{ color: ink(color) }}>■ </span>
          <MutedText>{id}</MutedText>
        </span>
      ))}
    </div>
  );
}
