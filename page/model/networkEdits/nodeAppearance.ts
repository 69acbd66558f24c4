/*
 * Changes the chart settings and background colours of nodes in the given network, or in the
 * active one when none is given. The actions describe a change to one node, `withNodes` carries it
 * through network and model, and the result is stored if the model is a different object. This
 * works because each helper returns its input when nothing changes, so a setting repeated makes no
 * undo step.
 */
import type { Network, Node, NodeChartSettings, NodeGraphics } from '../../../common/document/documentTypes';
import { networkById, withNetwork } from '../document/modelLookUps';
import type { StoreTools } from '../store/storeActions';
import { networkOrActive, withMembers } from './editedNodes';

type NodeView = NonNullable<NodeChartSettings['view']>;

/** How nodes look. One undo step each; results stay. */
export interface NodeAppearanceActions {
  setNodeChart(nodeId: string, options: NodeChartSettings, networkId?: string): void;
  /** Without a view the nodes follow the canvas again. */
  setNodeView(nodeIds: string[], view?: NodeView): void;
  /** Chart, data, compact and round again; all nodes when none is listed. */
  cycleNodeView(nodeIds: string[]): void;
  /** Null takes the colour away. */
  setNodeBg(nodeIds: string[], colour: string | null, networkId?: string): void;
}

const NEXT_VIEW: Record<NodeView, NodeView> = { chart: 'data', data: 'compact', compact: 'chart' };

export function nodeAppearanceActions({ get, guardedUpdate }: StoreTools): NodeAppearanceActions {
  /** The model with the listed nodes changed, in the network or else in the active one. */
  const withNodes = (nodeIds: string[], change: (node: Node) => Node, networkId?: string) => {
    const { model } = get();
    return withNetwork(model, networkOrActive(get(), networkId)?.id ?? '', (network) =>
      withChangedNodes(network, new Set(nodeIds), change),
    );
  };
  // An unknown network or node leaves the model identical, and then nothing is stored.
  const edit: (...change: Parameters<typeof withNodes>) => void = (...change) => {
    const model = withNodes(...change);
    if (model !== get().model) guardedUpdate({ model });
  };

  return {
    setNodeChart: (nodeId, options, networkId) =>
      edit([nodeId], (node) => withChart(node, options), networkId),
    setNodeView: (nodeIds, view) => edit(nodeIds, (node) => withChart(node, { view })),
    cycleNodeView(nodeIds) {
      const { model, activeNetworkId, showNodeCharts } = get();
      const nodes = networkById(model, activeNetworkId)?.nodes ?? [];
      const listed = nodeIds.length ? nodeIds : nodes.map(({ id }) => id);
      // The first listed node decides for all, so nodes with different views end up with the same
      // one.
      const first = nodes.find(({ id }) => id === listed[0]);
      if (!first) return;
      const own = first.chart?.view ?? 'chart';
      // Starts from what is visible, not from what is stored: with charts off everything but
      // `data` shows as compact. A node set to `chart` then counts as compact, and its next view
      // is `chart`.
      const view = NEXT_VIEW[own === 'data' || showNodeCharts ? own : 'compact'];
      const changed = withNodes(listed, (node) => withChart(node, { view }));
      // The model may stay the same here, as when a node set to `chart` shows as compact;
      // switching the charts on is then the whole change. Cycling does not switch them off.
      guardedUpdate({
        ...(changed !== model && { model: changed }),
        showNodeCharts: showNodeCharts || view === 'chart',
      });
    },
    setNodeBg: (nodeIds, colour, networkId) =>
      edit(nodeIds, (node) => withBackground(node, colour ?? undefined), networkId),
  };
}

function withChangedNodes(network: Network, ids: ReadonlySet<string>, change: (node: Node) => Node): Network {
  const nodes = network.nodes.map((node) => (ids.has(node.id) ? change(node) : node));
  // `map` gives a new array in any case, so the nodes are compared one by one to find out whether
  // anything changed.
  return nodes.every((node, i) => node === network.nodes[i]) ? network : { ...network, nodes };
}

function withChart(node: Node, options: NodeChartSettings): Node {
  const { chart = {} } = node;
  const keys = Object.keys(options) as (keyof NodeChartSettings)[];
  // A view of `undefined` equals a missing one, so resetting a node without a view does nothing.
  if (keys.every((key) => options[key] === chart[key])) return node;
  const changed = withMembers(chart, options);
  // Once the last setting is gone, `chart` itself goes too, rather than staying as an empty
  // object.
  return withMembers(node, { chart: Object.keys(changed).length ? changed : undefined });
}

function withBackground(node: Node, backgroundColor: string | undefined): Node {
  const { appearance = {}, ...graphics }: NodeGraphics = node.graphics ?? {};
  if (appearance.backgroundColor === backgroundColor) return node;
  const changed = withMembers(appearance, { backgroundColor });
  // An empty `appearance` is left out, while the other graphics of the node are kept.
  return {
    ...node,
    graphics: Object.keys(changed).length ? { ...graphics, appearance: changed } : graphics,
  };
}
