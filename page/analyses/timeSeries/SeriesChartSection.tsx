import { type ReactNode, useRef } from 'react';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { DownloadImage } from '../../kit/charts/ChartImageMenu';

interface SeriesChartSectionProps {
  title: string;
  note: string;
  /** Names the picture's file. */
  fileBase: string;
  copy?: { what: string; tsv(): string | null | undefined };
  /** Further controls of the chart. */
  controls?: ReactNode;
  /** The chart. */
  children: ReactNode;
  /** Below the chart. */
  below?: ReactNode;
}

/** A part of the page that is mostly one chart, with all its controls in the title's line. */
export function SeriesChartSection({
  title,
  note,
  fileBase,
  copy,
  controls,
  children,
  below,
}: SeriesChartSectionProps) {
  const chart = useRef<HTMLDivElement>(null);
  return (
    <AnalysisSection
      title={title}
      note={note}
      copy={copy}
      actions={
        <>
          {controls}
          <DownloadImage baseName={fileBase} chart={chart} />
        </>
      }
    >
      <div ref={chart}>{children}</div>
      {below}
    </AnalysisSection>
  );
}
