/*
 * Lists a network's name, ID and node count for reading, under a header of its own. The network
 * comes from the caller, not from the store.
 */
import type { Network } from '../../../common/document/documentTypes';
import { PopOutHeader } from '../frame/PopOutHeader';
import { PropertyRow } from '../frame/PropertyRow';

/** The network's plain facts. */
export function NetworkSummary({ network }: { network: Network }) {
  return (
    <PopOutHeader title="Network">
      <PropertyRow label="Name" value={network.name} />
      <PropertyRow label="ID" value={network.id} />
      <PropertyRow label="Nodes" value={String(network.nodes.length)} />
    </PopOutHeader>
  );
}
