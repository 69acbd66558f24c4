type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

/** "Ctrl+Shift+S", as the commands name their keys. The Command key counts as Ctrl. */
export function keyCombination({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyPress): string {
  const held = [(ctrlKey || metaKey) && 'Ctrl', shiftKey && 'Shift', altKey && 'Alt'];
  return [...held.filter(Boolean), key.length === 1 ? key.toUpperCase() : key].join('+');
}
