import type { CSSProperties } from 'react';

interface StrokeFacts {
  highlighted: boolean;
  severed?: boolean;
  arcStrength?: number;
  style?: CSSProperties;
}

/** How a link's line is drawn: traced and selected ones first, then cut ones, then by influence. */
export function edgeStrokeStyle({ highlighted, severed, arcStrength, style }: StrokeFacts): CSSProperties {
  const base: CSSProperties = {
    stroke: 'var(--colorNeutralStrokeAccessible)',
    strokeWidth: 1.5,
    ...style,
    fill: 'none',
    vectorEffect: 'non-scaling-stroke',
  };
  if (highlighted) return { ...base, stroke: 'var(--colorBrandStroke1)', strokeWidth: 3.5 };
  if (severed) return { ...base, strokeWidth: 1.25, strokeDasharray: '6 4', opacity: 0.4 };
  if (arcStrength === undefined) return base;
  const strength = Math.sqrt(Math.min(1, Math.max(0, arcStrength)));
  return { ...base, stroke: 'var(--colorBrandStroke1)', strokeWidth: 1.5 + 2 * strength };
}

/** "Previous(rain), Previous(rain, 2)": how a child's expression names a parent at these lags. */
export function lagTerms(source: string, lags: readonly number[]): string {
  return lags
    .map((lag) => (lag === 0 ? source : lag === 1 ? `Previous(${source})` : `Previous(${source}, ${lag})`))
    .join(', ');
}

/** The lags of a typed span, with the step itself when it is read now; null when the span cannot be set. */
export function lagSpan(from: string, to: string, lags: readonly number[]): number[] | null {
  const [first, last] = [from, to].map((text) => (text.trim() ? Number(text) : Number.NaN));
  if (!(first >= 1 && last >= first && last - first < 400)) return null;
  const start = Math.floor(first);
  const span = Array.from({ length: Math.floor(last) - start + 1 }, (_, i) => start + i);
  return lags.includes(0) ? [0, ...span] : span;
}
