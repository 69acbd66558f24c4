/** One function that a formula may call. */
export interface MathFunction {
  /** As formulas write it; letter case counts. */
  name: string;
  /** For people: the name and its parameters. "…" goes on, square brackets may be left out. */
  sig: string;
  /** What a menu inserts: the call with the fields `${1:first}`, `${2:second}` … to fill in. */
  snippet: string;
  /** Help in one paragraph, with TeX between dollar signs. */
  summary: string;
  category: string;
  /** A subgroup inside the category. */
  group?: string;
  /** Further names that a search finds. */
  aliases?: string[];
  /** The value, for a fixed number of arguments. Truth is any number but 0; no value is NaN. */
  evaluate?: (...numbers: number[]) => number;
  /** The value, for any number of arguments. */
  evaluateList?: (numbers: ArrayLike<number>) => number;
  /** What it reads in place of plain numbers; absent for an ordinary function. */
  reads?: FunctionSource;
}

/**
 * "parents": the values of all parents of the node. "marginal": the result of the node that the first argument
 * names. "state": the state of a parent. "counts": the counts of a test, which make a law.
 */
type FunctionSource = 'parents' | 'marginal' | 'state' | 'counts';

type Row = Omit<MathFunction, 'name' | 'snippet' | 'category'> & {
  /** What stands in the fields of the snippet; absent when the names of the parameters do. */
  fields?: string[];
};

/** The functions of one category, with names and snippets read from their signatures. */
export function functionsOf(category: string, rows: Row[]): MathFunction[] {
  return rows.map(({ fields, ...row }) => {
    const name = /^\w+/.exec(row.sig)![0];
    return { name, snippet: snippetOf(name, row.sig, fields), category, ...row };
  });
}

/** Help texts keep the backslashes of their TeX. */
export const tex = String.raw;

/** The parameters in a signature: `noisyor(a, pA, …, leak)` has a, pA, … and leak. */
export function parametersOf(sig: string): string[] {
  const inside = /\((.*?)\)/.exec(sig)?.[1];
  return inside ? inside.split(/\[?, /) : [];
}

function snippetOf(name: string, sig: string, fields = namedParameters(sig)) {
  // Quotes of a state label stay outside its field.
  const numbered = fields.map((field, i) => field.replace(/[^"]+/, (text) => `\${${i + 1}:${text}}`));
  return sig === name ? name : `${name}(${numbered.join(', ')})`;
}

function namedParameters(sig: string) {
  return parametersOf(sig).filter((parameter) => parameter !== '…' && !parameter.endsWith(']'));
}
