import type { StoreApi } from 'zustand/vanilla';
import type { Model } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { networkById } from '../document/modelLookUps';
import { nodeOf } from '../networkEdits/editedNodes';
import { bothChanges } from './bothChanges';
import type { ModelStore } from './storeActions';

/** The action that was to store what the user typed, refused because a calculation was running. */
export interface WaitingEntry {
  action: string;
  args: unknown[];
}

type Action = (...args: never[]) => unknown;

/**
 * The actions, of which those that a calculation refuses are called again after it when they store what the user has
 * typed into a field. Everyone else is told of the refusal and may try again himself.
 */
export function withWaitingEntries<Actions extends object>(
  actions: Actions,
  store: Pick<StoreApi<ModelStore>, 'getState' | 'setState' | 'subscribe'>,
  refusals: () => number,
): Actions {
  let depth = 0;
  const named = Object.entries(actions as Record<string, Action>);
  const waiting = named.map(([action, act]) => [
    action,
    (...args: never[]) => {
      const before = refusals();
      depth++;
      try {
        return act(...args);
      } finally {
        depth--;
        // An action may call others, which come again with it.
        if (!depth && refusals() > before && isTyped()) {
          const { waitingEntries, model } = store.getState();
          store.setState({ waitingEntries: withEntry(waitingEntries, { action, args }, model) });
        }
      }
    },
  ]);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const repeat = () => {
    timer = undefined;
    const { waitingEntries, calculating, calcSequence } = store.getState();
    if (calculating || calcSequence) return;
    store.setState({ waitingEntries: [] });
    for (const { action, args } of inOrder(waitingEntries))
      try {
        if (Object.hasOwn(actions, action)) store.getState()[action as 'undo'](...(args as []));
      } catch (error) {
        // What was typed elsewhere still comes.
        store.getState().showNotice('Not everything was stored', (error as Error).message);
      }
  };
  store.subscribe(({ waitingEntries, calculating, calcSequence }) => {
    // A calculation says that it has ended before its results are in the model.
    if (waitingEntries.length && !calculating && !calcSequence && !timer) timer = setTimeout(repeat);
  });
  return Object.fromEntries(waiting) as Actions;
}

/** Whether a field hands over its text just now: when it is left, or with a letter or key. */
function isTyped() {
  const { event } = globalThis as { event?: Partial<KeyboardEvent> };
  const { tagName = '' } = (event?.target ?? {}) as Partial<Element>;
  // With Ctrl it is a command that the calculation refuses.
  return ['INPUT', 'TEXTAREA'].includes(tagName) && !event?.ctrlKey && !event?.metaKey;
}

/**
 * What several fields write together, as the model has it: each of them knows only its own change. It is the argument
 * after the node, or after the partition.
 */
const WHOLES: Record<string, (table: NodeTable, partition: number) => unknown> = {
  setNodeExpression: ({ expressions }) => expressions,
  setPartitionExpression: ({ expressions }, partition) => expressions?.[partition],
  setPartitionExpressions: ({ expressions }) => expressions,
  setBooleanNpt: ({ boolean }) => boolean,
  setAsymmetricNpt: ({ asymmetric }) => asymmetric,
  setDecisionRules: ({ rules }) => rules,
};

function withEntry(entries: WaitingEntry[], entry: WaitingEntry, model: Model): WaitingEntry[] {
  const { action, args } = entry;
  const place = action === 'setPartitionExpression' ? 2 : 1;
  const ownerOf = (each: WaitingEntry) => JSON.stringify([each.action, each.args.toSpliced(place, 1)]);
  const earlier = WHOLES[action] && entries.find((each) => ownerOf(each) === ownerOf(entry));
  if (!earlier) return [...entries, entry];
  const node = nodeOf(networkById(model, args.at(-1) as string), args[0] as string);
  const before = WHOLES[action](node?.configuration.table ?? {}, args[1] as number);
  const both = args.with(place, bothChanges(before, earlier.args[place], args[place]));
  return entries.map((each) => (each === earlier ? { action, args: both } : each));
}

/** What they change is named by in all other entries. */
const ID_CHANGES = ['changeNodeId', 'changeNetworkId', 'renameCase'];

/** As they were typed, with other ids at the end, each of them once. */
function inOrder(entries: readonly WaitingEntry[]): WaitingEntry[] {
  const rank = ({ action }: WaitingEntry) => ID_CHANGES.indexOf(action);
  const owner = ({ action, args: [id, , ...where] }: WaitingEntry) => JSON.stringify([action, id, where]);
  return entries
    .filter(
      (entry, i) => rank(entry) < 0 || !entries.slice(i + 1).some((later) => owner(later) === owner(entry)),
    )
    .toSorted((a, b) => rank(a) - rank(b));
}
