import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { calculatePerCase } from '../client/calculatePerCase';
import { withoutDynamicNetworks } from '../dynamic/dbnStandIns';

/**
 * The model as it is before the dynamic networks have told their common sources anything: the case has what these are
 * by themselves. It has an id of its own, so that neither store nor engine takes that for the sources' results.
 */
export async function withSourcesAlone(
  model: Model,
  hubs: readonly string[],
  caseId: string,
  signal?: AbortSignal,
): Promise<Model> {
  const id = `${model.id} sources`;
  const [answer] = await calculatePerCase(
    { ...withoutDynamicNetworks(model), id },
    {
      dataSetIds: [caseId],
      networkIds: [...hubs],
      particle: modelDefaultEngine(model) === 'particle',
      keepResults: true,
      ownModel: true,
      source: 'Common sources',
      signal,
    },
  );
  const dataSets = model.dataSets.map((each) => {
    if (each.id !== caseId) return each;
    const others = each.results.filter(({ network }) => !hubs.includes(network!));
    return {
      ...each,
      results: [...others, ...(answer?.results ?? [])],
      diagnostics: { ...each.diagnostics, ...answer?.diagnostics },
    };
  });
  return { ...model, id, dataSets };
}
