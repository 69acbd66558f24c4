import type { LearningSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import type { NetworkWriter } from '../networkWriter';

/** What the engine knows of one kind of learning: a row of the table in `kindTable.ts`. */
export interface KindRules<Spec extends LearningSpec = LearningSpec> {
  /** Writes the network, or refuses data and priors that cannot be learned from, in words. */
  build(spec: Spec, network: NetworkWriter): void;
  /** The model in formulas, one line each, and the priors that a user may change. */
  priors(spec: Spec): { model: string[]; slots: PriorSlot[] };
  /** What is odd about the data, in sentences. */
  checks(spec: Spec): string[];
  /** Further members of the description. */
  describe?(spec: Spec): Record<string, unknown>;
  /** The data as such: equal for specifications that learn from the same. */
  data(spec: Spec): unknown;
  /**
   * What turns the network's log evidence into that of the rows as they were given, without combinatorial factors:
   * layouts of the same data then compare fairly.
   */
  layoutTerm?(spec: Spec): number;
  /**
   * Laws of nodes that follow from others in closed form, by node id. `dataOf`: what a data node holds in this case,
   * which may be other than in the specification.
   */
  closedLaws?(spec: Spec, dataOf: (node: string) => number | undefined): ReadonlyMap<string, ExactForm>;
  /** Maximum likelihood, for readers who want the textbook's answer beside. */
  classical?(spec: Spec): ClassicalFit;
  alternatives?(spec: Spec): Alternative[];
}

export interface PriorSlot {
  /** The member of the specification that overrides it. */
  key: string;
  node: string;
  label: string;
  default: string;
  value: string;
  form: 'conjugate' | 'free';
  /** The conjugate law's name. */
  conjugate?: string;
  /** Learned in closed form. */
  exact: boolean;
}

export interface Alternative {
  id: string;
  type: 'pooling' | 'family' | 'factor' | 'regressor' | 'link' | 'model';
  label: string;
  description: string;
  spec: LearningSpec;
  /** The network's own form. */
  current?: true;
}

export interface ClassicalFit {
  method: string;
  /** Why there is no maximum, where there is none. */
  failures: string[];
  terms: ClassicalTerm[];
  fitStats?: Record<string, number | string>;
}

export interface ClassicalTerm {
  id: string;
  /** The network's node. */
  node?: string;
  estimate: number;
  se?: number;
  ci95?: [number, number];
  ciMethod?: string;
  wilson95?: [number, number];
  conditionalSd?: number;
  scale?: 'raw' | 'standardised';
  standardised?: { estimate: number; se?: number; ci95?: [number, number] };
}
