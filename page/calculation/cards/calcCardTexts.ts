/*
 * Builds the wording of the calculation card: formatted figures, labelled rows with their
 * tooltips, and the glossary entries that explain the terms. The row functions are independent of
 * each other and work only from their arguments, so they can be called in any order. Each returns
 * a `FactRow`, and the caller decides which rows apply. The longer explanations are constants, and
 * several of them describe rules that are applied in code elsewhere, so the two have to change
 * together.
 */
import type { NetworkDiagnostics } from '../../../common/document/resultTypes';
import { counted } from '../../../common/text/countTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import {
  type AccuracyDisplay,
  errorForDisplay,
  halfWidthToDisplay,
  tQuantileFor,
} from '../../engine/figures/figureAccuracy';
import { formatProbability, numberFormatter } from '../../engine/figures/figureTexts';
import { percentWords, UNSAMPLED_WORDS } from '../precision/precisionWords';

const plain = numberFormatter(1);

/** A figure with five digits; "—" for none. */
export function figureText(value: number | null | undefined): string {
  // NaN is caught before the infinities, since `Number.isFinite` is false for it as well and it
  // would come out as "−∞".
  if (typeof value !== 'number' || Number.isNaN(value)) return '—';
  if (!Number.isFinite(value)) return value > 0 ? '∞' : '−∞';
  return plain(value);
}

/** How a network's particle count was settled and what precision it gave; "" when the engine did not say. */
export function networkPrecisionText(
  { accuracy, relSe, relCi, targetSe }: NetworkDiagnostics,
  display: AccuracyDisplay,
  replicates: number | undefined,
  particles: number,
  word: 'exact' | 'computed' = 'exact',
): string {
  // What was reached and what was asked are put in the same display unit, so that the two
  // percentages in one sentence can be compared.
  const reached = errorForDisplay(display, relSe, relCi, replicates, particles);
  const asked = halfWidthToDisplay(targetSe, display, replicates, particles);
  // Starts with its own separator, so it can be appended to a sentence without leaving a stray dot
  // when nothing is known.
  const tail =
    reached === undefined ? '' : ` · centre within about ${percentWords(reached)} for 9 in 10 nodes`;
  // The requested precision is mentioned only for 'met', 'ceiling' and 'declined'. A 'ceiling' run
  // with both figures reads "at the maximum you set; you asked for …", followed by the tail.
  // 'exact' takes no tail, and `word` picks its phrase.
  switch (accuracy) {
    case 'met':
      return `as requested${asked === undefined ? '' : ` (${percentWords(asked)})`}${tail}`;
    case 'ceiling':
      return `at the maximum you set${asked === undefined ? '' : `; you asked for ${percentWords(asked)}`}${tail}`;
    case 'declined':
      return `as far as the draws of a dynamic network allow${asked === undefined ? '' : `; you asked for ${percentWords(asked)}`}${tail}`;
    case 'raised':
      return `run at the maximum to serve the networks it feeds${tail}`;
    case 'fixed':
      return `as calculated (${particles.toLocaleString('en-GB')} particles)${tail}`;
    case 'exact':
      return UNSAMPLED_WORDS[word];
    default:
      return '';
  }
}

/** A line of the card: what it is called, its value, and what the value means. */
export interface FactRow {
  label: string;
  value: string;
  tip?: string;
}

/** How likely the case's observations are together. `observesNumber`: one of them has a density, not a probability. */
export function evidenceRow(log: number, observations: number, observesNumber: boolean): FactRow {
  // A density can exceed 1, so it is not turned into a probability; only the logarithm is shown.
  if (observesNumber)
    return {
      label: 'Evidence log-density',
      value: `${plain(log)}  (relative)`,
      tip: 'Relative log-density of the evidence. A continuous observation has a density, not a probability, so this is comparable across runs with the same observed nodes rather than an absolute figure.',
    };
  // The exponential falls to exactly 0 once the logarithm is below about -745. A log of -10 still
  // gives 0.0000454 and is shown as a probability, while -800 gives 0 and goes on to the last row.
  const p = Math.exp(log);
  if (p > 0 && Number.isFinite(p))
    return {
      label: 'P(evidence)',
      value: formatProbability(p),
      tip: 'Joint probability of all the observations in this case. Larger (closer to 1) means the evidence is more typical under the model.',
    };
  // The logarithm stands in the value itself, because "≈0" alone would look the same for every
  // case with that little probability.
  return {
    label: 'P(evidence)',
    value: `≈0  (log ${plain(log)})`,
    tip: `Joint probability of all ${observations} observations. Their product is far below the smallest representable number, so it shows as ≈0 — this is expected with many observations, not a failure. The finite, meaningful value is the log-evidence (${withMinusSign(log.toFixed(1))}); less negative = more typical.`,
  };
}

