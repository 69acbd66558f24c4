import type { Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';

/** How the questions about a node are asked and its answers read. */
export type ElicitationKind = 'binary' | 'discrete' | 'ranked' | 'continuous' | 'integer';

/** The table to store with an elicitation record; `grid` is what the expressions give. */
export type ElicitationWrite =
  | { manual: number[][]; compiled?: undefined; partitioned?: undefined; grid?: undefined }
  | { compiled: string; grid?: number[][]; manual?: undefined; partitioned?: undefined }
  | {
      partitioned: { partitions: string[]; expressions: string[] };
      grid?: number[][];
      manual?: undefined;
      compiled?: undefined;
    };

/** Nothing for a node that no expert can be asked about. */
export function elicitationKind(node: Node): ElicitationKind | undefined {
  switch (node.configuration.type) {
    case 'Boolean':
      return 'binary';
    case 'Labelled':
    case 'DiscreteReal':
      return stateCount(node) === 2 ? 'binary' : 'discrete';
    case 'Ranked':
      return 'ranked';
    case 'ContinuousInterval':
      return 'continuous';
    case 'IntegerInterval':
      return 'integer';
    default:
      return undefined;
  }
}
