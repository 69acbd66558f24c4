/*
 * Turns swept inputs into the parts of a sensitivity reply: information rows, tornado bars, curves
 * and tables. They all read a point's figures by position. For a target on the number line these
 * are the wanted statistics followed by the percents, for another one the probabilities of its
 * states in the order of its result. Whoever changes that order in the sweep must change it here
 * as well.
 */
import type { NodeRef } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import type {
  MutualInformationRow,
  ReportedInput,
  SensitivityCurve,
  SensitivityReport,
  SensitivityTable,
  TornadoBar,
} from '../../common/routes/sensitivityReportTypes';
import { chosenShare, type Sweep, type WantedFigures } from './sweep';

/** Where exact figures come from. */
type ExactSource = 'independent' | 'discreteJoint' | 'gaussian' | 'eachState';

/** One input of a sensitivity analysis with what was found. */
export interface SweptInput extends Sweep, Named {
  /**
   * Absent where the draws alone tell of the input.
   */
  exact?: ExactFigures & {
    source: ExactSource;
    /** The points are computed too, not only the information. */
    points: boolean;
  };
  /** It has several possible values, whether the draws show them or not. */
  unseen?: true;
}

type ExactFigures = Pick<ReportedInput, 'regressionCoefficient' | 'correlation'>;

interface Named extends NodeRef {
  name: string;
}

interface SensitivityTarget extends Named {
  result: NodeResult;
  /** Of a target on the number line, whose statistics are followed; else the probability of each state is. */
  quantile?(share: number): number;
}

/** Everything that the inputs' points show: charts, curves and tables. The widest information comes first. */
export function sensitivityReport(
  target: SensitivityTarget,
  swept: SweptInput[],
  wanted: WantedFigures,
): SensitivityReport {
  // A single point shows no movement, so such inputs get no chart or table. They still have a row
  // of information, which is made from the full list.
  const inputs = swept.filter(({ points }) => points.length > 1);
  return {
    mutualInformation: informationRows(swept),
    miEligibleCount: swept.length,
    tornadoGraphs: target.quantile
      ? wanted.statistics.map((summaryStatistic, figure) => ({
          summaryStatistic,
          originalValue: statisticOf(target, summaryStatistic, wanted),
          graphBars: inputs.flatMap((input) => barOf(input, figure)),
        }))
      : target.result.resultValues.map(({ label, value }, figure) => ({
          targetState: label,
          originalValue: value,
          graphBars: inputs.flatMap((input) => barOf(input, figure)),
        })),
    sensitivityCurves: target.quantile && inputs.map((input) => curveOf(target, input, wanted)),
    tables: inputs.map((input) => tableOf(target, input, wanted)),
  };
}

export function informationRows(swept: SweptInput[]): MutualInformationRow[] {
  // The mapping makes a new array, so sorting it leaves the caller's list in its order.
  return swept
    .map((input): MutualInformationRow => {
      // Source and points are taken out, which leaves the regression coefficient and the
      // correlation to spread into the row. The flag exact becomes true or stays undefined; it is
      // not set to false.
      const { source: exactSource, points: _, ...figures } = input.exact ?? {};
      return { ...named(input), mi: input.bits, exact: exactSource && true, exactSource, ...figures };
    })
    .sort((a, b) => b.mi - a.mi);
}

function named({ node, network, name }: Named): ReportedInput {
  return { sensitivityNode: node, sensitivityNetwork: network, sensitivityName: name };
}

function statisticOf({ result, quantile }: SensitivityTarget, name: string, wanted: WantedFigures) {
  const share = chosenShare(name, wanted);
  // Compared with undefined because 0 is a share too. The quantile may be asserted, as this is
  // called for targets that have one.
  if (share !== undefined) return quantile!(share);
  const statistics = result.summaryStatistics as Record<string, number | null | undefined> | undefined;
  return statistics?.[name] ?? null;
}

/** From the lowest to the highest value of a figure, and where the input stood there. */
function barOf(input: SweptInput, figure: number): TornadoBar[] {
  // A figure that is missing or infinite at one point drops that point for this bar alone. With
  // fewer than two left there is no bar, and the caller's flatMap closes the gap.
  const points = input.points.filter(({ figures }) => Number.isFinite(figures[figure]));
  if (points.length < 2) return [];
  const figureAt = (i: number) => points[i].figures[figure];
  // These are places in points, not values, so that label, error and input mean can be read from
  // the same point. On a tie the first one stays: figures 5, 2, 9, 2 give places 1 and 2 and a
  // difference of 7.
  let [least, greatest] = [0, 0];
  points.forEach((_, i) => {
    if (figureAt(i) < figureAt(least)) least = i;
    if (figureAt(i) > figureAt(greatest)) greatest = i;
  });
  const { source: exactSource, points: exact, ...figures } = input.exact ?? {};
  // States calculated on their own go first. An exact source counts here just when its points were
  // computed too; with exact bits but drawn points the bar is not marked exact.
  const source: ExactSource | undefined = input.byState ? 'eachState' : exact ? exactSource : undefined;
  return [
    {
      ...named(input),
      valueMin: figureAt(least),
      valueMax: figureAt(greatest),
      diff: figureAt(greatest) - figureAt(least),
      errorMin: points[least].errors?.[figure],
      errorMax: points[greatest].errors?.[figure],
      labelMin: points[least].label,
      labelMax: points[greatest].label,
      inputMin: points[least].mean,
      inputMax: points[greatest].mean,
      exact: source && true,
      exactSource: source,
      ...(exact && figures),
    },
  ];
}

function curveOf(
  target: SensitivityTarget,
  input: SweptInput,
  { statistics, percents }: WantedFigures,
): SensitivityCurve {
  // One point without a place on the line turns the whole axis to labels, so that numbers and
  // names are not mixed.
  const numericX = input.points.every(({ x }) => x !== undefined);
  // Percentiles follow the statistics in figures: with two statistics and percents 5 and 95, the
  // value for 95 is at place 3.
  return {
    ...named(input),
    targetName: target.name,
    exact: input.exact?.points || input.byState,
    numericX,
    percentiles: percents,
    points: input.points.map(({ x, label, figures }) => ({
      x: numericX ? x! : label,
      label,
      mean: figures[statistics.indexOf('mean')],
      percentiles: Object.fromEntries(
        percents.map((percent, i) => [percentileKey(percent), figures[statistics.length + i]]),
      ),
    })),
  };
}

function percentileKey(percent: number) {
  // Rounding to three decimals and back drops noise and trailing zeros: 0.1 + 0.2 gives '0.3'.
  // Percents that agree to three decimals share a key, and the later one stays.
  return String(Number(percent.toFixed(3)));
}

function tableOf(
  target: SensitivityTarget,
  input: SweptInput,
  { statistics }: WantedFigures,
): SensitivityTable {
  const figures = target.quantile ? statistics : target.result.resultValues.map(({ label }) => label);
  // A row is cut to the length of its header, which leaves out the percentiles that follow the
  // statistics.
  return {
    title: `${target.quantile ? 'stats' : 'p'}(${target.name} | ${input.name})`,
    targetName: target.name,
    ...named(input),
    exact: input.exact?.points || input.byState,
    headerRow: [input.name, ...figures],
    rows: input.points.map((point) => [point.label, ...point.figures.slice(0, figures.length)]),
  };
}
