import type { GroupTask, SolverContext } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import type { Factor } from '../exact/factors';
import { Refusal } from '../work/refusal';
import type { Solved } from './answer';
import { bodyOf, momentsOf } from './binMoments';
import { type Axis, addBin, addValueless, finiteBins, MOST_CUTS, setBins } from './bins';
import {
  cellsWithFewestBins,
  type ExpressionStep,
  MOST_CELLS,
  type Plan,
  type Range,
  type Step,
  tooManyInputs,
} from './discretisePlan';
import { tailBy } from './endless';
import { firstBins, type Outline, reachOf, type Stretch, widthOf } from './firstBins';
import { type Given, givenLikelihood, givenOutline, givenShares } from './given';
import { outlineOfStep } from './outline';
import { NOTHING, type RefineOptions } from './refine';
import { run } from './rows';
import type { StepTable, TableOptions } from './stepContext';
import { tableOfStep, waysAcross } from './tableOfStep';
import { cutAtTurns, cutAtWindow, passCutsOn, type TurnsOnAxes, turnsOnAxes } from './turns';

/** What lies inside of bins may be a smaller part of a formula's spread than of a state. */
const STEEP = 3;
/** Cells of a table of at most three numeric axes. */
const MOST_CELLS_CUT = 4_000_000;
/** A smaller share without a value is one of rounding. */
export const UNTOLD = 1e-7;

/** An outer bin to which findings give such a share may stand for what lies beyond. */
const PRESSED = 1e-3;

/** So much of the spread a value found counts for at least: one near 0 is no reason for a window that nothing meets. */
const LEAST_SIZE = 0.1;

/** The tables of all steps, made anew only where bins have changed. */
export class StepTables {
  factors: (Factor | undefined)[];
  /** By step: the logarithms of how likely the finding on it is, over what it reads. */
  findings: (Factor | undefined)[];
  private readonly blurs: StepTable['blur'][];
  private readonly unclear: StepTable['unclear'][];
  private stamps: string[];
  private readonly turns: TurnsOnAxes;
  private readonly options: TableOptions;
  /** By axis: the state that is found or set. However rare it is, readers need their bins where it takes them. */
  private readonly known: ReadonlyMap<number, number>;

  constructor(
    private readonly task: GroupTask,
    readonly plan: Plan,
    { stop }: SolverContext,
  ) {
    const { steps, axes } = plan;
    this.turns = turnsOnAxes(steps.filter(isExpression), axes);
    for (const axis of this.turns.keys()) if (!axes[axis].free) cutAtTurns(axis, this.turns, axes);
    this.factors = steps.map(() => undefined);
    this.findings = steps.map(() => undefined);
    this.stamps = steps.map(() => '');
    this.blurs = steps.map(() => new Map());
    this.unclear = steps.map(() => new Map());
    const laws = new Map(
      steps.flatMap((step) => {
        const law = step.kind === 'expression' && step.value === undefined && step.expressions[0];
        return law && law.kind === 'law' && !step.partitions.length ? [[step.child, law] as const] : [];
      }),
    );
    const { sampleSizeRanked } = task.group.model.settings;
    this.options = { ofStates: sampleSizeRanked, tolerance: 0, stop, lawOf: (axis) => laws.get(axis) };
    this.known = new Map([...plan.observed, ...plan.fixed]);
    for (const [axis, state] of this.known) plan.axes[axis].shares.fill(0)[state] = 1;
  }

  update() {
    const first = !this.factors.some((factor) => factor);
    this.updateTables();
    const { steps, axes } = this.plan;
    if (!first) return;
    const calculated = steps.filter(isExpression);
    const found = calculated.filter((step) => this.toleranceOf(step) && !axes[step.child].whole);
    const isCut = found.filter((step) => cutAtWindow(step, this.toleranceOf(step), axes)).length > 0;
    if (passCutsOn(calculated, axes) || isCut) this.updateTables();
  }

