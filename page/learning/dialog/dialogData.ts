import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { learningKindInfo } from '../../../common/learning/learningKinds';
import { sameDataTable } from '../../engine/constructs/sharedDataTables';
import { injectDataTable } from '../../model/dataTables/constructTables';
import { columnTypesFromRoles, constructDataWithMap, dataRolesOf } from '../../model/dataTables/dataRoles';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { networkById } from '../../model/store/storeModelHelpers';
import { type BuilderData, hasOtherColumns, storedData } from '../builders/builderData';
import { type BuilderName, builderName } from '../builders/builderName';
import { guessColumnsForRoles } from '../data/guessColumnsForRoles';
import { mapColumnsToRoles, type RoleMap } from '../data/mapColumnsToRoles';
import { type DialogForm, type DialogKind, formPreset, withWithinVar } from './dialogForm';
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
export function dialogConstruct({ form, editId }: DialogState, model: Model): LearningConstruct {
  const network = model.constructs?.find(({ id }) => id === editId)?.network;
  return {
    id: editId ?? 'new construct',
    group: '',
    kind: form.kind,
    spec: dialogSpec(form),
    ...(network !== undefined && { network }),
  };
}

export function editedNetwork({ editId }: Pick<DialogState, 'editId'>, model: Model) {
  return networkById(model, model.constructs?.find(({ id }) => id === editId)?.network);
}

export function dialogName(state: DialogState, model: Model): BuilderName {
  const { defaultName } = learningKindInfo(state.form.kind, formPreset(state.form));
  return builderName(model, state.editId, state.form.name, defaultName);
}

/** The data that a dialog opens with: those of the edited network, or the data set that it was started from. */
export function openedData(state: DialogState, model: Model, seed: Seed = {}): DialogState {
  const edited = model.constructs?.find(({ id }) => id === state.editId);
  const stored = edited?.kind === state.form.kind ? storedData(model, edited) : undefined;
  if (stored) return { ...state, data: stored };
  if (edited || !seed.table) return followed(state, undefined, model);
  const opened = [state, withMeasurements(state)].find((each) => fits(each, seed.table!, model));
  if (!seed.always && !opened) return followed(state, undefined, model);
  const { table } = seed;
  const start = opened ?? state;
  return followed(
    { ...start, data: { table, map: foundColumns(start, table, model) }, userData: true },
    start,
    model,
  );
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
  const construct = dialogConstruct(state, model);
  return guessColumnsForRoles(construct, table, mapColumnsToRoles(construct, table, saved));
}

export interface Seed {
  table?: DataTable;
  /** It is read even when nothing tells which columns have the roles. */
  always?: boolean;
}

/** After a change: the table follows the form, or the form follows the table. */
export function followed(state: DialogState, before: DialogState | undefined, model: Model): DialogState {
  const { data, userData } = state;
  const isStored = !!data && !!model.dataTables?.some(({ id }) => id === data.table.id);
  return data && (userData || isStored)
    ? withDataOfTable(state, before, model, isStored)
    : withOwnTable(state, model);
}

function rolesOf({ form }: DialogState) {
  const keys = dataRolesOf({ kind: form.kind, spec: dialogSpec(form) }).map(({ key }) => key);
  return `${form.kind}|${keys.join()}`;
}

function withDataOfTable(
  state: DialogState,
  before: DialogState | undefined,
  model: Model,
  isStored: boolean,
): DialogState {
  let { data = undefined as never, draft, userData } = state;
  const hasNewRoles = !!before && rolesOf(before) !== rolesOf(state);
  if (hasNewRoles || isPastedOver(state, before))
    data = { ...data, map: foundColumns(state, draft ?? data.table, model, data.map) };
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

/** The specification with the data of the table. */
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

/** The columns' names where they differ from the roles'. */
const CAPTIONS: Partial<Record<DialogKind | 'failureOnDemand', Record<string, string>>> = {
  failureOnDemand: { trials: 'demands (n)', successes: 'failures (x)' },
};

/** A table of the dialog's own, with the data that stand in the form. */
function withOwnTable(state: DialogState, model: Model): DialogState {
  const construct = dialogConstruct(state, model);
  const own = constructDataWithMap(construct);
  if (!own) return { ...state, data: undefined };
  const captions = CAPTIONS[state.form.preset as 'failureOnDemand'] ?? {};
  const captionOf = new Map(Object.entries(captions).map(([key, caption]) => [own.map[key], caption]));
  const renamed = (column: string) => captionOf.get(column) ?? column;
  const map = Object.fromEntries(Object.entries(own.map).map(([key, column]) => [key, renamed(column)]));
  const types = columnTypesFromRoles(construct, map);
  const table: DataTable = {
    id: state.data?.table.id ?? newDataTableId(),
    name: tableName(state, model),
    columns: own.columns.map(renamed),
    rows: own.rows,
    ...(Object.keys(types).length && { types }),
    origin: { kind: 'dialog' },
  };
  const shown = state.data?.table;
  const isSame = !!shown && shown.name === table.name && sameDataTable(shown, table);
  return { ...state, data: { table: isSame ? shown : table, map } };
}
