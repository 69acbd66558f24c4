import { AnalysisCard, type AnalysisCardProps } from '../list/AnalysisCard';
import { LearningNetworkCard } from '../list/LearningNetworkCard';

/** The card of an analysis, or of a learning network that stands among them. */
export function AnalysisCardFor(props: AnalysisCardProps) {
  return props.a.kind === 'learningNetwork' ? (
    <LearningNetworkCard {...props} />
  ) : (
    <AnalysisCard {...props} />
  );
}
