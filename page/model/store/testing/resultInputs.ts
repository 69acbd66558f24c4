/*
 * Builds comparable texts of a node's inputs and keeps each as the label of a single result value,
 * so that comparing two strings tells a current result from an outdated one. `calculated` adds the
 * results that are absent, `withTextsOfNow` rewrites those present, and `outdatedResults` builds
 * the texts anew and reports what differs; all go through `resultPlaces`, which leaves out dynamic
 * networks. `inputsOf` chooses the nodes with `readWith`, writes them with `nodeText`, and is
 * called again for the sources of links between networks. Node texts and table columns are sorted,
 * since a mere reordering would otherwise look like a change.
 */
import type { Case, Model, Network, Node } from '../../../../common/document/documentTypes';
import { isDynamicNetwork, resolvedNetworkEngine } from '../../../../common/document/engineChoice';
import { isSimulationNode, stateCount } from '../../../../common/document/nodePredicates';
import { linkedParents } from '../../../../common/document/parentCombinations';
import { answerFor } from '../../basis/resultBases';
import { shortHash } from '../../storage/textHash';
import { isExpressionTable } from '../../tables/compiledTables';
import { isDefinedByExpressions } from '../../tables/tableSignature';
import { isAnalysisStale } from '../analysisStaleness';

/*
 * Stands in for an engine: a node's result is the text of all that a calculation would have read for it. A result
 * that is shown then tells whether it still belongs to the model.
 */

/** The model with a result for every node of an ordinary network that has none. */
export function calculated(model: Model): Model {
  const dataSets = model.dataSets.map((each): Case => {
    // Results already there are kept even when outdated, so that `outdatedResults` still finds
    // them after another calculation.
    const missing = resultPlaces(model).filter(
      ({ network, node }) => !each.results.some((own) => own.network === network.id && own.node === node.id),
    );
    const results = missing.map(({ network, node }) => resultOf(model, each, network, node));
    return { ...each, results: [...each.results, ...results], engine: model.settings?.engine };
  });
  return { ...model, dataSets };
}

/** After a rename the same results and analyses belong to other texts. */
export function withTextsOfNow(model: Model): Model {
  const dataSets = model.dataSets.map((each) => ({
    ...each,
    results: each.results.map((own) => {
      // A result whose node is gone, or whose network has become dynamic, has no place and stays
      // as it is.
      const place = resultPlaces(model).find(
        ({ network, node }) => network.id === own.network && node.id === own.node,
      );
      return place ? resultOf(model, each, place.network, place.node) : own;
    }),
  }));
  const analyses = model.analyses?.map((analysis) => {
    const each = dataSets.find(({ id }) => id === analysis.scope.dataSetId);
    // Staleness is asked of the model as it came in. An analysis that was stale before keeps its
    // old data, so a rename cannot make it look current.
    if (!each || !analysis.provenance || isAnalysisStale(model, analysis)) return analysis;
    return { ...analysis, data: inputsOfNetworks(model, each, Object.keys(analysis.provenance.fp)) };
  });
  return { ...model, dataSets, ...(analyses && { analyses }) };
}

/** The results that the model would no longer give. */
export function outdatedResults(model: Model): string[] {
  const places = resultPlaces(model);
  return model.dataSets.flatMap((each) =>
    each.results.flatMap(({ network: id, node: nodeId, resultValues }) => {
      const place = places.find(({ network, node }) => network.id === id && node.id === nodeId);
      // Without a place this is undefined, so a labelled result left behind by a removed node is
      // reported too.
      const now = place && inputsOf(model, each, place.network, place.node);
      if (resultValues?.[0]?.label === now) return [];
      return [`${each.id} shows ${id}.${nodeId} of ${resultValues?.[0]?.label}, now ${now}`];
    }),
  );
}

/** What an analysis of the networks reads in a case. It has an engine of its own, and runs dynamic networks itself. */
export function inputsOfNetworks(
  { settings: { engine, particle, ...settings } = {}, ...rest }: Model,
  each: Case,
  networkIds: string[],
): string {
  // Engine and particle are taken out of the settings, so a change of these two alone leaves the
  // text as it was.
  const networks = rest.networks.map(({ dbnResult, ...network }) => network);
  const model: Model = { ...rest, networks, settings };
  return resultPlaces(model)
    .filter(({ network }) => networkIds.includes(network.id))
    .map(({ network, node }) => inputsOf(model, each, network, node))
    .sort()
    .join('\n');
}

function resultPlaces({ networks }: Model) {
  return networks
    .filter((network) => !isDynamicNetwork(network))
    .flatMap((network) => network.nodes.map((node) => ({ network, node })));
}

function resultOf(model: Model, each: Case, network: Network, node: Node) {
  const label = inputsOf(model, each, network, node);
  return { network: network.id, node: node.id, resultValues: [{ label, value: 1 }] };
}

