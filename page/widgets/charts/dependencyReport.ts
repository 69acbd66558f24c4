import type { DependencyCell, DependencyReport } from '../../../common/routes/pairReportTypes';
import { coefficientOf, type DependencyCoefficient } from './chartNumbers';

/** Of a case, or of a data set. */
export interface PairsToDraw extends DependencyReport {
  /** The figures are those of data: none was drawn. */
  isOfData?: boolean;
}

/** A cell of the drawn matrix. */
export interface MatrixCell {
  value: number | undefined;
  /** On the diagonal there is no pair. */
  pair?: DependencyCell;
  /** Without it the two nodes have no joint draws. */
  together: boolean;
  /** "only": Pearson's coefficient is exact, and another one is shown. */
  exact?: 'shown' | 'only';
  note?: string;
}

/** The measure of each pair of nodes, in both triangles. */
export function dependencyMatrix(
  { nodes, cells }: DependencyReport,
  coefficient: DependencyCoefficient,
): (MatrixCell | undefined)[][] {
  const matrix: (MatrixCell | undefined)[][] = nodes.map((_, i) =>
    nodes.map((__, j) => (i === j ? { value: 1, together: true } : undefined)),
  );
  for (const pair of cells) matrix[pair.a][pair.b] = matrix[pair.b][pair.a] = matrixCell(pair, coefficient);
  return matrix;
}

function matrixCell(pair: DependencyCell, coefficient: DependencyCoefficient): MatrixCell {
  const value = coefficientOf(pair, coefficient);
  const isShown = pair.exact || (pair.pearsonExact && coefficient === 'pearson');
  return {
    value: typeof value === 'number' && Number.isFinite(value) ? value : undefined,
    pair,
    together: !!(pair.sameBlock || pair.independent),
    exact: isShown ? 'shown' : pair.pearsonExact ? 'only' : undefined,
    note: (pair.noExactJoint && pair.message) || (pair.sampledFromExactLaw && pair.label) || undefined,
  };
}
