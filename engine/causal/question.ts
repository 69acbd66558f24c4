/*
 * Reads a causal request against its document and gives the analyses one object to work from: the
 * engine model, the facts observed in the real world, and ways to look up nodes and to force them.
 * Facts and forced settings are kept apart, because an observation describes the real world while
 * a forced setting makes another one. References without a network fall back on the one in the
 * settings, and what cannot be resolved ends in a `Refusal` that can be shown to the user.
 */
import type { Case, Model, Observation } from '../../common/document/documentTypes';
import type { CausalReference } from '../../common/routes/analysisRouteTypes';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import type { CausalConfig, NodeSetting } from '../../common/routes/causalRouteTypes';
import { type AnalysisRequest, settingsOf } from '../calculation/caseForAnalyses';
import { completePriors } from '../calculation/particlePriors';
import { engineModelOf } from '../document/engineModel';
import { readCase } from '../document/findings';
import { record, records } from '../document/foreignRecords';
import type { CaseSetting, EngineModel, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { Refusal } from '../work/refusal';
import type { Documents } from '../work/taskContext';

export type CausalRequest<Settings> = AnalysisRequest<Settings> & { particlePrior?: ParticlePrior[] };

/** A question read against its model. */
export interface Question {
  document: Model;
  token: string;
  model: EngineModel;
  /** What is known of the real world. */
  facts: Case;
  particlePrior?: ParticlePrior[];
  nodeOf(reference: CausalReference | undefined, role: string): ModelNode;
  /** do(): keys of the nodes with what they are forced to. Refuses what is no state and no number of its node. */
  forced(settings: NodeSetting[] | undefined): CaseSetting['interventions'];
}

export async function readQuestion<Settings extends CausalConfig>(
  request: CausalRequest<Settings>,
  documents: Documents,
): Promise<Question> {
  const { token, model: document } = await documents.of(request);
  const model = engineModelOf(document, true);
  const settings = settingsOf<CausalConfig>(request);
  const id = settings.dataSet ?? 'Case';

  // With a network given, only that one is searched; without, the first network that has the node
  // wins. An unknown node gives index -1 and so undefined, which lets each caller word its own
  // refusal.
  const nodeOf = ({ node, network = settings.network }: CausalReference) => {
    const home = model.networks.find((each) => (network ? each.id === network : each.positions.has(node)));
    return home?.nodes[home.positions.get(node) ?? -1];
  };
  // What was seen counts as certain: one entry of weight 1. A state goes before a value if both
  // are given.
  const known = records(record(settings.factual).observations).map(
    ({ node, network = settings.network, state, value }): Observation => ({
      node,
      network,
      entries: [{ value: state ?? value ?? '', weight: 1 }],
    }),
  );
  return {
    document,
    token,
    model,
    facts: { id, observations: known, results: [] },
    particlePrior: completePriors(request.particlePrior),
    nodeOf(reference, role) {
      const found = reference && nodeOf(reference);
      if (found) return found;
      throw new Refusal(
        reference ? `The model has no node “${reference.node}” for the ${role}.` : `Name the ${role}.`,
      );
    },
    forced(given) {
      // The network is filled in before reading, so that `readCase` and the check below look for
      // the same node.
      const interventions = records(given).map((each) => ({
        ...each,
        network: each.network ?? settings.network,
      }));
      // `readCase` does the matching of states and numbers. A setting whose node has no key in its
      // result was not accepted, and the loop works out why.
      const set = readCase(model, { id, interventions }).interventions;
      for (const each of interventions) {
        const node = nodeOf(each);
        if (!node) throw new Refusal(`The model has no node “${each.node}” to set.`);
        if (set.has(nodeKey(node))) continue;
        // Only undefined and null count as missing, so a refused 0 is named in the message instead
        // of being asked for again.
        const wanted = each.state ?? each.value;
        throw new Refusal(
          wanted === undefined || wanted === null
            ? `Say which state or value “${node.name}” is set to.`
            : `“${node.name}” cannot be set to “${wanted}”.`,
        );
      }
      return set;
    },
  };
}

/** Observed nodes that are forced in some world: what was seen of them holds in the real world only. */
export function overridden(
  { model, facts }: Question,
  worlds: CaseSetting['interventions'][],
): CausalReference[] {
  // Reads the facts anew to get findings by node key, the same keys that the forced settings use.
  // Being forced in a single world is enough to be listed, and the result follows the order of the
  // model's networks and nodes.
  const { findings } = readCase(model, facts);
  return model.networks.flatMap(({ id: network, nodes }) =>
    nodes
      .filter((node) => findings.has(nodeKey(node)) && worlds.some((forced) => forced.has(nodeKey(node))))
      .map(({ id }) => ({ node: id, network })),
  );
}
