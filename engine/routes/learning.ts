import { buildNetwork, type ConstructRequest } from '../learning/build';
import { classicalFit } from '../learning/classical';
import { type ComparisonCandidate, comparedEvidence } from '../learning/compareEvidence';
import { type DataRequest, importedData } from '../learning/dataText';
import { type DescribeRequest, describeConstruct } from '../learning/describe';
import { type ExportRequest, exportFitted } from '../learning/exportFitted';
import { pairwiseReport } from '../learning/pairwise';
import { type ReadRequest, readNetwork } from '../learning/readBack';
import { type SeriesStepRequest, seriesStep } from '../learning/seriesStep';
import type { RouteContext } from '../work/routeContext';

/** The nodes that a specification of what to learn stands for. */
export async function build(body: ConstructRequest) {
  return { subgraph: await buildNetwork(body) };
}

/** What a specification means, and what it could be instead. */
export async function describe(body: DescribeRequest) {
  return { describe: await describeConstruct(body) };
}

/** The textbook's answer to the same question. */
export async function classical(body: ConstructRequest) {
  return { classical: await classicalFit(body) };
}

/** A regression's columns and rows before anything is learned. */
export async function pairwise(body: ConstructRequest) {
  return { pairwise: await pairwiseReport(body) };
}

/** What was learned as ordinary nodes. */
export async function fitted(body: ExportRequest) {
  return { subgraph: await exportFitted(body) };
}

/** Which of several networks the data favour. */
export async function compare(body: { candidates: ComparisonCandidate[] }, { stop }: RouteContext) {
  return { compare: await comparedEvidence(body.candidates, stop) };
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
