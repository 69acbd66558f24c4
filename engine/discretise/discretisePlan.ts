import { type Formula, partsOf } from '../../common/expressions/formula';
import { withFormulas } from '../document/changedFormulas';
import type { Feed, GroupTask } from '../document/groupAnswer';
import type { Finding, ModelNode, SoftFinding, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { formulasOf, type NodeExpression } from '../document/nodeExpression';
import { withoutRepeats } from '../exact/discreteNetwork';
import { expressionFactors } from '../exact/expressionFactors';
import type { Factor } from '../exact/factors';
import type { Named, ReadNode, Scope } from '../expressions/compile';
import { type CompiledExpression, compileNode } from '../expressions/compileNode';
import { copiedStates } from '../expressions/copiedStates';
import { NOTHING_OUTSIDE, readNode, variableScope } from '../expressions/variableScope';
import { inWords } from '../expressions/variableTable';
import { Refusal } from '../work/refusal';
import { type Axis, axisOf } from './bins';
import { cutFormulas, EXPECTED_BINS, isTruth, isWhole } from './chains';
import { type Given, givenStep } from './given';
import { movingLaws } from './movingLaws';
import { readsNumbers, sharedNumbers } from './sharedNumbers';
import { wordsOf } from './sharedTerms';
import { isRanged, type Turns, turnsOf } from './turns';
import { axisName, inAxes, writtenOut, writtenValue } from './writtenOut';

/** How one axis follows from others; parents before children. */
export type Step =
  /** A table that stays as it is. */
  { kind: 'table'; factor: Factor } | Given | ExpressionStep;

export interface ExpressionStep {
  kind: 'expression';
  /** The axis that it gives. With `value` the table holds how likely that value is instead, and has no such axis. */
  child: number;
  value?: number;
  node: ReadNode;
  /** The model's node for which it is calculated. */
  of: ModelNode;
  /** Axes whose states choose among the expressions, the first changing slowest; then all others that are read. */
  partitions: number[];
  others: number[];
  expressions: CompiledExpression[];
  /** By expression: where it turns to something else. */
  turns: Turns[];
  /** Further findings on laws of the same axes: only together do they tell where a value lies that they disagree on. */
  beside?: ExpressionStep[];
}

export type Range = Extract<SoftFinding, { kind: 'ranges' }>['ranges'][number];

/** A group as axes and steps. Axes of variables come first, at their positions; helpers follow. */
export interface Plan {
  axes: Axis[];
  steps: Step[];
  /** Numeric variables whose value is known: they need no bins. */
  values: Map<number, number>;
  /** Findings on variables with states. */
  observed: Map<number, number>;
  fixed: Map<number, number>;
  likelihoods: Map<number, Float64Array>;
  /** Ranges of numeric variables that findings name. */
  ranges: Map<number, Range[][]>;
  /** The same for those of whose states, as variables of their own, something was found. */
  sought: Map<number, Range[][]>;
  /** Findings that contradict one another on the same variable. */
  impossible: boolean;
  /** Formulas read what values are made of in their place. */
  isWritten: boolean;
}

/**
 * How formulas read what values have in common. `apart`: what one reads in several places stays out of its steps, which is right
 * but takes steps of its own; `statesApart`: only where it gives a state, which may hang on a tie; `inSteps`: all formulas
 * share their steps; `plain`: nothing is written out.
 */
export type Writing = 'apart' | 'statesApart' | 'inSteps' | 'plain';

const TRUTH = { labels: ['False', 'True'], trueState: 1 };

export function planOf(task: GroupTask, writing: Writing): Plan {
  const { group, setting, feeds } = task;
  const plan: Plan = {
    axes: group.variables.map((variable) => {
      const { node, index } = variable;
      return axisOf(node.name, node, isCount(variable) && !feeds.has(index) ? true : undefined);
    }),
    steps: [],
    values: new Map(),
    observed: new Map(),
    fixed: new Map(),
    likelihoods: new Map(),
    ranges: new Map(),
    sought: new Map(),
    impossible: false,
    isWritten: false,
  };
  const moving = writing === 'plain' ? new Set<number>() : movingLaws(task);
  const known: Known = {
    written: new Map(),
    numbers: new Map(),
    made: new Map(),
    sources: sourcesReader(plan),
    isSure: surenessReader(plan),
    moving,
    isWritten: moving.size > 0,
    writing,
  };
  const shared = sharedNumbers(task);
  for (const variable of group.variables) {
    const { index } = variable;
    const set = variable.as.map((node) => setting.interventions.get(nodeKey(node))).find((each) => each);
    if (set?.kind === 'value') {
      plan.values.set(index, set.value);
      continue;
    }
    if (set) plan.fixed.set(index, set.state);
    else addFindings(plan, variable, setting.findings);
    if (variable.copies) addSought(plan, variable);
    const feed = feeds.get(index);
    if (feed) addFeed(plan, variable, feed);
    else addSteps(plan, task, variable, known);
    if (shared.has(index) && !plan.values.has(index)) addNumber(plan, variable, known);
  }
  plan.isWritten = known.isWritten;
  joinFindings(plan);
  return plan;
}

/** The values of a Continuous node are whole numbers as well where it has the law of a count. */
function isCount({ node: { states, table }, copies }: Variable): boolean {
  if (states || copies || table.kind !== 'expressions') return false;
  return table.expressions.every((each) => each.kind === 'law' && each.law.kind === 'discrete');
}

function joinFindings(plan: Plan) {
  const first = new Map<string, ExpressionStep>();
  plan.steps = plan.steps.filter((step) => {
    if (step.kind !== 'expression' || step.value === undefined || step.partitions.length) return true;
    if (step.expressions[0].kind !== 'law') return true;
    const key = [...step.others].sort((a, b) => a - b).join();
    const other = first.get(key);
    if (other) other.beside = [...(other.beside ?? []), step];
    else first.set(key, step);
    return !other;
  });
}

function addFindings(plan: Plan, { index, as, node }: Variable, findings: ReadonlyMap<string, Finding>) {
  for (const each of as) {
    const finding = findings.get(nodeKey(each));
    switch (finding?.kind) {
      case 'value': {
        const value = node.type === 'IntegerInterval' ? Math.round(finding.value) : finding.value;
        if ((plan.values.get(index) ?? value) !== value || value !== finding.value) plan.impossible = true;
        plan.values.set(index, value);
        break;
      }
      case 'state':
        if ((plan.observed.get(index) ?? finding.state) !== finding.state) plan.impossible = true;
        plan.observed.set(index, finding.state);
        break;
      case 'likelihood': {
        const before = plan.likelihoods.get(index);
        plan.likelihoods.set(
          index,
          finding.weights.map((weight, i) => weight * (before?.[i] ?? 1)),
        );
        break;
      }
      case 'ranges': {
        const ranges = plan.axes[index].whole ? finding.ranges : withWidth(finding.ranges, node);
        plan.ranges.set(index, [...(plan.ranges.get(index) ?? []), ranges]);
      }
    }
  }
}

/** Between two values as close as this part of their distance, a density is the same. */
const NEARLY_ONE = 1e-6;

/** Where single values were found, their densities decide. One at which a state begins belongs to it alone. */
function withWidth(ranges: Range[], { edges, ends }: Pick<ModelNode, 'edges' | 'ends'>): Range[] {
  if (ranges.some(({ lower, upper }) => lower < upper || !Number.isFinite(lower))) return ranges;
  const values = ranges.map(({ lower }) => lower);
  const distance = Math.max(...values) - Math.min(...values) || Math.abs(values[0]) || 1;
  const width = NEARLY_ONE * distance;
  return ranges.map(({ lower: value, weight }) => {
    const part = edges?.some((edge) => edge <= value && value < edge + width / 2)
      ? 0
      : value === ends?.[1]
        ? 1
        : 0.5;
    const lower = value - part * width;
    return { lower, upper: lower + width, weight: weight / width };
  });
}

function addSought({ observed, likelihoods, sought }: Plan, { index, parents: [number], node }: Variable) {
  const { lower, upper } = node.states ?? {};
  const state = observed.get(index);
  const weights = likelihoods.get(index);
  if (!lower || (state === undefined && !weights)) return;
  const ranges = Array.from(lower, (from, i) => {
    return { lower: from, upper: upper![i], weight: weights?.[i] ?? Number(i === state) };
  });
  sought.set(number, [...(sought.get(number) ?? []), ranges]);
}

function addFeed({ steps, values }: Plan, { index, node }: Variable, feed: Feed) {
  const { marginal } = feed;
  const known = values.get(index);
  if (marginal.kind === 'states') {
    const table = Float64Array.from(marginal.shares);
    steps.push({ kind: 'table', factor: { variables: [index], table, child: index } });
  } else if (marginal.kind === 'value' && known === undefined) values.set(index, marginal.value);
  else steps.push(givenStep(index, feed, node.type === 'IntegerInterval', known));
}

/** What readers may ask of variables that stand before them. */
interface Known {
  /** Calculated values, as formulas may write them out. */
  written: Map<number, readonly Formula[]>;
  /** The axis of the number in a variable's range, where all its readers share it. */
  numbers: Map<number, number>;
  /** Steps that formulas have in common, by what they say. */
  made: Map<string, number>;
  /** The numbers that an axis is made of. */
  sources(axis: number): ReadonlySet<number>;
  isSure(axis: number): boolean;
  /** Variables that are told as a place and their own chance around it. */
  moving: ReadonlySet<number>;
  writing: Writing;
  isWritten: boolean;
}

function sourcesReader({ axes, steps }: Plan) {
  const known = new Map<number, ReadonlySet<number>>();
  const sourcesOf = (axis: number): ReadonlySet<number> => {
    const before = known.get(axis);
    if (before) return before;
    // A state that several values hang on is the same for all of them; of a number its bins forget a part.
    const isNumber = axes[axis].free || isRanged(axes[axis]);
    const found = new Set(isNumber ? [axis] : []);
    const step = isNumber && steps.find((each) => each.kind === 'expression' && each.child === axis);
    if (step && step.kind === 'expression')
      for (const read of [...step.partitions, ...step.others])
        for (const source of sourcesOf(read)) found.add(source);
    known.set(axis, found);
    return found;
  };
  return sourcesOf;
}

/** Whether an axis always has a value, as no formula above it may lack one. */
function surenessReader({ steps }: Plan) {
  const known = new Map<number, boolean>();
  const isSure = (axis: number): boolean => {
    const before = known.get(axis);
    if (before !== undefined) return before;
    const step = steps.find((each) => each.kind === 'expression' && each.child === axis);
    const found =
      step?.kind !== 'expression' ||
      (!step.turns.some(({ mayLack }) => mayLack) && [...step.partitions, ...step.others].every(isSure));
    known.set(axis, found);
    return found;
  };
  return isSure;
}

function addNumber({ axes, steps }: Plan, { index, node }: Variable, { numbers }: Known) {
  const type = node.type === 'IntegerInterval' ? node.type : 'ContinuousInterval';
  const own: ReadNode = { id: node.id, type };
  const child = axes.push(axisOf(`${node.name} (number)`, own)) - 1;
  const named = (): Named => ({ kind: 'column', position: index, node: readNode(node) });
  const scope: Scope = { figure: () => Number.NaN, parents: [], named };
  steps.push(stepOf({ child, node: own, of: node, partitions: [] }, [COPY], { scope, parentNames: [] }));
  numbers.set(index, child);
}

function addSteps(plan: Plan, { group, setting }: GroupTask, variable: Variable, known: Known) {
  const { index, node, parents } = variable;
  const { axes, steps, values } = plan;
  const nodeAt = (axis: number) => group.variables[axis].node;
  const { table } = node;
  if (variable.copies && node.states && nodeAt(parents[0]).states) {
    const cells = copiedStates(nodeAt(parents[0]), node);
    steps.push({ kind: 'table', factor: { variables: [parents[0], index], table: cells, child: index } });
    return;
  }
  if (!variable.copies && table.kind === 'grid') {
    if (!node.states)
      throw new Refusal(`The node “${node.name}” cannot be calculated: it has a table but no states.`);
    const own = parents.slice(0, node.parents.length).filter((parent) => nodeAt(parent).states);
    steps.push({
      kind: 'table',
      factor: withoutRepeats({ variables: [...own, index], table: table.cells, child: index }, group),
    });
    return;
  }

  const { written, numbers, made, moving, writing } = known;
  const takesNumbers = readsNumbers(group, variable);
  const inner = variableScope(group, variable, setting, NOTHING_OUTSIDE);
  const moved = (named: Named): Named => {
    if (named.kind === 'constant') return named;
    const axis = parents[named.position];
    const value = values.get(axis);
    if (value !== undefined) return { kind: 'constant', value };
    return { ...named, position: (takesNumbers && numbers.get(axis)) || axis };
  };
  /** Helpers that hold a state of this very node. */
  const choices = new Set<number>();
  const scope: Scope = {
    figure: inner.figure,
    parents: inner.parents.map(moved),
    named(name) {
      if (name === COPIED) return moved({ kind: 'column', position: 0 });
      if (name.startsWith('#')) {
        const position = Number(name.slice(1));
        const [ranged = position] = [...numbers].find(([, axis]) => axis === position) ?? [];
        const of = choices.has(position) ? node : group.variables[ranged]?.node;
        return { kind: 'column', position, node: of && readNode(of) };
      }
      const named = inner.named(name);
      return named && moved(named);
    },
  };
  const axesOf = columnsReader(scope);
  const positionsOf = columnsReader(inner);
  const parentNames = node.parents.flatMap((_, position) => {
    return [...variable.names].find(([, at]) => at === position)?.[0] ?? [];
  });

  const names = { scope, parentNames };
  const placeAndChance = (expression: NodeExpression): NodeExpression => {
    const [place, ...others] = formulasOf(expression);
    const { at } = place;
    const parameters: Formula[] = [{ kind: 'number', value: 0, at }, ...others];
    const own: ReadNode = { id: node.id, type: node.type };
    const child = axes.push(axisOf(`${node.name} (chance)`, own)) - 1;
    const chance = withFormulas(expression, () => parameters.shift()!);
    steps.push(stepOf({ child, node: own, of: node, partitions: [] }, [chance], names));
    const right: Formula = { kind: 'name', name: axisName(child), at };
    return { kind: 'value', formula: { kind: 'binary', operator: '+', left: place, right, at } };
  };

  inWords(node, () => {
    const given = variable.copies || table.kind !== 'expressions' ? [COPY] : table.expressions;
    const expressions = moving.has(index) ? [placeAndChance(given[0])] : given;
    const partitions =
      variable.copies || table.kind !== 'expressions' ? [] : table.partitions.map((at) => parents[at]);
    const read = new Set([
      ...partitions,
      ...expressions.flatMap(formulasOf).flatMap((formula) => [...axesOf(formula)]),
    ]);
    const ownRead = expressions.flatMap(formulasOf).flatMap((formula) => [...positionsOf(formula)]);
    const plain = ownRead.every((position) => nodeAt(parents[position]).states);
    if (node.states && !variable.copies && plain && cellsOf(axes, read) <= MOST_STATE_COLUMNS) {
      // Reads states alone: its table is the one that the other engine has.
      const factors = expressionFactors(group, variable, setting, (count) => {
        const states = { labels: Array.from({ length: count }, (_, state) => String(state)) };
        return axes.push(axisOf(`${node.name} (step)`, { type: 'Labelled', states })) - 1;
      });
      for (const factor of factors) steps.push({ kind: 'table', factor: withoutRepeats(factor, group) });
      return;
    }
    const isWholeName = (name: string) => {
      const named = scope.named(name);
      return named?.kind === 'column' ? axes[named.position].whole : Number.isInteger(named?.value);
    };
    const sizeOf = (axis: number) => (axes[axis].free ? EXPECTED_BINS : axes[axis].size);
    const spelled = expressions.map((each) => formulasOf(each).map((formula) => inAxes(formula, scope)));
    const [first] = expressions;
    const isRounded =
      node.type === 'IntegerInterval' && !spelled.flat().every((each) => isWhole(each, isWholeName));
    // Which number of a range a value was made of, the value alone knows.
    const isKnown = [...axesOf(spelled[0][0])].every((axis) => !isRanged(axes[axis]));
    if (isKnown && !node.states && !partitions.length && first.kind === 'value') {
      const [[value]] = spelled;
      const { at } = value;
      // Nodes take halves up, the formula round(x) away from 0.
      const half: Formula = {
        kind: 'binary',
        operator: '+',
        left: value,
        right: { kind: 'number', value: 0.5, at },
        at,
      };
      const rounded: Formula = { kind: 'call', name: 'floor', args: [half], at };
      written.set(index, writtenValue(isRounded ? rounded : value, written));
    }
    const keepsRepeated = writing === 'apart' || (writing === 'statesApart' && !!node.states);
    const isSpread = (axis: number) => {
      const step = steps.find((each) => each.kind === 'expression' && each.child === axis);
      const isLaw = step?.kind === 'expression' && step.expressions.every(({ kind }) => kind === 'law');
      return isLaw && axes[axis].free && !axes[axis].whole;
    };
    const sources = { sizeOf, sourcesOf: known.sources, isSure: known.isSure, isSpread, keepsRepeated };
    const out = writing === 'plain' ? spelled : writtenOut(spelled, written, sources);
    if (out !== spelled) known.isWritten = true;
    const cutter = {
      axesOf,
      sizeOf,
      keepsRepeated,
      add(part: Formula): Formula {
        const words = wordsOf(inAxes(part, scope));
        const before = made.get(words);
        if (before !== undefined) return { kind: 'name', name: axisName(before), at: part.at };
        const truth = isTruth(part);
        const own: ReadNode = truth
          ? { id: node.id, type: 'Boolean', states: TRUTH }
          : { id: node.id, type: isWhole(part, isWholeName) ? 'IntegerInterval' : 'ContinuousInterval' };
        const child = axes.push(axisOf(`${node.name} (step)`, own)) - 1;
        const expression: NodeExpression = { kind: truth ? 'state' : 'value', formula: part };
        steps.push(stepOf({ child, node: own, of: node, partitions: [] }, [expression], names));
        made.set(words, child);
        return { kind: 'name', name: axisName(child), at: part.at };
      },
    };
    const cut = expressions.map((expression, i) => {
      const formulas = cutFormulas(out === spelled ? formulasOf(expression) : out[i], cutter, parentNames);
      let next = 0;
      return withFormulas(expression, () => formulas[next++]);
    });
    const last = { child: index, node: readNode(node), of: node, value: values.get(index) };
    const step = stepOf({ ...last, partitions }, cut, names);
    const columns = cellsOf(axes, [...partitions, ...step.others]);
    if (expressions.length === 1 || columns <= MOST_PARTED_COLUMNS) {
      steps.push(step);
      return;
    }
    // Each expression gets a variable of its own; then one after another takes the place of those before it.
    const own = readNode(node);
    const results = cut.map((each) => {
      const child = axes.push(axisOf(`${node.name} (step)`, node)) - 1;
      choices.add(child);
      steps.push(stepOf({ child, node: own, of: node, partitions: [] }, [each], names));
      return child;
    });
    const kind = node.states && !node.states.lower ? 'state' : 'value';
    const take = (axis: number): NodeExpression => {
      return { kind, formula: { kind: 'name', name: axisName(axis), at: 0 } };
    };
    results.slice(1).reduce((before, result, i) => {
      const end = i === results.length - 2;
      const child = end ? index : axes.push(axisOf(`${node.name} (step)`, node)) - 1;
      choices.add(child);
      const taken = results.map((_, k) => take(k === i + 1 ? result : before));
      const value = end ? last.value : undefined;
      steps.push(stepOf({ ...last, value, child, partitions }, taken, names));
      return child;
    }, results[0]);
  });
}

/** The columns that a formula reads, by their positions in the scope. */
function columnsReader(scope: Scope) {
  const known = new WeakMap<Formula, ReadonlySet<number>>();
  const read = (formula: Formula): ReadonlySet<number> => {
    const before = known.get(formula);
    if (before) return before;
    const found = new Set<number>();
    const add = (named?: Named) => named?.kind === 'column' && found.add(named.position);
    if (formula.kind === 'name') add(scope.named(formula.name));
    if (formula.kind === 'call' && formula.name.endsWith('Parents')) scope.parents.forEach(add);
    for (const part of partsOf(formula)) for (const position of read(part)) found.add(position);
    known.set(formula, found);
    return found;
  };
  return read;
}

/** The name by which a variable that takes the value of another node reads it. */
const COPIED = '#copied';
const COPY: NodeExpression = { kind: 'value', formula: { kind: 'name', name: COPIED, at: 0 } };
const MOST_STATE_COLUMNS = 1_000_000;
/** Columns of a table whose expression depends on the state of some parents. */
const MOST_PARTED_COLUMNS = 16 * EXPECTED_BINS ** 2;

function cellsOf(axes: readonly Axis[], read: Iterable<number>) {
  return [...new Set(read)].reduce(
    (product, axis) => product * (axes[axis].free ? EXPECTED_BINS : axes[axis].size),
    1,
  );
}

/** Cells of a table of more than three numeric axes, at most. */
export const MOST_CELLS = 1_000_000;
/** Uncertain values with so many bins each must fit into a table, else an answer would be worth nothing. */
const FEWEST_BINS = 8;

export function cellsWithFewestBins(
  { partitions, others, child }: ExpressionStep,
  axes: readonly Axis[],
): number {
  return [...partitions, ...others, child].reduce(
    (product, axis) => product * (axes[axis].free ? FEWEST_BINS : axes[axis].size),
    1,
  );
}

export function tooManyInputs({ of }: ExpressionStep): string {
  return `“${of.name}” has too many uncertain inputs for dynamic discretisation: use the particle engine.`;
}

function stepOf(
  parts: Omit<ExpressionStep, 'kind' | 'others' | 'expressions' | 'turns'>,
  given: readonly NodeExpression[],
  { scope, parentNames }: { scope: Scope; parentNames: readonly string[] },
): ExpressionStep {
  const expressions = given.map((expression) => compileNode(expression, parts.node, scope));
  const read = new Set(expressions.flatMap(({ program }) => program.inputs.map(({ position }) => position)));
  const plain: ReadNode = { id: parts.node.id, type: 'ContinuousInterval' };
  const compile = (formula: Formula) => compileNode({ kind: 'value', formula }, plain, scope);
  return {
    kind: 'expression',
    ...parts,
    expressions,
    turns: given.map((expression) => turnsOf(expression, parentNames, compile)),
    others: [...read].filter((axis) => !parts.partitions.includes(axis)),
  };
}
