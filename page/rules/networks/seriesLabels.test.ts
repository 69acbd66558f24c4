/*
 * Runs through a table of partial settings and the label expected for each, covering defaults,
 * singular and plural, and where “(log)” is left out.
 */
import { expect, test } from 'vitest';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { seriesModelLabel } from './seriesLabels';

// The last row casts an unknown kind: it has no label function, so its own name is shown and the
// log mark is kept.
test.each<[Partial<SeriesSpec> | undefined, string]>([
  [undefined, 'AR(1)'],
  [{ model: 'arma', p: 2, log: true }, 'ARMA(2, 1) (log)'],
  [{ model: 'var', log: true }, 'VAR(1)'],
  [{ model: 'seasonal', trend: false, harmonics: 1, log: true }, 'Seasonal level, 1 harmonic (log)'],
  [{ model: 'changePoint', changes: 0, log: true }, 'No change'],
  [{ model: 'changePoint', changes: 2, changeIn: 'both' }, '2 changes in level and spread'],
  [{ model: 'commonTrend', variables: [] }, '1 common trend of 0 series'],
  [{ model: 'regimeSwitching', sharedSpread: true }, '2 regimes, switching AR, one spread'],
  [{ model: 'later' as 'ar', log: true }, 'later (log)'],
])('%j is "%s"', (spec, label) => {
  expect(seriesModelLabel(spec)).toBe(label);
});
