import type { ElicitationFactor, ElicitationRecord } from '../../../common/document/tableTypes';

export type Direction = ElicitationRecord['constraints'][number]['direction'];

/** The record with members of one factor changed; a member set to undefined goes. */
export function withFactor(record: ElicitationRecord, factorId: string, changes: object): ElicitationRecord {
  const parents = record.parents.map((factor) => {
    if (factor.id !== factorId) return factor;
    const members = Object.entries({ ...factor, ...changes }).filter(([, value]) => value !== undefined);
    return Object.fromEntries(members) as unknown as ElicitationFactor;
  });
  return { ...record, parents };
}

export function directionOf({ constraints }: ElicitationRecord, factorId: string): Direction | undefined {
  return constraints.find(({ parent }) => parent === factorId)?.direction;
}

/** The record with the way in which a factor pushes; without one it may push either way. */
export function withDirection(
  record: ElicitationRecord,
  factorId: string,
  direction: Direction | undefined,
): ElicitationRecord {
  const others = record.constraints.filter(({ parent }) => parent !== factorId);
  return {
    ...record,
    constraints: direction ? [...others, { parent: factorId, direction }] : others,
  };
}

/** The factors whose effect changes with this one. */
export function interactionPartners({ interactions }: ElicitationRecord, factorId: string): string[] {
  return interactions
    .filter((pair) => pair.includes(factorId))
    .map(([first, second]) => (first === factorId ? second : first));
}

export function withInteractionPartners(
  record: ElicitationRecord,
  factorId: string,
  partners: string[],
): ElicitationRecord {
  const others = record.interactions.filter((pair) => !pair.includes(factorId));
  return {
    ...record,
    interactions: [...others, ...partners.map((partner): [string, string] => [factorId, partner])],
  };
}

/** A range after one of its ends was typed. Both may be on their way to new values, so they stay as typed. */
export function withRangeEnd(
  range: readonly [number, number] | undefined,
  end: 'low' | 'high',
  value: number,
): [number, number] {
  return end === 'low' ? [value, range?.[1] ?? value + 1] : [range?.[0] ?? value - 1, value];
}
