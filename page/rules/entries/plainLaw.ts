import type { Node } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { lawOf, parameterCounts } from '../../../common/laws/lawTable';
import type { Distribution } from '../../../common/results/distribution';
import { exactDistribution } from '../../../common/results/exactForm';
import { argumentNumber } from './valueBounds';

/** The law that an expression of the node writes with numbers or constants alone. */
export function plainLaw(node: Node, expression: string): Distribution | undefined {
  const { token, args } = parseExpressionCall(expression) ?? { token: '', args: [] };
  const law = lawOf(token);
  const given = args.map((argument) => argumentNumber(node, argument) ?? Number.NaN);
  if (!law || !given.every(Number.isFinite)) return undefined;
  const [, most] = parameterCounts(law);
  const [lower, upper] = given.slice(most);
  const truncation = upper === undefined ? undefined : ([lower, upper] as [number, number]);
  try {
    return exactDistribution({
      kind: 'mixture',
      components: [
        { family: token, params: given.slice(0, most), weight: 1, ...(truncation && { truncation }) },
      ],
    });
  } catch {
    // What is wrong with the law is told as such.
    return undefined;
  }
}
