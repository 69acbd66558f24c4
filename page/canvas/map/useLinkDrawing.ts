/*
 * Turns a line drawn between two handles of the map into a network link, or into a short text that
 * says why there is none. While the line is out, `isValidConnection` judges the ends under it. On
 * release a valid pair goes through `onConnect`, which stores the link and opens it;
 * `onConnectEnd` then clears the drawing state and explains a refused drop. Both build the link
 * with `linkOfEnds`, and the reasons come from `whyNot` or `linkCards`.
 */
import type { Connection, FinalConnectionState } from '@xyflow/react';
import { useEffect, useMemo, useState } from 'react';
import type { NetworkLink } from '../../../common/document/documentTypes';
import { validateNetworkLink } from '../../model/links/networkLinkRules';
import { useModelStore } from '../../model/store/modelStore';
import { isGroupRef } from '../../model/views/mapCards';
import { mapModelOf } from './mapModel';

const REFUSAL_SHOWN = 4000;

/** The handle that covers a card. No node has this id. */
export const WHOLE_CARD = ' card';

/** Drawing links from port to port. A new link opens in its editor. */
export function useLinkDrawing(openLink: (link: NetworkLink | null) => void) {
  const [isConnecting, setConnecting] = useState(false);
  // The text sits in an object so that the same refusal twice in a row is still a new state: the
  // effect runs again and the text gets its full time.
  const [refusal, setRefusal] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (!refusal) return;
    const timer = setTimeout(() => setRefusal(null), REFUSAL_SHOWN);
    return () => clearTimeout(timer);
  }, [refusal]);
  const handlers = useMemo(
    () => ({
      isValidConnection: (connection: Ends) => {
        const link = linkOfEnds(connection);
        return !!link && !whyNot(link);
      },
      onConnectStart() {
        setConnecting(true);
        // The editor lies where a refusal is told.
        openLink(null);
      },
      onConnect(connection: Connection) {
        const link = linkOfEnds(connection);
        if (!link) return;
        useModelStore.getState().addCrossLink(link);
        openLink(link);
        setRefusal(null);
      },
      onConnectEnd(_: unknown, { isValid, fromHandle, toHandle }: FinalConnectionState) {
        setConnecting(false);
        // A valid drop was already handled by `onConnect`, and a line let go over empty canvas has
        // no `toHandle`, so neither shows a text.
        if (isValid || !fromHandle || !toHandle) return;
        // The user may draw from either end. A line from a target handle on B to a source handle
        // on A still gives the link from A to B.
        const [source, target] =
          fromHandle.type === 'source' ? [fromHandle, toHandle] : [toHandle, fromHandle];
        const link = linkOfEnds({
          source: source.nodeId,
          sourceHandle: source.id,
          target: target.nodeId,
          targetHandle: target.id,
        });
        const isPorts = source.id !== WHOLE_CARD && target.id !== WHOLE_CARD;
        // `linkCards` acts as well as answers: without a text it may have opened the connections
        // popup. One end on a whole card is enough to come here.
        const text = isPorts ? link && whyNot(link) : linkCards(source.nodeId, target.nodeId);
        if (text) setRefusal({ text });
      },
    }),
    [openLink],
  );
  return { isConnecting, refusal: refusal?.text, handlers };
}

type Ends = Pick<Connection, 'source' | 'target'> & {
  sourceHandle?: string | null;
  targetHandle?: string | null;
};

function linkOfEnds({ source, sourceHandle, target, targetHandle }: Ends): NetworkLink | null {
  if (!source || !sourceHandle || !target || !targetHandle) return null;
  return {
    sourceNetwork: source,
    sourceNode: sourceHandle,
    targetNetwork: target,
    targetNode: targetHandle,
  };
}

const IN_GROUP = 'Expand the group to link one of its networks.';

/** A line from card to card says nothing of nodes: the first network's are marked and linked in its editor. */
function linkCards(source: string, target: string): string | undefined {
  if (isGroupRef(source) || isGroupRef(target)) return IN_GROUP;
  if (source === target) return undefined;
  const { setActiveNetwork, openModelPopup } = useModelStore.getState();
  setActiveNetwork(source);
  openModelPopup('connections');
}

/**
 * Undefined means that the link is allowed. Group refs are sorted out first, as they name a
 * collapsed card and not a network to validate.
 */
function whyNot({ sourceNetwork, sourceNode, targetNetwork, targetNode }: NetworkLink): string | undefined {
  if (isGroupRef(sourceNetwork) || isGroupRef(targetNetwork)) return IN_GROUP;
  const model = mapModelOf(useModelStore.getState().model);
  const check = validateNetworkLink(model, sourceNetwork, sourceNode, targetNetwork, targetNode);
  return check.ok ? undefined : check.reason;
}
