/*
 * Describes the time-series models as one ordered table: for each kind its names, its explanation,
 * its equations and example data to try it on. The example is a getter, so its CSV text is asked
 * for when somebody reads it and not when the module loads; each read calls the maker again. Notes
 * and settings stand beside the example they belong to and have to be changed with it. Callers
 * walk the table in its order or fetch one entry by its kind through the lookup at the end.
 */
import { coalDisastersCsv } from './coalDisasters';
import {
  driftingRegressionExampleCsv,
  exampleSeriesCsv,
  gaugesExampleCsv,
  prevalenceExampleCsv,
  salesAdvertsExampleCsv,
  trackingExampleCsv,
} from './exampleSeries';
import { weeklyReturnsCsv } from './weeklyReturns';

/**
 * The compiler rejects a table entry whose value is not listed here, but it does not notice a kind
 * that has no entry. A new kind also needs a look at seriesKinds.ts: until it is named there,
 * takesRegressors answers true for it and the other tests answer false.
 */
export type TimeSeriesKind =
  | 'ar'
  | 'ma'
  | 'arma'
  | 'arima'
  | 'localLevel'
  | 'localTrend'
  | 'dampedTrend'
  | 'seasonal'
  | 'garch'
  | 'stochasticVolatility'
  | 'changePoint'
  | 'changeRate'
  | 'counts'
  | 'proportions'
  | 'var'
  | 'hiddenMarkov'
  | 'regimeSwitching'
  | 'tracking'
  | 'timeVaryingRegression'
  | 'commonTrend'
  | 'stateSpace';

/** How an imperfect test did on people whose state was known. */
export interface TestValidation {
  /**
   * Counts are kept instead of a ratio because they also tell how sure it is: 180 of 200 and 18 of
   * 20 both give a sensitivity of 0.9, but the first pins it down much better.
   */
  detected: number;
  infectedTested: number;
  /**
   * Cleared out of uninfectedTested gives the specificity; the remainder are false positives, 10
   * of 2,000 in the example.
   */
  cleared: number;
  uninfectedTested: number;
}

/** Settings that belong with a kind's example data. */
interface SeriesExampleSpec {
  /**
   * Set for `proportions` only, where positives are not the same as infected.
   */
  test?: TestValidation;
  /**
   * Needed where the example holds counts; without it nothing here says that the values are not
   * continuous.
   */
  emission?: 'poisson';
  /** The number of hidden regimes. */
  states?: number;
  /**
   * Assignments of T, Z, Q and H as text, parted by semicolons; the names in them other than dt
   * and t are parameters to learn.
   */
  matrices?: string;
}

/**
 * One row of the table. The value identifies it and has to be unique, since the lookup stops at
 * the first match; the other texts are for people. Copying an entry with a spread runs the getter
 * and freezes its text into a plain string.
 */
export interface TimeSeriesKindEntry {
  value: TimeSeriesKind;
  label: string;
  textbook: string;
  description: string;
  /** The model's equations in words and symbols. */
  assumption: string;
  /** CSV text with a header line. */
  example: string;
  /** Where the example data come from; without it they are made up. */
  exampleNote?: string;
  /**
   * Holds only what cannot be read off the CSV text. It is absent where the example needs no
   * particular setting.
   */
  exampleSpec?: SeriesExampleSpec;
}

/**
 * The same four figures are written out in the note of the `proportions` entry, so both must
 * change together.
 */
const PREVALENCE_TEST_VALIDATION: TestValidation = {
  detected: 180,
  infectedTested: 200,
  cleared: 1990,
  uninfectedTested: 2000,
};

/** Tracking at constant velocity, with the parameters q and r to learn. */
const DEFAULT_STATE_SPACE_MATRICES =
  'T = [[1, dt], [0, 1]]; Z = [1, 0]; ' +
  'Q = [[q * pow(dt, 3) / 3, q * pow(dt, 2) / 2], [q * pow(dt, 2) / 2, q * dt]]; H = pow(r, 2)';

/**
 * Ends with a full stop because `regimeSwitching` appends a sentence of its own, while
 * `stochasticVolatility` uses it as it is.
 */
const WEEKLY_RETURNS_NOTE =
  'Made-up example data: weekly returns of a share index (%), with calm and turbulent spells.';

