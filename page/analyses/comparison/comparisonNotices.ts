import type { Model } from '../../../common/document/documentTypes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { workingLikelihoodNodes } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';

const MOST_NAMED = 3;

/** Observations of the case that would make a comparison by evidence unfair; none when it is fair. */
export function describeUnfairEvidence(
  model: Model,
  caseId: string,
  networkIds: readonly string[],
): string[] {
  return networkIds.flatMap((id) => {
    const network = networkById(model, id);
    const construct = constructOfNetwork(model, id);
    if (!network || !construct) return [];
    const dataNodes = workingLikelihoodNodes(construct);
    const names = new Map(network.nodes.map((node) => [node.id, node.name || node.id]));
    const observed = (caseById(model, caseId)?.observations ?? []).flatMap((each) => {
      const isOwn = each.network ? each.network === id : names.has(each.node);
      return isOwn && !each.constantName && !dataNodes.has(each.node)
        ? [names.get(each.node) ?? each.node]
        : [];
    });
    const distinct = [...new Set(observed)];
    if (!distinct.length) return [];
    const nodes = distinct.slice(0, MOST_NAMED).join(', ') + (distinct.length > MOST_NAMED ? '…' : '');
    return [
      `“${network.name}” has observations on ${nodes} in this case. Its evidence would then cover more than its data, so the comparison would not be fair: remove those observations, or compare in a case without them.`,
    ];
  });
}

/** The members of a stored comparison that tell what was compared. */
interface ComparedNetworks {
  candidates?: { network?: string }[];
  provenance?: { data?: { network: string; name?: string }[] };
}

/**
 * Why a stored comparison no longer holds: a network is gone, or no longer learns from the same data. `signatures`
 * tell the data of each network, null where that is not known; while one is missing nothing is said of the data.
 */
export function describeComparisonChange(
  model: Model,
  { candidates = [], provenance }: ComparedNetworks,
  signatures: ReadonlyMap<string, string | null>,
): string | undefined {
  const compared = candidates.flatMap(({ network }) => network || []);
  if (compared.length < 2) return undefined;
  const gone = compared.filter((id) => !networkById(model, id));
  if (gone.length) {
    const nameThen = (id: string) => provenance?.data?.find(({ network }) => network === id)?.name || id;
    return `${gone.map(nameThen).join(', ')} ${gone.length === 1 ? 'has' : 'have'} been deleted since this comparison.`;
  }
  if (!compared.every((id) => signatures.has(id))) return undefined;
  const [reference, ...others] = compared.filter((id) => signatures.get(id));
  const changed = others.filter((id) => signatures.get(id) !== signatures.get(reference));
  if (!changed.length) return undefined;
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  return `${changed.map(nameOf).join(', ')} no longer ${changed.length === 1 ? 'learns' : 'learn'} from the same data as ${nameOf(reference)}.`;
}
