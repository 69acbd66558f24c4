import type { Formula } from '../../common/expressions/formula';
import { LAWS } from '../../common/laws/lawTable';
import { logChoose, logFactorial, logGammaRise } from '../../common/laws/specialFunctions';
import type { Variable } from '../document/networkModel';
import type { NodeExpression } from '../document/nodeExpression';
import { lawColumns } from '../expressions/lawColumns';
import type { ParentColumns } from '../expressions/variableColumns';
import { meanOf } from '../numeric/moments';
import { formulaDegree } from './affine';
import { type RowLaws, rowLaws } from './rowLaws';
import { type Draws, type Sampling, valuesOf } from './sampling';
import type { Step } from './steps';

/**
 * A variable of which findings speak directly, in laws that go with its own: a mean and normal values around it, a
 * probability and counts. What is known is then summed over all its values, and it is drawn from what that leaves, so no
 * draw is lost and none has to look for the likely places. In the books: a collapsed sampler, by conjugate priors.
 */
export interface Conjugate {
  variable: Variable;
  found: Variable[];
  reads: number[];
}

/** `relevant`: variables that findings say something about; `taken`: findings that are weighed elsewhere. */
export function conjugateOf(
  sampling: Sampling,
  variable: Variable,
  relevant: ReadonlySet<number>,
  taken: ReadonlySet<number>,
): Conjugate | undefined {
  const { variables } = sampling.group;
  const { node, index, parents } = variable;
  const { value, set, ranges } = sampling.known[index];
  if (value !== undefined || set !== undefined || ranges || node.type !== 'ContinuousInterval')
    return undefined;
  const family = FAMILIES[lawName(sampling, variable) ?? ''];
  const found = variable.children.filter((child) => relevant.has(child)).map((child) => variables[child]);
  const fits = (child: Variable) =>
    !taken.has(child.index) &&
    !sampling.held?.has(child.index) &&
    sampling.known[child.index].value !== undefined &&
    speaksOf(sampling, child, variable);
  if (!family || !found.length || !found.every(fits)) return undefined;
  const others = found.flatMap((child) => child.parents).filter((parent) => parent !== index);
  return { variable, found, reads: [...new Set([...parents, ...others])] };
}

/** The one law of all its expressions, without a window. */
function lawName({ feeds }: Sampling, { node, copies, index }: Variable): string | undefined {
  const { table } = node;
  if (copies || node.states || feeds.has(index) || table.kind !== 'expressions') return undefined;
  const names = table.expressions.map((each) =>
    each.kind === 'law' && !each.window && !isMoved(each) ? each.law.name : '',
  );
  return names.every((name) => name === names[0]) ? names[0] : undefined;
}

/** A Beta law between other ends than 0 and 1 goes with no counts. */
function isMoved({ law, parameters }: Extract<NodeExpression, { kind: 'law' }>): boolean {
  const ends = law.name === 'Beta' ? parameters.slice(2) : [];
  return ends.some((end, i) => end.kind !== 'number' || end.value !== i);
}

/** Whether the child's law goes with that of its parent, and reads it in the right place. */
function speaksOf(sampling: Sampling, child: Variable, parent: Variable): boolean {
  const reader = FAMILIES[lawName(sampling, parent)!]?.[lawName(sampling, child) ?? ''];
  const { table } = child.node;
  if (!reader || table.kind !== 'expressions') return false;
  const position = child.parents.indexOf(parent.index);
  const degree = (formula: Formula) =>
    formulaDegree(formula, (name) => (child.names.get(name) === position ? 1 : 0), 1);
  return table.expressions.every((expression) => {
    if (expression.kind !== 'law') return false;
    return expression.parameters.every((formula, i) => {
      if (i !== reader.place) return degree(formula) === 0;
      return reader.reads === 'sum'
        ? degree(formula) < 2
        : isMultiple(formula, degree, reader.reads === 'itself');
    });
  });
}

/** The variable itself, or times something else. */
function isMultiple(formula: Formula, degree: (part: Formula) => number, itself: boolean): boolean {
  if (formula.kind === 'name') return degree(formula) === 1;
  if (itself || formula.kind !== 'binary') return false;
  const { operator, left, right } = formula;
  if (operator === '*' && degree(left) === 0) return isMultiple(right, degree, false);
  return (operator === '*' || operator === '/') && degree(right) === 0 && isMultiple(left, degree, false);
}

