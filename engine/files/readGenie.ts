/*
 * Reads `.xdsl` (XML) and `.dsl` (nested blocks) into the same network form. Both readers first
 * bring their nodes to one intermediate shape, and the shared remainder works on that: utility
 * nodes are dropped, all file nodes are made, and only then are the tables filled in by kind,
 * since a table needs the states of its parents. Submodels are dissolved into the one network.
 * What has no counterpart is told in `reading.warnings` and does not stop the reading.
 */
import type { Position } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { formulaNames } from '../../common/expressions/formula';
import { type Block, inner, numbersOf, readBlocks, textOf, wordsOf } from './blocks';
import {
  cellsFrom,
  cellsOfStates,
  columnsOf,
  type FileNetwork,
  type FileNode,
  nodesByName,
  type Reading,
  refuseAt,
} from './fileNetwork';
import { translatedFormula } from './foreignFormula';
import { noisyCells } from './noisyTable';
import { childrenNamed, childText, readXml, wordsIn, type XmlElement } from './xml';

/** A node as both forms of the format have it. */
interface GenieNode {
  id: string;
  at: number;
  kind: Kind;
  title?: string;
  description?: string;
  position?: Position;
  states: string[];
  parents: string[];
  /** Probabilities, the parameters of a noisy node, or nothing. */
  numbers: Iterable<string>;
  /**
   * Handed to `noisyCells` beside the numbers; other kinds make no use of it.
   */
  strengths: number[];
  /** Of a deterministic node: a state for each column. */
  results: string[];
  /**
   * May still begin with the node's own name and an equals sign, which `readEquation` takes off.
   */
  equation?: string;
}

type Kind = 'table' | 'deterministic' | 'noisy' | 'decision' | 'equation' | 'utility' | 'unknown';

const XML_KINDS: Record<string, Kind> = {
  cpt: 'table',
  deterministic: 'deterministic',
  noisymax: 'noisy',
  noisyor: 'noisy',
  decision: 'decision',
  equation: 'equation',
  utility: 'utility',
  mau: 'utility',
};

/**
 * Keys are in capitals because the type is turned to capitals before it is looked up; the XML
 * element names above are matched as they stand.
 */
const BLOCK_KINDS: Record<string, Kind> = {
  CPT: 'table',
  TRUTHTABLE: 'deterministic',
  NOISY_MAX: 'noisy',
  NOISY_OR: 'noisy',
  LIST: 'decision',
  EQUATION: 'equation',
  TABLE: 'utility',
  MAU: 'utility',
};

/** `.xdsl`: nodes under `nodes`; their names and places under `extensions`. */
export function readGenieXml(reading: Reading): FileNetwork[] {
  // Name, comment and position of a node stand apart from its definition, so they are gathered by
  // id first and joined to it afterwards.
  const root = readXml(reading);
  const looks = new Map<string, XmlElement>();
  const visit = (element: XmlElement) => {
    for (const child of element.children) {
      if (child.name === 'node') looks.set(child.attributes.id, child);
      if (child.name === 'submodel') warnOfSubmodel(reading, childText(child, 'name') ?? child.attributes.id);
      // Goes down through every element, because nodes may lie within submodels at any depth.
      visit(child);
    }
  };
  const [extensions] = childrenNamed(root, 'extensions');
  if (extensions) visit(extensions);
  if (childrenNamed(root, 'dynamic').length) {
    reading.warnings.push('The temporal part of the network was left out: the nodes stand for one step.');
  }
  for (const { attributes } of childrenNamed(root, 'cases').flatMap((cases) =>
    childrenNamed(cases, 'case'),
  )) {
    reading.warnings.push(`The case \`${attributes.name ?? ''}\` with its findings was left out.`);
  }
  // Decides for all nodes together: one submodel anywhere means that no node keeps its position,
  // not even those outside it. Without extensions or looks there is no position to take, so the
  // value does not matter then.
  const flat = !extensions || !looks.size || !hasSubmodel(extensions);
  const elements = childrenNamed(root, 'nodes').flatMap(({ children }) => children);
  const nodes = elements.map((element) => xmlNode(reading, element, looks.get(element.attributes.id), flat));
  const app = extensions && childrenNamed(extensions, 'genie')[0];
  return [networkOf(reading, app?.attributes.name ?? root.attributes.id, nodes)];
}

