/*
 * Gathers what the model's data analyses have learned on one page: a section for each learning
 * network, and below them the parameters that several analyses estimated, side by side. The model
 * in the store is the only input; the networks are derived from it, and the shared parameters from
 * the model and those networks. No state is kept here, and a section's button goes through the
 * store to that analysis's page.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import {
  type LearningNetwork,
  learningNetworks,
  networkUncalculated,
} from '../../engine/constructs/learningNetworks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { ParametersSideBySide } from '../../learning/results/ParametersSideBySide';
import { ParameterTable } from '../../learning/results/ParameterTable';
import { useModelStore } from '../../model/store/modelStore';
import { CardBadge } from '../list/CardFrame';
import { sharedParameters } from './sharedParameters';

/**
 * A shared parameter starts from a width of 420px, so two stand next to each other from 856px on
 * (420 + 16 + 420); in less room the second wraps below.
 */
const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '24px', fontSize: '12px', lineHeight: '16px' },
  section: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  title: { margin: 0, fontSize: '14px', lineHeight: '20px', fontWeight: 600 },
  open: { marginLeft: 'auto' },
  shared: { display: 'flex', flexWrap: 'wrap', gap: '16px' },
  parameter: { flex: '1 1 420px', minWidth: '320px' },
  name: { margin: 0, fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
});

/** What all data analyses have learned, and where several have learned the same from the same data. */
export function AnalysisResultsOverview() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // This list is a dependency of the next memo, so it needs a stable identity: a new array at each
  // render would make the shared parameters be worked out again each time.
  const learned = useMemo(() => learningNetworks(model), [model]);
  const shared = useMemo(() => sharedParameters(model, learned), [model, learned]);
  return (
    <div className={styles.page}>
      <div>
        <h2 className={styles.title}>Results</h2>
        <MutedText>What each analysis learned. Click a row for its posterior and prior.</MutedText>
      </div>
      {!learned.length && <MutedText>No analyses yet.</MutedText>}
      {learned.map((each) => (
        <LearnedSection key={each.network.id} model={model} learned={each} />
      ))}
      {shared.length > 0 && (
        <section className={styles.section}>
          <div>
            <h2 className={styles.title}>Across analyses of the same data</h2>
            <MutedText>
              A parameter estimated by more than one analysis, side by side (95% intervals).
            </MutedText>
          </div>
          <div className={styles.shared}>
            {shared.map(({ key, name, rows }) => (
              <div key={key} className={styles.parameter}>
                <h3 className={styles.name}>{name}</h3>
                <ParametersSideBySide rows={rows} baseName={name} />
              </div>
            ))}
          </div>
        </section>
      )}
    </div>
  );
}

/**
 * The table is drawn whether or not the network is calculated; the badge alone tells the reader
 * that it is not. That state is looked up in the current model, not taken from the `learned`
 * entry.
 */
function LearnedSection({ model, learned }: { model: Model; learned: LearningNetwork }) {
  const styles = useStyles();
  const { rec, network, title } = learned;
  return (
    <section className={styles.section}>
      <div className={styles.head}>
        <h2 className={styles.title}>{network.name}</h2>
        <MutedText>{title}</MutedText>
        {networkUncalculated(model, network.id) && <CardBadge tone="warning">Not calculated</CardBadge>}
        <AppTooltip content="Open this analysis’s page." relationship="description">
          <Button
            size="small"
            className={styles.open}
            onClick={() => useModelStore.getState().openAnalysePage(network.id)}
          >
            Open
          </Button>
        </AppTooltip>
      </div>
      <ParameterTable rec={rec} />
    </section>
  );
}
