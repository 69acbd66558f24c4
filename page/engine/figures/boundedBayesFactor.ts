import { formatSignificant } from '../../../common/document/stateIntervals';
import type { BayesFactor } from './bayesFactors';
import { formatExpOfLog } from './figureTexts';

/**
 * A factor beyond what the engine can state: "≥ 10⁹", or `plain` "≥ 10^9" for running text. Nothing for any
 * other.
 */
export function formatBoundedBayesFactor(
  { bf = 0, log, bound, beyond }: Partial<BayesFactor>,
  plain = false,
): string | undefined {
  const natural = Number.isFinite(log) ? log! : bf > 0 ? Math.log(bf) : undefined;
  if (!beyond || natural === undefined) return undefined;
  return `${bound === 'below' ? '≤' : '≥'} ${plain ? plainText(natural) : formatExpOfLog(natural)}`;
}

function plainText(log: number) {
  const power = log / Math.LN10;
  return Math.abs(power) >= 6 ? `10^${Math.round(power)}` : formatSignificant(Math.exp(log), 3);
}
