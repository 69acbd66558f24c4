import { standardNormalCdf } from './standardNormal';

// Temme's uniform asymptotic expansion of the incomplete gamma and beta functions (1979, 1987).
// Near its peak a law with a large shape a is a slightly bent normal law. With aζ²/2 the drop of its ln
// density, the share above ζ is Φ(−ζ√a) + e^(−aζ²/2)/√(2πa) · S(ζ), where ζS − S′/a = f(ζ)/G − 1.
// The bend f belongs to the law and is given by its Taylor series; S follows from it term by term.

const TERMS = 24;

/**
 * The share of the law above (or below) a place whose ln density lies `drop` under the peak, on the upper
 * side of the peak when `side` is positive.
 */
export function peakShare(drop: number, side: number, shape: number, bend: Float64Array, above: boolean) {
  const z = side < 0 ? -Math.sqrt(2 * drop) : Math.sqrt(2 * drop);
  const zeta = z / Math.sqrt(shape);
  let sum = 0;
  let term = 0; // the coefficient of S last found, and the one before it
  let previous = 0;
  let first = 0;
  for (let n = TERMS; n >= 1; n--) {
    const next = bend[n]! + ((n + 1) * previous) / shape;
    previous = term;
    term = next;
    sum = sum * zeta + term;
    if (n === 2) first = term;
  }
  const correction = (sum / (1 + first / shape)) * (Math.exp(-drop) / Math.sqrt(2 * Math.PI * shape));
  return above ? standardNormalCdf(-z) + correction : standardNormalCdf(z) - correction;
}

const scratch = new Float64Array(TERMS + 1);
const axis = new Float64Array(TERMS + 2);
const squares = new Float64Array(TERMS + 3);
let lastRatio = Number.NaN;

/** The bend of a Beta law whose mean is `ratio`, at most ½. It is valid until the next call. */
export function betaBend(ratio: number) {
  if (ratio !== lastRatio) fillBetaBend(scratch, ratio);
  lastRatio = ratio;
  return scratch;
}

/** The Gamma law is the Beta law whose mean goes to 0. */
export const GAMMA_BEND = fillBetaBend(new Float64Array(TERMS + 1), 0);

/**
 * With m = x/mean − 1 the place as the law sees it, m·m′ = ζ(1 + m)(1 − ratio − ratio·m). `axis` holds the
 * series of m in ζ, `squares` that of m², and the bend is ζ/m scaled to start at 1.
 */
function fillBetaBend(bend: Float64Array, ratio: number) {
  const rest = 1 - ratio;
  const slope = Math.sqrt(rest);
  axis[1] = slope;
  squares[1] = 0;
  squares[2] = rest;
  for (let n = 2; n <= TERMS + 1; n++) {
    squares[n + 1] = (2 / (n + 1)) * ((rest - ratio) * axis[n - 1]! - ratio * squares[n - 1]!);
    let inner = 0;
    for (let i = 2; i < n; i++) inner += axis[i]! * axis[n + 1 - i]!;
    axis[n] = (squares[n + 1]! - inner) / (2 * slope);
  }
  bend[0] = 1;
  for (let n = 1; n <= TERMS; n++) {
    let sum = 0;
    for (let k = 1; k <= n; k++) sum += axis[k + 1]! * bend[n - k]!;
    bend[n] = -sum / slope;
  }
  return bend;
}

/** The bend of Student's law, √(u / sinh u) with u = ζ²/2, for the shape ν − ½. */
export const STUDENT_BEND = studentBend();

function studentBend() {
  const bend = new Float64Array(TERMS + 1);
  const sinh = [1]; // sinh(u)/u in powers of u²
  const root = [1];
  for (let n = 1; 4 * n <= TERMS; n++) {
    sinh.push(sinh[n - 1]! / (2 * n * (2 * n + 1)));
    let sum = 0;
    for (let k = 1; k <= n; k++) sum += (k / 2 - n) * sinh[k]! * root[n - k]!;
    root.push(sum / n);
  }
  root.forEach((value, n) => {
    bend[4 * n] = value / 4 ** n;
  });
  return bend;
}
