/*
 * Checks the number ranges and scales of the plots, the anchoring of box labels and the space that
 * a joint table reserves for its texts.
 */
import { expect, test } from 'vitest';
import { plotScales, rangeWithZero } from '../../kit/charts/PlotFrame';
import { labelPlace } from './BivariateBoxPlot';
import { jointLayout } from './BivariateJointHeatMap';

test('axes hold all finite values and zero', () => {
  // NaN is skipped. The upper end gets 0.4 of padding, 4% of the span from 0 to 10, while the end
  // at zero gets none.
  expect(rangeWithZero([2, Number.NaN, 10])).toEqual([0, 10.4]);
  expect([rangeWithZero([0, 0]), rangeWithZero([])]).toEqual([
    [0, 1],
    [0, 1],
  ]);
  // The plot is 100 by 100 units, so x(1) is 10 + 100 / 4 = 35, and the highest value has the
  // smallest y.
  const box = { width: 120, height: 110, left: 10, right: 110, top: 0, bottom: 100 };
  const { x, y } = plotScales(box, [0, 4], [0, 10]);
  expect([x(1), y(10), y(0)]).toEqual([35, 0, 100]);
});

test('the outer labels of several boxes stay inside the picture', () => {
  expect(labelPlace(0, 1).textAnchor).toBe('middle');
  expect([0, 1, 2].map((i) => labelPlace(i, 3).textAnchor)).toEqual(['start', 'middle', 'end']);
});

test('a joint table leaves room for its labels and titles', () => {
  const states = (count: number, label = 's') => Array.from({ length: count }, (_, i) => label + i);
  const layout = (xStates: string[], yStates: string[]) =>
    jointLayout({ x: { name: 'Soil' }, y: { name: 'Permit' }, xStates, yStates });
  // Cells shrink from 46 to 34 between 10 and 11 columns.
  expect([layout(states(11), states(2)).side, layout(states(10), states(2)).side]).toEqual([34, 46]);
  const [short, long] = [
    layout(states(2), states(2)),
    layout(states(2, 'long name '), states(2, 'long name ')),
  ];
  // Only the length of the state names differs between the two layouts, so the extra margin comes
  // from them.
  expect(long.left).toBeGreaterThan(short.left + 30);
  expect(long.top).toBeGreaterThan(short.top + 20);
  expect(long.width).toBeGreaterThan(long.left + long.gridWidth);
});
