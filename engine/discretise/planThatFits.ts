import type { GroupTask } from '../document/groupAnswer';
import { cliquesOf } from '../exact/cliques';
import type { Stop } from '../work/stop';
import { type Plan, planOf, type Writing } from './discretisePlan';

/** Bins of a number, when the size of a tree is looked at beforehand. */
const BINS = 20;
/** A tree of more cells would take longer than what formulas have in common is worth. */
const MOST_CELLS = 1e8;

/** The plan that takes out the most of what values have in common, as long as its tree stays small. */
export function planThatFits(task: GroupTask, stop?: Stop): Plan {
  for (const writing of ['apart', 'statesApart', 'inSteps'] satisfies Writing[]) {
    const plan = planOf(task, writing);
    if (!plan.isWritten) return plan;
    const sizes = plan.axes.map(({ free, size }) => (free ? BINS : size));
    const cells = cliquesOf(sizes, domainsOf(plan), { stop }).reduce((sum, clique) => sum + clique.cells, 0);
    if (cells <= MOST_CELLS) return plan;
  }
  return planOf(task, 'plain');
}

/** The axes that go together into each table. */
export function domainsOf({ steps, values }: Plan): number[][] {
  return steps.map((step) => {
    const domain =
      step.kind === 'table'
        ? step.factor.variables
        : step.kind === 'given'
          ? [step.child]
          : [...step.partitions, ...step.others, step.child];
    return domain.filter((axis) => !values.has(axis));
  });
}
