/*
 * Covers the window with a page that lists file commands on the left and facts about the model and
 * recent models on the right. Whether it is shown is a store flag: Back, Escape, a chosen command
 * and a successfully opened recent model all clear it through the same close function. Commands
 * are looked up by id in the shared command list, so label, icon and enabled state come from
 * there, and this code decides just their choice and order.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ArrowLeftRegular } from '@fluentui/react-icons';
import { useEffect, useRef } from 'react';
import { useCommands } from '../../commands/useCommands';
import { mayReplaceModel, openRecent } from '../../files/fileActions';
import { useTitlebarInsets } from '../../kit/blocks/titlebarInsets';
import { useFocusInside } from '../../kit/blocks/useFocusInside';
import { isUnsaved } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from '../../widgets/commands/command';
import { appLogo } from '../root/appLogo';
import { RecentModelsList } from '../root/RecentModelsList';

/**
 * The order here is the order of the buttons on the page.
 */
const FILE_BACKSTAGE_COMMANDS = [
  'file.new',
  'file.newAnalysis',
  'file.open',
  'file.openAnalysis',
  'file.openData',
  'file.save',
  'file.saveAs',
  'file.exampleLibrary',
  'file.yourLibrary',
  'file.versions',
  'model.settings',
  'file.settings',
  'file.close',
  'file.exit',
];

const useStyles = makeStyles({
  page: {
    position: 'fixed',
    inset: 0,
    zIndex: 1400,
    display: 'flex',
    flexDirection: 'column',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontSize: '13px',
    lineHeight: '18px',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    paddingBlock: '16px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  home: { fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  line: { width: '1px', height: '20px', margin: '0 4px', background: 'var(--colorNeutralStroke1)' },
  file: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  body: { display: 'flex', flex: 1, minHeight: 0 },
  commands: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    width: '260px',
    flexShrink: 0,
    boxSizing: 'border-box',
    padding: '12px 10px',
    overflow: 'auto',
    background: 'var(--colorBrandBackground2)',
  },
  command: { justifyContent: 'flex-start', flexShrink: 0, height: '32px', fontWeight: 400 },
  disabled: { opacity: 0.4 },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  info: { flex: 1, minWidth: 0, padding: '20px 32px', overflow: 'auto' },
  column: { maxWidth: '640px' },
  title: { margin: '0 0 10px', fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  facts: {
    display: 'grid',
    gridTemplateColumns: '140px 1fr',
    rowGap: '4px',
    margin: '0 0 20px',
    '& dt': { color: 'var(--colorNeutralForeground3)' },
    '& dd': { margin: 0, overflowWrap: 'anywhere' },
  },
});

/** The page "Home" over the whole workbench: the file, what can be done with it, and the models opened last. */
export function FileBackstage() {
  const styles = useStyles();
  // The insets are added to the head's own 16px on each side, so a left inset of 70 gives 86px.
  const { left, right } = useTitlebarInsets();
  const fileName = useModelStore((state) => state.fileName) ?? 'Untitled (unsaved)';
  const dirty = useModelStore(isUnsaved);
  const commands = useCommands();
  // For an id that is not found, flatMap flattens the empty array away, which drops the entry
  // without a separate filter.
  const listed = FILE_BACKSTAGE_COMMANDS.flatMap((id) => commands.find((each) => each.id === id) ?? []);
  const back = useRef<HTMLButtonElement>(null);
  useFocusInside(back);
  useCloseOnEscape();
  return (
    <main className={styles.page} aria-label="Home">
      <div className={styles.head} style={{ paddingLeft: 16 + left, paddingRight: 16 + right }}>
        <Button ref={back} appearance="subtle" icon={<ArrowLeftRegular />} onClick={close}>
          Back
        </Button>
        <img src={appLogo} alt="" width={22} height={22} />
        <span className={styles.home}>Home</span>
        <span className={styles.line} />
        <span className={styles.file}>
          {fileName}
          {dirty && ' •'}
        </span>
      </div>
      <div className={styles.body}>
        <nav className={styles.commands} aria-label="File">
          {listed.map((command) => (
            <BackstageCommand key={command.id} command={command} />
          ))}
        </nav>
        <div className={styles.info}>
          <div className={styles.column}>
            <h2 className={styles.title}>Info</h2>
            <FileFacts fileName={fileName} dirty={dirty} />
            <RecentModelsList onOpen={openOverChanges} recentCount={20} fontSize={13.5} />
          </div>
        </div>
      </div>
    </main>
  );
}

/**
 * Reads the store at the time of the call, so it needs no hook and can serve event handlers and
 * async code outside the components.
 */
const close = () => useModelStore.getState().setFileBackstageOpen(false);

/**
 * Two steps can stop this: the question about replacing the model, and the opening itself. In both
 * cases the page stays open, so another entry can be chosen.
 */
async function openOverChanges(entry: Parameters<typeof openRecent>[0]) {
  const mayOpen = await mayReplaceModel('Discard them and open the recent model?', 'Discard & open');
  if (mayOpen && (await openRecent(entry))) close();
}

function BackstageCommand({ command }: { command: Command }) {
  const styles = useStyles();
  // Icon gets a capital because JSX takes a lowercase tag for an HTML element. A command without
  // an enabled value counts as usable, since just an explicit false disables it. The label loses a
  // closing ellipsis: 'Open…' reads 'Open'.
  const { icon: Icon, label, enabled, danger, run } = command;
  return (
    <Button
      appearance="subtle"
      className={mergeClasses(styles.command, danger && styles.danger, enabled === false && styles.disabled)}
      icon={<Icon />}
      disabled={enabled === false}
      onClick={() => {
        // Closing comes first, so the command starts with the backstage flag already cleared.
        close();
        run();
      }}
    >
      {label.replace(/…$/, '')}
    </Button>
  );
}

function FileFacts({ fileName, dirty }: { fileName: string; dirty: boolean }) {
  const styles = useStyles();
  const { networks, dataSets } = useModelStore((state) => state.model);
  // The property names are both the visible labels and the React keys. Two networks with 3 and 5
  // nodes give Nodes 8; without networks the sum stays at its starting 0.
  const facts = {
    File: fileName,
    Networks: networks.length,
    Nodes: networks.reduce((sum, { nodes }) => sum + nodes.length, 0),
    Cases: dataSets.length,
    'Unsaved changes': dirty ? 'Yes' : 'No',
  };
  return (
    <dl className={styles.facts}>
      {Object.entries(facts).flatMap(([label, value]) => [
        <dt key={label}>{label}</dt>,
        <dd key={`${label} value`}>{value}</dd>,
      ])}
    </dl>
  );
}

/**
 * Listens on the window, so the key works wherever the focus lies, unless another handler stops
 * the event before.
 */
function useCloseOnEscape() {
  useEffect(() => {
    // The dialog is read from the store at each key press. The listener is registered once,
    // because of the empty dependency list, and would otherwise keep an old value.
    const onKeyDown = (event: KeyboardEvent) => {
      // A question above it takes the key first.
      if (event.key === 'Escape' && !useModelStore.getState().appDialog) close();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
