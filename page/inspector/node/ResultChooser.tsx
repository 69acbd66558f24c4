import { noValueText } from '../../../common/results/resultTexts';
import { CaseSelector } from '../../widgets/pickers/CaseSelector';
import type { ShownResult } from './useShownResult';

/** Says which result a card shows: the step of a dynamic network, else a case that can be changed here. */
export function ResultChooser({ shown: { step, caseId, choose } }: { shown: ShownResult }) {
  if (!step.dynamic) return <CaseSelector value={caseId} onChange={choose} />;
  return <span style={{ fontWeight: 600 }}>{step.label ?? 'Not calculated'}</span>;
}

/** Stands in place of the figures where there are none. */
export function noMarginalsText({ step, caseId, result, isGiven }: ShownResult): string {
  const noValue = noValueText(result?.summaryStatistics);
  if (noValue) return noValue;
  if (!step.dynamic) return `No marginals for “${caseId}” — run Calculate.`;
  return isGiven
    ? `No marginals at ${step.label}: the node is observed there.`
    : 'No marginals yet — run Calculate.';
}
