import type { RandomStream } from '../numeric/random';
import type { PosteriorGrid } from './gridDraws';
import type { Piece } from './modeDraws';

/** Draws places near to where a posterior lies; standard normal priors hold along each dimension. */
export interface Proposal {
  /** The part of its draws that those of equal weight would have to be, where it is known. */
  worth?: number;
  /** Fills the columns, and gives the logarithm of each draw's density against the prior: what its likelihood is to be divided by. */
  draw(places: readonly Float64Array[], random: RandomStream): Float64Array;
}

/** Where a posterior lies, as other threads can be told. */
export interface ProposalData {
  worth: number;
  grid?: PosteriorGrid;
  pieces?: Piece[];
}
