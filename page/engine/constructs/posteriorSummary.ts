import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { LearnedNode, NodeResult } from '../../../common/document/resultTypes';
import { exactnessWording, networkExactnessCounts } from '../../model/cases/figureExactness';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { firstCase } from './learningNetworks';

/** How a network's posterior was obtained: "exact", or by which sampling and what its draws are worth. */
export interface PosteriorSummary {
  method: string;
  /** Effective sample size. */
  ess?: number;
  note?: string;
}

/** The records of how the engine learned the network's nodes, in the first case. */
export function learnedNodes(model: Model, networkId: string | undefined): readonly LearnedNode[] {
  return (networkId && entryOf(firstCase(model)?.diagnostics, networkId)?.routing?.learning) || [];
}

/** As the engine has told it; nothing when it has not. */
export function posteriorMethod(model: Model, construct: LearningConstruct): PosteriorSummary | undefined {
  const entries = learnedNodes(model, construct.network);
  const entry =
    entries.find(({ node }) => entryOf(construct.roles, node)?.role === 'regression') ?? entries[0];
  if (!entry) return undefined;
  const { exact, summary } = entry;
  if (typeof exact === 'string' && /^exact/i.test(exact)) return { method: exact };
  const method = summary?.method ?? entry.method;
  if (!method) return undefined;
  const ess = summary?.effectiveSampleSize ?? entry.ess;
  const note = withoutEnding(summary?.routeNote?.trim() ?? '', `: ${method}`);
  return { method, ...(Number.isFinite(ess) && { ess }), ...(note && { note }) };
}

function withoutEnding(text: string, ending: string) {
  return text.endsWith(ending) ? text.slice(0, -ending.length) : text;
}

/** Told from which of the network's results are exact; nothing without results. */
export function exactnessPosteriorMethod(
  model: Model,
  { network }: LearningConstruct,
): PosteriorSummary | undefined {
  const method = network && networkExactnessTexts(model, network).posterior;
  return method ? { method } : undefined;
}

/**
 * How exact the results of the first case are, in words that name the particles where some were sampled. What was
 * put in, data and inputs, does not count.
 */
export function networkExactnessTexts(
  model: Model,
  networkId: string,
  particles = model.settings?.particle?.count,
) {
  const first = firstCase(model);
  const roles = constructOfNetwork(model, networkId)?.roles;
  const isLearned = ({ node }: NodeResult) =>
    !entryOf(roles, node)?.working && entryOf(roles, node)?.role !== 'input';
  const results = first?.results.filter(isLearned) ?? [];
  const counts = first
    ? networkExactnessCounts(model, { ...first, results }, networkId)
    : { state: null, exact: 0, total: 0, sampled: [], nSampled: 0 };
  const isSampled = counts.state === 'sampled' || counts.state === 'partly';
  return { counts, ...exactnessWording(counts, isSampled ? particles : undefined) };
}

interface LowSampleSummary {
  nodes: LowSampleNode[];
  why: string;
}

export interface LowSampleNode {
  node: string;
  name: string;
  /** NaN when it is not known. */
  ess: number;
}

/** The nodes whose figures rest on too few effective draws, and why. */
export function lowSampleSummary(model: Model, networkId: string): LowSampleSummary {
  const summaries = learnedNodes(model, networkId).map(({ summary }) => summary ?? {});
  const sizes = new Map(
    summaries
      .flatMap(({ nodeEffectiveSampleSize = {} }) => Object.entries(nodeEffectiveSampleSize))
      .filter(([, size]) => Number.isFinite(size)),
  );
  const flagged = new Set(summaries.flatMap(({ lowEffectiveSample = [] }) => lowEffectiveSample));
  const nodes = networkById(model, networkId)?.nodes;
  return {
    nodes: [...flagged].map((node) => ({
      node,
      name: nodes?.find(({ id }) => id === node)?.name || node,
      ess: sizes.get(node) ?? Number.NaN,
    })),
    why: summaries.find((summary) => summary.lowEffectiveSampleWhy)?.lowEffectiveSampleWhy ?? '',
  };
}
