/*
 * Turns the text of a node's expression into diagnostics, each with a code, a severity and the
 * span it covers. checkExpression scans the names once, passes them to the checks that need them,
 * and joins the findings in the order of the calls. Two further checks follow only while there is
 * no error yet. Where quoted text is blanked out, its length is kept, so spans still fit the
 * original expression. idsForNames reads the same diagnostics to replace the names of nodes with
 * ids, so it depends on their codes and spans as well.
 */
import { matchingParenthesis, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { DISTRIBUTION_NAMES, RESERVED_NAMES } from '../../../common/expressions/reservedNames';
import { BETA_COUNT_LAWS, lawOf } from '../../../common/laws/lawTable';
import { EXPRESSION_TEXTS } from './expressionCheckTexts';
import {
  type ExpressionCheckContext,
  type ExpressionDiagnostic,
  expressionError,
  expressionWarning,
} from './expressionDiagnostic';
import {
  callArgumentSpans,
  callPositions,
  DRAWN_FUNCTIONS,
  IDENTIFIER,
  nodeArgumentIdentifiers,
  PARENT_AGGREGATES,
  REFERENCE_ARGUMENTS,
  type ScannedName,
  scanExpressionNames,
  topLevelComparison,
  trimmedSpan,
  withoutQuotedText,
} from './expressionScan';
import { checkPreviousLags } from './lagChecks';
import { checkNamedStates, checkOutcomes } from './namedStateChecks';
import { checkReading } from './readingChecks';
import { checkStateLabels } from './stateLabelChecks';

/** What is wrong with a node's expression, before the engine sees it. */
export function checkExpression(expression: string, context: ExpressionCheckContext): ExpressionDiagnostic[] {
  const names = scanExpressionNames(expression);
  const found = [
    ...checkBrackets(expression),
    ...checkNumbers(expression),
    ...checkComparative(expression, context),
    ...(context.dynamic ? checkPreviousLags(expression, context.parentIds, context.dynamic, names) : []),
    ...checkMarginalArguments(expression, names),
    ...checkEmptyArguments(expression, names),
    ...checkNames(expression, context, names),
    ...checkStateLabels(expression, context, names),
    ...checkNamedStates(expression, context, names),
    ...checkTriangleOrder(expression, context.dd),
    ...(context.dd ? checkDrawnFunctions(names) : []),
  ];
  // The checks above say better what is wrong.
  const isRefused = (each: ExpressionDiagnostic[]) => each.some(({ severity }) => severity === 'error');
  // Only errors stop the work here. A warning, such as the one checkTriangleOrder gives under dd,
  // lets checkReading go on, and checkOutcomes runs only when that adds no error either.
  if (isRefused(found)) return found;
  found.push(...checkReading(expression));
  return isRefused(found) ? found : [...found, ...checkOutcomes(expression, context)];
}

function checkDrawnFunctions(names: readonly ScannedName[]): ExpressionDiagnostic[] {
  // Only calls count, so a plain value that happens to be named nFold is not reported here.
  return names
    .filter(({ name, call }) => call && DRAWN_FUNCTIONS.includes(name))
    .map((each) =>
      expressionError('expr.drawn-function', EXPRESSION_TEXTS.drawnFunction(each.name), each, each.name),
    );
}

/** The first bracket without a partner. Those in quoted text are part of a label. */
function checkBrackets(expression: string): ExpressionDiagnostic[] {
  // Quoted characters become spaces, so an index into this text is also a position in the
  // expression.
  const text = withoutQuotedText(expression);
  const at = (position: number, message: string) => [
    expressionError('expr.unbalanced', message, { from: position, to: position + 1 }),
  ];
  // Counts the parentheses still open. The test compares before it decrements, so a ")" with
  // nothing open returns at once: "a)+(b" is reported at position 1 and its later "(" is not
  // looked at.
  let open = 0;
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '(') open++;
    else if (text[i] === ')' && open-- === 0) return at(i, 'Unmatched ")".');
  }
  // An unclosed parenthesis is marked at the last character, not where it opens: "f(1" gives the
  // span 2 to 3.
  return open ? at(expression.length - 1, 'Unclosed "(".') : [];
}

