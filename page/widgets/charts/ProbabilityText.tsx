import { formatProbabilityPercent } from './numberFormats';

/** A probability; a zero shows only where it is asked for. */
export function ProbabilityText({ value, showZero = false }: { value: number; showZero?: boolean }) {
  return value === 0 && !showZero ? null : formatProbabilityPercent(value) || null;
}
