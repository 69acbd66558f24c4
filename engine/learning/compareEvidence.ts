/*
 * Weighs networks against each other by the logarithm of their evidence. For one candidate after
 * another it takes a closed form where the kind has one, then what `evidenceOf` knows, then the
 * figure that came with the candidate; if one has none of these, the answer is an error that names
 * it. `report` turns the weighed figures into Bayes factors, posterior shares and sentences, and
 * `priorCaution` adds a warning where the width of the priors could decide. Bayes factors leave
 * the prior probabilities of the networks out, while the posterior shares include them.
 */
import type {
  ComparisonCandidate,
  EvidenceComparison,
  WeighedNetwork,
} from '../../common/routes/learningRouteTypes';
import { chanceText } from '../../common/text/chanceText';
import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { isLearnable, kindRules, specOf } from './kinds/kindTable';

type Weighed = Pick<WeighedNetwork, 'id' | 'label' | 'logEvidence' | 'logEvidenceSe' | 'exact' | 'prior'>;

type Evidence = Pick<Weighed, 'logEvidence' | 'logEvidenceSe' | 'exact'>;

/** What another part of the engine knows of a candidate's evidence. */
export type EvidenceSource = (candidate: ComparisonCandidate) => Promise<Evidence | undefined>;

/** Which of several networks the data favour: their evidence, weighed against each other. */
export async function comparedEvidence(
  candidates: ComparisonCandidate[],
  stop: Stop,
  evidenceOf: EvidenceSource = async () => undefined,
): Promise<EvidenceComparison> {
  if (!Array.isArray(candidates) || candidates.length < 2) throw new Refusal('Choose at least two networks.');
  const found = new Map<string, Evidence>();
  for (const candidate of candidates) {
    const logEvidence = await closedEvidence(candidate, stop);
    // Compared with undefined because a log evidence of 0 is a valid figure. `evidenceOf` is asked
    // only where there is no closed form.
    const evidence = logEvidence === undefined ? await evidenceOf(candidate) : { logEvidence, exact: true };
    if (evidence) found.set(candidate.id, evidence);
  }
  const exactCandidates = [...found.keys()];
  // What was found above wins over the candidate's own figure, which merely has to be finite here;
  // null counts as missing.
  const missing = candidates.filter(
    ({ id, logEvidence }) => !found.has(id) && !Number.isFinite(logEvidence ?? Number.NaN),
  );
  if (missing.length) {
    const names = missing.map(({ label }) => `“${label}”`).join(', ');
    return {
      error: `There is no evidence yet for ${names}: calculate ${missing.length === 1 ? 'it' : 'them'} first.`,
      missing: missing.map(({ label }) => label),
      exactCandidates,
    };
  }
  // Priors are relative weights and need not add up to 1: a 3 beside a missing one, which counts
  // as 1, becomes 0.75 and 0.25.
  const priors = candidates.map(({ prior }) => (prior !== undefined && prior >= 0 ? prior : 1));
  const allPriors = priors.reduce((sum, each) => sum + each, 0);
  // Priors of 0 throughout would make the division below 0 / 0.
  if (!(allPriors > 0)) throw new Refusal('Some network needs a prior probability above 0.');
  const weighed = candidates.map((candidate, i): Weighed => {
    const { id, label, evidenceExact = false } = candidate;
    const given = {
      logEvidence: candidate.logEvidence!,
      logEvidenceSe: candidate.logEvidenceSe ?? undefined,
      exact: evidenceExact,
    };
    // The `!` on the given figure holds because candidates with neither a found nor a finite
    // figure have already led to the return above.
    const { logEvidence, logEvidenceSe, exact } = found.get(id) ?? given;
    return {
      id,
      label,
      logEvidence,
      ...(!exact && logEvidenceSe !== undefined && { logEvidenceSe }),
      exact,
      prior: priors[i] / allPriors,
    };
  });
  const compared = report(weighed);
  const effects = new Map<string, PriorEffects>();
  for (const { id, construct = '', spec } of candidates) {
    const rules = spec && isLearnable(construct) ? await kindRules(construct) : undefined;
    // Kinds that count no prior effects get no entry, and `priorCaution` then leaves their
    // networks out.
    const own = rules?.priorEffects?.(specOf(spec));
    if (own) effects.set(id, own);
  }
  return {
    ...compared,
    cautions: [...compared.cautions, ...priorCaution(compared.candidates, effects)],
    exactCandidates,
    userPriors: candidates.some(({ prior }) => prior !== undefined),
  };
}

/** Without any calculation of the network, for kinds that have such a form. */
async function closedEvidence({ construct = '', spec }: ComparisonCandidate, stop: Stop) {
  if (!spec || !isLearnable(construct)) return undefined;
  const rules = await kindRules(construct);
  const own = specOf(spec);
  if (!rules.hasClosedEvidence?.(own)) return undefined;
  // The fixed seed makes any draw repeatable, so that asking twice gives the same evidence.
  const asked = { random: randomStream({ seed: 0 }), stop, found: new Map(), inputs: new Map() };
  return rules.posterior?.(own, asked)?.logEvidence;
}

