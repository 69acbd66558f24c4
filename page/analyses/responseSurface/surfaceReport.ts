import type { ResponseSurfaceCell, ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';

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
