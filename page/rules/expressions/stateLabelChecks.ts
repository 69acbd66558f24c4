/*
 * Checks the states that an expression names: in indicator and pstate calls, in comparisons, and
 * as quoted outcomes of the node itself. It also refuses arithmetic on label parents and noisy
 * gates directly inside an if. The checks work on the text and its scanned spans, not on a parsed
 * formula, and their results are joined check by check, not by position. The calls are scanned
 * once and shared, so that a label inside one of them is not judged again as a state of this node.
 */
import { BOOLEAN_STATE_NAMES, misplacedBooleanState } from '../../../common/document/booleanStates';
import {
  INTERVAL_TYPES,
  isLabelType,
  RANKED_OR_DISCRETE_REAL,
} from '../../../common/document/nodeTypeClasses';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { EXPRESSION_TEXTS } from './expressionCheckTexts';
import {
  type ExpressionCheckContext,
  type ExpressionDiagnostic,
  expressionError,
  expressionWarning,
  type ReadableNode,
} from './expressionDiagnostic';
import {
  findIndicatorCalls,
  type IndicatorCall,
  nearestName,
  nextCharacter,
  quotedStrings,
  type ScannedName,
  type Span,
} from './expressionScan';

/** How the expression names states, of its parents and of the node itself. */
export function checkStateLabels(
  expression: string,
  context: ExpressionCheckContext,
  names: readonly ScannedName[],
): ExpressionDiagnostic[] {
  const indicators = findIndicatorCalls(expression);
  // Kept apart from the indicators because labels match by other rules there, and because numbers
  // and arithmetic are checked against indicators only.
  const probabilities = findIndicatorCalls(expression, 'pstate');
  return [
    ...indicators.flatMap((call) => checkIndicatorLabel(call, context)),
    ...indicators.flatMap((call) => checkIndicatorNumber(call, context)),
    ...probabilities.flatMap((call) => checkProbabilityLabel(call, context)),
    ...checkNoisyWrapped(expression, names),
    ...checkLabelArithmetic(expression, context, names, indicators),
    ...checkQuotedStates(expression, context, [...indicators, ...probabilities]),
    ...checkComparisons(expression, context),
  ];
}

/** The labels by which the states of a node can be named: a Boolean's also answer to "False" and "True". */
function statesForChecks({ type, states }: ReadableNode): readonly string[] {
  // A Boolean with the states No and Yes accepts No, Yes, False and True; the set drops names that
  // occur twice.
  return type === 'Boolean' ? [...new Set([...states, ...BOOLEAN_STATE_NAMES])] : states;
}

function checkIndicatorLabel(
  { parent, label, labelFrom, labelTo }: IndicatorCall,
  { nodeStates }: ExpressionCheckContext,
): ExpressionDiagnostic[] {
  const node = nodeStates.get(parent);
  // Without a label the argument is left to checkIndicatorNumber, and a node without states gives
  // nothing to compare with.
  if (label === undefined || !node?.states.length) return [];
  const span = { from: labelFrom, to: labelTo };
  const isNumeric = RANKED_OR_DISCRETE_REAL.includes(node.type);
  if (node.type === 'Boolean') {
    if (BOOLEAN_STATE_NAMES.includes(label)) return [];
    // The label's place among the states picks the Boolean name to suggest. A label that is no
    // state has index -1, which gives undefined, so it goes on to the error below.
    const base = BOOLEAN_STATE_NAMES[node.states.indexOf(label)];
    if (base) {
      const message = EXPRESSION_TEXTS.indicatorAlias(label, parent, base);
      return [expressionWarning('expr.indicator-boolean-alias', message, span)];
    }
  }
  const states = statesForChecks(node);
  // Labels must match exactly, letter case included, except that for numeric types "1.0" also
  // names the state "1".
  if (states.some((state) => state === label || (isNumeric && isSameNumber(state, label)))) return [];
  const message = EXPRESSION_TEXTS.indicatorState(label, parent, nearestName(label, states));
  return [expressionError('expr.indicator-state', message, span)];
}

function isSameNumber(state: string, label: string) {
  // Number('') is 0, so without the first test a blank label would match the state "0". Texts that
  // are no numbers give NaN, which equals nothing.
  return label.trim() !== '' && Number(state) === Number(label);
}

/** `pstate` takes labels in any letter case. */
function checkProbabilityLabel(
  { parent, label, labelFrom, labelTo }: IndicatorCall,
  { nodeStates }: ExpressionCheckContext,
): ExpressionDiagnostic[] {
  const node = nodeStates.get(parent);
  if (label === undefined || !node?.states.length) return [];
  const states = statesForChecks(node);
  const plain = (text: string) => text.trim().toLowerCase();
  // Unlike in checkIndicatorLabel, equal numbers match here for a node of any type.
  if (states.some((state) => plain(state) === plain(label) || isSameNumber(state, label))) return [];
  const message = EXPRESSION_TEXTS.indicatorState(label, parent, nearestName(label, states));
  return [expressionError('expr.indicator-state', message, { from: labelFrom, to: labelTo })];
}

