import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { columnFacts } from '../../model/dataTables/columnTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import type { DataRole } from '../../model/dataTables/dataRoleTable';
import { isFailureWord, isSurvivalWord, statusCoding } from '../../model/dataTables/roleCells';
import { columnOutline, FEW_ROWS, isNumericColumn, looksLikeRowId } from './columnProfile';
import type { RoleMap } from './mapColumnsToRoles';

/** What people call the columns. */
const NAMES: Record<string, RegExp> = {
  trials: /\b(?:trials?|demands?|tests|tested|attempts?|total)\b|^[nm]$/i,
  successes: /success|fail|\b(?:positives?|hits|defects?|defective)\b|^[xk]$/i,
  events:
    /event|fail|fault|defect|incident|accident|death|injur|infection|\b(?:falls|claims|cases|outages)\b/i,
  exposure: /expos|hour|time|demand|distance|person|population|\b(?:days|years|km|miles)\b/i,
  estimate: /\b(?:estimate|effect|mean|yi)\b/i,
  se: /(?<![a-z])(?:sei?|std|standard)(?![a-z])/i,
  time: /time|hours|duration|\b(?:life|lives|lifetime|days|weeks|months|years|cycles)\b/i,
  status: /status|fail|event|censor|dead|death|died/i,
};

/** They tell when or which, not how much. */
const NO_AMOUNT = /^(year|month|day|date|id|serial|number|code)$/i;

/**
 * The map with a column for each role that needs one and has none, where a name decides or only one column will do.
 * Anything else might be a wrong figure at one click: the user is asked.
 */
export function guessColumnsForRoles(construct: LearningConstruct, table: DataTable, map: RoleMap): RoleMap {
  const guessed = { ...map };
  const { pooling } = construct.spec;
  // Without statuses every unit would count as failed, and without names groups would only be numbered.
  const isSought = ({ key, type, optional }: DataRole) =>
    !guessed[key] && (!optional || type === 'status' || (key === 'group' && pooling === 'perGroup'));
  const open = () => dataRolesOf(construct).filter(isSought);
  const free = (role: DataRole) =>
    table.columns.filter((name) => !Object.values(guessed).includes(name) && mayBe(role, table, name));
  for (const role of open()) {
    const named = free(role).filter((name) => NAMES[role.key]?.test(name));
    if (named.length === 1) guessed[role.key] = named[0];
  }
  const left = open().map((role) => ({
    key: role.key,
    columns: free(role).filter((name) => role.type !== 'number' || varies(table, name)),
  }));
  for (const { key, columns } of left) {
    const isWanted = left.some((other) => other.key !== key && other.columns.includes(columns[0]));
    if (columns.length === 1 && !isWanted) guessed[key] = columns[0];
  }
  return guessed;
}

function mayBe({ key, type }: DataRole, table: DataTable, name: string): boolean {
  if (type === 'status') return hasStatuses(table, name);
  const outline = columnOutline(table, name);
  if (key === 'group') return outline.kind === 'text' && !hasStatuses(table, name);
  if (NO_AMOUNT.test(name.trim())) return false;
  if (type === 'group') return outline.kind === 'text' && !looksLikeRowId(outline, table.rows.length);
  return isNumericColumn(table, name) && !outline.isUnnamed && !looksLikeRowId(outline, table.rows.length);
}

/** Two values in many rows are a yes/no or a group. */
function varies(table: DataTable, name: string) {
  const { length } = table.rows;
  return columnOutline(table, name).levelsUpTo(3) >= (length > FEW_ROWS ? 3 : Math.min(2, length));
}

/** Words for a status are more than the known ones: with one of those, the others are asked for. */
const FEW_STATUSES = 4;

function hasStatuses(table: DataTable, name: string): boolean {
  const { label, levelsUpTo } = columnOutline(table, name);
  if (levelsUpTo(FEW_STATUSES + 1) > FEW_STATUSES) return false;
  const { present } = columnFacts(table.rows, table.columns.indexOf(name));
  const isStatus = (text: string) => isFailureWord(text) || isSurvivalWord(text);
  if (label) return present.some(isStatus);
  return present.length > 0 && (present.every(isStatus) || statusCoding(present) === '1/2');
}
