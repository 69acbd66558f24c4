import { useInk } from '../../widgets/charts/useInk';
import { SERIES_COLORS } from './seriesCharts';

/** The drawn colour of the series in this place. */
export function useSeriesColor(): (index: number) => string {
  const ink = useInk();
  return (index) => ink(SERIES_COLORS[index % SERIES_COLORS.length]);
}

/** A short piece of the series' line, for a legend. */
export function SeriesSwatch({ index }: { index: number }) {
  const colorOf = useSeriesColor();
  return (
    <svg width={18} height={8} aria-hidden style={{ flexShrink: 0 }}>
      <line x1={1} x2={17} y1={4} y2={4} stroke={colorOf(index)} strokeWidth={2} strokeLinecap="round" />
    </svg>
  );
}
