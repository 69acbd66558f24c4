import type {
  BetaBinomialSpec,
  CountBound,
  EventRateSpec,
  LifetimeSpec,
  NormalSpec,
  ReliabilityGrowthSpec,
} from '../document/learningTypes';
import { keptFor } from '../lists/keptFor';

/*
 * What data say of the size of things: all that the priors which nobody typed take from them.
 */

/** Where values lie and how far they spread. */
export interface Spread {
  /** The median. */
  middle: number;
  /** The sample's standard deviation; a tenth of their size where values don't differ. */
  deviation: number;
  /** Degrees of freedom behind it. */
  freedom: number;
}

/** `error`: how far each value may lie from what it stands for. */
export function spreadOf(values: readonly number[], error = 0): Spread {
  const sorted = values.filter(Number.isFinite).sort((a, b) => a - b);
  const { length } = sorted;
  if (!length) return { middle: 0, deviation: 1, freedom: 0 };
  const middle = (sorted[Math.floor((length - 1) / 2)] + sorted[Math.floor(length / 2)]) / 2;
  const deviation = Math.hypot(deviationOf(sorted), error);
  return { middle, deviation: deviation || Math.abs(middle) / 10 || 1, freedom: length - 1 };
}

function deviationOf(values: readonly number[]): number {
  return Math.sqrt(squaresOf(values) / Math.max(1, values.length - 1));
}

/** Around their mean. Sums around one of them keep the digits of values that are large for their spread. */
function squaresOf(values: readonly number[]): number {
  const [near] = values;
  const mean = values.reduce((sum, value) => sum + (value - near), 0) / values.length;
  return values.reduce((sum, value) => sum + (value - near - mean) ** 2, 0);
}

/** A few values tell little of a spread: a prior at their own one would make it look better known than it is. */
export function cautious({ deviation, freedom }: Pick<Spread, 'deviation' | 'freedom'>): number {
  return freedom > 0 ? (deviation * (freedom + 2)) / freedom : deviation;
}

/** To about a hundredth of the spread. */
export function roundedMiddle({ middle, deviation }: Pick<Spread, 'middle' | 'deviation'>): number {
  const step = 10 ** Math.floor(Math.log10(deviation / 100));
  return Number((Math.round(middle / step) * step).toPrecision(15));
}

/** Where a fit starts: a typical value, and how much the values vary. */
export function centerAndSpread(values: readonly number[]): { center: number; spread: number } {
  const { middle, deviation } = spreadOf(values);
  // Laws of values above 0 take its logarithm: a few huge values must not round it to 0.
  const size = values.some((value) => value <= 0) ? deviation : Math.min(deviation, middle || deviation);
  return {
    center: roundedMiddle({ middle, deviation: size }),
    spread: Number(deviation.toPrecision(4)),
  };
}

/** The cautious spread of logarithms; nothing where they don't differ. */
function spreadWithin(groups: readonly (readonly number[])[]): number | undefined {
  const squares = sum(groups.map(squaresOf));
  const freedom = sum(groups.map(({ length }) => length - 1));
  return squares > 0 ? cautious({ deviation: Math.sqrt(squares / freedom), freedom }) : undefined;
}

export function logSpread(groups: readonly (readonly number[])[]): number {
  return spreadWithin(groups.map((values) => values.map(Math.log))) ?? 1;
}

/** What groups say of an average: of the spread of all that is known, and typical sizes of the spreads in the model. */
interface GroupSpreads {
  all: Spread;
  /** Between the groups' averages. */
  between: number;
  /** Within groups, where they share it, and where each has its own. */
  within: number;
  withinEach: number;
}

export const groupSpreads = keptFor((rows: NormalSpec['rows']): GroupSpreads => {
  const groups = [...rowsByGroup(rows).values()];
  return rows.some(({ values }) => values)
    ? spreadsOfValues(groups.map((own) => own.flatMap(({ values = [] }) => values)))
    : spreadsOfEstimates(rows, groups);
});

function spreadsOfEstimates(rows: NormalSpec['rows'], groups: NormalSpec['rows'][]): GroupSpreads {
  const errors = rows.map(({ se }) => se).filter((se) => se > 0);
  const error = Math.sqrt(sum(errors.map((se) => se ** 2)) / Math.max(1, errors.length));
  const all = spreadOf(
    rows.map(({ estimate }) => estimate),
    error,
  );
  const means = groups.map((own) => {
    const weights = own.map(({ se }) => (se > 0 ? 1 / se ** 2 : 1));
    return sum(own.map(({ estimate }, i) => weights[i] * estimate)) / sum(weights);
  });
  return { all, between: betweenOf(means, errors, all), within: 1, withinEach: 1 };
}

function spreadsOfValues(found: number[][]): GroupSpreads {
  const groups = found.filter(({ length }) => length);
  const all = spreadOf(groups.flat());
  const within = spreadWithin(groups) ?? all.deviation;
  const means = groups.map(
    (values) => values[0] + sum(values.map((value) => value - values[0])) / values.length,
  );
  const errors = groups.map(({ length }) => within / Math.sqrt(length));
  // As far apart as their logarithms say: one group that varies much says little of the others.
  const varied = groups.filter((values) => deviationOf(values) > 0);
  const freedom = sum(varied.map(({ length }) => length - 1));
  const logarithms = sum(varied.map((values) => (values.length - 1) * Math.log(deviationOf(values))));
  const withinEach = freedom
    ? cautious({ deviation: Math.exp(logarithms / freedom), freedom })
    : all.deviation;
  return { all, between: betweenOf(means, errors, all), within, withinEach };
}

