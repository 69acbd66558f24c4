/*
 * Wraps the posterior chart in a titled section whose download action gets a ref to the drawn
 * chart; all props besides the note and the file name go on to the chart unchanged.
 */
import { type ComponentProps, useRef } from 'react';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { DownloadImage } from '../../kit/charts/ChartImageMenu';
import { PosteriorChart } from './PosteriorChart';

interface NetworkProbabilitiesProps extends ComponentProps<typeof PosteriorChart> {
  note: string;
  /** Names the file of the picture. */
  baseName: string;
}

/** How probable each network is, under its title. */
export function NetworkProbabilities({ note, baseName, ...shown }: NetworkProbabilitiesProps) {
  // On the div around the chart alone, so the title and the note stay outside it.
  const chart = useRef<HTMLDivElement>(null);
  return (
    <AnalysisSection
      title="Probability of each network"
      note={note}
      actions={<DownloadImage baseName={baseName} chart={chart} />}
    >
      <div ref={chart}>
        <PosteriorChart {...shown} />
      </div>
    </AnalysisSection>
  );
}
