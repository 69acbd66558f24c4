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
