/*
 * Duplicates a generated network and its siblings under free ids and names, together with the
 * links among them, their node groups, and the observations and interventions on them. The copies
 * are first put into a small model of their own, where renameNetworkId can change ids without
 * touching the originals, and are then appended to the full model. Cases are handled apart from
 * that, because the new findings join existing cases.
 */
import type { Model, Network, NodeGroup } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { generationSiblings, isGeneratedNetwork } from './generatedNetworks';
import { renameNetworkId } from './idRenames';

/** Copies a generated network, with those generated together with it, as the user's own networks. */
export function copyGeneratedToOwn(model: Model, networkId: string): { model: Model; ids: string[] } {
  // For any other network, or an unknown id, the same model and no ids come back.
  if (!isGeneratedNetwork(networkById(model, networkId))) return { model, ids: [] };
  const siblings = new Set(generationSiblings(model, networkId));
  const takenIds = new Set(model.networks.map(({ id }) => id));
  const takenNames = new Set(model.networks.map(({ name }) => name));
  const originals = model.networks.filter(({ id }) => siblings.has(id));
  // Ids are claimed one by one, so copies can't collide with each other. Since no new id equals an
  // existing one, a renamed copy isn't caught again by a later rename.
  const newIds = new Map(originals.map(({ id }) => [id, freeText(`${id}_copy`, '_', takenIds)]));

  // What the copies refer to in one another follows their new ids.
  const copied = [...newIds].reduce<Model>((part, [from, to]) => renameNetworkId(part, from, to), {
    networks: originals.map((network) => ownCopy(network, takenNames)),
    links: (model.links ?? []).filter(
      ({ sourceNetwork, targetNetwork }) => siblings.has(sourceNetwork) && siblings.has(targetNetwork),
    ),
    nodeGroups: withFreeIds(model, siblings),
    dataSets: [],
  });
  // The findings are half of what the analysis asks.
  const repeated = <T extends { network?: string }>(entries: T[] = []) =>
    entries.flatMap((entry) => {
      // An entry without a network is looked up under a key that no copy has, so it isn't
      // repeated.
      const network = newIds.get(entry.network ?? '');
      return network ? [{ ...entry, network }] : [];
    });
  const dataSets = model.dataSets.map((each) => {
    const observations = repeated(each.observations);
    const interventions = repeated(each.interventions);
    // Cases derived for a network keep their content as it is, and so does a case with no finding
    // on the originals.
    if (each.derivedFor || !(observations.length || interventions.length)) return each;
    return {
      ...each,
      observations: [...each.observations, ...observations],
      ...(interventions.length && { interventions: [...each.interventions!, ...interventions] }),
    };
  });
  return {
    model: {
      ...model,
      networks: [...model.networks, ...copied.networks],
      links: [...(model.links ?? []), ...copied.links!],
      ...(copied.nodeGroups!.length && { nodeGroups: [...(model.nodeGroups ?? []), ...copied.nodeGroups!] }),
      dataSets,
    },
    ids: [...newIds.values()],
  };
}

function ownCopy(network: Network, takenNames: Set<string>): Network {
  // Leaves out the three fields that record where the network came from, so the copy stands by
  // itself.
  const { derivedFrom, seriesViewOf, unrolledFrom, ...own } = network;
  return { ...own, name: freeText(`${network.name} (copy)`, ' ', takenNames) };
}

/** The text, or with the first free number from 2 behind it; it joins the taken ones. */
function freeText(text: string, separator: string, taken: Set<string>): string {
  let candidate = text;
  // With “rain_copy” taken, the next tries are “rain_copy_2” and “rain_copy_3”.
  for (let n = 2; taken.has(candidate); n++) candidate = `${text}${separator}${n}`;
  taken.add(candidate);
  return candidate;
}

function withFreeIds({ nodeGroups = [] }: Model, networkIds: Set<string>): NodeGroup[] {
  // Starts from the ids of all node groups, not just the copied ones. The groups still name the
  // old networks here; the caller's renames move them.
  const taken = new Set(nodeGroups.map(({ id }) => id));
  let n = 1;
  return nodeGroups
    .filter(({ network }) => networkIds.has(network))
    .map((group) => {
      while (taken.has(`ngrp-${n}`)) n++;
      taken.add(`ngrp-${n}`);
      return { ...group, id: `ngrp-${n}` };
    });
}