function checkIndicatorNumber(
  { parent, label, raw, labelFrom, labelTo }: IndicatorCall,
  { nodeStates }: ExpressionCheckContext,
): ExpressionDiagnostic[] {
  const node = nodeStates.get(parent);
  // An empty text would become 0, so it is made NaN, which the next line leaves out along with
  // names.
  const value = raw ? Number(raw) : Number.NaN;
  if (label !== undefined || !Number.isFinite(value) || !node?.states.length) return [];
  const { type, states } = node;
  const values = states.map(Number);
  // Interval types take any finite number, and Ranked takes 0 to 1 with both ends. DiscreteReal
  // needs the value of a state: with states 1, 2 and 5, 2.0 passes and 3 does not. If one of its
  // states is not a number, any value passes. Other types take no number.
  const matches =
    INTERVAL_TYPES.includes(type) ||
    (type === 'Ranked'
      ? value >= 0 && value <= 1
      : type === 'DiscreteReal' && (values.some(Number.isNaN) || values.includes(value)));
  if (matches) return [];
  const message = EXPRESSION_TEXTS.indicatorNumber(raw, parent, type, states);
  return [expressionError('expr.indicator-numeric-value', message, { from: labelFrom, to: labelTo })];
}

function checkNoisyWrapped(expression: string, names: readonly ScannedName[]): ExpressionDiagnostic[] {
  return names
    .filter(({ name, call, from }) => {
      const isNoisy = name === 'noisyor' || name === 'noisyand';
      // Only a gate that comes first after the parenthesis is told, as in "if(noisyor(", whatever
      // blanks stand between the two.
      return call && isNoisy && expression.slice(0, from).trimEnd().endsWith('if(');
    })
    .map((each) => expressionError('expr.noisy-wrapped', EXPRESSION_TEXTS.noisyWrapped(each.name), each));
}

function checkLabelArithmetic(
  expression: string,
  { nodeStates, parentIds, partitionParentIds }: ExpressionCheckContext,
  names: readonly ScannedName[],
  indicators: readonly IndicatorCall[],
): ExpressionDiagnostic[] {
  return names.flatMap(({ name, call, from, to }) => {
    const node = nodeStates.get(name);
    if (call || !node?.states.length || !isLabelType(node.type)) return [];
    // Partition parents are left out, even though they are parents too.
    if (!parentIds.has(name) || partitionParentIds.has(name)) return [];
    // Inside an indicator's first argument the name points to the node and is not a value in a
    // sum.
    if (indicators.some(({ parentFrom, parentTo }) => from >= parentFrom && to <= parentTo)) return [];
    const around = [expression.slice(0, from).trimEnd().at(-1), nextCharacter(expression, to)];
    // One operator on either side is enough, as in "Size * 2" or "2 * Size". At an end of the text
    // there may be no character, and an empty one would count as contained in the operators, hence
    // the test before it.
    if (!around.some((char) => char && '+-*/^%'.includes(char))) return [];
    const message = EXPRESSION_TEXTS.labelArithmetic(name, node.type, node.states);
    return expressionError('expr.discrete-parent-arithmetic', message, { from, to }, name);
  });
}

/** Labels that the expression yields must be states of the node. */
function checkQuotedStates(
  expression: string,
  { checkQuotedStates: wanted, stateLabels, stateType }: ExpressionCheckContext,
  ofOthers: readonly IndicatorCall[],
): ExpressionDiagnostic[] {
  const leading = parseExpressionCall(expression)?.token ?? '';
  // In calls of these two, quoted texts are not held against the node's own states.
  if (!wanted || !stateLabels || ['MultinomialLogit', 'Probit'].includes(leading)) return [];
  const named = stateType ? statesForChecks({ type: stateType, states: stateLabels }) : stateLabels;
  const isState = (text: string) =>
    named.some((state) => state === text || (stateType === 'DiscreteReal' && isSameNumber(state, text)));
  return quotedStrings(expression)
    .filter(({ value, from, to }) => {
      // A label next to a comparison, on either side, belongs to the node it is compared with and
      // is left to checkComparisons. Two characters before the quote suffice, the longest operator
      // being two long.
      const isCompared =
        /(?:[=!<>]=|<|>)$/.test(expression.slice(0, from).trimEnd().slice(-2)) ||
        /^\s*(?:[=!<>]=|<|>)/.test(expression.slice(to));
      const isOfOther = ofOthers.some(({ labelFrom, labelTo }) => from >= labelFrom && to <= labelTo);
      return !isCompared && !isOfOther && !isState(value);
    })
    .map(({ value, ...span }) =>
      expressionError(
        'expr.unknown-state',
        EXPRESSION_TEXTS.unknownState(value, nearestName(value, stateLabels)),
        span,
      ),
    );
}

