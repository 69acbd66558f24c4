import { create } from 'zustand';
import type { ChatMessage } from '../../../common/bridge/assistantTypes';

/** What a tool may do to the model or tell of it; the user allows each class, or is asked. */
export type PermissionClass = 'read' | 'navigate' | 'edit' | 'calculate' | 'results';

/** One entry of the conversation as it is shown. */
export interface AssistantEntry {
  kind: 'user' | 'assistant' | 'tool' | 'info' | 'error';
  text: string;
  /** On the entry of a tool: whether the call went well. */
  ok?: boolean;
}

export type AskAnswer = 'once' | 'always' | 'deny';

/** A question of the running turn that the user has not answered yet. */
export interface PendingAsk {
  cls: PermissionClass;
  summary: string;
  reason?: string;
  /** Whether the answer may hold for later calls too. */
  canRemember: boolean;
  resolve(answer: AskAnswer): void;
}

interface AssistantPanelState {
  open: boolean;
  entries: AssistantEntry[];
  /** The answered turns as the model is sent them. */
  history: ChatMessage[];
  busy: boolean;
  /** The host's latest note on the running request. */
  progress: string;
  pending?: PendingAsk;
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
  setOpen: (open) => set({ open }),
  toggle: () => set(({ open }) => ({ open: !open })),
  add: (entry) => set(({ entries }) => ({ entries: [...entries, entry] })),
  setHistory: (history) => set({ history }),
  setBusy: (busy) => set({ busy }),
  setProgress: (progress) => set({ progress }),
  setPending: (pending) => set({ pending }),
  clear: () => set({ entries: [], history: [], progress: '' }),
}));