interface ParticleCounts {
  /** The network ran with. */
  particles: number;
  /** It was asked for a precision, or climbed by itself. */
  raised: boolean;
  /**
   * Read only when `differs` is true.
   */
  ceiling: number;
  /**
   * Decided by the caller; `particlesRow` does not compare the two counts itself.
   */
  differs: boolean;
}

/**
 * With 4,000 particles, a ceiling of 10,000 and `raised` set, the value is "4,000  ·  of a 10,000
 * maximum". Without `raised` the last word is "ceiling".
 */
export function particlesRow({ particles, raised, ceiling, differs }: ParticleCounts): FactRow {
  const count = particles.toLocaleString('en-GB');
  return differs
    ? {
        label: 'Particles used',
        value: `${count}  ·  of a ${ceiling.toLocaleString('en-GB')} ${raised ? 'maximum' : 'ceiling'}`,
      }
    : { label: 'Particles', value: count };
}

/**
 * Needs at least two replicates, as Student's t has no meaning on zero degrees of freedom. For a
 * 90% interval the factor is about 6.31 with two replicates and 2.35 with four, which is the
 * difference that the tooltip describes. The particles of each are rounded: 10,000 over 3 shows as
 * 3,333.
 */
export function replicatesRow(replicates: number, particles: number): FactRow {
  const freedom = replicates - 1;
  return {
    label: 'Replicates',
    value: `${replicates} × ${Math.round(particles / replicates).toLocaleString('en-GB')} particles`,
    tip: `The run was split into ${replicates} independent particle-seed replicates; every sampling error is the spread of the statistic across them (÷ √${replicates}). The 90% interval uses Student's t on ${counted(freedom, 'degree')} of freedom (×${tQuantileFor(replicates, particles).toFixed(2)} the standard error) — two replicates give a wide interval, four a tighter one.`,
  };
}

/**
 * Missing groups count as 0 and read as "all at once", just like a single group. Three groups with
 * 1,200 refilled particles give "introduced one at a time (3 groups), 1,200 particles refilled".
 */
export function observationsRow({ evidenceGroups = 0, refilled }: NetworkDiagnostics): FactRow {
  // Empty text for 0 or none, which both branches below rely on: one then leaves out its comma,
  // the other says that there was no depletion.
  const drawn = refilled ? `${refilled.toLocaleString('en-GB')} particles refilled` : '';
  return {
    label: 'Observations',
    value:
      evidenceGroups > 1
        ? `introduced one at a time (${evidenceGroups.toLocaleString('en-GB')} groups)${drawn && `, ${drawn}`}`
        : `conditioned on all at once (${drawn || 'no particle depletion'})`,
    tip: "How the run conditioned on this case's observations. All at once: the prior draws already contained particles consistent with every observation. One at a time: the joint start was depleted (fewer than a tenth of the particles were consistent with all the observations together), so the engine introduced them in order and re-drew the particles the earlier observations had emptied. Both 'one at a time' and 'refilled' are depletion signals: the budget rule jumps the particle count four-fold on them.",
  };
}

/**
 * A single particle paired by position is enough for the longer wording. With 9,000 exact and
 * 1,000 approximate of 10,000, both counts are named; with none approximate, only the total is.
 */
export function pairingRow({
  exact,
  approximate,
  total,
}: NonNullable<NetworkDiagnostics['pairing']>): FactRow {
  const all = total.toLocaleString('en-GB');
  return {
    label: 'Source pairing',
    value:
      approximate > 0
        ? `${exact.toLocaleString('en-GB')} of ${all} particles paired by shared ancestor; ${approximate.toLocaleString('en-GB')} paired by position`
        : `all ${all} particles paired by shared ancestor`,
    tip: "This network reads two or more One-way sources that share an ancestor. Each of its particles is paired with the source particles that agree on that ancestor, so the correlation between the sources is kept. A particle 'paired by position' is one no matching source particle existed for (the sources' particle counts were not multiples of the ancestor's), so it reads the sources as if they were independent; figures here rest on those approximate pairings. Running the sources at matching counts removes them.",
  };
}

