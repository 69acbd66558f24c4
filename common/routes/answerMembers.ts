import type { ConstructSubgraph } from '../document/learningTypes';
import type { PrecisionReport } from '../document/resultTypes';
import type { NodeSamples } from './analysisRouteTypes';
import type { GeneratedCausal, IdentifyAnswer } from './causalRouteTypes';
import type { FactComparison, FactPlan } from './comparisonRouteTypes';
import type { DbnCaseAnswer } from './dynamicTypes';
import type {
  DecomposedFit,
  ElicitationFamily,
  ElicitationFit,
  ElicitedPriors,
  NextQuestion,
} from './elicitationRouteTypes';
import type {
  ClassicalFitRecord,
  ConstructDescription,
  EvidenceComparison,
  FitCheckReport,
  ImportedData,
  NetworkReadBack,
  PairwiseDataReport,
} from './learningRouteTypes';

/** What routes answer in place of `results`, or beside it. Some names hold different things on different routes. */
export interface AnswerMembers extends IdentifyAnswer, Partial<Omit<NodeSamples, 'type'>> {
  /** constructs/build and constructs/export. */
  subgraph?: ConstructSubgraph;
  describe?: ConstructDescription;
  classical?: ClassicalFitRecord;
  pairwise?: PairwiseDataReport;
  data?: ImportedData;
  read?: NetworkReadBack;
  /** constructs/compare, and compare/evidence. */
  compare?: EvidenceComparison | FactComparison;
  plan?: FactPlan;
  /** tools/fitcheck, and the routes of elicitation. */
  fit?: FitCheckReport | ElicitationFit | DecomposedFit;
  next?: NextQuestion;
  priors?: ElicitedPriors;
  families?: ElicitationFamily[];
  generate?: GeneratedCausal;
  /** dbn/calculate, when it is asked for several cases. */
  cases?: DbnCaseAnswer[];
  precisionReport?: PrecisionReport;
  /** False: there is no such report, for `reason`. */
  available?: boolean;
  /** calculate/cancel: whether there was such a run, and whether it has ended. */
  requested?: boolean;
  stopped?: boolean;
  /** tools/particles/sets. */
  enabled?: boolean;
  sets?: Record<string, unknown>[];
  deleted?: boolean;
}
