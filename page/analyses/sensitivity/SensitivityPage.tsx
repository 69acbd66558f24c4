import type { AnalysisPageProps } from '../catalogue/analysisDefinition';
import { SensitivityScreen } from './SensitivityScreen';
import type { SensitivityAnalysis } from './sensitivityTypes';
import { useSensitivityState } from './useSensitivityState';

/** Which inputs move a node most in a case. */
export function SensitivityPage({ analysis, startView }: AnalysisPageProps<SensitivityAnalysis>) {
  return <SensitivityScreen state={useSensitivityState(analysis, startView)} />;
}
