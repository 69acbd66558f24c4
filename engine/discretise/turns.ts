import { type Formula, type FormulaCall, FormulaError, partsOf } from '../../common/expressions/formula';
import { formulasOf, type NodeExpression } from '../document/nodeExpression';
import { columnRunner } from '../expressions/columns';
import type { CompiledExpression } from '../expressions/compileNode';
import { type Axis, endAtCuts, finiteBins, MOST_CUTS } from './bins';
import { isTruth } from './chains';
import type { ExpressionStep } from './discretisePlan';

/*
 * An expression may turn to something else at a place inside a bin, as at the 720 hours of if(life < 720, …). Then the
 * bin cannot tell how much of it lies on either side, so bins end at such places.
 */

/** Differences that change their sign where the expression turns, as programs over the axes. */
export interface Turns {
  /** Where the value or the state may jump. */
  jumps: CompiledExpression[];
  /** Not differences: rounded values, which jump wherever they change. */
  rounded: CompiledExpression[];
  /** Where it passes x, or turns on its way there. */
  passing(x: number): CompiledExpression[];
  /** Where it bends, or ends to have a value. */
  bends: CompiledExpression[];
  /** What it divides by. */
  divisors: CompiledExpression[];
  /** It may have no value for some of what it reads. */
  mayLack: boolean;
}

export function turnsOf(
  expression: NodeExpression,
  parents: readonly string[],
  compile: (formula: Formula) => CompiledExpression,
): Turns {
  const formulas = formulasOf(expression);
  const known = new Map<string, CompiledExpression[]>();
  const all = (name: string, collect: (formula: Formula, parents: readonly string[]) => Formula[]) => {
    const found =
      known.get(name) ?? formulas.flatMap((formula) => collect(formula, parents)).flatMap(compiled);
    known.set(name, found);
    return found;
  };
  return {
    get jumps() {
      return all('jumps', jumpsIn);
    },
    get rounded() {
      return all('rounded', roundedIn);
    },
    get bends() {
      return all('bends', (formula) => [
        ...(expression.kind === 'value' ? bendsIn(formula, parents) : []),
        ...(hasLimits(formula) ? [nothingOf(formula)] : []),
        ...(isPositive(formula) ? [formula] : []),
      ]);
    },
    get divisors() {
      return all('divisors', divisorsIn);
    },
    get mayLack() {
      return formulas.some((each) => hasLimits(each) || isPositive(each) || divisorsIn(each).length > 0);
    },
    passing: (x) => formulas.flatMap((formula) => passing(formula, x, parents)).flatMap(compiled),
  };

  /** A parameter below 0 makes no law, like a number of trials. */
  function isPositive(formula: Formula): boolean {
    if (expression.kind !== 'law' || formula.kind === 'number') return false;
    const { law, parameters } = expression;
    const place = parameters.indexOf(formula);
    const [a, b, c, d] = [0, 1, 2, 3].map((i) => (i === place ? -1 : (law.defaults[i] ?? 0)));
    return place >= 0 && law.check(a, b, c, d) !== null;
  }

  /** Nothing where names of states are compared. */
  function compiled(formula: Formula): CompiledExpression[] {
    try {
      return [compile(formula)];
    } catch (error) {
      if (error instanceof FormulaError) return [];
      throw error;
    }
  }
}

const difference = (left: Formula, right: Formula): Formula => ({
  kind: 'binary',
  operator: '-',
  left,
  right,
  at: left.at,
});

/** 0 where the formula has a value. */
const nothingOf = (formula: Formula): Formula => ({
  kind: 'binary',
  operator: '*',
  left: formula,
  right: { kind: 'number', value: 0, at: formula.at },
  at: formula.at,
});

/** Whether a part may lack a value. */
export function hasLimits(formula: Formula): boolean {
  const limited =
    (formula.kind === 'call' && !isTruth(formula) && !UNLIMITED.has(formula.name)) ||
    (formula.kind === 'binary' && (formula.operator === '^' || formula.operator === '%'));
  return limited || partsOf(formula).some(hasLimits);
}

