import { seededRandom } from '../../common/learning/seededRandom';

/**
 * A series that is climbing when it ends. In the kind's example data the slope has long died down, so their forecast
 * would show no trend to bend.
 */
export function dampedSample(): string {
  const { gauss } = seededRandom();
  const lines = ['month,value'];
  let [level, slope] = [73, 0];
  for (let month = 1; month <= 90; month++) {
    slope = 0.9 * slope + 0.4 * gauss();
    level += slope;
    lines.push(`${month},${(level + 0.3 * gauss()).toFixed(2)}`);
  }
  return lines.join('\n');
}
