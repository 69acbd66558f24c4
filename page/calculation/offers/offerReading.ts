import type { ExactRouteOffer, RoutingRecord } from '../../../common/document/resultTypes';

type Offers = Pick<RoutingRecord, 'couldBuy'>;

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** The exact routes that can be asked for: they name their nodes, and a price or words. */
export function purchasableOffers({ couldBuy }: Offers): ExactRouteOffer[] {
  return (couldBuy ?? []).filter(
    (offer) => Array.isArray(offer.nodes) && (offerPrice(offer) !== undefined || !!offer.text),
  );
}

/** In seconds. */
export function offerPrice({ exactSeconds, seconds }: ExactRouteOffer): number | undefined {
  return [exactSeconds, seconds].find(isNumber);
}

/** The nodes that the route makes exact. */
export function offerCovers({ covers, nodes }: ExactRouteOffer): string[] {
  return Array.isArray(covers) ? covers : nodes;
}

/** From this particle maximum on the engine takes the route by itself. */
export function takenAtMaximumOf({ takenAtMaximum }: ExactRouteOffer): number | undefined {
  return isNumber(takenAtMaximum) && takenAtMaximum > 0 ? takenAtMaximum : undefined;
}

export function offerParticles(offer: ExactRouteOffer): number {
  return takenAtMaximumOf(offer) ?? offer.particles ?? offer.samplingParticles ?? 0;
}

/** The cheapest way to make the node exact that is still open; an unknown price comes last. */
export function cheapestNodeOffer(record: Offers, nodeId: string): ExactRouteOffer | null {
  const price = (offer: ExactRouteOffer) => offerPrice(offer) ?? Number.POSITIVE_INFINITY;
  return purchasableOffers(record)
    .filter((offer) => (!offer.taken || offer.takenUnderPrecision) && offerCovers(offer).includes(nodeId))
    .reduce<ExactRouteOffer | null>(
      (best, offer) => (best && price(best) <= price(offer) ? best : offer),
      null,
    );
}
