import type { BayesFactorMembers } from '../../../common/routes/hypothesisRouteTypes';

/** How likely a statement and its opposite are, each with its digits far out. */
export interface Odds {
  yes: number;
  no: number;
}

export function oddsOf(share: number): Odds {
  return { yes: share, no: 1 - share };
}

/** How much the data favour a statement over its opposite: its odds after them against those before. */
export function oddsFactor<Key extends string>(
  key: Key,
  { yes, no }: Odds,
  before: Odds | undefined,
  draws: number,
): BayesFactorMembers<Key> {
  if (!before || !(before.yes > 0 && before.no > 0)) return {} as BayesFactorMembers<Key>;
  const prior = { [`${key}Prior`]: before.yes };
  const odds = before.yes / before.no;
  // What fewer than half a draw would show is not known.
  const least = 1 / draws;
  const limit = (1 - least) / least;
  if (least > 0 && no <= least / 2) return members(key, Math.log(limit / odds), { ...prior, bound: 'above' });
  if (least > 0 && yes <= least / 2)
    return members(key, -Math.log(limit * odds), { ...prior, bound: 'below' });
  return members(key, Math.log(yes) - Math.log(no) - Math.log(odds), prior);
}

/**
 * How much the data favour that a quantity differs from a point over that it lies there, from the logarithms of its
 * density there: the Savage–Dickey density ratio.
 */
export function pointFactor<Key extends string>(
  key: Key,
  after: number,
  before: number | undefined,
  { exact = false } = {},
): BayesFactorMembers<Key> {
  if (before === undefined || !Number.isFinite(before) || Number.isNaN(after))
    return {} as BayesFactorMembers<Key>;
  return members(key, before - after, exact ? {} : { [`${key}Approx`]: true });
}

/** Numbers go no further. */
const MOST = 1e300;

function members<Key extends string>(
  key: Key,
  log: number,
  { bound, ...others }: { bound?: 'above' | 'below'; [name: string]: unknown },
): BayesFactorMembers<Key> {
  const isBeyond = Math.abs(log) > Math.log(MOST);
  const side = bound ?? (isBeyond ? (log > 0 ? 'above' : 'below') : undefined);
  return {
    [key]: isBeyond ? MOST ** Math.sign(log) : Math.exp(log),
    ...(side && { [`${key}Bound`]: side }),
    ...others,
  } as BayesFactorMembers<Key>;
}
