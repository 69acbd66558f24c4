// Figures of a list of numbers. They take plain lists and columns alike.

type List = ArrayLike<number>;

export function least(list: List): number {
  let result = Number.POSITIVE_INFINITY;
  for (let i = 0; i < list.length; i++) result = Math.min(result, list[i]);
  return result;
}

export function greatest(list: List): number {
  let result = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < list.length; i++) result = Math.max(result, list[i]);
  return result;
}

export function total(list: List): number {
  let result = 0;
  for (let i = 0; i < list.length; i++) result += list[i];
  return result;
}

export function average(list: List): number {
  return total(list) / list.length;
}

export function productOf(list: List): number {
  let result = 1;
  for (let i = 0; i < list.length; i++) result *= list[i];
  return result;
}

/** The return over all periods from the returns of each. */
export function chained(list: List): number {
  let growth = 1;
  for (let i = 0; i < list.length; i++) growth *= 1 + list[i];
  return growth - 1;
}