/**
 * A name or a quoted text, which may hold escaped quotes. The lookbehind keeps a name from
 * starting inside a word or number, so the "e5" of "1e5 < x" is no operand.
 */
const OPERAND = String.raw`((?<!\w)[A-Za-z_]\w*|"(?:\\.|[^"\\])*")`;
/**
 * matchAll needs the g flag and works on a copy, so this shared expression keeps no position
 * between calls.
 */
const COMPARISON = new RegExp(String.raw`${OPERAND}\s*(==|!=|<=|>=|<|>)\s*${OPERAND}`, 'gs');

/** One comparison of names and quoted texts. */
interface Comparison extends Span {
  text: string;
  operator: string;
  /** As written; a quoted side has its label. */
  left: Side;
  right: Side;
}

interface Side {
  name: string;
  /**
   * Undefined marks a name. The checks compare with undefined instead of testing for truth, so an
   * empty label would still count as quoted.
   */
  label?: string;
}

function checkComparisons(
  expression: string,
  { nodeStates }: ExpressionCheckContext,
): ExpressionDiagnostic[] {
  if (!nodeStates.size) return [];
  const quoted = quotedStrings(expression);
  let next = 0;
  return [...expression.matchAll(COMPARISON)].flatMap(
    ({ 0: text, 1: left, 2: operator, 3: right, index }) => {
      // Matches and quoted texts both run from left to right, so one pointer serves the whole
      // pass. Past the last quoted text the comparison with undefined is false and the loop stops.
      while (quoted[next]?.to <= index) next++;
      // A quoted text that began earlier and is still open encloses the match, so this is no
      // comparison. One that starts exactly at the match is its left operand and stays.
      if (quoted[next]?.from < index) return [];
      const span = { from: index, to: index + text.length };
      return checkComparison(
        { ...span, text, operator, left: sideOf(left), right: sideOf(right) },
        nodeStates,
      );
    },
  );
}

function sideOf(text: string): Side {
  return { name: text, label: quotedStrings(text)[0]?.value };
}

function checkComparison(
  comparison: Comparison,
  nodeStates: ExpressionCheckContext['nodeStates'],
): ExpressionDiagnostic[] {
  const { text, operator, left, right } = comparison;
  // The node is the left name, or the right one when a label comes first. Two quoted sides find no
  // node, since a quoted side keeps its quotes in its name.
  const node = nodeStates.get(left.label === undefined ? left.name : right.name);
  if (!node?.states.length) return [];
  const error = (code: ExpressionDiagnostic['code'], message: string) => [
    expressionError(code, message, comparison),
  ];
  const isOrdering = operator !== '==' && operator !== '!=';
  if (isOrdering) {
    // Ordering two names passes; ordering against a label, as in Size > "Small", is an error.
    if (left.label === undefined && right.label === undefined) return [];
    return error('expr.compare-ordered-label', EXPRESSION_TEXTS.orderedLabel(operator, text));
  }
  // Told before the label itself is looked at. Further down, the left side is known to be a name.
  if (left.label !== undefined)
    return error(
      'expr.compare-literal-first',
      EXPRESSION_TEXTS.literalFirst(operator, right.name, left.label),
    );
  if (right.label === undefined) {
    if (node.type === 'Boolean' && ['true', 'false'].includes(right.name)) return [];
    // One label node among the two names is enough for the error, and the message lists only the
    // names that have such a type.
    const labelled = [left.name, right.name].filter((name) => isLabelType(nodeStates.get(name)?.type));
    return labelled.length
      ? error('expr.compare-two-nodes', EXPRESSION_TEXTS.twoNodes(operator, labelled))
      : [];
  }
  return checkLabelOf(node, comparison, right.label);
}

function checkLabelOf(
  node: ReadableNode,
  { left: { name }, ...span }: Comparison,
  label: string,
): ExpressionDiagnostic[] {
  // A quoted text against a node without labels, as in Cost == "3", gets only a warning, and the
  // text is not looked up among the states.
  if (!isLabelType(node.type))
    return [
      expressionWarning(
        'expr.discrete-compare',
        EXPRESSION_TEXTS.labelOfNumber(name, node.type, label),
        span,
      ),
    ];
  const states = statesForChecks(node);
  if (!states.includes(label)) {
    const message = EXPRESSION_TEXTS.compareState(label, name, nearestName(label, states));
    return [expressionError('expr.compare-state', message, span)];
  }
  // Even a label that the Boolean accepts gets a warning when misplacedBooleanState returns a
  // state for it.
  const selected = node.type === 'Boolean' ? misplacedBooleanState(node.states, label) : undefined;
  if (selected === undefined) return [];
  const message = EXPRESSION_TEXTS.booleanLiteral(label, name, selected);
  return [expressionWarning('expr.boolean-canonical-literal', message, span)];
}
