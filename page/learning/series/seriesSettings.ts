/*
 * Describes the model step's controls as data: each entry ties a kind of control to one member of
 * the form and decides from the form whether it is shown. The step filters the list and draws what
 * remains in the same order, so moving an entry moves its control. One member may have several
 * entries with other bounds or words, as `order` has for `ar`, `var` and `tracking`; their
 * conditions must exclude each other, or two controls would edit the same value.
 */
import { allowsLogScale, isArmaKind, isChangeKind, isRegimeKind } from '../../../common/learning/seriesKinds';
import type { SeriesFlags, SeriesForm, SeriesNumbers } from './seriesForm';

/** One control of the model step, and for which series it stands there. */
export type SeriesSetting = {
  /**
   * Also the React key in the model step, so two settings shown together must not share a label.
   * 'Order (p)' may stand twice because `ar` and `var` are never the kind at once.
   */
  label: string;
  tip?: string;
  /**
   * Gets the whole form and not just the kind, since some controls depend on other settings:
   * Damped on `trend`, the order of regimes on `emission` and `sharedSpread`.
   */
  isShown(form: SeriesForm): boolean;
} & (
  | { control: 'number'; member: keyof SeriesNumbers; least?: number; most?: number }
  | { control: 'box'; member: keyof SeriesFlags }
  | {
      control: 'choice';
      member: 'changeIn' | 'emission' | 'orderBy';
      /**
       * The first text is stored in the form and the second is shown: 'variance' is stored where
       * the user reads Spread. Values are plain strings here, so the compiler does not check them
       * against the member's own type.
       */
      options: readonly (readonly [value: string, label: string])[];
    }
);

/**
 * Builds a condition from a list of kinds: `only('ma', 'arma')` holds for a form of kind `arma`
 * and fails for `arima`.
 */
const only =
  (...kinds: SeriesForm['kind'][]) =>
  ({ kind }: SeriesForm) =>
    kinds.includes(kind);

/**
 * Poisson counts have no spread apart from their mean, so there is nothing to share or to order
 * by. `emission` matters for `hiddenMarkov` alone; for other regime kinds its value is ignored.
 */
const hasSpreads = ({ kind, emission }: SeriesForm) =>
  isRegimeKind(kind) && !(kind === 'hiddenMarkov' && emission === 'poisson');