const UNLIMITED = new Set(['sum', 'avg', 'product', 'min', 'max', 'abs', 'exp', 'expit', 'round']);

const COMPARISONS = new Set(['<', '<=', '>', '>=', '==', '!=']);

function jumpsIn(formula: Formula): Formula[] {
  const inner = partsOf(formula).flatMap(jumpsIn);
  if (formula.kind === 'binary' && COMPARISONS.has(formula.operator))
    return [difference(formula.left, formula.right), ...inner];
  // Beyond a division by 0 the value goes on from the other end.
  if (formula.kind === 'binary' && formula.operator === '/' && formula.right.kind !== 'number')
    return [...factorsOf(formula.right), ...inner];
  if (formula.kind === 'call' && formula.name === 'pand')
    return [...formula.args.slice(1).map((time, i) => difference(time, formula.args[i])), ...inner];
  if (formula.kind === 'call' && formula.name === 'signum') return [formula.args[0], ...inner];
  // Any number but 0 counts as true.
  if (formula.kind === 'if' && !isTruth(formula.condition)) return [formula.condition, ...inner];
  return inner;
}

export function divisorsIn(formula: Formula): Formula[] {
  const inner = partsOf(formula).flatMap(divisorsIn);
  const isQuotient = formula.kind === 'binary' && formula.operator === '/' && formula.right.kind !== 'number';
  return isQuotient ? [...factorsOf(formula.right), ...inner] : inner;
}

/** A square reaches 0 without a change of its sign, but what is squared has one there. */
function factorsOf(formula: Formula): Formula[] {
  if (formula.kind !== 'binary') return [formula];
  const { operator, left, right } = formula;
  if (operator === '*') return [left, right].flatMap(factorsOf).filter(({ kind }) => kind !== 'number');
  return operator === '^' && right.kind === 'number' && right.value > 0 ? factorsOf(left) : [formula];
}

const ROUNDING = new Set(['round', 'floor', 'ceil']);

function roundedIn(formula: Formula): Formula[] {
  const inner = partsOf(formula).flatMap(roundedIn);
  if (formula.kind === 'call' && ROUNDING.has(formula.name) && formula.args.length === 1)
    return [formula, ...inner];
  const isRest = formula.kind === 'binary' && formula.operator === '%';
  if (!isRest && !(formula.kind === 'call' && formula.name === 'mod')) return inner;
  // The rest of a division jumps with the whole part.
  const [left, right] = partsOf(formula);
  const ratio: Formula = { kind: 'binary', operator: '/', left, right, at: formula.at };
  return [{ kind: 'call', name: 'floor', args: [ratio], at: formula.at }, ...inner];
}

/** Functions that give one of their arguments, the least or the greatest. */
const PICKS = new Set(['min', 'max', 'orgate', 'andgate', 'minParents', 'maxParents']);

/** The arguments of a call, or the parents for functions of all parents. */
function argumentsOf({ name, args, at }: FormulaCall, parents: readonly string[]): Formula[] {
  return name.endsWith('Parents') ? parents.map((parent) => ({ kind: 'name', name: parent, at })) : args;
}

function bendsIn(formula: Formula, parents: readonly string[]): Formula[] {
  const inner = partsOf(formula).flatMap((part) => bendsIn(part, parents));
  if (formula.kind !== 'call') return inner;
  if (formula.name === 'abs') return [formula.args[0], ...inner];
  const args = PICKS.has(formula.name) ? argumentsOf(formula, parents) : [];
  return args.length === 2 ? [difference(args[0], args[1]), ...inner] : inner;
}

