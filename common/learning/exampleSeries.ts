import { seededRandom } from './seededRandom';

/** What a series carries from one row to the next. */
interface SeriesState {
  level: number;
  slope: number;
  value: number;
  lastSurprise: number;
  variance: number;
}

/** Moves the state on by one row; `f` is the row's first normal draw. */
type SeriesStep = (state: SeriesState, f: number, gauss: () => number, row: number) => void;

const SERIES_STEPS: Record<string, SeriesStep> = {
  ar: (s, f) => {
    s.value = 20 + 0.6 * s.value + 2 * f;
  },
  ma: (s, f) => {
    s.value = 50 + 2 * f + 0.6 * s.lastSurprise;
  },
  arma: (s, f) => {
    s.value = 20 + 0.6 * s.value + 2 * f + 0.8 * s.lastSurprise;
  },
  arima: (s, f) => {
    s.level += 0.4 + 1.5 * f + 0.9 * s.lastSurprise;
    s.value = s.level;
  },
  localLevel: (s, f, gauss) => {
    s.level += 1.2 * gauss();
    s.value = s.level + 2 * f;
  },
  localTrend: (s, f, gauss) => {
    s.slope += 0.05 * gauss();
    s.level += s.slope + 0.8 * gauss();
    s.value = s.level + 1.5 * f;
  },
  dampedTrend: (s, f, gauss) => {
    s.slope = 0.9 * s.slope + 0.3 * gauss();
    s.level += s.slope + 0.8 * gauss();
    s.value = s.level + 1.5 * f;
  },
  seasonal: (s, f, gauss, row) => {
    s.level += 0.4 + 0.6 * gauss();
    const season = 8 * Math.sin((2 * Math.PI * row) / 12) + 4 * Math.cos((4 * Math.PI * row) / 12);
    s.value = s.level + season + 1.5 * f;
  },
  garch: (s, f) => {
    const surprise = Math.sqrt(s.variance) * f;
    s.value = 0.05 + surprise;
    s.variance = 0.05 + 0.1 * surprise * surprise + 0.85 * s.variance;
  },
  changePoint: (s, f, _, row) => {
    s.value = (row <= 70 ? 50 : 56) + 3 * f;
  },
};

/** The made-up series of a single-series kind; a kind without one of its own gets the local level's. */
export function exampleSeriesCsv(kind: string): string {
  const { gauss } = seededRandom();
  const step = SERIES_STEPS[kind] ?? SERIES_STEPS.localLevel!;
  const rows = kind === 'garch' ? 500 : kind === 'seasonal' ? 96 : 120;
  const state: SeriesState = { level: 50, slope: 0.3, value: 50, lastSurprise: 0, variance: 1 };
  const lines = [kind === 'garch' ? 'day,return' : 'month,value'];
  for (let row = 1; row <= rows; row++) {
    const f = gauss();
    step(state, f, gauss, row);
    state.lastSurprise = kind === 'arima' ? f : 2 * f;
    lines.push(`${row},${rounded(state.value, kind === 'garch' ? 10000 : 100)}`);
  }
  return lines.join('\n');
}

/** To a whole number of parts of `factor`; written out, it has no trailing zeros. */
function rounded(value: number, factor = 100): number {
  return Math.round(value * factor) / factor;
}

/** Something that moves, measured at uneven times. */
export function trackingExampleCsv(): string {
  const { rnd, gauss } = seededRandom();
  const lines = ['time,position'];
  let time = 0;
  let position = 0;
  let speed = 1.2;
  for (let row = 1; row <= 60; row++) {
    const gap = 0.5 + rnd();
    time += gap;
    speed += 0.1 * gauss() * Math.sqrt(gap);
    position += speed * gap;
    lines.push(`${time.toFixed(2)},${(position + 0.8 * gauss()).toFixed(2)}`);
  }
  return lines.join('\n');
}

/** Three gauges that follow one hidden trend. */
export function gaugesExampleCsv(): string {
  const { gauss } = seededRandom();
  const lines = ['month,gauge_a,gauge_b,gauge_c'];
  let trend = 20;
  for (let month = 1; month <= 96; month++) {
    trend += 0.5 * gauss();
    const gauges = [trend + 0.6 * gauss(), 3 + 0.8 * trend + 0.7 * gauss(), -2 + 1.3 * trend + 0.9 * gauss()];
    lines.push([month, ...gauges.map((gauge) => gauge.toFixed(2))].join(','));
  }
  return lines.join('\n');
}

/** A value that leans on a regressor with a drifting coefficient; the last months hold only the regressor. */
export function driftingRegressionExampleCsv(): string {
  const { gauss } = seededRandom();
  const lines = ['month,value,x'];
  let coefficient = 0.5;
  for (let month = 1; month <= 85; month++) {
    coefficient += 0.03 * gauss();
    const x = gauss();
    const value = month <= 80 ? (1 + coefficient * x + 0.3 * gauss()).toFixed(3) : '';
    lines.push(`${month},${value},${x.toFixed(3)}`);
  }
  return lines.join('\n');
}

/** A weekly survey with an imperfect test, while the infected share rises and falls back. */
export function prevalenceExampleCsv(): string {
  const { rnd } = seededRandom();
  const lines = ['week,positives,tested'];
  for (let week = 1; week <= 52; week++) {
    const wave = 0.05 * Math.exp(-((week - 24) ** 2) / 128);
    const prevalence = 0.01 + wave + 0.01 * (week > 24 ? 1 : week / 24);
    const positiveChance = 0.9 * prevalence + 0.005 * (1 - prevalence);
    const tested = 900 + Math.floor(rnd() * 200);
    let positives = 0;
    for (let i = 0; i < tested; i++) if (rnd() < positiveChance) positives++;
    lines.push(`${week},${positives},${tested}`);
  }
  return lines.join('\n');
}

/** Sales that follow last month's adverts. The first steps only settle the series and are not written. */
export function salesAdvertsExampleCsv(): string {
  const { gauss } = seededRandom();
  const lines = ['month,sales,adverts'];
  let sales = 4;
  let adverts = 6.7;
  for (let month = -20; month <= 120; month++) {
    const e1 = gauss();
    const e2 = gauss();
    const nextSales = 1 + 0.5 * sales + 0.3 * adverts + e1;
    adverts = 2 + 0.7 * adverts + 0.5 * (0.4 * e1 + Math.sqrt(0.84) * e2);
    sales = nextSales;
    if (month >= 1) lines.push(`${month},${rounded(sales)},${rounded(adverts)}`);
  }
  return lines.join('\n');
}
