/** How an axis writes a value: two decimals, with an exponent where those would say nothing; "—" without one. */
export function axisNumber(value: number | null | undefined): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return '—';
  const size = Math.abs(value);
  if (size !== 0 && (size < 0.01 || size >= 1e5)) return value.toExponential(1);
  // Without a minus before a zero.
  return String(Number(value.toFixed(2)) || 0);
}
