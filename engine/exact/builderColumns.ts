/*
 * Evaluates expressions that need the law of another node and not just its drawn value, for
 * example a sum of many fresh severities. `drawNumbers` finds the nodes read as laws, computes the
 * ordinary arguments as one column over all draws and hands both to the sampler for that
 * expression. `drawBuilder` then fits the raw numbers to the states or ends of the node. Along the
 * way a routing record is built, which tells which ancestors were private to each unit or event
 * and which were shared.
 */
import type { CountTrue, RoutingNode } from '../../common/document/resultTypes';
import { type Formula, FormulaError } from '../../common/expressions/formula';
import type { Variable } from '../document/networkModel';
import { lawNodesOf, type NodeExpression } from '../document/nodeExpression';
import { binsOf, nearestBin } from '../expressions/binShares';
import { columnRunner } from '../expressions/columns';
import { formulaColumns } from '../expressions/compile';
import { addCompoundSums } from '../expressions/compoundSums';
import type { DrawnGroup } from '../expressions/freshDraws';
import type { LawSource } from '../expressions/lawSource';
import { pointAvailabilities } from '../expressions/pointAvailability';
import { programBuilder } from '../expressions/programBuilder';
import { numbersRead } from '../expressions/variableColumns';
import { variableScope } from '../expressions/variableScope';
import { inWords } from '../expressions/variableTable';
import { addAggregate, countUnits, stateOfUnit, type UnitShares, unitShares, unitTable } from './counts';

/** How units were counted or events summed, for the record of the run. */
export interface BuilderRouting extends Pick<RoutingNode, 'countTrue' | 'summed'> {
  /** All units agree, because nothing is uncertain for each alone. */
  decision?: string;
  /** The share of the draws that lie outside of the node's states. */
  outsideStates?: number;
}

/**
 * Draws a variable whose expression reads other nodes as whole laws: CompoundSum, CountTrue … All its `parents` must
 * have been drawn. As for `VariableColumns`, a node with states gets their positions.
 */
export function drawBuilder(
  out: Float64Array,
  drawn: DrawnGroup,
  variable: Variable,
  expression: BuilderExpression,
): BuilderRouting | undefined {
  const routing = drawNumbers(out, drawn, variable, expression);
  const { type, states, table, ends: [least, greatest] = [-Infinity, Infinity] } = variable.node;
  const bins = states && binsOf({ ...variable.node, states });
  let beyond = 0;
  for (let i = 0; i < drawn.count; i++) {
    // A draw without a value stays NaN: it gets no state and doesn't count as beyond the ends.
    if (Number.isNaN(out[i])) continue;
    if (bins) out[i] = nearestBin(bins, out[i]);
    else {
      // Counted before the value is clamped, as nothing lies outside afterwards. With ends 0 and
      // 10 a draw of 12.4 counts and becomes 10; an integer node turns 3.6 into 4. Without ends
      // the bounds are infinite and change nothing.
      if (out[i] < least || out[i] > greatest) beyond++;
      const value = Math.min(greatest, Math.max(least, out[i]));
      out[i] = type === 'IntegerInterval' ? Math.round(value) : value;
    }
  }
  // One of several expressions isn't meant for all these draws.
  const isOwn = table.kind === 'expressions' && table.expressions.length === 1;
  // A share of all draws, those without a value included: 200 beyond of 4000 give 0.05.
  return beyond && isOwn ? { ...routing, outsideStates: beyond / drawn.count } : routing;
}

type BuilderExpression = Extract<NodeExpression, { kind: 'builder' }>;