/**
 * Explains the phrases of `networkPrecisionText`: the maximum you set belongs to 'ceiling',
 * feeding other networks to 'raised', and "9 in 10" to the tail.
 */
export const PRECISION_ROW_TIP =
  "How this network's particle count was settled and the precision reached: a sign-off run stops when 9 in 10 of the network's sampled nodes are within the sign-off precision, or at the maximum you set; a network that feeds others through One-way links is run at the maximum so every fed network reads one particle per particle.";

/**
 * Conditional probabilities multiply to the joint one by the chain rule: 0.5 followed by 0.1 gives
 * 0.05, and the 0.1 is the surprise.
 */
export const SURPRISE_TIP =
  "Each observation's probability given the observations introduced before it (its conditional evidence). The smallest is the observation the model found least plausible in the light of the rest — the place to look when a case seems to have surprised the model. These multiply to the case's joint probability above.";

/**
 * The half-width is the standard error times a t quantile. With many degrees of freedom that is
 * about 1.645, so a standard error of 2 becomes roughly ±3.3.
 */
export const ACCURACY_DISPLAY_TIP =
  "How every sampling precision is shown — here, on each node's statistics card and in Tail & risk. '90% interval' is the half-width of a 90% interval on the ESTIMATE (the value the run is estimating lies within ± this of the reported figure, 90% of the time); it is precision on the estimate, not the spread of the quantity. 'Standard error' is the raw ±1 SE.";

type Term = readonly [term: string, meaning: string];

/**
 * "Not yet readable" is quoted from the error text of `sampledRow` and has to match it.
 */
export const PARTICLE_TERMS: readonly Term[] = [
  [
    'P(evidence)',
    'the joint probability of all the observations. With many observations it is astronomically small and shows as ≈0; the log value is the finite figure (less negative = the evidence is more typical under the model).',
  ],
  [
    'Effective particles',
    'the weighted-particle-equivalent count the run kept, as a share of the particles. Near 100% is healthy; low means the evidence left few particles carrying the weight.',
  ],
  [
    '90% interval half-width (9 in 10 nodes)',
    'for 9 in 10 of the network\'s nodes, the 90% interval on the mean is no wider than ± this, relative to the node\'s own scale (max(|mean|, SD)). It is the figure Run to precision (whole model) runs until. With "Precision shown as" set to standard error the line shows the raw relative SE instead.',
  ],
  [
    '± 90% interval / ± SE',
    'the precision of the chosen statistic (mean, or a percentile), measured across independent seed replicates: the half-width of a 90% interval on the estimate (t on replicates−1 df × the standard error), or the raw standard error. It is the precision of the ESTIMATE, not the spread of the quantity.',
  ],
  [
    'Is it precise enough?',
    'that depends on what the figure is for. Within ±1% it is settled to its third digit; within ±5% it is a sound working figure; a band wider than the figure itself is "not yet readable". A model is not wrong for having wide figures: it has been run with few particles. To tighten one figure you will quote, use Run to precision with the one-figure rule; to tighten everything, Run to precision (whole model).',
  ],
];

/**
 * Shared by both entropy lists below, so a change here shows in each.
 */
const ADVISORY: Term = [
  'Engine advisory',
  'shown only when the junction tree this network would build is actually large enough to be slow or to risk running out of memory (from the real structure probe), not merely because the network has simulation nodes.',
];

/**
 * The factor of 2 is the one that `isUnconverged` tests; changing it there makes this text wrong.
 */
export const ENTROPY_ERROR_TERMS: readonly Term[] = [
  [
    'target / entropy error',
    'the convergence tolerance each simulation node aims for, and the entropy error it actually settled at. Dynamic Discretisation stops a node once it plateaus within ~2× the target, so a value up to ~2× target is converged; a node well beyond that (flagged) hit the iteration/state limit without reaching the target.',
  ],
  ADVISORY,
];

/**
 * Words for results that carry an entropy but no entropy error, where `convergenceRows` can order
 * the nodes only by entropy.
 */
export const ENTROPY_TERMS: readonly Term[] = [
  [
    'marginal entropy',
    "the Shannon entropy of each simulation node's marginal (higher = a wider, more uncertain distribution). A descriptive statistic, not a convergence measure. (This engine build doesn't report the per-node entropy error; recalculate on a newer engine to see convergence here.)",
  ],
  ADVISORY,
];
