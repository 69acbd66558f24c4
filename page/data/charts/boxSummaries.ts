import type { DataTable } from '../../../common/document/documentTypes';
import { linearQuantile } from '../../../common/results/percentileReading';
import { type BoxSummary, columnNumbers, columnTexts, DATA_VIEW_LIMITS, topCategories } from './chartData';

/** The whiskers reach so many interquartile ranges past the quartiles. */
const WHISKER_REACH = 1.5;

/** The numbers of a column in each category of another. */
export function boxSummaries(
  table: DataTable,
  numberColumn: number,
  categoryColumn: number,
): { label: string; box?: BoxSummary }[] {
  const texts = columnTexts(table, categoryColumn);
  const numbers = columnNumbers(table, numberColumn);
  const { labels, index } = topCategories(texts, DATA_VIEW_LIMITS.boxes);
  const groups = labels.map((): number[] => []);
  texts.forEach((text, row) => {
    if (index(text) >= 0 && Number.isFinite(numbers[row])) groups[index(text)].push(numbers[row]);
  });
  return labels.map((label, i) => ({ label, box: groups[i].length ? boxOf(label, groups[i]) : undefined }));
}

function boxOf(label: string, values: number[]): BoxSummary {
  const sorted = values.toSorted((a, b) => a - b);
  const [q1, median, q3] = [0.25, 0.5, 0.75].map((q) => linearQuantile(sorted, q));
  const reach = WHISKER_REACH * (q3 - q1);
  const [min, max] = [sorted[0], sorted.at(-1)!];
  // Of few values the last one within reach may lie inside the box.
  const low = Math.min(q1, sorted.find((value) => value >= q1 - reach) ?? min);
  const high = Math.max(q3, sorted.findLast((value) => value <= q3 + reach) ?? max);
  return {
    ...{ label, q1, median, q3, low, high, min, max },
    count: sorted.length,
    mean: sorted.reduce((sum, value) => sum + value, 0) / sorted.length,
    beyond: sorted.filter((value) => value < low || value > high).length,
  };
}
