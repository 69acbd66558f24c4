import { useModelStore } from '../../model/store/modelStore';
import { MatrixModelDialog } from './MatrixModelDialog';

/** Shows the editor of a model's matrices while one is asked for. */
export function MatrixModelHost() {
  const request = useModelStore(({ dialog }) => (dialog?.kind === 'matrixModel' ? dialog : null));
  return request && <MatrixModelDialog replaceEmpty={request.replaceEmpty} />;
}
