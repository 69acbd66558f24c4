/*
 * Picks the next case in stages, each reached only when the one before yields nothing: first an
 * unanswered case that would show an effect the answers leave open, then the unanswered simple
 * case that best narrows the effects, and last whatever undecidedCase finds. The stages share one
 * design, whose columns turn answers and candidates alike into rows, and one set of keys of
 * answered cases, so that neither of the first two repeats a question.
 */
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitFactor,
  NextQuestion,
} from '../../common/routes/elicitationRouteTypes';
import { missingEffects, openColumns } from './caseFit';
import { askedValues, designColumns, isDiscrete, referenceCase, rowOf } from './design';
import { caseKey, weightOf } from './expertAnswers';
import { checkRequest } from './fit';
import { openDirections, totalVariance } from './leastSquares';
import { undecidedCase } from './undecidedCase';

/** The case that the expert should be asked about next; null when the answers say enough. */
export function nextQuestion(request: ElicitationFitRequest): NextQuestion | null {
  checkRequest(request);
  const { child, parents, interactions = [], answers, partitionBy, everyCase } = request;
  if (partitionBy?.length || everyCase) return null;
  const ranked = child.type === 'Ranked';
  const stepped = parents.filter((factor) => ranked || factor.coding === 'equalSteps');
  const codings = Object.fromEntries(stepped.map(({ id }) => [id, 'equalSteps' as const]));
  const columns = designColumns(parents, interactions, { shapes: {}, codings });
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const answered = new Set(answers.map(({ config }) => caseKey(config, parents)));

  const open = openDirections(rows, columns.length);
  const unmeasured = missingEffects(openColumns(open, columns), columns, parents).find(
    ({ config }) => !answered.has(caseKey(config!, parents)),
  );
  if (unmeasured) return { config: unmeasured.config! };

  // With equal steps one slope stands for all states, so one moved state per factor is enough to
  // ask about.
  const candidates = singleChanges(parents, interactions, (factor) => stepped.includes(factor)).filter(
    (config) => !answered.has(caseKey(config, parents)),
  );
  if (!candidates.length) return undecidedCase(request) ?? null;
  // Effects are compared over the range in which they are asked about, whatever their unit.
  const asked = candidates.map((config) => rowOf(columns, config));
  // A factor seen at 0 and 200 is divided by 200 and so runs from 0 to 1; a column that is 0
  // throughout is divided by 1, not by 0.
  const sizes = columns.map((_, i) => Math.max(...[...rows, ...asked].map((row) => Math.abs(row[i]))) || 1);
  const scaled = (row: Float64Array) => row.map((x, i) => x / sizes[i]);
  const known = rows.map(scaled);
  // The last weight belongs to the candidate, whose row is appended after those of the answers.
  const weights = [...answers.map(weightOf), weightOf({ id: '', config: {} })];
  const variances = asked.map((row) => totalVariance([...known, scaled(row)], weights));
  // On a tie the earliest candidate wins, also when each variance is infinite because one more
  // answer can't settle all effects.
  return { config: candidates[variances.indexOf(Math.min(...variances))] };
}

/** The usual case with one factor moved, and with both factors of each interaction moved. */
function singleChanges(
  parents: FitFactor[],
  interactions: { parents: [string, string] }[],
  isStepped: (factor: FitFactor) => boolean,
): ElicitationCase[] {
  const usual = referenceCase(parents);
  const valuesOf = (factor: FitFactor | undefined) => {
    if (!factor) return [];
    const values = askedValues(factor);
    return isDiscrete(factor) && isStepped(factor) ? values.slice(-1) : values;
  };
  const single = parents.flatMap((factor) =>
    valuesOf(factor).map((value) => ({ ...usual, [factor.id]: value })),
  );
  // Two values of one factor and three of the other give six cases; an id that matches no parent
  // gives none.
  const joint = interactions.flatMap(({ parents: [first, second] }) => {
    const [a, b] = [first, second].map((id) => valuesOf(parents.find((factor) => factor.id === id)));
    return a.flatMap((x) => b.map((y) => ({ ...usual, [first]: x, [second]: y })));
  });
  return [usual, ...single, ...joint];
}
