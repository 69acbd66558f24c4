import { create } from 'zustand';
import type { RibbonGroup } from './command';

/** What views ask of the ribbon, the palette and the analysis pages. The nonce tells a repeated request from the last. */
interface CommandRequests {
  ribbonTab: { group: RibbonGroup; nonce: number } | null;
  paletteQuery: { query: string; nonce: number } | null;
  /** The analysis that a page is to run as soon as it shows, until `stop` cancels it. */
  analysisRun: { id: string; nonce: number; stop?: AbortSignal } | null;
  showRibbonTab(group: RibbonGroup): void;
  openPaletteOn(query: string): void;
}

export const useCommandRequests = create<CommandRequests>()((set) => ({
  ribbonTab: null,
  paletteQuery: null,
  analysisRun: null,
  showRibbonTab: (group) => set({ ribbonTab: { group, nonce: nextRequestNonce() } }),
  openPaletteOn: (query) => set({ paletteQuery: { query, nonce: nextRequestNonce() } }),
}));

let lastNonce = 0;

/** All kinds of requests count together. */
export function nextRequestNonce(): number {
  return ++lastNonce;
}
