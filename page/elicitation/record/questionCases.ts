import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import type {
  ElicitationAnswer,
  ElicitationFactor,
  ElicitationRecord,
  FactorValue,
} from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { isRankedLogit } from '../../model/elicitation/elicitationRecord';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';

/** One case that the expert is asked about. */
export interface ElicitationQuestion {
  key: string;
  config: ElicitationCase;
  role: ElicitationAnswer['role'];
  /** The factors that are not at their usual value. */
  moved: string[];
}

/** Stands in a key for a factor that the case says nothing about; no value reads like it. */
const NO_VALUE = '\0';

/** The same for a question and for the answer to it. */
export function answerKey(config: ElicitationCase, { parents }: Pick<ElicitationRecord, 'parents'>): string {
  return parents.map(({ id }) => `${id}=${entryOf(config, id) ?? NO_VALUE}`).join('|');
}

/** Every factor at its usual value. */
export function referenceConfig({ parents }: ElicitationRecord): ElicitationCase {
  return Object.fromEntries(parents.map(({ id, reference }) => [id, reference]));
}

export function factorNode(network: Network, factorId: string): Node | undefined {
  return network.nodes.find(({ id }) => id === factorId);
}

/** None when the factor's parent is gone. */
export function factorValues(network: Network, factorId: string): FactorValue[] {
  const parent = factorNode(network, factorId);
  return parent ? nodeStateValues(parent) : [];
}

/** Whether every factor still has its value in the case. */
export function isPossibleCase(
  network: Network,
  { parents }: Pick<ElicitationRecord, 'parents'>,
  config: ElicitationCase,
): boolean {
  return parents.every((factor) => hasValue(network, factor, entryOf(config, factor.id)));
}

/** Whether the factor can have the value, as it is now: it may have lost a state, or become a number. */
export function hasValue(
  network: Network,
  { id, kind }: Pick<ElicitationFactor, 'id' | 'kind'>,
  value: FactorValue | undefined,
): boolean {
  return kind === 'discrete' ? factorValues(network, id).includes(value!) : typeof value === 'number';
}

/** At least 1, also for a factor whose parent is gone. */
export function valueCount(network: Network, factorId: string): number {
  return Math.max(1, factorValues(network, factorId).length);
}

/** The values, beside the usual one, at which the expert is asked about a factor. */
export function askedValues(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  factor: ElicitationFactor,
): FactorValue[] {
  const { id, reference } = factor;
  if (factor.kind === 'continuous') {
    const values = factor.values?.length ? factor.values : (rangeOf(factor) ?? []);
    return values.filter((value) => value !== reference);
  }
  const others = factorValues(network, id).filter((value) => value !== reference);
  return hasOneEffect(node, record, factor) ? others.slice(-1) : others;
}

/** One answer tells how the whole factor acts. */
export function hasOneEffect(node: Node, record: ElicitationRecord, factor: ElicitationFactor): boolean {
  if (factor.kind === 'discrete' && factor.coding === 'equalSteps') return true;
  return elicitationKind(node) === 'ranked' && !isRankedLogit(node, record);
}

/** From the lower to the upper end of what is asked about, whichever was typed first. */
export function rangeOf({ range }: { range?: readonly [number, number] }): [number, number] | undefined {
  return range && [Math.min(...range), Math.max(...range)];
}