function hasSubmodel({ children }: XmlElement): boolean {
  return children.some((child) => child.name === 'submodel' || hasSubmodel(child));
}

function warnOfSubmodel(reading: Reading, name: string) {
  reading.warnings.push(`The submodel \`${name}\` was dissolved: its nodes stand in the network itself.`);
}

function xmlNode(
  reading: Reading,
  element: XmlElement,
  look: XmlElement | undefined,
  flat: boolean,
): GenieNode {
  const { name, at, attributes } = element;
  // The position is a rectangle, of which the middle is kept: `100 50 180 90` gives x 140 and y
  // 70. With fewer than four numbers `bottom` is undefined and the node gets no position.
  const [left, top, right, bottom] = [...wordsIn(look && childText(look, 'position'))].map(Number);
  const definition = childrenNamed(element, 'definition')[0];
  return {
    id: attributes.id ?? refuseAt(reading, at, 'the node has no id.'),
    at,
    kind: entryOf(XML_KINDS, name) ?? 'unknown',
    title: look && childText(look, 'name'),
    description: look && childText(look, 'comment'),
    position: flat && bottom !== undefined ? { x: (left + right) / 2, y: (top + bottom) / 2 } : undefined,
    states: childrenNamed(element, 'state').map((state) => state.attributes.id ?? ''),
    parents: [...wordsIn(childText(element, 'parents'))],
    numbers: wordsIn(childText(element, 'probabilities') ?? childText(element, 'parameters')),
    strengths: [...wordsIn(childText(element, 'strengths'))].map(Number),
    results: [...wordsIn(childText(element, 'resultingstates'))],
    equation: definition?.attributes.equation ?? definition?.text.trim(),
  };
}

/** `.dsl`: `net N { node X { TYPE = CPT; … }; };` */
export function readGenieBlocks(reading: Reading): FileNetwork[] {
  const network = inner(readBlocks(reading), 'net');
  if (!network) return refuseAt(reading, 0, '“net” expected.');
  const submodels = network.blocks.filter(({ head }) => head[0].toLowerCase() === 'submodel');
  for (const submodel of submodels)
    warnOfSubmodel(reading, headerOf(reading, submodel).title ?? submodel.head[1]);
  // The network's own nodes come first, followed by those of the submodels in turn.
  const blocks = [network, ...submodels]
    .flatMap((block) => block.blocks)
    .filter(({ head }) => head[0] === 'node');
  const { title } = headerOf(reading, network);
  return [
    networkOf(
      reading,
      title ?? network.head[1],
      blocks.map((block) => blockNode(reading, block)),
    ),
  ];
}

function headerOf(reading: Reading, block: Block) {
  const header = inner(block, 'header')?.values;
  return { title: textOf(reading, header?.get('name')), id: textOf(reading, header?.get('id')) };
}

function blockNode(reading: Reading, block: Block): GenieNode {
  const { at, head, values } = block;
  const place = inner(inner(block, 'screen'), 'position')?.values;
  // Here the file gives the middle itself. If either key yields no number, `y` stays undefined and
  // the position is left out, so a lone coordinate is not mistaken for a place.
  const [x, y] = ['center_x', 'center_y'].flatMap((key) => numbersOf(reading, place?.get(key)));
  const definition = inner(block, 'definition')?.values;
  const { title, id } = headerOf(reading, block);
  // The id in the header goes before the name in the block's head, and a node with neither is
  // refused. A missing type counts as CPT, while one that the list does not have becomes
  // `unknown`. The resulting states are looked for under two spellings.
  return {
    id: id ?? head[1] ?? refuseAt(reading, at, 'the node has no name.'),
    at,
    kind: BLOCK_KINDS[textOf(reading, values.get('type'))?.toUpperCase() ?? 'CPT'] ?? 'unknown',
    title,
    description: textOf(reading, values.get('documentation')),
    position: y === undefined ? undefined : { x, y },
    states: [...wordsOf(reading, definition?.get('namestates'))],
    parents: [...wordsOf(reading, values.get('parents'))],
    numbers: wordsOf(reading, definition?.get('probabilities')),
    strengths: numbersOf(reading, definition?.get('strengths')),
    results: [...wordsOf(reading, definition?.get('resultingstates') ?? definition?.get('resulting_states'))],
    equation: textOf(reading, definition?.get('equation')),
  };
}

