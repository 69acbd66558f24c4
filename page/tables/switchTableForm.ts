import type { Node } from '../../common/document/documentTypes';
import type { NodeTable, TableForm } from '../../common/document/tableTypes';
import { useModelStore } from '../model/store/modelStore';
import { networkById } from '../model/store/storeModelHelpers';
import { booleanParents } from '../model/tables/booleanFunctions';
import type { TableFormInfo } from '../model/tables/tableForm';
import { keptGrid, manualStashOf } from '../model/tables/tableStash';

interface FormSwitch {
  node: Node;
  networkId: string;
  table: NodeTable;
  info: TableFormInfo;
  /** Shows the grid that the node's expression gives. */
  generate(): void;
}

/** Brings the node's table into another form. What the form held before comes back, and what is left is kept. */
export function switchTableForm(
  form: TableForm,
  { node, ...rest }: Omit<FormSwitch, 'table'>,
): void | Promise<void> {
  if (form === rest.info.form) return;
  return SWITCHES[form]({ node, table: node.configuration.table ?? {}, ...rest });
}

/** The form's own record says what it was, so the expression stays and the user has edited nothing. */
const AS_IT_WAS = { keepExpression: true, seeded: true };

const SWITCHES: Record<TableForm, (context: FormSwitch) => void | Promise<void>> = {
  manual({ node, networkId, table, info: { form }, generate }) {
    const { id } = node;
    const { model, restoreManualStash, setBooleanNpt, setAsymmetricNpt, setTableMode } =
      useModelStore.getState();
    // A grid that the form's record wrote makes way for the one that the user typed.
    const record = form === 'boolean' || form === 'asymmetric' || form === 'rules' ? table[form] : undefined;
    if ((record || !isGrid(table)) && keptGrid(networkById(model, networkId), node))
      return restoreManualStash(id, networkId);
    if (!isGrid(table)) return generate();
    if (form === 'boolean' && table.boolean) setBooleanNpt(id, null, undefined, networkId);
    else if (form === 'asymmetric' && table.asymmetric) setAsymmetricNpt(id, null, undefined, networkId);
    else setTableMode(id, 'manual', undefined, networkId);
  },
  async expression({ node: { id }, networkId, table }) {
    const { setTableMode, setPartitions } = useModelStore.getState();
    const isManual = isManualType(table);
    const hasExpressions = !!table.expressions?.length;
    if (isManual && !hasExpressions && !table.partitions?.length)
      return setTableMode(id, 'expression', undefined, networkId);
    const isEdited = isManual && hasExpressions && table.exprGenerated === false;
    const goesOn =
      !isEdited || (await confirmOverwriting('Switching to the expression will overwrite', 'Use expression'));
    if (goesOn) setPartitions(id, [], undefined, networkId);
  },
  partitioned({ node: { id }, networkId, table }) {
    const { setTableType, restorePartitionStash, setTableMode } = useModelStore.getState();
    if (table.partitions?.length) setTableType(id, 'Expression', networkId);
    else if (table.partitionStash) restorePartitionStash(id, networkId);
    else setTableMode(id, 'partitioned', undefined, networkId);
  },
  async asymmetric({ node: { id }, networkId, table: { asymmetric, manualEdited } }) {
    const { setTableMode, setAsymmetricNpt } = useModelStore.getState();
    if (!asymmetric) return setTableMode(id, 'asymmetric', undefined, networkId);
    if (!manualEdited) return setAsymmetricNpt(id, asymmetric, { seeded: true }, networkId);
    if (await confirmOverwriting('Re-opening the rules editor will overwrite', 'Use rules'))
      setAsymmetricNpt(id, asymmetric, undefined, networkId);
  },
  async boolean({ node, networkId, table, info: { liveBooleanStash } }) {
    const { id } = node;
    const { setTableMode, setBooleanNpt } = useModelStore.getState();
    if (!liveBooleanStash) {
      const network = networkById(useModelStore.getState().model, networkId);
      const isFree = network && isGrid(table) && !manualStashOf(network, node);
      const parentIds = isFree ? [...new Set(booleanParents(network, node).map((each) => each.id))] : [];
      // Nothing of the user's is lost, and most gates read all their parents.
      if (parentIds.length) return setBooleanNpt(id, { fn: 'or', parentIds }, undefined, networkId);
      return setTableMode(id, 'boolean', { dropSpec: !!table.boolean }, networkId);
    }
    if (!table.manualEdited) return setBooleanNpt(id, liveBooleanStash, AS_IT_WAS, networkId);
    if (await confirmOverwriting('Re-opening the function editor will overwrite', 'Use function'))
      setBooleanNpt(id, liveBooleanStash, undefined, networkId);
  },
  rules({ node: { id }, networkId, table, info: { liveRulesStash } }) {
    const { setTableMode, setDecisionRules } = useModelStore.getState();
    if (liveRulesStash) setDecisionRules(id, liveRulesStash, AS_IT_WAS, networkId);
    else setTableMode(id, 'rules', { dropSpec: !!table.rules }, networkId);
  },
};

function confirmOverwriting(what: string, confirmLabel: string): Promise<boolean> {
  return useModelStore.getState().askConfirm('Discard manual edits?', {
    message: `${what} your hand-edits with its generated values.`,
    confirmLabel,
    cancelLabel: 'Keep editing',
  });
}

function isManualType({ type }: NodeTable) {
  return type !== 'Expression' && type !== 'Partitioned';
}

function isGrid(table: NodeTable) {
  return isManualType(table) && !!table.probabilities?.length;
}
