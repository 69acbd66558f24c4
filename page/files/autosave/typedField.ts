import { isEntryTarget } from '../../kit/blocks/editableTarget';
import type { DraftPlace } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';

export const TYPED_FIELD: DraftPlace = { field: 'with the keyboard' };

export interface TypedField {
  /** What the field is called. */
  name: string;
  text: string;
}

/**
 * Most fields store their text when they are left. Until then it is a draft, so that the recovery copy has it; the
 * answer ends that.
 */
export function watchTypedField(): () => void {
  const { getState } = useModelStore;
  const stored = () => {
    const { model, drafts, waitingEntries } = getState();
    return [model, drafts, waitingEntries];
  };
  let before = stored();
  const onInputFirst = () => {
    before = stored();
  };
  const onInput = ({ target }: Event) => {
    // Some store each letter.
    const isStored = stored().some((each, i) => each !== before[i]);
    const field = target as HTMLInputElement;
    const isEntry = !isStored && isEntryTarget(field);
    const name = field.ariaLabel ?? field.labels?.[0]?.textContent ?? '';
    // The editor of expressions is no input.
    const text = field.value ?? field.textContent;
    getState().setDraft(TYPED_FIELD, isEntry ? { name, text } : undefined);
  };
  const onLeave = () => getState().setDraft(TYPED_FIELD);
  window.addEventListener('input', onInputFirst, true);
  window.addEventListener('input', onInput);
  window.addEventListener('focusout', onLeave);
  return () => {
    window.removeEventListener('input', onInputFirst, true);
    window.removeEventListener('input', onInput);
    window.removeEventListener('focusout', onLeave);
  };
}
