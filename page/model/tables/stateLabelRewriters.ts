import { BOOLEAN_STATE_NAMES } from '../../../common/document/booleanStates';
import type { NodeType } from '../../../common/document/documentTypes';
import type { AsymmetricSpec, DecisionRulesSpec, RuleOutcome } from '../../../common/document/tableTypes';
import { STATISTIC_FUNCTIONS } from '../../../common/expressions/nodeReferences';
import { quoteState } from '../../../common/expressions/quotedStates';
import { changePlaces } from '../document/changePlaces';

/** Old state label → new one. Each label is looked up once, so that two labels may change places. */
export type StateRenames = ReadonlyMap<string, string>;

/** A child's expression after states of its parent were renamed. */
export function renameStateInComparisons(
  expression: string,
  parentId: string,
  renames: StateRenames,
  parentType: NodeType = 'Labelled',
): string {
  return rewriteStates(expression, ({ label, quoted, owner, inCall }) => {
    if (owner !== parentId) return undefined;
    // In calls these two name the first and second state, whatever the labels are.
    if (inCall && parentType === 'Boolean' && BOOLEAN_STATE_NAMES.includes(label)) return undefined;
    if (parentType === 'DiscreteReal') return renamedReal(label, renames);
    // A state may be called "5", but the number 5 is a value of a numeric parent.
    return quoted ? renames.get(label) : undefined;
  });
}

/** A node's own expression after its states were renamed: the labels that it yields, not those that it tests. */
export function renameQuotedStates(expression: string, renames: StateRenames): string {
  if (!renames.size) return expression;
  return rewriteStates(expression, ({ label, quoted, owner }) =>
    // Numbers are parameters and thresholds, whatever the states are called.
    quoted && owner === undefined ? renames.get(label) : undefined,
  );
}

export function renameStatesInDecisionRules(
  spec: DecisionRulesSpec,
  parentId: string | undefined,
  ownRenames: StateRenames,
  parentRenames: StateRenames,
): DecisionRulesSpec {
  const inTest = (value: unknown) => renamedCondition(value, parentId, parentRenames);
  const inOutcome = (value: unknown) => {
    const outcome = value as RuleOutcome;
    return outcome.kind === 'state' ? changePlaces(outcome, ['state'], renamedBy(ownRenames)) : outcome;
  };
  const tested = changePlaces(spec, ['rules.*.condition.**', 'rules.*.conds.*'], inTest);
  return changePlaces(tested, ['rules.*.outcome', 'otherwise'], inOutcome);
}

export function renameStatesInAsymmetricRules(
  spec: AsymmetricSpec,
  parentId: string,
  renames: StateRenames,
): AsymmetricSpec {
  return changePlaces(spec, ['rules.*.conditions.*'], (value) => renamedCondition(value, parentId, renames));
}

function renamedCondition(value: unknown, parentId: string | undefined, renames: StateRenames) {
  const tests = parentId !== undefined && (value as { parentId?: string } | null)?.parentId === parentId;
  return tests ? changePlaces(value, ['state'], renamedBy(renames)) : value;
}

function renamedBy(renames: StateRenames) {
  return (label: unknown) => renames.get(label as string) ?? label;
}

/** Real values are compared as numbers: 1 and "1.0" are the same state. */
function renamedReal(label: string, renames: StateRenames) {
  return [...renames].find(([old]) => Number(old) === Number(label))?.[1];
}

interface StateText {
  label: string;
  quoted: boolean;
  /** The node whose state it is: "" for one that can't be told, nothing for the node that has the expression. */
  owner?: string;
  /** The state is an argument of a call that names its node. */
  inCall: boolean;
}

/** Calls that name a node, with the place of that argument; one of its states may follow. */
const NODE_CALLS: Readonly<Record<string, number>> = {
  ...Object.fromEntries(['Indicator', ...STATISTIC_FUNCTIONS].map((name) => [name, 0])),
  CountTrue: 1,
  AggregateCount: 2,
  AggregateLoss: 2,
};

interface Call {
  name: string;
  node?: string;
  /** The place of the argument that is being read. */
  place: number;
  standsAlone: boolean;
}

/** Whether the call's node is named here: 0 for yes, below for before, 1 where its state stands. */
function placeFromNode({ name, place }: Call) {
  return place - (Object.hasOwn(NODE_CALLS, name) ? NODE_CALLS[name] : 0);
}

const PIECES =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|[a-z_]\w*|[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?|[=!]=|\S/gis;

/** Rewrites the states that an expression names, in one pass; those without an answer stay as they are written. */
function rewriteStates(expression: string, newLabel: (state: StateText) => string | undefined): string {
  const calls: Call[] = [];
  let last = '';
  /** The node that the text so far ends with, and the one that the next piece is compared with. */
  let operand: string | undefined;
  let compared: string | undefined;

  return expression.replace(PIECES, (piece, at: number) => {
    const before = { last, operand, compared };
    last = piece;
    operand = compared = undefined;
    const call = calls.at(-1);
    // A node may be called "Infinity".
    if (/^(["'].|[-+.]*\d)/s.test(piece)) return literal(piece, at, before.compared, call);
    if (/^\w/.test(piece)) {
      if (call && placeFromNode(call) === 0) call.node = piece;
      if (/^[(,&|]?$/.test(before.last)) operand = piece;
    } else if (piece === '==' || piece === '!=') compared = before.operand ?? '';
    else if (piece === '(')
      calls.push({ name: before.last, place: 0, standsAlone: before.operand !== undefined });
    else if (piece === ',' && call) call.place++;
    else if (piece === ')') {
      const closed = calls.pop();
      // The value at an earlier step is one of the node's states too.
      if (closed?.name === 'Previous' && closed.standsAlone) {
        operand = closed.node;
        const around = calls.at(-1);
        if (around && placeFromNode(around) === 0) around.node = operand;
      }
    }
    return piece;
  });

  function literal(piece: string, at: number, comparedNode?: string, call?: Call) {
    const quoted = /^["']/.test(piece);
    const label = quoted ? piece.slice(1, -1).replace(/\\(.)/gs, '$1') : piece;
    const inCall = comparedNode === undefined && !!call && Object.hasOwn(NODE_CALLS, call.name);
    if (inCall && placeFromNode(call) !== 1) {
      if (placeFromNode(call) === 0) call.node = label;
      return piece;
    }
    const owner = inCall ? (call.node ?? '') : comparedNode;
    // Other numbers are thresholds, or parts of a formula.
    const isState =
      quoted || (inCall ? call.name === 'Indicator' : endsOperand(expression, at + piece.length));
    const renamed = isState ? newLabel({ label, quoted, owner, inCall }) : undefined;
    if (renamed === undefined) return piece;
    return quoted ? quoteState(renamed) : String(Number(renamed));
  }
}

/** Whether what ends here is compared as it is, not as part of a sum or product. */
function endsOperand(expression: string, at: number) {
  const end = /\s*(?:$|[),]|&&|\|\|)/y;
  end.lastIndex = at;
  return end.test(expression);
}
