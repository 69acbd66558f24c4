/*
 * Pins down how charts and tables write numbers, shorten labels, choose colours and measure
 * pictures. The cases are mostly edges: missing values, rounding to zero, ranges without width and
 * text that doesn't fit. One test changes the shared model store, since the form of an error
 * depends on a user setting there.
 */
import { expect, test } from 'vitest';
import { axisNumber } from '../../kit/charts/axisNumber';
import { svgSize } from '../../kit/charts/chartSvg';
import { disambiguatedNames, rangeLabelMidpoint, wrapTwoLines } from '../../kit/charts/chartText';
import { rangeWithZero } from '../../kit/charts/PlotFrame';
import { useModelStore } from '../../model/store/modelStore';
import { DIVERGING_SCALE, divergingColor, mixColor, textColorOnRgb } from '../../widgets/charts/chartColors';
import { tornadoNumber, twoDecimals } from '../../widgets/charts/chartNumbers';
import {
  absoluteDeviations,
  figureText,
  intervalText,
  meanWithError,
  pValueText,
} from '../../widgets/charts/figureFormats';

test('numbers of charts', () => {
  // Very small and very large numbers switch to powers of ten, while 0 stays plain.
  expect([0, 0.00005, 0.005, 12.345, 250000].map(tornadoNumber)).toEqual([
    '0',
    '5.0e-5',
    '0.005',
    '12.35',
    '2.5e+5',
  ]);
  // Axis numbers switch sooner than the ones above: 0.005 becomes 5.0e-3 here but stays 0.005
  // there.
  expect([Number.NaN, 0.005, 3.1].map(axisNumber)).toEqual(['—', '5.0e-3', '3.1']);
  // A negative number that rounds to zero must lose its minus sign.
  expect(twoDecimals(-0.001)).toBe('0');
});

// The end away from zero is padded by 4% of the span: -5 becomes -5.2. Two zeros leave no span, so
// the axis runs from 0 to 1.
test.each([
  [2, 10, [0, 10.4]],
  [-5, -1, [-5.2, 0]],
  [0, 0, [0, 1]],
])('an axis for %d to %d holds zero', (low, high, range) => {
  expect(rangeWithZero([low, high])).toEqual(range);
});

test('colour scales', () => {
  const { middle, high } = DIVERGING_SCALE;
  // A value of 2 gets the colour of the scale's high end, so values beyond the end are held there.
  expect([divergingColor(2), divergingColor(0)]).toEqual([
    mixColor(high, high, 0),
    mixColor(middle, middle, 0),
  ]);
  // Text is white on the strong colour and dark on the middle one. A colour name such as red is
  // not in rgb form and gets the dark text.
  expect([divergingColor(1), divergingColor(0), 'red'].map(textColorOnRgb)).toEqual([
    '#ffffff',
    '#242424',
    '#242424',
  ]);
});

test('short labels', () => {
  // Ranges become their midpoints: 10 and 20 give 15. A label without a range keeps its words,
  // though a long number in it is shortened.
  expect(
    ['10 - 20', '0.1 - 0.25', 'Delay (weeks = 3 - 4)', 'over 12.345', 'Late'].map(rangeLabelMidpoint),
  ).toEqual(['15', '0.175', '3.5', 'over 12.3', 'Late']);
  // Without a drawing surface a character counts as 0.55 of the font size.
  expect(wrapTwoLines('Extraordinarily', 10, '10px x')).toEqual(['Extraordinarily']);
  // At 5.5 units a character, 45 units hold eight: "one two" takes 38.5, and the second line is
  // cut to fit with its ellipsis.
  expect(wrapTwoLines('one two three four', 45, '10px x')).toEqual(['one two', 'three f…']);
  // Two entries share a name and need their network added; the third has no name and falls back to
  // its node.
  const entries = [
    { name: 'Cost', node: 'a', network: 'A' },
    { name: 'Cost', node: 'b', network: 'B' },
    { node: 'c', network: 'B' },
  ];
  expect(disambiguatedNames(entries, (id) => `net ${id}`)).toEqual(['Cost (net A)', 'Cost (net B)', 'c']);
});

test('figures of tables', () => {
  expect([1e-12, 1234.5678, null].map(figureText)).toEqual(['0', '1234.6', '—']);
  // The limit itself is still written as a number; just below it the text changes.
  expect([0.00099, 0.001, 0.123456].map(pValueText)).toEqual(['< 0.001', '0.001', '0.1235']);
  // The flag outweighs the bounds, even though both are present.
  expect(intervalText({ lo: 1, hi: 2, undefined: true })).toBe('—');
  expect(intervalText({ lo: 1, hi: 2 })).toBe('1 to 2');
  // The distances are taken from the centre 2, and the null keeps its place so that positions
  // still match.
  expect(absoluteDeviations([1, null, 3])).toEqual([1, null, 1]);
});

test('a sampled mean shows its error as the user wants it', () => {
  // The setting lives in a store outside the test, so it is set before each group of expectations.
  useModelStore.setState({ accuracyDisplay: 'se' });
  expect(meanWithError({ mean: 2, meanSe: 0.1 })).toBe('2 ± 0.1');
  expect(meanWithError({ mean: 2, meanSe: 0.1, exact: true })).toBe('2');
  useModelStore.setState({ accuracyDisplay: 'interval' });
  // The half-width of the interval is 1.645 standard errors, the normal factor for 90%: 1.645 *
  // 0.1 = 0.1645.
  expect(meanWithError({ mean: 2, meanSe: 0.1 })).toBe('2 ± 0.1645');
});

test('the size of a picture', () => {
  // The viewBox wins over the width attribute. Without one, plain or px sizes are used, and a
  // percentage falls back to 800 by 600.
  expect(svgSize('<svg viewBox="0 0 30 20" width="5">')).toEqual({ width: 30, height: 20 });
  expect(svgSize('<svg width="50px" height="40">')).toEqual({ width: 50, height: 40 });
  expect(svgSize('<svg width="100%">')).toEqual({ width: 800, height: 600 });
});
