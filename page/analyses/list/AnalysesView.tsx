/*
 * Fills the centre of the analyses workspace with the page of a learned network, the page of one
 * opened analysis, or the list. Which of them shows follows from ids in the model store, so a card
 * navigates by calling a store action and passes nothing up. In the list, the model is turned into
 * rows, the view settings turn the rows into groups, and the groups become cards. Those settings
 * are kept in the model, while the list's tab and the card being renamed are local state and are
 * lost once a page replaces the list.
 */
import { makeStyles, mergeClasses, Tab, TabList } from '@fluentui/react-components';
import { type ReactNode, useMemo, useState } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import { DataSetsPanel } from '../../data/tables/DataSetsPanel';
import { NothingYet } from '../../kit/blocks/NothingYet';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { AnalysisPage } from '../AnalysisPage';
import { AnalysisCardFor } from '../catalogue/AnalysisCardFor';
import { DataAnalysisIcon } from '../catalogue/AnalysisIcons';
import { analysisNetworkId, learningNetworkAsAnalysis } from '../catalogue/learningNetworkAnalyses';
import { GeneratedNetworkView } from '../generated/GeneratedNetworkView';
import { AnalysisResultsOverview } from '../learned/AnalysisResultsOverview';
import { AnalysesFilterBar, ClearFilters } from './AnalysesFilterBar';
import { AnalysesHeader, type AnalysesTab } from './AnalysesHeader';
import { AnalysisPageHeader } from './AnalysisPageHeader';
import type { AnalysesViewSettings } from './analysisRecordStatus';
import { type AnalysisGroup, analysisRows, groupAnalyses } from './groupAnalyses';

/**
 * The list merges "list" over "column", so its limit is 1240px instead of 1000px. With border-box
 * and 24px of padding on both sides that leaves 1192px for cards: four columns of at least 232px
 * with three 12px gaps need 964px, while five would need 1208px. So the grid ends at four columns,
 * each stretched to 289px at full width.
 */
const useStyles = makeStyles({
  view: {
    height: '100%',
    overflowY: 'auto',
    // A short tab beside a long one does not move what both have.
    scrollbarGutter: 'stable',
    background: 'var(--colorNeutralBackground1)',
  },
  column: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    minHeight: '100%',
    maxWidth: '1000px',
    boxSizing: 'border-box',
    margin: '0 auto',
    padding: '16px 24px 40px',
  },
  list: { maxWidth: '1240px' },
  rest: { flex: 1, minHeight: 0 },
  tabs: { marginLeft: '-11px', borderBottom: '1px solid var(--colorNeutralStroke2)' },
  group: { display: 'flex', flexDirection: 'column', gap: '8px', marginTop: '10px' },
  groupHead: { margin: 0, fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
  count: { marginLeft: '6px', fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
  cards: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(232px, 1fr))', gap: '12px' },
  empty: {
    display: 'grid',
    placeItems: 'center',
    height: '70%',
    minHeight: '240px',
    '& > *': { maxWidth: '560px' },
  },
});

/** The centre of the workspace of analyses: one of them, or the list of all. */
export function AnalysesView() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const openId = useModelStore((state) => state.openAnalysisId);
  const learnedId = useModelStore((state) => state.analysePage?.networkId);
  // A learned network wins over an open analysis, because the render below asks for it first. The
  // value is false while no page of a network is open; if the look-up yields nothing, the view
  // falls through to the analysis or the list.
  const learned = learnedId !== undefined && learningNetworkAsAnalysis(model, learnedId);
  // An id that matches no analysis, such as null or that of a deleted one, leaves this undefined
  // and the list appears. The ids also serve as keys below, so going from one analysis to another
  // mounts a new page and no local state carries over.
  const analysis = model.analyses?.find(({ id }) => id === openId);
  return (
    <div className={styles.view}>
      {learned ? (
        <AnalysisPage key={learned.id} analysis={learned} />
      ) : analysis ? (
        <OpenAnalysis key={analysis.id} analysis={analysis} />
      ) : (
        <AnalysesList />
      )}
    </div>
  );
}

/**
 * Shows the results of an analysis and, if it has generated networks, a second tab for them. The
 * chosen tab is in the store, so it outlives this component.
 */