function networkOf(reading: Reading, title: string | undefined, all: GenieNode[]): FileNetwork {
  // Filters and warns in one go, so it has to run once per network.
  const kept = all.filter(({ kind, id }) => {
    if (kind === 'utility')
      reading.warnings.push(`\`${id}\` was left out: utility nodes have no counterpart.`);
    return kind !== 'utility';
  });
  // A decision loses its parents because it gets no table that could depend on them.
  const nodes = kept.map(({ id, at, title, description, position, states, parents, kind }): FileNode => {
    return { id, at, title, description, position, states, parents: kind === 'decision' ? [] : parents };
  });
  const byName = nodesByName(reading, nodes);
  // `kept` and `nodes` run in step, so the index joins them. The tables wait until `byName` is
  // complete, so a node may name parents that come later in the file.
  kept.forEach((node, i) => {
    readTable(reading, node, nodes[i], byName);
  });
  return { title, nodes };
}

function readTable(reading: Reading, from: GenieNode, node: FileNode, nodes: Map<string, FileNode>) {
  const { id, states } = node;
  switch (from.kind) {
    case 'table':
      node.cells = cellsFrom(reading, node, nodes, from.numbers);
      break;
    case 'deterministic': {
      // Turns names into places: with the states `yes` and `no`, the results `no yes` become 1 and
      // 0. A name that is not a state becomes -1.
      const results = from.results.map((state) => states.indexOf(state));
      // Without named results the node is read like an ordinary table of probabilities.
      node.cells = from.results.length
        ? cellsOfStates(reading, node, nodes, results)
        : cellsFrom(reading, node, nodes, from.numbers);
      break;
    }
    case 'noisy':
      node.cells = noisyCells(reading, node, nodes, [...from.numbers], from.strengths);
      break;
    case 'equation':
      readEquation(reading, from.equation ?? '', node, nodes);
      break;
    case 'decision':
      reading.warnings.push(
        `The decision \`${id}\` became an ordinary node whose states are equally likely.`,
      );
      break;
    // Reached by `unknown`, since utility nodes were filtered out before. As with a decision,
    // `cells` stays unset.
    default:
      reading.warnings.push(
        `The kind of table of \`${id}\` has no counterpart: its states are equally likely now.`,
      );
  }
}

/** "X = 2 * Y + Normal(0, 1)"; files that do not list the parents name them in the formula. */
function readEquation(reading: Reading, equation: string, node: FileNode, nodes: Map<string, FileNode>) {
  // Takes `X =` off `X = 2 * Y`, but the lookahead leaves a comparison such as `X == 2` whole.
  const formula = translatedFormula(equation.replace(/^\s*\w+\s*=(?!=)/, ''), 'deviation');
  // Done before the translation is looked at, so that a node whose formula fails also ends up
  // without states.
  node.states = [];
  // A string is the reason for a failure and not a formula. Its full stop is cut off because the
  // warning continues the sentence.
  if (typeof formula === 'string') {
    reading.warnings.push(
      `The formula of \`${node.id}\` could not be translated: ${formula.replace(/\.$/, '')}. It is Normal(0, 1) now.`,
    );
    return;
  }
  // Names in the formula that are no nodes of the network fall out here.
  const read = formulaNames(formula).filter((name) => nodes.has(name));
  // Listed parents keep their order and new ones follow, without repeats: parent Y and a formula
  // with Y and Z give Y, Z. This comes before `columnsOf`, which is given the node with its final
  // parents.
  node.parents = [...new Set([...node.parents, ...read])];
  columnsOf(reading, node, nodes);
  node.formulas = [formula];
}
