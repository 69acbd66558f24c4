// Gates over truth values: 0 is false, any other number true. An argument without a value (NaN) leaves the gate
// without one, unless an earlier argument has settled it.

type List = ArrayLike<number>;

export function allTrue(list: List): number {
  for (let i = 0; i < list.length; i++) {
    if (!list[i]) return list[i];
  }
  return 1;
}

export function anyTrue(list: List): number {
  for (let i = 0; i < list.length; i++) {
    if (list[i]) return 1;
    if (Number.isNaN(list[i])) return Number.NaN;
  }
  return 0;
}

/** 1 or 0. */
export function truthOf(value: number): number {
  return Number.isNaN(value) ? value : Number(value !== 0);
}

export function negated(value: number): number {
  return Number.isNaN(value) ? value : Number(value === 0);
}

/** How many are true, from the position `from` on. */
export function countTrue(list: List, from = 0): number {
  let count = 0;
  for (let i = from; i < list.length; i++) {
    if (Number.isNaN(list[i])) return Number.NaN;
    if (list[i] !== 0) count++;
  }
  return count;
}

/**
 * 1 − (1 − leak) · the product of 1 − p over the inputs that are true.
 * The list holds pairs of an input and its probability, then the leak.
 */
export function noisyOr(list: List): number {
  return 1 - stillQuiet(list, 1);
}

/** (1 − leak) · the product of 1 − p over the inputs that are false. */
export function noisyAnd(list: List): number {
  return stillQuiet(list, 0);
}

/** The chance that neither the leak nor an input in the given truth value acts. */
function stillQuiet(list: List, acting: number) {
  const pairs = list.length >> 1;
  let chance = list.length % 2 ? 1 - list[2 * pairs] : 1;
  for (let i = 0; i < pairs; i++) {
    const input = list[2 * i];
    if (Number.isNaN(input)) return input;
    if (Number(input !== 0) === acting) chance *= 1 - list[2 * i + 1];
  }
  return chance;
}
