import { useMemo } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network } from '../../../common/document/documentTypes';
import type { AcrossReport } from '../../../common/routes/hypothesisRouteTypes';
import { changeInSteps, changePlaces, isRecord, mapEntries } from '../../model/document/changePlaces';
import { useModelStore } from '../../model/store/modelStore';

/** Their results name nodes beside telling their ids. */
const NAMING_KINDS: ReadonlySet<string> = new Set([
  'sensitivity',
  'dependency',
  'bivariate',
  'risk',
  'responseSurface',
]);

/** The analysis with its result's nodes under the names that they have now; those that are gone keep theirs. */
export function withCurrentNames<A extends Analysis>(networks: readonly Network[], analysis: A): A {
  const compared = comparedNames(networks, analysis);
  if (compared) return changePlaces(analysis, ['data'], (data) => withCurrentLabels(data, compared));
  if (!NAMING_KINDS.has(analysis.kind)) return analysis;
  const { networkId } = analysis.scope;
  const { targetNode, targetNetwork = networkId } = analysis.settings;
  const byNetwork = new Map(
    networks.map(({ id, nodes }) => [id, new Map(nodes.map((node) => [node.id, node.name || node.id]))]),
  );
  const nameOf = (node: unknown, network: unknown = networkId) =>
    byNetwork.get(network as string)?.get(node as string);
  const inValue = (value: unknown): unknown => {
    const inner = mapEntries(value, (entry) => inValue(entry));
    if (!isRecord(inner)) return inner;
    const names = {
      name: nameOf(inner.node, inner.network),
      sensitivityName: nameOf(inner.sensitivityNode, inner.sensitivityNetwork),
      targetName: nameOf(targetNode, targetNetwork),
    };
    return Object.entries(names).reduce(
      (changed, [place, name]) => changePlaces(changed, [place], (before) => name ?? before),
      inner,
    );
  };
  return changePlaces(analysis, ['data'], inValue);
}

/** What the quantities of a comparison are called by, where that is not a label of their own. */
function comparedNames(networks: readonly Network[], { kind, scope, settings }: Analysis) {
  if (kind === 'acrossNetworks') return networks;
  const isOfNodes = kind === 'hypothesis' && isRecord(settings.set);
  return isOfNodes ? (networks.find(({ id }) => id === scope.networkId)?.nodes ?? []) : undefined;
}

/** Comparisons repeat the labels of their quantities in pairs and sentences. */
function withCurrentLabels(data: unknown, named: readonly { id: string; name: string }[]): unknown {
  const { parameters = [], states } = (data ?? {}) as AcrossReport;
  const now = new Map(
    [...parameters, ...(states?.rows ?? [])].flatMap(({ node, label }) => {
      const name = named.find(({ id }) => id === node)?.name;
      return name && name !== label ? [[label, name] as const] : [];
    }),
  );
  if (!now.size) return data;
  const renamed = (label: unknown) => now.get(label as string) ?? label;
  const inText = (text: unknown) =>
    String(text).replace(/\*\*(.+?)\*\*/g, (_, label: string) => `**${renamed(label)}**`);
  return changeInSteps(data, [
    [LABEL_PLACES, renamed],
    [['summary.*.text'], inText],
  ]);
}

const LABEL_PLACES = [
  ...['parameters', 'largest', 'thresholds', 'states.rows'].map((list) => `${list}.*.label`),
  ...['pairwise', 'statePairs'].flatMap((list) => [`${list}.*.labelA`, `${list}.*.labelB`]),
  ...['a', 'b'].map((end) => `classical.pairwise.*.${end}`),
];

/** The last answer for each: pages keep by that object what was chosen on them. */
const lastNamed = new WeakMap<Analysis, Analysis>();

/** The same object as long as all names are as they were. */
export function namedAnalysis<A extends Analysis>(networks: readonly Network[], analysis: A): A {
  const named = withCurrentNames(networks, (lastNamed.get(analysis) as A | undefined) ?? analysis);
  lastNamed.set(analysis, named);
  return named;
}

export function useCurrentNames<A extends Analysis>(analysis: A): A {
  const networks = useModelStore((state) => state.model.networks);
  return useMemo(() => namedAnalysis(networks, analysis), [networks, analysis]);
}
