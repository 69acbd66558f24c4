/*
 * Sorts each arc row into one of three outcomes, refused, without a joint, or with a figure, and
 * puts an outcome into words. The field "how" tells them apart and, for a figure, also says how it
 * was obtained.
 */
import type { ArcStrength } from '../../../common/document/resultTypes';

/** How much a parent says about its child in a case, or why there is no figure. */
export type ArcInfluence =
  | { how: 'refused'; note: string }
  | { how: 'noJoint'; note?: string }
  | {
      how: 'exact' | 'fromLaw' | 'sampled';
      /** The share of the child's uncertainty that the parent explains. */
      norm: number;
      /** Mutual information in bits. */
      mi?: number;
    };

type Influences = ReadonlyMap<string, ArcInfluence>;

/** By "<parent>|<child>". */
export function arcInfluenceByLink(
  rows: readonly ArcStrength[],
  networkId: string,
): Map<string, ArcInfluence> {
  // The key holds no network, so rows of other networks must go first. If two rows share parent
  // and child, the later one stays.
  const own = rows.filter(({ network }) => network === networkId);
  return new Map(own.map((row) => [`${row.parent}|${row.child}`, influenceOf(row)]));
}

function influenceOf({
  refused,
  noExactJoint,
  normalisedMi,
  mi,
  message,
  ...row
}: ArcStrength): ArcInfluence {
  // Tested first, so a refused arc keeps its reason even if the row carries a figure as well.
  if (refused) return { how: 'refused', note: refused };
  // Number.isFinite also turns down undefined, null and NaN, so the figure returned further down
  // is a real number.
  if (noExactJoint || !Number.isFinite(normalisedMi))
    return { how: 'noJoint', ...(message && { note: message }) };
  const how = row.exact ? 'exact' : row.sampledFromExactLaw ? 'fromLaw' : 'sampled';
  // "mi" is left out unless it is finite, which is what the text tests for; a value of 0 is kept
  // and shown as 0.00.
  return { how, norm: normalisedMi!, ...(Number.isFinite(mi) && { mi }) };
}

const HOW_WORDS = {
  exact: 'exact',
  fromLaw: 'sampled from the exact law',
  sampled: 'estimated from particles',
};

export function arcInfluenceText(influence: ArcInfluence): string {
  if (influence.how === 'refused')
    return `Influence not read: ${influence.note || 'the engine could not read this arc'}.`;
  if (influence.how === 'noJoint') {
    const note = influence.note ? ` (${influence.note})` : '';
    return `No exact joint for this pair, so no influence is drawn${note}: a figure would need a sampled draw.`;
  }
  const { norm, mi, how } = influence;
  const bits = mi === undefined ? '' : ` · mutual information ${mi.toFixed(2)} bits`;
  // A norm of 0.374 reads as 37%, since the share is rounded to whole percents.
  return `Influence: this parent explains ${Math.round(100 * norm)}% of the child’s uncertainty in this case${bits} · ${HOW_WORDS[how]}`;
}

export function countUnjoinedParents(influences: Influences): number {
  return [...influences.values()].filter(({ how }) => how === 'noJoint').length;
}
