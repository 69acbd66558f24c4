/*
 * Reads how strongly parents and children are linked in a calculation that the engine holds under
 * the model's token. It asks once, and if some rows have no exact joint but offer sampling, asks
 * again for samples and fills in just those rows. A cancelled run or a forgotten model gives an
 * empty list; other failures throw.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { ArcStrength } from '../../../common/document/resultTypes';
import type { EngineReply } from '../../../common/routes/calculationTypes';
import type { FailureReason } from '../../../common/routes/failureReasons';
import { apiRoot } from '../../model/bridge/engineAddress';
import { caseById } from '../../model/document/modelLookUps';
import { basesToRead, isHeldAsNow } from '../client/heldBases';
import { forgetModelToken, isModelNotCached, modelOrTokenBody, tokenForModel } from '../client/modelToken';
import { askRoute, markedError, type RouteOptions } from './routeClient';

interface ArcStrengthRequest {
  dataSet?: string;
  calcId?: string;
  /** Read the strengths from samples. */
  sample?: boolean;
}

/** How strong the links are in a calculated case; nothing without a calculation to read. */
export async function arcStrengths(
  model: Model | null | undefined,
  request: ArcStrengthRequest = {},
  options: RouteOptions = {},
): Promise<ArcStrength[]> {
  const { server = apiRoot() } = options;
  const token = model && tokenForModel(server, model);
  // An empty list here means nothing to read, not that the links are weak.
  if (!token) return [];
  // A case on discretisation may have been calculated with particles since, for this.
  const each = caseById(model, request.dataSet);
  // Undefined leaves the choice of engine to `basesToRead`.
  const engine = each && isHeldAsNow(model, each) ? 'particle' : undefined;
  const ask = async ({ dataSet, calcId, sample }: ArcStrengthRequest) => {
    const config = { dataSet, calcId, sample, ...basesToRead(model, { dataSet }, engine) };
    const body = modelOrTokenBody(null, token, { config });
    const { ok, answer } = await askRoute('tools/arcstrength', body, options);
    if (answer?.reason === 'cancelled') return [];
    // Only if the engine no longer has the model is the token dropped, so that later calls don't
    // ask with it again.
    if (!isModelNotCached(answer)) return readArcStrengthReply(ok, answer);
    forgetModelToken(token);
    return [];
  };
  const rows = await ask(request);
  // If the second request comes back empty, the first rows stay as they are. A request that
  // already asked for samples is never repeated.
  return request.sample || !rows.some(offersSamples)
    ? rows
    : withSampledArcs(rows, await ask({ ...request, sample: true }));
}

function readArcStrengthReply(ok: boolean, answer: EngineReply | null): ArcStrength[] {
  if (ok && answer?.status === 'success')
    return (answer.results as { arcs?: ArcStrength[] } | undefined)?.arcs ?? [];
  // Joined messages may be an empty string, hence `||` and not `??`.
  const message = answer?.messages?.join(' ') || 'The engine could not read the influence of this case.';
  throw markedError(message, { reason: answer?.reason as FailureReason | undefined });
}

function offersSamples({ noExactJoint, offer }: ArcStrength) {
  return !!noExactJoint && offer === 'sampled';
}

/** The rows with the sampled figure where there was none. */
function withSampledArcs(rows: ArcStrength[], sampled: ArcStrength[]): ArcStrength[] {
  // The node pair alone could occur in more than one network, so the network is part of the key.
  const keyOf = ({ network, parent, child }: ArcStrength) => `${network}|${parent}|${child}`;
  const twins = new Map(sampled.map((row) => [keyOf(row), row]));
  return rows.map((row) => {
    const twin = offersSamples(row) ? twins.get(keyOf(row)) : undefined;
    // A missing or non-finite sampled figure is no gain, so the row keeps its offer.
    if (!twin || !Number.isFinite(twin.normalisedMi)) return row;
    // The first row's message is kept, as it tells why there was no exact figure.
    return { ...twin, noExactJoint: false, noJointSampled: true, message: row.message };
  });
}

/**
 * Order counts, and so do only the four members below. Missing rows differ even from an empty
 * list, and a NaN strength makes rows differ, since NaN never equals itself.
 */
export function sameArcRows(rows: ArcStrength[] | null | undefined, others: ArcStrength[]): boolean {
  const members = ['parent', 'child', 'network', 'normalisedMi'] as const;
  return (
    rows?.length === others.length &&
    rows.every((row, i) => members.every((member) => row[member] === others[i][member]))
  );
}
