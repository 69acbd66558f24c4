import type { Model, Network, Node, NodeType, Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { withoutGeneratedNetworks } from '../../model/networks/ownedNetworks';
import { referencedEntries } from './modelPictures';

/** A model's structure as a small drawing needs it. */
export interface ModelDiagram {
  networks: DiagramNetwork[];
  /** Links between networks, by their places in the list. */
  links: [source: number, target: number][];
}

export interface DiagramNetwork extends Position {
  id: string;
  name: string;
  /** Boolean, discrete or continuous. */
  nodes: [x: number, y: number, kind: 'b' | 'd' | 'c'][];
  /** By the places of the nodes. */
  edges: [parent: number, child: number][];
  dynamic?: true;
}

/** The structure of the model as it is whenever the text is read. */
const LIVE = 'live';

const LIVE_REFERENCE = `](structure:${LIVE})`;

export function structureMarkdown(name = LIVE): string {
  return `![Model structure](structure:${name})`;
}

export function modelDiagram({ networks, links = [] }: Pick<Model, 'networks' | 'links'>): ModelDiagram {
  const places = new Map(networks.map(({ id }, i) => [id, i]));
  const pairs = new Map<string, [number, number]>();
  for (const { sourceNetwork, targetNetwork } of links) {
    const [source, target] = [places.get(sourceNetwork), places.get(targetNetwork)];
    if (source !== undefined && target !== undefined) pairs.set(`${source} ${target}`, [source, target]);
  }
  return { networks: networks.map(diagramNetwork), links: [...pairs.values()] };
}

function diagramNetwork(network: Network, index: number): DiagramNetwork {
  const { id, name, nodes, links, kind, mapPosition = { x: 80 + 440 * index, y: 200 } } = network;
  const places = new Map(nodes.map((node, i) => [node.id, i]));
  return {
    id,
    name: name || id,
    ...rounded(mapPosition),
    nodes: nodes.map((node) => {
      const { x, y } = rounded(canvasPosition(node, id));
      return [x, y, KIND_LETTERS[node.configuration.type] ?? 'c'];
    }),
    edges: links.flatMap(({ parent, child }): [number, number][] => {
      const [from, to] = [places.get(parent), places.get(child)];
      return from === undefined || to === undefined ? [] : [[from, to]];
    }),
    ...(kind === 'dynamic' && { dynamic: true }),
  };
}

const KIND_LETTERS: Partial<Record<NodeType, 'b' | 'd'>> = {
  Boolean: 'b',
  Labelled: 'd',
  Ranked: 'd',
  DiscreteReal: 'd',
};

/** Some older files keep a position for each network that shows the node. */
function canvasPosition({ graphics }: Node, networkId: string): Partial<Position> {
  const position = graphics?.graph?.position as Partial<Position> & Record<string, unknown>;
  if (typeof position?.x === 'number') return position;
  return (entryOf(position, networkId) as Position | undefined) ?? {};
}

const rounded = ({ x, y }: Partial<Position>): Position => ({
  x: Math.round(x ?? 0),
  y: Math.round(y ?? 0),
});

/** The diagram that a text refers to by this name. */
export function structureDiagram(
  name: string,
  live: () => ModelDiagram | undefined,
  frozen: Record<string, unknown> = {},
): ModelDiagram | undefined {
  if (name === LIVE) return live();
  const diagram = Object.hasOwn(frozen, name) ? frozen[name] : undefined;
  return isModelDiagram(diagram) ? diagram : undefined;
}

/** Whether a diagram from a file can be drawn. */
export function isModelDiagram(value: unknown): value is ModelDiagram {
  const { networks, links } = (value ?? {}) as Partial<ModelDiagram>;
  return Array.isArray(networks) && networks.every(isDiagramNetwork) && joinPlacesOf(networks, links);
}

function isDiagramNetwork(value: unknown): boolean {
  const { id, name, x, y, nodes, edges } = (value ?? {}) as Partial<DiagramNetwork>;
  return (
    [id, name].every((text) => typeof text === 'string') &&
    [x, y].every(Number.isFinite) &&
    Array.isArray(nodes) &&
    nodes.every((node) => Array.isArray(node) && Number.isFinite(node[0]) && Number.isFinite(node[1])) &&
    joinPlacesOf(nodes, edges)
  );
}

const joinPlacesOf = (list: unknown[], pairs: unknown) =>
  Array.isArray(pairs) &&
  pairs.every((pair) => Array.isArray(pair) && list[pair[0]] !== undefined && list[pair[1]] !== undefined);

/** The text with its live structures held as they are now, and the entry that the model needs for it. */
export function freezeStructures(
  text: string,
  model: Model,
): { text: string; add: Record<string, ModelDiagram> } {
  if (!text.includes(LIVE_REFERENCE)) return { text, add: {} };
  let n = 1;
  while (Object.hasOwn(model.structures ?? {}, `s${n}`)) n++;
  const name = `s${n}`;
  return {
    text: text.replaceAll(LIVE_REFERENCE, `](structure:${name})`),
    add: { [name]: modelDiagram(withoutGeneratedNetworks(model)) },
  };
}

/** Those of the frozen structures that the text shows. */
export function referencedStructures<Diagram>(
  text: string,
  frozen: Record<string, Diagram> = {},
): Record<string, Diagram> {
  const { [LIVE]: _live, ...found } = referencedEntries(text, 'structure', frozen);
  return found as Record<string, Diagram>;
}
