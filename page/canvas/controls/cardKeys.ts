import type { KeyboardEvent } from 'react';

/** Enter on a card or link does what a click does. */
export function pressFocused({ key, target }: KeyboardEvent) {
  if (key === 'Enter' && (target as Element).matches('.react-flow__node, .react-flow__edge'))
    target.dispatchEvent(new window.MouseEvent('click', { bubbles: true }));
}

/** The canvas library moves the selected cards with the arrow keys; once the key is released they have their place. */
export function isMoveDone({ key, target }: KeyboardEvent): boolean {
  return (
    key.startsWith('Arrow') &&
    (target as Element).matches('.react-flow__node, .react-flow__nodesselection-rect')
  );
}
