/*
 * Fits a table that is split into parts. The engine is first asked for the whole, and a result
 * with partitions is returned as it is. Otherwise the parts are fitted side by side and their
 * results merged into one fit, with labels and split states added so that each entry can be traced
 * to its part. Effects shared between several asked parts can't be had that way, and then the
 * parts are returned open with a message.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type {
  ElicitationFitRequest,
  FitStatus,
  FittedPart,
  MissingEffect,
} from '../../../common/routes/elicitationRouteTypes';
import { isPartFixed, partEffectsMode, partitionFactors } from '../../model/elicitation/partitionFactors';
import {
  askedParts,
  type ElicitationPart,
  elicitationParts,
  partElicitation,
  partKeyOf,
  partLabel,
  withoutFactors,
} from '../record/elicitationParts';
import { type AnswersFit, ElicitationUnavailableError, fitElicitation } from './elicitationClient';
import { fitRequest } from './fitRequest';
import { answerPointExpression, assemblePartitionedTable } from './fittedTable';

/** From the best to the worst. */
const FIT_STATUS_RANK: Readonly<Record<FitStatus, number>> = {
  exact: 0,
  fitted: 1,
  underdetermined: 2,
  infeasible: 3,
};

export const FIT_STATUS_TEXTS: Readonly<Record<FitStatus, string>> = {
  exact: 'Every coefficient is fixed by the answers.',
  fitted: 'Fitted to more answers than it needs; the checks are compared below.',
  underdetermined: 'More answers are needed before the table can be written.',
  infeasible: 'Some answers cannot all hold; see below.',
};

export const SHARED_EFFECTS_NEED_UPDATE =
  'Effects shared across the parts need the fitter’s update (asked of TRAVEX). Choose separate effects to fit each part on its own now.';

interface PartResult {
  part: ElicitationPart;
  fit?: AnswersFit;
}

/** One fit of a table in parts: the engine's own, or where it fits no parts, that of each part on its own. */
export async function fitPartitioned(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  request: ElicitationFitRequest,
  signal: AbortSignal,
): Promise<AnswersFit> {
  // An unavailable fitter or an abort ends the whole attempt. Other errors are swallowed and leave
  // undefined, which leads on to the parts.
  const whole = await fitElicitation(request, signal).catch((error) => {
    if (error instanceof ElicitationUnavailableError || error?.name === 'AbortError') throw error;
  });
  if (whole?.partitions?.length) return whole;
  const parts = elicitationParts(network, record);
  // Separate fits would give each part effects of its own, so sharing can't be kept. With at most
  // one asked part there is nothing to share, and the separate way still serves.
  if (partEffectsMode(record) === 'shared' && askedParts(network, record).length > 1)
    return {
      ...emptyFit('underdetermined'),
      messages: [SHARED_EFFECTS_NEED_UPDATE],
      partitions: parts.map((part) => fixedPart(record, part) ?? openPart(part)),
    };
  // The results keep the order of the parts, however late each fit arrives. One rejected fit
  // rejects them all.
  const results = await Promise.all(
    parts.map(async (part) => ({ part, fit: await fitPart(network, node, record, part, request, signal) })),
  );
  const merged = mergedFit(network, record, results);
  const table = request.table && assemblePartitionedTable(network, node, record, results);
  return table ? { ...merged, table } : merged;
}

/**
 * On equal ranks the first is kept: 'fitted' and 'underdetermined' give 'underdetermined', in
 * either order.
 */
function worseFitStatus(one: FitStatus, other: FitStatus): FitStatus {
  return FIT_STATUS_RANK[other] > FIT_STATUS_RANK[one] ? other : one;
}

