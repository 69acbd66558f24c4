const SIGNS: Record<string, string> = { Shift: '⇧', Alt: '⌥' };

/** Texts name keys as "Ctrl+Shift+S". A Mac has its own names for them: "⇧⌘S". */
export function keyNames(text: string, onMac = globalThis.window?.desktop?.platform === 'darwin'): string {
  if (!onMac) return text;
  // Editors complete words with the real Ctrl key there too.
  return text.replace(/\bCtrl[-+\s](?!Space)((?:(?:Shift|Alt)\+)*)/g, (_, others: string) => {
    const signs = others.split('+').map((key) => SIGNS[key] ?? '');
    return `${signs.join('')}⌘`;
  });
}
