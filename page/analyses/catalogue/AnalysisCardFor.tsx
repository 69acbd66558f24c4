import { useCurrentNames } from '../blocks/currentNames';
import { AnalysisCard, type AnalysisCardProps } from '../list/AnalysisCard';
import { LearningNetworkCard } from '../list/LearningNetworkCard';

/** The card of an analysis, or of a learning network that stands among them. */
export function AnalysisCardFor(props: AnalysisCardProps) {
  const a = useCurrentNames(props.a);
  return a.kind === 'learningNetwork' ? (
    <LearningNetworkCard {...props} />
  ) : (
    <AnalysisCard {...props} a={a} />
  );
}
