/*
 * Measures how unevenly positive values are spread around their mean, with three indices that are
 * 0 when the values are equal.
 */
import { average } from './listFigures';

type List = ArrayLike<number>;

export function gini(list: List): number {
  let gaps = 0;
  for (let i = 0; i < list.length; i++) {
    for (let j = 0; j < i; j++) gaps += Math.abs(list[i] - list[j]);
  }
  // The loops visit a pair once, so the usual factor 2 has cancelled: 0, 0, 0, 1 give 3 / (16 ×
  // 0.25) = 0.75.
  return gaps / (list.length ** 2 * average(list));
}

export function theil(list: List): number {
  const mean = average(list);
  let sum = 0;
  for (let i = 0; i < list.length; i++) sum += (list[i] / mean) * Math.log(list[i] / mean);
  return sum / list.length;
}

/** The list holds the inequality aversion, then the values. */
export function atkinson(list: List): number {
  const epsilon = list[0];
  const count = list.length - 1;
  let sum = 0;
  let powers = 0;
  for (let i = 1; i <= count; i++) {
    sum += list[i];
    powers += epsilon === 1 ? Math.log(list[i]) : list[i] ** (1 - epsilon);
  }
  // At an aversion of 1 the exponent would divide by zero, so the geometric mean replaces the
  // power mean: 1 and 4 give 2, and 1 - 2 / 2.5 = 0.2.
  const equivalent = epsilon === 1 ? Math.exp(powers / count) : (powers / count) ** (1 / (1 - epsilon));
  return 1 - equivalent / (sum / count);
}
