import type { Formula } from '../../common/expressions/formula';
import { type Block, inner, numbersOf, readBlocks, textOf, type Value, wordsOf } from './blocks';
import {
  cellsFrom,
  columnsOf,
  type FileNetwork,
  type FileNode,
  nodesByName,
  type Reading,
  refuseAt,
} from './fileNetwork';
import { translatedFormula } from './foreignFormula';

/** `.net`: one network; `.oobn`: one for each class. */
export function readHugin(reading: Reading): FileNetwork[] {
  const file = readBlocks(reading);
  const classes = file.blocks.filter(({ head }) => head[0] === 'class');
  // Without classes the nodes lie at the top level and the label in a `net` block beside them, so
  // block and facts differ; a class holds both itself.
  if (!classes.length) return [readNetwork(reading, file, inner(file, 'net'), [])];
  return classes.map((block) => readNetwork(reading, block, block, classes));
}

function readNetwork(
  reading: Reading,
  block: Block,
  facts: Block | undefined,
  classes: Block[],
): FileNetwork {
  const inputs = new Set(wordsOf(reading, block.values.get('inputs')));
  const outputs = new Set(wordsOf(reading, block.values.get('outputs')));
  /** Utilities, and decisions, whose parents only say what is known when they are taken. */
  const withoutTable = new Set<string>();
  const nodes: FileNode[] = [];
  for (const each of block.blocks) {
    const node = nodeOf(reading, each);
    // Both kinds are remembered by name because their potentials must be passed over below, but a
    // decision still becomes a node.
    if (node === 'left out' || each.head.includes('decision')) withoutTable.add(each.head.at(-1)!);
    // `undefined` marks a block that is no node, such as a potential or an instance, and is passed
    // over without a warning.
    if (node && node !== 'left out')
      nodes.push({ ...node, input: inputs.has(node.id), output: outputs.has(node.id) });
  }
  const potentials = block.blocks.filter(({ head }) => head[0] === 'potential').map(domainOf(reading));
  // These must join the list before `nodesByName`, so that a potential can find a parent that
  // comes out of an instance.
  nodes.push(
    ...instanceOutputs(
      reading,
      block,
      classes,
      potentials.flatMap(({ parents }) => parents),
    ),
  );
  const byName = nodesByName(reading, nodes);
  for (const { children, parents, block: potential } of potentials) {
    // This stands before the two refusals: a utility that was left out is not in `byName`, so its
    // potential would otherwise stop the whole file.
    if (withoutTable.has(children[0])) continue;
    if (children.length !== 1) refuseAt(reading, potential.at, 'a table for several nodes cannot be read.');
    const node = byName.get(children[0]);
    if (!node) refuseAt(reading, potential.at, `“${children[0]}” has a table but is not a node of the file.`);
    readPotential(reading, potential, node, parents, byName);
  }
  const title =
    textOf(reading, facts?.values.get('label')) ?? (block.head[0] === 'class' ? block.head[1] : undefined);
  return { title, nodes };
}

/** A node's block: "node X", "discrete node X", "continuous node X", "decision D", "utility U", "function F". */
function nodeOf(reading: Reading, { head, at, values }: Block): FileNode | 'left out' | undefined {
  const id = head.at(-1)!;
  // The name is the last word and the kinds are what precedes it: "discrete node X" gives
  // `discrete` and `node`.
  const kinds = head.slice(0, -1);
  if (kinds.includes('utility') || kinds.includes('function')) {
    reading.warnings.push(`\`${id}\` was left out: ${kinds.at(-1)} nodes have no counterpart.`);
    return 'left out';
  }
  const decision = kinds.includes('decision');
  if (!decision && !kinds.includes('node')) return undefined;
  if (decision) {
    reading.warnings.push(`The decision \`${id}\` became an ordinary node whose states are equally likely.`);
  }
  // Without a position both are undefined, and testing `y` also covers a list with a single
  // number.
  const [x, y] = numbersOf(reading, values.get('position'));
  return {
    id,
    at,
    title: textOf(reading, values.get('label')),
    description: textOf(reading, values.get('hr_desc')),
    states: kinds.includes('continuous') ? [] : [...wordsOf(reading, values.get('states'))],
    parents: [],
    // The format's y runs upwards.
    position: y === undefined ? undefined : { x, y: -y },
  };
}

/** "potential (X | A B)" */
function domainOf(reading: Reading) {
  return (block: Block) => {
    // "potential (X | A B)" leaves X, |, A, B: the bar is at 1, so the child is X and the parents
    // are A and B. Without a bar all names are children; a bar in front leaves no child and is
    // refused.
    const names = block.head.slice(1).filter((word) => !'(),'.includes(word));
    const bar = names.indexOf('|');
    if (!names.length || bar === 0) refuseAt(reading, block.at, 'the table names no node.');
    return {
      block,
      children: bar < 0 ? names : names.slice(0, bar),
      parents: bar < 0 ? [] : names.slice(bar + 1),
    };
  };
}

