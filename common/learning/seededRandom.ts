interface SeededRandom {
  /** A uniform draw in [0, 1). */
  rnd: () => number;
  /** A standard normal draw; it costs two uniform ones. */
  gauss: () => number;
}

/**
 * A fresh generator that always gives the same sequence, so made-up examples are the same on every run.
 * The product outgrows exact whole numbers: its rounding is part of the sequence, so no integer arithmetic here.
 */
export function seededRandom(seed = 12345): SeededRandom {
  let state = seed;
  const rnd = () => {
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return state / 2 ** 31;
  };
  const gauss = () => {
    const radius = Math.sqrt(-2 * Math.log(Math.max(rnd(), 1e-9)));
    return radius * Math.cos(2 * Math.PI * rnd());
  };
  return { rnd, gauss };
}
