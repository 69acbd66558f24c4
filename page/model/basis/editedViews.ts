import type { Model, Network } from '../../../common/document/documentTypes';
import { contentDigest } from './networkDigest';

/**
 * The model after an edit in which somebody changed a network that shows another one written out over its steps. Such
 * networks take their figures from their source and are not saved: from its first change on it is a network of its own,
 * with all that were written out with it.
 */
export function withOwnEditedViews(before: Model, after: Model): { model: Model; owned: Network[] } {
  const views = new Map(before.networks.flatMap((each) => (each.unrolledFrom ? [[each.id, each]] : [])));
  const sources = new Set(
    after.networks.flatMap((network) => {
      const { id, unrolledFrom } = network;
      const was = views.get(id);
      // Written out anew, it has another record.
      const isSame = !!was && unrolledFrom === was.unrolledFrom;
      return isSame && network !== was && contentDigest(network) !== contentDigest(was)
        ? unrolledFrom!.network
        : [];
    }),
  );
  const owned = after.networks.filter(
    ({ unrolledFrom }) => unrolledFrom && sources.has(unrolledFrom.network),
  );
  if (!owned.length) return { model: after, owned };
  const networks = after.networks.map((network) => {
    if (!owned.includes(network)) return network;
    const { unrolledFrom: _, ...own } = network;
    return own;
  });
  return { model: { ...after, networks }, owned };
}
