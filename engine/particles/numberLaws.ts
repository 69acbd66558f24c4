import type { ExactForm, MixtureComponent } from '../../common/document/resultTypes';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import type { Feed } from '../document/groupAnswer';
import type { NodeStates, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import type { WeighedLaw } from '../exact/closedLaws';
import { parentsRead } from '../exact/expressionFactors';
import { lawAt, lawNumbers, lawWindow, lawWithin, weightOf, withWeightOne } from '../exact/lawWithin';
import { binsOf, nearestBin } from '../expressions/binShares';
import type { WeighedRange } from './knowledge';
import { constantValue, type Sampling } from './sampling';
import { combinationCount, combinationsOf, evaluated, isLawOfStates } from './stateLaws';

/** The laws of a number by the states above it, then by its own: as long as these are the same, for all cases. */
interface OwnLaws {
  name: string;
  state?: Variable;
  upon: number[];
  laws: WeighedLaw[][];
  /** Part of them lies in none of its states. */
  leaves: boolean;
}

/** A table over so many cells is made in no time, and is still small for a clique. */
export const MOST_CELLS = 50_000;
const KEPT = 4;

const kept = new WeakMap<Variable, Map<string, OwnLaws | false>>();

export function ownLaws(
  sampling: Sampling,
  variable: Variable,
  state: number | undefined,
): OwnLaws | undefined {
  const { variables } = sampling.group;
  const feed = sampling.feeds.get(variable.index);
  if (feed) return makeLaws(sampling, variable, state, JSON.stringify([state, feed.marginal])) || undefined;
  const numbers = variable.parents.filter((parent) => !variables[parent].node.states);
  const name = JSON.stringify([
    state,
    [...(sampling.setting.constants.get(nodeKey(variable.node)) ?? [])],
    numbers.map((parent) => constantValue(sampling, variables[parent])),
  ]);
  const known = kept.get(variable) ?? new Map<string, OwnLaws | false>();
  kept.set(variable, known);
  const laws = known.get(name) ?? makeLaws(sampling, variable, state, name);
  known.delete(name);
  known.set(name, laws);
  if (known.size > KEPT) known.delete(known.keys().next().value!);
  return laws || undefined;
}

/** Nothing for a number whose law hangs on more than states, or is none in some of them. */
function makeLaws(
  sampling: Sampling,
  variable: Variable,
  state: number | undefined,
  name: string,
): OwnLaws | false {
  const { variables } = sampling.group;
  const whole = variable.node.type === 'IntegerInterval';
  const feed = sampling.feeds.get(variable.index);
  const upon = feed ? [] : statesRead(sampling, variable);
  const count = combinationCount(sampling, upon);
  const labels = state === undefined ? 1 : variables[state].node.states!.labels.length;
  if (count * labels > MOST_CELLS) return false;
  const rows = (feed ? lawsOfFeed(feed) : lawsByStates(sampling, variable, upon, count))?.map(withWeightOne);
  if (!rows) return false;
  if (state === undefined) return { name, upon, laws: rows, leaves: false };

  const byState = rows.map((row) => lawsInStates(row, variables[state], whole));
  const laws = byState.flat();
  const cells = Float64Array.from(laws, weightOf);
  let leaves = false;
  for (let start = 0; start < cells.length; start += labels) {
    const column = cells.subarray(start, start + labels);
    const sum = column.reduce((total, share) => total + share, 0);
    leaves ||= sum < 1 - 1e-9;
    for (let i = 0; i < labels; i++) column[i] /= sum;
  }
  const table = { kind: 'grid' as const, cells };
  const { copies: _, ...own } = variables[state];
  const told: Variable = {
    ...own,
    parents: upon,
    names: new Map(),
    node: { ...own.node, parents: upon.map((_, position) => position), lags: upon.map(() => 0), table },
  };
  return { name, state: told, upon, laws: laws.map(withWeightOne), leaves };
}

/** The parents with states that the expressions of a number go by, each once. */
function statesRead({ group }: Sampling, variable: Variable): number[] {
  const { table } = variable.node;
  if (table.kind !== 'expressions') return [];
  const read = [...parentsRead(table, variable)].map((position) => variable.parents[position]);
  return [...new Set(read)].filter((parent) => group.variables[parent].node.states);
}

function lawsByStates(
  sampling: Sampling,
  variable: Variable,
  upon: number[],
  count: number,
): WeighedLaw[][] | undefined {
  const { table, type, edges } = variable.node;
  if (table.kind !== 'expressions' || !isLawOfStates(sampling, variable, new Map())) return undefined;
  const whole = type === 'IntegerInterval';
  const rows = evaluated(sampling, variable, combinationsOf(sampling, upon), count, () => 0);
  const laws = rows.map(({ expression, results }): WeighedLaw | undefined => {
    const chosen = table.expressions[expression];
    if (!results.every((result) => !Number.isNaN(result))) return undefined;
    if (chosen.kind !== 'law') return { values: [whole ? Math.round(results[0]) : results[0]], weight: 1 };
    return usableLaw({ law: chosen.law, values: results, weight: 1 }, whole, !!edges);
  });
  return laws.every((law) => law !== undefined) ? laws.map((law) => [law]) : undefined;
}

/** The law if there is one. Of one that lies outside of its node's states, the nearest end is left. */
function usableLaw(own: Required<WeighedLaw>, whole: boolean, hasStates: boolean): WeighedLaw | undefined {
  const { law, values, weight } = own;
  const [a, b, c, d] = lawNumbers(law, values, whole);
  if (law.check(a, b, c, d) !== null || (law.kind === 'discrete' && !whole)) return undefined;
  if (lawWindow(law, values, whole).mass > 0) return own;
  return hasStates
    ? { values: [nearestTo(law.quantile(0.5, a, b, c, d), values[4], values[5])], weight }
    : undefined;
}

function nearestTo(x: number, lower: number, upper: number) {
  return Math.min(upper, Math.max(lower, x));
}

/** What of some laws lies in each of a variable's states; all in the nearest where none holds any of it. */
function lawsInStates(laws: readonly WeighedLaw[], { node }: Variable, whole: boolean): WeighedLaw[][] {
  const states = node.states!;
  const bins = binsOf({ ...node, states })!;
  const spans = states.labels.map((_, state) => ({
    lower: states.lower![state],
    upper: states.upper![state],
  }));
  const inside = spans.map((span, state) =>
    laws.flatMap((own) => {
      if (own.law) return lawWithin(own, span, whole);
      return nearestBin(bins, own.values[0]) === state ? [own] : [];
    }),
  );
  if (inside.some(({ length }) => length)) return inside;
  const [{ law, values }] = laws;
  const [a, b, c, d] = lawNumbers(law!, values, whole);
  const middle = law!.quantile(0.5, a, b, c, d);
  const nearest = nearestBin(bins, middle);
  const { lower, upper } = spans[nearest];
  return spans.map((_, state) =>
    state === nearest ? [{ values: [nearestTo(middle, lower, upper)], weight: 1 }] : [],
  );
}

/**
 * What of each combination's laws lies in ranges, by what these weigh; nothing where only draws can tell. `states`: those that
 * the laws were cut to.
 */
export function lawsInRanges(
  laws: readonly WeighedLaw[][],
  ranges: readonly WeighedRange[],
  whole: boolean,
  states?: NodeStates,
): ((combination: number) => WeighedLaw[]) | undefined {
  // A single value has no share of a law with a density, unless there is nothing else.
  const points = !whole && ranges.every(({ lower, upper }) => lower === upper);
  const all = laws.flat();
  const isHit = ({ law, values }: WeighedLaw) => !law && ranges.some(({ lower }) => lower === values[0]);
  // Beside a state that is a single value, the laws of its neighbours have a density there, though none of them holds it.
  const isBorder = ({ lower: x }: WeighedRange) =>
    states?.labels.filter((_, state) => states.lower![state] <= x && x <= states.upper![state])[1] !==
    undefined;
  if (points && all.some(({ law }) => law) && (all.some(isHit) || ranges.some(isBorder))) return undefined;
  return (combination) =>
    laws[combination].flatMap((own) =>
      ranges.flatMap(({ weight, ...range }) =>
        (points ? lawAt(own, range.lower) : lawWithin(own, range, whole)).map((each) => ({
          ...each,
          weight: weight * each.weight,
        })),
      ),
    );
}

/** What an earlier group passes on, where it is known as laws that go with no others. */
function lawsOfFeed({ marginal, draws, joint }: Feed): WeighedLaw[][] | undefined {
  if (draws || joint) return undefined;
  if (marginal.kind === 'value') return [[{ values: [marginal.value], weight: 1 }]];
  const laws = marginal.kind === 'form' ? lawsOfForm(marginal.form) : [];
  return laws.length && laws.every((law) => law !== undefined) ? [laws] : undefined;
}

function lawsOfForm(form: ExactForm): (WeighedLaw | undefined)[] {
  if (form.kind === 'pmf') return form.values.map((value, i) => ({ values: [value], weight: form.probs[i] }));
  return form.components.map(({ family, params, weight, truncation }: MixtureComponent) => {
    if (family === 'Atom') return { values: params, weight };
    const law = lawOf(family);
    if (!law) return undefined;
    const [lower, upper] = truncation ?? [];
    const bounds = truncation ? [lower ?? -Infinity, upper ?? Infinity] : [];
    return { law, values: [...lawParameters(law, params), ...bounds], weight };
  });
}
