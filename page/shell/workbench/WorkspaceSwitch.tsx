/*
 * Draws the buttons that lead from one workspace to another, chosen by the working mode and by
 * which centres exist. A press goes through the model store, and the buttons then mark themselves
 * by what is shown, holding no state of their own. Network carries a menu of the networks beside
 * its button, Analyses a dot for outdated results, and the panel of cases stands by Data. Parts
 * that need the whole model are components of their own, so an edit redraws them and not the whole
 * switch.
 */
import {
  Button,
  Menu,
  MenuItemRadio,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import {
  ChevronDownRegular,
  DataBarVerticalRegular,
  DataTrendingRegular,
  FlowchartRegular,
  OrganizationRegular,
  PersonVoiceRegular,
  TableRegular,
} from '@fluentui/react-icons';
import { type MouseEvent, type ReactElement, useMemo } from 'react';
import { focusCanvas } from '../../canvas/controls/cardKeys';
import { elicitationProgress } from '../../elicitation/record/elicitationList';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ownCases, userNetworks } from '../../model/networks/ownedNetworks';
import { analysisNeedsRecompute } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import type { Workspace } from '../../model/store/storeRecords';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { networkColor } from '../../widgets/pickers/NetworkPicker';
import { nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { NavigationButton } from './NavigationButton';
import { useShownMode, useShownWorkspace } from './shownPlaces';
import { CENTRE, FRAME } from './workbenchPanes';

const useStyles = makeStyles({
  joined: { display: 'inline-flex', flexShrink: 0, borderRadius: '4px', overflow: 'hidden' },
  shown: { background: 'var(--colorBrandBackground2)' },
  caret: { minWidth: '24px', width: '24px', height: '26px', padding: 0, flexShrink: 0 },
  list: { maxHeight: '80vh', overflowY: 'auto' },
  analyses: { position: 'relative', display: 'inline-flex' },
  dot: {
    position: 'absolute',
    top: '1px',
    right: '1px',
    width: '8px',
    height: '8px',
    borderRadius: '50%',
    background: 'var(--colorStatusDangerBackground3)',
  },
  id: {
    marginLeft: '8px',
    color: 'var(--colorNeutralForeground3)',
    fontFamily: 'var(--fontFamilyMonospace)',
  },
});

interface WorkspaceEntry {
  name: string;
  icon: ReactElement;
  workspace: Workspace;
  /** Two entries share the workspace of the data. */
  table?: 'data' | 'results';
}

/**
 * The order is that of the buttons. The names also serve as React keys and to pick the entries for
 * data analysis below, so an entry renamed here must be renamed there too.
 */
const ENTRIES: WorkspaceEntry[] = [
  { name: 'Model', icon: <OrganizationRegular />, workspace: 'model' },
  { name: 'Network', icon: <FlowchartRegular />, workspace: 'network' },
  { name: 'Data', icon: <TableRegular />, workspace: 'data', table: 'data' },
  { name: 'Results', icon: <DataBarVerticalRegular />, workspace: 'data', table: 'results' },
  { name: 'Analyses', icon: <DataTrendingRegular />, workspace: 'analyses' },
  { name: 'Elicitation', icon: <PersonVoiceRegular />, workspace: 'elicitation' },
];

/** In a data analysis. */
const ANALYSE_ENTRIES = ['Analyses', 'Data', 'Results'].map(
  (name) => ENTRIES.find((entry) => entry.name === name)!,
);

/** Leads to the workspaces. Compact, it shows their pictures only. */
export function WorkspaceSwitch({ compact }: { compact: boolean }) {
  const mode = useShownMode();
  const entries = mode === 'analyse' ? ANALYSE_ENTRIES : ENTRIES;
  const offered = entries.filter(
    ({ workspace }) => CENTRE[workspace] && !(workspace === 'elicitation' && mode === 'use'),
  );
  // The cases have one place: here where data has no centre, otherwise by the Data button.
  return (
    <>
      {offered.map((entry) => (
        <WorkspaceButton key={entry.name} entry={entry} compact={compact} />
      ))}
      {!CENTRE.data && <EmbeddedCases />}
    </>
  );
}

function WorkspaceButton({ entry, compact }: { entry: WorkspaceEntry; compact: boolean }) {
  const styles = useStyles();
  const { name, icon, workspace, table } = entry;
  const shown = useShownWorkspace();
  const dataTableMode = useModelStore((state) => state.dataTableMode);
  // Data and Results both lie in the workspace 'data', so the table mode decides between them: at
  // 'results' only Results is marked. Entries without a table go by the workspace alone.
  const isShown = shown === workspace && (!table || table === dataTableMode);
  const button = { icon, label: name, shown: isShown, labelled: !compact };
  if (workspace === 'analyses') return <AnalysesButton {...button} />;
  const tip = workspace === 'elicitation' ? <ElicitationTip /> : name;
  // event.detail counts the clicks: 1 or more by mouse, 0 for Enter or Space, and then the focus
  // stays on the button.
  const open = (event: MouseEvent) => {
    show(entry);
    // Whoever came by key may go on to the next button.
    if (event.detail && (workspace === 'network' || workspace === 'model')) focusCanvas();
  };
  const leading = <NavigationButton {...button} tip={tip} onClick={open} />;
  if (workspace === 'network')
    return (
      <span className={mergeClasses(styles.joined, isShown && styles.shown)}>
        {leading}
        <NetworkMenu />
      </span>
    );
  return (
    <>
      {leading}
      {table === 'data' && <EmbeddedCases />}
    </>
  );
}

/**
 * The model has an action of its own and is done with it. For the data the table is chosen first,
 * so that it is already right when the workspace changes.
 */
function show({ workspace, table }: WorkspaceEntry) {
  const { showModelView, setWorkspace, setDataTableMode } = useModelStore.getState();
  if (workspace === 'model') return showModelView();
  if (table) setDataTableMode(table);
  setWorkspace(workspace);
}

/** Pressed again, it leads from an analysis back to their list. */
function AnalysesButton(button: Omit<Parameters<typeof NavigationButton>[0], 'tip'>) {
  const styles = useStyles();
  // The count below is kept by the model's identity, so a change must put a new object into the
  // store for it to be taken again.
  const model = useModelStore((state) => state.model);
  // Once for each change of the model, not for each of the store.
  const stale = useMemo(
    () => (model.analyses ?? []).filter((each) => analysisNeedsRecompute(model, each)).length,
    [model],
  );
  const { setWorkspace, openAnalysePage } = useModelStore.getState();
  // The dot tells its meaning by colour alone; its tooltip gives it a name that can be read out,
  // such as "3 analyses need recompute".
  return (
    <span className={styles.analyses}>
      <NavigationButton
        {...button}
        tip={stale ? `Analyses — ${stale} need recompute` : 'Analyses'}
        onClick={() => (button.shown ? openAnalysePage(null) : setWorkspace('analyses'))}
      />
      {stale > 0 && (
        <AppTooltip
          content={stale === 1 ? '1 analysis needs recompute' : `${stale} analyses need recompute`}
          relationship="label"
        >
          <span role="img" className={styles.dot} />
        </AppTooltip>
      )}
    </span>
  );
}

/** Counted only while the tip shows: it takes all nodes of the model. */
function ElicitationTip() {
  const model = useModelStore((state) => state.model);
  const { signedOff, listed, review } = elicitationProgress(model);
  // Nothing listed leaves the bare name. With 3 signed off of 8 and 2 in review the tip reads
  // "Elicitation — 3 of 8 accepted, 2 to review"; with none in review the last part falls away.
  if (!listed) return 'Elicitation';
  return `Elicitation — ${signedOff} of ${listed} accepted${review ? `, ${review} to review` : ''}`;
}

function EmbeddedCases() {
  // Gives a boolean, so this is drawn again when the first case comes or the last one goes, not at
  // each edit.
  const hasCases = useModelStore(({ model }) => ownCases(model).length > 0);
  return hasCases && FRAME.casesPanel && <FRAME.casesPanel embedded />;
}

function NetworkMenu() {
  const styles = useStyles();
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const { setActiveNetwork, setWorkspace } = useModelStore.getState();
  // The key 'network' in checkedValues must match the name of the radio items, or none would be
  // ticked.
  return (
    <Menu
      surfaceMotion={fadeMotion}
      checkedValues={{ network: [activeNetworkId] }}
      onCheckedValueChange={(_, { checkedItems: [id] }) => {
        // A radio group hands over one id. The network is set before its workspace shows, and the
        // canvas gets the focus last, here after a choice by key as well, unlike at the button
        // beside it.
        setActiveNetwork(id);
        setWorkspace('network');
        focusCanvas();
      }}
    >
      <MenuTrigger disableButtonEnhancement>
        <AppTooltip content="Choose network" relationship="label">
          <Button
            appearance="subtle"
            size="small"
            className={styles.caret}
            icon={<ChevronDownRegular fontSize={12} />}
          />
        </AppTooltip>
      </MenuTrigger>
      <MenuPopover className={styles.list}>
        <NetworkItems />
      </MenuPopover>
    </Menu>
  );
}

/** Apart from the button, which need not follow every change of the model. */
function NetworkItems() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // The value is the id, which setActiveNetwork takes. It is printed beside the name only where
  // the two differ: id 'N1' with the name 'Risk' shows both, with the name 'N1' just one.
  return (
    <MenuList>
      {userNetworks(model).map((network) => (
        <MenuItemRadio
          key={network.id}
          name="network"
          value={network.id}
          aria-label={nameWithId(network)}
          icon={<ColorSwatch color={networkColor(model, network.id)} />}
        >
          {network.name}
          {network.id !== network.name && <span className={styles.id}>{network.id}</span>}
        </MenuItemRadio>
      ))}
    </MenuList>
  );
}
