/*
 * Notes on continuous nodes the value range that a case's calculation found, which the entry
 * checks fall back on when they get no reference values. Only networks and nodes whose range
 * differs are copied, so an unchanged model comes back as the same object and can be compared by
 * identity.
 */
import type { Model, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { resultValueRange } from './valueBounds';

/** The model with the range of each result of the case noted on its node; the same one when none changed. */
export function updateCurrentBounds(model: Model, caseId: string): Model {
  const dataSet = model.dataSets.find(({ id }) => id === caseId);
  if (!dataSet?.results.length) return model;
  // A finding for one of the node's constants does not count as observing the node, so that node
  // still gets a range. An observed node keeps the bounds it had.
  const observed = new Set(
    dataSet.observations
      .filter(({ constantName, entries }) => !constantName && entries.length)
      .map(({ node }) => node),
  );
  const withRange = dataSet.results.filter(({ resultValues }) => resultValueRange(resultValues));
  const networks = model.networks.map((network) => {
    const nodes = network.nodes.map((node) => {
      if (!isContinuousNode(node) || observed.has(node.id)) return node;
      const result = findObservationEntry(withRange, network.id, node.id);
      const range = resultValueRange(result?.resultValues);
      return range ? withBounds(node, range, !!result?.summaryStatistics?.exact) : node;
    });
    return nodes.some((node, i) => node !== network.nodes[i]) ? { ...network, nodes } : network;
  });
  return networks.some((network, i) => network !== model.networks[i]) ? { ...model, networks } : model;
}

function withBounds(node: Node, range: { min: number; max: number }, exact: boolean): Node {
  // Rounding comes before the comparison: -1.23456789 is stored as -1.23457, and the same result
  // must give that figure again to count as unchanged.
  const [min, max] = [range.min, range.max].map((end) => Number(formatSignificant(end, 6)));
  const { currentBounds } = node;
  if (currentBounds?.min === min && currentBounds.max === max && !!currentBounds.exact === exact) return node;
  return { ...node, currentBounds: { min, max, ...(exact && { exact }) } };
}
