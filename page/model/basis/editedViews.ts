import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { contentDigest } from './networkDigest';

/**
 * The model after an edit in which somebody changed a network that shows another one written out over its steps. Such
 * networks take their figures from their source and are not saved: from its first change on it is a network of its own,
 * with all that were written out with it.
 */
export function withOwnEditedViews(before: Model, after: Model): { model: Model; owned: Network[] } {
  const views = new Map(before.networks.flatMap((each) => (each.unrolledFrom ? [[each.id, each]] : [])));
  if (!views.size) return { model: after, owned: [] };
  const sources = new Set(
    after.networks.flatMap((network) => {
      const { id, unrolledFrom } = network;
      const was = views.get(id);
      // Written out anew, it has another record.
      const isSame = !!was && unrolledFrom === was.unrolledFrom;
      const isChanged =
        isSame &&
        (isEdited(was, network) ||
          isObservedAnew(before, after, id) ||
          linkCount(after, id) > linkCount(before, id));
      return isChanged ? unrolledFrom!.network : [];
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

const isEdited = (was: Network, is: Network) =>
  is !== was && (contentDigest(is) !== contentDigest(was) || writtenIn(is) !== writtenIn(was));

/** What somebody may have written that no calculation reads. */
function writtenIn({ name, description, annotations = [], nodes }: Network): string {
  return JSON.stringify([
    [name, description],
    annotations.map(({ text, image }) => [text, image]),
    nodes.map((node) => [node.name, node.description]),
  ]);
}

/** Links to other networks, which would go with this one when the model is saved. */
const linkCount = ({ links = [] }: Model, id: string) =>
  links.filter(({ sourceNetwork, targetNetwork }) => sourceNetwork === id || targetNetwork === id).length;

/** In a case that was there before: a copied one brings its observations along. */
function isObservedAnew(before: Model, after: Model, networkId: string): boolean {
  if (after.dataSets === before.dataSets) return false;
  const cases = new Map(before.dataSets.map((each) => [each.id, each]));
  const observedIn = ({ observations }: Case) =>
    JSON.stringify(observations.filter(({ network }) => network === networkId));
  return after.dataSets.some((each) => {
    const was = cases.get(each.id);
    return !!was && was.observations !== each.observations && observedIn(was) !== observedIn(each);
  });
}
