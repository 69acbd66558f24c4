import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkFingerprint, observationFingerprint } from './fingerprints';
import { caseById, networkById } from './storeModelHelpers';

/** What the user is told when an answer of the engine comes too late. */
export const MODEL_CHANGED_MEANWHILE = 'The model changed meanwhile, so nothing was applied.';

const ofLinks = new WeakMap<NetworkLink[], string>();

/**
 * What a case's results rest on beside networks and findings, as text: the links between networks, the
 * settings of the calculation, and the case's interventions. It keeps their field names, by which the ids
 * inside it follow a rename.
 */
export function calculationContext(model: Model, caseId: string): string {
  const { iterations, convergence, tolerance, sampleSizeRanked, splitMetric, particle } =
    model.settings ?? {};
  const settings = {
    iterations,
    convergence,
    tolerance,
    sampleSizeRanked,
    splitMetric,
    particle: { count: particle?.count, seed: particle?.seed },
  };
  const interventions = JSON.stringify(caseById(model, caseId)?.interventions ?? []);
  return `{"links":${linksText(model.links)},"settings":${JSON.stringify(settings)},"interventions":${interventions}}`;
}

function linksText(links: NetworkLink[] = []) {
  let text = ofLinks.get(links);
  if (text === undefined) ofLinks.set(links, (text = JSON.stringify(links)));
  return text;
}

/** Whether two contexts differ in the interventions alone. */
export function onlyInterventionsDiffer(context: string, other: string): boolean {
  const withoutThem = (text: string) => text.slice(0, text.lastIndexOf(',"interventions":'));
  return context !== other && withoutThem(context) === withoutThem(other);
}

/**
 * Whether an answer that the engine gave for a model may be written into the open one: it must still be the
 * same model, with the same networks, findings and settings. By default all networks and cases count.
 */
export function answerStillFits(
  sent: Model,
  open: Model,
  {
    networkIds = sent.networks.map(({ id }) => id),
    caseIds = sent.dataSets.map(({ id }) => id),
  }: { networkIds?: string[]; caseIds?: string[] } = {},
): boolean {
  if (sent === open) return true;
  if (sent.id !== open.id) return false;
  const sameNetwork = (id: string) => {
    const [before, now] = [networkById(sent, id), networkById(open, id)];
    return !!before && !!now && networkFingerprint(before) === networkFingerprint(now);
  };
  const sameCase = (id: string) =>
    !!caseById(open, id) &&
    calculationContext(sent, id) === calculationContext(open, id) &&
    networkIds.every(
      (network) => observationFingerprint(sent, id, network) === observationFingerprint(open, id, network),
    );
  return networkIds.every(sameNetwork) && caseIds.every(sameCase);
}
