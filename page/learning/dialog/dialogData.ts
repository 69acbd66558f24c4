import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { learningKindInfo, learningPreset } from '../../../common/learning/learningKinds';
import { sameDataTable } from '../../engine/constructs/sharedDataTables';
import { codesInForm } from '../../model/dataTables/columnCodes';
import { injectDataTable } from '../../model/dataTables/constructTables';
import { columnTypesFromRoles, constructDataWithMap, dataRolesOf } from '../../model/dataTables/dataRoles';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { withRenamedColumns } from '../../model/dataTables/renamedColumns';
import { networkById } from '../../model/document/modelLookUps';
import { type BuilderData, hasOtherColumns, storedData } from '../builders/builderData';
import { type BuilderName, builderName } from '../builders/builderName';
import { columnOutline } from '../data/columnProfile';
import { mapColumnsToRoles, type RoleMap } from '../data/mapColumnsToRoles';
import { type DialogForm, formPreset, hasRawValues, withWithinVar } from './dialogForm';
import { dialogSpec } from './dialogSpec';
import { dataOfSpec } from './storedForm';

/** The form, and the data table that belongs to it. */
export interface DialogState extends BuilderData {
  form: DialogForm;
  /** The construct that is edited; null for a new one. */
  editId: string | null;
  /** The user chose or edited the table: the form's data follow it. Else the table follows the form. */
  userData: boolean;
}

/** The network that the form stands for, as the data parts need it. */
export function dialogConstruct({ form, editId, data, draft }: DialogState, model: Model): LearningConstruct {
  const { network, dataTable } = model.constructs?.find(({ id }) => id === editId) ?? {};
  const reads = data && { id: data.table.id, map: data.map };
  return {
    id: editId ?? 'new construct',
    group: '',
    kind: form.kind,
    spec: dialogSpec(form),
    ...(network !== undefined && { network }),
    ...(reads && { dataTable: { ...reads, ...codesInForm(reads, draft ?? data.table, dataTable) } }),
  };
}

export function editedNetwork({ editId }: Pick<DialogState, 'editId'>, model: Model) {
  return networkById(model, model.constructs?.find(({ id }) => id === editId)?.network);
}

export function dialogName(state: DialogState, model: Model): BuilderName {
  const { defaultName } = learningKindInfo(state.form.kind, formPreset(state.form));
  const edited = model.constructs?.find(({ id }) => id === state.editId);
  const opened = edited && learningKindInfo(edited.kind, learningPreset(edited)).defaultName;
  return builderName(model, state.editId, state.form.name, defaultName, opened);
}

/** The data that a dialog opens with: those of the edited network, or the data set that it was started from. */
export function openedData(state: DialogState, model: Model, seed?: DataTable): DialogState {
  const edited = model.constructs?.find(({ id }) => id === state.editId);
  const stored = edited?.kind === state.form.kind ? storedData(model, edited) : undefined;
  if (stored) return { ...state, data: stored };
  if (edited || !seed) return followed(state, undefined, model);
  const start = fits(state, seed, model) ? state : withMeasurements(state);
  const map = foundColumns(start, seed, model);
  const form: DialogForm = hasNoGroups(start.form, seed)
    ? { ...start.form, pooling: 'shared', priorTreatment: 'fixed' }
    : start.form;
  const opened = { ...start, form };
  return followed({ ...opened, data: { table: seed, map }, userData: true }, opened, model);
}

/** Measurements without any column that could tell groups apart have one average. */
function hasNoGroups(form: DialogForm, table: DataTable): boolean {
  const mayBeGroup = (name: string) => columnOutline(table, name).label;
  return form.kind === 'normal' && hasRawValues(form) && !table.columns.some(mayBeGroup);
}

/** An average learns from estimates with their errors, or from the measurements themselves. */
function withMeasurements({ form, ...rest }: DialogState): DialogState {
  return { ...rest, form: form.kind === 'normal' ? withWithinVar(form, 'common') : form };
}

/** Whether each role that needs a column has one. */
function fits(state: DialogState, table: DataTable, model: Model): boolean {
  const map = foundColumns(state, table, model);
  return dataRolesOf(dialogConstruct(state, model)).every(({ key, optional }) => optional || map[key]);
}

