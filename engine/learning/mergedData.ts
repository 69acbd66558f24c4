/*
 * Joins the steps of data nodes that share parents, law and parameter formulas into one step that
 * adds their summed log-densities to the weights. A text key built from each step decides which
 * belong together, and steps without a key pass through unchanged. The joined step works out the
 * law's parameters once per row and then runs over the group's pooled values.
 */
import { type RowLaws, rowLaws } from '../particles/rowLaws';
import type { Sampling } from '../particles/sampling';
import type { Step } from '../particles/steps';
import { alikeTogether, fewValues } from './fewValues';

/** Data nodes that differ in nothing but their values are weighed together: their law is found once for all. */
export function mergedData(sampling: Sampling, steps: Step[]): Step[] {
  const groups = new Map<string, Step[]>();
  for (const step of steps) {
    const key = keyOf(sampling, step);
    if (key) groups.set(key, [...(groups.get(key) ?? []), step]);
  }
  // A group of one is joined only if values are held for its node; otherwise its own step stays.
  const merged = new Set(
    [...groups.values()]
      .filter(([{ variable }, ...others]) => others.length || sampling.held?.has(variable.index))
      .flat(),
  );
  const first = new Map([...groups.values()].map((group) => [group[0], group]));
  // The joined step stands where the group's first member stood, and the later members drop out,
  // so the order of the remaining steps is kept.
  return steps.flatMap((step) => {
    if (!merged.has(step)) return [step];
    const group = first.get(step);
    const laws = group && rowLaws(sampling, step.variable);
    return laws ? [weighedTogether(sampling, group, laws)] : [];
  });
}

/** Nothing for a node that is no data with a plain law. */
function keyOf({ known, feeds, held }: Sampling, { variable }: Step): string | undefined {
  const { node, index, parents, children, copies } = variable;
  const { table } = node;
  const [expression, ...others] = table.kind === 'expressions' ? table.expressions : [];
  // Of values held together it may be known that they are above.
  const above = !!held?.has(index) && known[index].value === undefined;
  if (
    (known[index].value === undefined && !above) ||
    node.states ||
    children.length ||
    copies ||
    feeds.has(index)
  )
    return undefined;
  if (expression?.kind !== 'law' || others.length || expression.window || !parents.length) return undefined;
  // Whole numbers of a continuous law have a share, not a density.
  if (node.type === 'IntegerInterval' && expression.law.kind === 'continuous') return undefined;
  // Known values and values only known to be exceeded never share a key, because one group is
  // weighed with a single density function.
  return `${above} ${parents} ${expression.law.name} ${JSON.stringify(expression.parameters)}`;
}

function weighedTogether({ known, held }: Sampling, group: Step[], laws: RowLaws): Step {
  const [{ variable }] = group;
  const values = Float64Array.from(
    group.flatMap(({ variable: { index } }) => Array.from(held?.get(index) ?? [known[index].value!])),
  );
  const [law] = laws.laws;
  const above = known[variable.index].value === undefined;
  const few = above ? alikeTogether(law.name, values) : fewValues(law.name, values);
  const density = above
    ? (value: number, a: number, b: number, c: number, d: number) => Math.log(law.survival(value, a, b, c, d))
    : law.logDensity;
  return {
    ...group[0],
    noises: 0,
    run({ columns, count, weight, stop }) {
      laws.calculate(
        variable.parents.map((parent) => columns[parent]),
        count,
      );
      // With 1000 pooled values the stop is checked every 200 rows. The lower bound of 1 matters
      // beyond 200000 values, where a remainder by 0 would never equal 0.
      const often = Math.max(1, Math.floor(2e5 / few.values.length));
      for (let i = 0; i < count; i++) {
        if (i % often === 0) stop.check();
        let sum = laws.load(i) >= 0 ? 0 : Number.NaN;
        const [a, b, c, d] = laws.values;
        // One impossible value settles the row. Multiplying its -Infinity by a negative weight
        // would turn it into +Infinity.
        for (let k = 0; k < few.values.length && sum !== -Infinity; k++) {
          const found = density(few.values[k], a, b, c, d);
          // A weight may be below 0.
          sum = found === -Infinity ? found : sum + few.weights[k] * found;
        }
        weight[i] += sum;
      }
    },
  };
}
