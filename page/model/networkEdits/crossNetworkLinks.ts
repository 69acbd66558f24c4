/*
 * Adds, removes and changes the links that pass values between networks. Each action reads the
 * current model, works out a new list of links and stops early when nothing would differ, so that
 * no empty undo step or log line arises. Changes to what a link passes also repair the name under
 * which the target reads the value. Links and name go to the store in one update, together with
 * the text for the log.
 */
import type { Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { defaultLinkTypeFrom } from '../document/ownedNetworkView';
import { repairDynamicLinkName } from '../links/linkedNameRepairs';
import { linkTypeForSummary } from '../links/linkStatistics';
import { mayNameStep } from '../links/networkLinkRules';
import { matchStepLinksByName, stepLinksFromMatch } from '../links/stepLinkMatching';
import { isStepLink } from '../links/stepLinks';
import type { StoreTools } from '../store/storeActions';
import { sameNetworkLink } from '../store/storeModelHelpers';

/** Where a link is named without a step, the links at all steps between its ends are meant. */
export interface CrossLinkActions {
  /** The caller has checked the link with `validateNetworkLink`. */
  addCrossLink(link: NetworkLink): void;
  /** The node reads the value that its link passes under the name that the link gives it. */
  applyDynamicName(networkId: string, nodeId: string): void;
  removeCrossLink(link: NetworkLink): void;
  removeCrossLinks(links: NetworkLink[]): void;
  /** Without a step the link serves the whole run, or reads the last step. */
  setCrossLinkStep(link: NetworkLink, step?: number | null): void;
  /** Continues a link into a numbered node with one for each step. */
  linkEachStep(sourceNetwork: string, sourceNode: string, targetNetwork: string): void;
  /**
   * With type "State" and no `passState`, the link keeps the state that it already names.
   */
  setCrossLinkType(link: NetworkLink, type: NetworkLinkType, passState?: string): void;
  /**
   * The percentile counts only for the statistic "percentile", and is 50 when left out.
   */
  setCrossLinkSummary(link: NetworkLink, statistic: string, percentile?: number): void;
}

export function crossLinkActions({ get, guardedUpdate }: StoreTools): CrossLinkActions {
  /** A change of links counts for every network and case. */
  const changeLinks = (model: Model, text: string) => {
    guardedUpdate({ model, why: [[null, text]] });
  };
  // The text for the log is made with the target of the first link in the list, so the list must
  // not be empty.
  const removeLinks = (removed: NetworkLink[], text: (target: string) => string) => {
    const { model } = get();
    // One entry without a step can take out several links, those at every step between its ends.
    const links = model.links?.filter((link) => !removed.some((each) => sameNetworkLink(link, each)));
    if (!links || links.length === model.links!.length) return;
    changeLinks({ ...model, links }, text(targetName(model, removed[0])));
  };
  /** Changes what a link passes; its target then reads the value under the name that fits. */
  const changePassing = (sought: NetworkLink, passes: Partial<NetworkLink>, text: string) => {
    const { model } = get();
    const links = model.links?.map((link) => {
      if (!sameNetworkLink(link, sought)) return link;
      // All four fields that tell what is passed are taken off first, so nothing of the old choice
      // stays behind. A link that passed percentile 90 and now passes state Yes keeps neither the
      // statistic nor the 90.
      const { type, passState, summaryStat, percentile, ...rest } = link;
      const state = passes.type === 'State' ? (passes.passState ?? passState) : undefined;
      const changed = { ...rest, ...passes, ...(state !== undefined && { passState: state }) };
      // An unchanged link is handed back as the same object, which the comparison below relies on.
      return passesSame(link, changed) ? link : changed;
    });
    // Compared by identity: one changed link is enough to go on, and with none the store isn't
    // touched.
    if (!links?.some((link, i) => link !== model.links![i])) return;
    changeLinks(repairDynamicLinkName({ ...model, links }, sought.targetNetwork, sought.targetNode), text);
  };

  return {
    addCrossLink(link) {
      const { model } = get();
      const { step, ...ends } = link;
      // Compared without the step: with a link at step 1 in place, one at step 2 between the same
      // ends isn't added.
      if (model.links?.some((each) => sameNetworkLink(each, ends))) return;
      const added = { ...link, type: link.type ?? startingType(model, link) };
      const linked = { ...model, links: [...(model.links ?? []), added] };
      changeLinks(
        repairDynamicLinkName(linked, link.targetNetwork, link.targetNode),
        `Link added into ${targetName(model, link)}`,
      );
    },
    applyDynamicName(networkId, nodeId) {
      const { model } = get();
      const repaired = repairDynamicLinkName(model, networkId, nodeId);
      // An unchanged model object means that there was nothing to repair, and then no update is
      // made.
      if (repaired !== model) guardedUpdate({ model: repaired });
    },
    removeCrossLink(link) {
      removeLinks([link], (target) => `Link removed into ${target}`);
    },
    removeCrossLinks(links) {
      // An empty list ends here, as there would be no first link to name the target by.
      if (links.length) removeLinks(links, (target) => `${links.length} links removed into ${target}`);
    },
    setCrossLinkStep(sought, step) {
      const { model } = get();
      const link = model.links?.find((each) => sameNetworkLink(each, sought));
      // null means no step, like leaving it out, but 0 remains a step of its own.
      const wanted = step ?? undefined;
      // Nothing happens for an unknown link, for the step it already has, or for a step that the
      // rules refuse, such as 6 with a horizon of 5.
      if (!link || link.step === wanted || !mayNameStep(model, link, wanted)) return;
      const { step: before, ...rest } = link;
      const changed = wanted === undefined ? rest : { ...rest, step: wanted };
      // Only the link that was found is exchanged, by identity; links at other steps between the
      // same ends stay as they are.
      changeLinks(
        { ...model, links: model.links!.map((each) => (each === link ? changed : each)) },
        `Link now reads ${wanted === undefined ? 'the last step' : `step ${wanted}`}`,
      );
    },
    linkEachStep(sourceNetwork, sourceNode, targetNetwork) {
      const { model } = get();
      const match = matchStepLinksByName(model, sourceNetwork, sourceNode, targetNetwork);
      // Without a new link to add, the existing ones aren't replaced either.
      if (!match.added) return;
      // The match names link objects of this very model, so both must come from the same reading
      // of the store.
      const kept = (model.links ?? []).filter((link) => !match.replaces.includes(link));
      const added = stepLinksFromMatch(sourceNetwork, sourceNode, targetNetwork, match);
      changeLinks(
        { ...model, links: [...kept, ...added] },
        `Linked at each step into ${targetName(model, { targetNetwork })}`,
      );
    },
    setCrossLinkType(link, type, passState) {
      changePassing(link, { type, ...(passState !== undefined && { passState }) }, `Link now passes ${type}`);
    },
    setCrossLinkSummary(link, statistic, percentile = 50) {
      const isPercentile = statistic === 'percentile';
      changePassing(
        link,
        {
          type: linkTypeForSummary(statistic, percentile),
          summaryStat: statistic,
          ...(isPercentile && { percentile }),
        },
        `Link now passes ${isPercentile ? `percentile ${percentile}` : statistic}`,
      );
    },
  };
}

/** As the node's other step links into the network, else as links out of its network start. */
function startingType(model: Model, link: NetworkLink): NetworkLinkType {
  // The target node isn't compared: a link at step 2 into slip follows one at step 1 into wet if
  // both leave the same node for the same network.
  const sibling =
    isStepLink(link) &&
    model.links?.find(
      (each) =>
        isStepLink(each) &&
        each.sourceNetwork === link.sourceNetwork &&
        each.sourceNode === link.sourceNode &&
        each.targetNetwork === link.targetNetwork,
    );
  // A sibling without a type counts as "Marginals", so the new link gets that type written out.
  return sibling ? (sibling.type ?? 'Marginals') : defaultLinkTypeFrom(model, link.sourceNetwork);
}

/**
 * Ends and step are left out of the comparison, and a missing field equals an undefined one.
 */
function passesSame(a: NetworkLink, b: NetworkLink) {
  return (['type', 'passState', 'summaryStat', 'percentile'] as const).every((key) => a[key] === b[key]);
}

function targetName(model: Model, { targetNetwork }: Pick<NetworkLink, 'targetNetwork'>) {
  // An empty name falls back to the id too, so the log always has something to show.
  return networkById(model, targetNetwork)?.name || targetNetwork;
}