interface Reader {
  /** Which of the law's parameters is the variable, and in what form. */
  place: number;
  reads: 'itself' | 'multiple' | 'sum';
  /**
   * Changes the two parameters of the variable's law to what they are given the value x, and gives the logarithm of its
   * probability or density. `at0` and `slope`: the parameter read, as a line over the variable; `other`: the other one.
   */
  learn(own: Float64Array, x: number, at0: number, slope: number, other: number): number;
}

/** By the variable's law, then by that of what is known. */
const FAMILIES: Record<string, Record<string, Reader | undefined> | undefined> = {
  Normal: {
    Normal: {
      place: 0,
      reads: 'sum',
      learn(own, x, at0, slope, variance) {
        const [mean, spread] = own;
        const total = slope * slope * spread + variance;
        const missed = x - at0 - slope * mean;
        own[0] = mean + (spread * slope * missed) / total;
        own[1] = (spread * variance) / total;
        return -0.5 * (Math.log(2 * Math.PI * total) + (missed * missed) / total);
      },
    },
  },
  Beta: {
    Binomial: {
      place: 1,
      reads: 'itself',
      learn(own, x, _at0, _slope, trials) {
        const [a, b] = own;
        if (!(x >= 0 && x <= trials) || !Number.isInteger(x)) return -Infinity;
        own[0] = a + x;
        own[1] = b + trials - x;
        return logChoose(trials, x) + logBetaRise(a, b, x, trials - x);
      },
    },
    Geometric: {
      place: 0,
      reads: 'itself',
      learn: (own, x) => (x >= 1 && Number.isInteger(x) ? learnChance(own, 1, x - 1) : -Infinity),
    },
    NegativeBinomial: {
      place: 1,
      reads: 'itself',
      learn: (own, x, _at0, _slope, failures) =>
        x >= 0 && Number.isInteger(x)
          ? logGammaRise(failures, x) - logFactorial(x) + learnChance(own, failures, x)
          : -Infinity,
    },
  },
  Gamma: {
    Poisson: {
      place: 0,
      reads: 'multiple',
      learn(own, x, _at0, slope) {
        if (!(x >= 0 && slope > 0) || !Number.isInteger(x)) return -Infinity;
        return x * Math.log(slope) - logFactorial(x) + learnRate(own, x, slope);
      },
    },
    Exponential: {
      place: 0,
      reads: 'multiple',
      learn: (own, x, _at0, slope) =>
        x >= 0 && slope > 0 ? Math.log(slope) + learnRate(own, 1, slope * x) : -Infinity,
    },
    Pareto: {
      place: 1,
      reads: 'itself',
      learn: (own, x, _at0, _slope, least) =>
        x >= least ? learnRate(own, 1, Math.log(x / least)) - Math.log(x) : -Infinity,
    },
  },
};

/** So many outcomes of a chance, and so many others. */
function learnChance(own: Float64Array, hits: number, misses: number) {
  const [a, b] = own;
  own[0] += hits;
  own[1] += misses;
  return logBetaRise(a, b, hits, misses);
}

/** ln B(a + hits, b + misses) − ln B(a, b): a population with next to no spread has a and b beyond all bounds. */
function logBetaRise(a: number, b: number, hits: number, misses: number) {
  return logGammaRise(a, hits) + logGammaRise(b, misses) - logGammaRise(a + b, hits + misses);
}

/** So many events in so much time: the law's second parameter is a scale. */
function learnRate(own: Float64Array, events: number, time: number) {
  const [shape, scale] = own;
  own[0] = shape + events;
  own[1] = scale / (1 + scale * time);
  return logGammaRise(shape, events) + events * Math.log(own[1]) - shape * Math.log1p(scale * time);
}