  private updateTables() {
    const { steps, axes } = this.plan;
    steps.forEach((step, i) => {
      if (step.kind === 'table') {
        const stamp = step.factor.variables.map((axis) => axes[axis].valueless).join();
        if (stamp === this.stamps[i]) return;
        const isSet = this.plan.fixed.has(step.factor.child!);
        this.factors[i] = isSet ? step.factor : withValueless(step.factor, axes);
        this.stamps[i] = step.factor.variables.map((axis) => axes[axis].valueless).join();
        this.passOn(this.factors[i]!);
        return;
      }
      const { child, value } = step;
      if (!this.stamps[i]) axes[child].tail = step.kind === 'given' ? step.tail : tailBy(step, axes);
      if (value === undefined && !axes[child].lower && axes[child].free) this.begin(step);
      const read = step.kind === 'expression' ? [...step.partitions, ...step.others] : [];
      const stampNow = () => [...read, child].map((axis) => axes[axis].version).join();
      if (stampNow() === this.stamps[i]) return;
      const table = step.kind === 'given' ? this.givenTable(step) : this.expressionTable(step, i);
      this.stamps[i] = stampNow();
      if (value !== undefined) {
        this.findings[i] = { variables: read, table };
        return;
      }
      this.factors[i] = { variables: [...read, child], table, child };
      this.passOn(this.factors[i]!);
    });
  }

  private givenTable(step: Given) {
    return step.value === undefined
      ? givenShares(step, this.plan.axes[step.child])
      : Float64Array.of(givenLikelihood(step));
  }

  private expressionTable(step: ExpressionStep, place: number) {
    const { axes } = this.plan;
    const child = axes[step.child];
    const options = { ...this.options, tolerance: this.toleranceOf(step) };
    let made = tableOfStep(step, axes, options);
    const isSet = this.plan.fixed.has(step.child);
    if (step.value === undefined && !isSet && !child.valueless && made.missing > UNTOLD) {
      addValueless(child);
      made = tableOfStep(step, axes, options);
    }
    const { cells, blur, unclear, tail } = made;
    this.blurs[place] = blur;
    this.unclear[place] = unclear;
    child.tail = Math.min(child.tail, tail);
    return cells;
  }

  /** What hangs on where inside of each bin of an axis a value lies. */
  hiddenIn(index: number, { marginals }: Pick<Solved, 'marginals'>): Pick<RefineOptions, 'blur' | 'unclear'> {
    const { steps, axes } = this.plan;
    const readers = this.factors.filter(
      (factor) => factor?.variables.includes(index) && factor.child !== index,
    ).length;
    // Nothing is lost where one child alone reads the axis, by itself, and no finding comes back from it.
    const blur =
      readers > 1 || this.hasFindings || this.isReadWithRelated(index)
        ? this.blurs.flatMap((each) => each.get(index) ?? [])
        : [];
    const unclear = this.unclear.flatMap((each) => each.get(index) ?? []);
    const { axis, shares } = bodyOf(axes[index], marginals[index]);
    const told = axes.with(index, axis);
    for (const step of steps) {
      if (step.kind !== 'expression' || step.value !== undefined || !axes[step.child].free) continue;
      if (!step.others.includes(index) || !marginals[step.child]?.length) continue;
      const { variance } = momentsOf(axes[step.child], marginals[step.child]);
      if (!(variance > 0)) continue;
      const inside = waysAcross(step, told, index).map((way) => way / (12 * variance));
      // A difference of values that rise and fall together is small beside either.
      if (step.others.some((other) => other !== index && this.related(index, other)))
        blur.push(inside.map((share) => 2 * share));
      // The spread of a steep formula may come from a single bin.
      unclear.push(inside.map((share, i) => (shares[i] > NOTHING ? STEEP * shares[i] * share : 0)));
    }
    return { blur: greatestOf(blur), unclear: greatestOf(unclear) };
  }

  private get hasFindings(): boolean {
    const { observed, likelihoods, ranges } = this.plan;
    return this.findings.some((finding) => finding) || observed.size + likelihoods.size + ranges.size > 0;
  }

