/*
 * Picks the distribution for a node by fitting the candidates and comparing scores, where lower is
 * better. Families that the answers rule out are dropped first; each of the others is then fitted
 * in its forms and represented by the best of them. A family asked for by name is taken or
 * refused, never swapped for another. Otherwise the order of the rows settles near ties.
 */
import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationFitRequest,
  FitAlternative,
  FitAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { Refusal } from '../work/refusal';
import { type FamilyFacts, type FamilyRow, familiesFor, familyFacts, isAutomatic } from './families';
import { type FamilyLaw, familyLaw } from './familyLaw';

/** A curve whose score is lower by less is not worth leaving a more usual one for. */
const BARELY = 0.02;

type Asked = Pick<ElicitationFitRequest, 'child' | 'model' | 'answers'>;

/** The kind of curve that was asked for, or of those that may be taken unasked the one whose fit has the lowest score. */
export function chooseFamily<Fit extends { score: number }>(
  request: Asked,
  fitForm: (row: FamilyRow, law: FamilyLaw, facts: FamilyFacts) => Fit | undefined,
): { row: FamilyRow; fit: Fit; alternatives: FitAlternative[] } {
  const { child, model, answers } = request;
  const { family = 'auto' } = model;
  const rows = familiesFor(child.type);
  if (family !== 'auto' && !rows.some((row) => row.family === family))
    throw new Refusal(`This node cannot be fitted to “${family}”.`);
  const suited = rows.flatMap((row) => {
    const facts = familyFacts(row, request);
    const problem = typeof facts === 'string' ? facts : unsuited(row, facts, answers);
    if (problem && row.family === family) throw new Refusal(problem);
    return typeof facts === 'string' || problem ? [] : [{ row, facts }];
  });
  const fitsOf = (tried: typeof suited) =>
    tried.flatMap(({ row, facts }) => {
      const forms = row.forms.flatMap(
        (form) => fitForm(row, familyLaw(row, form, facts, child), facts) ?? [],
      );
      return forms.length ? [{ row, fit: forms.reduce((a, b) => (b.score < a.score ? b : a)) }] : [];
    });
  const unasked = fitsOf(
    suited.filter(({ row, facts }) => row.family === family || isAutomatic(row, facts, child, answers)),
  );
  // Families that are not taken unasked get their turn only when none of the first group yields a
  // fit.
  const fits = unasked.length ? unasked : fitsOf(suited);
  const [first, ...others] = family === 'auto' ? fits : fits.filter(({ row }) => row.family === family);
  if (!first) throw new Refusal('No distribution can take on these values.');
  // An earlier row keeps its place unless a later one is lower by more than `BARELY`: against
  // 1.00, a score of 0.99 changes nothing, while 0.97 takes over.
  const best = others.reduce((a, b) => (a.fit.score <= b.fit.score + BARELY ? a : b), first);
  const alternatives = fits.map(({ row, fit: { score } }): FitAlternative => {
    const chosen = row === best.row;
    // With a best score of 2 the limit is about 2.2; the small addend leaves room for rounding
    // when the best score is 0.
    const nearTie = !chosen && score <= best.fit.score * 1.1 + 1e-6;
    return { axis: 'family', value: row.family, label: row.label, chosen, score, nearTie };
  });
  return { ...best, alternatives };
}

/** Why the family cannot give the answers. */
function unsuited(
  { label, link, family, kind }: FamilyRow,
  { u, lo, hi, n, least }: FamilyFacts,
  answers: FitAnswer[],
) {
  const typicals = answers.map(({ typical }) => typical!);
  if (family === 'Geometric' && answers.some(({ typical, low10 }) => Math.min(typical!, low10 ?? 1) < 1))
    return `${label} counts from 1; an answer is below.`;
  if ((kind === 'integer' || kind === 'trials') && typicals.some((typical) => typical < 0))
    return `${label} counts from 0; an answer is below.`;
  if (family === 'Binomial') {
    // A textual `n` names the entry of the case that holds the number. An answer equal to it is
    // allowed, and returning here keeps the strict bounds below from applying.
    const beyond = answers.some(
      ({ typical, config }) => typical! > Number(typeof n === 'string' ? entryOf(config, n) : n),
    );
    return beyond ? `${label}: an answer is above the number that it is out of.` : undefined;
  }
  if (link === 'log' && family !== 'Poisson' && family !== 'NegativeBinomial' && family !== 'Geometric') {
    return typicals.every((typical) => typical > u || (!typical && least))
      ? undefined
      : `${label} is for values above ${u}; an answer is not.`;
  }
  if (family === 'TNormal' || link === 'logit') {
    // Both bounds are exclusive, but an answer of 0 is tested as `least`: between 0 and 1 with a
    // `least` of 0.01, 0 passes and 1 does not.
    const inside = typicals.every((typical) => (typical || least) > lo && typical < hi);
    return inside ? undefined : `${label}: an answer is not between ${lo} and ${hi}.`;
  }
  return undefined;
}
