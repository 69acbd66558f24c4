import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { EngineReply, ParticlePrior } from '../../../common/routes/calculationTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { engineFetch } from '../../model/bridge/engineFetch';

/** What the engine made of the dynamic networks so that the other networks can be calculated. */
export interface DbnStandIns {
  /** The model with the stand-ins in place of the dynamic networks. */
  model: Model;
  /** How links out of dynamic networks were served. */
  notes: string[];
  /** Draws that travel with the calculation. */
  particlePriors: ParticlePrior[];
  /** The networks to calculate, where the request named some. */
  networkIds?: string[];
  awaiting: { dbns: unknown[]; blocked: unknown[] };
}

interface StandInOptions {
  networkIds?: string[];
  server?: string;
}

/** Requests under way and answered, which go with their model. */
const requests = new WeakMap<Model, Map<string, Promise<DbnStandIns>>>();

/** Asks the engine once for each model object; `prepare` turns the model into what is sent. */
export async function dbnStandInsFor(
  model: Model,
  { networkIds, server, prepare }: StandInOptions & { prepare(model: Model): Model },
): Promise<DbnStandIns> {
  const dynamic = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  const isRead = model.links?.some(
    ({ sourceNetwork, targetNetwork }) => dynamic.has(sourceNetwork) && !dynamic.has(targetNetwork),
  );
  // Nothing needs to stand for a run that no other network reads, and a large model takes long to send.
  if (!isRead)
    return {
      model: withoutDynamicNetworks(prepare(model)),
      notes: [],
      particlePriors: [],
      ...(networkIds && { networkIds: networkIds.filter((id) => !dynamic.has(id)) }),
      awaiting: { dbns: [], blocked: [] },
    };
  const ofModel = requests.get(model) ?? new Map<string, Promise<DbnStandIns>>();
  requests.set(model, ofModel);
  const key = JSON.stringify([networkIds ?? null, server ?? null]);
  let request = ofModel.get(key);
  if (!request) {
    request = requestDbnStandIns(prepare(model), { networkIds, server });
    ofModel.set(key, request);
    request.catch(() => ofModel.delete(key));
  }
  return request;
}

async function requestDbnStandIns(
  model: Model,
  { networkIds, server = apiRoot() }: StandInOptions = {},
): Promise<DbnStandIns> {
  const response = await engineFetch(`${server}/public/v1/dbn/standins`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ model, networkIds }),
  });
  if (response.status === 404)
    throw new Error(
      'This engine has no DBN stand-ins route (POST /dbn/standins): it is older than core dc176f206. Update the engine.',
    );
  const answer = (await response.json().catch(() => null)) as EngineReply | null;
  const results = answer?.results as (Partial<DbnStandIns> & Pick<DbnStandIns, 'model'>) | undefined;
  if (!response.ok || answer?.status !== 'success' || !results)
    throw new Error(
      answer?.messages?.join('\n') ||
        `The engine could not build the dynamic networks' stand-ins (${response.status})`,
    );
  return {
    model: results.model,
    notes: results.notes ?? [],
    particlePriors: results.particlePriors ?? [],
    ...(results.networkIds && { networkIds: results.networkIds }),
    awaiting: results.awaiting ?? { dbns: [], blocked: [] },
  };
}

export function withoutDynamicNetworks(model: Model): Model {
  const dynamic = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  if (!dynamic.size) return model;
  return {
    ...model,
    networks: model.networks.filter(({ id }) => !dynamic.has(id)),
    ...(model.links && {
      links: model.links.filter(
        ({ sourceNetwork, targetNetwork }) => !dynamic.has(sourceNetwork) && !dynamic.has(targetNetwork),
      ),
    }),
  };
}