function passing(formula: Formula, x: number, parents: readonly string[]): Formula[] {
  const through = (parts: readonly Formula[]) => parts.flatMap((part) => passing(part, x, parents));
  if (formula.kind === 'if') return through([formula.whenTrue, formula.whenFalse]);
  if (formula.kind === 'call' && PICKS.has(formula.name)) return through(argumentsOf(formula, parents));
  if (formula.kind === 'call' && formula.name === 'pand') return through(formula.args);
  return [difference(formula, { kind: 'number', value: x, at: formula.at })];
}

/** Combinations of states for which the places are looked for. */
const MOST_STATES = 20;
/** Places in a bin at which the sign is asked. */
const LOOKS = 4;

/** By axis: where its readers turn, as far as that hangs on its value alone. */
export type TurnsOnAxes = ReadonlyMap<number, CompiledExpression[]>;

export function turnsOnAxes(steps: readonly ExpressionStep[], axes: readonly Axis[]): TurnsOnAxes {
  const found = new Map<number, CompiledExpression[]>();
  for (const { turns, value, child } of steps) {
    // A law may begin, end or have its peak at the value that was found.
    const places = value === undefined ? endsOfStates(axes[child]) : [value];
    for (const { jumps, bends, passing: passes } of turns)
      addTurns(found, [...jumps, ...bends, ...places.flatMap(passes)], axes);
  }
  return found;
}

function addTurns(
  found: Map<number, CompiledExpression[]>,
  turns: CompiledExpression[],
  axes: readonly Axis[],
) {
  for (const turn of turns) {
    const read = turn.program.inputs.map(({ position }) => position);
    const free = read.filter((axis) => axes[axis].free);
    const along = free.length ? free : read.filter((axis) => isRanged(axes[axis]));
    if (along.length === 1) found.set(along[0], [...(found.get(along[0]) ?? []), turn]);
  }
}

function endsOfStates({ free, whole, lower }: Axis): readonly number[] {
  if (free || whole || !lower) return [];
  return Array.from(lower.slice(1, 1 + MOST_CUTS)).filter(Number.isFinite);
}

/** States that are ranges hold many values each. */
export function isRanged({ lower, upper }: Axis) {
  return lower?.some((from, i) => from < upper![i]);
}

/** Ends the bins of an axis where its readers turn, or the parts in which states are read; false when they do already. */
export function cutAtTurns(axis: number, turns: TurnsOnAxes, axes: readonly Axis[]): boolean {
  const places = (turns.get(axis) ?? []).flatMap((turn) => signChanges(turn, axis, axes));
  const added = places.filter((place) => addCut(axes[axis], place)).length > 0;
  if (added && axes[axis].free) endAtCuts(axes[axis]);
  return added;
}

/** Where it matters on which side of a place a value lies, it matters for what the value is made of too. */
export function passCutsOn(steps: readonly ExpressionStep[], axes: readonly Axis[]): boolean {
  let passed = false;
  // Children stand behind their parents.
  for (const { turns, value, child } of [...steps].reverse()) {
    if (value !== undefined || !axes[child].free || !axes[child].cuts.length) continue;
    const found = new Map<number, CompiledExpression[]>();
    for (const { passing: passes } of turns) addTurns(found, axes[child].cuts.flatMap(passes), axes);
    for (const axis of found.keys()) if (axes[axis].free && cutAtTurns(axis, found, axes)) passed = true;
  }
  return passed;
}

/** Ends bins where a formula comes within the tolerance of the value found of it; false when they do already. */
export function cutAtWindow(
  { turns, value }: ExpressionStep,
  tolerance: number,
  axes: readonly Axis[],
): boolean {
  const found = new Map<number, CompiledExpression[]>();
  const ends = [value! - tolerance, value! + tolerance];
  for (const { passing: passes } of turns) addTurns(found, ends.flatMap(passes), axes);
  const changed = [...found.keys()].filter((axis) => cutAtTurns(axis, found, axes));
  // States keep their ends, but are read in other parts.
  for (const axis of changed) axes[axis].version++;
  return changed.length > 0;
}

