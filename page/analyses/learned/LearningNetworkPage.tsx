/*
 * Shows one learned network under tabs, either as a full page or embedded in a floating window.
 * The network id is resolved to a construct and a network in the store's model, and these
 * determine the tabs. The shown tab supplies the body and also tells the header whether its run
 * bar should stand back. The full page keeps its tab in the store and the window in local state,
 * while the header's actions go through the store to rename, open settings or move elsewhere.
 */
import { Button, makeStyles, mergeClasses, Tab, TabList } from '@fluentui/react-components';
import { BranchRegular, ChevronLeftRegular, OpenRegular, SettingsRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { particleCountOf } from '../../../common/document/particleSettings';
import { learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { describeConstructData } from '../../engine/constructs/constructLabels';
import { firstCase } from '../../engine/constructs/learningNetworks';
import { networkExactnessTexts } from '../../engine/constructs/posteriorSummary';
import { Banner } from '../../kit/blocks/Banner';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { hasLearningForm } from '../../learning/dialog/learningForms';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { columnsRead } from '../../model/dataTables/dataRoles';
import { isSpecFromTable } from '../../model/document/constructSpecs';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isLearningOwned, ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataAnalysisIcon } from '../catalogue/AnalysisIcons';
import type { AnalysisPageProps } from '../catalogue/analysisDefinition';
import { PageTitle } from '../list/PageTitle';
import { AsDynamicNetworkButton } from './AsDynamicNetworkButton';
import { LearnedRunBar } from './LearnedRunBar';
import { learnedTabs } from './learnedTabs';

/**
 * The column is at least as high as its container, and the body takes the height that is left.
 * With `border-box` the page's 56px of vertical padding (16 + 40) count within that height and do
 * not cause scrolling by themselves. Across, 1000px less 24px on either side leaves 952px for the
 * content.
 */
const useStyles = makeStyles({
  column: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    minHeight: '100%',
    boxSizing: 'border-box',
  },
  page: { maxWidth: '1000px', margin: '0 auto', padding: '16px 24px 40px' },
  back: { alignSelf: 'flex-start', marginLeft: '-12px', minWidth: 0, fontWeight: 400 },
  tabs: { marginLeft: '-11px', borderBottom: '1px solid var(--colorNeutralStroke2)' },
  body: { display: 'flex', flex: 1, flexDirection: 'column', gap: '16px', minWidth: 0, fontSize: '12px' },
});

/** What was learned from data: the results, the data, and the network behind them. */
export function LearningNetworkPage({ analysis, embedded = false }: AnalysisPageProps) {
  const { networkId } = analysis.scope;
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const [tab, setTab] = useShownTab(networkId, embedded);
  const construct = constructOfNetwork(model, networkId);
  const network = networkById(model, networkId);
  // The network may be deleted while its page or window is open; then nothing is drawn. The hooks
  // stand above this return, so their order stays the same.
  if (!construct || !network) return null;
  const tabs = learnedTabs(model, construct, networkId);
  // The tabs depend on the model and the construct, so a remembered id may have no match; the
  // first tab is shown then, and `id` marks that one as selected. The list must therefore hold at
  // least one tab.
  const { id, Body, calculates } = tabs.find((each) => each.id === tab) ?? tabs[0];
  return (
    <div className={mergeClasses(styles.column, !embedded && styles.page)}>
      {!embedded && (
        <Button
          size="small"
          appearance="transparent"
          className={styles.back}
          icon={<ChevronLeftRegular />}
          onClick={() => useModelStore.getState().openAnalysePage(null)}
        >
          Analyses
        </Button>
      )}
      <Header {...{ model, construct, networkId, embedded, calculates }} name={network.name} />
      {isSpecFromTable(construct) && <UnreadDataBanner model={model} construct={construct} />}
      <TabList
        size="small"
        className={styles.tabs}
        selectedValue={id}
        onTabSelect={(_, { value }) => setTab(value as string)}
      >
        {tabs.map((each) => (
          <AppTooltip key={each.id} content={each.tip} relationship="description">
            <Tab value={each.id}>{each.label}</Tab>
          </AppTooltip>
        ))}
      </TabList>
      <div className={styles.body}>
        <Body construct={construct} networkId={networkId} />
      </div>
    </div>
  );
}

/** The page keeps its tab while the user is elsewhere; a window has one of its own. */
function useShownTab(networkId: string, embedded: boolean): [tab: string, setTab: (tab: string) => void] {
  // The local state is created for the full page too, where it goes unused, because a hook can't
  // depend on `embedded`.
  const [own, setOwn] = useState('results');
  const page = useModelStore((state) => state.analysePage);
  if (embedded) return [own, setOwn];
  // A tab remembered for another network does not carry over: the page starts at the results
  // unless the store's entry is for this network. Choosing a tab opens the same page again with
  // that tab.
  return [
    page?.networkId === networkId ? page.tab : 'results',
    (tab) => useModelStore.getState().openAnalysePage(networkId, tab),
  ];
}

