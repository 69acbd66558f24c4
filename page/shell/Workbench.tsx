/*
 * Draws the frame around the open model's views and runs the effects that belong to the window as
 * a whole. The shell takes its rows from FRAME and its main view from CENTRE, looked up by the
 * shown workspace, while mode and workspace together decide which side panes stand around it. Most
 * hooks the shell calls give nothing back to it: they listen to the stores and pass changes on to
 * the pane layout, the description panel, the document title and the message log.
 */
import { makeStyles } from '@fluentui/react-components';
import { ReactFlowProvider } from '@xyflow/react';
import { useEffect } from 'react';
import { useCloseGuard } from '../files/closeGuard';
import { FOCUS_HOME } from '../kit/blocks/useFocusReturn';
import { setMessageLogModel } from '../model/notices/messageLog';
import { isUnsaved } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import { useAboutModel } from '../model/views/aboutModelStore';
import { useWorkCovered } from '../widgets/useWorkCovered';
import { AboutModelPanel } from './about/AboutModelPanel';
import { NotificationHost } from './notices/NotificationHost';
import { DialogHosts } from './workbench/DialogHosts';
import { useModeRules } from './workbench/modeRules';
import { NavigationRow } from './workbench/NavigationRow';
import { PaneRow, type SidePaneContent } from './workbench/PaneRow';
import { LAYOUT_KEYS, usePaneLayout } from './workbench/paneLayout';
import { GuardedView, LeftPane, RightPane } from './workbench/SidePanes';
import { useShellKeys } from './workbench/shellKeys';
import { useShownMode, useShownWorkspace } from './workbench/shownPlaces';
import { TitleRow, useActiveNetworkName } from './workbench/TitleRow';
import { useRoomForAssistant } from './workbench/useRoomForAssistant';
import { CENTRE, FRAME, INSPECTOR } from './workbench/workbenchPanes';

const useStyles = makeStyles({
  shell: {
    display: 'flex',
    flexDirection: 'column',
    height: '100%',
    overflow: 'hidden',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  body: { position: 'relative', display: 'flex', flex: 1, minHeight: 0, outline: 'none' },
});

/** All canvases share one context. */
export function WorkbenchRoot() {
  return (
    <ReactFlowProvider>
      <WorkbenchShell />
    </ReactFlowProvider>
  );
}

/** The frame around every view of the open model. */
function WorkbenchShell() {
  const styles = useStyles();
  // Only the shell goes inert while something covers the work. Notifications and dialogs are drawn
  // as its siblings, so they still take clicks and keys.
  const isCovered = useWorkCovered();
  useShellKeys();
  useCloseGuard();
  useModeRules();
  usePanelRequests();
  useRoomForAssistant();
  useModelNames();
  useStoryOfModel();
  return (
    <>
      <div className={styles.shell} inert={isCovered}>
        <TitleRow />
        <CommandBar />
        <NavigationRow />
        {FRAME.banners.map((View, i) => (
          <View key={i} />
        ))}
        <div className={styles.body} {...FOCUS_HOME}>
          <Panes />
          {FRAME.beside.map((pane) => (
            <GuardedView key={pane.label} {...pane} />
          ))}
        </div>
        {FRAME.statusBar && <FRAME.statusBar />}
      </div>
      <NotificationHost />
      <DialogHosts />
    </>
  );
}

function CommandBar() {
  // In 'use' mode the bar is told whether CENTRE has a data view at all, which says nothing about
  // data in the model. In 'analyse' mode the command surface is limited to the Data tab; in other
  // modes undefined sets no limit.
  const mode = useShownMode();
  if (mode === 'use') return FRAME.useModeBar && <FRAME.useModeBar hasData={!!CENTRE.data} />;
  return FRAME.commandSurface && <FRAME.commandSurface only={mode === 'analyse' ? ['Data'] : undefined} />;
}

function Panes() {
  const isAnalysis = useShownMode() === 'analyse';
  const workspace = useShownWorkspace();
  // The pop-out window tests panel && poppedOut, so the two conditions exclude each other and the
  // panel is drawn in one place at a time.
  const showsAbout = useAboutModel(({ panel, poppedOut }) => panel && !poppedOut);
  const isOnCanvas = workspace === 'network' || workspace === 'model';
  const sides: SidePaneContent[] = [];
  if (!isAnalysis) sides.push({ side: 'left', name: 'Navigation', children: <LeftPane /> });
  if (showsAbout) sides.push({ side: 'about', name: 'About this model', children: <AboutModelPanel /> });
  // The inspector needs a network or model canvas beside it. In the data workspace, for example,
  // this pane is left out even outside analysis.
  if (INSPECTOR && isOnCanvas && !isAnalysis)
    sides.push({ side: 'right', name: 'Properties', children: <RightPane /> });
  // The key mounts a new GuardedView for each workspace, so nothing held by the last one carries
  // over. A workspace that can be shown needs its entry in CENTRE, as the assertion skips the
  // check.
  return (
    <PaneRow layoutKey={LAYOUT_KEYS[workspace]} sides={sides}>
      <GuardedView key={workspace} {...CENTRE[workspace]!} />
    </PaneRow>
  );
}

/** Other views open and close the side panes through the store. */
function usePanelRequests() {
  const request = useModelStore((state) => state.panelRequest);
  // The effect depends on the request object, not its contents. Asking for the same side again,
  // after the user closed it, takes a new object.
  useEffect(() => {
    if (request) usePaneLayout.getState().setOpen(request.side, request.open);
  }, [request]);
}

/** The description goes with its model: beside the next one, or over it, it would be another, or none. */
function useStoryOfModel() {
  const { closeAbout, closePanel } = useAboutModel.getState();
  useEffect(
    () =>
      useModelStore.subscribe(({ opening }, before) => {
        // The subscription hears every store change, so this lets through only a change of
        // opening. Nothing is closed on mounting.
        if (opening === before.opening) return;
        closeAbout();
        closePanel();
      }),
    [closeAbout, closePanel],
  );
}

/** The window's title and the message log follow the model. */
function useModelNames() {
  const fileName = useModelStore((state) => state.fileName);
  const dirty = useModelStore(isUnsaved);
  const network = useActiveNetworkName();
  useEffect(() => setMessageLogModel(fileName ?? ''), [fileName]);
  useEffect(() => {
    // An unsaved 'a.cmpx' with network 'Main' gives '• a.cmpx · Main', then the application's
    // name. Without a file name this string is dropped and the name stands alone.
    const file = `${dirty ? '• ' : ''}${fileName}${network ? ` · ${network}` : ''}`;
    document.title = fileName ? `${file} — Zorvik modeller` : 'Zorvik modeller';
  }, [fileName, dirty, network]);
}
