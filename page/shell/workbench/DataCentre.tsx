/*
 * Chooses what fills the centre: the learned-results overview in a scrolling column when the table
 * mode is 'results' and the usage mode resolves to 'analyse', otherwise the data workspace.
 */
import { AnalysisResultsOverview } from '../../analyses/learned/AnalysisResultsOverview';
import { DataWorkspace } from '../../data/workspace/DataWorkspace';
import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';

/** The model's data and results; in a data analysis the results are what was learned. */
export function DataCentre() {
  // The selector boils three store fields down to one boolean, so both conditions are judged on
  // the same state.
  const showsLearned = useModelStore(
    ({ usageMode, model, dataTableMode }) =>
      dataTableMode === 'results' && usageModeOf(usageMode, model) === 'analyse',
  );
  if (!showsLearned) return <DataWorkspace />;
  return (
    <div style={{ height: '100%', overflowY: 'auto', background: 'var(--colorNeutralBackground1)' }}>
      <div style={{ maxWidth: 1000, margin: '0 auto', padding: '16px 24px 40px', boxSizing: 'border-box' }}>
        <AnalysisResultsOverview />
      </div>
    </div>
  );
}