/** What the general way does, on whole columns; false where there is more than one law. */
function learnNormals(
  [means, variances]: Float64Array[],
  weight: Float64Array,
  prior: RowLaws,
  readers: { values: number[]; rows: RowLaws[] }[],
): boolean {
  const own = prior.columns();
  const read = readers.map(({ rows }) => rows.map((each) => each.columns()));
  if (!own || read.some(([low, high]) => !low || !high)) return false;
  for (let i = 0; i < weight.length; i++) {
    means[i] = own[0][i];
    variances[i] = own[1][i] > 0 ? own[1][i] : Number.NaN;
  }
  readers.forEach(({ values }, k) => {
    const [[low, noise], [high]] = read[k] as Float64Array[][];
    // Values of one law say as much as their mean, seen with that much less noise, and how they lie around it.
    const count = values.length;
    const mean = meanOf(values);
    const around = values.reduce((sum, value) => sum + (value - mean) ** 2, 0);
    for (let i = 0; i < weight.length; i++) {
      const slope = (high[i] - low[i]) / (PROBES[1] - PROBES[0]);
      const spread = variances[i];
      const left = noise[i] / count;
      const total = noise[i] > 0 ? slope * slope * spread + left : Number.NaN;
      const missed = mean - low[i] - slope * (means[i] - PROBES[0]);
      means[i] += (spread * slope * missed) / total;
      variances[i] = (spread * left) / total;
      weight[i] -= 0.5 * (Math.log(2 * Math.PI * total) + (missed * missed) / total);
      if (count > 1)
        weight[i] -=
          0.5 * ((count - 1) * Math.log(2 * Math.PI * noise[i]) + Math.log(count) + around / noise[i]);
    }
  });
  return true;
}

/** Two values that every one of these laws allows: what is read of them lies on a line. */
const PROBES = [0.25, 0.75];

/** Variables that differ in nothing but what is known of them: their law is found once for all. */
function ofOneLaw(found: readonly Variable[]): Variable[][] {
  const groups = new Map<string, Variable[]>();
  for (const variable of found) {
    const { table, type } = variable.node;
    const { partitions, expressions } = table as Extract<typeof table, { kind: 'expressions' }>;
    const laws = expressions.map((each) => (each.kind === 'law' ? [each.law.name, each.parameters] : []));
    const key = JSON.stringify([type, variable.parents, partitions, laws]);
    const group = groups.get(key);
    if (group) group.push(variable);
    else groups.set(key, [variable]);
  }
  return [...groups.values()];
}

/** In place of the steps of the variable and of what is known below it. */
export function conjugateStep(sampling: Sampling, { variable, found, reads }: Conjugate): Step {
  const law = LAWS[lawName(sampling, variable)!];
  const prior = rowLaws(sampling, variable)!;
  const readers = ofOneLaw(found).map((alike) => ({
    child: alike[0],
    values: alike.map(({ index }) => sampling.known[index].value!),
    reader: FAMILIES[law.name]![lawName(sampling, alike[0])!]!,
    rows: PROBES.map(() => rowLaws(sampling, alike[0])!),
  }));
  /** The parameters of the law that findings leave, and what they weigh. */
  const learned = ({ columns, count, weight }: Draws) => {
    const parameters = Array.from({ length: 4 }, () => new Float64Array(count));
    if (law.name === 'Beta') parameters[3].fill(1);
    const own = new Float64Array(2);
    const parentsOf = ({ parents }: Variable, from: readonly ParentColumns[]) =>
      parents.map((parent) => from[parent]);
    prior.calculate(parentsOf(variable, columns), count);
    for (const { child, rows } of readers) {
      PROBES.forEach((probe, k) => {
        const probed = columns.slice();
        probed[variable.index] = { numbers: new Float64Array(count).fill(probe) };
        rows[k].calculate(parentsOf(child, probed), count);
      });
    }
    const quick = law.name === 'Normal' && learnNormals(parameters, weight, prior, readers);
    for (let i = 0; i < count && !quick; i++) {
      let usable = prior.load(i) >= 0;
      own[0] = prior.values[0];
      own[1] = prior.values[1];
      for (const { reader, values, rows } of readers) {
        const [low, high] = rows;
        usable &&= low.load(i) >= 0 && high.load(i) >= 0;
        const slope = (high.values[reader.place] - low.values[reader.place]) / (PROBES[1] - PROBES[0]);
        const at0 = low.values[reader.place] - PROBES[0] * slope;
        for (const value of values)
          weight[i] += reader.learn(own, value, at0, slope, low.values[1 - reader.place]);
      }
      if (!usable) weight[i] = Number.NaN;
      parameters[0][i] = own[0];
      parameters[1][i] = own[1];
    }
    return parameters;
  };
  return {
    variable,
    noises: 1,
    reads,
    apart: undefined,
    learned: (draws) => ({ law, parameters: learned(draws) }),
    run(draws, [noise]) {
      const parameters = learned(draws);
      if (draws.weighing) return;
      lawColumns(law, parameters).fromNormal(valuesOf(draws.columns[variable.index]), noise, draws.count);
    },
  };
}
