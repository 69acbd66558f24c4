import type { GlmRow, GlmSpec } from '../document/learningTypes';

/** A network cannot hold more rows of a linear regression as nodes. */
export const MOST_ROW_NODES = 19_000;
/** Above so many distinct rows one node holds them all. */
export const MOST_DISTINCT_ROWS = 50;
/** So many covariates can be weighed in every combination. */
const MOST_SELECTED = 12;
const COLLAPSIBLE_FAMILIES = ['bernoulli', 'binomial', 'poisson', 'categorical', 'ordinal'];

/** Whether the rows of a regression can be summed up in a few nodes: the levels of fixed factors are columns like others. */
export function summarisesRows({ family, compact, factors = [] }: Partial<GlmSpec>): boolean {
  const isLinear = (family ?? 'gaussian').toLowerCase() === 'gaussian';
  return isLinear && compact !== false && factors.every(({ effect }) => effect === 'fixed');
}

/** Whether rows that say the same can share nodes, when the user wants it. */
export function canSummariseRows({ family, link, factors = [] }: Partial<GlmSpec>): boolean {
  if (factors.some(({ effect }) => effect !== 'fixed')) return false;
  return (
    ['gaussian', 'binomial', 'poisson', 'categorical'].includes(family ?? 'gaussian') ||
    (family === 'bernoulli' && link === 'logit')
  );
}

/**
 * Rows that say the same of an outcome with labels, as a chain of counts: each label but the last counts among the rows
 * that those before it left. `counts`: of each label.
 */
export function countChain(counts: readonly number[]): { label: number; count: number; left: number }[] {
  let left = counts.reduce((sum, count) => sum + count, 0);
  return counts.slice(0, -1).flatMap((count, label) => {
    if (!left) return [];
    left -= count;
    return [{ label, count, left: left + count }];
  });
}

/** Whether the network of a regression is one node that holds every row, with its coefficients. */
export function collapsesToOneNode(spec: Partial<GlmSpec>, distinctRows?: number): boolean {
  const { coefPrior, selection, covariates = [], factors = [], rows = [] } = spec;
  const family = (spec.family ?? 'gaussian').toLowerCase();
  if (family === 'gaussian')
    return rows.length > MOST_ROW_NODES && factors.some(({ effect }) => effect !== 'fixed');
  const { interceptPrior } = spec as { interceptPrior?: unknown };
  if (!COLLAPSIBLE_FAMILIES.includes(family)) return false;
  if ((coefPrior?.treatment ?? 'fixed').toLowerCase() === 'learned') return false;
  if (String(interceptPrior ?? '').trim()) return false;
  if (selection && covariates.length > MOST_SELECTED) return false;
  const link = (spec.link ?? 'probit').toLowerCase();
  const plain = factors.every(({ nestedIn, interaction, slopes, effect, spreadPrior }) => {
    if (nestedIn || interaction || slopes?.length) return false;
    if ((effect ?? 'random').toLowerCase() === 'fixed') return true;
    return family === 'bernoulli' && ['logit', 'probit'].includes(link) && isPlainSpread(spreadPrior);
  });
  if (!plain) return false;
  return (
    !!selection || (distinctRows ?? countDistinctRows(rows, MOST_DISTINCT_ROWS + 1)) > MOST_DISTINCT_ROWS
  );
}

/** Blank, or uniform from 0. */
function isPlainSpread(prior: string | undefined): boolean {
  if (!prior?.trim()) return true;
  const [, lower, upper] = /^\s*Uniform\s*\(\s*([^,\s]+)\s*,\s*([^,\s]+)\s*\)\s*$/.exec(prior) ?? [];
  return lower !== undefined && Number(lower) === 0 && Number(upper) > 0;
}

/** How many rows differ in their covariates or levels; counting ends at the limit. */
function countDistinctRows(rows: readonly Pick<GlmRow, 'x' | 'levels'>[], limit: number): number {
  const distinct = new Set<string>();
  for (const { x, levels = [] } of rows) {
    distinct.add(`${x.join(',')}|${levels.join('\u001f')}`);
    if (distinct.size >= limit) break;
  }
  return distinct.size;
}
