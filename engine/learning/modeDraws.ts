import { logGamma } from '../../common/laws/specialFunctions';
import { factorise, solveLower } from '../numeric/linear';
import { type BatchFunction, inverse, newtonMaximum } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';

/** Above it the tails of the proposal hold too much. */
const MOST_DIMENSIONS = 60;
/** Degrees of freedom of the proposal: its tails are heavier than those of most posteriors. */
const FREEDOM = 5;
/** Rounds in which the proposal takes the shape of what it found, in so many pieces. */
const ROUNDS = [1, 1, 4, 6, 8, 8];
/** A worth at which the shape is good enough. */
const GOOD = 0.6;
const MATCHING_STEPS = 12;
/** Scales of a piece, with their shares of its draws. */
const WIDTHS = [
  [1, 0.85],
  [2.5, 0.12],
  [8, 0.03],
];

/** A place where a posterior is higher than around it. */
export interface Peak {
  place: Float64Array;
  /** Of the posterior there, in logarithms. */
  value: number;
  curvature: Float64Array;
}

/** Draws that lie in pieces around one or several peaks. */
export interface Pieces {
  pieces: Piece[];
  worth: number;
  /** What the draws that showed their shape say of it. */
  logEvidence: number;
}

/** The highest place that steps upwards reach. `likelihood`: of places with standard normal priors. */
export function peakFrom(likelihood: BatchFunction, start: Float64Array, stop: Stop): Peak {
  const posterior: BatchFunction = (places, count) => {
    const values = likelihood(places, count);
    for (const column of places) for (let i = 0; i < count; i++) values[i] -= 0.5 * column[i] ** 2;
    return values;
  };
  return newtonMaximum(posterior, start, new Float64Array(start.length).fill(0.05), stop);
}

/**
 * Draws around a peak of the posterior, in the shape that it has there, and then in the shape that such draws show it to
 * have: in several pieces where it is bent. `pilot`: how many draws show the shape. Laplace's approximation first, then
 * mixtures of Student laws as in population Monte Carlo (Cappé et al., 2008).
 */
export function piecesAround(
  likelihood: BatchFunction,
  { place, curvature }: Peak,
  pilot: number,
  random: RandomStream,
  stop: Stop,
): Pieces | undefined {
  const dimensions = place.length;
  if (dimensions > MOST_DIMENSIONS) return undefined;
  let pieces = widened([pieceOf(place, inverse(curvature, dimensions), 1)]);
  let best = { pieces, worth: 0, logEvidence: -Infinity };
  for (const count of ROUNDS) {
    stop.check();
    const places = Array.from({ length: dimensions }, () => new Float64Array(pilot));
    const densities = drawFromPieces(pieces, places, random);
    const weights = likelihood(places, pilot);
    for (let i = 0; i < pilot; i++) weights[i] -= densities[i];
    const { worth, logMean } = weightsOf(weights);
    if (worth > best.worth) best = { pieces, worth, logEvidence: logMean };
    if (worth > GOOD) break;
    const next = matched(places, weights, count);
    if (!next) return undefined;
    pieces = widened(next);
  }
  return best;
}

/** One proposal for all, each as often as it is likely. */
export function joined(proposals: Pieces[]): Pieces {
  const highest = Math.max(...proposals.map(({ logEvidence }) => logEvidence));
  const sum = proposals.reduce((all, { logEvidence }) => all + Math.exp(logEvidence - highest), 0);
  const shares = proposals.map(({ logEvidence }) => Math.exp(logEvidence - highest) / sum);
  return {
    pieces: proposals.flatMap(({ pieces }, i) =>
      pieces.map((piece) => ({ ...piece, share: piece.share * shares[i] })),
    ),
    worth: 1 / proposals.reduce((all, { worth }, i) => all + shares[i] / worth, 0),
    logEvidence: highest + Math.log(sum),
  };
}

/** The part of draws that those of equal weight would have to be. */
export function worthOf(logarithms: Float64Array): number {
  return weightsOf(logarithms).worth;
}

