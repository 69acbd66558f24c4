/*
 * Puts the mode switch of a comparison above the page for that mode, and hands the same analysis
 * to both.
 */
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import { PageColumn } from '../blocks/Choosers';
import { ComparisonModeSwitch } from './ComparisonModeSwitch';
import { FactComparisonPage } from './FactComparisonPage';
import { LearningComparisonPage } from './LearningComparisonPage';

/** Which of several networks the data favour, or the observations of a case. */
export function ModelComparisonPage({ analysis }: { analysis: AnalysisOf<'modelComparison'> }) {
  // Any mode but 'facts', also an unset one, gets the learning page. A change of mode mounts the
  // other page anew.
  const Page = analysis.settings.mode === 'facts' ? FactComparisonPage : LearningComparisonPage;
  return (
    <PageColumn>
      <ComparisonModeSwitch analysis={analysis} />
      <Page analysis={analysis} />
    </PageColumn>
  );
}