function addCut(axis: Axis, place: number): boolean {
  const { whole, cuts, lower, upper } = axis;
  const bins = finiteBins(axis);
  const [least, greatest] = [lower![bins[0]], upper![bins[bins.length - 1]]];
  const isSame = (a: number, b: number) => Math.abs(a - b) <= SAME * (greatest - least);
  const near = Math.abs(place - Math.round(place)) < 1e-9 ? Math.round(place) : place;
  const places = whole ? [Math.ceil(near) - 0.5, Math.floor(near) + 0.5] : [isSame(place, 0) ? 0 : place];
  const added = places.filter((each) => {
    const isNew = !cuts.some((cut) => isSame(cut, each));
    if (!isNew || !(each > least && each < greatest) || !axis.cutsLeft) return false;
    axis.cutsLeft--;
    cuts.push(each);
    return true;
  });
  return added.length > 0;
}

/** Places as close as this part of an axis differ by rounding alone. */
const SAME = 1e-13;

/** Where the sign changes along one axis, for any state of the others. */
function signChanges({ program }: CompiledExpression, along: number, axes: readonly Axis[]): number[] {
  const others = program.inputs.flatMap(({ position }) => (position === along ? [] : position));
  const states = others.reduce((product, axis) => product * axes[axis].size, 1);
  if (states > MOST_STATES || others.some((axis) => isRanged(axes[axis]))) return [];
  const { lower, upper } = axes[along];
  const looks = finiteBins(axes[along]).flatMap((bin) =>
    Array.from({ length: LOOKS + 1 }, (_, i) => lower![bin] + (i / LOOKS) * (upper![bin] - lower![bin])),
  );
  const runner = columnRunner(program);
  return Array.from({ length: states }, (_, state) => {
    const inputs: Float64Array[] = [];
    for (const axis of others) {
      const own = state % axes[axis].size;
      inputs[axis] = new Float64Array(looks.length).fill(axes[axis].lower?.[own] ?? own);
      state = Math.floor(state / axes[axis].size);
    }
    return changesOf((places) => {
      inputs[along] = places;
      const values = new Float64Array(places.length);
      runner(inputs, [values], places.length);
      return values;
    }, Float64Array.from(looks));
  }).flat();
}

/** Where a function changes its sign, or begins or ends to have a value, between places that ascend. */
function changesOf(valuesAt: (places: Float64Array) => Float64Array, looks: Float64Array): number[] {
  const side = (value: number) => (Number.isNaN(value) ? 2 : Math.sign(value));
  const first = valuesAt(looks);
  const changes = Array.from(looks.keys()).filter((i) => i > 0 && side(first[i]) !== side(first[i - 1]));
  const from = Float64Array.from(changes, (i) => looks[i - 1]);
  const to = Float64Array.from(changes, (i) => looks[i]);
  const narrow = (places: Float64Array) =>
    valuesAt(places).forEach((value, i) => {
      if (!(places[i] > from[i] && places[i] < to[i])) return;
      if (side(value) === side(first[changes[i] - 1])) from[i] = places[i];
      else to[i] = places[i];
    });
  // Most differences are straight lines, which tell their zero at once.
  const zeros = changes.map(
    (i) => looks[i - 1] + (first[i - 1] / (first[i - 1] - first[i])) * (looks[i] - looks[i - 1]),
  );
  for (const beside of [-1e-12, 1e-12])
    narrow(Float64Array.from(zeros, (zero, i) => zero + beside * (to[i] - from[i])));
  for (let round = 0; round < 60 && from.some((start, i) => isBetween(start, to[i])); round++)
    narrow(from.map((start, i) => (start + to[i]) / 2));
  // A zero that was looked at has its place there.
  return changes.map((i, k) => (first[i - 1] === 0 ? from[k] : to[k]));
}

/** Whether there is a number between the two. */
function isBetween(from: number, to: number) {
  const middle = (from + to) / 2;
  return middle > from && middle < to;
}