function weightsOf(logarithms: Float64Array) {
  const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
  if (highest === -Infinity) return { worth: 0, logMean: highest };
  let sum = 0;
  let squares = 0;
  for (const each of logarithms) {
    const weight = Math.exp(each - highest);
    sum += weight;
    squares += weight * weight;
  }
  const { length } = logarithms;
  return { worth: sum ** 2 / squares / length, logMean: highest + Math.log(sum / length) };
}

/** A piece of the proposal: a Student law around a centre. */
export interface Piece {
  share: number;
  centre: Float64Array;
  /** L with L·Lᵀ = the scale matrix. */
  lower: Float64Array;
  logDeterminant: number;
}

function pieceOf(centre: Float64Array, scale: Float64Array, share: number): Piece {
  const size = centre.length;
  const lower = scale.slice();
  factorise(lower, size);
  let logDeterminant = 0;
  for (let i = 0; i < size; i++) {
    if (!(lower[i * size + i] > 0)) lower[i * size + i] = 1e-7;
    logDeterminant += Math.log(lower[i * size + i]);
  }
  return { share, centre, lower, logDeterminant };
}

/** Every piece once more, rarely and over wider ranges, for what lies further out. */
function widened(pieces: Piece[]): Piece[] {
  return pieces.flatMap((piece) =>
    WIDTHS.map(([scale, share]) => ({
      ...piece,
      share: share * piece.share,
      lower: piece.lower.map((each) => scale * each),
      logDeterminant: piece.logDeterminant + piece.centre.length * Math.log(scale),
    })),
  );
}

/** Pieces in the shape of weighed draws; a weight that towers over the others counts no more than a few of them. */
function matched(places: Float64Array[], logarithms: Float64Array, count: number): Piece[] | undefined {
  const size = places.length;
  const ceiling = logarithms.slice().sort()[Math.floor(0.98 * logarithms.length)];
  if (!(ceiling > -Infinity)) return undefined;
  const weights = logarithms.map((each) => Math.exp(Math.min(0, each - ceiling)));
  const whole = momentsOf(places, weights);
  const narrowed = (scale: Float64Array) => scale.map((each) => (each * (FREEDOM - 1)) / FREEDOM);
  const ridge = (scale: Float64Array, part: number) =>
    scale.map((each, i) => (1 - part) * each + part * whole.scale[i] + (i % (size + 1) ? 0 : 1e-14));
  if (count === 1) return [pieceOf(whole.centre, narrowed(ridge(whole.scale, 0)), 1)];

  // First by their order along the longest axis, then piece by piece to those that fit it best.
  const axis = longestAxis(whole.scale, size);
  const along = weights.map((_, i) => axis.reduce((sum, each, k) => sum + each * places[k][i], 0));
  const order = Int32Array.from(weights, (_, i) => i).sort((a, b) => along[a] - along[b]);
  const members = Array.from({ length: count }, () => new Float64Array(weights.length));
  const total = weights.reduce((a, b) => a + b, 0);
  let reached = 0;
  for (const i of order) {
    members[Math.min(count - 1, Math.floor((count * reached) / total))][i] = weights[i];
    reached += weights[i];
  }
  let pieces: Piece[] = [];
  const distances = new Float64Array(size);
  for (let step = 0; step < MATCHING_STEPS; step++) {
    pieces = members.flatMap((own) => {
      const { centre, scale, sum } = momentsOf(places, own);
      return sum > 0.01 * total ? [pieceOf(centre, narrowed(ridge(scale, 0.02)), sum / total)] : [];
    });
    members.length = pieces.length;
    for (let i = 0; i < weights.length; i++) {
      const densities = pieces.map((piece) => {
        for (let k = 0; k < size; k++) distances[k] = places[k][i];
        return piece.share * Math.exp(logStudent(piece, distances));
      });
      const sum = densities.reduce((a, b) => a + b, 0);
      densities.forEach((density, piece) => {
        members[piece][i] = sum > 0 ? (weights[i] * density) / sum : 0;
      });
    }
  }
  const shares = pieces.reduce((sum, { share }) => sum + share, 0);
  return pieces.length ? pieces.map((piece) => ({ ...piece, share: piece.share / shares })) : undefined;
}

