import { create } from 'zustand';
import type { ChatMessage } from '../../../common/bridge/assistantTypes';
import { useModelStore } from '../store/modelStore';

/** What a tool may do to the model or tell of it; the user allows each class, or is asked. */
export type PermissionClass = 'read' | 'navigate' | 'edit' | 'calculate' | 'results';

/** One entry of the conversation as it is shown. */
export interface AssistantEntry {
  kind: 'user' | 'assistant' | 'tool' | 'info' | 'error';
  text: string;
  /** On the entry of a tool: whether the call went well. */
  ok?: boolean;
  /** On the notice of a change: the user has taken it back. */
  undone?: boolean;
}

export type AskAnswer = 'once' | 'always' | 'deny';

/** A question of the running turn that the user has not answered yet. */
export interface PendingAsk {
  cls: PermissionClass;
  /** To follow "The assistant wants to". */
  summary: string;
  /** The operations of a change, each by the name of its kind. */
  steps?: { op: string; text: string }[];
  reason?: string;
  /** Whether the answer may hold for later calls too. */
  canRemember: boolean;
  /** Not after a new model: Undo does not bring back the one before. */
  canUndo: boolean;
  resolve(answer: AskAnswer): void;
}

export interface AssistantPanelState {
  open: boolean;
  entries: AssistantEntry[];
  /** The answered turns as the model is sent them. */
  history: ChatMessage[];
  busy: boolean;
  /** The host's latest note on the running request. */
  progress: string;
  pending?: PendingAsk;
  /** Its settings are to be brought into view. */
  settingsWanted: boolean;
  setOpen(open: boolean): void;
  toggle(): void;
  add(entry: AssistantEntry): void;
  setHistory(history: ChatMessage[]): void;
  setBusy(busy: boolean): void;
  setProgress(progress: string): void;
  setPending(pending: PendingAsk | undefined): void;
  /** Begins a new conversation. */
  clear(): void;
}

/** The assistant's panel and its conversation, which lives as long as the page. */
export const useAssistantPanelStore = create<AssistantPanelState>((set) => ({
  open: false,
  entries: [],
  history: [],
  busy: false,
  progress: '',
  settingsWanted: false,
  setOpen: (open) => set({ open }),
  toggle: () => set(({ open }) => ({ open: !open })),
  add: (entry) => set(({ entries }) => ({ entries: [...entries, entry] })),
  setHistory: (history) => set({ history }),
  setBusy: (busy) => set({ busy }),
  setProgress: (progress) => set({ progress }),
  setPending: (pending) => set({ pending }),
  clear: () => set({ entries: [], history: [], progress: '' }),
}));

/** The settings window, at the section of the assistant. */
export function openAssistantSettings(): void {
  useAssistantPanelStore.setState({ settingsWanted: true });
  useModelStore.getState().setSettingsOpen('app');
}
