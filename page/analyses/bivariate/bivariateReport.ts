/** The joint behaviour of two nodes, in the form that their types allow. */
export type BivariateReport = ReportBase &
  (
    | ({ kind: 'scatter'; points: Point[] } & Association)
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

interface ReportBase {
  x: { name: string };
  y: { name: string };
  /** Read from recorded draws of the exact laws; `label` says so in the engine's words. */
  sampledFromExactLaw?: boolean;
  label?: string;
}

export type Point = readonly [x: number, y: number];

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
  points: Point[];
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

export type ReportOf<Kind extends BivariateReport['kind']> = Extract<BivariateReport, { kind: Kind }>;