interface HeaderProps {
  model: Model;
  construct: LearningConstruct;
  networkId: string;
  name: string;
  embedded: boolean;
  /** The shown tab calculates too. */
  calculates?: boolean;
}

/**
 * Which buttons appear depends on the construct and the place: settings only for kinds with a
 * form, Build only for networks that their analysis does not own, and the floating window only
 * from the full page. Settings are also disabled while the model is locked or the linked data
 * can't be read. Renaming is held back by the lock alone.
 */
function Header({ model, construct, networkId, name, embedded, calculates }: HeaderProps) {
  const calculating = useModelLocked();
  // The actions are taken without subscribing to the store; what can change on screen comes
  // through the props and the lock hook.
  const { renameNetwork, openConstructDialog, openAnalysisWindow, openAnalysePage } =
    useModelStore.getState();
  return (
    <PageTitle
      icon={embedded ? undefined : <DataAnalysisIcon />}
      title={name}
      fieldLabel="Analysis name"
      disabled={calculating}
      onRename={(next) => renameNetwork(networkId, next)}
      about={<AboutLine model={model} construct={construct} networkId={networkId} />}
    >
      {hasLearningForm(construct.kind) && (
        <AppTooltip
          content="Change the data and settings: the priors, the form of the model, the predictions."
          relationship="description"
        >
          <Button
            size="small"
            icon={<SettingsRegular />}
            disabled={calculating || isSpecFromTable(construct)}
            onClick={() => openConstructDialog(construct.id)}
          >
            Settings
          </Button>
        </AppTooltip>
      )}
      <AsDynamicNetworkButton networkId={networkId} />
      {!isLearningOwned(networkById(model, networkId)) && (
        <AppTooltip
          content="Switch to Build with this analysis's network open, to see it in full or link it into other models."
          relationship="description"
        >
          <Button size="small" icon={<BranchRegular />} onClick={() => openInBuild(networkId)}>
            Open in Build
          </Button>
        </AppTooltip>
      )}
      <LearnedRunBar networkId={networkId} isSecond={calculates} />
      {!embedded && (
        <IconButton
          tip="Open in a floating window"
          icon={<OpenRegular />}
          onClick={() => {
            // The same network moves from page to window: the window is opened under its `net:`
            // key, then the page is closed. The window keeps its own tab and so starts at the
            // results, whichever tab the page showed.
            openAnalysisWindow(`net:${networkId}`);
            openAnalysePage(null);
          }}
        />
      )}
    </PageTitle>
  );
}

/**
 * The network is made the active one before its workspace is shown, so that Build opens on this
 * network and not on the one last used there.
 */
function openInBuild(networkId: string) {
  const { setAppMode, setActiveNetwork, setWorkspace } = useModelStore.getState();
  setAppMode('build');
  setActiveNetwork(networkId);
  setWorkspace('network');
}

/** "Event rate (Poisson–Gamma) · data set “Repairs” · sampled, 4,000 particles" */
function AboutLine({ model, construct, networkId }: Pick<HeaderProps, 'model' | 'construct' | 'networkId'>) {
  const table = dataTableOfConstruct(model, construct);
  const particles = particleCountOf(model.settings?.particle);
  const { counts, header } = networkExactnessTexts(model, networkId, particles);
  // An empty list gives an empty string, which also drops the colon after the data set's name:
  // columns A and B give “Repairs”: A, B, and none gives just “Repairs”.
  const read = columnsRead(construct, construct.dataTable?.map).join(', ');
  // Parts that do not apply are false or empty and are filtered out before joining, so no stray
  // separator is left. The case is named only when there are at least two, since with a single one
  // it would tell nothing.
  const parts = [
    learningKindTitle(construct.kind, learningPreset(construct)),
    table ? `data set “${table.name}”${read && `: ${read}`}` : describeConstructData(construct) || 'no data',
    ownCases(model).length > 1 && `case ${firstCase(model)?.id}`,
    header,
  ];
  // Only a mixed network gets a tooltip: with 3 of 12 nodes sampled it begins “Sampled (3 of 12
  // nodes)” and lists those three. In the other states this is false, and the tooltip gets no
  // content.
  const partly =
    counts.state === 'partly' &&
    `Sampled (${counts.nSampled} of ${counts.total} nodes): ${counts.sampled.join(', ')}. The rest are exact.`;
  return (
    <AppTooltip content={partly || undefined} relationship="description">
      <span>{parts.filter(Boolean).join(' · ')}</span>
    </AppTooltip>
  );
}

/**
 * The banner explains why the shown results may stay while the data can't be used. The data set's
 * name is added only if its table is found in the model; otherwise the sentence closes without the
 * brackets.
 */
function UnreadDataBanner({ model, construct }: Pick<HeaderProps, 'model' | 'construct'>) {
  const table = dataTableOfConstruct(model, construct);
  return (
    <Banner intent="warning">
      This analysis reads a data set linked to a file that could not be read{table && ` (“${table.name}”)`}.
      Its results are as last calculated; its data are unavailable until the file is found - open the data set
      in Data to locate it.
    </Banner>
  );
}
