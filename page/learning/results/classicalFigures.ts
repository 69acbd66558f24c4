import { isValidIdentifier, sanitizeIdentifier } from '../../../common/document/identifiers';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { ClassicalFigures } from './fittedModel';

/** The classical figures beside a learned one; nothing without an estimate. */
export function classicalTermFigures(term: ClassicalTerm | undefined): ClassicalFigures | undefined {
  if (!term || !isFiniteNumber(term.estimate)) return undefined;
  const { estimate, se, ci95, ciMethod, wilson95, conditionalSd, scale } = term;
  const hasError = isFiniteNumber(se);
  return {
    estimate,
    ...(hasError && { se }),
    ...(ci95 && { lo: ci95[0], hi: ci95[1] }),
    ...(ci95 && ciMethod && { ciMethod }),
    ...(wilson95 && { wilson: wilson95 }),
    ...(!hasError && isFiniteNumber(conditionalSd) && { conditionalSd }),
    ...(scale && { scale: scale === 'raw' ? ('raw' as const) : ('perSD' as const) }),
  };
}

/** The node that a term of a fit belongs to. A quantity's own name may hold what no id can. */
export function nodeOfTerm({ id, node }: ClassicalTerm): string {
  const name = node ?? id;
  return isValidIdentifier(name) ? name : sanitizeIdentifier(name);
}

/** The term of a fit that belongs to a node. */
export function classicalTermOf(
  fit: ClassicalFitRecord | undefined,
  nodeId: string,
): ClassicalTerm | undefined {
  return fit?.terms.find((term) => nodeOfTerm(term) === nodeId);
}
