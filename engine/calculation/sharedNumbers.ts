import { keptFor } from '../../common/lists/keptFor';
import { isPaired, passedJointly } from '../document/drawSources';
import type { CalculationGroup, EngineModel, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { hasRanges } from '../expressions/outsideStates';

/** Variables whose very numbers matter, as something without states is calculated from them, here or in a later group. */
export const numbersRead = keptFor((group: CalculationGroup): ReadonlySet<number> => {
  const later = readLater(group);
  return numbersAbove(group, ({ index }) => later.has(index));
});

function numbersAbove({ variables }: CalculationGroup, isReadLater: (variable: Variable) => boolean) {
  const read = new Set<number>();
  for (const variable of [...variables].reverse()) {
    const { index, node, parents } = variable;
    if (isReadLater(variable)) read.add(index);
    if (node.states && !read.has(index)) continue;
    for (const position of positionsRead(variable)) read.add(parents[position]);
  }
  return read;
}

/** Which of its parents' numbers a variable is calculated from. */
function positionsRead({ copies, node, names }: Variable): Iterable<number> {
  if (copies) return [0];
  return node.table.kind === 'expressions' ? names.values() : [];
}

/** Variables whose number a later group reads together with others from here: a law alone says nothing of that. */
function readLater(group: CalculationGroup): ReadonlySet<number> {
  const { model, variables } = group;
  // Dynamic discretisation passes laws alone, and takes each by itself.
  if (group.group.engine === 'dd') return new Set();
  const passed = isPaired(model, model.groups.indexOf(group.group)) ? variables.keys() : passedJointly(group);
  const read = nodesReadLater(model);
  return new Set([...passed].filter((index) => isAmong(read, variables[index])));
}

/** By `nodeKey`. */
const nodesReadLater = keptFor((model: EngineModel): ReadonlySet<string> => {
  const later = new Set<string>();
  // Groups stand in the order in which they are solved.
  for (const place of [...model.groups.keys()].reverse()) {
    const { group, fed } = preparedGroup(model, place);
    if (group.group.engine === 'dd') continue;
    const read = numbersAbove(group, (variable) => isAmong(later, variable));
    // What is found of one number tells of all others that came with it.
    if (fed.some(({ variable }) => read.has(variable)))
      for (const { source } of fed) later.add(nodeKey(source));
  }
  return later;
});

function isAmong(keys: ReadonlySet<string>, { as }: Variable): boolean {
  return as.some((node) => keys.has(nodeKey(node)));
}

/** Stands for all that later groups make of a group's numbers. */
const LATER = -1;

/**
 * Variables with ranges as states of which several others read the number and meet again further down: all must read the same
 * one. Where nothing but states is calculated their width hides the difference, though not between two copies of one node.
 */
export const sharedNumbers = keptFor((group: CalculationGroup): ReadonlySet<number> => {
  const { variables } = group;
  const read = numbersRead(group);
  const later = readLater(group);
  const readersFor = (isCopied: boolean) =>
    variables.map(({ index, children }) => {
      const own = children.filter((child) => {
        const { node, parents } = variables[child];
        if (!isCopied && node.states && !read.has(child)) return false;
        return [...positionsRead(variables[child])].some((position) => parents[position] === index);
      });
      return later.has(index) ? [...own, LATER] : own;
    });
  const [plain, copied] = [readersFor(false), readersFor(true)];
  const shared = variables.filter(({ index, node, children }) => {
    const isCopied = children.filter((child) => variables[child].copies).length > 1;
    if (!hasRanges(node) || !(isCopied || read.has(index))) return false;
    const readers = isCopied ? copied : plain;
    const reached = new Set<number>();
    return readers[index].some((reader) => {
      const below = new Set([reader]);
      for (const each of below) {
        if (reached.has(each)) return true;
        for (const next of readers[each] ?? []) below.add(next);
      }
      for (const each of below) reached.add(each);
      return false;
    });
  });
  return new Set(shared.map(({ index }) => index));
});
