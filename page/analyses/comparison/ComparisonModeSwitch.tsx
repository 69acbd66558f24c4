/*
 * Switches a model comparison between two ways of comparing, and stores the choice in the
 * analysis's settings. Going to the comparison by observations also fills in the networks and data
 * set it needs, so that it has something to work on at once.
 */
import { makeStyles, Radio, RadioGroup } from '@fluentui/react-components';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { comparableByFacts } from './factNetworks';

const useStyles = makeStyles({
  modes: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '0 16px',
    marginLeft: '-8px',
    '& .fui-Radio__label': { fontSize: '12px', lineHeight: '16px' },
  },
});

/**
 * The keys are the values stored as the mode.
 */
const MODES = {
  learning: {
    label: 'Learning networks on the same data',
    tip: 'Learning networks fitted to the same data - poolings, distributions - compared by their evidence.',
  },
  facts: {
    label: 'Networks that explain the same observations',
    tip: 'Any networks, built independently with their own nodes and names, compared by how well each explains the same observations (a case’s observations), and averaged.',
  },
};

/** By what the networks are compared. */
export function ComparisonModeSwitch({ analysis }: { analysis: AnalysisOf<'modelComparison'> }) {
  const styles = useStyles();
  const { id, settings, scope, locked } = analysis;
  const choose = (mode: string) => {
    const { model, updateAnalysisSettings } = useModelStore.getState();
    // The networks set on the analysis come before those of its scope.
    const own = settings.networkIds ?? scope.scopeNetworkIds ?? [];
    // Two or more networks are kept as they are. Fewer are replaced, not topped up: a single one
    // gives way to the first two comparable networks of the model, or to fewer if the model has no
    // more.
    const networkIds =
      own.length >= 2
        ? own
        : comparableByFacts(model)
            .slice(0, 2)
            .map((network) => network.id);
    const dataSetId = settings.dataSetId ?? scope.dataSetId ?? model.dataSets[0]?.id ?? '';
    updateAnalysisSettings(id, mode === 'facts' ? { mode, networkIds, dataSetId } : { mode });
  };
  // An analysis that has no mode stored shows as learning.
  return (
    <RadioGroup
      layout="horizontal"
      aria-label="Compare"
      className={styles.modes}
      disabled={locked}
      value={settings.mode === 'facts' ? 'facts' : 'learning'}
      onChange={(_, { value }) => choose(value)}
    >
      {Object.entries(MODES).map(([mode, { label, tip }]) => (
        <AppTooltip key={mode} content={tip} relationship="description">
          <Radio value={mode} label={label} />
        </AppTooltip>
      ))}
    </RadioGroup>
  );
}
