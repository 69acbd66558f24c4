/*
 * Collects what a dynamic network needs in order to draw the values it reads from ordinary
 * networks together. The joint laws are fetched first, and those marked as apart send their nodes
 * through a temporary reader network that links to them and is calculated on particles. The laws
 * found there are renamed back to the original nodes and join the others. Draws follow the same
 * split, so a value that went through the reader is sampled from its copy there.
 */
import type { Model, NetworkLink, Node, NodeRef } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type { JointLaw } from '../../../common/routes/jointLawTypes';
import { networkById } from '../../model/document/modelLookUps';
import { type JointNodes, jointNodes, valuesReadJointly } from '../../model/dynamic/jointNodes';
import { placeholderTable } from '../../model/dynamic/writeOutNetworks';
import { calculatePerCase } from '../client/calculatePerCase';
import { commonSourceIds } from '../commonSources/sharedHubs';
import { fetchJointLaws, fetchJointSamples } from '../routes/analysisRoutes';

/** What a dynamic network takes of ordinary ones for its whole run. */
interface ReadValues {
  /** The nodes that take values by their joint law, where the engine knows it. */
  joint: JointNodes;
  /** Of the others, all in one order; null when there are none to be had. */
  drawsOf(source: NodeRef, max: number): Promise<(string | number | null)[] | null>;
}

export async function fetchReadValues(
  model: Model,
  networkId: string,
  caseId: string,
  signal?: AbortSignal,
): Promise<ReadValues> {
  const found = await Promise.all(
    valuesReadJointly(model, networkId).map((values) => fetchJointLaws(values, caseId, { model, signal })),
  );
  const laws = found.flatMap((each) => each ?? []);
  const apart = laws.filter((law) => law.apart).flatMap(({ nodes }) => nodes);
  const reader = apart.length ? await calculatedReader(model, apart, caseId, signal) : undefined;
  // Apart laws are replaced by what the reader found. If the reader yields no laws, their nodes
  // are simply missing from the known ones.
  const known = [...laws.filter((law) => !law.apart), ...(reader?.laws ?? [])];
  return {
    joint: jointNodes(model, networkId, known),
    async drawsOf({ network, node }, max) {
      // Copies stand in the order of the apart nodes, so the position finds the copy. A node that
      // is not apart gives -1, hence no copy, and is sampled from the open model.
      const copy = reader?.copies[apart.findIndex((each) => each.network === network && each.node === node)];
      const drawn = copy
        ? await fetchJointSamples(copy.node, copy.network, caseId, { max, ...reader!.calculated })
        : await fetchJointSamples(node, network, caseId, { max, model });
      return drawn?.samples ?? null;
    },
  };
}

/**
 * Values of networks that read one another go together only where an ordinary network brings them together again. So one
 * reads them here in place of the dynamic network.
 */
async function calculatedReader(
  model: Model,
  values: readonly NodeRef[],
  caseId: string,
  signal?: AbortSignal,
) {
  const id = `${model.id} reader`;
  // Numbered names keep two nodes apart that share an id in different networks: the second value
  // becomes value_1.
  const copies = values.map((_, i): NodeRef => ({ network: id, node: `value_${i}` }));
  const nodes = values.map(({ network, node }, i): Node => {
    const source = networkById(model, network)!.nodes.find((each) => each.id === node)!;
    const { type, states } = source.configuration;
    const values = isDiscreteNode(source) ? { states } : { simulated: true };
    const table = placeholderTable(source, false);
    return { id: copies[i].node, name: source.name, configuration: { type, ...values, table } };
  });
  const links = values.map(
    ({ network, node }, i): NetworkLink => ({
      sourceNetwork: network,
      sourceNode: node,
      targetNetwork: id,
      targetNode: copies[i].node,
      type: 'MarginalForward',
    }),
  );
  const asked: Model = {
    ...model,
    id,
    networks: [...model.networks, { id, name: id, nodes, links: [], settings: { engine: 'particle' } }],
    links: [...(model.links ?? []), ...links],
  };
  let token: string | undefined;
  await calculatePerCase(asked, {
    dataSetIds: [caseId],
    networkIds: [...new Set([...values.map(({ network }) => network), id])],
    storedOnly: commonSourceIds(model),
    particle: true,
    keepResults: true,
    ownModel: true,
    source: 'Dynamic network',
    signal,
    onCasesCalculated: (_, held) => {
      token = held;
    },
  });
  // Built after the calculation has been awaited, because the callback sets the token during it;
  // an object made earlier would hold undefined.
  const calculated = { model: asked, token };
  const laws = await fetchJointLaws(copies, caseId, { ...calculated, signal });
  // Turns a copy back into the node it stands for, so value_1 gives the second of the values.
  const valueRead = ({ node }: NodeRef) => values[copies.findIndex((copy) => copy.node === node)];
  return {
    copies,
    calculated,
    laws: laws?.map((each): JointLaw => ({ ...each, nodes: each.nodes.map(valueRead) })),
  };
}