/**
 * The opening words “Real data” are what the catalogue's test looks for to tell real examples from
 * made-up ones. The years 1851 to 1962, both included, make the 112 rows expected there. `counts`
 * has a shorter note of its own, which must agree with this one.
 */
const COAL_DISASTERS_NOTE =
  'Real data: coal-mining disasters in Britain (explosions killing 10 or more) each year, 1851–1962 ' +
  '(Maguire, Pearson and Wynn, Biometrika 1952, as corrected by Jarrett, Biometrika 1979).';

/** Every kind of time-series model that can be learned, in the order of every list of them. */
export const TimeSeriesCatalogue: readonly TimeSeriesKindEntry[] = [
  {
    value: 'ar',
    label: 'Autoregressive series (AR)',
    textbook: 'AR(p)',
    description:
      'Each value depends on the previous few plus noise, so the series keeps returning towards its average. ' +
      'Regressors can be added. Exact for a series of any length.',
    assumption:
      'y(t) = c + φ1·y(t−1) + … + φp·y(t−p) + noise; stationary when the φs make it return to its average ' +
      '(for AR(1), |φ1| < 1).',
    // The argument repeats the entry's value by hand. Nothing ties the two together, so an entry
    // copied for a new kind would go on showing the old kind's series until this is changed as
    // well.
    get example() {
      return exampleSeriesCsv('ar');
    },
  },
  {
    value: 'ma',
    label: 'Moving average series (MA)',
    textbook: 'MA(q)',
    description:
      'Each value is the average plus this step’s surprise and a share of the last few surprises: ' +
      'a short memory and no cycles. Exact for thousands of values.',
    assumption: 'y(t) = μ + e(t) + θ1·e(t−1) + … + θq·e(t−q), e ~ Normal(0, σ²), the θs kept invertible.',
    // The short memory in numbers: with q = 1 and θ1 = 0.5, neighbouring values correlate at 0.5 /
    // (1 + 0.25) = 0.4, and values two or more steps apart not at all.
    get example() {
      return exampleSeriesCsv('ma');
    },
  },
  {
    value: 'arma',
    label: 'ARMA series',
    textbook: 'ARMA(p, q)',
    description:
      'Each value depends on the previous few values and the last few surprises: ' +
      'a stationary series with a richer memory than AR or MA alone.',
    assumption:
      'y(t) − μ = φ1·(y(t−1) − μ) + … + e(t) + θ1·e(t−1) + …; every draw is stationary and invertible ' +
      '(the φs and θs come from partial coefficients in (−1, 1)).',
    // Both orders come through isArmaKind; takesSeriesOrder is false here although the model has
    // an autoregressive part.
    get example() {
      return exampleSeriesCsv('arma');
    },
  },
  {
    value: 'arima',
    label: 'ARIMA series',
    textbook: 'ARIMA(p, d, q)',
    description:
      'A wandering series whose changes (d = 1), or changes of changes (d = 2), are an ARMA series. ' +
      'ARIMA(0, 1, 1) is the model behind simple exponential smoothing.',
    assumption:
      'The d-th differences are a stationary ARMA(p, q), with a drift when chosen; ' +
      'forecasts are the differences added back up.',
    // Adding back up, for d = 1: after a last value of 10, forecast differences of 2 and −1 give
    // 12 and then 11. An error in an early difference therefore stays in the later forecasts.
    get example() {
      return exampleSeriesCsv('arima');
    },
  },
  {
    value: 'localLevel',
    label: 'Local level',
    textbook: 'random walk plus noise',
    description:
      'A level that wanders as a random walk, seen through noise: smooths the series and forecasts its current ' +
      'level. The model behind simple exponential smoothing. Exact for thousands of values.',
    assumption:
      'level(t) = level(t−1) + level noise, y(t) = level(t) + observation noise; ' +
      'no trend, so the forecast is flat with a widening band.',
    // The forecast is flat because the level noise averages zero, and its band widens because each
    // further step adds that noise's variance once more.
    get example() {
      return exampleSeriesCsv('localLevel');
    },
  },
  {
    value: 'localTrend',
    label: 'Local linear trend',
    textbook: 'local linear trend',
    description:
      'A level that moves by a slope, which itself drifts: forecasts carry the current trend forward. ' +
      'The model behind Holt’s linear trend.',
    assumption:
      'level(t) = level(t−1) + slope(t−1) + level noise, slope(t) = slope(t−1) + slope noise, ' +
      'y(t) = level(t) + observation noise.',
    // Unlike the local level, the forecast keeps climbing or falling: a level of 50 with a slope
    // of 2 gives 52, 54, 56.
    get example() {
      return exampleSeriesCsv('localTrend');
    },
  },
  {
    value: 'dampedTrend',
    label: 'Damped trend',
    textbook: 'damped local linear trend',
    description:
      'A trend that fades: each step the slope keeps a share φ of itself, so long forecasts level off. ' +
      'The model behind damped-trend exponential smoothing.',
    assumption:
      'level(t) = level(t−1) + φ·slope(t−1) + level noise, slope(t) = φ·slope(t−1) + slope noise, ' +
      'y(t) = level(t) + observation noise, 0 < φ ≤ 1.',
    // With φ = 0.8 and a slope of 10 the next steps add 8, 6.4, 5.12 and so on, which sums to 40
    // at most. With φ = 1 nothing fades and this is the local linear trend.
    get example() {
      return exampleSeriesCsv('dampedTrend');
    },
  },
  {
    value: 'seasonal',
    label: 'Seasonal series (Holt-Winters)',
    textbook: 'basic structural model',
    description:
      'A level (and a trend) plus a seasonal pattern that repeats every period and drifts slowly: the model behind ' +
      'Holt-Winters smoothing. On the log scale the pattern grows with the level. ' +
      'For a long period (52 weeks) a few harmonics give a smooth pattern quickly.',
    assumption:
      'y(t) = level(t) + season(t) + noise; the effects of one period sum to about 0 and each drifts a little every ' +
      'period (with harmonics: a few smooth waves that drift); level and slope as in the local level and trend.',
    // The example has 96 monthly rows, eight years. For a season of 12, wavesOfSeason gives 0, an
    // effect for each month; for 52 weeks it gives 2 waves instead.
    get example() {
      return exampleSeriesCsv('seasonal');
    },
  },
  {
    value: 'garch',
    label: 'Volatility series (GARCH)',
    textbook: 'GARCH(1, 1)',
    description:
      'Returns whose volatility comes in bursts: large moves follow large moves. ' +
      'For returns of stocks and currencies, not for their prices.',
    assumption: 'y(t) = μ + e(t), e(t) ~ Normal(0, h(t)), h(t) = ω + α·e(t−1)² + β·h(t−1), α + β < 1.',
    // The condition α + β < 1 keeps the long-run variance finite at ω / (1 − α − β): ω = 0.1, α =
    // 0.1 and β = 0.8 give 1. Returns can be negative and then have no logarithm; allowsLogScale
    // is false for this kind.
    get example() {
      return exampleSeriesCsv('garch');
    },
  },
  {
    value: 'stochasticVolatility',
    label: 'Stochastic volatility',
    textbook: 'stochastic volatility (SV)',
    description:
      'Returns whose log variance follows a random path of its own that slowly returns to its average: ' +
      'the alternative to GARCH.',
    assumption:
      'y(t) ~ Normal(0, exp(h(t))), h(t) = μ + φ·(h(t−1) − μ) + σ·noise, 0 < φ < 1; the path of h is summed out ' +
      'by a Laplace approximation, so thousands of returns cost one pass.',
    // The same 520 weekly returns serve `regimeSwitching`, so a change to them shows in both
    // entries.
    get example() {
      return weeklyReturnsCsv();
    },
    exampleNote: WEEKLY_RETURNS_NOTE,
  },
  {
    value: 'changePoint',
    label: 'Change in level',
    textbook: 'change-point model',
    description:
      'A level, then another from a time to be learned: up to three changes of the level, the spread or both, ' +
      'each time learned with its uncertainty.',
    assumption:
      'y(t) ~ Normal(μk, σk²) in segment k; the change times are equally likely anywhere, ' +
      'and every placement is summed out exactly.',
    // The segments differ in level, spread or both, so a change can be found even where the
    // average stays the same.
    get example() {
      return exampleSeriesCsv('changePoint');
    },
  },
  {
    value: 'changeRate',
    label: 'Change in rate (counts)',
    textbook: 'Poisson change-point model',
    description:
      'Counts per period at one rate, then another from a time to be learned: up to three changes.',
    assumption: 'y(t) ~ Poisson(λk) in segment k; every placement of the changes is summed out exactly.',
    // `changeRate`, `counts` and `hiddenMarkov` all read this table of yearly counts, which lets
    // the three models be compared on the same data. Its columns have to suit each of them.
    get example() {
      return coalDisastersCsv();
    },
    exampleNote: `${COAL_DISASTERS_NOTE} The rate fell around 1890.`,
  },
  {
    value: 'counts',
    label: 'Count series',
    textbook: 'Poisson local level',
    description:
      'Counts whose rate wanders smoothly over time. With an exposure in every row, the rate is one per unit of it.',
    assumption:
      'y(t) ~ Poisson(exposure(t)·rate(t)), the log rate a random walk; ' +
      'its path is summed out by a Laplace approximation.',
    // The example has just a year and a count, although takesTrialsColumn is true for this kind:
    // the exposure may be left out, unlike the number tested of `proportions`.
    get example() {
      return coalDisastersCsv();
    },
    exampleNote:
      'Real data: coal-mining disasters in Britain each year, 1851–1962 (published 1952, corrected 1979).',
  },
  {
    value: 'proportions',
    label: 'Proportion series',
    textbook: 'binomial local level',
    description:
      'Positives out of a number tested each period, with a share that wanders. With an imperfect test, the prevalence ' +
      'is corrected for the test’s sensitivity and specificity, learned from its validation counts.',
    assumption:
      'positives(t) ~ Binomial(tested(t), p(t)), with a test p = sensitivity·prevalence + ' +
      '(1 − specificity)·(1 − prevalence), else p = prevalence; logit prevalence a random walk.',
    // Why the correction matters: at a prevalence of 1% the share of positives is 0.9 · 0.01 +
    // 0.005 · 0.99 = 0.01395, so about a third of the positives are false. At 6% it is 0.0587, and
    // the false ones are under a tenth.
    get example() {
      return prevalenceExampleCsv();
    },
    exampleNote:
      'Made-up example data: a weekly survey whose infected share rises from 1% to 6% and falls back, tested with a ' +
      'test of sensitivity 0.9 and specificity 0.995 (validation: 180 of 200 infected detected, ' +
      '1,990 of 2,000 uninfected cleared).',
    exampleSpec: { test: PREVALENCE_TEST_VALIDATION },
  },
  {
    value: 'var',
    label: 'Several series (VAR)',
    textbook: 'vector autoregression VAR(p)',
    description:
      'Two to four series explained together, each from the recent values of all of them: ' +
      'shows which series help to predict which.',
    assumption:
      'yᵢ(t) = cᵢ + Σⱼ aᵢⱼ·yⱼ(t−1) + … + eᵢ(t), e(t) ~ Normal(0, Σ) with learned SDs and correlations; ' +
      'exact given the parameters, the coefficients sampled.',
    // Both sales and adverts are series to explain, so neither is a regressor; takesRegressors is
    // false for this kind.
    get example() {
      return salesAdvertsExampleCsv();
    },
    exampleNote:
      'Made-up example data: monthly sales and advertising spend; sales follow last month’s adverts, ' +
      'adverts follow their own course.',
  },
  {
    value: 'hiddenMarkov',
    label: 'Hidden regimes (hidden Markov model)',
    textbook: 'hidden Markov model (HMM)',
    description:
      'The series moves between a few hidden regimes, each with its own level and spread (or rate, for counts), ' +
      'and stays in one for a while.',
    assumption:
      'The regime is a Markov chain that stays with probability stay_k; y(t) in regime k is Normal(mu_k, sigma_k^2) or ' +
      'Poisson(rate_k); the regimes are ordered by level so that they cannot swap, ' +
      'and summed out exactly by the forward algorithm.',
    // Yearly counts need the Poisson emission set below. A staying probability of 0.95 would mean
    // spells of 1 / (1 − 0.95) = 20 years on average.
    get example() {
      return coalDisastersCsv();
    },
    exampleNote: `${COAL_DISASTERS_NOTE} Two regimes of the disaster rate, before and after about 1890.`,
    exampleSpec: { emission: 'poisson', states: 2 },
  },
  {
    value: 'regimeSwitching',
    label: 'Regime switching (Markov-switching AR)',
    textbook: "Hamilton's Markov-switching model",
    description:
      'Like hidden regimes, but each value also leans on the last one, returning towards the current regime’s level at ' +
      'a learned speed: Hamilton’s model of business cycles, and of calm and turbulent markets.',
    assumption:
      'y(t) = mu(s(t)) + phi·(y(t−1) − mu(s(t−1))) + sigma(s(t))·noise; ' +
      'summed out exactly over each pair of neighbouring regimes.',
    // The equation needs the regime of this step and of the one before, so two regimes make four
    // pairs to sum over. No emission is set, as returns are not counts.
    get example() {
      return weeklyReturnsCsv();
    },
    exampleNote: `${WEEKLY_RETURNS_NOTE} Two regimes: calm weeks and turbulent ones.`,
    exampleSpec: { states: 2 },
  },
  {
    value: 'tracking',
    label: 'Tracking (position over time)',
    textbook: 'constant-velocity Kalman filter',
    description:
      'Something that moves, measured with noise, perhaps at uneven times: its speed (with order 2 its acceleration) ' +
      'wanders. The times come from the time column.',
    assumption:
      'position(t) = position(t−dt) + velocity·dt, the velocity wandering with variance sa²·dt, ' +
      'y(t) = position(t) + noise (SD sv); the Kalman filter, exact at any spacing.',
    // readsTimeColumn is true here, so the times must increase row by row; the gaps between them
    // become dt and may differ.
    get example() {
      return trackingExampleCsv();
    },
  },
  {
    value: 'timeVaryingRegression',
    label: 'Time-varying regression',
    textbook: 'dynamic linear regression',
    description:
      'A regression whose coefficients drift over time. The forecast needs the regressors over the horizon: ' +
      'rows at the end with the regressors and no value.',
    assumption:
      'y(t) = b0(t) + b1(t)·x1(t) + … + noise (SD sv), each coefficient a random walk (SD sb_k); ' +
      'the Kalman filter, exact.',
    // The text has 85 rows: 80 with a value, then five with the regressor alone, which set the
    // horizon of the forecast.
    get example() {
      return driftingRegressionExampleCsv();
    },
  },
  {
    value: 'commonTrend',
    label: 'Common trend (several series)',
    textbook: 'dynamic factor model',
    description: 'Several series that move together because they follow one or two hidden trends.',
    assumption:
      'y_i(t) = c_i + l_i·trend(t) + noise_i (SD sv_i), the trend a random walk (SD sw), ' +
      'the first series with loading 1; the Kalman filter, exact.',
    // The loading of 1 fixes the scale: a trend twice as large with loadings half as large would
    // give the same series, and the data could not choose between them.
    get example() {
      return gaugesExampleCsv();
    },
  },
  {
    value: 'stateSpace',
    label: 'State space (your own matrices)',
    textbook: 'linear Gaussian state-space model',
    description:
      'Any linear-Gaussian model of a hidden state, written as its matrices T (with noise Q) and Z (with noise H). ' +
      'The other Kalman kinds are special cases.',
    assumption:
      'state(t) = T·state(t−1) + noise (covariance Q), y(t) = Z·state(t) + noise (covariance H); entries are ' +
      'expressions over the parameters (learned, positive by default), dt (the time since the previous value) and t.',
    // Shares the tracking example because the default matrices state the same model, with q in the
    // place of sa² and r in that of sv. For dt = 2, T takes position 10 and velocity 3 to 10 + 2 ·
    // 3 = 16 and 3, and Z reads off the position.
    get example() {
      return trackingExampleCsv();
    },
    exampleSpec: { matrices: DEFAULT_STATE_SPACE_MATRICES },
  },
];

/**
 * Takes any string, so a value from outside can be passed unchecked; an unknown or undefined one
 * gives undefined, which the caller has to handle. The entry is the table's own object and not a
 * copy, so it must not be changed.
 */
export function seriesKindEntry(value: string | undefined): TimeSeriesKindEntry | undefined {
  return TimeSeriesCatalogue.find((entry) => entry.value === value);
}
