import type { BayesFactorMembers } from '../../../common/routes/hypothesisRouteTypes';
import type { Belief } from './parameter';

/** How much the data favour a statement over its opposite: its odds after them against those before. */
export function oddsFactor<Key extends string>(
  key: Key,
  after: number,
  before: number | undefined,
  draws: number,
): BayesFactorMembers<Key> {
  return (
    before !== undefined && before > 0 && before < 1 ? oddsMembers(key, after, before, draws) : {}
  ) as BayesFactorMembers<Key>;
}

function oddsMembers(key: string, after: number, before: number, draws: number) {
  const odds = before / (1 - before);
  const least = 1 / draws;
  if (after >= 1 - least / 2)
    return { [key]: (1 - least) / least / odds, [`${key}Bound`]: 'above', [`${key}Prior`]: before };
  if (after <= least / 2)
    return { [key]: least / (1 - least) / odds, [`${key}Bound`]: 'below', [`${key}Prior`]: before };
  return { [key]: after / (1 - after) / odds, [`${key}Prior`]: before };
}

/** How much the data favour that a quantity differs from a point over that it lies there. */
export function pointFactor<Key extends string>(
  key: Key,
  after: Belief,
  before: Belief | undefined,
  point = 0,
): BayesFactorMembers<Key> {
  return (before ? pointMembers(key, after, before, point) : {}) as BayesFactorMembers<Key>;
}

function pointMembers(key: string, after: Belief, before: Belief, point: number) {
  const prior = before.density(point);
  if (!(prior > 0 && Number.isFinite(prior))) return {};
  const posterior = after.density(point);
  // Where next to no draws lie, their density is only known to be small.
  const { length } = after.draws;
  const least = 1 / (length * Math.sqrt(after.law.variance));
  if (!(posterior > least)) return { [key]: prior / least, [`${key}Bound`]: 'above' };
  return { [key]: prior / posterior, [`${key}Approx`]: true };
}
