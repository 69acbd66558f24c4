/*
 * Gathers what the findings of a case say of a series' future, keyed by steps ahead. For each
 * finding in the given network it looks up the node, reads the step from the node's first
 * expression, and files the finding as a point or a range.
 */
import type { Model } from '../../../common/document/documentTypes';
import { readFinding } from '../../../common/document/readFinding';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { caseById, networkById } from '../../model/document/modelLookUps';

/** What a case says of a series' future, by steps ahead; 0 is its present state. */
interface FutureReadings {
  points: Record<number, number>;
  ranges: Record<number, [min: number | null, max: number | null]>;
}

/** The findings of a case on nodes that forecast a series; null when it has none. */
export function timeSeriesConditioning(
  model: Model,
  networkId: string,
  caseId: string,
): FutureReadings | null {
  const network = networkById(model, networkId);
  const readings: FutureReadings = { points: {}, ranges: {} };
  for (const finding of caseById(model, caseId)?.observations ?? []) {
    // A finding that names no network counts as one of the network asked for.
    const { network: place = networkId, node: id } = finding;
    const node = place === networkId && network?.nodes.find((each) => each.id === id);
    const step = node ? stepsAhead(node.configuration.table?.expressions?.[0]) : null;
    if (!node || step === null) continue;
    const found = readFinding(node, finding);
    // A later finding for the same step replaces an earlier one of its kind, but a point and a
    // range can stand side by side.
    if (found?.kind === 'value') readings.points[step] = found.value;
    if (found?.kind === 'range') readings.ranges[step] = [found.min ?? null, found.max ?? null];
  }
  const isEmpty = ![readings.points, readings.ranges].some((each) => Object.keys(each).length);
  return isEmpty ? null : readings;
}

/**
 * `SeriesForecast(y, 3)` gives 3; with a name in place of the 3 it gives null, since only digits
 * are read.
 */
function stepsAhead(expression = ''): number | null {
  if (/^\s*SeriesState\s*\(/.test(expression)) return 0;
  const call = parseExpressionCall(expression);
  const [, steps = ''] = call?.token === 'SeriesForecast' && call.args.length === 2 ? call.args : [];
  return /^\d+$/.test(steps) ? Number(steps) : null;
}
