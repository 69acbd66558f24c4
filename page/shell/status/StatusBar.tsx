/*
 * Draws the narrow row at the foot of the window from small components that each read the model
 * store for themselves. Engine state, waiting entries, last calculation, messages, model size and
 * open case stand at the left, engine resources and version in the middle, and interface scale and
 * theme at the right. Two of the buttons hold the open state of a window of their own, the run
 * history and the messages, while the scale menu writes straight back to the store. A time
 * measured in this session goes before one saved with the model, and both pass through the same
 * formatter.
 */
import {
  Menu,
  MenuItemRadio,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { engineTitle } from '../../../common/document/engineChoice';
import { counted } from '../../../common/text/countTexts';
import { dateTimeText } from '../../../common/text/dateTexts';
import { RunHistoryDialog } from '../../calculation/history/RunHistoryDialog';
import { useCalculationBusy } from '../../calculation/run/useCalculationBusy';
import { learningNetworks } from '../../engine/constructs/learningNetworks';
import { ENGINE_RUN_LABELS } from '../../engine/records/runRecordTexts';
import { isWriting, subscribeWriting } from '../../files/saveOpenModel';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useLasting } from '../../kit/blocks/useLasting';
import { AppTooltip, TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { networkById } from '../../model/document/modelLookUps';
import { countedNetworks } from '../../model/networks/ownedNetworks';
import {
  markMessagesSeen,
  setOpenMessagesHandler,
  subscribeMessageLog,
  unreadMessageCount,
} from '../../model/notices/messageLog';
import { UI_SCALE_STEPS } from '../../model/storage/appSettings';
import { engineModeOf } from '../../model/store/engineModes';
import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';
import { MessagesWindow } from '../notices/MessagesWindow';
import { EngineResourcesStatus, EngineVersionStatus } from './EngineStatusParts';

/**
 * The 24px of the bar, its line height and each part belong together. A part wraps what doesn't
 * fit and cuts it off below its own height, so a part made higher than one line could show pieces
 * of the next.
 */
const useStyles = makeStyles({
  bar: {
    display: 'grid',
    // What the engine uses gives way before the name of the case.
    gridTemplateColumns: 'minmax(max-content, 1fr) minmax(0, auto) minmax(max-content, 1fr)',
    alignItems: 'center',
    columnGap: '14px',
    flexShrink: 0,
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 10px',
    // A line that leaves its buttons the whole height.
    boxShadow: 'inset 0 1px var(--colorNeutralStroke2)',
    color: 'var(--colorNeutralForeground3)',
    fontSize: '11px',
    lineHeight: '24px',
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  // What finds no room goes to a next line, which isn't seen.
  part: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '14px',
    minWidth: 0,
    height: '24px',
    overflow: 'hidden',
  },
  case: { maxWidth: '200px', overflow: 'hidden', textOverflow: 'ellipsis' },
  right: { justifyContent: 'flex-end' },
  state: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  dot: { width: '8px', height: '8px', borderRadius: '50%' },
  button: {
    margin: '0 -3px',
    padding: '0 3px',
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    cursor: 'pointer',
    ':hover': { color: 'var(--colorNeutralForeground1)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
});

/** The lowest row: what the engine does and what is open. */
export function StatusBar() {
  const styles = useStyles();
  // These three fields are all that the bar itself listens to. Faster changes, such as calculation
  // times or unread messages, are read in the small components, so they don't render the whole row
  // again.
  const caseId = useModelStore((state) => state.activeCaseId);
  const shell = useModelStore((state) => state.shell);
  const theme = useModelStore((state) => state.theme);
  return (
    <footer className={styles.bar}>
      <div className={styles.part}>
        <EngineState />
        <WaitingEntries />
        <LastCalculation />
        <MessagesButton />
        <ModelSize />
        {caseId && (
          <TipOnDemand content={caseId}>
            <span className={styles.case}>Case: {caseId}</span>
          </TipOnDemand>
        )}
      </div>
      <div className={styles.part}>
        <EngineResourcesStatus />
        <EngineVersionStatus />
      </div>
      <div className={mergeClasses(styles.part, styles.right)}>
        <ScaleMenu />
        <span>
          {shell === 'ribbon' ? 'Ribbon' : 'Workbench'} · {theme}
        </span>
      </div>
    </footer>
  );
}

/**
 * The keys are the results of the choice in EngineState, so a new state needs an entry here and a
 * place in that order.
 */
const STATES = {
  calculating: { text: 'Calculating…', color: 'var(--colorBrandBackground)' },
  saving: { text: 'Saving…', color: 'var(--colorBrandBackground)' },
  down: { text: 'Engine unavailable', color: 'var(--colorStatusDangerBackground3)' },
  ready: { text: 'Ready', color: 'var(--colorStatusSuccessBackground3)' },
};

function EngineState() {
  const styles = useStyles();
  const calculating = useLasting(useCalculationBusy());
  const saving = useLasting(useSyncExternalStore(subscribeWriting, isWriting));
  const isDown = useModelStore((state) => state.engineStatus === 'down');
  // The first that holds wins: calculating, then saving, then down. With the engine down while a
  // file is being written, the text is "Saving…", and "Engine unavailable" follows once that is
  // over.
  const { text, color } = STATES[calculating ? 'calculating' : saving ? 'saving' : isDown ? 'down' : 'ready'];
  return (
    <span className={styles.state} role="status">
      <span className={styles.dot} style={{ background: color }} />
      {text}
    </span>
  );
}

/** Their fields may show the old text until then. */
function WaitingEntries() {
  // The selector answers with a boolean, so a second or third waiting entry causes no new render;
  // only the change between none and some does.
  const isWaiting = useModelStore((state) => state.waitingEntries.length > 0);
  return (
    isWaiting && (
      <AppTooltip
        content="The calculation keeps the model as it is. What you type meanwhile comes into the model as soon as it has ended."
        relationship="description"
      >
        <span>What you typed follows</span>
      </AppTooltip>
    )
  );
}

/** The number of warnings and errors since the messages were looked at last, and the window with all of them. */
function MessagesButton() {
  const styles = useStyles();
  // The message log lives outside the model store, so it is read by its own pair of subscribe and
  // snapshot functions.
  const unread = useSyncExternalStore(subscribeMessageLog, unreadMessageCount);
  const [isOpen, setOpen] = useState(false);
  // Closing marks the messages as seen just as opening does. One that arrives while the window is
  // open would otherwise be counted as unread after it has been closed.
  const show = useCallback((open: boolean) => {
    setOpen(open);
    markMessagesSeen();
  }, []);
  // Lets code elsewhere open the window through the message log. As show keeps its identity, the
  // handler is set once on mounting, and it is taken back on unmounting so that no call reaches a
  // component that is gone.
  useEffect(() => {
    setOpenMessagesHandler(() => show(true));
    return () => setOpenMessagesHandler(null);
  }, [show]);
  return (
    <>
      <AppTooltip
        content="Every notice this session: its time, where it came from and its full text."
        relationship="description"
      >
        <button type="button" className={styles.button} onClick={() => show(true)}>
          Messages{unread > 0 && ` · ${unread}`}
        </button>
      </AppTooltip>
      <MessagesWindow open={isOpen} onClose={() => show(false)} />
    </>
  );
}

/** How long the last calculation took, and the history with all of them. */
function LastCalculation() {
  const styles = useStyles();
  const shown = useLastCalculation();
  // While this holds, the button is hidden but still takes its room. The dialog stands outside
  // that condition, so a history that is open stays open when a calculation starts.
  const calculating = useLasting(useCalculationBusy());
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      {shown && (
        <AppTooltip
          content={<MultilineText text={`${shown.tip}Click for the run history: ${HISTORY}.`} />}
          relationship="description"
        >
          <button
            type="button"
            className={styles.button}
            // It keeps its place, so that the bar doesn't jump with every calculation.
            style={calculating ? { visibility: 'hidden' } : undefined}
            onClick={() => setOpen(true)}
          >
            {shown.text}
          </button>
        </AppTooltip>
      )}
      <RunHistoryDialog open={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

/**
 * Completes the sentence "Click for the run history: …" in the tooltip, hence the small first
 * letter and no full stop.
 */
const HISTORY = "every calculation's time, CPU time, memory and machine, saved with the model";

/** Of this session, or else of those saved with the model. */
function useLastCalculation(): { text: string; tip: string } | null {
  // Times are kept for each engine mode. After a switch to a mode without a time in this session,
  // ms is undefined and the saved run is shown instead.
  const mode = useModelStore(({ model, particle }) => engineModeOf(model, particle));
  const ms = useModelStore(({ engineCalcMs }) => engineCalcMs[mode]);
  const phases = useModelStore((state) => state.lastCalcPhases);
  const lastRun = useModelStore(({ model }) => model.runHistory?.at(-1));
  const label = engineTitle(mode);
  // Compared with undefined and not by truth, so that a calculation measured as 0 ms still counts
  // as one.
  if (ms !== undefined) {
    // The empty object only lets the destructuring pass when there are no phases; the line that
    // uses these values is then left out.
    const { engineMs, applyMs, refreshMs } = phases ?? {};
    const parts = phases
      ? `Last run — engine ${formatMilliseconds(engineMs)} · apply ${formatMilliseconds(applyMs)} · UI refresh ${formatMilliseconds(refreshMs)}\n`
      : '';
    return {
      text: `Calc (${label}): ${formatMilliseconds(ms)}`,
      tip: `Engine time of the last ${label} calculation — the engine only, excluding applying results and the UI refresh. Switching engine (DD / TRAVEX / TRAVEX+) shows the time measured under that engine.\n${parts}`,
    };
  }
  // Without a history, with an empty one or with a last entry that has no time, there is nothing
  // to show, and the caller leaves out the button.
  if (lastRun?.ms === undefined) return null;
  // An entry that names no engine is labelled as 'dd'.
  return {
    text: `Last run (${ENGINE_RUN_LABELS[lastRun.engine ?? 'dd']}): ${formatMilliseconds(lastRun.ms)}`,
    tip: `The last calculation saved with this model (${dateTimeText(lastRun.at)}). `,
  };
}

/**
 * A missing time counts as 0 and gives "0 ms", which lets callers pass phases that were not
 * measured.
 */
export function formatMilliseconds(ms = 0): string {
  // The rounded value decides, so 999.7 doesn't become "1000 ms" but goes on to the next line and
  // gives "1.00 s".
  if (Math.round(ms) < 1000) return `${Math.round(ms)} ms`;
  // Two decimals below 9995 ms and one from there on, which keeps three digits around ten seconds:
  // 9994 gives "9.99 s" and 9995 gives "10.0 s".
  return `${(ms / 1000).toFixed(ms < 9995 ? 2 : 1)} s`;
}

function ModelSize() {
  // The mode comes from the stored usage mode and the model together, so opening another model can
  // change which count is shown.
  const mode = useModelStore(({ usageMode, model }) => usageModeOf(usageMode, model));
  return mode === 'analyse' ? <AnalysisCount /> : <NetworkSize />;
}

/** As many as their list counts. */
function AnalysisCount() {
  const count = useModelStore(({ model }) => learningNetworks(model).length + (model.analyses?.length ?? 0));
  return (
    <span>
      {count} {count === 1 ? 'analysis' : 'analyses'}
    </span>
  );
}

function NetworkSize() {
  // When the active id finds no network the answer is undefined, which is shown as 0 nodes.
  // Selecting the number and not the array avoids a render when nodes change but their count
  // doesn't.
  const nodes = useModelStore(
    ({ model, activeNetworkId }) => networkById(model, activeNetworkId)?.nodes.length,
  );
  const networks = useModelStore(({ model }) => countedNetworks(model).length);
  return (
    <>
      <span>{counted(nodes ?? 0, 'node')}</span>
      <span>{counted(networks, 'network')}</span>
    </>
  );
}

function ScaleMenu() {
  const styles = useStyles();
  const scale = useModelStore((state) => state.uiScale);
  // The scale is compared with a small tolerance, since a computed fraction may miss its step by a
  // rounding error. The step itself then becomes the checked value, because its string must equal
  // that of a menu item. A scale between two steps checks no item, but the button still shows its
  // percentage.
  const shown = UI_SCALE_STEPS.find((step) => Math.abs(step - scale) < 1e-6);
  // Rounding hides the remains of floating-point products: 100 * 1.1 is slightly more than 110 and
  // gives "110%".
  const percent = (value: number) => `${Math.round(100 * value)}%`;
  return (
    <Menu
      positioning="above-end"
      surfaceMotion={fadeMotion}
      checkedValues={{ scale: shown ? [String(shown)] : [] }}
      onCheckedValueChange={(_, { checkedItems: [step] }) =>
        useModelStore.getState().setUiScale(Number(step))
      }
    >
      <MenuTrigger disableButtonEnhancement>
        <AppTooltip
          content="Interface scale — size the whole interface (Ctrl +, Ctrl −, Ctrl 0). Separate from the diagram's zoom."
          relationship="description"
        >
          <button type="button" className={styles.button} aria-label={`Interface scale: ${percent(scale)}`}>
            {percent(scale)}
          </button>
        </AppTooltip>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {UI_SCALE_STEPS.map((step) => (
            <MenuItemRadio key={step} name="scale" value={String(step)}>
              {percent(step)}
              {step === 1 && ' (default)'}
            </MenuItemRadio>
          ))}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
