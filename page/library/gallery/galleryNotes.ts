/*
 * Finds the advice for an entry of the gallery: a text on when it fits and one on what it yields.
 * A lookup by the entry's id comes first, then one by its family, and an entry that neither table
 * knows has no note. The two tables are plain records whose keys must match the ids and families
 * of the entries letter for letter, so renaming an id elsewhere silently moves that entry to its
 * family's note or to none.
 */
import type { NetworkKindEntry } from './networkKinds';

/** When to start a kind, and what comes of it. */
interface GalleryNote {
  /**
   * Describes the reader's data or situation, mostly with examples after a colon, so that someone
   * who does not know the method's name can recognise their case.
   */
  when: string;
  /**
   * Names the results in everyday words. It stands beside the entry's own description and does not
   * replace it.
   */
  gives: string;
}

/**
 * The entry's own note replaces the family's as a whole; the two are not merged. So
 * multivariateNormal, which belongs to 'Learn from data', shows only its own two texts, while
 * 'average' in the same family falls through to the family's. The result is the object in the
 * table itself, shared by all callers and not a copy, so it must not be changed.
 */
export function galleryNote({ id, family }: NetworkKindEntry): GalleryNote | undefined {
  // The record's type promises a note for every string, so the check has to be made by hand.
  // Object.hasOwn looks at the table's own keys only; plain indexing would also find inherited
  // members, and an id such as 'toString' would return a function.
  if (Object.hasOwn(GALLERY_ENTRY_NOTES, id)) return GALLERY_ENTRY_NOTES[id];
  // Undefined is a regular answer here: Networks, Time series and Experiments have no family note,
  // so an entry there without a note of its own gets nothing. Callers have to cope with that.
  return Object.hasOwn(GALLERY_FAMILY_NOTES, family) ? GALLERY_FAMILY_NOTES[family] : undefined;
}

/**
 * Keyed by the entry's id, with its prefix where it has one: ts_proportions is the series, while
 * the id 'proportions' is a different entry that takes its family's note. Both tables are
 * constants below the function that reads them, which works because the function is called only
 * after this module has been evaluated; a call during loading would throw.
 */
const GALLERY_ENTRY_NOTES: Record<string, GalleryNote> = {
  ts_ar: {
    when: 'Values that keep coming back to their average, each leaning on the last few: temperatures, interest rates, fill levels.',
    gives: 'How strongly each value depends on those before, the average, and forecasts that return to it.',
  },
  ts_ma: {
    when: 'Values around an average in which a surprise is felt for a few steps and then gone: a late delivery, a one-off sale.',
    gives: 'How long a surprise lasts, and forecasts that return to the average after that many steps.',
  },
  ts_arma: {
    when: 'A series around its average that neither a few earlier values nor a few surprises explain alone.',
    gives: 'The weight of both, and forecasts with bands that widen to the usual spread.',
  },
  ts_arima: {
    when: 'A series that wanders without coming back, such as a price or a stock level, but whose changes behave regularly.',
    gives: 'How the changes hang together, and forecasts that go on from the last value with widening bands.',
  },
  ts_localLevel: {
    when: 'Noisy readings of something that drifts: demand without a trend, a sensor, an opinion poll.',
    gives: 'The smoothed level with its uncertainty, and a flat forecast from where it stands now.',
  },
  ts_localTrend: {
    when: 'Noisy values that rise or fall at a pace that changes: sales of a growing product, a glacier’s length.',
    gives: 'The level and its current trend, and forecasts that carry the trend on.',
  },
  ts_dampedTrend: {
    when: 'There is a trend now, but you do not expect it to last for ever.',
    gives: 'Forecasts that start along the trend and bend to level off.',
  },
  ts_seasonal: {
    when: 'A pattern that comes back every year, week or day: holiday sales, heating, traffic.',
    gives: 'The level without the season, the effect of each season, and forecasts that follow the pattern.',
  },
  ts_garch: {
    when: 'Returns of stocks or currencies in which calm and turbulent days come in spells.',
    gives: 'How volatile the series is now, how fast that fades, and the range of the next returns.',
  },
  ts_stochasticVolatility: {
    when: 'Returns whose volatility drifts on its own, not only after a big move.',
    gives: 'The volatility’s path and its forecast.',
  },
  ts_changePoint: {
    when: 'Something may have changed at an unknown time: a new supplier, a repair, a change of rules.',
    gives: 'When the level changed, from what to what, and how sure that is.',
  },
  ts_changeRate: {
    when: 'Counts a day or a year that seem to have become rarer or more frequent: accidents, complaints, failures.',
    gives: 'When the rate changed, the rate before and after, and the counts to expect.',
  },
  ts_counts: {
    when: 'Small whole numbers over time whose rate drifts: cases of a disease, orders of a spare part.',
    gives: 'The rate over time with its uncertainty, and forecasts in whole counts.',
  },
  ts_proportions: {
    when: 'So many of so many each period, with a share that drifts: positive tests, rejected parts, votes in polls.',
    gives: 'The share over time, corrected for an imperfect test where you give one, and its forecast.',
  },
  ts_var: {
    when: 'A few series that may drive one another: sales and advertising, prices and stocks.',
    gives: 'Which series helps to predict which, and a joint forecast of all.',
  },
  multivariateNormal: {
    when: 'Several measurements of the same people, parts or days, and you want to know how they go together.',
    gives:
      'Each average and spread, every correlation with its uncertainty, and predictions of one value from the others.',
  },
  multiResponse: {
    when: 'Several outcomes a row that share their covariates, such as two blood pressures or yield and purity.',
    gives: 'Each covariate’s effect on each outcome, the correlation that remains, and joint predictions.',
  },
  factorModel: {
    when: 'Many measurements that rise and fall together, as the answers of a questionnaire do.',
    gives: 'A few hidden factors, how strongly each measurement depends on them, and what is left to itself.',
  },
  blockDesign: {
    when: 'Every treatment was tried once in each batch, field or day.',
    gives: 'The difference between the treatments with the differences between blocks taken out.',
  },
  splitPlot: {
    when: 'One treatment was set for whole plots or oven loads, another varied within each.',
    gives: 'Both effects, each judged against the right variation, and how they combine.',
  },
  repeatedMeasures: {
    when: 'The same patients, animals or machines were measured several times.',
    gives: 'The treatment’s effect over time, with each subject’s own level and course.',
  },
  factorial: {
    when: 'Two treatments were tried in every combination.',
    gives: 'The effect of each, and whether one depends on the level of the other.',
  },
};

/**
 * Keyed by the family's id, which is also the text shown for it, spaces and capitals included. A
 * note here has to hold for each member of the family that lacks its own, such as the lifetimes
 * and the event rate under 'Learn from data', so it stays more general than those above.
 */
const GALLERY_FAMILY_NOTES: Record<string, GalleryNote> = {
  'Learn from data': {
    when: 'You have counts, times or measurements, for one group or several, and want the quantity behind them.',
    gives:
      'Each group’s value with its uncertainty and, with several groups, the population they come from and a prediction for a new group.',
  },
  'Fit a distribution': {
    when: 'You have a set of values (for one group or several) and want the distribution they come from.',
    gives:
      'The distribution’s parameters per group with their uncertainty and the predicted spread of new values; the Data and fit plots show whether the fit holds.',
  },
  Regression: {
    when: 'One outcome per row and some covariates that may explain it.',
    gives:
      'Each covariate’s effect with its uncertainty, the chance each matters, and predictions for new rows.',
  },
};
