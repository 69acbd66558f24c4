/*
 * Steps back and forth through the model's history, with each button disabled while its list of
 * steps is empty.
 */
import { ArrowRedoRegular, ArrowUndoRegular } from '@fluentui/react-icons';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { redoNextStep, undoLastStep } from '../../model/views/historyKeys';

export function UndoRedoButtons() {
  // Reduced to a boolean, so the buttons render again only when a list becomes empty or stops
  // being so, not at every step.
  const canUndo = useModelStore((state) => state.past.length > 0);
  const canRedo = useModelStore((state) => state.future.length > 0);
  return (
    <>
      <IconButton
        icon={<ArrowUndoRegular />}
        name="Undo"
        tip="Undo (Ctrl+Z)"
        disabled={!canUndo}
        onClick={undoLastStep}
      />
      <IconButton
        icon={<ArrowRedoRegular />}
        name="Redo"
        tip="Redo (Ctrl+Shift+Z)"
        disabled={!canRedo}
        onClick={redoNextStep}
      />
    </>
  );
}
