import type { DataColumnType } from '../../../common/document/documentTypes';
import type { ColumnProfile } from './columnProfile';

export interface InputTableRow {
  /** The column. */
  name: string;
  /** The role's key; "unused" for a column that is not read. */
  role: string;
  /** The keys that may be chosen for it. */
  roles: readonly string[];
  /** Its role cannot be changed; the outcome, the trials and the exposure are such rows unless told otherwise. */
  fixed?: boolean;
  /** Absent until there was time for it. */
  facts?: ColumnProfile;
  /** The type that the data table states. */
  declared?: DataColumnType;
  warning?: string;
  warningActions?: { label: string; onClick(): void }[];
}

export type RoleWords = Record<string, string>;

export const DEFAULT_ROLE_WORDS: RoleWords = {
  covariate: 'covariate',
  category: 'category',
  grouping: 'grouping',
  unused: 'not used',
  outcome: 'outcome',
  trials: 'trials',
  exposure: 'exposure',
};

export const ROLE_TIPS: RoleWords = {
  covariate: 'a number with one slope',
  category: 'fixed effects: an effect for each level against the first',
  grouping: 'random effects: levels drawn from one population whose spread is learned',
  unused: 'left out of the model; its values stay with the data',
};

const FIXED_ROLES = ['outcome', 'trials', 'exposure'];

export function isFixedRow({ fixed, role }: InputTableRow): boolean {
  return fixed ?? FIXED_ROLES.includes(role);
}

const COUNT_ROLE_WORDS =
  /\b(?:n|x|trials?|successes|failures|events?|counts?|deaths|cases|demands|positives?)\b/i;

/** What the keys of a learned network's columns ("x:speed") are called in the forms. */
const USES: Record<string, string | undefined> = {
  x: 'covariate',
  v: 'covariate',
  y: 'outcome',
  f: 'grouping',
};

/** Whole numbers are called a count or a number by what they are used for; nothing while they are not known. */
export function displayColumnKind(
  { facts, declared, role: key }: InputTableRow,
  roleWords: RoleWords = {},
): string | undefined {
  const role = USES[key.split(':')[0]] ?? key;
  if (facts?.kind !== 'count') return facts?.kind;
  if (declared === 'continuous') return 'number';
  if (declared === 'integer' || role === 'unused' || role === 'trials') return 'count';
  if (role === 'covariate' || role === 'exposure') return 'number';
  if (['category', 'grouping', 'outcome'].includes(role)) return 'count';
  return COUNT_ROLE_WORDS.test(`${role} ${roleWords[role] ?? ''}`) ? 'count' : 'number';
}
