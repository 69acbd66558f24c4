/*
 * Turns the calculated results of named nodes into short summaries that fit a size limit. The
 * collector finds each node and its result in the active case, sums it up, and sorts nodes without
 * results into those not calculated and those of a network over time. It gives back either the
 * summaries with their size or an error, and callers tell the two apart by the error key. Numbers
 * are rounded and long state lists cut on the way.
 */
import type { Node } from '../../../common/document/documentTypes';
import { isLabelType } from '../../../common/document/nodeTypeClasses';
import type { NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import type { ToolContext } from '../turn/toolTypes';
import { findToolNode, labelOf } from './nodeLookup';

/** The longest summary that is sent, in characters. */
const LONGEST_SUMMARY = 6000;
const MOST_STATES = 6;
/**
 * Kept as strings because they are the keys under which the statistics hold their percentiles.
 */
const PERCENTILES = ['5', '25', '50', '75', '95'];

interface NodeSummary {
  node: string;
  [figure: string]: unknown;
}

/**
 * The chars are the length of the summaries as JSON, from which the tool tells the user the size.
 */
type CollectedSummaries =
  | { summaries: NodeSummary[]; missing: string[]; overTime: string[]; chars: number }
  | { error: string; not_calculated?: string[] };

const SHOWN_OVER_TIME =
  'These nodes belong to a network over time. The app shows their results for each step; they cannot be read here.';

/** The results of some nodes in the active case, short enough to be sent. */
export function collectResultSummaries(context: ToolContext, references: string[]): CollectedSummaries {
  const model = context.model();
  if (!model) return { error: 'No model is open.' };
  const shown = caseById(model, context.activeCaseId());
  if (!shown) return { error: 'The model has no case.' };
  if (!references.length) return { error: 'Name the nodes whose results the user asked about.' };
  const summaries: NodeSummary[] = [];
  const missing: string[] = [];
  const overTime: string[] = [];
  for (const reference of references) {
    const found = findToolNode(context, reference);
    // A single name that can't be resolved ends the whole collection, so no partial answer is
    // given for a mistyped list.
    if ('error' in found) return found;
    const { network, node } = found;
    const result = findObservationEntry(shown.results, network.id, node.id);
    // Either kind of result is enough. An empty list of values counts as none.
    if (result?.resultValues?.length || result?.summaryStatistics)
      summaries.push(resultSummary(node, result));
    else (isSteppedNetwork(network) ? overTime : missing).push(labelOf(node));
  }
  // This comes before the next check, which would wrongly advise calculating when every named node
  // belongs to a network over time.
  if (overTime.length === references.length) return { error: SHOWN_OVER_TIME };
  if (!summaries.length)
    return {
      error: 'None of these nodes has results in this case. Calculate first.',
      not_calculated: missing,
    };
  const chars = JSON.stringify(summaries).length;
  if (chars <= LONGEST_SUMMARY) return { summaries, missing, overTime, chars };
  return {
    error: `The results of these nodes are too large to send (about ${tokensOf(chars)} tokens). Ask the user to name fewer nodes.`,
  };
}

/** About how much of the language model's reading a text takes. */
export function tokensOf(chars: number): number {
  // Counts four characters as one token and rounds up, so the limit of 6000 characters is about
  // 1500 tokens.
  return Math.ceil(chars / 4);
}

/** The likeliest states, or the figures of a node of numbers. */
export function resultSummary(node: Node, { resultValues, summaryStatistics }: NodeResult): NodeSummary {
  const { type } = node.configuration;
  // Ranked nodes are told by their states even when they have a mean, and so is a numeric type
  // whose statistics lack one.
  const isNumeric = !isLabelType(type) && type !== 'Ranked' && typeof summaryStatistics?.mean === 'number';
  return {
    node: labelOf(node),
    ...(isNumeric ? figuresOf(summaryStatistics) : likeliestStates(resultValues ?? [])),
  };
}

function likeliestStates(values: NodeResult['resultValues']) {
  // The values need not add up to 1, so they are divided by their sum: 0.9 out of 2 becomes 0.45.
  // With no values, or only zeros, the divisor is 1, which avoids dividing by zero.
  const total = values.reduce((sum, { value }) => sum + (value || 0), 0) || 1;
  // Sorts a copy, since sorting in place would reorder the states in the model's own results.
  const ordered = [...values].sort((a, b) => (b.value || 0) - (a.value || 0));
  const states = ordered.slice(0, MOST_STATES).map(({ label, value }) => ({
    state: label,
    probability: roundSignificant((value || 0) / total, 3),
  }));
  const more = ordered.length - states.length;
  return { states, ...(more && { more_states: more }) };
}

function figuresOf(statistics: SummaryStatistics) {
  const { mean, standardDeviation, median, percentiles, lowerPercentile, upperPercentile } = statistics;
  const read = PERCENTILES.map((each) => [`p${each}`, percentiles?.[each]] as const);
  const hasOwn = read.some(([, value]) => isFigure(value));
  // The lower and upper percentiles stand in only when none of the listed percentiles is there,
  // and only as a pair.
  const quartiles = !hasOwn && isFigure(lowerPercentile) && isFigure(upperPercentile);
  const figures = [
    ['mean', mean],
    ['sd', standardDeviation],
    ['median', median],
    ...read,
    ...(quartiles
      ? [
          ['lower_percentile', lowerPercentile],
          ['upper_percentile', upperPercentile],
        ]
      : []),
  ] as [string, number | undefined][];
  return Object.fromEntries(
    figures.flatMap(([name, value]) => (isFigure(value) ? [[name, roundSignificant(value, 4)]] : [])),
  );
}

function isFigure(value: number | null | undefined): value is number {
  // Rejects null, undefined, NaN and infinities but keeps 0, which a plain truth test would drop.
  return Number.isFinite(value);
}

function roundSignificant(value: number, digits: number): number {
  // With 4 digits 1234567 becomes the text "1.235e+6", which Number turns back into 1235000.
  return Number(value.toPrecision(digits));
}