function checkNumbers(expression: string): ExpressionDiagnostic[] {
  // A match needs a second point with a digit after it, so "1.2.3" and "1..5" are reported as a
  // whole and "1.5" is not. The lookbehind keeps a match from starting inside a name or in the
  // middle of a number.
  const runs = withoutQuotedText(expression).matchAll(/(?<![\w.])(?:\d+\.\d*|\.\d+)\.\d[\d.]*/g);
  return [...runs].map(({ 0: run, index }) =>
    expressionError('expr.malformed-number', EXPRESSION_TEXTS.malformedNumber(run), {
      from: index,
      to: index + run.length,
    }),
  );
}

/** A condition where the state itself is asked for. */
function checkComparative(
  expression: string,
  { stateLabels }: ExpressionCheckContext,
): ExpressionDiagnostic[] {
  const call = parseExpressionCall(expression);
  if (call?.token !== 'Comparative' || call.args.length !== 1) return [];
  const [argument] = call.args;
  // Operators inside inner parentheses do not count, so Comparative(a > b) is reported while
  // Comparative(if(a > b, "x", "y")) passes.
  const operator = topLevelComparison(argument);
  if (!operator) return [];
  // The operator's span is relative to the argument and has to be shifted by the argument's own
  // position. Searching from the parenthesis avoids a hit inside the function's name: in
  // "Comparative(a > b)" the argument starts at 12, so the ">" is at 14 to 15.
  const start = expression.indexOf(argument, expression.indexOf('('));
  const span = { from: start + operator.from, to: start + operator.to };
  return [
    expressionError(
      'expr.comparative-boolean',
      EXPRESSION_TEXTS.comparativeBoolean(argument, stateLabels),
      span,
    ),
  ];
}

/** Arguments that must name a node and hold something else. */
function checkMarginalArguments(
  expression: string,
  names: readonly ScannedName[] = scanExpressionNames(expression),
): ExpressionDiagnostic[] {
  // callPositions scans the whole text again for each function, so those that are not called are
  // dropped first.
  const called = new Set(names.filter(({ call }) => call).map(({ name }) => name));
  return Object.entries(REFERENCE_ARGUMENTS)
    .filter(([name]) => called.has(name))
    .flatMap(([name, positions]) =>
      callPositions(expression, name).flatMap((open) => {
        const spans = callArgumentSpans(expression, open) ?? [];
        return positions.flatMap((position) => {
          // A missing or blank argument ends up as '' and gives no report here. Any plain
          // identifier passes too, even if no such node exists, since checkNames judges that.
          // nFold(a + b, 3) is reported with the span of "a + b".
          const span = spans[position] && trimmedSpan(expression, spans[position]);
          const argument = span ? expression.slice(span.from, span.to) : '';
          if (!argument || IDENTIFIER.test(argument)) return [];
          return expressionError(
            'expr.marginal-needs-node',
            EXPRESSION_TEXTS.needsNode(name, argument),
            span,
          );
        });
      }),
    );
}

function checkEmptyArguments(
  expression: string,
  names: readonly ScannedName[] = scanExpressionNames(expression),
): ExpressionDiagnostic[] {
  return names
    .filter(({ call }) => call)
    .flatMap(({ name, to }) => {
      // A name is a call only if "(" is the next visible character, so this search finds the
      // call's own parenthesis. Without spans there is nothing to report.
      const spans = callArgumentSpans(expression, expression.indexOf('(', to)) ?? [];
      const empty = spans.filter((span) => !expression.slice(span.from, span.to).trim());
      // With fewer than two spans nothing is reported, even when the only one is blank.
      if (spans.length < 2) return [];
      // An argument without a single character has equal ends. Adding one gives the report
      // something to mark, so 4 to 4 becomes 4 to 5.
      return empty.map(({ from, to: end }) =>
        expressionError('expr.empty-arg', EXPRESSION_TEXTS.emptyArgument(name), {
          from,
          to: Math.max(end, from + 1),
        }),
      );
    });
}

/**
 * Calls of these are known even when allTokens lacks them. checkCall adds Previous, t and dt for
 * dynamic networks.
 */
const BASE_FUNCTIONS = new Set([
  ...RESERVED_NAMES,
  ...DISTRIBUTION_NAMES,
  ...PARENT_AGGREGATES,
  ...BETA_COUNT_LAWS,
]);

