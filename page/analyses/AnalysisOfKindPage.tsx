import { Spinner } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { AnalysisKind } from '../../common/document/analysisTypes';
import { useModelStore } from '../model/store/modelStore';
import { AnalysisPage } from './AnalysisPage';
import { openOrCreateAnalysis } from './catalogue/analysisOpeners';

/** The page of a network's analysis of one kind. */
export function AnalysisOfKindPage({ kind, networkId }: { kind: AnalysisKind; networkId: string }) {
  const [id, setId] = useState<string>();
  const analysis = useModelStore(({ model }) => model.analyses?.find((each) => each.id === id));
  useEffect(() => setId(openOrCreateAnalysis(kind, networkId)), [kind, networkId]);
  return analysis ? <AnalysisPage key={analysis.id} analysis={analysis} /> : <Spinner size="tiny" />;
}