/** In the order in which they stand. */
export const SERIES_SETTINGS: readonly SeriesSetting[] = [
  {
    ...{ control: 'number', member: 'order', label: 'Order (p)', least: 1 },
    tip: 'How many previous values each value depends on (p). Compare orders with Compare with: they are compared on the same values.',
    isShown: only('ar'),
  },
  {
    ...{ control: 'number', member: 'order', label: 'Order (p)', least: 1, most: 3 },
    tip: 'How many previous rows each value depends on (1 to 3): every series’ previous values. Compare orders with Compare with: they are compared on the same rows.',
    isShown: only('var'),
  },
  {
    ...{ control: 'number', member: 'p', label: 'AR order (p)', most: 3 },
    tip: 'How many previous values each value depends on (0 to 3).',
    isShown: only('arma', 'arima'),
  },
  {
    ...{ control: 'number', member: 'd', label: 'Differencing (d)', least: 1, most: 2 },
    tip: 'How many times the series is differenced before the ARMA: 1 for a series that wanders, 2 for one whose trend wanders.',
    isShown: only('arima'),
  },
  ...[true, false].map(
    (isPure): SeriesSetting => ({
      ...{ control: 'number', member: 'q', label: 'MA order (q)', least: Number(isPure), most: 3 },
      tip: 'How many previous surprises each value carries a share of (0 to 3; at least 1 for an MA).',
      // Exactly one of the two entries fits an ARMA kind. For `ma` the comparison gives true,
      // which picks the entry with a least order of 1, as an MA without a term would be empty; for
      // `arma` it gives false, which picks the one that allows 0.
      isShown: ({ kind }) => isArmaKind(kind) && isPure === (kind === 'ma'),
    }),
  ),
  {
    ...{ control: 'box', member: 'mean', label: 'Drift' },
    tip: 'A drift: the differenced series has a mean, so the series trends on average.',
    isShown: only('arima'),
  },
  {
    ...{ control: 'box', member: 'mean', label: 'Mean' },
    tip: 'The series has a mean it returns to (leave on unless the values are already centred on 0).',
    isShown: only('ma', 'arma'),
  },
  {
    ...{ control: 'number', member: 'period', label: 'Period', least: 2 },
    tip: 'The number of values in one season cycle: 12 for months in a year, 4 for quarters, 7 for days in a week, 52 for weeks.',
    isShown: only('seasonal'),
  },
  {
    ...{ control: 'number', member: 'harmonics', label: 'Harmonics' },
    tip: '0: the full pattern, with an effect for each position in the cycle; best for short periods. 1 to half the period: a smooth pattern of that many waves, much quicker for a long period.',
    isShown: only('seasonal'),
  },
  {
    ...{ control: 'box', member: 'trend', label: 'Trend' },
    tip: 'A slope that can change over time, as well as the level (Holt-Winters); off for a level that only wanders.',
    isShown: only('seasonal'),
  },
  {
    ...{ control: 'box', member: 'damped', label: 'Damped' },
    tip: 'The trend fades over the forecast (a damping factor φ learned from the data) instead of running on.',
    // `trend` alone would not do, because a new form has it set to true whatever its kind.
    isShown: ({ kind, trend }) => kind === 'seasonal' && trend,
  },
  {
    ...{ control: 'number', member: 'trends', label: 'Common trends', least: 1, most: 2 },
    tip: 'How many hidden trends the series follow (1 or 2; fewer than the series). One: they all move with a single underlying level.',
    isShown: only('commonTrend'),
  },
  {
    ...{ control: 'number', member: 'order', label: 'Order', least: 1, most: 2 },
    tip: '1: the speed wanders (constant velocity between measurements). 2: the acceleration wanders (constant acceleration) - for something that speeds up and slows down smoothly.',
    isShown: only('tracking'),
  },
  {
    ...{ control: 'number', member: 'states', label: 'Regimes', least: 2, most: 4 },
    tip: 'How many hidden regimes (2 to 4) the series moves between: calm and turbulent, high and low.',
    // The kinds come from the shared predicate, so a kind that it newly accepts gets this control
    // without an edit here.
    isShown: ({ kind }) => isRegimeKind(kind),
  },
  {
    ...{ control: 'choice', member: 'emission', label: 'Values' },
    options: [
      ['normal', 'Measurements'],
      ['poisson', 'Counts'],
    ],
    isShown: only('hiddenMarkov'),
  },
  {
    ...{ control: 'choice', member: 'orderBy', label: 'Regimes differ mainly in' },
    tip: 'Level: regime 1 has the lowest level. Spread: regime 1 is the calmest.',
    options: [
      ['level', 'Level'],
      ['spread', 'Spread'],
    ],
    // With one spread for all, regimes cannot differ in spread, so the choice would be empty.
    // Ticking that box therefore hides this control.
    isShown: (form) => hasSpreads(form) && !form.sharedSpread,
  },
  {
    ...{ control: 'box', member: 'sharedSpread', label: 'One spread for all' },
    isShown: hasSpreads,
  },
  {
    ...{ control: 'number', member: 'changes', label: 'Changes', least: 1, most: 3 },
    tip: 'How many changes (1 to 3) at unknown times. Compare with compares one, two and three changes on the same values.',
    // Wider than the condition of the next entry, which is for `changePoint` alone.
    isShown: ({ kind }) => isChangeKind(kind),
  },
  {
    ...{ control: 'choice', member: 'changeIn', label: 'What changes' },
    options: [
      ['level', 'Level'],
      ['variance', 'Spread'],
      ['both', 'Both'],
    ],
    isShown: only('changePoint'),
  },
  {
    ...{ control: 'box', member: 'log', label: 'Log scale' },
    tip: 'The logs of the values are modelled. Forecasts come back on the values’ own scale, and model comparison accounts for the change of scale.',
    // Says whether the kind can take logs, not whether the data can: values of 0 or less are
    // refused when the spec is made.
    isShown: ({ kind }) => allowsLogScale(kind),
  },
];