function readPotential(
  reading: Reading,
  { values, at }: Block,
  node: FileNode,
  parents: string[],
  nodes: Map<string, FileNode>,
) {
  if (node.cells || node.formulas) {
    reading.warnings.push(`\`${node.id}\` has several tables; the last one holds.`);
  }
  // The parents are set before the data are read, since both `columnsOf` and `cellsFrom` are given
  // the node with them.
  node.parents = parents;
  const data = values.get('data');
  // A node without states takes formulas instead of cells. If there are no data, or one law cannot
  // be read, `formulas` stays undefined and the warning follows.
  if (!node.states.length) {
    node.formulas = data && gaussians(reading, data, columnsOf(reading, { ...node, at }, nodes));
    if (!node.formulas)
      reading.warnings.push(`The law of \`${node.id}\` could not be read; it is Normal(0, 1) now.`);
  } else if (data) node.cells = cellsFrom(reading, node, nodes, wordsOf(reading, data), data.at);
  else if (values.has('model_data')) {
    reading.warnings.push(
      `The table of \`${node.id}\` is given by a formula that could not be translated: its states are equally likely now.`,
    );
  }
}

/** `( normal (1 + 2 * Y, 3) … )`, one for each combination of the discrete parents. */
function gaussians({ text }: Reading, { at, end }: Value, columns: number): Formula[] | undefined {
  // Comments go first, lest a "normal" inside one be counted. "( normal (0, 1) normal (2 * Y, 3)
  // )" then gives the pieces "(0, 1)" and "(2 * Y, 3) )", and what precedes the first call is
  // dropped.
  const calls = text
    .slice(at, end)
    .replace(/%.*/g, '')
    .split(/\bnormal\b/)
    .slice(1);
  // Formulas are matched to columns by order alone, so another count would put laws in the wrong
  // columns.
  if (calls.length !== columns) return undefined;
  // `throughBracket` cuts off the closing bracket of the whole list. The second argument is passed
  // on as a variance, unlike the deviation of the Netica reader.
  const formulas = calls.map((call) => translatedFormula(`normal${throughBracket(call)}`, 'variance'));
  // One string among the results, in place of a formula, gives up the whole node rather than a
  // part of its columns.
  return formulas.every((formula) => typeof formula !== 'string') ? formulas : undefined;
}

/** The text up to the bracket that closes its first one. */
function throughBracket(text: string) {
  // For "(2 * (Y + 1), 3) )" the depth goes 1, 2, 1, 0 and the text ends after the 3 and its
  // bracket. Text whose bracket stays open is returned whole.
  let depth = 0;
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '(') depth++;
    if (text[i] === ')' && --depth === 0) return text.slice(0, i + 1);
  }
  return text;
}

/**
 * An instance stands for a whole network of another class. Of its nodes only those remain that this class reads:
 * "instance I : C (input = node; name = output)" gives `name` the states of the output.
 */
function instanceOutputs(reading: Reading, block: Block, classes: Block[], read: string[]): FileNode[] {
  const own = new Set(block.blocks.map(({ head }) => head.at(-1)));
  // Names that potentials read as parents but no block of this class declares; they can only come
  // from an instance.
  const wanted = new Set(read.filter((name) => !own.has(name)));
  return block.blocks.flatMap(({ head, at }) => {
    if (head[0] !== 'instance') return [];
    const [name, of] = head
      .slice(1)
      .join(' ')
      .split(/[\s:(]+/);
    reading.warnings.push(
      `The instance \`${name}\` was left out: the class \`${of}\` is a network of its own, and what is read from it has equally likely states.`,
    );
    // An unknown class gives no nodes here, so the instance leaves just its warning.
    const nodes = classes.find((each) => each.head[1] === of)?.blocks ?? [];
    return head.flatMap((word, i) => {
      if (word !== '=') return [];
      const ends = [head[i - 1], head[i + 1]];
      // The class's own name may stand on either side of "=". `delete` is true once for each name,
      // so no name yields two nodes, even across instances.
      const id = ends.find((end) => wanted.delete(end));
      const output = nodes.find((each) => each.head.includes('node') && ends.includes(each.head.at(-1)!));
      // The states come from the output's block, but the name and place are those of this class,
      // and it is marked as an input.
      const node = id && output && nodeOf(reading, output);
      return node && node !== 'left out' ? [{ ...node, id, at, position: undefined, input: true }] : [];
    });
  });
}
