/*
 * Fits a table part by part when some of its factors split it, then joins the results into one
 * answer. The parts are the combinations of the splitting factors' states; those with a fixed
 * outcome are not fitted. The others either share fits over all their answers, or each get a fit
 * that does not see the splitting factors. `merged` walks the parts in order to collect status,
 * terms and open questions, and its `figures` find a case's part before asking that part's fit.
 */
import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  FitStatus,
  FittedFigures,
  FittedPart,
  FixedOutcome,
} from '../../common/routes/elicitationRouteTypes';
import type { CaseFit } from './caseFit';
import { type Parts, partKey, partWords } from './design';
import { fixedExpression } from './writing';

type FitCases = (request: ElicitationFitRequest, parts?: Parts) => CaseFit;
type Part = Parts['parts'][number];

interface PartitionedFit {
  fit: ElicitationFit;
  figures: CaseFit['figures'];
  /** One for each part, in order. */
  expressions: (string | null)[];
  by: string[];
}

/**
 * From best to worst: `worseStatus` compares positions here, so a reordering changes which status
 * a split table reports.
 */
const STATUSES: FitStatus[] = ['exact', 'fitted', 'underdetermined', 'infeasible'];

function worseStatus(a: FitStatus, b: FitStatus): FitStatus {
  return STATUSES.indexOf(b) > STATUSES.indexOf(a) ? b : a;
}

/** A table split by some factors: parts of their own, or parts that share the effects of the other factors. */
export function fitPartitions(request: ElicitationFitRequest, fitCases: FitCases): PartitionedFit {
  const by = request.partitionBy!;
  const settings = request.partitions ?? {};
  const parts = partsOf(request, by);
  const open = parts.filter(({ key }) => !entryOf(settings, key)?.fixed);
  // Sharing is the default: a part without settings counts as sharing, and one such part draws in
  // open parts marked 'separate' too. A single open part is fitted alone.
  const shared = open.length > 1 && open.some(({ key }) => entryOf(settings, key)?.effects !== 'separate');
  const fits = open.length
    ? shared
      ? sharedFits(request, by, open, fitCases)
      : separateFits(request, by, open, fitCases)
    : new Map();
  return merged(request, by, parts, fits);
}

export function partsOf({ parents }: ElicitationFitRequest, by: string[]): Part[] {
  // Grows the combinations one factor at a time, so the last factor changes fastest: states a, b
  // and 1, 2 give a1, a2, b1, b2. A factor that is not among the parents, or has no states, leaves
  // no parts at all.
  return by
    .reduce<ElicitationCase[]>(
      (cases, id) => {
        const states = parents.find((factor) => factor.id === id)?.states ?? [];
        return cases.flatMap((config) => states.map((state) => ({ ...config, [id]: state })));
      },
      [{}],
    )
    .map((states) => ({ key: partKey(states, by), states }));
}

/** A part with the fit that speaks for it. `own`: the fit is about this part alone, without the partition factors. */
interface PartFit {
  fit: CaseFit;
  own: boolean;
}

/** One fit for all parts, with a baseline for each; a part with a curve of its own takes its part of that curve's fit. */
function sharedFits(
  request: ElicitationFitRequest,
  by: string[],
  parts: Part[],
  fitCases: FitCases,
): Map<string, PartFit> {
  const keys = new Set(parts.map(({ key }) => key));
  const answers = request.answers.filter(({ config }) => keys.has(partKey(config, by)));
  const answersIn = (key: string) => answers.filter(({ config }) => partKey(config, by) === key).length;
  // The part with the most answers; of equals the earlier one stays. Without a starting value the
  // reduce needs at least one part, which the caller's test for more than one ensures.
  const home = parts.reduce((a, b) => (answersIn(b.key) > answersIn(a.key) ? b : a)).key;
  // One fit for each family. Parts of the same family get the very same object, and `merged`
  // relies on that identity to report its terms once.
  const byFamily = new Map<string | undefined, CaseFit>();
  return new Map(
    parts.map(({ key }) => {
      const family = entryOf(request.partitions, key)?.family ?? request.model.family;
      let fit = byFamily.get(family);
      if (!fit) {
        fit = fitCases({ ...request, answers, model: { ...request.model, family } }, { by, parts, home });
        byFamily.set(family, fit);
      }
      return [key, { fit, own: false }];
    }),
  );
}

function separateFits(
  request: ElicitationFitRequest,
  by: string[],
  parts: Part[],
  fitCases: FitCases,
): Map<string, PartFit> {
  const outside = (id: string) => !by.includes(id);
  const fits = new Map<string, PartFit>();
  for (const { key } of parts) {
    // Answers lose the splitting factors, as do parents, interactions and constraints below: these
    // factors do not vary within one part, so they could show no effect.
    const answers = request.answers
      .filter(({ config }) => partKey(config, by) === key)
      .map((answer) => ({ ...answer, config: without(answer.config, by) }));
    // A part without answers gets no entry, and `merged` turns the gap into an open question.
    if (!answers.length) continue;
    const family = entryOf(request.partitions, key)?.family ?? request.model.family;
    const fit = fitCases({
      ...request,
      model: { ...request.model, family },
      parents: request.parents.filter(({ id }) => outside(id)),
      interactions: request.interactions?.filter(({ parents }) => parents.every(outside)),
      constraints: request.constraints?.filter(({ parent }) => outside(parent)),
      answers,
    });
    fits.set(key, { fit, own: true });
  }
  return fits;
}

