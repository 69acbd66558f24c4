import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { isBuilt, lawNodesOf } from '../document/nodeExpression';
import { exactDistribution } from '../results/exactForm';
import { valueDegree } from './affine';
import type { Sampling } from './sampling';

/** How many moments a variable lacks: 1 without a finite variance, 2 without a finite mean. */
type Missing = 0 | 1 | 2;

/**
 * Figures of variables whose moments are infinite, as those are of which they are sums or multiples: draws give a number
 * all the same, another one each time.
 */
export function missingMoments(
  { group: { variables } }: Sampling,
  answers: readonly (VariableAnswer | undefined)[],
): Map<number, SummaryStatistics> {
  const missing: Missing[] = [];
  const figures = new Map<number, SummaryStatistics>();
  for (const variable of variables) {
    const { index, parents } = variable;
    const marginal = answers[index]?.marginal;
    if (marginal) {
      const law = marginal.kind === 'form' ? exactDistribution(marginal.form) : undefined;
      missing[index] = !law ? 0 : Number.isNaN(law.mean) ? 2 : Number.isNaN(law.variance) ? 1 : 0;
      continue;
    }
    const lacking = parents.filter((parent) => missing[parent] && isPartOf(variable, parent));
    missing[index] = Math.max(0, ...lacking.map((parent) => missing[parent])) as Missing;
    if (!missing[index]) continue;
    const without = { variance: null, standardDeviation: null };
    figures.set(
      index,
      missing[index] > 1
        ? { ...without, mean: null, momentsReason: 'no finite mean', particleSamplingError: undefined }
        : { ...without, momentsReason: 'no finite variance' },
    );
  }
  return figures;
}

function isPartOf(variable: Variable, parent: number): boolean {
  const { node, names, parents } = variable;
  if (node.states || node.table.kind !== 'expressions') return false;
  if (!isBuilt(node.table)) return valueDegree(variable, (each) => (each === parent ? 1 : 0)) === 1;
  const laws = node.table.expressions.flatMap(lawNodesOf);
  return laws.some((id) => parents[names.get(id) ?? -1] === parent);
}
