/*
 * Draws the card with the ways to begin: a grid of buttons from a constant table, the recent
 * models, and a close button that goes on with an empty model. The actions belong to the model
 * store, the file functions and the library, and the screen keeps no state of its own about
 * whether it shows. For the keyboard, the first button takes the focus whenever no application
 * dialog is open, and a listener on the window answers Escape and Ctrl+O.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  AddSquareRegular,
  BeakerAddRegular,
  BeakerRegular,
  BookStarRegular,
  DismissRegular,
  DocumentTableRegular,
  type FluentIcon,
  FolderOpenRegular,
  LibraryRegular,
} from '@fluentui/react-icons';
import { Fragment, useEffect, useRef } from 'react';
import { openAndAdoptAnalysis, openAndAdoptModel, openRecent } from '../../files/fileActions';
import { openDataFile } from '../../files/openDataFile';
import { useFocusReturn } from '../../kit/blocks/useFocusReturn';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { openLibrary, useLibraryBrowser } from '../../model/views/libraryBrowserStore';
import { keyCombination } from '../../widgets/commands/keyCombination';
import { appLogo } from './appLogo';
import { RecentModelsList } from './RecentModelsList';

const useStyles = makeStyles({
  veil: {
    position: 'fixed',
    inset: 0,
    zIndex: 1500,
    display: 'grid',
    placeItems: 'center',
    overflow: 'auto',
    padding: '16px 0',
    boxSizing: 'border-box',
    background: 'var(--zmVeil)',
  },
  card: {
    width: 'min(560px, 92%)',
    boxSizing: 'border-box',
    padding: '24px 24px 16px',
    borderRadius: '12px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    boxShadow: 'var(--shadow64)',
  },
  header: { display: 'flex', alignItems: 'center', gap: '14px', marginBottom: '18px' },
  titles: { flex: 1, minWidth: 0 },
  title: { margin: 0, fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  subtitle: { fontSize: '13px', lineHeight: '18px', color: 'var(--colorNeutralForeground3)' },
  grid: {
    display: 'grid',
    gridTemplateColumns: '124px 1fr 1fr',
    gap: '8px',
    alignItems: 'center',
    marginBottom: '18px',
  },
  label: { fontSize: '12px', color: 'var(--colorNeutralForeground3)' },
  button: {
    justifyContent: 'flex-start',
    gap: '8px',
    height: '40px',
    borderRadius: '6px',
    padding: '0 12px',
    fontSize: '13px',
    fontWeight: 600,
  },
  wide: { gridColumn: 'span 2', height: '48px', textAlign: 'left' },
  note: {
    display: 'block',
    fontSize: '11px',
    lineHeight: '15px',
    fontWeight: 400,
    color: 'var(--colorNeutralForeground3)',
  },
});

/** Larger than in other buttons. */
const ICON = { width: 20, height: 20, fontSize: 20 };

interface StartRow {
  label: string;
  buttons: StartButton[];
}

interface StartButton {
  label: string;
  /** A second line; the button then fills the row. */
  note?: string;
  tip: string;
  icon: FluentIcon;
  /**
   * The click handler drops whatever this returns, so an action may be asynchronous, but nothing
   * here waits for it or shows its failure.
   */
  run(): unknown;
}

/**
 * The grid has three columns, one for the label and two for buttons. So a row needs either two
 * plain buttons or a single one with a note, which spans both columns; any other number would push
 * the labels that follow out of the first column. Labels also serve as React keys: they must
 * differ between the rows, and between the buttons within a row. The first button of the first row
 * gets the primary look and the focus, so reordering the table moves both.
 */
const ROWS: StartRow[] = [
  {
    label: 'Build a model',
    buttons: [
      {
        label: 'New model',
        tip: 'Build a model network by network, node by node.',
        icon: AddSquareRegular,
        run: () => useModelStore.getState().startNewModel(),
      },
      {
        label: 'Open model',
        tip: 'Open a model file. It opens the way it was saved: in Build, or in Analyse for a data analysis. A Hugin, GeNIe, Netica, BIF or XMLBIF file opens as a new Zorvik model.',
        icon: FolderOpenRegular,
        run: openAndAdoptModel,
      },
    ],
  },
  {
    label: 'Analyse data',
    buttons: [
      {
        label: 'New data analysis',
        tip: 'Analyse data: estimate proportions, rates and averages, fit distributions, regressions, time series and experiments, test hypotheses and compare models - without building networks.',
        icon: BeakerAddRegular,
        // The same store action as for “New model”; only the mode passed to it differs.
        run: () => useModelStore.getState().startNewModel('analyse'),
      },
      {
        label: 'Open data analysis',
        tip: 'Open a file in Analyse: its analyses, data sets and results, whatever mode it was saved in. Networks built by hand are listed to open in Build.',
        icon: BeakerRegular,
        run: openAndAdoptAnalysis,
      },
    ],
  },
  {
    label: 'Start from your data',
    buttons: [
      {
        label: 'Open data file',
        tip: 'Open a data file: CSV or tab-separated with a header row (also compressed, .gz), Parquet, a .zip of them, or a saved particle set (.qups). Each becomes a data set of a new analysis, and you choose what to fit to it.',
        icon: DocumentTableRegular,
        run: openDataFile,
      },
      {
        label: 'My Library',
        tip: 'Your own models and data sets, kept in the library with their titles, descriptions and pictures: open one, or add the model open now.',
        icon: BookStarRegular,
        run: () => openLibrary('user'),
      },
    ],
  },
  {
    label: 'Learn from examples',
    buttons: [
      {
        label: 'Model and Data Library',
        note: 'Case studies, worked models and data sets with their stories',
        tip: 'Data sets with their stories, case studies and examples: open one, or start an analysis from a data set.',
        icon: LibraryRegular,
        run: () => openLibrary(),
      },
    ],
  },
];