  private readonly withRelated = new Map<number, boolean>();

  /** Whether another reads the axis together with one that goes with it. */
  private isReadWithRelated(index: number): boolean {
    const known = this.withRelated.get(index);
    if (known !== undefined) return known;
    const found = this.plan.steps.some(
      (step) =>
        step.kind === 'expression' &&
        step.others.includes(index) &&
        step.others.some((other) => other !== index && this.related(index, other)),
    );
    this.withRelated.set(index, found);
    return found;
  }

  /** Whether two axes have a common source. */
  private related(a: number, b: number) {
    return [...this.sourcesOf(a)].some((source) => this.sourcesOf(b).has(source));
  }

  private readonly sources = new Map<number, ReadonlySet<number>>();

  private sourcesOf(axis: number): ReadonlySet<number> {
    const known = this.sources.get(axis);
    if (known) return known;
    const found = new Set([axis]);
    for (const each of found) {
      const factor = this.factors.find((other) => other?.child === each);
      for (const parent of factor?.variables ?? []) found.add(parent);
    }
    this.sources.set(axis, found);
    return found;
  }

  /** How many bins an axis may have in the tables that hold it. */
  mostBins(axis: number): number {
    let most = Infinity;
    for (const factor of this.factors) {
      if (!factor?.variables.includes(axis)) continue;
      const free = factor.variables.filter((each) => this.plan.axes[each].free).length;
      const room = ((free > 3 ? MOST_CELLS : MOST_CELLS_CUT) / factor.table.length) ** (1 / free);
      most = Math.min(most, Math.floor(this.plan.axes[axis].size * room));
    }
    return most;
  }

  private get tolerance() {
    const { model, group } = this.task.group;
    return model.networks[group.networks[0]].settings.tolerance / 100;
  }

  private readonly tolerances = new Map<ExpressionStep, number>();

  /** Half the width of the window for the value found of a formula: per cent of its size or of its spread, if that is less. */
  private toleranceOf(step: ExpressionStep): number {
    if (step.value === undefined || !step.expressions.some(({ kind }) => kind === 'value')) return 0;
    const known = this.tolerances.get(step);
    if (known !== undefined) return known;
    const [all] = outlineOfStep(step, this.plan.axes, this.options)?.stretches ?? [];
    const spread = all ? widthOf(all) / 5 : 0;
    const size = Math.min(spread, Math.max(LEAST_SIZE * spread, Math.abs(step.value)));
    const tolerance = this.tolerance * (size || Math.abs(step.value) || 1);
    this.tolerances.set(step, tolerance);
    return tolerance;
  }

  private begin(step: Exclude<Step, { kind: 'table' }>) {
    const { axes } = this.plan;
    const axis = axes[step.child];
    axis.gaps = gapsBetween(this.task.group.variables[step.child], axis);
    const cuts = [...new Set([...this.cutsOf(step), ...axis.gaps.flat()])];
    axis.cuts = cuts;
    this.limits.set(step.child, cuts);
    if (step.kind === 'expression' && cellsWithFewestBins(step, axes) > MOST_CELLS)
      throw new Refusal(tooManyInputs(step));
    const outline =
      step.kind === 'given' ? givenOutline(step, axis.whole) : outlineOfStep(step, axes, this.options);
    if (outline) {
      if (step.kind === 'expression') outline.stretches.push(...this.stretchesFound(step, outline));
      // Bins that reach to where no value is would only take time.
      const [least, greatest] = reachOf(outline);
      axis.cuts = cuts.filter((cut) => cut >= least && cut <= greatest);
      firstBins(axis, outline);
      cutAtTurns(step.child, this.turns, axes);
    } else {
      axis.valueless = true;
      setBins(axis, new Float64Array(), new Float64Array());
    }
    if (step.kind === 'expression') thinOut(step, axes);
  }

