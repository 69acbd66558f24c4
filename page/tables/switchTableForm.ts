/*
 * Moves a node's table into a chosen form by looking that form up in SWITCHES and running its
 * entry. An entry reads the store's state as it runs and picks a store action by what the table,
 * or the info about its form, still holds: content that was kept comes back, otherwise the form is
 * just started. The entries for expression, asymmetric and boolean may first await a question
 * about hand-edits, and a refusal ends them before any action is called.
 */
import type { Node } from '../../common/document/documentTypes';
import type { NodeTable, TableForm } from '../../common/document/tableTypes';
import { networkById } from '../model/document/modelLookUps';
import { useModelStore } from '../model/store/modelStore';
import { lostInputs } from '../model/tables/booleanFunctions';
import type { TableFormInfo } from '../model/tables/tableForm';
import { keptGrid } from '../model/tables/tableStash';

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
  // A node without a table gets an empty one, which isManualType counts as manual because its type
  // is undefined.
  return SWITCHES[form]({ node, table: node.configuration.table ?? {}, ...rest });
}

/** The form's own record says what it was, so the expression stays and the user has edited nothing. */
const AS_IT_WAS = { keepExpression: true, seeded: true };

const SWITCHES: Record<TableForm, (context: FormSwitch) => void | Promise<void>> = {
  // The form taken from info is the one being left, not the target. Without a grid, a kept one
  // comes back first, then lost inputs lead to a bare Manual type, and only then is generate
  // called. If no network is found and nothing was kept, generate runs too.
  manual({ node, networkId, table, info: { form }, generate }) {
    const { id } = node;
    const { model, restoreManualStash, setBooleanNpt, setAsymmetricNpt, setTableMode, setTableType } =
      useModelStore.getState();
    const network = networkById(model, networkId);
    // A grid that a form wrote stays, to be edited by hand.
    if (!isGrid(table)) {
      if (keptGrid(network, node)) return restoreManualStash(id, networkId);
      return network && lostInputs(network, node).length ? setTableType(id, 'Manual', networkId) : generate();
    }
    // One that was only chosen has written nothing.
    if (form === 'boolean' && table.boolean?.parentIds.length) setBooleanNpt(id, null, undefined, networkId);
    else if (form === 'asymmetric' && table.asymmetric) setAsymmetricNpt(id, null, undefined, networkId);
    else setTableMode(id, 'manual', undefined, networkId);
  },
  async expression({ node: { id }, networkId, table }) {
    const { setTableMode, setPartitions } = useModelStore.getState();
    const isManual = isManualType(table);
    const hasExpressions = !!table.expressions?.length;
    // With neither expressions nor partitions in a manual table there is nothing to carry over, so
    // setting the mode is enough and no question is asked.
    if (isManual && !hasExpressions && !table.partitions?.length)
      return setTableMode(id, 'expression', undefined, networkId);
    // Only a strict false counts as edited: a manual table with expressions whose exprGenerated is
    // undefined goes on without a question.
    const isEdited = isManual && hasExpressions && table.exprGenerated === false;
    const goesOn =
      !isEdited || (await confirmOverwriting('Switching to the expression will overwrite', 'Use expression'));
    // A partitioned table may have been one expression before.
    if (goesOn) setPartitions(id, [], isManual ? undefined : table.expressionStash, networkId);
  },
  partitioned({ node: { id }, networkId, table }) {
    const { setTableType, restorePartitionStash, setTableMode } = useModelStore.getState();
    // Partitions still in the table win over a stash: only the type is set then, and the stash is
    // not read.
    if (table.partitions?.length) setTableType(id, 'Expression', networkId);
    else if (table.partitionStash) restorePartitionStash(id, networkId);
    else setTableMode(id, 'partitioned', undefined, networkId);
  },
  async asymmetric({ node: { id }, networkId, table: { asymmetric, manualEdited } }) {
    const { setTableMode, setAsymmetricNpt } = useModelStore.getState();
    if (!asymmetric) return setTableMode(id, 'asymmetric', undefined, networkId);
    // Without hand-edits the rules are written back at once and marked as seeded. After a
    // confirmed overwrite that mark is left out.
    if (!manualEdited) return setAsymmetricNpt(id, asymmetric, { seeded: true }, networkId);
    if (await confirmOverwriting('Re-opening the rules editor will overwrite', 'Use rules'))
      setAsymmetricNpt(id, asymmetric, undefined, networkId);
  },
  async boolean({ node: { id }, networkId, table, info: { liveBooleanStash } }) {
    const { setTableMode, setBooleanNpt } = useModelStore.getState();
    // A missing stash and one with an empty parentIds both end here, but dropSpec is true only
    // when the stash is missing while the table still has a boolean entry.
    if (!liveBooleanStash?.parentIds.length)
      return setTableMode(id, 'boolean', { dropSpec: !!table.boolean && !liveBooleanStash }, networkId);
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

/**
 * The text passed as what begins the sentence and must end in its verb, as in "will overwrite",
 * because the object is appended to it. Callers go on only when the promise gives true.
 */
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

/**
 * The type alone is not enough: missing or empty probabilities mean that there is no grid to keep.
 */
function isGrid(table: NodeTable) {
  return isManualType(table) && !!table.probabilities?.length;
}
