import { useState } from 'react';
import { isEnteredAgain } from '../../kit/controls/leaveField';
import { useModelStore } from '../../model/store/modelStore';

interface WrittenText {
  /** Whose text it is. What is typed for one owner never reaches another, nor another model. */
  owner: string;
  /** As the model has it. */
  stored: string;
  /** As it is read: trimmed, say. */
  shown?: string;
  save(text: string): void;
}

/** A text of the model that is stored with every letter. While it is written it stands there as it is typed. */
export function useWrittenText({ owner, stored, shown = stored, save }: WrittenText) {
  const modelId = useModelStore(({ model }) => model.id);
  const place = `${modelId} ${owner}`;
  const [written, setWritten] = useState<{ place: string; text: string } | null>(null);
  // The model keeps no blank text, and an undo gives it another one.
  const isOwn = written?.place === place && (written.text === stored || !(written.text.trim() || stored));
  return {
    text: isOwn ? written.text : shown,
    setText(text: string) {
      // A picture that takes its time may come too late.
      if (useModelStore.getState().model.id !== modelId) return;
      save(text);
      setWritten({ place, text });
    },
    /** The field is left: what is written later is another undo step. */
    end() {
      useModelStore.getState().endStep();
      if (!isEnteredAgain()) setWritten(null);
    },
  };
}
