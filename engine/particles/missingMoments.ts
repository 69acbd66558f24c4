import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { Distribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { JointDraws, VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { lawNodesOf, readsLaws } from '../document/nodeExpression';
import { stateNumbers } from '../expressions/stateNumbers';
import type { ParentColumns } from '../expressions/variableColumns';
import { valueDegree } from './affine';
import type { Knowledge } from './knowledge';
import { rowLaws } from './rowLaws';
import { aboveFindings, constantValue, type Sampling } from './sampling';

/** How many moments a variable lacks: 1 without a finite variance, 2 without a finite mean. */
type Missing = 0 | 1 | 2;

/** Draws on which is tried how variables grow. */
const ROWS = 64;
/** Far out, in units of the middle half of a law: what follows from it is compared at both places. */
const PLACES = [1e9, 1e12];

/**
 * Figures of sampled variables whose moments are infinite, as they grow with one that has none: draws give a number all
 * the same, another one each time.
 */
export function missingMoments(
  sampling: Sampling,
  answers: readonly (VariableAnswer | undefined)[],
  draws: JointDraws,
): Map<number, SummaryStatistics> {
  const missing = new Map<number, Missing>();
  const rows = someRows(draws);
  const above = aboveFindings(sampling);
  answers.forEach((answer, index) => {
    const own = () => ownLaw(sampling, sampling.group.variables[index], draws, rows);
    const law = answer ? lawOf(answer) : above.has(index) ? own() : undefined;
    if (!law) return;
    const lacking = Number.isNaN(law.mean) ? 2 : Number.isNaN(law.variance) ? 1 : 0;
    if (!lacking) return;
    for (const [other, growth] of growthWith(sampling, answers, draws, rows, index, law)) {
      // Without a mean, the law's tail falls at most as fast as x grows; without a variance, as x².
      const own = growth >= 3 - lacking ? 2 : growth >= 1 / lacking ? 1 : 0;
      missing.set(other, Math.max(own, missing.get(other) ?? 0) as Missing);
    }
  });
  const without = { variance: null, standardDeviation: null };
  return new Map(
    [...missing]
      .filter(([, lacking]) => lacking)
      .map(([index, lacking]): [number, SummaryStatistics] => [
        index,
        lacking > 1
          ? { ...without, mean: null, momentsReason: 'no finite mean', particleSamplingError: undefined }
          : { ...without, momentsReason: 'no finite variance' },
      ]),
  );
}

function lawOf({ marginal }: VariableAnswer): Distribution | undefined {
  return marginal.kind === 'form' ? exactDistribution(marginal.form) : undefined;
}

/** The law of a variable that findings reach, as one of the draws has it: they may leave its tail as it was. */
function ownLaw(
  sampling: Sampling,
  variable: Variable,
  draws: JointDraws,
  [row]: readonly number[],
): Distribution | undefined {
  const laws = constantValue(sampling, variable) === undefined ? rowLaws(sampling, variable) : undefined;
  if (!laws || laws.whole) return undefined;
  const { variables } = sampling.group;
  laws.calculate(
    variable.parents.map((parent) =>
      columnsFrom(variables[parent].node, Float64Array.of(draws.columns[parent][row])),
    ),
    1,
  );
  const chosen = laws.load(0);
  if (chosen < 0 || laws.window()) return undefined;
  const { name, parameters } = laws.laws[chosen];
  const params = Array.from(laws.values.subarray(0, parameters.length));
  return exactDistribution({ kind: 'mixture', components: [{ family: name, params, weight: 1 }] });
}

/** Positions of draws that count, all over the runs. */
function someRows({ count, weights }: JointDraws): number[] {
  return Array.from({ length: ROWS }, (_, k) => {
    let i = Math.floor((k * count) / ROWS);
    while (weights && !(weights[i] > 0)) i = (i + 1) % count;
    return i;
  });
}

/** By sampled variable on the number line: the power of the source's value with which it grows far out. */
function growthWith(
  sampling: Sampling,
  answers: readonly (VariableAnswer | undefined)[],
  draws: JointDraws,
  rows: readonly number[],
  source: number,
  { quantile, cdf, above }: Distribution,
): Map<number, number> {
  const { variables } = sampling.group;
  const middle = quantile(0.75) - quantile(0.25) || Math.abs(quantile(0.5)) || 1;
  const sides = [above(1e6 * middle) > 1e-14 ? 1 : 0, cdf(-1e6 * middle) > 1e-14 ? -1 : 0].filter(Boolean);
  const values = sides.flatMap((side) => PLACES.map((place) => side * place * middle));
  const size = ROWS * values.length;

  const moved: ParentColumns[] = [];
  moved[source] = { numbers: Float64Array.from({ length: size }, (_, i) => values[Math.floor(i / ROWS)]) };
  const columnsOf = ({ index, node }: Variable) => {
    const drawn = () => Float64Array.from({ length: size }, (_, i) => draws.columns[index][rows[i % ROWS]]);
    return moved[index] ?? columnsFrom(node, drawn());
  };
  // Findings may rule out that a value lies so far away.
  const isRuledOut = (index: number, out: Float64Array) =>
    !allows(
      sampling.known[index],
      out.filter((_, i) => isFar(i)),
    );
  if (isRuledOut(source, moved[source].numbers)) return new Map();
  const growth = new Map([[source, 1]]);
  const noise = new Float64Array(size).fill(1);
  for (const variable of variables) {
    const { index, parents, node } = variable;
    const follows = parents.some((parent) => moved[parent]) && !sampling.feeds.has(index);
    const known = sampling.known[index];
    if (!follows || known.set !== undefined) continue;
    const summed = readsLaws(variable) ? severityOf(variable) : undefined;
    const out = new Float64Array(size);
    if (summed !== undefined && moved[summed]) out.set(moved[summed].numbers);
    else if (readsLaws(variable)) continue;
    else {
      const given = parents.map((parent) => columnsOf(variables[parent]));
      sampling.law(variable).draw(out, noise, given, size);
    }
    if (isRuledOut(index, out)) return new Map();
    if (known.value !== undefined) continue;
    moved[index] = columnsFrom(node, out);
    if (node.states) continue;
    // What is passed on in rare states alone may be missing from so few draws.
    const passed = parents.filter((parent) => parent === summed || isPassedOn(variable, parent));
    growth.set(index, Math.max(highestPower(out), ...passed.map((parent) => growth.get(parent) ?? 0)));
  }
  return new Map([...growth].filter(([index]) => !answers[index]));
}

/** Whether what is known of a variable can be so for one of these values. */
function allows({ value, weights, ranges }: Knowledge, values: Float64Array): boolean {
  if (value !== undefined) return values.includes(value);
  if (weights) return values.some((state) => weights[state] > 0);
  return !ranges || values.some((x) => ranges.some(({ lower, upper }) => lower <= x && x <= upper));
}

/** What others read of a node's values, positions for one with states. */
function columnsFrom(node: Variable['node'], values: Float64Array): ParentColumns {
  if (!node.states) return { numbers: values };
  const numbers = stateNumbers(node);
  return { states: values, numbers: numbers ? values.map((state) => numbers[state]) : values };
}

/** The variable is a sum or a multiple of its parent. */
function isPassedOn(variable: Variable, parent: number): boolean {
  return !readsLaws(variable) && valueDegree(variable, (each) => (each === parent ? 1 : 0)) === 1;
}

/** What each event brings of a sum over events. */
function severityOf({ node: { table }, names, parents }: Variable): number | undefined {
  if (table.kind !== 'expressions') return undefined;
  const [severity] = table.expressions.flatMap((expression) =>
    expression.kind === 'builder' && ['CompoundSum', 'nFold'].includes(expression.name)
      ? lawNodesOf(expression)
      : [],
  );
  return parents[names.get(severity) ?? -1];
}

/** Values stand at the nearer place, then at the farther one. */
function isFar(position: number): boolean {
  return Math.floor(position / ROWS) % 2 === 1;
}

/** Of values at both places, side by side. */
function highestPower(values: Float64Array): number {
  let highest = 0;
  for (let i = 0; i < values.length; i++) {
    if (isFar(i)) continue;
    const [near, far] = [Math.abs(values[i]), Math.abs(values[i + ROWS])];
    const power = far === Infinity ? far : Math.log(far / near) / Math.log(PLACES[1] / PLACES[0]);
    if (power > highest) highest = power;
  }
  // Something added on the way leaves it a little below.
  return highest + 1e-3;
}
