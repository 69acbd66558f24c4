import { entryOf } from '../../../common/document/entryOf';
import type {
  ElicitationFactor,
  ElicitationPartSettings,
  ElicitationRecord,
} from '../../../common/document/tableTypes';

/** A table is split by at most so many factors. */
export const MAX_PARTITION_FACTORS = 2;

export type DiscreteFactor = Extract<ElicitationFactor, { kind: 'discrete' }>;

/** The factors whose values split the table into parts; each part has answers of its own. */
export function partitionFactors(record: ElicitationRecord): DiscreteFactor[] {
  const discrete = record.parents.filter(isDiscreteFactor);
  if (asksEveryCase(record)) return discrete;
  return (record.partitionBy ?? [])
    .flatMap((partition) => discrete.find(({ id }) => id === partition) ?? [])
    .slice(0, MAX_PARTITION_FACTORS);
}

/** Every combination of the factors is asked about, and nothing is inferred. */
export function asksEveryCase({ everyCase, parents }: ElicitationRecord): boolean {
  return !!everyCase && parents.length > 0 && parents.every(isDiscreteFactor);
}

export function isPartitionedRecord(record: ElicitationRecord): boolean {
  return partitionFactors(record).length > 0;
}

/** Whether the other factors act the same way in every part. */
export function partEffectsMode(record: ElicitationRecord): 'shared' | 'separate' {
  return asksEveryCase(record) ? 'separate' : (record.partEffects ?? 'shared');
}

/** The outcome that the part always has, if it has one. */
export function isPartFixed({ parts }: ElicitationRecord, partKey: string): ElicitationPartSettings['fixed'] {
  return entryOf(parts, partKey)?.fixed;
}

export function isDiscreteFactor(factor: ElicitationFactor): factor is DiscreteFactor {
  return factor.kind === 'discrete';
}

/** The record asking about every case, or inferring most of them again. */
export function withEveryCase(record: ElicitationRecord, on: boolean): ElicitationRecord {
  if (on) {
    const { partitionBy, homePart, partEffects, ...rest } = record;
    return { ...rest, everyCase: true };
  }
  const { everyCase, parts, ...rest } = record;
  return rest;
}

/** The record split by other factors, or by none. What was said of single parts stays while the parts are the same. */
export function withPartitionBy(record: ElicitationRecord, factorIds: string[]): ElicitationRecord {
  const { partitionBy = [], parts, homePart, ...rest } = record;
  const chosen = factorIds.slice(0, MAX_PARTITION_FACTORS);
  if (chosen.join() === partitionBy.join()) return record;
  if (!chosen.length) return rest;
  const places = chosen.map((id) => partitionBy.indexOf(id));
  const isSameSplit = chosen.length === partitionBy.length && !places.includes(-1);
  if (!parts || !isSameSplit) return { ...rest, partitionBy: chosen };
  // A part's key names its values in the order of the factors.
  const moved = Object.entries(parts).map(([key, settings]) => {
    const values = key.split('|');
    return [places.map((place) => values[place]).join('|'), settings];
  });
  return { ...rest, partitionBy: chosen, parts: Object.fromEntries(moved) };
}
