/*
 * Rebuilds a regression network in place as one of the alternatives that the engine offers for it:
 * without one of its regressors, or with a column that was left out. The exported functions only
 * name an alternative and an error text; one shared routine finds the construct, asks the engine,
 * builds the new subgraph and writes it to the store. All this takes several awaits, so the
 * construct is looked up a second time just before the write.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import { withLabelIds } from '../../../common/learning/labelIds';
import { networksBuilt } from '../../engine/constructs/networksBuilt';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { buildConstructSubgraph, describeAlternatives } from '../../engine/routes/constructRoutes';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';

/** Why a column that was left out cannot come back by itself: as an alternative it learns from the same rows. */
export function blanksProblem({ leftOut = [], leftOutFactors = [] }: GlmSpec, ids: readonly string[]) {
  // A left-out column age is found by the id with:age, a left-out factor site by withFactor:site.
  // An id such as without:age matches neither, so the result is undefined and the caller falls
  // back on its own text.
  const named = [
    ...leftOut.map(({ name }) => ({ name, id: `with:${name}` })),
    ...leftOutFactors.map(({ factor: { name } }) => ({ name, id: `withFactor:${name}` })),
  ].find(({ id }) => ids.includes(id));
  return (
    named &&
    `Some rows that this network learns from have no value of ${named.name}. Tick it in Settings, which leaves those rows out; from there it can be compared.`
  );
}

/** Builds a regression anew as one of its alternatives; `missingText` is the error when that is not offered. */
async function applyGlmAlternative(
  networkId: string,
  alternativeId: string,
  missingText: string,
): Promise<void> {
  await networksBuilt();
  const { model } = useModelStore.getState();
  const construct = constructOfNetwork(model, networkId);
  // A network that is gone, or is no regression, ends this quietly rather than with an error.
  if (construct?.kind !== 'glm') return;
  const spec = withLabelIds('glm', specWithPredictionInputs(model, construct));
  const { alternatives = [] } = await describeAlternatives('glm', spec, [alternativeId]);
  const chosen = alternatives.find(({ id }) => id === alternativeId);
  if (!chosen) throw new Error(blanksProblem(spec as GlmSpec, [alternativeId]) ?? missingText);
  const subgraph = await buildConstructSubgraph({ construct: 'glm', spec: chosen.spec });
  await calculationEnded();
  const now = constructOfNetwork(useModelStore.getState().model, networkId);
  // Compared by identity: a spec object that was replaced during the awaits stops the write, even
  // if its content is equal, so an edit made meanwhile is not overwritten.
  if (now?.spec !== construct.spec) throw new Error('The network changed meanwhile, so it stays as it is.');
  useModelStore.getState().updateConstruct(construct.id, subgraph, chosen.spec);
}

export function compareWithoutRegressor(networkId: string, regressor: string): Promise<void> {
  return applyGlmAlternative(
    networkId,
    `without:${regressor}`,
    `${regressor} is not a regressor of this network.`,
  );
}

export function restoreRegressor(networkId: string, alternativeId: string): Promise<void> {
  return applyGlmAlternative(networkId, alternativeId, 'That is no longer left out of this network.');
}