function momentsOf(places: Float64Array[], weights: Float64Array) {
  const size = places.length;
  const sum = weights.reduce((a, b) => a + b, 0);
  const centre = Float64Array.from(places, (column) => {
    let total = 0;
    for (let i = 0; i < weights.length; i++) total += weights[i] * column[i];
    return total / sum;
  });
  const scale = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    for (let j = 0; j <= i; j++) {
      let total = 0;
      for (let k = 0; k < weights.length; k++)
        total += weights[k] * (places[i][k] - centre[i]) * (places[j][k] - centre[j]);
      scale[i * size + j] = scale[j * size + i] = total / sum;
    }
  }
  return { centre, scale, sum };
}

/** In units of each dimension's own spread. */
function longestAxis(scale: Float64Array, size: number): Float64Array {
  const spread = Float64Array.from({ length: size }, (_, i) => Math.sqrt(scale[i * size + i]) || 1);
  let axis = new Float64Array(size).fill(1).map((each, i) => each + i / (10 * size));
  for (let step = 0; step < 30; step++) {
    const next = axis.map((_, i) => {
      let sum = 0;
      for (let j = 0; j < size; j++) sum += (scale[i * size + j] / spread[i] / spread[j]) * axis[j];
      return sum;
    });
    const length = Math.hypot(...next) || 1;
    axis = next.map((each) => each / length);
  }
  return axis.map((each, i) => each / spread[i]);
}

/** The logarithm of a piece's density, without the factor that all share; `place` is used up. */
export function logStudent({ centre, lower, logDeterminant }: Piece, place: Float64Array): number {
  const size = centre.length;
  for (let i = 0; i < size; i++) place[i] -= centre[i];
  solveLower(lower, size, place);
  let distance = 0;
  for (let i = 0; i < size; i++) distance += place[i] * place[i];
  return -logDeterminant - ((FREEDOM + size) / 2) * Math.log1p(distance / FREEDOM);
}

/** Gives the logarithm of each draw's density against the prior. */
export function drawFromPieces(
  pieces: Piece[],
  places: readonly Float64Array[],
  random: RandomStream,
): Float64Array {
  const size = places.length;
  const count = places[0].length;
  const densities = new Float64Array(count);
  const normal = new Float64Array(size);
  const place = new Float64Array(size);
  const constant =
    logGamma((FREEDOM + size) / 2) - logGamma(FREEDOM / 2) - (size / 2) * Math.log(FREEDOM / 2);
  const terms = new Float64Array(pieces.length);
  for (let i = 0; i < count; i++) {
    let rest = random.uniform();
    let chosen = 0;
    while (chosen < pieces.length - 1 && rest > pieces[chosen].share) rest -= pieces[chosen++].share;
    const { centre, lower } = pieces[chosen];
    let squares = 0;
    for (let k = 0; k < FREEDOM; k++) squares += random.normal() ** 2;
    const stretch = 1 / Math.sqrt(squares / FREEDOM);
    for (let k = 0; k < size; k++) normal[k] = random.normal() * stretch;
    let prior = 0;
    for (let k = 0; k < size; k++) {
      let value = centre[k];
      for (let m = 0; m <= k; m++) value += lower[k * size + m] * normal[m];
      places[k][i] = value;
      prior += value * value;
    }
    let highest = -Infinity;
    for (let piece = 0; piece < pieces.length; piece++) {
      for (let k = 0; k < size; k++) place[k] = places[k][i];
      terms[piece] = Math.log(pieces[piece].share) + logStudent(pieces[piece], place);
      if (terms[piece] > highest) highest = terms[piece];
    }
    let density = 0;
    for (const term of terms) density += Math.exp(term - highest);
    densities[i] = constant + highest + Math.log(density) + 0.5 * prior;
  }
  return densities;
}
