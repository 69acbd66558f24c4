/*
 * Builds the short label of a time series model from its settings. seriesModelLabel picks a
 * function by kind from a table, lets it fill in defaults for unset values, and then adds “(log)”
 * where the label should show it.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { allowsLogScale, isChangeKind } from '../../../common/learning/seriesKinds';
import type { TimeSeriesKind } from '../../../common/learning/timeSeriesCatalogue';

type Spec = Partial<SeriesSpec>;

/**
 * Typed over all kinds, so a new kind does not compile until it has a label. Orders default with
 * `??`, which keeps an explicit 0.
 */
const LABELS: Record<TimeSeriesKind, (spec: Spec) => string> = {
  ar: ({ order }) => `AR(${order ?? 1})`,
  var: ({ order }) => `VAR(${order ?? 1})`,
  ma: ({ q }) => `MA(${q ?? 1})`,
  arma: ({ p, q }) => `ARMA(${p ?? 1}, ${q ?? 1})`,
  arima: ({ p, d, q }) => `ARIMA(${p ?? 0}, ${d ?? 1}, ${q ?? 1})`,
  // An unset trend counts as having one; only an explicit false gives “Seasonal level”. Zero
  // harmonics add nothing.
  seasonal: ({ trend, harmonics }) =>
    (trend === false ? 'Seasonal level' : 'Holt-Winters') +
    (harmonics ? `, ${harmonics} harmonic${harmonics > 1 ? 's' : ''}` : ''),
  // Zero changes is caught before changes() is called, which would otherwise say “0 changes”.
  changePoint: (spec) => (spec.changes === 0 ? 'No change' : `${changes(spec)} in ${changingPart(spec)}`),
  changeRate: (spec) => (spec.changes === 0 ? 'Constant rate' : `${changes(spec)} in rate`),
  stateSpace: () => 'State space',
  commonTrend: ({ trends, variables }) =>
    `${trends ?? 1} common trend${(trends ?? 1) === 1 ? '' : 's'} of ${variables?.length ?? 'several'} series`,
  tracking: ({ order }) => `Tracking, constant ${(order ?? 1) >= 2 ? 'acceleration' : 'velocity'}`,
  timeVaryingRegression: ({ covariates }) =>
    `Time-varying regression${covariates?.length ? ` on ${covariates.join(', ')}` : ''}`,
  hiddenMarkov: (spec) => regimes(spec, spec.emission === 'poisson' ? ', counts' : ''),
  regimeSwitching: (spec) => regimes(spec, ', switching AR'),
  localLevel: () => 'Local level',
  localTrend: () => 'Local trend',
  dampedTrend: () => 'Damped trend',
  garch: () => 'GARCH(1, 1)',
  stochasticVolatility: () => 'Stochastic volatility',
  counts: () => 'Count series',
  proportions: ({ test }) => (test ? 'Prevalence (imperfect test)' : 'Proportion series'),
};

/** A time series' model with its main settings: "ARIMA(0, 1, 1)". */
export function seriesModelLabel(spec: Spec | null | undefined): string {
  const kind = spec?.model ?? 'ar';
  // Looks at own keys alone, so a name that objects inherit, such as “toString”, is not taken for
  // a kind.
  const isKnown = Object.hasOwn(LABELS, kind);
  const label = isKnown ? LABELS[kind](spec ?? {}) : kind;
  // A kind without a label function always shows its log setting, as labelShowsLog can judge known
  // kinds only.
  return spec?.log && (!isKnown || labelShowsLog(kind, spec)) ? `${label} (log)` : label;
}

function labelShowsLog(kind: TimeSeriesKind, { changes: count }: Spec) {
  // A change model with no changes gets no mark: `changes: 0` with `log` reads just “No change”.
  // An unset count does not equal 0 and keeps it.
  return kind !== 'var' && allowsLogScale(kind) && !(isChangeKind(kind) && count === 0);
}

function changes({ changes: count }: Spec) {
  // Unset counts as one change, which is written without its number; 2 gives “2 changes”.
  return (count ?? 1) === 1 ? 'Change' : `${count} changes`;
}

function changingPart({ changeIn }: Spec) {
  if (changeIn === 'variance') return 'spread';
  return changeIn === 'both' ? 'level and spread' : 'level';
}

function regimes({ states, sharedSpread, orderBy }: Spec, form: string) {
  const spread = sharedSpread ? ', one spread' : '';
  return `${states ?? 2} regimes${form}${spread}${orderBy === 'spread' ? ', ordered by spread' : ''}`;
}
