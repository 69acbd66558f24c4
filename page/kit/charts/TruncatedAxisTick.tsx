import { textWidthAt } from './textMeasure';

interface TruncatedAxisTickProps {
  x?: number;
  y?: number;
  payload?: { value?: string };
  fontSize: number;
  /** The labels that have room. */
  show: ReadonlySet<string>;
  /** The width of the axis. */
  width?: number;
}

/** A label of a chart's category axis, against the axis and cut to its width. */
export function TruncatedAxisTick({
  x = 0,
  y = 0,
  payload,
  fontSize,
  show,
  width = 0,
}: TruncatedAxisTickProps) {
  const label = payload?.value;
  if (label === undefined || !show.has(label)) return <g />;
  const size = fontSize - 0.5;
  return (
    <g transform={`translate(${x} ${y})`}>
      <text dy={3} textAnchor="end" fontSize={size} fill="var(--colorNeutralForeground3)">
        {cutToWidth(label, width - 4, size)}
      </text>
    </g>
  );
}

function cutToWidth(label: string, width: number, size: number) {
  if (textWidthAt(label, size) <= width) return label;
  let kept = label;
  while (kept.length > 1 && textWidthAt(`${kept}…`, size) > width) kept = kept.slice(0, -1);
  return `${kept}…`;
}
