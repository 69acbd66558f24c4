import { type Formula, parseFormula, partsOf } from '../../common/expressions/formula';

/** A formula's text with other names for some nodes. */
export function renamed(text: string, names: ReadonlyMap<string, string>): string {
  const found: { at: number; name: string }[] = [];
  const collect = (formula: Formula) => {
    if (formula.kind === 'name' && names.has(formula.name)) found.push(formula);
    for (const part of partsOf(formula)) collect(part);
  };
  collect(parseFormula(text));
  let result = text;
  // From the end, so that earlier places stay what they are.
  for (const { at, name } of found.sort((a, b) => b.at - a.at)) {
    if (!text.startsWith(name, at)) throw new Error(`“${name}” does not stand where it was read.`);
    result = result.slice(0, at) + names.get(name) + result.slice(at + name.length);
  }
  return result;
}

/**
 * A value of a law turned into that of the same law with other parameters, the noise being the same: `y` is the value,
 * then come the first parameters and the others.
 */
export const SAME_NOISE: Record<string, (y: string, own: string[], other: string[]) => string> = {
  Normal: (y, [m, v], [n, w]) => `${n} + sqrt(${w} / ${v}) * (${y} - ${m})`,
  LogNormal: (y, [m, s], [n, t]) => `exp(${n} + ${t} / ${s} * (ln(${y}) - ${m}))`,
  Uniform: (y, [a, b], [c, d]) => `${c} + (${d} - ${c}) * (${y} - ${a}) / (${b} - ${a})`,
  Exponential: (y, [r], [s]) => `${y} * ${r} / ${s}`,
  Weibull: (y, [k, l], [j, m]) => `${m} * (${y} / ${l}) ^ (${k} / ${j})`,
  Logistic: (y, [m, s], [n, t]) => `${n} + ${t} / ${s} * (${y} - ${m})`,
  Laplace: (y, [m, s], [n, t]) => `${n} + ${t} / ${s} * (${y} - ${m})`,
  Pareto: (y, [s, a], [t, b]) => `${t} * (${y} / ${s}) ^ (${a} / ${b})`,
};
