import type { Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { keptFor } from '../../../common/lists/keptFor';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { plainLaw } from '../entries/plainLaw';
import { structuralEntryBounds, type ValueBounds } from '../entries/valueBounds';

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
  const law = plainLaw(node, text);
  if (!law) return 0;
  // Whole numbers below the first one of the states.
  const isWhole = node.configuration.type === 'IntegerInterval';
  const below = min === null ? 0 : law.cdf(isWhole ? min - 1 : min);
  return below + (max === null ? 0 : law.above(max));
}
