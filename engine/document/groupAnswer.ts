import type {
  ExactForm,
  LearnedNode,
  NetworkDiagnostics,
  RoutingNode,
  SummaryStatistics,
} from '../../common/document/resultTypes';
import type { RouteContext } from '../work/routeContext';
import type { TaskContext } from '../work/taskContext';
import type { CalculationGroup, CaseSetting } from './networkModel';

/*
 * What stands between the order of a calculation and the mathematics: a solver gets one group of networks in one case,
 * and answers what is known of each of its variables. Three solvers exist: exact/discreteGroup.ts, particles/solveParticles.ts
 * and discretise/solveDiscretised.ts. Each exports a `GroupSolver`.
 *
 * A solver sees no links between groups. What they pass is part of the group already:
 * - a number (the source's mean, the probability of a state …) is a constant of the case, or do() on the target;
 * - a distribution is a variable without parents that has a `Feed` in place of its table. Where several nodes read it,
 *   or nodes of other states, it is a variable of its own: `node` is the source's, `as` is empty (so no finding of this
 *   group is on it), and targets are variables that copy it (`copies`) or read it by name (`names`);
 * - `mean(X)` and other figures of another node are names in the formulas, their values constants of the case.
 * So `variableScope` finds every name by itself and never asks its `OutsideValues`: pass `NOTHING_OUTSIDE`.
 *
 * Nor does it see nodes that have both a number and states: `numberNodes.ts` makes a variable of each.
 */
export type GroupSolver = (task: GroupTask, context: SolverContext) => GroupAnswer | Promise<GroupAnswer>;

export interface GroupTask {
  group: CalculationGroup;
  /** Variables that take what an earlier group found, by position in `group.variables`. Their table doesn't count. */
  feeds: ReadonlyMap<number, Feed>;
  setting: CaseSetting;
  /** Draws to make where the group is sampled. A run to a precision asks again with more. */
  count: number;
  /** For pieces on other workers: flat, so it can be part of their input. `groupTaskAt` makes this task of it there. */
  address: GroupAddress;
}

/** The task without anything that cannot be copied between threads. */
export interface GroupAddress {
  /** The document's token. */
  token: string;
  /** Particles are the engine of networks that name none. */
  particle: boolean;
  /** Position in `EngineModel.groups`: the `group` of every random key. */
  place: number;
  setting: CaseSetting;
  count: number;
  /** What earlier groups pass on, by position in `group.variables`. */
  feeds: ReadonlyMap<number, Feed>;
  /** Variables left out, whose figures others need first; see `preparedGroup`. Absent for the whole group. */
  without?: readonly number[];
}

/** What a variable of an earlier group is, as its reader sees it. */
export interface Feed {
  marginal: Marginal;
  /**
   * Joint draws: position i is the same draw in all feeds of a case, so sources that share an ancestor stay correlated.
   * Draw i of the reader takes position i modulo their number. States are positions. In shared memory.
   * Absent: the source is independent of all others, or was solved by dynamic discretisation, and `marginal` says it all.
   */
  draws?: Float64Array;
  /** See `JointDraws`. */
  different?: number;
  /** Where the draws don't weigh alike: what each counts, by the group that says so; all feeds with draws from there name it. */
  weights?: ReadonlyMap<number, Float64Array>;
  /** Where the source was solved exactly and other sources go with it: its own calculation, to be solved along. */
  joint?: { address: GroupAddress; variable: number };
}

export interface SolverContext
  extends Pick<TaskContext, 'run' | 'stop' | 'memoryLimit'>,
    Partial<Pick<TaskContext, 'held'>> {
  /** For `spread`: other workers that may take pieces. Absent where cases are spread already. */
  workers?: RouteContext;
}

export interface GroupAnswer {
  /** By position in `group.variables`. Empty when the findings are impossible. */
  variables: VariableAnswer[];
  /** Natural log of the findings' probability or density; -Infinity: they are impossible together. */
  logEvidence: number;
  /** `logEvidence` is computed, not estimated. */
  exactEvidence: boolean;
  /** The draws, when the group was sampled. */
  draws?: JointDraws;
  /** So many draws of earlier groups agree with what was found here; absent where nothing chose among them. */
  sourceDraws?: number;
  /** All that is read of them was found itself: of the answer, only `logEvidence` rests on them. */
  sourcesFound?: boolean;
  /** Makes joint draws of equal weight, when the group was solved exactly. */
  drawJointly?(count: number): JointDraws;
  /** The same for later groups: rare states that matter to them come more often, and weigh the less. */
  drawWeighed?(count: number): JointDraws;
  /** The same by dynamic discretisation, which tells how variables go together only as far as bins do. */
  drawRoughly?(count: number): JointDraws;
  /** `mode` and `route` of the routing record, with the sentences that explain choices. */
  mode: 'tree' | 'whole' | 'islands' | 'sampled' | 'dd';
  route: string;
  decisions?: string[];
  /** How what stands in the networks' data was learned. */
  learning?: LearnedNode[];
  /**
   * What only the solver knows of the run: `refilled`, `ladderSteps`, `evidenceTolerancePct`, `observationSurprise`,
   * `evidence.se` … Figures that follow from the draws (`ess`, `relCi` …) are added for all solvers alike.
   */
  diagnostics?: NetworkDiagnostics;
}

export interface VariableAnswer {
  marginal: Marginal;
  /** `kind`: "junction-tree", "closed", "gaussian-island", "observed", "fed", "fed-exact", "discretised", "sampled" … */
  routing: RoutingNode;
  /**
   * Figures that don't follow from the marginal: `moveFraction`, `distinctFraction`, `entropyError`, moments in closed
   * form where the form gives them badly. They win over those that do.
   */
  statistics?: SummaryStatistics;
}

export type Marginal =
  /** A variable with states: the probability of each, computed. */
  | { kind: 'states'; shares: Float64Array }
  /** The exact law of a variable on the number line. */
  | { kind: 'form'; form: ExactForm }
  /** One known number. */
  | { kind: 'value'; value: number }
  /** Ranges, ascending, from dynamic discretisation. Equal ends are a single value. */
  | {
      kind: 'bins';
      lower: Float64Array;
      upper: Float64Array;
      shares: Float64Array;
      /** By how much the logarithm of the density falls from end to end of each; absent: all are even inside. */
      falls?: Float64Array;
      /** Beyond them the chance of more than x falls as x to the power of −tail. */
      tail?: number;
    }
  /** The variable's column of `GroupAnswer.draws` is all that is known of it. */
  | { kind: 'draws' };

export interface JointDraws {
  count: number;
  /**
   * By position in `group.variables`, in shared memory (`sharedColumn`). States are positions; NaN: the expression had
   * no value in that draw.
   */
  columns: Float64Array[];
  /** Any scale, 0 included. Absent: all weigh alike. */
  weights?: Float64Array;
  /** They follow from so many draws that came from elsewhere and were taken again and again; absent where none was. */
  different?: number;
  /**
   * Draws come in this many independent runs of equal length, one after another: the errors are those of their figures.
   * 1 for draws from an exact solution.
   */
  replicates: number;
}