  /** Where the bins of an axis must end: at the ends of ranges that were found, and of the states that its readers know. */
  private cutsOf(step: Exclude<Step, { kind: 'table' }>): number[] {
    const { axes, ranges } = this.plan;
    const { whole } = axes[step.child];
    const { node, copies } = this.task.group.variables[step.child] ?? {};
    const ends = (ranges.get(step.child) ?? []).flat().flatMap(({ lower, upper }) => {
      return whole ? [Math.ceil(lower) - 0.5, Math.floor(upper) + 0.5] : [lower, upper];
    });
    const passed = step.kind === 'expression' ? this.limitsBy(step) : [];
    ends.push(...(whole ? passed.flatMap((x) => [Math.round(x) - 0.5, Math.round(x) + 0.5]) : passed));
    // A bin across the end of a state would give it a share of what lies beside it. Many states are hardly wider than bins,
    // but the shares of those that others pass are known, and of those that hang on states alone.
    const edges = node?.edges ?? [];
    const isKnown =
      copies ||
      step.kind === 'given' ||
      [...step.partitions, ...step.others].every((read) => !axes[read].free);
    if (isKnown || edges.length <= MOST_CUTS)
      // Where a state begins that the last one began with, that one is a number alone.
      ends.push(
        ...edges.map((edge, i) =>
          whole ? (edge === edges[i - 1] ? Math.floor(edge) + 0.5 : Math.ceil(edge) - 0.5) : edge,
        ),
      );
    return [...new Set(ends.filter(Number.isFinite))];
  }

  /** Where the values lie that were found, if that is where hardly any are. */
  private stretchesFound(step: ExpressionStep, { stretches: [all] }: Outline): Stretch[] {
    const { axes, ranges, sought } = this.plan;
    const axis = axes[step.child];
    if (!all) return [];
    const isNear = ({ lower, upper }: Range) => lower < all[all.length - 2] && upper > all[1];
    return [...(ranges.get(step.child) ?? []), ...(sought.get(step.child) ?? [])].flatMap((found) => {
      const possible = found.filter(({ weight }) => weight > 0);
      if (possible.some(isNear)) return [];
      axis.far = true;
      return possible.flatMap((range) => {
        return outlineOfStep(step, axes, this.options, range)?.stretches.slice(0, 1) ?? [];
      });
    });
  }

  /**
   * Adds a bin where findings press values against the outer one, as far as there are any beyond it. Without `marginals`,
   * as nothing is possible so far: on both sides.
   */
  reachOut(index: number, marginals: readonly Float64Array[] = []): boolean {
    const { axes, steps } = this.plan;
    const axis = axes[index];
    const finite = finiteBins(axis);
    const outer = [finite[0], finite[finite.length - 1]];
    const own = marginals[index];
    const isPressed = (bin: number) => !own || (this.hasFindings && own[bin] > PRESSED);
    const step = outer.some(isPressed) && steps.find((each) => each.kind !== 'table' && each.child === index);
    if (!step || !isExpression(step)) return false;
    const known = axes.map((each, i) =>
      marginals[i]?.length === each.size ? { ...each, shares: marginals[i] } : each,
    );
    const isLaw = step.expressions.every(({ kind }) => kind === 'law');
    const [from, to] = [axis.lower![outer[0]], axis.upper![outer[1]]];
    const rounding = 1e-9 * (to - from);
    const added = outer.flatMap((bin, side): [number, number][] => {
      if (!isPressed(bin)) return [];
      const beyond = side ? { lower: to, upper: Infinity } : { lower: -Infinity, upper: from };
      const outline = outlineOfStep(step, known, this.options, isLaw ? beyond : undefined);
      const end = outline && reachOf(outline)[side];
      if (end === undefined || !((side ? end - to : from - end) > rounding)) return [];
      return [side ? [to, end] : [end, from]];
    });
    for (const ends of added) addBin(axis, ends);
    if (added.length) axis.far = true;
    return added.length > 0;
  }

  /** By axis: where ranges that were found end. */
  private readonly limits = new Map<number, number[]>();

