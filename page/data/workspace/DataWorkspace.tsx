/*
 * Lays out the data area, with tabs for cases and data sets above the pane of the chosen side.
 * Mode and side are both kept in the model store, so the choice outlasts this component.
 */
import { makeStyles, Tab, TabList } from '@fluentui/react-components';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { DataSetsPanel } from '../tables/DataSetsPanel';
import { CasesPane } from './CasesPane';

const useStyles = makeStyles({
  workspace: {
    display: 'flex',
    flexDirection: 'column',
    flex: 1,
    minWidth: 0,
    height: '100%',
    minHeight: 0,
    background: 'var(--colorNeutralBackground1)',
  },
  tabs: {
    flexShrink: 0,
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    '& .fui-Tab:first-child': { marginLeft: '-1px' },
  },
});

/** The model's data: what is known of each case, and the tables that networks learn from. */
export function DataWorkspace() {
  const styles = useStyles();
  const side = useModelStore((state) => state.dataSide);
  // Outside data mode the tabs are gone and the cases pane is shown whichever side was chosen. The
  // side itself is left as it is, so it applies again when the mode returns.
  const isData = useModelStore((state) => state.dataTableMode === 'data');
  // Read without subscribing, so it causes no render of its own.
  const { setDataSide } = useModelStore.getState();
  return (
    <div className={styles.workspace}>
      {isData && (
        <TabList
          size="small"
          className={styles.tabs}
          aria-label="Data"
          selectedValue={side}
          onTabSelect={(_, { value }) => setDataSide(value as StoreState['dataSide'])}
        >
          <Tab value="cases">Cases</Tab>
          <Tab value="dataSets">Data sets</Tab>
        </TabList>
      )}
      {isData && side === 'dataSets' ? <DataSetsPanel /> : <CasesPane />}
    </div>
  );
}
