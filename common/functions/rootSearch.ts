/** The point between the two ends where f crosses 0 (Ridders' method); NaN when f has one sign at both. */
export function rootBetween(f: (x: number) => number, from: number, to: number): number {
  let [a, b] = [from, to];
  let [atA, atB] = [f(a), f(b)];
  if (atA === 0) return a;
  if (atB === 0) return b;
  if (Math.sign(atA) * Math.sign(atB) !== -1) return Number.NaN;
  for (let round = 0; round < 100; round++) {
    const middle = (a + b) / 2;
    const atMiddle = f(middle);
    if (atMiddle === 0 || middle === a || middle === b) return middle;
    const towardsRoot = Math.sign(atA) * Math.sign(atMiddle);
    const x = middle + ((middle - a) * towardsRoot) / Math.sqrt(1 - (atA / atMiddle) * (atB / atMiddle));
    const atX = f(x);
    if (atX === 0 || Math.abs(x - middle) <= 1e-15 * Math.abs(x)) return x;
    // The narrowest of the brackets that the two new points make.
    if (Math.sign(atX) !== Math.sign(atMiddle)) [a, atA, b, atB] = [middle, atMiddle, x, atX];
    else if (Math.sign(atX) !== Math.sign(atA)) [b, atB] = [x, atX];
    else [a, atA] = [x, atX];
  }
  return (a + b) / 2;
}

/** The rate per period nearest to 0 at which f crosses 0, above −1; NaN when there is none. */
export function rateWhere(f: (rate: number) => number): number {
  // Brackets in the logarithm of 1 + rate, which grow outwards from 0 on both sides.
  for (let inner = 0, width = 0.05; inner < 14; inner += width, width *= 1.2) {
    for (const side of [1, -1]) {
      const rate = rootBetween(f, Math.expm1(side * inner), Math.expm1(side * (inner + width)));
      if (!Number.isNaN(rate)) return rate;
    }
  }
  return Number.NaN;
}