  /** Where they end for a formula of one value. */
  private limitsBy({ expressions }: ExpressionStep): number[] {
    return expressions.flatMap((compiled) => {
      const [input, ...others] = compiled.program.inputs;
      const limits = input && !others.length ? this.limits.get(input.position) : undefined;
      if (compiled.kind !== 'value' || !limits?.length) return [];
      const inputs: Float64Array[] = [];
      inputs[input.position] = Float64Array.from(limits);
      return [...run(compiled, { inputs, count: limits.length })[0]];
    });
  }

  /** The shares of the child before any finding, as if its parents were independent. */
  private passOn({ variables, table, child }: Factor) {
    if (child === undefined || this.known.has(child)) return;
    const { axes } = this.plan;
    const at = variables.indexOf(child);
    if (at !== variables.length - 1) return;
    const { shares, size } = axes[child];
    let columns = Float64Array.of(1);
    for (const axis of variables.slice(0, -1)) {
      const own = axes[axis].shares;
      const next = new Float64Array(columns.length * own.length);
      for (let i = 0, cell = 0; i < columns.length; i++)
        for (let k = 0; k < own.length; k++) next[cell++] = columns[i] * own[k];
      columns = next;
    }
    shares.fill(0);
    for (let column = 0, cell = 0; column < columns.length; column++) {
      const weight = columns[column];
      for (let i = 0; i < size; i++) shares[i] += weight * table[cell++];
    }
  }
}

/** Whoever reads what has no value has none. */
function withValueless(factor: Factor, axes: readonly Axis[]): Factor {
  const { variables, table, child } = factor;
  if (!variables.some((axis) => axes[axis].valueless)) return factor;
  if (!axes[child!].valueless) addValueless(axes[child!]);
  const sizes = variables.map((axis) => axes[axis].size);
  const cells = new Float64Array(sizes.reduce((product, size) => product * size, 1));
  const states = sizes.map(() => 0);
  const isLast = (axis: number, i: number) => axes[axis].valueless && states[i] === sizes[i] - 1;
  let next = 0;
  for (let cell = 0; cell < cells.length; cell++) {
    const without = variables.filter(isLast);
    if (!without.length) cells[cell] = table[next++];
    else if (without.length > 1 && without.includes(child!)) cells[cell] = 1;
    for (let i = states.length - 1; i >= 0 && ++states[i] === sizes[i]; i--) states[i] = 0;
  }
  return { variables, table: cells, child };
}

/** Where none of the states lies that a number's node has, in ends of bins. */
function gapsBetween(variable: Variable | undefined, { whole }: Axis): Axis['gaps'] {
  const { lower, upper } = variable?.as.find(({ states }) => states)?.states ?? {};
  if (!lower) return [];
  const half = whole ? 0.5 : 0;
  const between = Array.from(lower.slice(1), (from, i): [number, number] => [upper![i] + half, from - half]);
  return between.filter(([from, to]) => from < to);
}

function greatestOf(all: Float64Array[]): Float64Array | undefined {
  return all.length ? all.reduce((a, b) => a.map((share, i) => Math.max(share, b[i]))) : undefined;
}

function isExpression(step: Step): step is ExpressionStep {
  return step.kind === 'expression';
}

/** A table of many axes begins with fewer bins on each, several neighbours being one. */
function thinOut({ partitions, others, child }: ExpressionStep, axes: readonly Axis[]) {
  const all = [...partitions, ...others, child];
  const free = all.filter((axis) => axes[axis].free);
  const cells = () => all.reduce((product, axis) => product * axes[axis].size, 1);
  while (free.length > 3 && cells() > MOST_CELLS) {
    const axis = axes[free.reduce((a, b) => (axes[b].size > axes[a].size ? b : a))];
    const [lower, upper] = [axis.lower!, axis.upper!];
    const last = upper.length - 1;
    const starts = Array.from({ length: Math.ceil(upper.length / 2) }, (_, i) => 2 * i);
    setBins(
      axis,
      Float64Array.from(starts, (i) => lower[i]),
      Float64Array.from(starts, (i) => upper[Math.min(last, i + 1)]),
    );
  }
}
