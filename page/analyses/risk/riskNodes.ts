import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import type { RiskCaseResult } from './riskReport';

/** A node of the result, whatever the case. */
export interface RiskNode {
  key: string;
  name: string;
  /** Set where another node has the same name. */
  networkName?: string;
  /** In the palette. */
  color: string;
  tip: string;
}

export const riskNodeKey = ({ network = '', node }: RiskNodeFigures): string => `${network}·${node}`;

/** The nodes of a result by their keys, in the order in which they come first. */
export function riskNodesOf(
  cases: readonly RiskCaseResult[],
  netName: (networkId: string) => string,
): Map<string, RiskNode> {
  const first = new Map<string, RiskNodeFigures>();
  for (const figures of cases.flatMap(({ nodes }) => nodes)) {
    const key = riskNodeKey(figures);
    if (!first.has(key)) first.set(key, figures);
  }
  const nameOf = ({ name, node }: RiskNodeFigures) => name || node;
  const names = [...first.values()].map(nameOf);
  return new Map(
    [...first].map(([key, figures], i) => {
      const name = nameOf(figures);
      const network = netName(figures.network ?? '');
      const isShared = names.indexOf(name) !== names.lastIndexOf(name);
      const tip = [name, `id: ${figures.node}`, `network: ${network}`];
      if (figures.n === 0) tip.push('Dynamic discretisation — no sampling error');
      if (figures.exact) tip.push('Exact — closed form, no sampling error');
      return [
        key,
        {
          key,
          name,
          networkName: isShared ? network : undefined,
          color: paletteColor(i),
          tip: tip.join('\n'),
        },
      ];
    }),
  );
}

export function riskNodeLabel({ name, networkName }: RiskNode): string {
  return networkName ? `${name} · ${networkName}` : name;
}

/** Chosen chart colours by node and case. */
export type NodeColors = Record<string, string>;

export const nodeColorKey = (node: RiskNode, caseId: string): string => `${node.key}\u0001${caseId}`;

export function nodeColorIn(colors: NodeColors | undefined, node: RiskNode, caseId: string): string {
  return colors?.[nodeColorKey(node, caseId)] ?? node.color;
}
