/*
 * Compares the steps at which an expression reads its parents with the lags that the links provide
 * in a dynamic network. checkPreviousLags goes through the calls of Previous first and keeps their
 * spans, then judges the plain names outside them, which read the present step. readSteps collects
 * the same two kinds of reads without judging them.
 */
import type { Network } from '../../../common/document/documentTypes';
import {
  type ExpressionCheckContext,
  type ExpressionDiagnostic,
  expressionError,
} from './expressionDiagnostic';
import { type ScannedName, type Span, scanExpressionNames, withoutQuotedText } from './expressionScan';

type Lags = NonNullable<ExpressionCheckContext['dynamic']>;

/** A read of an earlier step: the node, and how many steps back when it is not one. */
const PREVIOUS_CALL_PATTERN = /(?<!\w)Previous\s*\(\s*([A-Za-z_]\w*)\s*(?:,\s*(\d+)\s*)?\)/g;

/** In a dynamic network, whether the steps that the expression reads are those that its links give it. */
export function checkPreviousLags(
  expression: string,
  parentIds: ReadonlySet<string>,
  dynamic: Lags,
  names: readonly ScannedName[],
): ExpressionDiagnostic[] {
  if (dynamic.isFirstStep)
    return names
      .filter(({ name, call }) => call && name === 'Previous')
      .map((span) =>
        expressionError(
          'expr.previous-first-step',
          'The first step has no earlier one that Previous could read.',
          span,
        ),
      );
  const found: ExpressionDiagnostic[] = [];
  const earlierReads: Span[] = [];
  for (const match of withoutQuotedText(expression).matchAll(PREVIOUS_CALL_PATTERN)) {
    // Without a number the call reads one step back, so Previous(a) counts as lag 1.
    const [text, parent, steps = '1'] = match;
    if (!parentIds.has(parent)) continue;
    const span = { from: match.index, to: match.index + text.length };
    // Kept before the lag is judged, so that the name inside a wrong call is not reported a second
    // time as a plain read below.
    earlierReads.push(span);
    const lag = Number(steps);
    const available = lagsOf(dynamic, parent);
    if (available.includes(lag)) continue;
    // Chooses the message. With lags 1 and 3, Previous(a, 2) is told which steps the link reads;
    // with 0 alone, that there is no earlier step to read.
    const isLagged = available.some((each) => each > 0);
    const call = previousCall(parent, lag);
    found.push(
      isLagged
        ? expressionError(
            'expr.previous-lag',
            `Previous(${parent}, ${lag}) reads ${lagWords(lag)}, but the link from ${parent} reads ${available.map(lagWords).join(', ')}: add ${lagWords(lag)} to the link's steps (its menu).`,
            span,
            parent,
          )
        : expressionError(
            'expr.previous-not-lagged',
            `"${parent}" is linked within the step only, so ${call} has nothing to read: add ${lagWords(lag)} to the link's steps (its menu), or write ${parent}.`,
            span,
            parent,
          ),
    );
  }
  for (const { name, call, ...span } of names) {
    const lag = dynamic.lagged.get(name);
    // A plain name is fine as soon as one of its links has lag 0, whatever other lags there are.
    if (call || lag === undefined || lagsOf(dynamic, name).includes(0)) continue;
    if (earlierReads.some(({ from, to }) => span.from >= from && span.to <= to)) continue;
    found.push(
      expressionError(
        'expr.lagged-plain',
        `"${name}" is linked from ${lagWords(lag)}: write ${previousCall(name, lag)}, or change the link to within the step.`,
        span,
        name,
      ),
    );
  }
  return found;
}

/** Node → the steps back at which the expression reads it, in the order of the first reads. */
export function readSteps({ nodes }: Network, nodeId: string, expression: string) {
  const steps = new Map<string, Set<number>>();
  const read = (id: string, lag: number) => {
    if (nodes.some((node) => node.id === id)) steps.set(id, (steps.get(id) ?? new Set()).add(lag));
  };
  const calls = [...withoutQuotedText(expression).matchAll(PREVIOUS_CALL_PATTERN)];
  for (const [, id, lag = '1'] of calls) read(id, Number(lag));
  for (const { name, call, from } of scanExpressionNames(expression)) {
    // The name inside Previous(a) is scanned as well and would otherwise add lag 0 to a. The
    // node's own name is recorded only through Previous.
    const inCall = calls.some(({ index, 0: { length } }) => from >= index && from < index + length);
    if (!call && !inCall && name !== nodeId) read(name, 0);
  }
  return steps;
}

function lagsOf({ lagged, lags }: Lags, parent: string): readonly number[] {
  // Without a list of lags the farthest one stands alone, and a parent in neither map counts as
  // linked within the step.
  return lags.get(parent) ?? [lagged.get(parent) ?? 0];
}

function previousCall(parent: string, lag: number) {
  return lag > 1 ? `Previous(${parent}, ${lag})` : `Previous(${parent})`;
}

function lagWords(lag: number) {
  if (lag === 0) return 'the step itself';
  return lag === 1 ? 'the previous step' : `${lag} steps back`;
}
