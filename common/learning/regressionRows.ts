import type { GlmFactor, GlmRow, GlmSpec } from '../document/learningTypes';

/** What a regression learns from: the rows without a blank, and what stands in their columns of text. */
export interface RegressionRows {
  rows: GlmRow[];
  /** Of these rows among all. */
  positions: number[];
  /** The level of each row, by factor; interactions too. */
  texts: ReadonlyMap<string, string[]>;
  /** The levels of each factor that is no interaction, the one that others are compared with first. */
  levels: ReadonlyMap<string, string[]>;
  /** Of an outcome with labels: the ones that occur, first those that the spec orders. */
  categories: string[];
}

/** Large data are read once, however often their texts and figures are shown. */
const known = new WeakMap<Partial<GlmSpec>, RegressionRows>();

/** Reads the rows of a regression as its network learns from them. */
export function regressionRows(spec: Partial<GlmSpec>): RegressionRows {
  let read = known.get(spec);
  if (!read) known.set(spec, (read = readRows(spec)));
  return read;
}

function readRows(spec: Partial<GlmSpec>): RegressionRows {
  const { rows: all = [], factors = [] } = spec;
  const main = mainFactors(spec);
  const hasLabels = ['categorical', 'ordinal', 'bernoulli'].includes((spec.family ?? '').toLowerCase());
  const whole = wholeRowTest(spec.covariates?.length ?? 0, main.length, hasLabels);
  const positions = [...all.keys()].filter((i) => whole(all[i]));
  const rows = positions.length === all.length ? all : positions.map((i) => all[i]);
  const texts = new Map<string, string[]>();
  const levels = new Map<string, string[]>();
  const parents = main.map((_, k) => parentFactor(main, k));
  main.forEach((factor, k) => {
    const own = rows.map((row) => levelText(row, k, parents));
    texts.set(factor.name, own);
    const present = new Set(own);
    const { reference = '' } = factor;
    levels.set(factor.name, [...(present.has(reference) ? new Set([reference, ...present]) : present)]);
  });
  for (const { name, interaction = [] } of factors) {
    const [a, b] = interaction.map((factor) => texts.get(factor));
    if (a && b)
      texts.set(
        name,
        a.map((text, i) => crossedLevel(text, b[i])),
      );
  }
  return { rows, positions, texts, levels, categories: categoriesOf(rows, spec) };
}

/** The grouping factors, without those that only cross two of them. */
export function mainFactors({ factors = [] }: Partial<GlmSpec>): GlmFactor[] {
  return factors.filter(({ interaction }) => !interaction);
}

export function crossedLevel(first: string, second: string): string {
  return `${first} × ${second}`;
}

function wholeRowTest(covariates: number, factors: number, hasLabels: boolean) {
  const isNumber = (value: unknown) => typeof value === 'number' && Number.isFinite(value);
  const isText = (value: unknown) => String(value ?? '').trim() !== '';
  const every = (count: number, test: (k: number) => boolean) => {
    for (let k = 0; k < count; k++) if (!test(k)) return false;
    return true;
  };
  return ({ x, y, levels, exposure }: GlmRow) =>
    (hasLabels ? isText(y) : isNumber(y)) &&
    every(covariates, (k) => isNumber(x?.[k])) &&
    every(factors, (k) => isText(levels?.[k])) &&
    (exposure === undefined || exposure > 0);
}

/** The place of the factor that this one is nested in; -1 without one, and where the nesting goes in a circle. */
export function parentFactor(main: readonly GlmFactor[], position: number): number {
  const above = (at: number) => main.findIndex(({ name }) => name === main[at].nestedIn);
  const parent = above(position);
  for (let at = parent, steps = 0; at >= 0 && steps < main.length; at = above(at), steps++)
    if (at === position) return -1;
  return parent;
}

function levelText(row: GlmRow, position: number, parents: readonly number[]): string {
  const own = String(row.levels![position]).trim();
  const parent = parents[position];
  return parent < 0 ? own : nestedLevel(levelText(row, parent, parents), own);
}

/** A nested level is one within its parent's, which may be nested too. */
export function nestedLevel(parent: string, own: string): string {
  return `${parent} / ${own}`;
}

function categoriesOf(rows: GlmRow[], { family, categories = [] }: Partial<GlmSpec>): string[] {
  if (!/^(categorical|ordinal)$/i.test(family ?? '')) return [];
  const given = categories.map((category) => String(category).trim());
  if (!rows.length) return given;
  const found = new Set(rows.map(({ y }) => String(y).trim()));
  return [...given.filter((category) => found.delete(category)), ...found];
}
