import { buildNetwork, type ConstructRequest } from '../learning/build';
import { classicalFit } from '../learning/classical';
import { type DataRequest, importedData } from '../learning/dataText';
import { type DescribeRequest, describeConstruct } from '../learning/describe';
import { pairwiseReport } from '../learning/pairwise';
import { type ReadRequest, readNetwork } from '../learning/readBack';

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

/** Pasted data as a table. */
export function data(body: DataRequest) {
  return { data: importedData(body) };
}

/** Data and prior as a network has them now. */
export function read(body: ReadRequest) {
  return { read: readNetwork(body) };
}
