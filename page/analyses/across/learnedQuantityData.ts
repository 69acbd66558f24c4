import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { groupIds } from '../../../common/learning/groupIds';
import type { GroupData } from '../../../common/routes/analysisRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** A row of the data; cells may be blank. */
type Row = Record<string, unknown>;

/** The data behind a learned parameter, for the classical tests; nothing where they are of no such kind. */
export function learnedQuantityData(model: Model, networkId: string, nodeId: string): GroupData | undefined {
  const construct = constructOfNetwork(model, networkId);
  if (!construct || entryOf(construct.roles, nodeId)?.role !== 'parameter') return undefined;
  const rows = rowsOf(construct.spec, nodeId);
  return rows.length ? READERS[construct.kind]?.(rows) : undefined;
}

/** All rows, or those of the node's group where every group has a parameter of its own. */
function rowsOf({ rows = [], pooling, labelIds }: LearningSpec, nodeId: string): Row[] {
  const all = rows as unknown as Row[];
  if (pooling !== 'perGroup') return all;
  const groupOf = ({ group }: Row) => String(group ?? '').trim();
  const names = [...new Set(all.map(groupOf))];
  const ids = groupIds(names, labelIds?.group);
  const groups = names.map((group, i) => ({ group, id: ids[i] }));
  const own = groups.filter(({ id }) => nodeId.endsWith(`_${id}`));
  // "b" ends the node of "a b" too, where ids hold underscores.
  const [fits] = own.sort((a, b) => b.id.length - a.id.length);
  return fits ? all.filter((row) => groupOf(row) === fits.group) : [];
}

/** Rows with a blank cell tell nothing: a missing exposure is none of length 0. */
function complete<Key extends string>(rows: readonly Row[], ...keys: Key[]): Record<Key, number>[] {
  return rows.flatMap((row) => {
    const cells = keys.map((key) => [key, isBlank(row[key]) ? Number.NaN : Number(row[key])] as const);
    return cells.every(([, value]) => isFiniteNumber(value))
      ? [Object.fromEntries(cells) as Record<Key, number>]
      : [];
  });
}

function isBlank(cell: unknown) {
  return cell === null || cell === undefined || String(cell).trim() === '';
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

const READERS: Partial<Record<LearningKind, (rows: readonly Row[]) => GroupData | undefined>> = {
  betaBinomial(rows) {
    const counts = complete(rows, 'n', 'x');
    return { type: 'proportion', n: sum(counts.map(({ n }) => n)), x: sum(counts.map(({ x }) => x)) };
  },
  eventRate(rows) {
    const counts = complete(rows, 'events', 'exposure');
    return {
      type: 'rate',
      events: sum(counts.map(({ events }) => events)),
      exposure: sum(counts.map(({ exposure }) => exposure)),
    };
  },
  normal(rows) {
    if (rows.some(({ values }) => Array.isArray(values)))
      return {
        type: 'values',
        values: rows.flatMap(({ values }) => (Array.isArray(values) ? values.filter(isFiniteNumber) : [])),
      };
    const [only] = rows.length === 1 ? complete(rows, 'estimate', 'se') : [];
    return only && { type: 'estimate', ...only };
  },
  distributionFit: (rows) => ({
    type: 'values',
    values: complete(rows, 'value').map(({ value }) => value),
  }),
  lifetime(rows) {
    const known = rows.filter((row) => complete([row], 'time').length);
    return {
      type: 'lifetimes',
      time: known.map(({ time }) => Number(time)),
      failed: known.map(({ survived }) => !survived),
    };
  },
};
