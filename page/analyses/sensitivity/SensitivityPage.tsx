import type { Analysis } from '../../../common/document/analysisTypes';
import { SensitivityScreen } from './SensitivityScreen';
import { useSensitivityState } from './useSensitivityState';

/** Which inputs move a node most in a case. */
export function SensitivityPage({ analysis, startView }: { analysis: Analysis; startView?: string }) {
  return <SensitivityScreen state={useSensitivityState(analysis, startView)} />;
}
