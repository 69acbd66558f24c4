/*
 * Has ELK compute a layered layout in a web worker and turns its answer into corners by node id.
 * The engine is loaded on demand and kept as a promise in the module, so later and simultaneous
 * calls share one worker.
 */
import type { ELK, ElkNode } from 'elkjs/lib/elk-api';
import type { Position } from '../../../common/document/documentTypes';
import type { Direction } from '../../model/store/storeRecords';

export interface LayoutBox {
  id: string;
  width: number;
  height: number;
}

interface LayoutEdge {
  id: string;
  source: string;
  target: string;
}

const ELK_DIRECTIONS: Record<Direction, string> = { LR: 'RIGHT', RL: 'LEFT', TB: 'DOWN', BT: 'UP' };

/** Top left corners of a layout in layers along the direction. It is made beside the page, which goes on. */
export async function layeredLayout(
  nodes: LayoutBox[],
  edges: LayoutEdge[],
  direction: Direction,
  { nodeNode = 44, betweenLayers = 96 } = {},
): Promise<Record<string, Position>> {
  // An empty canvas is answered before the engine is loaded.
  if (!nodes.length) return {};
  const elk = await layoutEngine();
  const graph: ElkNode = {
    id: 'canvas',
    layoutOptions: {
      'elk.algorithm': 'layered',
      'elk.direction': ELK_DIRECTIONS[direction],
      'elk.spacing.nodeNode': String(nodeNode),
      'elk.layered.spacing.nodeNodeBetweenLayers': String(betweenLayers),
      'elk.layered.crossingMinimization.strategy': 'LAYER_SWEEP',
      'elk.layered.nodePlacement.strategy': 'BRANDES_KOEPF',
      'elk.layered.nodePlacement.bk.fixedAlignment': 'BALANCED',
      'elk.edgeRouting': 'ORTHOGONAL',
    },
    children: nodes.map(({ id, width, height }) => ({ id, width, height })),
    edges: edges.map(({ id, source, target }) => ({ id, sources: [source], targets: [target] })),
  };
  const { children = [] } = await elk.layout(graph);
  return Object.fromEntries(children.map(({ id, x = 0, y = 0 }) => [id, { x, y }]));
}

let engine: Promise<ELK> | undefined;

/** Loaded with the first layout; a failed start is tried again with the next. */
function layoutEngine(): Promise<ELK> {
  // Storing the promise, not the finished engine, lets calls that arrive during loading wait for
  // the same start. On failure the slot is emptied before the error is passed on, since a kept
  // rejected promise would fail every later layout too.
  engine ??= startEngine().catch((error) => {
    engine = undefined;
    throw error;
  });
  return engine;
}

async function startEngine() {
  // Both parts load at the same time; the API part only passes messages, and the computing happens
  // in the worker.
  const [{ default: Elk }, { default: LayoutWorker }] = await Promise.all([
    import('elkjs/lib/elk-api'),
    import('elkjs/lib/elk-worker.min.js?worker'),
  ]);
  return new Elk({ workerFactory: () => new LayoutWorker() });
}
