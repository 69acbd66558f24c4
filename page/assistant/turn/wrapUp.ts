import type { Model } from '../../../common/document/documentTypes';
import { keyNames } from '../../kit/text/keyNames';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { Direction } from '../../model/store/storeRecords';
import { isUserTyping, otherModelOpened, viewDrawn } from './toolContext';
import type { TurnHolder } from './toolTypes';

const store = useModelStore.getState;

/** A layout that has not ended by then is not waited for. */
const LAYOUT_MS = 5000;

/**
 * Ends a turn that changed the model: shows the networks with new nodes, makes the changes one undo step, and answers
 * what to tell the user. Nothing when he has another model open by now.
 */
export async function wrapUpTurn(
  turn: TurnHolder,
  changes: string[],
  layout: string[],
): Promise<string | undefined> {
  if (!changes.length || otherModelOpened(turn)) return undefined;
  await layoutChangedNetworks(turn, layout);
  if (otherModelOpened(turn)) return undefined;
  const { start, past, isShared } = turn;
  const isOneStep = !isShared && store().past === past;
  if (isOneStep) store().squashUndoSince(start.model, start.past);
  return changeSummaryText(changes, isOneStep ? (start.fresh ? 'toEmpty' : 'atOnce') : 'byStep');
}

/** Lays out the active network when all its nodes are new. A drawing that was there stays, and all of it is shown. */
async function layoutChangedNetworks(turn: TurnHolder, networkIds: string[]): Promise<void> {
  const { activeNetworkId, workspace, setWorkspace, graphDirection } = store();
  if (!networkIds.includes(activeNetworkId)) return;
  if (workspace !== 'network') {
    if (isUserTyping()) return;
    setWorkspace('network');
  }
  await viewDrawn();
  if (otherModelOpened(turn)) return;
  if (!isAllNew(turn.start.model, activeNetworkId)) return canvasAction('fit');
  const before = store().past;
  const isOwn = before === turn.past;
  await canvasAction('layout', graphDirection);
  // The layout is a step of the turn's; any other one that came meanwhile is the user's.
  const { past } = store();
  if (isOwn && past !== before && past.at(-2) === before.at(-1)) turn.past = past;
}

function isAllNew(before: Model, networkId: string) {
  const old = new Set(networkById(before, networkId)?.nodes.map(({ id }) => id));
  return !networkById(store().model, networkId)?.nodes.some(({ id }) => old.has(id));
}

/** Has the canvas do something, and waits for it. Nothing stays behind when no canvas takes it. */
async function canvasAction(action: 'layout' | 'fit', direction?: Direction): Promise<void> {
  store().requestGraphAction(action, direction);
  const request = store().graphActionRequest;
  if (!request) return;
  await new Promise<void>((resolve) => {
    const end = () => {
      stop();
      clearTimeout(timer);
      resolve();
    };
    const stop = useModelStore.subscribe((state) => state.graphActionRequest === request || end());
    const timer = setTimeout(end, LAYOUT_MS);
  });
  if (store().graphActionRequest === request) useModelStore.setState({ graphActionRequest: null });
}

const UNDO_HINTS = {
  toEmpty: 'One Undo (Ctrl+Z) takes the new model back to empty.',
  atOnce: 'One Undo (Ctrl+Z) takes all of this back.',
  byStep: 'Undo (Ctrl+Z) takes it back step by step.',
};

/** What is left to say of changes that were taken back: another Undo would take back what was before them. */
export function withoutUndoHint(summary: string): string {
  const hint = Object.values(UNDO_HINTS).find((each) => summary.endsWith(keyNames(each)));
  return hint ? summary.slice(0, -keyNames(hint).length).trimEnd() : summary;
}

/** What the user is told of the changes, and how to take them back. */
export function changeSummaryText(changes: string[], undo: keyof typeof UNDO_HINTS): string {
  const shown = changes.slice(0, 8).map((text) => text.charAt(0).toUpperCase() + text.slice(1));
  const more = changes.length - shown.length;
  return `Changed the model: ${shown.join('. ')}.${more ? ` And ${more} more.` : ''} ${keyNames(UNDO_HINTS[undo])}`;
}
