import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import { type ColumnProfile, columnProfile, looksLikeRowId } from './columnProfile';
import type { RoleMap } from './mapColumnsToRoles';

const isNumeric = ({ kind }: ColumnProfile) => kind === 'number' || kind === 'count';
const isCount = ({ kind }: ColumnProfile) => kind === 'count';
const hasTwoValues = ({ kind, levels }: ColumnProfile) =>
  kind === 'yes/no' || (kind === 'count' && levels === 2);

/**
 * What a column must hold to be taken for a role whose name it does not bear; what comes first is taken before the
 * rest. Roles that only names can tell apart, as trials and successes, are not guessed.
 */
const LOOKS: Record<string, ((facts: ColumnProfile) => boolean)[]> = {
  status: [hasTwoValues],
  value: [({ kind }) => kind === 'number', isNumeric],
  time: [({ kind }) => kind === 'number', isNumeric],
  events: [isCount],
  exposure: [({ kind }) => kind === 'number', isNumeric],
  category: [({ kind }) => kind === 'text'],
};

/** A column whose name speaks of the role is taken before the others. */
const NAMES: Record<string, RegExp> = {
  events: /event|fail|fault|defect|incident|accident|death/i,
  exposure: /expos|hour|time|demand|distance/i,
};

/** They count nothing. */
const CALENDAR = /^(year|month|day|date)$/i;

/** The map with a column for each role that needs one and has none, where the columns' values suggest it. */
export function guessColumnsForRoles(construct: LearningConstruct, table: DataTable, map: RoleMap): RoleMap {
  const { columns, rows } = table;
  const guessed = { ...map };
  const keys = dataRolesOf(construct).flatMap(({ key, optional }) => (optional || map[key] ? [] : [key]));
  for (const key of Object.keys(LOOKS).filter((each) => keys.includes(each))) {
    const free = columns.flatMap((name, column) => {
      if (Object.values(guessed).includes(name) || CALENDAR.test(name.trim())) return [];
      const facts = columnProfile(rows, column);
      const isNamed = !!NAMES[key]?.test(name);
      const isRowId = !isNamed && looksLikeRowId(facts, rows.length);
      return isRowId || facts.missing === 1 ? [] : [{ name, facts, isNamed }];
    });
    const fitting = LOOKS[key].flatMap((looks) => free.filter(({ facts }) => looks(facts)));
    const found = fitting.find(({ isNamed }) => isNamed) ?? fitting[0];
    if (found) guessed[key] = found.name;
  }
  return guessed;
}
