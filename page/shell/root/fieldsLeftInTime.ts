import { messageField } from '../../assistant/panel/messageFocus';
import { isEntryTarget } from '../../kit/blocks/editableTarget';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { MODAL_DIALOG } from '../../widgets/commands/useCommandKeys';

/** What decides which node, case or page is shown, and so to what the fields belong. */
const PLACE = [
  'workspace',
  'activeNetworkId',
  'activeCaseId',
  'selectedNodeId',
  'openAnalysisId',
  'analysePage',
  'showWelcome',
] as const satisfies (keyof StoreState)[];

/** A dialog and the assistant's field stay, whatever is shown beside them. */
const belongsToPlace = (field: HTMLElement) => field !== messageField.current && !field.closest(MODAL_DIALOG);

/**
 * Fields store their text when they are left, and one that is taken away is not. So the field with the keyboard is left
 * before another place is shown by itself: the page still stands as it was, and the text goes where it belongs.
 */
export function leaveFieldsInTime(): void {
  let isLooking = false;
  useModelStore.subscribe((_, before) => {
    if (isLooking || !isEntryTarget(document.activeElement)) return;
    isLooking = true;
    // What the user does in a field, such as choosing its node by a click into it, doesn't take the keyboard from it.
    const { target } = globalThis.event ?? {};
    // In a microtask, as a tool may put back at once what it has changed. The page is drawn in one too, but later.
    queueMicrotask(() => {
      isLooking = false;
      const now = useModelStore.getState();
      const field = document.activeElement;
      const isOther = PLACE.some((part) => now[part] !== before[part]);
      // Text that was typed for a model that has gone belongs to none.
      if (!isOther || now.opening !== before.opening || !isEntryTarget(field)) return;
      if (field !== target && belongsToPlace(field)) field.blur();
    });
  });
}
