import type { Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { lawOf, parameterCounts } from '../../../common/laws/lawTable';
import { keptFor } from '../../../common/lists/keptFor';
import { exactDistribution } from '../../../common/results/exactForm';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { argumentNumber, structuralEntryBounds, type ValueBounds } from '../entries/valueBounds';

/** A smaller share tells in few figures. The engine tells no less either. */
const MUCH = 0.01;

/** How much of a node's law lies outside of its states, as far as that is known before the calculation: given numbers alone. */
export const knownOutside = keptFor(greatestShare);

function greatestShare(node: Node): number {
  const { input, table } = node.configuration;
  // A link may give an input its values, whatever its table says.
  if (input || !isExpressionTable(node) || isSimulationNode(node)) return 0;
  const bounds = structuralEntryBounds(node);
  const texts = table?.expressions ?? [];
  const share = bounds ? Math.max(0, ...texts.map((text) => shareOutside(node, text, bounds))) : 0;
  return share < MUCH ? 0 : share;
}

function shareOutside(node: Node, text: string, { min, max }: ValueBounds): number {
  const { token, args } = parseExpressionCall(text) ?? { token: '', args: [] };
  const law = lawOf(token);
  const given = args.map((argument) => argumentNumber(node, argument) ?? Number.NaN);
  if (!law || !given.every(Number.isFinite)) return 0;
  const [, most] = parameterCounts(law);
  const params = given.slice(0, most);
  const [lower, upper] = given.slice(most);
  try {
    const truncation = upper === undefined ? undefined : ([lower, upper] as [number, number]);
    const { cdf, above } = exactDistribution({
      kind: 'mixture',
      components: [{ family: token, params, weight: 1, ...(truncation && { truncation }) }],
    });
    // Whole numbers below the first one of the states.
    const isWhole = node.configuration.type === 'IntegerInterval';
    const below = min === null ? 0 : cdf(isWhole ? min - 1 : min);
    return below + (max === null ? 0 : above(max));
  } catch {
    // What is wrong with the law is told as such.
    return 0;
  }
}
