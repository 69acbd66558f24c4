/*
 * Reports label nodes used as numbers or truths, and outcomes of a Labelled node that are not
 * among its states. checkNamedStates walks the whole parsed formula and tells each misused name at
 * its place. checkOutcomes looks only at the values a Comparative expression can end in, following
 * the branches of its ifs. Both resolve a part to a node through nameIn, so a name inside Previous
 * counts like the name itself.
 */
import { isLabelType } from '../../../common/document/nodeTypeClasses';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { type Formula, FormulaError, parseFormula, partsOf } from '../../../common/expressions/formula';
import { EXPRESSION_TEXTS } from './expressionCheckTexts';
import {
  type ExpressionCheckContext,
  type ExpressionDiagnostic,
  expressionError,
  type ReadableNode,
} from './expressionDiagnostic';
import type { ScannedName } from './expressionScan';

/** Nodes whose states are names, where the expression takes them for a number or for true or false. */
export function checkNamedStates(
  expression: string,
  { nodeStates, nodeIds, constantNames }: ExpressionCheckContext,
  names: readonly ScannedName[],
): ExpressionDiagnostic[] {
  // Gives a node only when it has a label type and at least one state, so the message below can
  // rely on states[0] as its example.
  const known = (name: string): ReadableNode | undefined => {
    // A constant of the node's own goes before another node of that name.
    const isConstant = constantNames.has(name) && nodeIds.has(name);
    const node = isConstant ? undefined : nodeStates.get(name);
    return node && isLabelType(node.type) && node.states.length ? node : undefined;
  };
  // Without such a name there is nothing to tell, and the formula is not even parsed.
  if (!names.some(({ name }) => known(name))) return [];
  const found: ExpressionDiagnostic[] = [];
  // Drops parts that are not names of known nodes, so callers can pass operands of any kind. The
  // last argument narrows which node types are refused.
  const tell = (part: Formula, message: (name: string, state: string) => string, refuses = isLabelType) => {
    const name = nameIn(part);
    const node = name === undefined ? undefined : known(name);
    if (!name || !node || !refuses(node.type)) return;
    const span = { from: part.at, to: part.at + name.length };
    found.push(expressionError('expr.compare-state', message(name, node.states[0]), span));
  };
  const visit = (part: Formula) => {
    // Each side is tested by itself: both "Size > 3" and "3 < Size" tell Size, while a comparison
    // of two names tells nothing here.
    if (part.kind === 'binary' && COMPARISONS.includes(part.operator)) {
      if (isNumber(part.right)) tell(part.left, EXPRESSION_TEXTS.stateAgainstNumber);
      if (isNumber(part.left)) tell(part.right, EXPRESSION_TEXTS.stateAgainstNumber);
    }
    // Only Labelled nodes are refused as a truth; the other label types pass.
    for (const truth of truthsIn(part))
      tell(truth, EXPRESSION_TEXTS.stateAsTruth, (type) => type === 'Labelled');
    partsOf(part).forEach(visit);
  };
  try {
    // Parsing ends before the walk starts, so a text that cannot be parsed leaves the list empty.
    visit(parseFormula(expression));
  } catch (error) {
    // What cannot be read at all is told elsewhere.
    if (!(error instanceof FormulaError)) throw error;
  }
  return found;
}

/** A Labelled node whose expression yields a number, a truth or a state that it doesn't have. */
export function checkOutcomes(expression: string, context: ExpressionCheckContext): ExpressionDiagnostic[] {
  const { stateType, stateLabels = [] } = context;
  if (stateType !== 'Labelled' || parseExpressionCall(expression)?.token !== 'Comparative') return [];
  const whole = parseFormula(expression);
  // Only the first argument holds the outcome. A call without arguments has none, and outcomesOf
  // turns that into an empty list.
  return whole.kind === 'call' ? outcomesOf(whole.args[0]).flatMap(told) : [];

  function told(outcome: Formula): ExpressionDiagnostic | [] {
    // Quoted labels are not judged here, and neither is what DecisionUniform yields.
    if (outcome.kind === 'text' || (outcome.kind === 'call' && outcome.name === 'DecisionUniform')) return [];
    const name = nameIn(outcome);
    const node = name === undefined ? undefined : context.nodeStates.get(name);
    // A constant may be the name of a state.
    if (name !== undefined && (!node || context.constantNames.has(name))) return [];
    // The first state of the node read that this node lacks, blanks at the ends aside. With own
    // labels Low and High, a node with Low, Medium and High loses "Medium".
    const lost = isLabelType(node?.type)
      ? node!.states.find((label) => !stateLabels.some((own) => own.trim() === label.trim()))
      : undefined;
    if (isLabelType(node?.type) && lost === undefined) return [];
    // An outcome without a name, such as a number or a sum, is marked by one character.
    const span = { from: outcome.at, to: outcome.at + (name?.length ?? 1) };
    return expressionError(
      'expr.no-state',
      lost === undefined
        ? EXPRESSION_TEXTS.noState(isTruth(outcome), stateLabels)
        : EXPRESSION_TEXTS.copiedState(name!, lost),
      span,
    );
  }
}

function outcomesOf(part: Formula | undefined): Formula[] {
  // The condition is no outcome: if(a, "x", if(b, 3, "y")) yields "x", 3 and "y".
  if (part?.kind === 'if') return [...outcomesOf(part.whenTrue), ...outcomesOf(part.whenFalse)];
  return part ? [part] : [];
}

/**
 * Serves only the wording of the message: an outcome that is no truth is described as the other
 * kind.
 */
function isTruth(part: Formula): boolean {
  if (part.kind === 'unary') return part.operator === '!';
  if (part.kind === 'binary') return [...COMPARISONS, '&&', '||'].includes(part.operator);
  return part.kind === 'truth' || (part.kind === 'call' && GATES.includes(part.name));
}

const COMPARISONS: readonly string[] = ['==', '!=', '<', '<=', '>', '>='];
const GATES: readonly string[] = ['and', 'or', 'not', 'xor', 'nand', 'nor', 'xnor'];

/** The parts that are taken as true or false. */
function truthsIn(part: Formula): Formula[] {
  // The branches are left out, since they are values of the if and not conditions.
  if (part.kind === 'if') return [part.condition];
  if (part.kind === 'unary') return part.operator === '!' ? [part.operand] : [];
  if (part.kind === 'binary')
    return part.operator === '&&' || part.operator === '||' ? [part.left, part.right] : [];
  return part.kind === 'call' && GATES.includes(part.name) ? part.args : [];
}

/** The name that the part is, or whose value at an earlier step it is. */
function nameIn(part: Formula): string | undefined {
  // Looks through nested calls, so Previous(Previous(Size)) gives Size; without an argument there
  // is no name.
  if (part.kind === 'call' && part.name === 'Previous') return part.args[0] && nameIn(part.args[0]);
  return part.kind === 'name' ? part.name : undefined;
}

/**
 * Only literals count, with any number of minus signs; "1 + 2" is not taken for a number.
 */
function isNumber(part: Formula): boolean {
  return part.kind === 'number' || (part.kind === 'unary' && part.operator === '-' && isNumber(part.operand));
}
