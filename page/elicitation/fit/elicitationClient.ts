import type { AnswerMembers } from '../../../common/routes/answerMembers';
import type {
  DecomposedFit,
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  ElicitedPriors,
  FittedFigures,
  NextQuestion,
} from '../../../common/routes/elicitationRouteTypes';
import { askRoute } from '../../engine/routes/routeClient';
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

/** A fit as the pages read it: what is predicted for a case stands beside the case. */
export type AnswersFit<Fit extends ElicitationFit = ElicitationFit> = Omit<Fit, 'predictions'> & {
  predictions?: PredictedCase[];
};

export type PredictedCase = FittedFigures & { config: ElicitationCase };

export type DecomposeRequest = Pick<ElicitationFitRequest, 'child' | 'model'> & {
  parents: Pick<ElicitationFitRequest['parents'][number], 'id' | 'type' | 'states' | 'reference'>[];
  /** The table's grid. */
  probabilities: number[][];
};

/** There is no fitter to ask; a fit that failed is an ordinary error. */
export class ElicitationUnavailableError extends Error {
  override name = 'ElicitationUnavailableError';
}

export async function fitElicitation(
  request: ElicitationFitRequest,
  signal?: AbortSignal,
): Promise<AnswersFit> {
  return liftPredictions(await postElicitation<ElicitationFit>('fit', request, 'fit', signal));
}

export function fitElicitationRaw(
  request: ReturnType<typeof rankedTableFitRequest>,
): Promise<RankedFitResult> {
  return postElicitation('fit', request, 'fit');
}

export async function decomposeTable(
  request: DecomposeRequest,
  signal?: AbortSignal,
): Promise<AnswersFit<DecomposedFit>> {
  return liftPredictions(await postElicitation<DecomposedFit>('decompose', request, 'fit', signal));
}

/** The case whose answer would tell the most. */
export function nextElicitationQuestion(
  request: ElicitationFitRequest,
  signal?: AbortSignal,
): Promise<NextQuestion> {
  return postElicitation('next', request, 'next', signal);
}

/** `glm` is the regression whose coefficients start from what the expert said. */
export function fetchElicitationPriors(
  elicitation: ElicitationFitRequest,
  glm: object,
  signal?: AbortSignal,
): Promise<ElicitedPriors> {
  return postElicitation('priors', { elicitation, glm }, 'priors', signal);
}

function liftPredictions<Fit extends ElicitationFit>(fit: Fit): AnswersFit<Fit> {
  if (!fit.predictions) return fit as AnswersFit<Fit>;
  const predictions = fit.predictions.map(({ fitted, ...prediction }) => ({ ...prediction, ...fitted }));
  return { ...fit, predictions };
}

/** The member of the fitter's answer. */
async function postElicitation<T>(
  route: string,
  body: object,
  member: keyof AnswerMembers,
  signal?: AbortSignal,
): Promise<T> {
  const { status, answer } = await askRoute(`elicitation/${route}`, body, { signal }).catch((error) => {
    if (error?.name === 'AbortError') throw error;
    throw new ElicitationUnavailableError('The engine server cannot be reached.');
  });
  // A service that doesn't know the route answers with what it is.
  const unknown = !answer || (answer.status === 'ok' && 'service' in answer);
  if (status === 404 || unknown)
    throw new ElicitationUnavailableError('This engine server has no elicitation fitter yet.');
  const value = answer.status === 'success' ? answer[member] : undefined;
  if (value !== undefined && value !== null) return value as T;
  const reason = answer.messages?.join('\n');
  throw new Error(reason || `The engine could not fit the answers (${answer.code ?? status}).`);
}