/** Over the workbench, until the user has chosen what to work on. */
export function StartScreen() {
  const styles = useStyles();
  // While the library is open, the whole screen is inert: it takes no clicks, and Tab can't reach
  // the buttons underneath. This doesn't silence the key listener, which sits on the window and
  // makes checks of its own.
  const isCovered = useLibraryBrowser((state) => state.open);
  useStartKeys();
  useFocusReturn();
  return (
    <main className={styles.veil} aria-label="Start" inert={isCovered}>
      <div className={styles.card}>
        <div className={styles.header}>
          <img src={appLogo} alt="" width={34} height={34} />
          <div className={styles.titles}>
            <h1 className={styles.title}>Zorvik modeller</h1>
            <div className={styles.subtitle}>
              Build a model or analyse data: start something new, or open a file.
            </div>
          </div>
          <IconButton
            icon={<DismissRegular />}
            name="Close"
            tip="Close and go to the app with an empty model (Esc)"
            onClick={startEmptyModel}
          />
        </div>
        <div className={styles.grid}>
          {ROWS.map(({ label, buttons }) => (
            <Fragment key={label}>
              <span className={styles.label}>{label}</span>
              {buttons.map((button) => (
                <StartScreenButton key={button.label} {...button} isFirst={button === ROWS[0].buttons[0]} />
              ))}
            </Fragment>
          ))}
        </div>
        <RecentModelsList onOpen={openRecent} />
      </div>
    </main>
  );
}

function StartScreenButton({
  label,
  note,
  tip,
  icon: Icon,
  run,
  isFirst,
}: StartButton & { isFirst: boolean }) {
  const styles = useStyles();
  // Hooks can't be called conditionally, so each button has this ref, but only the first attaches
  // it to its element. In the others it stays null, and the effect finds nothing to focus.
  const first = useFocusWhileFree();
  // The click calls run without arguments, so the mouse event never reaches functions such as
  // openDataFile that stand in the table unwrapped.
  return (
    <AppTooltip content={tip} relationship="description">
      <Button
        appearance={isFirst ? 'primary' : 'outline'}
        className={mergeClasses(styles.button, note && styles.wide)}
        icon={{
          children: <Icon />,
          style: isFirst ? ICON : { ...ICON, color: 'var(--colorBrandForeground1)' },
        }}
        ref={isFirst ? first : undefined}
        onClick={() => run()}
      >
        {note ? (
          <span>
            {label}
            <span className={styles.note}>{note}</span>
          </span>
        ) : (
          label
        )}
      </Button>
    </AppTooltip>
  );
}

/** Enter starts a new model, also after a question that lay over the start screen. */
function useFocusWhileFree() {
  const button = useRef<HTMLButtonElement>(null);
  const isFree = useModelStore((state) => !state.appDialog);
  // Runs after mounting and whenever isFree changes. A dialog that opens turns it false and
  // nothing happens; when the dialog closes it turns true again, and the focus comes back to the
  // button.
  useEffect(() => {
    if (isFree) button.current?.focus();
  }, [isFree]);
  return button;
}

/**
 * Shared by the close button and Escape. If newModel returns a falsy result, the mode stays as it
 * was.
 */
function startEmptyModel() {
  const { newModel, setAppMode } = useModelStore.getState();
  // In Use mode nothing could be added to it.
  if (newModel()) setAppMode('build');
}

/** Escape leads to an empty model, and the key of "Open model" does here what it does elsewhere. */
function useStartKeys() {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Read at each key press: the effect runs only once, so a value taken outside the handler
      // would remain that of the first render.
      const { fileBackstageOpen } = useModelStore.getState();
      // A lookup by the pressed combination. Any key but these two finds no entry, so action is
      // undefined and the handler returns below.
      const action = { Escape: startEmptyModel, 'Ctrl+O': openAndAdoptModel }[keyCombination(event)];
      if (!action || event.defaultPrevented || fileBackstageOpen) return;
      // A dialog in the page keeps its own Escape. It is found by its role, so this also covers
      // dialogs that the store's fields don't tell of.
      if (document.querySelector('[role="dialog"], [role="alertdialog"]')) return;
      // Reached only when an action will follow, so other keys keep their usual effect. For Ctrl+O
      // it holds back the browser's own file picker.
      event.preventDefault();
      action();
    };
    // The capture phase lets this run before the handlers of elements inside the page. The removal
    // has to name the same function and the same capture setting, or the listener would outlive
    // the screen.
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, []);
}
