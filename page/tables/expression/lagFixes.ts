import type { Network } from '../../../common/document/documentTypes';
import { laggedParentText, lagSetWords, lagsByParent } from '../../model/dynamic/lagRules';
import { readSteps } from '../../rules/expressions/lagChecks';

/** What a node's links still need to read for its expression. */
export interface LagFix {
  /** More steps of a link that is there, or a new link. */
  kind: 'lags' | 'link';
  parent: string;
  /** All the steps back that the links shall read, rising; 0 for the step itself. */
  lags: number[];
  /** Those of them that are missing. */
  add: number[];
  /** What the button says. */
  text: string;
}

/** The steps of other nodes that the expression reads without a link that gives them. */
export function lagFixes(network: Network, nodeId: string, expression: string): LagFix[] {
  const linked = lagsByParent(network, nodeId);
  const nameOf = (id: string) => network.nodes.find((node) => node.id === id)?.name || id;
  return [...readSteps(network, nodeId, expression)].flatMap(([parent, read]): LagFix[] => {
    const given = linked.get(parent) ?? [];
    const add = rising(read).filter((lag) => !given.includes(lag));
    if (!add.length) return [];
    const lags = rising([...given, ...add]);
    const words = lagSetWords(add);
    const reads = `(for ${add.map((lag) => laggedParentText(parent, lag)).join(', ')})`;
    if (given.length) {
      const text = `Make the link from ${nameOf(parent)} also read ${words || 't'} ${reads}`;
      return [{ kind: 'lags', parent, lags, add, text }];
    }
    const link = `Link ${nameOf(parent)} → ${nameOf(nodeId)}`;
    const text = words ? `${link} at ${words} ${reads}` : `${link} (it is named here but is not a parent)`;
    return [{ kind: 'link', parent, lags, add, text }];
  });
}

function rising(lags: Iterable<number>) {
  return [...new Set(lags)].sort((a, b) => a - b);
}
