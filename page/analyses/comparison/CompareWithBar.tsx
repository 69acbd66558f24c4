/*
 * Lists the model comparisons that involve one network and shows one of them as a full analysis
 * page, with tabs once there are two or more. The page is keyed by the comparison's id, so
 * switching tabs mounts a new page instead of carrying local state across.
 */
import { makeStyles, Tab, TabList } from '@fluentui/react-components';
import { useState } from 'react';
import { networkAnalyses } from '../../engine/constructs/learningNetworks';
import { MutedText } from '../../kit/text/MutedText';
import { CompareWithMenu } from '../../learning/compare/CompareWithMenu';
import { useModelStore } from '../../model/store/modelStore';
import { AnalysisPage } from '../AnalysisPage';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 16px' },
});

/** The comparisons of a learned network with others on the same data, and the way to a new one. */
export function CompareWithBar({ networkId }: { networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const [chosen, setChosen] = useState('');
  const comparisons = networkAnalyses(model, networkId).filter(({ kind }) => kind === 'modelComparison');
  // Copied first, because `reverse` works in place and would otherwise reorder the array it is
  // called on.
  const newestFirst = [...comparisons].reverse();
  // Falls back to the head of the list when no comparison has the chosen id, as after its
  // deletion. Undefined only when there are none, and then the hint shows.
  const shown = newestFirst.find(({ id }) => id === chosen) ?? newestFirst[0];
  return (
    <>
      <div className={styles.row}>
        <CompareWithMenu networkId={networkId} appearance="secondary" />
        {newestFirst.length > 1 && (
          <TabList
            size="small"
            selectedValue={shown.id}
            onTabSelect={(_, { value }) => setChosen(value as string)}
          >
            {newestFirst.map(({ id, title }) => (
              <Tab key={id} value={id}>
                {title}
              </Tab>
            ))}
          </TabList>
        )}
      </div>
      {shown ? (
        <AnalysisPage key={shown.id} analysis={shown} />
      ) : (
        <MutedText>
          Compare with makes the same data under other forms - other poolings, families, regressors or models
          - as analyses of their own, and compares which the data favour.
        </MutedText>
      )}
    </>
  );
}
