/**
 * Evaluates the standard normal law forwards and backwards. The cumulative functions split at
 * 0.67448975: inside, a rational function gives the distance from one half; outside, the tail is a
 * scaled tail times exp(−z²/2), so a small probability is computed directly and not as 1 minus
 * something close to 1. The quantile goes the other way, from a tail probability through √(−ln
 * tail) to z. Nothing is stored between calls.
 */
const SQRT_TWO = Math.SQRT2;
const INVERSE_SQRT_TWO_PI = 0.3989422804014327;

/** Φ(z), with all its digits in the lower tail; the upper tail is Φ(−z). */
export function standardNormalCdf(z: number): number {
  const y = Math.abs(z);
  // centralShare is odd, so the signed z serves both sides of the centre.
  if (y <= 0.67448975) return 0.5 + centralShare(z);
  // From 40 on, e^(−800) is below the smallest double, and an infinite y would make the split
  // square NaN. The second comparison is there for NaN, which fails both and is passed on.
  const tail = y < 40 ? scaledNormalTail(y) * expOfMinusHalfSquare(y) : y >= 40 ? 0 : Number.NaN;
  return z < 0 ? tail : 1 - tail;
}

/** The complementary error function. */
export function complementaryErf(x: number): number {
  if (x < 0) return 2 - complementaryErf(-x);
  if (x > 27) return 0;
  const z = x * SQRT_TWO;
  // erfc(x) is twice the upper tail at z = x√2, and z²/2 = x², so the missing steep factor is
  // exp(−x²).
  return z <= 0.67448975 ? 1 - 2 * centralShare(z) : 2 * scaledNormalTail(z) * Math.exp(-x * x);
}

export function standardNormalDensity(z: number) {
  return INVERSE_SQRT_TWO_PI * Math.exp(-0.5 * z * z);
}

/** The mass of the standard normal law between two numbers, also for a sliver and far out in one tail. */
export function standardNormalMass(from: number, to: number) {
  const width = to - from;
  const middle = (from + to) / 2;
  // Two nearly equal shares would lose their digits when subtracted, so a sliver takes the density
  // at its middle times its width, with a second-order correction. The allowed width shrinks as
  // the middle moves out, where the density changes faster.
  if (Math.abs(width) * Math.max(1, Math.abs(middle)) < 1e-3)
    return standardNormalDensity(middle) * width * (1 + ((middle * middle - 1) * width * width) / 24);
  // Right of 0 the mirrored lower tails are subtracted: 9 to 10 gives Φ(−9) − Φ(−10), where Φ(9)
  // itself would round to 1.
  return from > 0
    ? standardNormalCdf(-from) - standardNormalCdf(-to)
    : standardNormalCdf(to) - standardNormalCdf(from);
}

/** Φ(z) − ½ near the centre, by Cody's rational approximation. */
function centralShare(z: number) {
  const s = z * z;
  const above =
    (((0.06568233791820745 * s + 2.2352520354606837) * s + 161.02823106855587) * s + 1067.6894854603709) * s +
    18154.98125334356;
  const below =
    (((s + 47.202581904688245) * s + 976.0985517377767) * s + 10260.932208618979) * s + 45507.78933502673;
  return (z * above) / below;
}

/** (1 − Φ(y)) e^(y²/2) for y above 0.67: the upper tail without its steep factor, so it never underflows. */
export function scaledNormalTail(y: number) {
  if (y <= 5.656854249492381) {
    const above =
      (((((((1.0765576773720192e-8 * y + 0.39894151208813466) * y + 8.883149794388377) * y +
        93.50665613217785) *
        y +
        597.2702763948002) *
        y +
        2494.5375852903726) *
        y +
        6848.190450536283) *
        y +
        11602.65143764735) *
        y +
      9842.714838383978;
    const below =
      (((((((y + 22.266688044328117) * y + 235.387901782625) * y + 1519.3775994075547) * y +
        6485.558298266761) *
        y +
        18615.571640885097) *
        y +
        34900.95272114598) *
        y +
        38912.00328609327) *
        y +
      19685.429676859992;
    return above / below;
  }
  const s = 1 / (y * y);
  const above =
    ((((0.023073441764940174 * s + 0.215898534057957) * s + 0.12740116116024736) * s + 0.022235277870649807) *
      s +
      0.0014216191932278934) *
      s +
    2.9112874951168793e-5;
  const below =
    ((((s + 1.284260096144911) * s + 0.4682382124808651) * s + 0.06598813786892856) * s +
      0.0037823963320275824) *
      s +
    7.297515550839662e-5;
  return (INVERSE_SQRT_TWO_PI - (s * above) / below) / y;
}

