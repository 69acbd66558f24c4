import { useEffect } from 'react';
import type { DraftPlace } from '../../model/store/drafts';
import { useDraft } from '../../widgets/useDraft';

/**
 * What was typed for a question and is no answer yet. It goes with the stored answer that it was typed over: Undo, or
 * the table of all answers, may have put another one there.
 */
export function useAnswerDraft<Value>(
  place: DraftPlace,
  stored: string,
): [value: Value | undefined, setValue: (value: Value | undefined) => void] {
  const [draft, setDraft] = useDraft<{ stored: string; value: Value }>(place);
  const isOutdated = !!draft && draft.stored !== stored;
  useEffect(() => {
    if (isOutdated) setDraft(undefined);
  }, [isOutdated, setDraft]);
  return [
    isOutdated ? undefined : draft?.value,
    (value) => setDraft(value === undefined ? undefined : { stored, value }),
  ];
}
