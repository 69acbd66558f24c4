/*
 * Judges a number given for a continuous node and puts the verdict into words. The checks run from
 * hard to soft: the hard range and the whole-number rule block, and only then, unless validation
 * is off, does a value far from the reference case or the expected range draw a warning. The
 * message is built from that verdict and a few names, and the listing of blocked findings sends
 * the stored values of the cases through the same check.
 */
import type { EntryValidation, Model, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { readFinding } from '../../../common/document/readFinding';
import type { ResultValue, SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { nodeInCase } from '../../model/cases/constantsInCase';
import {
  type BoundsSource,
  expectedRange,
  hardBounds,
  resultQuantiles,
  type ValueBounds,
} from './valueBounds';

/** What is wrong with a typed value. "block": it cannot be stored; "warn": it is stored and marked. */
export interface EntryCheck {
  level: 'block' | 'warn';
  /** "count": the value is no whole number. */
  source: BoundsSource | 'count';
  /** What it was checked against. */
  range: ValueBounds;
  /** The median and the middle 90 % of the reference case. */
  reference?: { caseId?: string; median: number; lo: number; hi: number };
}

const ENTRY_SOURCE_WORDS: Record<BoundsSource, string> = {
  structural: 'fixed',
  manual: 'manual',
  calibrated: 'inferred',
  marginal: 'current',
};

/** Null when the value passes. */
export function checkEntryValue(
  value: number,
  node: Node,
  validation: EntryValidation | null | undefined,
  referenceValues?: readonly ResultValue[] | null,
  referenceCase?: string,
  referenceStatistics?: SummaryStatistics | null,
): EntryCheck | null {
  if (!Number.isFinite(value) || !isContinuousNode(node)) return null;
  const hard = hardBounds(node);
  // The ends belong to the range: 20 passes for 0 to 20.
  if (hard && isOutside(value, hard)) {
    const { source, min, max } = hard;
    return { level: 'block', source, range: { min, max } };
  }
  // This stands before the validation switch, because a count cannot be 10.5 whatever the settings
  // say.
  if (node.configuration.type === 'IntegerInterval' && !Number.isInteger(value))
    return { level: 'block', source: 'count', range: { min: null, max: null } };
  if (validation?.enabled === false) return null;
  // Reference values, when given, decide alone: if the value is near them, or their quantiles
  // cannot be read, nothing is said even where the expected range below would warn.
  if (referenceValues?.length) {
    const found = referenceCheck(value, referenceValues, referenceStatistics);
    if (!found?.far) return null;
    const { lo, median, hi } = found;
    const reference = { caseId: referenceCase, median, lo, hi };
    return { level: 'warn', source: 'marginal', range: { min: lo, max: hi }, reference };
  }
  const range = expectedRange(node);
  // Both ends and a width above zero are needed, as the width is the measure of what is far: for 0
  // to 10, values from -10 to 20 pass and 21 warns.
  if (!range || range.min === null || range.max === null || !(range.max > range.min)) return null;
  const width = range.max - range.min;
  if (!isOutside(value, { min: range.min - width, max: range.max + width })) return null;
  return { level: 'warn', source: node.currentBounds ? 'marginal' : 'calibrated', range };
}

/**
 * A null end is open and excludes nothing.
 */
function isOutside(value: number, { min, max }: ValueBounds) {
  return (min !== null && value < min) || (max !== null && value > max);
}

/** The reference result's 90 % range, and whether the value lies more than twice its half-width beyond it. */
function referenceCheck(
  value: number,
  values: readonly ResultValue[],
  statistics?: SummaryStatistics | null,
): { lo: number; median: number; hi: number; far: boolean } | null {
  const read = resultQuantiles(values, [0.05, 0.5, 0.95], statistics);
  if (!read) return null;
  const [lo, median, hi] = read;
  // Each side is measured by its own distance from the median, so a skewed result allows more on
  // its long side: with 0, 4 and 10, values from -8 to 22 pass. A reference without any width
  // never warns.
  const far =
    hi > lo && (value < lo - 2 * Math.max(median - lo, 0) || value > hi + 2 * Math.max(hi - median, 0));
  return { lo, median, hi, far };
}

interface EntryCheckContext {
  value: number;
  nodeName: string;
  caseId: string;
  networkName: string;
}

export function entryCheckMessage(
  { level, source, range, reference }: EntryCheck,
  { value, nodeName, caseId, networkName }: EntryCheckContext,
): string {
  const head = `${networkName} · case ${caseId} · ${nodeName} = ${figure(value)}`;
  // A count check carries no range, so it has to leave before `rangeText`, which needs at least
  // one end that is a number.
  if (source === 'count') return `${head} is not a whole number, and ${nodeName} is a count.`;
  const words = `the ${ENTRY_SOURCE_WORDS[source]} range ${rangeText(range)}`;
  if (level === 'block') return `${head} is outside ${words}.`;
  const advice = 'Check for a typo or a unit slip; the value is kept.';
  if (!reference) return `${head} is far outside ${words}. ${advice}`;
  const { caseId: referenceId, median, lo, hi } = reference;
  const name = referenceId ? ` (${referenceId})` : '';
  return `${head} is far outside what the reference case${name} expects: about ${figure(median)}, 90% between ${figure(lo)} and ${figure(hi)}. ${advice}`;
}

function figure(value: number) {
  return formatSignificant(value, 6);
}

export function rangeText({ min, max }: ValueBounds) {
  if (min !== null && max !== null) return `${figure(min)} – ${figure(max)}`;
  return min !== null ? `≥ ${figure(min)}` : `≤ ${figure(max!)}`;
}

/** The findings of all cases that no node can have: likely why findings contradict each other. */
export function blockedEntryMessages({ dataSets, networks }: Model): string[] {
  return dataSets.flatMap((dataSet) => {
    const { id: caseId, observations } = dataSet;
    // A finding that names no network is tried in every network that has a node with its id.
    return observations.flatMap((observation) =>
      networks
        .filter(({ id }) => !observation.network || id === observation.network)
        .flatMap((network) => {
          const node = network.nodes.find(({ id }) => id === observation.node);
          const found = node && readFinding(node, observation);
          if (found?.kind !== 'value') return [];
          const { value } = found;
          // A case may set constants that move the fixed range, so the node is taken as it stands
          // in this case. The check can also return a warning here, which the next line drops.
          const check = checkEntryValue(value, nodeInCase(network, node!, dataSet), null);
          if (check?.level !== 'block') return [];
          return entryCheckMessage(check, { value, nodeName: node!.name, caseId, networkName: network.name });
        }),
    );
  });
}
