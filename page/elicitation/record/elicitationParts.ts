/*
 * Splits an elicited table into parts, one for each combination of the partition factors' values,
 * and gives each part its key, label, usual case and own record. Keys link it all: `partKeyOf`
 * builds them from a case, and the same text looks up a part's settings, tells whether it is fixed
 * and sorts answers into parts. `partElicitation` then yields a record without the partition
 * factors. The last function decides whether a table is small and discrete enough to be asked
 * about case by case.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationRecord, FactorValue } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { isDiscreteFactor, isPartFixed, partitionFactors } from '../../model/elicitation/partitionFactors';
import { factorValueWords } from './answerTexts';
import { factorNode, factorValues, referenceConfig, valueCount } from './questionCases';

/** Above this, the cases of a table are not asked about one by one. */
const EVERY_CASE_LIMIT = 4096;

/** One combination of the partition factors' values. */
export interface ElicitationPart {
  /**
   * The part's values joined by "|" in the order of the partition factors, such as "winter|north".
   */
  key: string;
  states: ElicitationCase;
}

/** All parts of the table; the first partition factor changes slowest. */
export function elicitationParts(network: Network, record: ElicitationRecord): ElicitationPart[] {
  const factors = partitionFactors(record);
  // Without this return the reduce below would yield its seed, one part with no states.
  if (!factors.length) return [];
  // Each factor multiplies the cases so far by its values: winter and summer, then north and
  // south, give winter|north, winter|south, summer|north, summer|south. A factor whose node is
  // gone has no values and leaves no parts at all.
  const combinations = factors.reduce<ElicitationCase[]>(
    (cases, { id }) => {
      const values = factorValues(network, id);
      return cases.flatMap((states) => values.map((value) => ({ ...states, [id]: value })));
    },
    [{}],
  );
  return combinations.map((states) => ({ key: partKeyOf(record, states), states }));
}

/** The parts that the expert is asked about. */
export function askedParts(network: Network, record: ElicitationRecord): ElicitationPart[] {
  return elicitationParts(network, record).filter(({ key }) => !isPartFixed(record, key));
}

/** The usual case, in a part that has questions. */
export function askedReference(network: Network, record: ElicitationRecord): ElicitationCase {
  const reference = referenceConfig(record);
  if (!isPartFixed(record, partKeyOf(record, reference))) return reference;
  // The first asked part overrides just the partition factors. With every part fixed there is
  // nothing to spread, and the usual case is returned as it is.
  return { ...reference, ...askedParts(network, record)[0]?.states };
}

/**
 * A factor that the case leaves out keeps its place as empty text: season wet without a region
 * gives "wet|".
 */
export function partKeyOf(record: ElicitationRecord, config: ElicitationCase): string {
  return partitionFactors(record)
    .map(({ id }) => String(entryOf(config, id) ?? ''))
    .join('|');
}

/** The usual case within the part that the case lies in. */
export function partReferenceConfig(record: ElicitationRecord, config: ElicitationCase): ElicitationCase {
  // Factors without a value are left out, as an undefined one would overwrite the usual value in
  // the spread below.
  const states = partitionFactors(record)
    .filter(({ id }) => entryOf(config, id) !== undefined)
    .map(({ id }) => [id, config[id]]);
  return { ...referenceConfig(record), ...Object.fromEntries(states) };
}

/** "Season winter, Region north" */
export function partLabel(network: Network, record: ElicitationRecord, part: ElicitationPart): string {
  return valuesLabel(
    network,
    partitionFactors(record).map(({ id }) => [id, part.states[id]]),
  );
}

export function valuesLabel(network: Network, values: [factorId: string, value: FactorValue][]): string {
  return values
    .map(([id, value]) => {
      const parent = factorNode(network, id);
      return `${parent?.name ?? id} ${factorValueWords(parent, value)}`;
    })
    .join(', ');
}

/** The record of one part, as if the partition factors were no parents. */
export function partElicitation(record: ElicitationRecord, part: ElicitationPart): ElicitationRecord {
  const split = new Set(partitionFactors(record).map(({ id }) => id));
  // The fields that describe the split are dropped from the result. Answers are still matched to
  // the part through the whole record, which has them.
  const { partitionBy, parts, partEffects, homePart, ...rest } = record;
  const family = entryOf(parts, part.key)?.family;
  return {
    ...rest,
    model: family && family !== 'auto' ? { ...record.model, family } : record.model,
    parents: record.parents.filter(({ id }) => !split.has(id)),
    interactions: record.interactions.filter((pair) => !pair.some((id) => split.has(id))),
    constraints: record.constraints.filter(({ parent }) => !split.has(parent)),
    answers: record.answers
      .filter(({ config }) => partKeyOf(record, config) === part.key)
      .map((answer) => ({ ...answer, config: withoutFactors(answer.config, split) })),
  };
}

export function withoutFactors(config: ElicitationCase, factorIds: ReadonlySet<string>): ElicitationCase {
  return Object.fromEntries(Object.entries(config).filter(([id]) => !factorIds.has(id)));
}

/** Why the node's cases can't all be asked about; nothing when they can. */
export function everyCaseBlocker(
  network: Network,
  node: Node,
  { parents }: ElicitationRecord,
): string | undefined {
  if (!parents.length) return `${node.name} has no factors: its one question is already every case.`;
  const number = parents.find((factor) => !isDiscreteFactor(factor));
  if (number) {
    const name = factorNode(network, number.id)?.name ?? number.id;
    return `${name} is a number, not a set of states, so its cases cannot be listed. Give ${name} states, or let the fit fill in between the values asked at.`;
  }
  // A factor whose parent is gone counts as 1, so it can't bring the product to 0. Twelve factors
  // of two states make 4096 cases, which is still allowed; a thirteenth makes 8192.
  const cases = parents.reduce((product, { id }) => product * valueCount(network, id), 1);
  return cases > EVERY_CASE_LIMIT
    ? `${node.name} has ${cases} cases, more than the ${EVERY_CASE_LIMIT} that can be asked about one by one.`
    : undefined;
}
