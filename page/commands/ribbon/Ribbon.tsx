/*
 * Draws the tabs of the ribbon and the commands of the tab that shows. The tab is chosen by a
 * press, by a request from elsewhere in the program or by a change of workspace, and pressing one
 * may in turn change the workspace. The tab row is kept apart from the commands, so that it is not
 * drawn again whenever a command changes.
 */
import { makeStyles, Tab, TabList } from '@fluentui/react-components';
import { memo, useCallback, useEffect, useRef, useState } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { hasView } from '../../model/views/workspaceViews';
import type { Command, RibbonGroup } from '../../widgets/commands/command';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { RibbonBody } from './RibbonBody';
import { ribbonRuns, ribbonTabs, tabOfWorkspace, WORKSPACE_TABS } from './ribbonRules';

const useStyles = makeStyles({
  ribbon: {
    flexShrink: 0,
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
  },
  tabs: {
    height: '30px',
    padding: '0 8px',
    overflowX: 'auto',
    scrollbarWidth: 'none',
    '& .fui-Tab': { height: '30px', paddingBlock: 0 },
    '& .fui-Tab__content, & .fui-Tab__content--reserved-space': { fontSize: '12.5px', lineHeight: '16px' },
  },
});

interface RibbonProps {
  commands: Command[];
  only?: readonly string[];
}

export function Ribbon({ commands, only }: RibbonProps) {
  const styles = useStyles();
  const tabs = ribbonTabs(commands, only);
  const [tab, press] = useRibbonTab(tabs);
  return (
    <div className={styles.ribbon}>
      <RibbonTabs tabs={tabs.join()} shown={tab} press={press} />
      <RibbonBody key={tab} tab={tab} runs={ribbonRuns(commands, tab)} />
    </div>
  );
}

interface RibbonTabsProps {
  /** With commas, so that the same tabs are not drawn again: the kit measures the page for each. */
  tabs: string;
  shown: RibbonGroup;
  press(tab: RibbonGroup): void;
}

/**
 * `memo` compares the props by identity, which works because the tabs come as one string and
 * `press` stays the same function. No tab name may contain a comma.
 */
const RibbonTabs = memo(function RibbonTabs({ tabs, shown, press }: RibbonTabsProps) {
  const styles = useStyles();
  return (
    <TabList
      size="small"
      aria-label="Ribbon tabs"
      className={styles.tabs}
      selectedValue={shown}
      onTabSelect={(_, { value }) => press(value as RibbonGroup)}
    >
      {tabs.split(',').map((tab) => (
        <Tab key={tab} value={tab}>
          {tab}
        </Tab>
      ))}
    </TabList>
  );
});

/** The tab that shows, and what pressing one does. It goes along with the workspace, unless it belongs to none. */
function useRibbonTab(tabs: RibbonGroup[]) {
  // A workspace without a view counts as the network.
  const workspace = useModelStore((state) => (hasView(state.workspace) ? state.workspace : 'network'));
  const [chosen, setChosen] = useState(() => tabOfWorkspace(workspace));
  const [followed, setFollowed] = useState(workspace);
  // Setting state while rendering makes React render again before anything is shown, so the old
  // tab does not flash up. `followed` has to be set as well, or this would repeat without end.
  if (workspace !== followed) {
    setFollowed(workspace);
    if (WORKSPACE_TABS[chosen]) setChosen(tabOfWorkspace(workspace));
  }
  const press = useCallback((tab: RibbonGroup) => {
    const { setFileBackstageOpen, setWorkspace, showModelView } = useModelStore.getState();
    // `chosen` is left alone, so the ribbon still shows the former tab once the file page is
    // closed.
    if (tab === 'File') return setFileBackstageOpen(true);
    setChosen(tab);
    if (tab === 'Assistant') useAssistantPanelStore.getState().setOpen(true);
    const shown = WORKSPACE_TABS[tab];
    if (!shown || !hasView(shown)) return;
    if (shown === 'model') showModelView();
    else setWorkspace(shown);
  }, []);
  useTabRequests(tabs, press);
  // The chosen tab can be missing when `only` or the commands leave it out. Then the tab of the
  // workspace is taken, and failing that the first one.
  const shown = [chosen, tabOfWorkspace(workspace)].find((tab) => tabs.includes(tab)) ?? tabs[0];
  return [shown, press] as const;
}

function useTabRequests(tabs: RibbonGroup[], press: (tab: RibbonGroup) => void) {
  const request = useCommandRequests((state) => state.ribbonTab);
  // Starts with the request that is already there, so that mounting the ribbon does not carry out
  // an old one again.
  const handled = useRef(request?.nonce);
  // Runs after each render, with the current tabs; the nonce keeps a request from being carried
  // out twice.
  useEffect(() => {
    if (!request || request.nonce === handled.current) return;
    // Noted before the tabs are checked, so a request for a tab that is not there is dropped and
    // does not wait for it.
    handled.current = request.nonce;
    if (tabs.includes(request.group)) press(request.group);
  });
}
