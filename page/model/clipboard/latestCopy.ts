import { readStoredNetworkClipboard } from '../storage/keyValueStore';
import { useModelStore } from '../store/modelStore';

interface Copy {
  kind: 'nodes' | 'networks';
  at: number;
  /** It comes from another window, or from before a restart; the store holds its own. */
  text?: string;
}

/** Puts a copy on the system's clipboard, so that other windows can paste it too. */
export function shareCopy(text: string | null) {
  // Without that clipboard the store's own still holds it.
  if (text) navigator.clipboard?.writeText(text).catch(() => {});
}

/** What was copied last, in this window or in another one. */
export async function latestCopy(): Promise<Copy | undefined> {
  const [shared, stored] = await Promise.all([readClipboardText(), readStoredNetworkClipboard()]);
  const { nodeClipboard, networkClipboard } = useModelStore.getState();
  const copies = [
    nodeClipboard && ({ kind: 'nodes', at: nodeClipboard.at ?? 0 } as const),
    networkClipboard && ({ kind: 'networks', at: networkClipboard.at ?? 0 } as const),
    // Earlier versions don't say when; but whatever lies on the clipboard came last.
    copyOfText(shared, Number.POSITIVE_INFINITY),
    copyOfText(stored ?? '', 0),
  ];
  return copies
    .filter((copy) => !!copy)
    .reduce<Copy | undefined>((latest, copy) => (latest && latest.at >= copy.at ? latest : copy), undefined);
}

/** Copies may be large, and are read whole only when they are pasted. */
function copyOfText(text: string, usually: number): Copy | null {
  const [, kind, at] = text.match(/^zorvik-modeller:(nodes|networks):(?:\{"at":(\d+))?/) ?? [];
  return kind ? { kind: kind as Copy['kind'], at: at ? Number(at) : usually, text } : null;
}

async function readClipboardText() {
  try {
    return await navigator.clipboard.readText();
  } catch {
    // It is closed to the page, or holds no text.
    return '';
  }
}