function checkNames(
  expression: string,
  context: ExpressionCheckContext,
  names: readonly ScannedName[],
): ExpressionDiagnostic[] {
  // A name that starts at the first visible character leads the expression. It is continued when
  // something other than white space or ")" follows the partner of the first parenthesis.
  const leading = expression.search(/\S/);
  const end = matchingParenthesis(expression, expression.indexOf('('));
  // A parenthesis too many has a sentence of its own.
  const isContinued = end >= 0 && /[^\s)]/.test(expression.slice(end + 1));
  const asNodes = nodeArgumentIdentifiers(expression);
  const states = statesOfNamed(names, context);
  return names.flatMap((name) =>
    name.call
      ? checkCall(name, context, { isLeading: name.from === leading, isContinued })
      : checkValue(name, context, asNodes, states, expression),
  );
}

/**
 * Reports at most one problem for a call: first a wrong place, then an unknown function, then one
 * that the node's type does not take.
 */
function checkCall(
  { name, ...span }: ScannedName,
  context: ExpressionCheckContext,
  { isLeading, isContinued }: { isLeading: boolean; isContinued: boolean },
): ExpressionDiagnostic[] {
  const { allTokens, allowedTokens, dynamic } = context;
  const isWhole = lawOf(name) || DISTRIBUTION_NAMES.includes(name) || DRAWN_FUNCTIONS.includes(name);
  // These functions must make up the whole expression. "2 * nFold(a, b)" fails because nFold does
  // not lead, "nFold(a, b) + 2" because something follows it.
  if (isWhole && (!isLeading || isContinued))
    return [expressionError('expr.dist-nested', EXPRESSION_TEXTS.nestedLaw(name), span)];
  const isKnown =
    BASE_FUNCTIONS.has(name) || allTokens.has(name) || (dynamic && ['Previous', 't', 'dt'].includes(name));
  if (!isKnown) return [expressionError('expr.unknown-fn', EXPRESSION_TEXTS.unknownFunction(name), span)];
  // Only the leading function is held against the list of the type. Functions further inside just
  // have to be known.
  const isRefused =
    isLeading && allowedTokens.size && !allowedTokens.has(name) && !isAllowedAnyway(name, context);
  return isRefused ? [expressionError('expr.fn-not-allowed', EXPRESSION_TEXTS.notAllowed(name), span)] : [];
}

/** Functions that may lead an expression although no list of the node's type holds them. */
function isAllowedAnyway(name: string, { allowedTokens, mathAllowed, dynamic }: ExpressionCheckContext) {
  // These laws go with Beta: the list must hold Beta, and mathAllowed has no say.
  if (BETA_COUNT_LAWS.has(name)) return allowedTokens.has('Beta');
  if (!mathAllowed) return false;
  return RESERVED_NAMES.has(name) || PARENT_AGGREGATES.includes(name) || (name === 'Previous' && !!dynamic);
}

/**
 * The first meaning that fits a name decides, so a constant with the same name as a node is read
 * as the constant.
 */
function checkValue(
  { name, ...span }: ScannedName,
  context: ExpressionCheckContext,
  asNodes: ReadonlySet<string>,
  states: NamedStates,
  expression: string,
): ExpressionDiagnostic[] {
  const { allTokens, constantNames, dynamic, nodeIds, parentIds } = context;
  const isValue =
    RESERVED_NAMES.has(name) || allTokens.has(name) || (dynamic && (name === 't' || name === 'dt'));
  if (isValue || constantNames.has(name)) return [];
  // Stands before the test of parentIds, so a partition parent that is not numeric is refused even
  // if parentIds holds it too.
  if (context.partitionParentIds.has(name)) {
    if (context.numericPartitionParentIds.has(name)) return [];
    return [expressionError('expr.partition-parent', EXPRESSION_TEXTS.partitionParent(name), span, name)];
  }
  // A node that is no parent can pass when a call takes it as a node and not for its value.
  if (parentIds.has(name) || (asNodes.has(name) && nodeIds.has(name))) return [];
  if (nodeIds.has(name))
    return [expressionError('expr.unlinked-parent', EXPRESSION_TEXTS.unlinkedParent(name), span, name)];
  // No node has this id, so the writer may have used a node's name or a state without quotes. The
  // name goes before the state. Both change only the message: the code stays the same, and
  // idsForNames relies on it.
  const named = nodeNamedAt(expression, span.from, context.idsByName);
  const state = named ? undefined : states.get(name.toLowerCase());
  const message = named
    ? EXPRESSION_TEXTS.nodeName(...named)
    : state
      ? EXPRESSION_TEXTS.stateWithoutQuotes(name, ...state)
      : EXPRESSION_TEXTS.danglingParent(name);
  return [expressionError('expr.dangling-parent', message, span, name)];
}

