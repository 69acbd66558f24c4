import { answerMember, askRoute, markedError } from '../../engine/routes/routeClient';
import type { rankedTableFitRequest } from '../../model/tables/rankedTables';

interface FitError {
  columns?: number;
  maxCell?: number;
  meanKL?: number;
}

/** The ranked expression that comes nearest to a table. */
export interface RankedFitResult {
  /** "fitted", "uniformDefault" for a table that nobody has filled, or why there is none. */
  status: string;
  expression?: string;
  fitError?: FitError;
  alternatives?: { label: string; fitError?: FitError }[];
  messages?: string[];
}

export function fitElicitationRaw(
  request: ReturnType<typeof rankedTableFitRequest>,
): Promise<RankedFitResult> {
  return postElicitation('fit', request, 'fit');
}

/** The member of the fitter's answer. An error marked `unavailable` says that there is no fitter. */
export async function postElicitation<T>(
  route: string,
  body: object,
  member: string,
  signal?: AbortSignal,
): Promise<T> {
  const reply = await askRoute(`elicitation/${route}`, body, { signal }).catch((error) => {
    if (error?.name === 'AbortError') throw error;
    throw markedError('The engine server cannot be reached.', { unavailable: true });
  });
  const { status, answer } = reply;
  // A service that doesn't know the route answers with what it is.
  const unknown = !answer || (answer.status === 'ok' && 'service' in answer);
  if (status === 404 || unknown)
    throw markedError('This engine server has no elicitation fitter yet.', { unavailable: true });
  const code = answer.code ?? status;
  return answerMember<T>({ ...reply, status: Number(code) }, member, 'The engine could not fit the answers');
}
