import type { ElicitationFitRequest } from '../../common/routes/elicitationRouteTypes';
import { type DecomposeRequest, decomposeTable } from '../elicitation/decompose';
import { offeredFamilies } from '../elicitation/families';
import { fitAnswers } from '../elicitation/fit';
import { nextQuestion } from '../elicitation/nextQuestion';
import { type PriorsRequest, regressionPriors } from '../elicitation/regressionPriors';
import { fitStoredTable, type StoredTableRequest } from '../elicitation/storedTable';
import type { RouteContext } from '../work/routeContext';

/** An expert's answers, or a ranked node's table of typed numbers, as an expression. */
export function fit(body: ElicitationFitRequest | StoredTableRequest, { stop }: RouteContext) {
  return { fit: 'storedTable' in body ? fitStoredTable(body, stop) : fitAnswers(body, stop) };
}

/** The most useful question to ask next. */
export function next(body: ElicitationFitRequest) {
  return { next: nextQuestion(body) };
}

/** A table as main effects. */
export function decompose(body: DecomposeRequest) {
  return { fit: decomposeTable(body) };
}

/** An expert's effects as priors of a regression. */
export function priors(body: PriorsRequest) {
  return { priors: regressionPriors(body) };
}

/** The distributions that a numeric node can be fitted to. */
export function families() {
  return { families: offeredFamilies() };
}
