import { ArrowRedoRegular, ArrowUndoRegular } from '@fluentui/react-icons';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';

export function UndoRedoButtons() {
  const canUndo = useModelStore((state) => state.past.length > 0);
  const canRedo = useModelStore((state) => state.future.length > 0);
  const { undo, redo } = useModelStore.getState();
  return (
    <>
      <IconButton
        icon={<ArrowUndoRegular />}
        name="Undo"
        tip="Undo (Ctrl+Z)"
        disabled={!canUndo}
        onClick={undo}
      />
      <IconButton
        icon={<ArrowRedoRegular />}
        name="Redo"
        tip="Redo (Ctrl+Shift+Z)"
        disabled={!canRedo}
        onClick={redo}
      />
    </>
  );
}
