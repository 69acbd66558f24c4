import type { SampledFromExactLaw } from './analysisRouteTypes';

/** The mean of a target over the joint grid of two drivers. */
export interface ResponseSurfaceReport extends SampledFromExactLaw {
  x?: ResponseSurfaceAxis;
  y?: ResponseSurfaceAxis;
  /** By the category of x, then of y. */
  cells?: (ResponseSurfaceCell | undefined)[][];
  target?: { name?: string };
  /** Target and drivers are jointly normal, and every mean is closed form. */
  exact?: boolean;
  /** There is no surface; `offer` "sampled" says that draws can be made of the exact laws. */
  noExactJoint?: boolean;
  message?: string;
  offer?: string;
}

export interface ResponseSurfaceAxis {
  name: string;
  categories: SurfaceCategory[];
}

/** A state, or a range with its ends or its middle. */
interface SurfaceCategory {
  label?: string;
  lo?: number;
  hi?: number;
  mid?: number;
}

export interface ResponseSurfaceCell {
  /** Particles in it. */
  count?: number;
  mean?: number | null;
  exact?: boolean;
  probability?: number;
}
