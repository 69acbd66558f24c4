import { type CaseSetting, nodeKey, type Variable } from '../document/networkModel';

/** A smaller share of a law that lies in none of its node's states tells in few figures. */
export const LEAST_OUTSIDE = 0.01;
/** So rare a combination of states does too. */
const RARE = 0.005;

/** What was found or set lies in a state, whatever its law says. */
export function isKnown({ as }: Variable, { findings, interventions }: CaseSetting): boolean {
  return as.some((node) => findings.has(nodeKey(node)) || interventions.has(nodeKey(node)));
}

/**
 * Takes shares that lie outside, each with its chance and the combination of named states in which it is so. Gives the
 * share of all, or the greatest given such a combination: the edges of ranges that others read are no cases of their own.
 */
export function outsideCounter() {
  const byNamed = new Map<number, { chance: number; outside: number }>();
  return {
    add(share: number, chance: number, named: number) {
      const sum = byNamed.get(named) ?? { chance: 0, outside: 0 };
      byNamed.set(named, sum);
      sum.chance += chance;
      sum.outside += chance * share;
    },
    share(): number {
      const sums = [...byNamed.values()];
      const all = sums.reduce((total, { chance }) => total + chance, 0);
      const outside = sums.reduce((total, each) => total + each.outside, 0);
      const given = sums.map((each) => (each.chance >= RARE * all ? each.outside / each.chance : 0));
      const most = Math.max(outside / all, ...given);
      return most >= LEAST_OUTSIDE ? most : 0;
    },
  };
}
