import type { NodeRef } from '../document/documentTypes';
import type { NormalJointLaw } from '../expressions/normalChain';
import type { CaseConfig } from './analysisRouteTypes';

/** Asks how some nodes of a calculated case go together. */
export interface JointLawsConfig extends CaseConfig {
  nodes: NodeRef[];
}

/** The nodes of one law depend on one another, and not on those of the others. */
export interface JointLaw {
  nodes: NodeRef[];
  /** Absent where the law of several nodes is not known: their draws tell it. One node by itself has its result. */
  law?: TableLaw | NormalJointLaw;
  /** They come from several calculations: not even their draws tell it. */
  apart?: true;
}

/** The probability of each combination of states, the last node's changing fastest. */
export interface TableLaw {
  states: string[][];
  shares: number[];
}