function report(weighed: Weighed[]) {
  // On a tie the earlier candidate stays best, as only a greater evidence replaces it.
  const best = weighed.reduce((found, each) => (each.logEvidence > found.logEvidence ? each : found));
  // Only differences are exponentiated, since Math.exp(-1000) is already 0. Log evidences of -1000
  // and -1002 with priors of 0.5 give 0.5 and 0.068, hence posteriors of 0.88 and 0.12.
  const shares = weighed.map(({ logEvidence, prior }) => prior * Math.exp(logEvidence - best.logEvidence));
  const all = shares.reduce((sum, each) => sum + each, 0);
  const candidates = weighed.map((each, i) => {
    const difference = best.logEvidence - each.logEvidence;
    // Errors of the two estimates add up as squares: 0.3 and 0.4 give 0.5, so a difference below 1
    // counts as unresolved. Two figures without errors give 0 and are never unresolved.
    const logBfSe = Math.hypot(best.logEvidenceSe ?? 0, each.logEvidenceSe ?? 0);
    const isBest = each === best;
    return {
      ...each,
      best: isBest,
      logBfBestOverThis: difference,
      bfBestOverThis: Math.exp(Math.min(700, difference)),
      logBfSe,
      ...(!isBest && {
        strengthAgainst: strengthOf(difference),
        unresolved: logBfSe > 0 && difference < 2 * logBfSe,
      }),
      posterior: shares[i] / all,
    };
  });
  // `filter` has made a new array, so sorting leaves `candidates` in the order in which they were
  // asked.
  const others = candidates
    .filter((each) => !each.best)
    .sort((a, b) => a.logBfBestOverThis - b.logBfBestOverThis);
  // There is a next one because at least two candidates are required and just one of them is best.
  const [next] = others;
  const unresolved = others.filter((each) => each.unresolved);
  return {
    candidates,
    best: best.id,
    summary: closeCall(
      'The data',
      best.label,
      others.map(({ label, logBfBestOverThis }) => ({ label, log: logBfBestOverThis })),
    ) ?? [
      favouring(`The data favour “${best.label}”`, candidates),
      `Against “${next.label}”, the next best, the evidence is ${strengthOf(next.logBfBestOverThis)}.`,
    ],
    warnings: [],
    cautions: unresolved.map(
      ({ label }) =>
        `“${best.label}” and “${label}” are too close for the sampling error: more particles would tell which the data favour.`,
    ),
  };
}

/** Says how probable the best network is, and which one is more probable by what was thought before. */
export function favouring(
  claim: string,
  candidates: readonly Pick<WeighedNetwork, 'label' | 'best' | 'posterior'>[],
): string {
  const chance = candidates.find(({ best }) => best)!.posterior;
  // Evidence and priors can disagree: with a factor of 5 for A but priors of 0.1 and 0.9, the
  // shares are 0.1 and 0.18, so B is more probable at 0.64.
  const likeliest = candidates.reduce((found, each) => (each.posterior > found.posterior ? each : found));
  return likeliest.posterior > chance
    ? `**${claim}**, but with the prior probabilities “${likeliest.label}” is more probable: **${chanceText(likeliest.posterior)}** against ${chanceText(chance)}.`
    : `**${claim}**, with a probability of **${chanceText(chance)}**.`;
}

type PriorEffects = { count: number; name: string };

/** Where a prior half or twice as wide could turn the verdict round, the reader has to know that it hangs on it. */
function priorCaution(candidates: WeighedNetwork[], effects: ReadonlyMap<string, PriorEffects>): string[] {
  const best = candidates.find((each) => each.best)!;
  const own = effects.get(best.id);
  if (!own) return [];
  const isOpen = ({ id, logBfBestOverThis }: WeighedNetwork) => {
    const other = effects.get(id);
    // A difference this small is no verdict that could turn. The best network, whose difference
    // from itself is 0, drops out here too.
    if (!other || strengthOf(logBfBestOverThis) === STRENGTHS[0][1]) return false;
    // Doubling or halving a prior's width is taken to shift the log evidence by ln 2 per effect.
    // With 2 effects against 5 the limit is 3 × 0.693 = 2.08, a Bayes factor of 8.
    return logBfBestOverThis < Math.abs(own.count - other.count) * Math.LN2;
  };
  const open = candidates.filter(isOpen);
  if (!open.length) return [];
  const names = open.map(({ label }) => `“${label}”`).join(', ');
  // The wording comes from the network with the most effects; on a tie the best one's name stays.
  const { name } = [own, ...open.map(({ id }) => effects.get(id)!)].reduce((a, b) =>
    b.count > a.count ? b : a,
  );
  return [
    `Between “${best.label}” and ${names} it hangs on how large ${name} were thought possible before the data: a prior half or twice as wide could turn the verdict round.`,
  ];
}

/**
 * Must stay in ascending order, because the first bound above the factor decides. The first entry
 * also marks what `closeCall` and `priorCaution` take as undecided.
 */
const STRENGTHS: [below: number, words: string][] = [
  [3, 'barely worth mentioning'],
  [20, 'positive'],
  [150, 'strong'],
  [Infinity, 'very strong'],
];

/** How strong a Bayes factor is, in words. */
export function strengthOf(logFactor: number): string {
  // The cap keeps the factor finite: an infinite one would not be below the last bound, and `find`
  // would return nothing. A log factor of 2 gives 7.4, which is “positive”.
  const factor = Math.exp(Math.min(700, logFactor));
  return STRENGTHS.find(([below]) => factor < below)![1];
}

/** Says so when the best network is hardly better than others; `log`: of its factor over each of them. */
export function closeCall(
  subject: string,
  best: string,
  others: readonly { label: string; log: number }[],
): string[] | undefined {
  const [[, words]] = STRENGTHS;
  const close = others.filter(({ log }) => strengthOf(log) === words).map(({ label }) => `“${label}”`);
  if (!close.length) return undefined;
  // The last close label is kept for the “and”: best A with B and C close reads “A”, “B” and “C”.
  const names = [`“${best}”`, ...close.slice(0, -1)].join(', ');
  return [
    `**${subject} do not tell ${names} and ${close.at(-1)} apart**: the evidence between them is ${words}.`,
  ];
}
