/** The mean of a target over the joint grid of two drivers. */
export interface ResponseSurfaceReport {
  x?: ResponseSurfaceAxis;
  y?: ResponseSurfaceAxis;
  /** By the category of x, then of y. */
  cells?: (ResponseSurfaceCell | undefined)[][];
  target?: { name?: string };
  /** Target and drivers are jointly normal, and every mean is closed form. */
  exact?: boolean;
  /** Read from recorded draws of the exact laws; `label` says so in the engine's words. */
  sampledFromExactLaw?: boolean;
  label?: string;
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

interface ResponseSurfaceCell {
  /** Particles in it. */
  count?: number;
  mean?: number | null;
  exact?: boolean;
  probability?: number;
}

export type Surface = ResponseSurfaceReport & Required<Pick<ResponseSurfaceReport, 'x' | 'y' | 'cells'>>;

export function isSurface(report: ResponseSurfaceReport): report is Surface {
  return !!report.x && !!report.y && !!report.cells?.length;
}

/** The mean of a cell that any particle or an exact law tells of. */
export function cellMean(cell: ResponseSurfaceCell | undefined): number | undefined {
  const { count = 0, exact, mean } = cell ?? {};
  return (count > 0 || exact) && typeof mean === 'number' && Number.isFinite(mean) ? mean : undefined;
}

export function allMeans({ cells }: Pick<Surface, 'cells'>): number[] {
  return cells.flat().flatMap((cell) => cellMean(cell) ?? []);
}

/** The least and greatest mean; undefined without any. */
export function meanRange(surface: Surface): [least: number, greatest: number] | undefined {
  const means = allMeans(surface);
  return means.length ? [Math.min(...means), Math.max(...means)] : undefined;
}

/** Where a mean lies between the least and the greatest, from 0 to 1. */
export function meanLevel(mean: number, [least, greatest]: readonly [number, number]): number {
  return greatest > least ? (mean - least) / (greatest - least) : 0.5;
}
