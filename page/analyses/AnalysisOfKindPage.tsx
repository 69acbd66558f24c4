import { useEffect } from 'react';
import { MutedText } from '../kit/text/MutedText';
import { useModelStore } from '../model/store/modelStore';
import { openOrCreateAnalysis } from '../model/views/analysisOpeners';
import { useModelLocked } from '../widgets/useModelLocked';
import { AnalysisPage } from './AnalysisPage';
import type { AnalysisDefinition } from './catalogue/analysisDefinition';

interface AnalysisOfKindPageProps {
  definition: AnalysisDefinition;
  networkId: string;
}

/** Shows the network's analysis of a kind in the active case, which is made when there is none. */
export function AnalysisOfKindPage({ definition, networkId }: AnalysisOfKindPageProps) {
  const caseId = useModelStore((state) => state.activeCaseId);
  const analysis = useModelStore(({ model }) =>
    model.analyses?.find(
      ({ kind, locked, settings, scope }) =>
        kind === definition.kind &&
        !locked &&
        (settings?.networkId ?? scope.networkId) === networkId &&
        (scope.dataSetId ?? '') === caseId,
    ),
  );
  const calculating = useModelLocked();
  const isMissing = !analysis && !calculating;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another case has an analysis of its own
  useEffect(() => {
    if (isMissing) openOrCreateAnalysis(definition, networkId, true);
  }, [isMissing, definition, networkId, caseId]);
  if (analysis) return <AnalysisPage analysis={analysis} />;
  return calculating ? <MutedText>Shown once the calculation has ended.</MutedText> : null;
}
