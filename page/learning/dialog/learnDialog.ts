import { create } from 'zustand';
import type { DataTable } from '../../../common/document/documentTypes';
import type { BetaBinomialSpec } from '../../../common/document/learningTypes';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { readConstruct } from '../../engine/routes/constructRoutes';
import { constructTableWithOwnData } from '../../model/dataTables/constructTables';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { memberNodeId } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId } from '../../model/store/storeModelHelpers';
import { takeDataSetHandoff } from '../builders/builderData';
import { type DialogState, editedNetwork, followed, openedData } from './dialogData';
import { type DialogForm, FIRST_FORM, formForKind, isDialogKind } from './dialogForm';
import { formOfConstruct } from './storedForm';

interface LearnDialog extends DialogState {
  /** The form as it opened. */
  stored: DialogForm;
  /** The data as the network itself has them, when they are not those of its data set. */
  readBack?: DataTable;
  busy: boolean;
  error: string;
  /** Raised each time that the dialog opens. */
  opening: number;
}

/** The state of the dialog that learns from data. What was typed stays for the next analysis. */
export const useLearnDialog = create<LearnDialog>()(() => ({
  ...{ form: FIRST_FORM, editId: null, userData: false },
  ...{ stored: FIRST_FORM, busy: false, error: '', opening: 0 },
}));

const modelNow = () => useModelStore.getState().model;

/** Fills the form for what the workbench asks to learn or to edit. */
export function openLearnDialog(): void {
  const { constructDialog, model } = useModelStore.getState();
  const { form: before, opening } = useLearnDialog.getState();
  const edited = model.constructs?.find(({ id }) => id === constructDialog?.editId);
  const { construct, preset } = constructDialog?.init ?? {};
  const kind = isDialogKind(construct) ? construct : 'betaBinomial';
  const form = edited
    ? formOfConstruct(before, { ...edited, spec: specWithPredictionInputs(model, edited) })
    : formForKind(before, kind, preset);
  const state: DialogState = {
    ...{ form: { ...form, name: undefined }, editId: edited?.id ?? null },
    ...{ data: undefined, draft: undefined, userData: false },
  };
  const opened = openedData(state, model, takeDataSetHandoff()?.table);
  useLearnDialog.setState({
    ...opened,
    ...{ stored: opened.form, busy: false, error: '', opening: opening + 1 },
  });
  // While the network does not follow its data yet, it holds none of them.
  if (edited?.kind === 'betaBinomial' && !edited.next) readNetworkBack(opening + 1);
}

export function changeDialog(change: Partial<DialogState>): void {
  const before = useLearnDialog.getState();
  const next = { ...before, ...change };
  // What was wrong may be right now.
  useLearnDialog.setState({ ...followed(next, before, modelNow()), error: '' });
}

export function changeForm(change: Partial<DialogForm> | ((form: DialogForm) => DialogForm)): void {
  const { form } = useLearnDialog.getState();
  changeDialog({ form: typeof change === 'function' ? change(form) : { ...form, ...change } });
}

/** Counts and priors may have been edited in the network itself since it was built. */
async function readNetworkBack(opening: number) {
  const { editId, form: loaded } = useLearnDialog.getState();
  const { model, activeCaseId, activeNetworkId } = useModelStore.getState();
  const edited = model.constructs!.find(({ id }) => id === editId)!;
  const network = editedNetwork({ editId }, model) ?? networkById(model, activeNetworkId);
  if (!network) return;
  const group = model.nodeGroups?.find(({ id }) => id === edited.group);
  const answer = await readConstruct({
    construct: 'betaBinomial',
    spec: edited.spec,
    network: { id: network.id, nodes: network.nodes },
    members: group?.members.map(memberNodeId) ?? [],
    observations: caseById(model, activeOrFirstCaseId(model, activeCaseId))?.observations ?? [],
  }).catch(() => undefined);
  const now = useLearnDialog.getState();
  // What the user has typed meanwhile counts more.
  if (!answer || now.opening !== opening || now.form !== loaded) return;
  const spec = specWithPredictionInputs(model, edited);
  const read = { ...spec, rows: answer.rows, ...readPrior(spec as BetaBinomialSpec, answer.prior) };
  const form = formOfConstruct(loaded, { ...edited, spec: read });
  // Counts typed on the canvas go into the table that is shown, or its next edit would lose them.
  const table = constructTableWithOwnData(model, { ...edited, spec: read });
  const isInPlace = !!table && table.id === now.data?.table.id;
  changeDialog({ form, ...(isInPlace && { draft: table, userData: true }) });
  useLearnDialog.setState({ stored: useLearnDialog.getState().form, readBack: table });
}

/** The network's own prior; one given by its mean and spread reads as a mean and a sample size. */
function readPrior(
  { priorParam }: BetaBinomialSpec,
  { concentration = 0, ...prior }: Partial<BetaBinomialSpec>,
): Partial<BetaBinomialSpec> {
  const isSpread =
    priorParam === 'meanSpread' && prior.priorParam === 'meanConc' && prior.priorTreatment === 'fixed';
  if (!isSpread || concentration <= 0) return { ...prior, ...(concentration && { concentration }) };
  return { ...prior, priorParam, spread: Number(((concentration + 1) ** -0.5).toPrecision(4)) };
}
