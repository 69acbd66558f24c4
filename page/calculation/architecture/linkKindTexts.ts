/*
 * Turns a link between networks, together with the model and the engine in use, into the words
 * that describe it. The label and explanation of the choice "Combined" both rest on
 * whyNotCombined, so they change together. linkMechanismSentence describes an existing link
 * instead: it asks linkMechanisms what the link does and returns at the first case that fits, so
 * the order of its branches matters. Nothing is stored here; the texts follow from the arguments.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { CrossNetworkMode, Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { linkMechanisms } from '../../rules/links/linkMechanism';
import { linkTypeLabel } from '../../rules/links/linkWords';
import {
  discretisedEnds,
  discretisedText,
  notCombinedText,
  type OfferedLink,
  whyNotCombined,
} from '../../rules/links/notCombined';

/** How the model treats its links between networks, by its mode. */
export const LINK_HANDLING_LABELS: Record<CrossNetworkMode, string> = {
  automatic: 'As linked: each link does what its type says',
  combineAll: 'Combine everything: every link is treated as Combined',
  passResults: 'Nothing combined: every Combined link is treated as One-way',
};

const COMBINED_LABEL = 'Combined: one calculation';
const COMBINED_EXPLAINED = 'One calculation: an observation anywhere informs everything.';
export const ONE_WAY_LABEL = 'One-way: forward only';
export const ONE_WAY_EXPLAINED =
  "One-way: forward only - this network's data do not change the source. The source is calculated first and passed forward; nothing flows back.";
export const ONE_WAY_EXAMPLES =
  'For example learned parameters, a large model kept in parts, or a what-if source.';

/** What the choice "Combined" is called where the link may get another type. */
export function combinedLabel(model: Model, particle: boolean, link: OfferedLink): string {
  // No reason against combining means the plain label. With a reason, the engine decides the
  // wording: particles keep the word "Combined" but say how it acts, discretisation names what is
  // passed.
  if (!whyNotCombined(model, particle, link)) return COMBINED_LABEL;
  return particle ? 'Combined: acts as One-way here' : 'Pass marginals (one-way)';
}

/**
 * Tests the same condition as combinedLabel, so label and explanation cannot disagree. The
 * specific reason is spelled out for particles alone; under discretisation one fixed sentence
 * covers all reasons.
 */
export function combinedExplained(model: Model, particle: boolean, link: OfferedLink): string {
  const reason = whyNotCombined(model, particle, link);
  if (!reason) return COMBINED_EXPLAINED;
  return particle
    ? `Acts as One-way here: ${notCombinedText(model, particle, link, reason)}, and an observation behind this link does not reach its source.`
    : 'Under dynamic discretisation there is no combined calculation: this link passes the whole marginal forward, one-way.';
}

/** What a link does in this model, in one sentence. */
export function linkMechanismSentence(link: NetworkLink, model: Model, particle: boolean): string {
  // A network that is not found, or whose name is empty, is shown by its id.
  const [source, target] = [link.sourceNetwork, link.targetNetwork].map(
    (id) => networkById(model, id)?.name || id,
  );
  const passed = linkTypeLabel(link).toLowerCase();
  const mechanism = linkMechanisms(model, particle)(link);
  if (mechanism === 'join')
    return `Combined: one calculation - an observation anywhere informs everything. ${source} and ${target} share one particle population and every correlation between them is carried.`;
  // Without particles the sentence ends here, so the branches below can take a particle run for
  // granted.
  if (!particle) {
    const what = isStatisticLink(link) ? passed : 'whole marginal';
    return `Under dynamic discretisation nothing combined: ${target} receives the ${what} of the source after ${source} has calculated, with no shared draw.`;
  }
  if (mechanism === 'statistic')
    return `Statistic: the ${passed} of ${source}'s node enters ${target} as a constant. A single value, no distribution, no correlation, nothing flows back.`;
  // A link without a type counts as 'Marginals'. For another type the reason is false, and the
  // sentence gets no remark about a Combined link acting as One-way.
  const reason = (link.type ?? 'Marginals') === 'Marginals' && whyNotCombined(model, particle, link);
  const actsAs = reason
    ? `This Combined link acts as One-way, as ${notCombinedText(model, particle, link, reason)}. `
    : '';
  const discretised = discretisedEnds(model, particle, link);
  // With no discretised end the draws stay matched; otherwise the whole marginal is passed and the
  // sentence below says so.
  if (!discretised.length)
    return `${actsAs}One-way: forward only. ${source} is calculated first and its answer is passed into ${target}; ${target} updates its own copy of what it reads, and nothing flows back into ${source}. Networks fed from ${source} keep its shared value, matched draw by draw (each particle with the ${source} particle it comes from).`;
  // For the reason 'engine' the clause about discretised ends is left out.
  const why = reason === 'engine' ? '' : `, as ${discretisedText(discretised)}`;
  return `${actsAs}One-way: forward only. ${target} receives the whole marginal of the source after ${source} has calculated, with no shared draw${why}. Nothing flows back into ${source}.`;
}