function inputsOf(model: Model, each: Case, network: Network, node: Node): string {
  // An absent setting reads as 5, so writing out that same number outdates nothing.
  const { sampleSizeRanked = 5 } = model.settings ?? {};
  const nodes = readWith(each, network, node).map((id) => network.nodes.find((other) => other.id === id)!);
  // A setting counts only where it is read; elsewhere false takes its place. A new sample size
  // thus leaves nodes with manual tables current.
  const engine = engineOf(model, network);
  const settings = [
    engine,
    nodes.some(({ configuration: { table } }) => table && isDefinedByExpressions(table)) && sampleSizeRanked,
    nodes.some(isSimulationNode) && engine !== 'particle' && network.settings,
  ];
  const read = nodes.map((other) => nodeText(model, each, network, other));
  return JSON.stringify([settings, read.sort()]);
}

const engineOf = (model: Model, network: Network) =>
  resolvedNetworkEngine(model, network, model.settings?.engine === 'particle');

/** The node, and all that tells something about it: its ancestors, what is observed, and the ancestors of that. */
function readWith({ observations }: Case, { id: networkId, links }: Network, node: Node): string[] {
  const observed = observations.filter(({ network }) => network === networkId).map((each) => each.node);
  // A loop over a Set also visits what is added while it runs, so the loops here go on until
  // nothing new is found.
  const ancestral = new Set([node.id, ...observed]);
  for (const id of ancestral) for (const { parent, child } of links) if (child === id) ancestral.add(parent);
  // Only links between ancestral nodes connect. With rain → wet and nothing observed, rain reads
  // itself alone; once wet is observed, each of them reads both.
  const inner = links.filter(({ parent, child }) => ancestral.has(parent) && ancestral.has(child));
  const reached = new Set([node.id]);
  for (const id of reached)
    for (const { parent, child } of inner) {
      if (parent === id) reached.add(child);
      if (child === id) reached.add(parent);
    }
  return [...reached];
}

function nodeText(model: Model, each: Case, network: Network, node: Node): string {
  const { type, states, variables, simulationConvergence } = node.configuration;
  // A sampled network writes true in place of the model's convergence, which then cannot outdate
  // its results. A convergence of the node's own counts in either case.
  const isSampled = engineOf(model, network) === 'particle';
  const isHere = (entry: { network?: string; node: string }) =>
    entry.network === network.id && entry.node === node.id;
  const fed = (model.links ?? []).filter(
    (link) => link.targetNetwork === network.id && link.targetNode === node.id,
  );
  // An entry without a weight is written with weight 1, so it equals one that states it.
  return JSON.stringify([
    [node.id, type, states, variables, tableMeaning(network, node)],
    isSimulationNode(node) && [simulationConvergence ?? (isSampled || model.settings?.convergence)],
    each.observations
      .filter(isHere)
      .map(({ constantName, entries }) => [constantName, entries.map((entry) => ({ weight: 1, ...entry }))]),
    (each.interventions ?? []).filter(isHere).map(({ state, value }) => [state, value]),
    fed.map(({ sourceNetwork, sourceNode, type: passed, step }) => {
      // A dynamic source passes on its steps for this case, an ordinary one a hash of its own
      // inputs. A change thereby travels through a chain of networks, and the recursion needs
      // links that do not lead back to the same node.
      const source = model.networks.find(({ id }) => id === sourceNetwork)!;
      const sent = isDynamicNetwork(source)
        ? answerFor(source, each.id)?.result.steps
        : shortHash(inputsOf(model, each, source, source.nodes.find(({ id }) => id === sourceNode)!));
      return [passed, step, sent];
    }),
  ]);
}

/** The same for every order of the parents, and for every form that shows the table. */
function tableMeaning(network: Network, node: Node): unknown {
  const { expressions, partitions, probabilities = [], exprGenerated } = node.configuration.table ?? {};
  // Here the probabilities are left out, so they may change without changing the text.
  if (isExpressionTable(node) || exprGenerated) return [expressions, partitions];
  const parents = linkedParents(network, node);
  const columns = (probabilities[0] ?? []).map((_, column) => {
    // The last parent varies fastest. With parents a (2 states) and b (3 states), column 4 gives b
    // 4 % 3 = 1 and a 1 % 2 = 1. With the parents swapped, the same pair lies in column 3 and gets
    // the same text after sorting.
    let rest = column;
    const values = parents.toReversed().map((parent) => {
      // A parent without states counts as one state, as a remainder by 0 would be NaN.
      const value = rest % Math.max(1, stateCount(parent));
      rest = Math.floor(rest / Math.max(1, stateCount(parent)));
      return `${parent.id} ${value}`;
    });
    return `${values.sort()}: ${probabilities.map((row) => row[column])}`;
  });
  return columns.sort();
}
