import type { MouseEvent } from 'react';

/** The box around chosen cards lies over them. A click there means what is below. */
export function clickThroughBox({ target, nativeEvent }: MouseEvent) {
  const box = target as Element;
  if (!box.matches('.react-flow__nodesselection-rect')) return;
  const below = document
    .elementsFromPoint(nativeEvent.clientX, nativeEvent.clientY)
    .find((element) => element !== box && element.closest('.react-flow__node, .react-flow__pane'));
  const { clientX, clientY, ctrlKey, metaKey, shiftKey } = nativeEvent;
  const click = { bubbles: true, clientX, clientY, ctrlKey, metaKey, shiftKey };
  below?.dispatchEvent(new window.MouseEvent('click', click));
}