function OpenAnalysis({ analysis }: { analysis: Analysis }) {
  const styles = useStyles();
  const tab = useModelStore((state) => state.analysisTab);
  const model = useModelStore((state) => state.model);
  const generated = generatedNetworksOf(model, analysis.id).map(({ id }) => id);
  const { openAnalysis, setAnalysisTab } = useModelStore.getState();
  // The stored tab is only a wish. With no generated networks the length 0 is falsy and the
  // results show even while the store says "network"; any other stored value leads to the results
  // too.
  const shown = generated.length && tab === 'network' ? 'network' : 'results';
  return (
    <div className={styles.column}>
      <AnalysisPageHeader a={analysis} onBack={() => openAnalysis(null)} />
      {generated.length > 0 && (
        <TabList
          size="small"
          className={styles.tabs}
          selectedValue={shown}
          onTabSelect={(_, { value }) => setAnalysisTab(value as string)}
        >
          <Tab value="results">Results</Tab>
          <AppTooltip
            content="The network this analysis built to do its work, read-only. Add to my model gives you your own copy to edit and link."
            relationship="description"
          >
            <Tab value="network">Network</Tab>
          </AppTooltip>
        </TabList>
      )}
      {shown === 'network' ? <GeneratedNetworkView ids={generated} /> : <AnalysisPage analysis={analysis} />}
    </div>
  );
}

/**
 * One shared object, so that a model without settings gives the same reference at each render. A
 * fresh {} there would make the memo of the groups below recompute every time.
 */
const NO_SETTINGS: AnalysesViewSettings = {};

function AnalysesList() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  // Local, so coming back from an opened analysis starts at the analyses tab again.
  const [tab, setTab] = useState<AnalysesTab>('analyses');
  const rows = useMemo(() => analysisRows(model), [model]);
  const settings = (model.analysesView ?? NO_SETTINGS) as AnalysesViewSettings;
  // The active network is an input of the grouping too, so switching networks regroups the list
  // though the model stays the same. "shown" decides between the cards and the message about
  // filters, and also goes to the filter bar.
  const { groups, shown } = useMemo(
    () => groupAnalyses(model, rows, settings, activeNetworkId),
    [model, rows, settings, activeNetworkId],
  );
  const change = (next: AnalysesViewSettings) => useModelStore.getState().setAnalysesView({ ...next });
  let body: ReactNode = <Cards groups={groups} />;
  // No rows at all must be asked before no shown rows: an empty model has neither, and would
  // otherwise be told that its filters hide something.
  if (!rows.length)
    body = (
      <div className={styles.empty}>
        <NothingYet icon={<DataAnalysisIcon />} title="No analyses yet">
          Create one with “New analysis”: a data analysis (estimate, fit, regress, forecast, compare) or an
          analysis of a network. Each is saved with the model and flagged stale when the model changes.
        </NothingYet>
      </div>
    );
  else if (!shown.length)
    body = (
      <div className={styles.empty}>
        <NothingYet
          icon={<DataAnalysisIcon />}
          title="No analyses match these filters"
          action={<ClearFilters settings={settings} onChange={change} />}
        />
      </div>
    );
  return (
    <div className={mergeClasses(styles.column, styles.list)}>
      <AnalysesHeader count={rows.length} tab={tab} onTab={setTab} />
      {tab === 'dataSets' ? (
        <div className={styles.rest}>
          <DataSetsPanel />
        </div>
      ) : tab === 'results' ? (
        <AnalysisResultsOverview />
      ) : (
        <>
          {rows.length > 0 && (
            <AnalysesFilterBar rows={rows} shown={shown} settings={settings} onChange={change} />
          )}
          {body}
        </>
      )}
    </div>
  );
}

function Cards({ groups }: { groups: AnalysisGroup[] }) {
  const styles = useStyles();
  // Id of the card whose title is being edited, '' for none. One value for all groups means at
  // most one id is in rename at a time, and a fresh duplicate goes straight into it through
  // onDuplicated.
  const [renaming, setRenaming] = useState('');
  // Learned networks stand in the list under ids that analysisNetworkId maps to a network. Those
  // open through the network's page, the others by their own id.
  const open = (id: string) => {
    const networkId = analysisNetworkId(id);
    const { openAnalysePage, openAnalysis } = useModelStore.getState();
    if (networkId) openAnalysePage(networkId);
    else openAnalysis(id);
  };
  // A heading over each card would only say what the card says.
  const single = groups.length > 1 && groups.every(({ items }) => items.length === 1);
  // Three groups of one card each become one grid of three without a heading; groups of two and
  // one stay as they are. A lone group keeps its heading even with a single card. The empty label
  // drops the heading, and the section is then named "Analyses" for screen readers.
  const shown = single ? [{ key: 'all', label: '', items: groups.flatMap(({ items }) => items) }] : groups;
  return shown.map(({ key, label, items }) => (
    <section key={key} className={styles.group} aria-label={label || 'Analyses'}>
      {label && (
        <h2 className={styles.groupHead}>
          {label}
          <span className={styles.count}>{items.length}</span>
        </h2>
      )}
      <div className={styles.cards}>
        {items.map(({ a }) => (
          <AnalysisCardFor
            key={a.id}
            a={a}
            onOpen={() => open(a.id)}
            renaming={renaming === a.id}
            onRename={() => setRenaming(a.id)}
            onRenamed={() => setRenaming('')}
            onDuplicated={setRenaming}
          />
        ))}
      </div>
    </section>
  ));
}
