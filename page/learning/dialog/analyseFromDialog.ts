/*
 * Runs the analysis that the dialog describes and binds its data to the resulting construct.
 * `analyseFromDialog` takes one snapshot of the dialog state, checks it, and hands spec, name and
 * callbacks to `analyseNetwork`. `bindDialogData` works from the same snapshot, so an `editId` set
 * by `onMade` does not make a new network look like an edited one.
 */
import { writeConstructDataBack } from '../../engine/constructs/sharedDataTables';
import { EXAMPLE_ORIGIN } from '../../model/dataTables/dataToAnalyse';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { analyseNetwork } from '../builders/analyseFlow';
import { bindBuilderData } from '../builders/builderData';
import { dialogProblem } from './dialogChecks';
import { type DialogState, dialogName } from './dialogData';
import { dialogSpec } from './dialogSpec';
import { useLearnDialog } from './learnDialog';

const store = useModelStore.getState;

/** Learns what the dialog says: a new network, or the edited one anew. The dialog closes when it is done. */
export async function analyseFromDialog(meanProblem?: string): Promise<void> {
  const state = useLearnDialog.getState();
  // `busy` is set before the first await, so a second click during a run ends here.
  if (state.busy || refusedWhileCalculating()) return;
  const problem = dialogProblem(state, store().model, meanProblem);
  useLearnDialog.setState({ error: problem ?? '', busy: !problem });
  if (problem) return;
  try {
    await analyseNetwork({
      kind: state.form.kind,
      spec: dialogSpec(state.form),
      constructId: state.editId,
      name: dialogName(state, store().model).inEffect,
      // If a later step fails, the next run then changes this network instead of making another.
      onMade: (editId) => useLearnDialog.setState({ editId }),
      bindData: (constructId) => bindDialogData(state, constructId),
    });
    store().setConstructDialogOpen(false);
  } catch (error) {
    useLearnDialog.setState({ error: (error as Error).message });
  } finally {
    // Released after a failure too, or the guard at the top would refuse every later run.
    useLearnDialog.setState({ busy: false });
  }
}

/** Lets the new or changed construct read the dialog's data; answers the other networks that were built again. */
async function bindDialogData(state: DialogState, constructId: string): Promise<string[]> {
  const { data, userData, editId } = state;
  const { model } = store();
  const construct = model.constructs!.find(({ id }) => id === constructId)!;
  const readsTable = model.dataTables?.some(({ id }) => id === construct.dataTable?.id);
  // The dialog's table is bound if it is the user's own, if the network is new, or if the
  // construct's table is not in the model. An edited network that fails all three keeps its table
  // and has its data written back.
  if (!data || !(userData || !editId || !readsTable))
    return editId ? writeConstructDataBack(constructId) : [];
  const isExample = !userData && !editId;
  // The origin is set on a copy, so the table in the dialog's state stays unmarked.
  const table = isExample ? { ...data.table, origin: EXAMPLE_ORIGIN } : data.table;
  return bindBuilderData(constructId, { ...state, data: { ...data, table } });
}
