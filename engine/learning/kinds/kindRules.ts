import type { NodeType } from '../../../common/document/documentTypes';
import type { LearningSpec } from '../../../common/document/learningTypes';
import type { ExactForm, LearnedNode } from '../../../common/document/resultTypes';
import type {
  Alternative,
  ClassicalFitRecord,
  ConstructDescription,
  FittedForm,
  PriorDescription,
} from '../../../common/routes/learningRouteTypes';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import type { Run } from '../../work/taskContext';
import type { NetworkWriter } from '../networkWriter';
import type { ProposalData } from '../proposal';

/** What the engine knows of one kind of learning: a row of the table in `kindTable.ts`. */
export interface KindRules<Spec extends LearningSpec = LearningSpec> {
  /** Writes the network, or refuses data and priors that cannot be learned from, in words. */
  build(spec: Spec, network: NetworkWriter): void;
  /** The model in formulas, one line each, and the priors that a user may change. */
  priors(spec: Spec): PriorDescription;
  /** What is odd about the data, in sentences. */
  checks(spec: Spec): string[];
  /** Further members of the description. */
  describe?(spec: Spec): Partial<ConstructDescription>;
  /** The data as such: equal for specs that learn from the same. */
  data(spec: Spec): unknown;
  /**
   * What turns the network's log evidence into that of the rows as they were given, without combinatorial factors:
   * layouts of the same data then compare fairly.
   */
  layoutTerm?(spec: Spec): number;
  /**
   * Laws of nodes that follow from others in closed form, by node id; of states by their positions. `dataOf`: what a data node holds in this case,
   * which may be other than in the spec; `leastOf`: what it is only known to lie above.
   */
  closedLaws?(
    spec: Spec,
    dataOf: (node: string) => number | undefined,
    leastOf: (node: string) => number | undefined,
  ): ReadonlyMap<string, ExactForm>;
  /**
   * What the data leave of the parameters, for kinds with mathematics of their own; without it the network is solved by
   * what its nodes say. Nothing where the posterior cannot be drawn from.
   */
  posterior?(spec: Spec, asked: PosteriorRequest): KindPosterior | undefined;
  /** Whether `posterior` is for this spec; it is for all without it. */
  hasPosterior?(spec: Spec): boolean;
  takesFindings?(node: string, spec: Spec): boolean;
  takesRanges?: true;
  /**
   * What the evidence pays for by the width of its prior, whatever the data say: how many effects, and what a reader calls
   * them. Networks that differ in their number are favoured by that width too.
   */
  priorEffects?(spec: Spec): { count: number; name: string };
  /** `posterior` knows the evidence without any draws. */
  hasClosedEvidence?(spec: Spec): boolean;
  /** Maximum likelihood, for readers who want the textbook's answer beside. */
  classical?(spec: Spec, stop?: Stop): ClassicalFitRecord;
  alternatives?(spec: Spec): Alternative[];
  /**
   * Writes the fitted model as ordinary nodes, for kinds whose laws read one another. Nothing where maximum likelihood
   * would make something impossible: then it is asked again with the averages of what was `learned`, by node id.
   */
  writeFitted?(
    spec: Spec,
    network: NetworkWriter,
    learned?: ReadonlyMap<string, { mean: number }>,
  ): FittedForm['fit'] | undefined;
  /** The fitted model as laws with numbers; `estimate` and `error` give those of the parameters. */
  fittedLaws?(spec: Spec, estimate: (id: string) => number, error: (id: string) => number): FittedLaw[];
}

export interface FittedLaw {
  id: string;
  name: string;
  type?: NodeType;
  /** Values to set, which the laws read. */
  inputs?: { id: string; name: string; value: number; type?: NodeType }[];
  groups: string[];
  /** How likely each group is. */
  chances: number[];
  /** One for all groups, or one for each. */
  laws: string[];
  /** In place of laws: the share of each state. */
  shares?: Record<string, number>;
}

export interface PosteriorRequest {
  random: RandomStream;
  stop: Stop;
  /** What is known beside the data, of nodes that `takesFindings` allows. */
  found: ReadonlyMap<string, number>;
  /** Numbers on the network's input nodes. */
  inputs: ReadonlyMap<string, number>;
  /** The ranges that further such nodes lie in, where `takesRanges`. */
  within?: ReadonlyMap<string, [min: number, max: number]>;
  /** Takes how much there is to do for it and for so many draws after it, and what is done of the former. */
  run?: Pick<Run, 'expect' | 'done'>;
  draws?: number;
  /** Another thread's `search` for the same. */
  search?: ProposalData;
}

export interface KindPosterior {
  /** The rows that were learned from. */
  rows: number;
  /** Laws that are known, by node id. */
  forms: ReadonlyMap<string, ExactForm>;
  /** The logarithm of the evidence, where it is computed. */
  logEvidence?: number;
  /** Where draws may take long: what other threads need to make them too, and how much each counts in a run. */
  search?: ProposalData;
  work?: number;
  /** Joint draws by node id, with the evidence that they show. */
  draw(
    count: number,
    random: RandomStream,
  ): {
    columns: Map<string, Float64Array>;
    logEvidence: number;
    /** How many independent draws these are worth, where it is not all of them. */
    effective?: number;
  };
  /** How it was learned, with figures from all draws. */
  learned(drawn: ReadonlyMap<string, Float64Array>): Omit<LearnedNode, 'node'>;
}
