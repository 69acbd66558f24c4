/*
 * Renders the chart to static markup and checks a bar's text: finite ranges shrink to their
 * midpoints, 15 for "10 - 20", while a range without a finite end or a plain name leaves both
 * labels as written.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { TornadoChart } from './TornadoChart';

test.each([
  ['10 - 20', '20 - 40', '15 → 30'],
  ['-1 - 1', '1 - Infinity', '-1 - 1 → 1 - Infinity'],
  ['Low', 'High', 'Low → High'],
])('a bar from %s to %s', (labelMin, labelMax, text) => {
  const bar = { sensitivityNode: 'a', sensitivityName: 'a', valueMin: 1, valueMax: 2, diff: 1 };
  const graph = { originalValue: 1.5, graphBars: [{ ...bar, labelMin, labelMax }] };
  expect(renderToStaticMarkup(<TornadoChart graph={graph} />)).toContain(`>${text}<`);
});