function without(config: ElicitationCase, ids: string[]): ElicitationCase {
  return Object.fromEntries(Object.entries(config).filter(([id]) => !ids.includes(id)));
}

function merged(
  request: ElicitationFitRequest,
  by: string[],
  parts: Part[],
  fits: Map<string, PartFit>,
): PartitionedFit {
  const { child, partitions = {} } = request;
  const whole: ElicitationFit = {
    status: 'exact',
    expression: null,
    terms: [],
    answers: [],
    missing: [],
    conflicts: [],
    suggestions: [],
    messages: [],
    alternatives: [],
  };
  const fitted: FittedPart[] = [];
  const told = new Set<CaseFit>();
  for (const { key, states } of parts) {
    const fixed = entryOf(partitions, key)?.fixed;
    const part = fits.get(key);
    if (fixed) {
      fitted.push({ key, states, expression: fixedExpression(fixed), status: 'exact' });
      continue;
    }
    const name = partWords(states, request.parents);
    if (!part) {
      const missing = [
        { parent: by[0], message: `${name}: no answer yet.`, config: { ...referenceOf(request), ...states } },
      ];
      whole.status = worseStatus(whole.status, 'underdetermined');
      whole.missing.push(...missing);
      fitted.push({ key, states, expression: null, status: 'underdetermined', missing });
      continue;
    }
    const { fit, own } = part;
    const expression = fit.expression(own ? undefined : key);
    // A shared fit can be open elsewhere and still give this part a formula, so the part counts as
    // fitted while the whole takes the fit's own status.
    const status = fit.status === 'underdetermined' && expression ? 'fitted' : fit.status;
    // A separate fit asks about cases without the splitting factors; the part's states complete
    // them.
    const missing = own
      ? fit.missing.map((each) => ({ ...each, config: { ...each.config, ...states } }))
      : fit.missing;
    fitted.push({
      key,
      states,
      expression,
      family: fit.family,
      status,
      alternatives: fit.alternatives,
      missing,
    });
    whole.status = worseStatus(whole.status, fit.status);
    // A shared fit judges answers of other parts too. Taking just this part's ids gives each
    // answer the verdict of the curve that speaks for its part.
    const here = new Set(
      request.answers.filter(({ config }) => partKey(config, by) === key).map(({ id }) => id),
    );
    whole.answers.push(...fit.answers.filter(({ id }) => here.has(id)));
    if (told.has(fit)) continue;
    // A part with a curve of its own tells its effects apart from those that the others share.
    const apart = own || told.size > 0;
    const prefix = apart ? `${name}: ` : '';
    told.add(fit);
    whole.family ??= fit.family;
    whole.link ??= fit.link;
    whole.terms.push(
      ...fit.terms.map((term) =>
        apart ? { ...term, key: `${key}/${term.key}`, label: prefix + term.label } : term,
      ),
    );
    whole.messages.push(...fit.messages.map((message) => prefix + message));
    const known = new Set(whole.suggestions.map(({ message }) => message));
    whole.suggestions.push(...fit.suggestions.filter(({ message }) => !known.has(message)));
    // What is open or contradictory among shared answers is so for every curve.
    if (apart && !own) continue;
    whole.missing.push(...missing.map((each) => ({ ...each, message: prefix + each.message })));
    whole.conflicts.push(...fit.conflicts);
    // Alternatives of separate fits stay with their parts in `fitted`.
    if (!own) whole.alternatives.push(...fit.alternatives);
  }
  return {
    fit: { ...whole, partitions: fitted },
    by,
    expressions: fitted.map(({ expression }) => expression),
    // The case must still name the splitting factors, since they choose the part. They are dropped
    // only for a fit that never saw them; an open part without a fit gives undefined.
    figures(config) {
      const key = partKey(config, by);
      const fixed = entryOf(partitions, key)?.fixed;
      if (fixed) return fixedFigures(fixed, child.states);
      const part = fits.get(key);
      return part?.fit.figures(part.own ? without(config, by) : config);
    },
  };
}

export function fixedFigures(fixed: FixedOutcome, states: string[] = []): FittedFigures {
  // A fixed number has no spread, so its quantiles are the number itself. A fixed state gets
  // probability 1 and the others 0: of Low, Mid and High, a fixed High gives 0, 0, 1.
  if ('value' in fixed) {
    const { value } = fixed;
    return { value, typical: value, low10: value, high10: value, high100: value };
  }
  return { probabilities: states.map((state) => Number(state === fixed.state)) };
}

function referenceOf({ parents }: ElicitationFitRequest): ElicitationCase {
  return Object.fromEntries(parents.map(({ id, reference }) => [id, reference]));
}