function drawNumbers(
  out: Float64Array,
  drawn: DrawnGroup,
  variable: Variable,
  expression: BuilderExpression,
): BuilderRouting | undefined {
  const { group, setting, outside, count } = drawn;
  const { node, index } = variable;
  return inWords(node, () => {
    const { args } = expression.call;
    // The samplers below take these by position, so `laws[0]` has to be the severity or the unit,
    // and `laws[1]` the second law where there is one.
    const laws = lawNodesOf(expression).map((id) => {
      const position = variable.names.get(id);
      if (position === undefined) throw new FormulaError(`there is no node “${id}” in this network`, 0);
      return group.variables[variable.parents[position]];
    });
    const scope = variableScope(group, variable, setting, outside);
    // Computes an argument for every draw at once, so it may depend on other nodes: in
    // CompoundSum(severity, n) the number of events differs from draw to draw. The inputs follow
    // the order of `variable.parents`.
    const numbers = (formula: Formula) => {
      const builder = programBuilder();
      const program = builder.program([formulaColumns(builder, scope).number(formula)]);
      const column = new Float64Array(count);
      const inputs = variable.parents.map((parent) =>
        numbersRead(group.variables[parent].node, drawn.drawn(parent)),
      );
      columnRunner(program)(inputs, [column], count);
      return column;
    };
    // Compound sums and aggregates add to what `out` holds, so it must start from 0.
    out.fill(0, 0, count);
    switch (expression.name) {
      case 'CompoundSum':
      case 'nFold':
        return { summed: summedRouting(addCompoundSums(out, numbers(args[1]), drawn, laws[0], index)) };
      case 'pointAvailability':
        pointAvailabilities(out, numbers(args[2]), drawn, laws[0], laws[1], index);
        return undefined;
      case 'CountTrue': {
        const [unit] = laws;
        const state = textOf(args[2], 'CountTrue');
        const units = numbers(args[0]);
        // Found before the shares, because this throws for a unit without states, which
        // `unitShares` takes for granted.
        const counted = stateOfUnit(unit, state);
        const shares = unitShares(drawn, unit, index);
        out.set(countUnits(units, shares, drawn, counted, index));
        return countRouting(shares, units[0], state, shares.shares[counted]);
      }
      case 'AggregateCount':
      case 'AggregateLoss': {
        // The third argument is the unit, a node and not a text, so it is passed over; a payout in
        // fifth place is left out by the slice.
        const [name, column, , state] = args
          .slice(0, 4)
          .map((each, i) => (i === 2 ? '' : textOf(each, expression.name)));
        const table = unitTable(drawn, group.model.dataTables.get(name), name, column, laws);
        // AggregateCount has no second law, so `laws[1]` is undefined and units are counted
        // instead of payouts summed.
        addAggregate(out, table, drawn, laws[0], stateOfUnit(laws[0], state), index, laws[1]);
        return undefined;
      }
    }
  });
}

function textOf(argument: Formula, name: string): string {
  // Only a literal text will do, since names of tables, columns and states are needed once, before
  // any draw.
  if (argument.kind === 'text') return argument.value;
  throw new FormulaError(`${name} needs a text in quotes here`, argument.at);
}

function summedRouting(source: LawSource): BuilderRouting['summed'] {
  return { severity: source.variable.node.id, ...ancestorsOf(source) };
}

function ancestorsOf({ variable, own, shared }: LawSource) {
  const ids = (variables: Variable[]) => variables.map(({ node }) => node.id);
  // `own` contains the variable itself, which is no ancestor: for `fails` with a private cause
  // `wet`, only `wet` is listed.
  return { private: ids(own.filter((each) => each !== variable)), shared: ids(shared) };
}

function countRouting(
  { source, exact }: UnitShares,
  units: number,
  state: string,
  shares: Float64Array,
): BuilderRouting {
  const { id, name } = source.variable.node;
  // If the share is 0 or 1 in every draw, either all units are in the state or none is, and the
  // binomial number adds no spread. A single share of 0.36, or a NaN, is enough to make this
  // false.
  const certain = shares.every((share) => share === 0 || share === 1);
  const countTrue: CountTrue = {
    units,
    unit: id,
    state,
    method: exact
      ? 'a binomial number, its probability summed exactly'
      : 'a binomial number, its probability sampled',
    ...ancestorsOf(source),
  };
  return {
    countTrue,
    decision: certain
      ? `Counting: '${name}' has no private uncertainty, so all units are alike in each draw`
      : undefined,
  };
}