/** Splitting the square keeps the digits that rounding y² would cost. */
function expOfMinusHalfSquare(y: number) {
  // For y = 10.03 coarse is 10, and e^(−50) · e^(−0.5 · 0.03 · 20.03) makes up e^(−50.30045). The
  // square of coarse is exact.
  const coarse = Math.trunc(y * 16) / 16;
  return Math.exp(-0.5 * coarse * coarse) * Math.exp(-0.5 * (y - coarse) * (y + coarse));
}

/** The z with Φ(z) = p, by Wichura's rational approximations; q = 1 − p where the caller knows it better. */
export function standardNormalQuantile(p: number, q = 1 - p): number {
  // The upper half is measured from q, so a q of 1e-20 still counts when p has rounded to 1.
  const centred = p < 0.5 ? p - 0.5 : 0.5 - q;
  if (Math.abs(centred) <= 0.425) {
    const r = 0.180625 - centred * centred;
    return (
      (centred *
        (((((((2509.0809287301227 * r + 33430.57558358813) * r + 67265.7709270087) * r + 45921.95393154987) *
          r +
          13731.69376550946) *
          r +
          1971.5909503065513) *
          r +
          133.14166789178438) *
          r +
          3.3871328727963665)) /
      (((((((5226.495278852854 * r + 28729.085735721943) * r + 39307.89580009271) * r + 21213.794301586597) *
        r +
        5394.196021424751) *
        r +
        687.1870074920579) *
        r +
        42.31333070160091) *
        r +
        1)
    );
  }
  const tail = centred < 0 ? p : q;
  // A tail of 0 lies at infinity on its own side; a negative or NaN probability gives NaN.
  if (!(tail > 0)) return tail === 0 ? (centred < 0 ? -Infinity : Infinity) : Number.NaN;
  const z = tailQuantile(Math.sqrt(-Math.log(tail)));
  return centred < 0 ? -z : z;
}

/**
 * Takes √(−ln tail) and gives the distance from the centre, without a sign. For p = 0.975 the tail
 * is 0.025, the root about 1.92 and the result about 1.96.
 */
function tailQuantile(root: number) {
  if (root <= 5) {
    const r = root - 1.6;
    return (
      (((((((0.0007745450142783414 * r + 0.022723844989269184) * r + 0.2417807251774506) * r +
        1.2704582524523684) *
        r +
        3.6478483247632045) *
        r +
        5.769497221460691) *
        r +
        4.630337846156546) *
        r +
        1.4234371107496835) /
      (((((((1.0507500716444169e-9 * r + 0.0005475938084995345) * r + 0.015198666563616457) * r +
        0.14810397642748008) *
        r +
        0.6897673349851) *
        r +
        1.6763848301838038) *
        r +
        2.053191626637759) *
        r +
        1)
    );
  }
  const r = root - 5;
  return (
    (((((((2.0103343992922881e-7 * r + 2.7115555687434876e-5) * r + 0.0012426609473880784) * r +
      0.026532189526576124) *
      r +
      0.29656057182850487) *
      r +
      1.7848265399172913) *
      r +
      5.463784911164114) *
      r +
      6.657904643501103) /
    (((((((2.0442631033899397e-15 * r + 1.421511758316446e-7) * r + 1.8463183175100548e-5) * r +
      0.0007868691311456133) *
      r +
      0.014875361290850615) *
      r +
      0.1369298809227358) *
      r +
      0.599832206555888) *
      r +
      1)
  );
}