/** State in small letters → the first node of the expression that has it, and the state. */
type NamedStates = ReadonlyMap<string, [node: string, state: string]>;

function statesOfNamed(names: readonly ScannedName[], { nodeStates }: ExpressionCheckContext): NamedStates {
  const found = new Map<string, [string, string]>();
  // A Set keeps the order of insertion, so nodes come in the order in which the expression first
  // names them. If two nodes share a state, in whatever case, the first one keeps it.
  for (const node of new Set(names.map(({ name }) => name)))
    for (const state of nodeStates.get(node)?.states ?? []) {
      const key = state.toLowerCase();
      if (!found.has(key)) found.set(key, [node, state]);
    }
  return found;
}

/** The node whose name stands at this place, in whatever case: the name, which may have several words, and the id. */
function nodeNamedAt(expression: string, from: number, idsByName: ReadonlyMap<string, string> = new Map()) {
  const isExact = (name: string) => Number(expression.startsWith(name, from));
  const isTyped = (name: string) =>
    expression.slice(from, from + name.length).toLowerCase() === name.toLowerCase();
  // The character after the name must not continue a word, so "Cost" does not fit "Costs". The
  // longest name wins: at "cost (eur)", "Cost (EUR)" goes before "Cost". Between names of equal
  // length, the one in the exact case wins.
  return [...idsByName]
    .filter(([name]) => isTyped(name) && !/\w/.test(expression[from + name.length] ?? ''))
    .sort(([a], [b]) => b.length - a.length || isExact(b) - isExact(a))
    .at(0);
}

/** The expression with ids in place of the names of nodes, where a name has no other meaning. */
export function idsForNames(expression: string, context: ExpressionCheckContext): string {
  let result = '';
  let done = 0;
  for (const { from, to, code } of checkExpression(expression, context)) {
    // A name of several words gives a diagnostic for each word. Once the whole name is replaced,
    // those for its later words start before `done` and are skipped.
    if (from < done || !['expr.dangling-parent', 'expr.unknown-fn'].includes(code)) continue;
    const [name, id] = nodeNamedAt(expression, from, context.idsByName) ?? [];
    // "Cost (EUR)" may be a node's name, "Cost(2)" is a call.
    if (!name || !id || (code === 'expr.unknown-fn' && from + name.length === to)) continue;
    // With the id n1 for "Total cost", "Total cost + 1" first gives "n1" and sets `done` to 10;
    // the rest, " + 1", is added after the loop.
    result += expression.slice(done, from) + id;
    done = from + name.length;
  }
  return result + expression.slice(done);
}

/**
 * Takes number literals only, so a Triangle with a name or a formula among its arguments is not
 * checked for order.
 */
const NUMBER = String.raw`\s*(-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?)\s*`;
const TRIANGLE = new RegExp(String.raw`(?<!\w)Triangle\s*\(${NUMBER},${NUMBER},${NUMBER}\)`, 'g');

/** Triangle takes the mode last, which is easily mistaken. */
function checkTriangleOrder(expression: string, dd: boolean): ExpressionDiagnostic[] {
  return [...withoutQuotedText(expression).matchAll(TRIANGLE)].flatMap(({ 0: text, index, ...match }) => {
    const [left, right, middle] = [match[1], match[2], match[3]].map(Number);
    // The middle may equal either end, but the two ends must differ.
    if (right > left && left <= middle && middle <= right) return [];
    const reason =
      right > left
        ? `the Middle ${middle} is outside [Left ${left}, Right ${right}]`
        : `the Right ${right} is not above the Left ${left}`;
    // Sorting gives the only order that can be valid: Triangle(0, 5, 10) leads to the hint
    // Triangle(0, 10, 5). If all three are equal no order helps, and the hint is left out.
    const [low, mid, high] = [left, right, middle].sort((a, b) => a - b);
    const hint = low < high ? `; did you mean Triangle(${low}, ${high}, ${mid})?` : '.';
    const note = dd ? ' Dynamic discretisation will run it with a warning: correct the parameters.' : '';
    const message = `Triangle(${left}, ${right}, ${middle}): ${reason}. The order is Triangle(Left, Right, Middle)${hint}${note}`;
    const report = dd ? expressionWarning : expressionError;
    return report('expr.triangle', message, { from: index, to: index + text.length });
  });
}
