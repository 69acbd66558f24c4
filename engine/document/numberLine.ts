import type { Formula } from '../../common/expressions/formula';
import type { CalculationGroup, CaseSetting, Finding, ModelNode, NodeStates, Variable } from './networkModel';
import { nodeKey } from './networkModel';
import type { NodeExpression } from './nodeExpression';

const made = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();

/** The group with these variables on the number line in place of their states: what reads them can tell all their values apart. */
export function onNumberLine(group: CalculationGroup, positions: readonly number[]): CalculationGroup {
  const known = made.get(group) ?? new Map<string, CalculationGroup>();
  made.set(group, known);
  const key = positions.join();
  const wanted = new Set(positions);
  const found = known.get(key) ?? {
    ...group,
    // All are new objects: what is kept of a variable also speaks of its neighbours.
    variables: group.variables.map((variable): Variable => {
      const { index, node } = variable;
      return { ...variable, node: wanted.has(index) ? unstated(node) : node };
    }),
  };
  known.set(key, found);
  return found;
}

/** What lies beyond all states never happens. */
function unstated(node: ModelNode): ModelNode {
  const { table, states, type } = node;
  if (table.kind !== 'expressions') return { ...node, states: undefined };
  const ends: Ends = [states!.lower![0], states!.upper![states!.upper!.length - 1]];
  const expressions = ends.some(Number.isFinite)
    ? table.expressions.map((each) => bounded(each, ends, type === 'IntegerInterval'))
    : table.expressions;
  return { ...node, states: undefined, table: { ...table, expressions } };
}

type Ends = [least: number, greatest: number];

function bounded(expression: NodeExpression, [least, greatest]: Ends, whole: boolean): NodeExpression {
  const number = (value: number): Formula => ({ kind: 'number', value, at: 0 });
  if (expression.kind === 'value') {
    const call = (name: string, first: Formula, end: number): Formula =>
      Number.isFinite(end) ? { kind: 'call', name, args: [first, number(end)], at: 0 } : first;
    return { kind: 'value', formula: call('min', call('max', expression.formula, least), greatest) };
  }
  if (expression.kind !== 'law' || expression.window || !expression.law.truncatable) return expression;
  const half = whole && expression.law.kind === 'continuous' ? 0.5 : 0;
  return { ...expression, window: [number(least - half), number(greatest + half)] };
}

/** What a case says of such variables, told by ranges of numbers. */
export function settingOnLine(
  { variables }: CalculationGroup,
  setting: CaseSetting,
  positions: readonly number[],
): CaseSetting {
  const findings = new Map(setting.findings);
  for (const node of positions.flatMap((position) => variables[position].as)) {
    const finding = findings.get(nodeKey(node));
    if (finding && node.states) findings.set(nodeKey(node), rangesOf(finding, node.states));
  }
  return { ...setting, findings };
}

function rangesOf(finding: Finding, { lower, upper }: NodeStates): Finding {
  if (finding.kind !== 'state' && finding.kind !== 'likelihood') return finding;
  if (finding.kind === 'likelihood' && finding.range)
    return { kind: 'ranges', ranges: [{ ...finding.range, weight: 1 }] };
  const weight = (state: number) =>
    finding.kind === 'state' ? Number(state === finding.state) : finding.weights[state];
  const ranges = Array.from(lower!, (from, state) => ({
    lower: from,
    upper: upper![state],
    weight: weight(state),
  }));
  return { kind: 'ranges', ranges: ranges.filter((range) => range.weight > 0) };
}
