import type { BatchFunction } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import { drawFromPieces, logStudent, type Piece } from './modeDraws';
import { chosenDraws, columnsOf, type posteriorPlaces } from './posteriorPlaces';

/** The part of the draws that stays worth something each time the posterior counts more. */
const KEPT = 0.5;
/** Moves after each time, and after the last, by how many dimensions there are. */
const [MOVES, LAST_MOVES] = [0.5, 2];
/** Draws by how many dimensions there are: fewer do not show them all. */
const FEWEST = 8;
/** The part of moves that is best accepted, and that of long ones, which may reach another peak. */
const [ACCEPTED, FAR] = [0.25, 0.1];
const IMPOSSIBLE = -1e9;

/** Likelihoods that a draw takes, about, by how many dimensions there are. */
export const PASSES_OF_MOVED = LAST_MOVES + 4 * MOVES;
/** Below it pieces only roughly cover a posterior. */
export const ROUGH_WORTH = 0.2;

/**
 * Places from a posterior that the pieces only roughly cover: draws from them move on while the posterior takes the place
 * of the pieces little by little. It takes many likelihoods, but also finds what lies beside the pieces. In the books:
 * tempered sequential Monte Carlo (Del Moral, Doucet and Jasra, 2006) with differential-evolution moves (ter Braak, 2006).
 */
export function annealedPlaces(
  likelihood: BatchFunction,
  pieces: Piece[],
  count: number,
  random: RandomStream,
): ReturnType<typeof posteriorPlaces> {
  const dimensions = pieces[0].centre.length;
  const size = Math.max(count, FEWEST * dimensions);
  const places = columnsOf(dimensions, size);
  const drawn = drawFromPieces(pieces, places, random);
  const densityAt = densityOf(pieces);
  const shift = drawn[0] - densityAt(places, 0);
  /** Each place's density against the prior, and how much more the posterior has there. */
  const seen = (from: readonly Float64Array[]) => {
    const densities = drawn.map((_, i) => shift + densityAt(from, i));
    const gains = likelihood(from, size).map((value, i) => Math.max(IMPOSSIBLE, value - densities[i]));
    return { densities, gains };
  };
  const { densities, gains } = seen(places);
  let [part, logEvidence, length] = [0, 0, 1.7 / Math.sqrt(dimensions)];

  /** Each draw tries a step along the line through two others. */
  const move = () => {
    const tried = columnsOf(dimensions, size);
    for (let i = 0; i < size; i++) {
      const [a, b] = [Math.floor(random.uniform() * size), Math.floor(random.uniform() * size)];
      const far = random.uniform() < FAR ? 1 : length;
      for (let k = 0; k < dimensions; k++)
        tried[k][i] = places[k][i] + far * (places[k][a] - places[k][b]) + 1e-4 * random.normal();
    }
    const found = seen(tried);
    let accepted = 0;
    for (let i = 0; i < size; i++) {
      let gain = part * (found.gains[i] - gains[i]) + found.densities[i] - densities[i];
      for (let k = 0; k < dimensions; k++) gain += 0.5 * (places[k][i] ** 2 - tried[k][i] ** 2);
      if (!(Math.log(random.uniform()) < gain)) continue;
      accepted++;
      [gains[i], densities[i]] = [found.gains[i], found.densities[i]];
      for (let k = 0; k < dimensions; k++) places[k][i] = tried[k][i];
    }
    length *= Math.exp(accepted / size - ACCEPTED);
  };

  while (part < 1) {
    const highest = gains.reduce((a, b) => Math.max(a, b), -Infinity);
    const rise = bearableRise(gains, highest, 1 - part);
    const weights = gains.map((gain) => Math.exp(rise * (gain - highest)));
    logEvidence += rise * highest + Math.log(weights.reduce((a, b) => a + b, 0) / size);
    part = part + rise > 1 - 1e-9 ? 1 : part + rise;
    const chosen = chosenDraws(weights, size, random);
    for (const column of [...places, gains, densities])
      column.set(Float64Array.from(chosen, (i) => column[i]));
    const moves = (part < 1 ? MOVES : LAST_MOVES) * dimensions;
    for (let i = 0; i < moves; i++) move();
  }
  // Averages of such draws differ about as much as those of half as many independent ones.
  return {
    places: places.map((column) => column.slice(0, count)),
    chosen: Int32Array.from({ length: count }, (_, i) => i),
    logEvidence,
    effective: KEPT * count,
  };
}

/** How much more the posterior may count at once. */
function bearableRise(gains: Float64Array, highest: number, most: number): number {
  const isBearable = (rise: number) => {
    let [sum, squares] = [0, 0];
    for (const gain of gains) {
      const weight = Math.exp(rise * (gain - highest));
      sum += weight;
      squares += weight * weight;
    }
    return sum ** 2 / squares > KEPT * gains.length;
  };
  if (isBearable(most)) return most;
  let [below, above] = [0, most];
  for (let i = 0; i < 40; i++) {
    const middle = (below + above) / 2;
    if (isBearable(middle)) below = middle;
    else above = middle;
  }
  return above;
}

/** Gives the logarithm of the pieces' density at a place against the prior, without a factor that all places share. */
function densityOf(pieces: Piece[]) {
  const own = new Float64Array(pieces[0].centre.length);
  const terms = new Float64Array(pieces.length);
  return (places: readonly Float64Array[], i: number): number => {
    let highest = -Infinity;
    for (let at = 0; at < pieces.length; at++) {
      for (let k = 0; k < own.length; k++) own[k] = places[k][i];
      terms[at] = Math.log(pieces[at].share) + logStudent(pieces[at], own);
      if (terms[at] > highest) highest = terms[at];
    }
    let [sum, squares] = [0, 0];
    for (const term of terms) sum += Math.exp(term - highest);
    for (const column of places) squares += column[i] ** 2;
    return highest + Math.log(sum) + squares / 2;
  };
}
