import type { LeftOutNode, SampledFromExactLaw } from './analysisRouteTypes';

// How nodes go together: all pairs of some, or one pair in full.

/** How strongly the nodes of a case, or the columns of a data set, depend on one another. */
export interface DependencyReport {
  nodes: DependencyNode[];
  cells: DependencyCell[];
  reportSummary?: {
    /** Networks that the last calculation left out. */
    networksNotCalculated?: string[];
    nodesNotCoveredDetail?: LeftOutNode[];
  };
}

/** Answers in place of a report that takes long, to a request that asks for it. */
export interface DependencyEstimate {
  estimate?: { seconds: number; pairs: number; particles: number };
}

export interface DependencyNode {
  node: string;
  network?: string;
  name?: string;
  type?: 'continuous' | 'ranked' | 'labelled' | (string & {});
  /** The node's own distribution is known in closed form. */
  exactMarginal?: boolean;
}

/** How two nodes go together; an absent figure is not defined for them. */
export interface PairFigures {
  pearson?: number | null;
  pearsonSe?: number | null;
  spearman?: number | null;
  /** Mutual information in bits. */
  mi?: number | null;
  miSe?: number | null;
  normalisedMi?: number | null;
}

/** One for each pair, in either order. */
export interface DependencyCell extends PairFigures, SampledFromExactLaw {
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
}

/** The joint behaviour of two nodes, in the form that their types allow. */
export type BivariateReport = ReportBase &
  (
    | ({ kind: 'scatter'; points: PairPoint[] } & Association)
    | ({ kind: 'contour'; contours: Contour[] } & Association)
    | { kind: 'box'; groups: BoxGroup[] }
    | {
        kind: 'heatmap';
        xStates: string[];
        yStates: string[];
        /** Probabilities by the state of x, then of y. */
        joint: number[][];
        exact?: boolean;
      }
    /** "sampled": there is no exact joint, but draws can be made of the exact laws. */
    | { kind: 'offer'; message?: string; offer?: string }
  );

interface ReportBase extends SampledFromExactLaw {
  x: { name: string };
  y: { name: string };
}

export type PairPoint = readonly [x: number, y: number];

export interface Association {
  regression?: { slope: number; intercept: number };
  pearson?: number;
  pearsonSe?: number;
  spearman?: number;
  /** All but the points is closed form. */
  exact?: boolean;
  independent?: boolean;
}

/** The closed line around the share `level` of the probability. */
interface Contour {
  level: number;
  points: PairPoint[];
}

/** The numeric node within one state of the other. */
export interface BoxGroup {
  state: string;
  min: number;
  q1: number;
  median: number;
  q3: number;
  max: number;
  mean: number;
  count: number;
}

export type BivariateReportOf<Kind extends BivariateReport['kind']> = Extract<
  BivariateReport,
  { kind: Kind }
>;
