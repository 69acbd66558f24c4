import type {
  CumulativeShares,
  CurvePoint,
  LawPicture,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { standardNormalMass, standardNormalQuantile } from '../../../common/laws/standardNormal';
import { cumulativeQuantile, valuesOfCumulative } from '../../../common/results/cumulativeShares';
import { lawPicture, shareBetween, shareOf } from '../../../common/results/lawPicture';
import { shapeLine } from '../../../common/results/shapeLine';

/** What a dynamic network's answer tells of a number. */
export interface NumberFigures {
  mean: number;
  sd?: number | null;
  /** The 5th, 25th, 50th, 75th and 95th percentile. */
  bands?: readonly number[] | null;
  density?: [x: number[], f: number[]] | null;
  cumulative?: CumulativeShares | null;
  /** The law is normal, so that mean and spread tell it whole. */
  normal?: boolean;
}

/** The figures as a node's result; `told` goes into its statistics. */
export function numberResult(node: string, figures: NumberFigures, told: SummaryStatistics = {}): NodeResult {
  const { mean, sd, bands, density, cumulative, normal } = figures;
  const summary: SummaryStatistics = {
    mean,
    ...(isKnown(sd) && { standardDeviation: sd, variance: sd ** 2 }),
    ...(bands?.length === BAND_PERCENTS.length && {
      median: bands[2],
      percentiles: Object.fromEntries(BAND_PERCENTS.map((percent, i) => [percent, bands[i]])),
    }),
    ...told,
  };
  if (isNearZero(mean, sd)) return pointResult(node, mean, summary);
  if (normal && isKnown(sd)) return normalResult(node, mean, sd, summary);
  const [points = [], heights = []] = density ?? [];
  const curve = points.map((x, i): CurvePoint => [x, heights[i]]);
  const resultValues = cumulative
    ? valuesOfCumulative(cumulative)
    : (percentilesToBins(bands) ?? rangeToBin(points) ?? []);
  const statistics = cumulative ? withTable(summary, cumulative) : summary;
  const picture = pictureOf(curve, cumulative);
  return { node, resultValues, summaryStatistics: { ...statistics, ...(picture && { picture }) } };
}

/** The curve beside the single values; nothing where only ranges are known. */
function pictureOf(curve: CurvePoint[], cumulative?: CumulativeShares | null): LawPicture | undefined {
  const { places = [], shares = [], whole } = cumulative ?? {};
  if (whole) return curve.length > 1 ? lawPicture([], curve, { step: 1 }) : undefined;
  const steps = places.slice(1).map((to, i) => ({ from: places[i], to, share: shares[i + 1] - shares[i] }));
  const held = steps.filter(({ share }) => share > 0);
  const single = held.filter(({ from, to }) => from === to);
  if (curve.length < 2 && (!held.length || single.length < held.length)) return undefined;
  // Copies of draws stand among the shares too: where the curve holds all, they are no values of their own.
  const beside = 1 - shareBetween({ points: [], curve }, -Infinity, Infinity);
  const areCopies = curve.length > 1 && beside < shareOf(single) / 2;
  return lawPicture(areCopies ? [] : single.map(({ from, share }) => [from, share]), curve);
}

export function pointResult(node: string, value: number, summary: SummaryStatistics): NodeResult {
  return {
    node,
    resultValues: [{ label: String(value), value: 1 }],
    summaryStatistics: { ...summary, standardDeviation: 0, variance: 0 },
  };
}

const BAND_PERCENTS = ['5', '25', '50', '75', '95'];
/** The other percentiles that are told of a step. */
const FURTHER_PERCENTS = [0.5, 1, 2.5, 10, 15, 20, 30, 40, 60, 70, 80, 85, 90, 97.5, 99, 99.5];

function withTable(summary: SummaryStatistics, table: CumulativeShares): SummaryStatistics {
  const further = FURTHER_PERCENTS.map((percent) => [
    String(percent),
    cumulativeQuantile(table, percent / 100),
  ]);
  return {
    ...summary,
    percentiles: { ...Object.fromEntries(further), ...summary.percentiles },
    ...(isKnown(table.mode) && { mode: table.mode }),
  };
}

/** A normal law is told in even ranges of this width, in standard deviations. */
const NORMAL_STEP = 0.13;
const NORMAL_RANGES = Array.from({ length: 50 }, (_, i) => {
  const [from, to] = [(i - 25) * NORMAL_STEP, (i - 24) * NORMAL_STEP];
  // What lies beyond the outermost ranges is told with them.
  return { from, to, value: standardNormalMass(i ? from : -Infinity, i < 49 ? to : Infinity) };
});

function normalResult(node: string, mean: number, sd: number, summary: SummaryStatistics): NodeResult {
  const at = (z: number) => mean + z * sd;
  const percents = [0.05, ...FURTHER_PERCENTS, 99.95].map((percent): [string, number] => [
    String(percent),
    at(standardNormalQuantile(percent / 100)),
  ]);
  const components = [{ family: 'Normal', params: [mean, sd ** 2], weight: 1 }];
  return {
    node,
    resultValues: NORMAL_RANGES.map(({ from, to, value }) => ({ label: `${at(from)} - ${at(to)}`, value })),
    summaryStatistics: {
      ...summary,
      mode: mean,
      percentiles: { ...Object.fromEntries(percents), ...summary.percentiles },
      exactForm: { kind: 'mixture', components },
      picture: lawPicture([], shapeLine({ kind: 'normal', mean, sd })),
    },
  };
}

/** Ranges between the 5th, 25th, 50th, 75th and 95th percentile, with a short one for each tail. */
export function percentilesToBins(bands: readonly number[] | null | undefined): ResultValue[] | null {
  if (bands?.length !== 5 || !(bands[4] > bands[0])) return null;
  const [p5, p25, , p75, p95] = bands;
  const edges = [p5 - (p25 - p5) / 2, ...bands, p95 + (p95 - p75) / 2];
  return [0.05, 0.2, 0.25, 0.25, 0.2, 0.05].map((value, i) => ({
    label: `${edges[i]} - ${edges[i + 1]}`,
    value,
  }));
}

/** All probability in the one range that the points span. */
function rangeToBin(points: readonly number[]): ResultValue[] | null {
  const [first, last] = [points[0], points.at(-1)!];
  return points.length >= 2 && last > first ? [{ label: `${first} - ${last}`, value: 1 }] : null;
}

const NUMBER = String.raw`[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?`;
const NUMBER_RANGE = new RegExp(`^(${NUMBER}|) - (${NUMBER}|)$`, 'i');

/** The two ends of a label such as "-1 - 2.5"; an end left out is 0. */
export function labelRange(label: string): [low: number, high: number] | null {
  const [found, low, high] = NUMBER_RANGE.exec(label) ?? [];
  return found === undefined ? null : [Number(low), Number(high)];
}

/** The spread is nothing but rounding. */
function isNearZero(mean: number, sd: number | null | undefined): boolean {
  return isKnown(sd) && (sd <= 1e-12 || sd <= 1e-6 * Math.abs(mean));
}

export function isKnown(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
