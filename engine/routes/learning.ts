import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import type {
  ComparisonCandidate,
  ConstructRequest,
  DataRequest,
  DescribeRequest,
  ExportRequest,
  ReadRequest,
} from '../../common/routes/learningRouteTypes';
import { record, texts } from '../document/foreignRecords';
import { stepEvidence } from '../dynamic/stepEvidence';
import { buildNetwork } from '../learning/build';
import { classicalFit } from '../learning/classical';
import { comparedEvidence, type EvidenceSource } from '../learning/compareEvidence';
import { importedData } from '../learning/dataText';
import { describeConstruct } from '../learning/describe';
import { exportFitted } from '../learning/exportFitted';
import { pairwiseReport } from '../learning/pairwise';
import { readNetwork } from '../learning/readBack';
import { type SeriesStepRequest, seriesStep } from '../learning/seriesStep';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { learnedFigures } from './learnedFigures';

/** The nodes that a spec of what to learn stands for. */
export async function build(body: ConstructRequest) {
  return { subgraph: await buildNetwork(body) };
}

/** What a spec means, and what it could be instead. */
export async function describe(body: DescribeRequest) {
  return { describe: await describeConstruct(body) };
}

/** The textbook's answer to the same question. */
export async function classical(body: ConstructRequest, { stop }: RouteContext) {
  return { classical: await classicalFit(body, stop) };
}

/** A regression's columns and rows before anything is learned. */
export async function pairwise(body: ConstructRequest) {
  return { pairwise: await pairwiseReport(body) };
}

/** What was learned as ordinary nodes. */
export async function fitted(body: ExportRequest, context: RouteContext) {
  const learn = (request: ConstructRequest) => learnedFigures(request, context);
  return { subgraph: await exportFitted(body, { learn, stop: context.stop }) };
}

/** Which of several networks the data favour. */
export async function compare({ candidates }: { candidates: ComparisonCandidate[] }, context: RouteContext) {
  const dynamicEvidence: EvidenceSource = async ({ construct, spec, label }) => {
    if (construct !== 'dbn') return undefined;
    const { step, problems } = record(spec) as { step?: DbnStepPlan | null; problems?: string[] };
    if (step) return stepEvidence(step, { run: context.run, workers: context });
    throw new Refusal([`“${label}” cannot be calculated yet.`, ...texts(problems)].join(' '));
  };
  return { compare: await comparedEvidence(candidates, context.stop, dynamicEvidence) };
}

/** A series as a dynamic network of one time step. */
export function step(body: SeriesStepRequest) {
  return { results: seriesStep(body) };
}

/** Pasted data as a table. */
export function data(body: DataRequest) {
  return { data: importedData(body) };
}

/** Data and prior as a network has them now. */
export function read(body: ReadRequest) {
  return { read: readNetwork(body) };
}
