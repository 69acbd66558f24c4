/*
 * Gets figures of a law or of a calculated result from the engine, and remembers for each server
 * when it lacked the route. A 404 starts a pause of one minute in which further calls to that
 * server fail without a request. Both cases throw the same error, so a caller can treat them
 * alike.
 */
import type {
  EvaluationRequests,
  EvaluationResults,
  EvaluationSubject,
} from '../../../common/routes/analysisRouteTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { answerMember, askHeld, askRoute, EngineUnavailableError, type RouteOptions } from './routeClient';

const ASK_AGAIN_MS = 60_000;
/** Server → when it was found to lack the route. */
const missingSince = new Map<string, number>();

/** Curves, quantiles and probabilities of a law or of a result. */
export async function evaluateLaw(
  subject: EvaluationSubject,
  requests: EvaluationRequests,
  options: RouteOptions = {},
): Promise<EvaluationResults> {
  const { server = apiRoot() } = options;
  const since = missingSince.get(server);
  // After a 404 at 0 ms, a call at 59,999 ms throws here and one at 60,000 ms asks again.
  if (since !== undefined && Date.now() - since < ASK_AGAIN_MS) throw new EngineUnavailableError();
  // A subject with a `modelId` refers to results held by the engine, so it needs texts for when
  // they are absent; other subjects travel whole in the body.
  const reply = await ('modelId' in subject
    ? askHeld('results/evaluate', { modelId: subject.modelId }, { ...subject.node, ...requests }, options, {
        notCalculated: 'This figure needs the calculated case loaded in the engine: calculate, then retry.',
        noLongerLoaded: 'The results for this case are no longer loaded: calculate, then retry.',
      })
    : askRoute('results/evaluate', { ...subject, ...requests }, options));
  if (reply.status === 404) {
    missingSince.set(server, Date.now());
    throw new EngineUnavailableError();
  }
  return answerMember(reply, 'results', 'Could not read the figure') as EvaluationResults;
}
