import type { EngineName, Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { counted } from '../../../common/text/countTexts';
import { asCalculatedBy } from '../../model/basis/basis';
import { functionsMeta } from '../../model/bridge/functionsCatalogue';
import { missingDataProblem } from '../../model/dataTables/linkedFiles';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { linksInsideBlocks } from '../../rules/problems/linksInsideBlocks';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { unbuiltProblem } from '../constructs/unbuiltNetworks';

/** Whatever starts a calculation asks this first; the error is for the user. */
export function requireCalculable(...subject: Parameters<typeof calculationRefusal>): void {
  const refusal = calculationRefusal(...subject);
  if (refusal) throw new Error(refusal);
}

/**
 * Why the networks (all, without a list) cannot be calculated: a problem in them or in what they read, or a data file
 * that is not there. `engine`: by which they would be, where not by the model's.
 */
export function calculationRefusal(
  model: Model,
  networkIds?: readonly string[] | null,
  engine?: EngineName,
): string | undefined {
  return problemRefusal(model, networkIds, engine) ?? dataRefusal(networkIds);
}

/** The same for data alone: a file that is not there, or a network that does not follow them yet. */
export function dataRefusal(networkIds?: readonly string[] | null): string | undefined {
  return missingDataProblem(networkIds) ?? unbuiltProblem(networkIds);
}

/** The same for problems alone. */
export function problemRefusal(
  model: Model,
  networkIds?: readonly string[] | null,
  engine = modelDefaultEngine(model),
): string | undefined {
  const read = networkIds && new Set(networkIds.flatMap((id) => [id, ...upstreamNetworks(model, id)]));
  const problems = [
    ...findModelProblems(asCalculatedBy(model, engine), functionsMeta()),
    ...linksInsideBlocks(model, engine === 'particle'),
  ];
  const { length } = problems.filter(
    ({ severity, networkId }) => severity === 'error' && (!read || read.has(networkId)),
  );
  return length
    ? `Cannot calculate — fix ${counted(length, 'problem')} first (see the Problems tab).`
    : undefined;
}