/** Nothing for a part that is fixed or has no answers. */
async function fitPart(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  part: ElicitationPart,
  { predictAt = [], table }: ElicitationFitRequest,
  signal: AbortSignal,
): Promise<AnswersFit | undefined> {
  const own = partElicitation(record, part);
  if (isPartFixed(record, part.key) || !own.answers.length) return undefined;
  const split = new Set(partitionFactors(record).map(({ id }) => id));
  // Cases of other parts are dropped, and the splitting factors are taken out of the rest, as the
  // part's own fit doesn't know them. The merge puts them back into the predictions.
  const inPart = predictAt
    .filter((config) => partKeyOf(record, config) === part.key)
    .map((config) => withoutFactors(config, split));
  return fitElicitation(fitRequest(network, node, own, { predictAt: inPart, table }), signal);
}

function mergedFit(network: Network, record: ElicitationRecord, results: PartResult[]): AnswersFit {
  const merged = emptyFit('exact');
  // Needs at least one splitting factor, since taking the first of an empty list would throw. The
  // first one stands as the parent of a part that has no answer.
  const [{ id: parent }] = partitionFactors(record);
  for (const { part, fit } of results) {
    const { key, states } = part;
    const label = partLabel(network, record, part);
    const fixed = fixedPart(record, part);
    if (fixed) {
      merged.partitions.push(fixed);
      continue;
    }
    // Starts from 'exact' and can only get worse. Fixed parts have been passed over by now, so a
    // table of nothing but fixed parts stays 'exact'.
    merged.status = worseFitStatus(merged.status, fit?.status ?? 'underdetermined');
    if (!fit) {
      merged.missing.push({ parent, message: `${label}: no answer yet.`, config: states });
      merged.partitions.push(openPart(part));
      continue;
    }
    const { expression, family, status, alternatives, missing = [] } = fit;
    // The part's states are spread last and so win over the same keys in the effect's own config.
    // An effect without a config stays without one.
    const inPart = ({ message, config, ...effect }: MissingEffect): MissingEffect => ({
      ...effect,
      message: `${label}: ${message}`,
      ...(config && { config: { ...config, ...states } }),
    });
    // Parts often get the same advice, so a message known from an earlier part isn't repeated.
    const newSuggestions = (fit.suggestions ?? []).filter(
      ({ message }) => !merged.suggestions.some((known) => known.message === message),
    );
    merged.partitions.push({ key, states, expression, family, status, alternatives, missing });
    // The part's key in front keeps terms apart that have the same key in two parts: 'x' in part
    // 'p' becomes 'p/x'.
    merged.terms.push(
      ...fit.terms.map((term) => ({
        ...term,
        key: `${key}/${term.key}`,
        label: `${label}: ${term.label}`,
      })),
    );
    merged.answers.push(...fit.answers);
    merged.predictions.push(
      ...(fit.predictions ?? []).map((each) => ({ ...each, config: { ...each.config, ...states } })),
    );
    merged.missing.push(...missing.map(inPart));
    merged.conflicts.push(...(fit.conflicts ?? []));
    merged.suggestions.push(...newSuggestions);
    merged.messages.push(...(fit.messages ?? []).map((message) => `${label}: ${message}`));
  }
  return merged;
}

/**
 * Makes new arrays at each call, because the merge pushes into them. The expression stays null in
 * a merged fit, as the parts carry their own.
 */
function emptyFit(status: FitStatus): AnswersFit & Required<Pick<AnswersFit, 'predictions' | 'partitions'>> {
  return {
    status,
    expression: null,
    terms: [],
    answers: [],
    predictions: [],
    missing: [],
    conflicts: [],
    suggestions: [],
    messages: [],
    alternatives: [],
    partitions: [],
  };
}

function fixedPart(record: ElicitationRecord, { key, states }: ElicitationPart): FittedPart | undefined {
  // Gives undefined for a part that isn't fixed, which callers use to fall back to an open or
  // fitted part.
  const fixed = isPartFixed(record, key);
  return fixed && { key, states, expression: answerPointExpression(fixed), status: 'exact' };
}

function openPart({ key, states }: ElicitationPart): FittedPart {
  return { key, states, expression: null, status: 'underdetermined' };
}
