/*
 * Shows one outcome in several worlds in the form that suits its values: bars for listed values,
 * curves over each other on an axis, or a line of text for a value that is certain. The laws are
 * first read into results and bins, then all worlds are judged together, so that they share one
 * form. If they are not listed, certain worlds are parted from those with a picture, and the first
 * picture leads the chart.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { type MarginalBins, numberBins } from '../../../common/results/marginalBins';
import { resultPicture } from '../../../common/results/resultPicture';
import { truncateText } from '../../kit/charts/chartText';
import { MutedText } from '../../kit/text/MutedText';
import { FramedMarginalChart } from '../../widgets/charts/MarginalChart';
import { chartLook } from '../../widgets/charts/nodeChartInput';
import { StateProbabilityBars } from '../../widgets/charts/StateProbabilityBars';
import { useInk } from '../../widgets/charts/useInk';
import { CAUSAL_CHART_SIZE, causalFigure } from './causalTexts';
import { drawnLawOf, lawOf, type StoredLaw } from './outcomeLaws';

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

/**
 * The order counts: the first series that can be drawn becomes the main one, so the counterfactual
 * comes before the factual.
 */
export function worldSeries(factual: StoredLaw, counterfactual: StoredLaw): WorldSeries[] {
  return [
    { id: 'Counterfactual', color: COUNTERFACTUAL_COLOR, law: drawnLawOf(counterfactual) },
    { id: 'Factual', color: FACTUAL_COLOR, law: drawnLawOf(factual) },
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
  // The bins can be null, and such a law can only be told label by label.
  const read = series.map((each) => {
    const result = { node: node.id, resultValues: [], ...lawOf(each.law) };
    return { ...each, result, bins: numberBins(result, integer) };
  });
  // A label that one world lacks is given the probability 0 there, so the bars of all worlds have
  // the same rows.
  const values = valuesToList(read);
  if (values)
    return (
      <div className={styles.chart} style={{ width }}>
        <StateProbabilityBars
          cases={read.map(({ id, color, result }) => ({
            id,
            color,
            marginals: values.map(
              (label) => result.resultValues.find((each) => each.label === label) ?? { label, value: 0 },
            ),
          }))}
          maxLabelWidth={140}
          fontSize={12}
          showValues
        />
        <Names series={series} />
      </div>
    );

  // A certain value has no spread to draw and is left to the list below; a law without a picture
  // is dropped.
  const drawn = read.flatMap(({ id, color, result, bins }) => {
    const picture = bins && !isKnown(bins) && resultPicture(result, integer);
    if (!picture) return [];
    return {
      key: id,
      label: id,
      color,
      picture,
      bins: bins.bins,
      summaryStatistics: result.summaryStatistics,
    };
  });
  // isKnown has found exactly one bin with mass, so the first is the one.
  const known = read.flatMap(({ id, color, bins }) =>
    bins && isKnown(bins) ? [{ id, color, value: heldBins(bins)[0].x }] : [],
  );
  // When no world has a picture there is no main, and only the line of certain values remains.
  const [main, ...others] = drawn;
  return (
    <div className={styles.chart} style={{ width }}>
      {main && (
        <FramedMarginalChart
          {...main}
          {...chartLook(node.chart)}
          series={others}
          focusLabel={others.length ? main.label : undefined}
          observed={known}
          integer={integer}
          width={width}
          height={height}
          hover
        />
      )}
      {main && <div className={styles.title}>{truncateText(node.name || node.id, 70)}</div>}
      <div className={styles.known}>
        {known.map(({ id, color, value }) => (
          <span key={id}>
            <span style={{ color: ink(color) }}>◆</span> {id}: {causalFigure(value)}
          </span>
        ))}
      </div>
    </div>
  );
}

/**
 * Empty bins do not count: masses of 0, 1 and 0 are one value.
 */
const heldBins = ({ bins }: MarginalBins) => bins.filter(({ mass }) => mass > 0);

/** One value is certain. */
function isKnown(bins: MarginalBins): boolean {
  // Expects a bin with mass. Besides a point, a bin marked whole passes if it is at most 1 wide: 2
  // to 3 does, 2 to 4 does not.
  const [only, ...others] = heldBins(bins);
  return !others.length && (only.point || (!!only.whole && only.hi - only.lo <= 1));
}

/** More single values than these are drawn on an axis. */
const MOST_LISTED = 12;

/** What is told value by value: words have no place on an axis, and a few numbers are better read from a list. */
function valuesToList(
  worlds: readonly { result: NodeResult; bins: MarginalBins | null }[],
): string[] | undefined {
  const labels = [
    ...new Set(worlds.flatMap(({ result }) => result.resultValues.map(({ label }) => String(label)))),
  ];
  // If no world has bins, the labels are listed however many they are, in the order in which they
  // first appear.
  if (worlds.every(({ bins }) => !bins)) return labels;
  const areSingle = worlds.every(({ bins }) => bins && heldBins(bins).every(({ point }) => point));
  // At least one world must be uncertain, or the line of text says it all. The assertion on bins
  // holds because areSingle is false as soon as a world has none.
  const isListed = areSingle && labels.length <= MOST_LISTED && !worlds.every(({ bins }) => isKnown(bins!));
  // Sorted as numbers, since text would put 10 before 2.
  return isListed ? labels.sort((a, b) => Number(a) - Number(b)) : undefined;
}

/**
 * Squares stand for distributions here, while the diamonds above stand for certain values.
 */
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
