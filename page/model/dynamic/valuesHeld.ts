import type { Model } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { drawsOfRun, linksReadTogether } from '../../../common/document/valuesReadTogether';

/** Other networks may have come to read more of a run than was asked of it. */
export function holdsWhatIsRead(model: Model, networkId: string, result: DbnResult): boolean {
  return nodesWithoutDraws(model, networkId, result).every((id) => result.withoutDraws?.includes(id));
}

/** The fresh answer with what it gave no draws of, as another run would not either. */
export function withoutDrawsNoted(result: DbnResult, model: Model, networkId: string): DbnResult {
  const missing = nodesWithoutDraws(model, networkId, result);
  return missing.length ? { ...result, withoutDraws: [...new Set(missing)] } : result;
}

function nodesWithoutDraws(model: Model, networkId: string, result: DbnResult) {
  return [...linksReadTogether(model)].flatMap(({ sourceNetwork, sourceNode, step }) =>
    sourceNetwork === networkId && !drawsOfRun(result, sourceNode, step) ? [sourceNode] : [],
  );
}
