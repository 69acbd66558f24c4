import type { GroupTask, SolverContext } from '../document/groupAnswer';
import type { Factor } from '../exact/factors';
import { Refusal } from '../work/refusal';
import { type Axis, firstBins, setBins } from './bins';
import { outlineOfStep } from './outline';
import {
  cellsWithFewestBins,
  type ExpressionStep,
  MOST_CELLS,
  type Plan,
  type Step,
  tooManyInputs,
} from './plan';
import { momentsOf } from './refine';
import type { Endless, StepTable, TableOptions } from './stepContext';
import { tableOfStep, waysAcross } from './tables';

/** Cells of a table of at most three numeric axes. */
const MOST_CELLS_CUT = 4_000_000;
/** The tables of all steps, made anew only where bins have changed. */
export class StepTables {
  factors: (Factor | undefined)[];
  /** By step: the logarithms of how likely the finding on it is, over what it reads. */
  findings: (Factor | undefined)[];
  /** Axes whose moments have no limit, by their own law or that of a source. */
  readonly endless = new Map<number, Endless>();
  private readonly blurs: StepTable['blur'][];
  private stamps: string[];
  private readonly options: TableOptions;

  constructor(
    private readonly task: GroupTask,
    readonly plan: Plan,
    { stop }: SolverContext,
  ) {
    const { steps } = plan;
    this.factors = steps.map(() => undefined);
    this.findings = steps.map(() => undefined);
    this.stamps = steps.map(() => '');
    this.blurs = steps.map(() => new Map());
    this.options = { ofStates: task.group.model.settings.sampleSizeRanked, tolerance: 0, stop };
    for (const [axis, state] of plan.fixed) plan.axes[axis].shares.fill(0)[state] = 1;
  }

  update() {
    this.plan.steps.forEach((step, i) => {
      if (step.kind === 'table') {
        if (this.factors[i]) return;
        this.factors[i] = step.factor;
        this.passOn(step.factor);
        return;
      }
      const { axes } = this.plan;
      if (step.value === undefined && !axes[step.child].lower && axes[step.child].free) this.begin(step);
      const read = step.kind === 'expression' ? [...step.partitions, ...step.others] : [];
      const stamp = [...read, step.child].map((axis) => axes[axis].version).join();
      if (stamp === this.stamps[i]) return;
      this.stamps[i] = stamp;
      if (step.kind === 'given') this.take(step, i);
      else {
        const { cells, blur, endless } = tableOfStep(step, axes, {
          ...this.options,
          tolerance: this.toleranceOf(step),
        });
        this.blurs[i] = blur;
        const without = [endless, ...read.map((axis) => this.endless.get(axis))].filter((each) => each);
        if (without.length) this.endless.set(step.child, without.includes('mean') ? 'mean' : 'variance');
        if (step.value !== undefined) this.findings[i] = { variables: read, table: cells };
        else this.factors[i] = { variables: [...read, step.child], table: cells, child: step.child };
      }
      if (step.value === undefined) this.passOn(this.factors[i]!);
    });
  }

