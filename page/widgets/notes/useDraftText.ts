import { useState } from 'react';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { isModelLocked } from '../useModelLocked';

interface DraftOptions {
  /** Whose text it is. What was typed for one owner never reaches another. */
  owner: string;
  stored: string;
  save(text: string): void;
}

/** A text of the model while the user writes it. Until something is typed it follows the stored one. */
export function useDraftText({ owner, stored, save }: DraftOptions) {
  const [draft, setDraft] = useState<{ owner: string; text: string } | null>(null);
  const text = draft?.owner === owner ? draft.text : stored;
  const store = () => {
    if (text !== stored) save(text);
    setDraft(null);
  };
  return {
    text,
    setText: (typed: string) => setDraft({ owner, text: typed }),
    /** A running calculation lets nothing into the model; then the draft stays. */
    commit() {
      if (!isModelLocked(useModelStore.getState())) store();
    },
    /** Before the text is left: false when it can't be stored yet, as the user then knows. */
    finish(): boolean {
      if (text !== stored && refusedWhileCalculating()) return false;
      store();
      return true;
    },
  };
}