/**
 * Half of what is seen: a prior on the precision forbids spreads far below its typical size and hardly resists larger
 * ones. Where groups lie closer together than their errors, these count.
 */
function betweenOf(means: readonly number[], errors: readonly number[], all: Spread): number {
  const error = errors.length ? spreadOf(errors).middle : 0;
  return (Math.max(deviationOf(means), error) || all.deviation) / 2;
}

/** The average rate over all groups, and the larger of it and the plain average of the groups' own ones. */
export const eventRates = keptFor((rows: EventRateSpec['rows']): { pooled: number; highest: number } => {
  const rates = [...rowsByGroup(rows).values()].flatMap((own) => {
    const exposure = sum(own.map((row) => row.exposure));
    return exposure > 0 ? [sum(own.map(({ events }) => events)) / exposure] : [];
  });
  const exposure = sum(rows.map((row) => row.exposure));
  // No event at all counts as one.
  const pooled = exposure > 0 ? Math.max(sum(rows.map(({ events }) => events)), 1) / exposure : 1;
  return { pooled, highest: Math.max(pooled, sum(rates) / Math.max(1, rates.length)) };
});

/**
 * The share of the rarer outcome, successes or failures, and which it is: over all trials or the plain average of the
 * groups' own ones, whichever is larger, as a group of few trials may have it far more often than the others.
 */
export const rarerOutcome = keptFor(
  (rows: BetaBinomialSpec['rows']): { share: number; isSuccess: boolean } => {
    const counted = (own: BetaBinomialSpec['rows']) => ({
      trials: sum(own.map(({ n, nBound }) => countOf(n, nBound))),
      successes: sum(own.map(({ x, xBound }) => countOf(x, xBound))),
    });
    const all = counted(rows);
    const isSuccess = all.successes <= all.trials / 2;
    const rarerOf = ({ trials, successes }: typeof all) => (isSuccess ? successes : trials - successes);
    if (!(all.trials > 0)) return { share: 1, isSuccess };
    const groups = [...rowsByGroup(rows).values()].map(counted).filter(({ trials }) => trials > 0);
    const average = sum(groups.map((own) => rarerOf(own) / own.trials)) / groups.length;
    return { share: Math.min(1, Math.max(Math.max(1, rarerOf(all)) / all.trials, average)), isSuccess };
  },
);

function countOf(count: number, bound?: CountBound): number {
  return bound ? (bound.min + (bound.max ?? bound.min)) / 2 : count;
}

interface LifeFigures {
  /** The median of the times, to 2 digits. */
  typical: number;
  /** The same, but no longer than the average rate of the groups says: some may fail far sooner than the others. */
  soon: number;
  /** Of the logarithms of lives that share a typical one. */
  logSpread: number;
}

export function lifeFigures({ rows = [], pooling }: Partial<LifetimeSpec>): LifeFigures {
  const { withinGroups, ...figures } = figuresOfLives(rows);
  return pooling === 'perGroup' ? { ...figures, logSpread: withinGroups } : figures;
}

const figuresOfLives = keptFor((rows: LifetimeSpec['rows']): LifeFigures & { withinGroups: number } => {
  const times = rows.map(({ time }) => time).filter((time) => time > 0);
  const failed = rowsByGroup(rows.filter(({ time, survived }) => time > 0 && !survived));
  const logarithms = [...failed.values()].map((own) => own.map(({ time }) => Math.log(time)));
  const typical = times.length ? Number(spreadOf(times).middle.toPrecision(2)) : 1;
  const rates = [...rowsByGroup(rows.filter(({ time }) => time > 0)).values()].map(
    (own) => own.filter(({ survived }) => !survived).length / sum(own.map(({ time }) => time)),
  );
  const average = Number((rates.length / sum(rates)).toPrecision(2));
  return {
    typical,
    soon: Math.min(typical, average || typical),
    logSpread: spreadWithin([logarithms.flat()]) ?? 1,
    withinGroups: spreadWithin(logarithms) ?? 1,
  };
});

/** The growth shape that makes the failures likeliest; 0 without any before the end of a test. */
export const growthFigures = keptFor(
  (systems: ReliabilityGrowthSpec['systems']): { shape: number; longest: number } => {
    const logarithms = systems.flatMap(({ testTime, failures }) =>
      failures.flatMap((time) => (time > 0 && time <= testTime ? [Math.log(testTime / time)] : [])),
    );
    const all = sum(logarithms);
    return {
      shape: all > 0 ? logarithms.length / all : 0,
      longest: systems.reduce((longest, { testTime }) => Math.max(longest, testTime), 0),
    };
  },
);

/** The rows by the name of their group, in order of first appearance; "" for rows without one. */
export function rowsByGroup<Row extends { group?: unknown }>(rows: readonly Row[]): Map<string, Row[]> {
  const groups = new Map<string, Row[]>();
  for (const row of rows) {
    const name = String(row.group ?? '').trim();
    const own = groups.get(name);
    if (own) own.push(row);
    else groups.set(name, [row]);
  }
  return groups;
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