  /** What is lost in wide bins; nothing where one child alone reads them and no finding comes back from it. */
  blurOf(index: number, { marginals }: { marginals: Float64Array[] }): Float64Array | undefined {
    const { observed, likelihoods, ranges, steps, axes } = this.plan;
    const found =
      this.findings.some((finding) => finding) || observed.size + likelihoods.size + ranges.size > 0;
    const readers = this.factors.filter(
      (factor) => factor?.variables.includes(index) && factor.child !== index,
    ).length;
    const all = readers > 1 || found ? this.blurs.flatMap((blur) => blur.get(index) ?? []) : [];
    for (const step of steps) {
      if (step.kind !== 'expression' || step.value !== undefined || !axes[step.child].free) continue;
      // A difference of values that rise and fall together is small beside either.
      const related =
        step.others.includes(index) &&
        step.others.some((other) => other !== index && this.related(index, other));
      if (!related || !marginals[step.child]?.length) continue;
      const { variance } = momentsOf(axes[step.child], marginals[step.child]);
      if (variance > 0) all.push(waysAcross(step, axes, index).map((way) => (2 * way) / (12 * variance)));
    }
    return all.length ? all.reduce((a, b) => a.map((share, i) => Math.max(share, b[i]))) : undefined;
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

  /** Half the width of the window for the value found of a formula; of 0 it is a share of the formula's own range. */
  private toleranceOf(step: ExpressionStep) {
    const { model, group } = this.task.group;
    const share = model.networks[group.networks[0]].settings.tolerance / 100;
    if (step.value) return share * Math.abs(step.value);
    const outline = step.value === 0 ? outlineOfStep(step, this.plan.axes, this.options) : undefined;
    return share * ((outline && (outline.high - outline.low) / 5) || 1);
  }

  private begin(step: Exclude<Step, { kind: 'table' }>) {
    const { axes, ranges } = this.plan;
    const axis = axes[step.child];
    const cuts = (ranges.get(step.child) ?? []).flat().flatMap(({ lower, upper }) => {
      return axis.whole ? [Math.ceil(lower) - 0.5, Math.floor(upper) + 0.5] : [lower, upper];
    });
    if (step.kind === 'given') {
      const { quantile } = step.distribution;
      const [least, low, middle, high, greatest] = [1e-12, 0.005, 0.5, 0.995, 1 - 1e-12].map(quantile);
      firstBins(axis, { least, low, middle, high, greatest, atoms: step.atoms, cuts });
      return;
    }
    if (cellsWithFewestBins(step, axes) > MOST_CELLS) throw new Refusal(tooManyInputs(step));
    const outline = outlineOfStep(step, axes, this.options, cuts);
    if (!outline)
      throw new Refusal(`The node “${step.of.name}” cannot be calculated: its expression has no value.`);
    firstBins(axis, outline);
    thinOut(step, axes);
  }

  private take({ child, distribution: { cdf }, value }: Extract<Step, { kind: 'given' }>, i: number) {
    if (value !== undefined) {
      const width = 1e-4 * (Math.abs(value) || 1);
      const share = cdf(value + width) - cdf(value - width);
      this.findings[i] = { variables: [], table: Float64Array.of(Math.log(share / (2 * width))) };
      return;
    }
    const { lower, upper, size } = this.plan.axes[child];
    const table = new Float64Array(size);
    let below = 0;
    for (let bin = 0; bin < size; bin++) {
      const end = upper![bin];
      // A single value that follows is not part of this bin.
      const before = bin + 1 < size && lower![bin + 1] === upper![bin + 1];
      const upTo = bin === size - 1 ? 1 : cdf(before ? end - 1e-12 * Math.abs(end) - Number.MIN_VALUE : end);
      table[bin] = Math.max(0, upTo - below);
      below = Math.max(below, upTo);
    }
    this.factors[i] = { variables: [child], table, child };
  }

  /** The shares of the child before any finding, as if its parents were independent. */
  private passOn({ variables, table, child }: Factor) {
    if (child === undefined || this.plan.fixed.has(child)) return;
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

/** A table of many axes begins with fewer bins on each, several neighbours being one. */
function thinOut({ partitions, others, child }: ExpressionStep, axes: readonly Axis[]) {
  const all = [...partitions, ...others, child];
  const free = all.filter((axis) => axes[axis].free);
  const cells = () => all.reduce((product, axis) => product * axes[axis].size, 1);
  while (free.length > 3 && cells() > MOST_CELLS) {
    const axis = axes[free.reduce((a, b) => (axes[b].size > axes[a].size ? b : a))];
    const starts = Array.from({ length: Math.ceil(axis.size / 2) }, (_, i) => 2 * i);
    const [lower, upper] = [axis.lower!, axis.upper!];
    const last = axis.size - 1;
    setBins(
      axis,
      Float64Array.from(starts, (i) => lower[i]),
      Float64Array.from(starts, (i) => upper[Math.min(last, i + 1)]),
    );
  }
}
