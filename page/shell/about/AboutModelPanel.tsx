/*
 * Shows the model's description in a narrow pane beside the work or, with poppedOut set, in a
 * separate window. Both forms read the same stores, so they show the same model and differ only in
 * the dock or pop-out button and in how compact the page is. The buttons change flags in the about
 * store, and the components that watch those flags mount or remove the panel.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { DismissRegular, EditRegular, OpenRegular, PanelRightContractRegular } from '@fluentui/react-icons';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { ModelOverviewPage } from './ModelOverviewPage';

/**
 * The title gives way first when the pane is narrow: its minWidth of 0 lets it shrink to an
 * ellipsis. The header does not shrink, and the body scrolls below it.
 */
const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    height: '100%',
    minHeight: 0,
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    flexShrink: 0,
    minHeight: '34px',
    boxSizing: 'border-box',
    padding: '0 6px 0 12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  title: {
    flex: 1,
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontWeight: 600,
  },
  body: { flex: 1, minHeight: 0, padding: '12px', overflow: 'auto' },
});

/** The model's description beside the work, or in a window of its own. */
export function AboutModelPanel({ poppedOut = false }: { poppedOut?: boolean }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const fileName = useModelStore((state) => state.fileName);
  // Build mode decides both ways into editing, the Edit button in the header and the offer on an
  // empty page. Outside it the panel is for reading only.
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  // Changing poppedOut does not move this instance. Its own condition fails and it is removed,
  // while the other place mounts a new one, so state kept in here would be lost.
  const { openAbout, closePanel, setPoppedOut } = useAboutModel.getState();
  // The panel has no editor of its own and hands over to the page that covers the window.
  const edit = () => openAbout(true);
  // Docked, the page is compact and its drawings are 160 high; popped out, they are 200, or 280
  // for more than three networks.
  return (
    <div className={styles.panel}>
      <div className={styles.head}>
        <span className={styles.title}>About this model</span>
        {builds && (
          <AppTooltip
            content="Edit the description (Markdown), with the page beside it"
            relationship="description"
          >
            <Button size="small" appearance="subtle" icon={<EditRegular />} onClick={edit}>
              Edit
            </Button>
          </AppTooltip>
        )}
        {poppedOut ? (
          <IconButton
            name="Dock"
            tip="Dock it beside the canvas again"
            icon={<PanelRightContractRegular />}
            onClick={() => setPoppedOut(false)}
          />
        ) : (
          <IconButton
            name="Pop out"
            tip="Open it in its own window, for a second screen"
            icon={<OpenRegular />}
            onClick={() => setPoppedOut(true)}
          />
        )}
        <IconButton tip="Close" icon={<DismissRegular />} onClick={closePanel} />
      </div>
      <div className={styles.body}>
        <ModelOverviewPage
          text={model.about ?? ''}
          fileName={fileName}
          model={model}
          compact={!poppedOut}
          onWrite={builds ? edit : undefined}
        />
      </div>
    </div>
  );
}
