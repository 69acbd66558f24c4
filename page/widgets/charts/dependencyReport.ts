import { coefficientOf, type DependencyCoefficient, type PairFigures } from './chartNumbers';

/** How strongly the nodes of a case, or the columns of a data set, depend on one another. */
export interface DependencyReport {
  nodes: DependencyNode[];
  cells: DependencyCell[];
  /** The figures are those of data: none was drawn. */
  isOfData?: boolean;
  reportSummary?: {
    /** Networks that the last calculation left out. */
    networksNotCalculated?: string[];
    nodesNotCoveredDetail?: { node: string; name?: string; reason?: string }[];
  };
}

export interface DependencyNode {
  node: string;
  network?: string;
  name?: string;
  type?: 'continuous' | 'ranked' | 'labelled' | (string & {});
  /** The node's own distribution is known in closed form. */
  exactMarginal?: boolean;
}

/** One for each pair, in either order. */
export interface DependencyCell extends PairFigures {
  /** Positions in the report's nodes. */
  a: number;
  b: number;
  /** Both were drawn together. */
  sameBlock?: boolean;
  exact?: boolean;
  /** Of an inexact pair, Pearson's coefficient alone is exact. */
  pearsonExact?: boolean;
  independent?: boolean;
  noExactJoint?: boolean;
  /** "sampled": draws can be made of the exact laws instead. */
  offer?: string;
  message?: string;
  sampledFromExactLaw?: boolean;
  label?: string;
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
