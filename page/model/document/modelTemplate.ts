import type { Model } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';

export function newModelTemplate(): Model {
  return {
    id: newUuid(),
    networks: [{ id: 'net', name: 'New network', nodes: [], links: [], entryValidation: { enabled: false } }],
    links: [],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: 1000 } },
    view: { showExpressions: true },
  };
}

/** The model's id, which it gets here, in place, when it has none. */
export function ensureModelId(model: Model): string {
  model.id ||= newUuid();
  return model.id;
}

export function withModelId(model: Model): Model {
  ensureModelId(model);
  return model;
}

/** Every case gets a uid, and every analysis the uid of the case it reads; the same model when none was missing. */
export function assignCaseUids(model: Model): Model {
  const dataSets = model.dataSets.map((each) => (each.uid ? each : { ...each, uid: newUuid() }));
  const uids = new Map(dataSets.map(({ id, uid }) => [id, uid]));
  const analyses = model.analyses?.map((analysis) => {
    const { scope, settings } = analysis;
    const uid = uids.get((settings?.dataSetId as string | undefined) ?? scope.dataSetId ?? '');
    return uid && !scope.dataSetUid ? { ...analysis, scope: { ...scope, dataSetUid: uid } } : analysis;
  });
  const same =
    dataSets.every((each, i) => each === model.dataSets[i]) &&
    (analyses ?? []).every((each, i) => each === model.analyses![i]);
  return same ? model : { ...model, dataSets, ...(analyses && { analyses }) };
}

/** Why a network may not have the name; letter case and surrounding blanks do not tell names apart. */
export function networkNameProblem(model: Model, name: string, networkId?: string): string | null {
  const wanted = name.trim();
  const taken = model.networks.some(
    (network) => network.id !== networkId && network.name?.trim().toLowerCase() === wanted.toLowerCase(),
  );
  return wanted && taken ? `Another network is already called “${wanted}”. Choose a different name.` : null;
}

export function uniqueNetworkName(model: Model, name: string, networkId?: string): string {
  let candidate = name;
  for (let n = 2; networkNameProblem(model, candidate, networkId); n++) candidate = `${name} ${n}`;
  return candidate;
}
