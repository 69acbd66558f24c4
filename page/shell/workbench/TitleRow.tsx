/*
 * Draws the row at the top of the window: the names of application, file and network, a mark for
 * unsaved changes and, where there is such a dialog, the button for versions. What it tells of the
 * model and its file comes from the model store. The row itself drags the window, so the parts
 * that need the pointer are taken out of the dragging.
 */
import { makeStyles } from '@fluentui/react-components';
import { HistoryRegular } from '@fluentui/react-icons';
import type { CSSProperties } from 'react';
import { useTitlebarInsets } from '../../kit/blocks/titlebarInsets';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { isUnsaved } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { useShownWorkspace } from './shownPlaces';
import { DIALOGS } from './workbenchPanes';

/**
 * Shrinking is weighted by flexShrink: a file name and a network of equal width that lack 21px
 * together lose 1px and 20px. The minWidth of 0 lets the file's block become narrower than its
 * text, so that the names are cut with an ellipsis.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    flexShrink: 0,
    height: 'var(--titlebar-h, 34px)',
    boxSizing: 'border-box',
    background: 'var(--zmTitleRow)',
    color: '#FFFFFF',
    fontSize: '13px',
    lineHeight: '18px',
    whiteSpace: 'nowrap',
  },
  name: { fontWeight: 600 },
  line: { width: '1px', height: '16px', margin: '0 2px', background: 'rgba(255,255,255,.35)' },
  file: { display: 'flex', gap: '5px', minWidth: 0, maxWidth: '42vw' },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' },
  // It gives way before the file's name.
  network: { flexShrink: 20, opacity: 0.86 },
  versions: {
    marginLeft: 'auto',
    color: 'inherit',
    ':hover': { color: 'inherit', background: 'rgba(255,255,255,.16)' },
  },
});

/** Where the page draws the window's title bar itself, the window is moved by this row. */
const MOVES_WINDOW = { WebkitAppRegion: 'drag' } as CSSProperties;
/**
 * Inside a dragging region the pointer moves the window, so what has a tooltip or takes clicks
 * needs this.
 */
const STAYS = { WebkitAppRegion: 'no-drag' } as CSSProperties;

/** The application, the file and the network, at the top of the window. */
export function TitleRow() {
  const styles = useStyles();
  const { left, right } = useTitlebarInsets();
  const fileName = useModelStore((state) => state.fileName) ?? 'Untitled';
  // For a desktop target the tooltip shows the path; otherwise it repeats the file name in full,
  // as the row may cut it.
  const saveTarget = useModelStore((state) => state.saveTarget);
  const dirty = useModelStore(isUnsaved);
  const network = useActiveNetworkName();
  // A right inset gets 16px on top, but without one the padding is 12px: an inset of 138 gives
  // 154, one of 0 gives 12.
  const padding = { paddingLeft: 12 + left, paddingRight: right ? right + 16 : 12 };
  return (
    <header className={styles.row} style={{ ...padding, ...MOVES_WINDOW }}>
      <LogoMark />
      <span className={styles.name}>Zorvik modeller</span>
      <span className={styles.line} />
      <div className={styles.file} style={STAYS}>
        <AppTooltip
          content={saveTarget?.kind === 'desktop' ? saveTarget.path : fileName}
          relationship="description"
        >
          <span className={styles.cut}>{fileName}</span>
        </AppTooltip>
        {dirty && (
          <AppTooltip content="Unsaved changes" relationship="label">
            <span role="img">•</span>
          </AppTooltip>
        )}
        {network && (
          <AppTooltip content={network} relationship="inaccessible">
            <span className={`${styles.cut} ${styles.network}`}>· {network}</span>
          </AppTooltip>
        )}
      </div>
      {DIALOGS.versions && (
        <IconButton
          className={styles.versions}
          style={STAYS}
          icon={<HistoryRegular />}
          name="Version history"
          tip="Version history — saved snapshots of this model"
          onClick={() => useModelStore.getState().setVersionsOpen(true)}
        />
      )}
    </header>
  );
}

/** The name of the network on the canvas; none while another workspace shows. */
export function useActiveNetworkName(): string | undefined {
  const workspace = useShownWorkspace();
  // Looked up before the workspace is tested, because hooks must run in every render. The selector
  // returns the name itself, so other edits of the model cause no redraw here.
  const name = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId)?.name);
  return workspace === 'network' ? name : undefined;
}

function LogoMark() {
  // currentColor takes the white of the row. The circles of radius 4.6 around 6 and 26 stay 1.4
  // inside the box of 32.
  return (
    <svg width={20} height={20} viewBox="0 0 32 32" aria-hidden="true">
      <path d="M6 6H26L6 26H26" fill="none" stroke="currentColor" strokeWidth={4} strokeLinejoin="round" />
      <g fill="currentColor">
        <circle cx={6} cy={6} r={4.6} />
        <circle cx={26} cy={6} r={4.6} />
        <circle cx={6} cy={26} r={4.6} />
        <circle cx={26} cy={26} r={4.6} />
      </g>
    </svg>
  );
}