function foundColumns(state: DialogState, table: DataTable, model: Model, saved: RoleMap = {}): RoleMap {
  return mapColumnsToRoles(dialogConstruct(state, model), table, saved);
}

/** After a change: the table follows the form, or the form follows the table. */
export function followed(state: DialogState, before: DialogState | undefined, model: Model): DialogState {
  const { data, userData } = state;
  const isStored = !!data && !!model.dataTables?.some(({ id }) => id === data.table.id);
  return data && (userData || isStored)
    ? withDataOfTable(state, before, model, isStored)
    : withOwnTable(state, model);
}

/** With an answer for each group their column is sought too. */
function rolesOf({ form }: DialogState) {
  const keys = dataRolesOf({ kind: form.kind, spec: dialogSpec(form) }).map(({ key }) => key);
  return `${form.kind}|${form.pooling}|${keys.join()}`;
}

function withDataOfTable(
  state: DialogState,
  before: DialogState | undefined,
  model: Model,
  isStored: boolean,
): DialogState {
  let { data = undefined as never, draft, userData } = state;
  const shown = before?.data?.table.id === data.table.id ? (before.draft ?? before.data.table) : undefined;
  if (shown) data = withRenamedColumns(data, shown, draft ?? data.table);
  const hasNewRoles = !!before && rolesOf(before) !== rolesOf(state);
  if (hasNewRoles || isPastedOver(state, before)) {
    const known = { ...data.before, ...data.map };
    data = { ...data, map: foundColumns(state, draft ?? data.table, model, known), before: known };
  }
  if (hasNewRoles) userData ||= before.form.kind === state.form.kind;
  const name = isStored ? data.table.name : tableName(state, model);
  if (name !== data.table.name) {
    data = { ...data, table: { ...(draft ?? data.table), name } };
    draft = undefined;
  }
  const next = { ...state, data, draft, userData };
  const isRead =
    before?.userData === userData && before.data === data && before.draft === draft && !hasNewRoles;
  return userData && !isRead ? { ...next, form: formWithTable(next, model) } : next;
}

/** Whether other data took the place of those in the same table, so that their columns have no roles yet. */
function isPastedOver({ data, draft }: DialogState, before: DialogState | undefined) {
  if (!before?.data || before.data.table.id !== data!.table.id) return false;
  const { columns } = before.draft ?? before.data.table;
  return hasOtherColumns(columns, (draft ?? data!.table).columns);
}

function tableName(state: DialogState, model: Model) {
  return uniqueTableName(model, `${dialogName(state, model).inEffect} data`);
}

/** The spec with the data of the table. */
function specWithTable(state: DialogState, model: Model): LearningSpec {
  const construct = dialogConstruct(state, model);
  const { table, map, rows } = state.data!;
  return injectDataTable(construct, construct.spec, state.draft ?? table, map, rows);
}

function formWithTable(state: DialogState, model: Model): DialogForm {
  const { form } = state;
  const read = dataOfSpec(form.kind, specWithTable(state, model));
  // What is being typed as a prior count stays as it is typed.
  const priorCounts = new Map(form.rows.map(({ group, a }) => [group, a]));
  const rows =
    form.kind === 'multinomial'
      ? read.rows?.map((row) => ({ ...row, a: priorCounts.get(row.group) ?? '1' }))
      : read.rows;
  return { ...form, ...read, ...(rows && { rows }), source: undefined };
}

/** A table of the dialog's own, with the data that stand in the form. */
function withOwnTable(state: DialogState, model: Model): DialogState {
  const construct = dialogConstruct(state, model);
  const own = constructDataWithMap(construct);
  if (!own) return { ...state, data: undefined };
  const { map, columns, rows } = own;
  const types = columnTypesFromRoles(construct, map);
  const table: DataTable = {
    id: state.data?.table.id ?? newDataTableId(),
    name: tableName(state, model),
    ...{ columns, rows },
    ...(Object.keys(types).length && { types }),
    origin: { kind: 'dialog' },
  };
  const shown = state.data?.table;
  const isSame = !!shown && shown.name === table.name && sameDataTable(shown, table);
  return { ...state, data: { table: isSame ? shown : table, map } };
}
