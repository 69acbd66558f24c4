import type { NetworkWriter } from './networkWriter';

interface Choice {
  /** A label; nothing for the usual group: one that is not in the data, else the first. */
  label?: string;
  /** Shares of several groups, and the labels that they belong to; older files have none. */
  shares?: number[];
  labels?: string[];
}

/** The groups that a new case can be of. */
export interface CaseGroup {
  states: string[];
  shares: number[];
  /** Those that it was said to be of and that are no longer in the data: with any there is nothing to predict from. */
  gone: string[];
}

/** A formula for what nobody can know: nodes that read it have no figures. */
export const UNKNOWN = '0/0';

/**
 * The group of a new case as it was chosen, by label. One that has gone stays chosen, as no other may take its place.
 * `fresh`: what stands for a group that is not in the data.
 */
export function caseGroup(groups: readonly string[], fresh: string | undefined, choice: Choice): CaseGroup {
  const last = fresh === undefined ? [] : [fresh];
  const known = [...groups, ...last];
  const { label = '', labels = known, shares = [] } = choice;
  const isShared = shares.length === labels.length && shares.some((share) => share > 0);
  const chosen = isShared
    ? new Map(labels.map((each, i) => [each, shares[i]]))
    : new Map([[label || (fresh ?? groups[0]), 1]]);
  const gone = [...chosen.keys()].filter((each) => chosen.get(each)! > 0 && !known.includes(each));
  const states = [...groups, ...gone, ...last];
  return { states, shares: states.map((state) => chosen.get(state) ?? 0), gone };
}

/** Says what the prediction waits for. `name`: of the groups, such as "region". */
export function noteGone(network: NetworkWriter, name: string, { gone }: CaseGroup): void {
  if (!gone.length) return;
  const labels = gone.map((label) => `“${label}”`).join(', ');
  const are = gone.length > 1 ? 'are' : 'is';
  network.note(
    `There is no prediction: ${labels} ${are} no longer in the data. Choose another ${name} in Settings.`,
  );
}
