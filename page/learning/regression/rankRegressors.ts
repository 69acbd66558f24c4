import type { PairCell, PairwiseDataReport } from '../../../common/routes/learningRouteTypes';

export interface RankedRegressor {
  name: string;
  /** How much it says about the outcome, in bits. */
  strength: number;
  pearson?: number;
  spearman?: number;
  /** The correlation ratio, where the outcome's categories have no order. */
  eta?: number;
  /** It is among those to use. */
  keep: boolean;
  /** Why, or why not. */
  reason: string;
}

/** From this correlation on, two regressors say the same. */
const NEAR_COPY = 0.95;

/** The information that a correlation of this size carries between two normal quantities. */
export function correlationBits(r: number | undefined): number {
  if (r === undefined || !Number.isFinite(r)) return 0;
  return -0.5 * Math.log2(Math.max(1e-12, 1 - Math.min(r ** 2, 0.999999)));
}

/** The numeric regressors, the strongest link to the outcome first, with a shortlist that leaves near copies out. */
export function rankRegressors(report: PairwiseDataReport, most = 10): RankedRegressor[] {
  const { variables, cells } = report;
  const outcome = variables.findIndex(({ role }) => role === 'outcome');
  if (outcome < 0) return [];
  const byPair = new Map(cells.map((cell) => [pairKey(cell.a, cell.b), cell]));
  const ordered = variables
    .flatMap(({ name, role, kind }, position) =>
      role === 'regressor' && kind === 'numeric'
        ? [{ name, position, ...linkOf(byPair.get(pairKey(outcome, position))) }]
        : [],
    )
    .sort((a, b) => b.strength - a.strength || Math.abs(b.pearson ?? 0) - Math.abs(a.pearson ?? 0));

  const kept: typeof ordered = [];
  const beyond: typeof ordered = [];
  return ordered.map((regressor): RankedRegressor => {
    const { position, text, ...shown } = regressor;
    const correlationWith = (other: { position: number }) =>
      byPair.get(pairKey(position, other.position))?.pearson;
    const original = [...kept, ...beyond].find((other) => Math.abs(correlationWith(other) ?? 0) >= NEAR_COPY);
    if (original) {
      const { name } = original;
      return {
        ...{ ...shown, keep: false },
        reason: `Nearly a copy of ${name} (r = ${rounded(correlationWith(original))}): it adds little that ${name} does not carry.`,
      };
    }
    if (kept.length < most) {
      kept.push(regressor);
      const place = kept.length === 1 ? 'The strongest link' : `Link number ${kept.length}`;
      return { ...shown, keep: true, reason: `${place} to the outcome: ${text}.` };
    }
    beyond.push(regressor);
    return {
      ...{ ...shown, keep: false },
      reason: `A weaker link (about ${rounded(shown.strength, 3)} bits) than the ${most} kept.`,
    };
  });
}

function pairKey(a: number, b: number) {
  return a < b ? `${a} ${b}` : `${b} ${a}`;
}

/** A coarse estimate of the information may miss a clear straight line, which the correlation then tells. */
function linkOf({ eta, mi = 0, ...cell }: Partial<PairCell> = {}) {
  const { pearson, spearman } = eta === undefined ? cell : {};
  const bits = Math.max(...[pearson, spearman, eta].map(correlationBits));
  const strength = Math.max(mi, bits);
  const larger = Math.abs(pearson ?? 0) >= Math.abs(spearman ?? 0) ? pearson : spearman;
  const about = `(about ${rounded(strength, 3)} bits)`;
  const inBits = `${rounded(mi, 3)} bits`;
  const text =
    bits > mi
      ? eta === undefined
        ? `a correlation of ${rounded(larger)} ${about}`
        : `a correlation ratio of ${rounded(eta)} ${about}`
      : eta !== undefined
        ? `${inBits} (η = ${rounded(eta)})`
        : pearson !== undefined && Number.isFinite(pearson)
          ? `${inBits} (r = ${rounded(pearson)})`
          : inBits;
  return {
    ...{ strength, text },
    ...(pearson !== undefined && { pearson }),
    ...(spearman !== undefined && { spearman }),
    ...(eta !== undefined && { eta }),
  };
}

function rounded(value: number | undefined, digits = 2): string {
  return value === undefined || !Number.isFinite(value) ? '-' : String(Number(value.toFixed(digits)));
}
