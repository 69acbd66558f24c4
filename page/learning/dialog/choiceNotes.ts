/*
 * Holds the sentences that explain the dialog's modelling choices and picks the one to show. A
 * table is taken by kind, then searched by choice and value, with `other` for values that have no
 * sentence of their own. `poolingAssumption` uses none of the tables: it words how the groups
 * belong together from the pooling and the prior treatment, whatever the kind.
 */
import type { DialogForm, DialogKind } from './dialogForm';

/**
 * A table may leave choices out: only AVERAGE has notes for `withinVar` and `spreadForm`.
 */
type Choice = 'pooling' | 'priorParam' | 'priorTreatment' | 'withinVar' | 'spreadForm';

/** The notes of a choice by its values; `other` is for every value without its own. */
type Notes = Partial<Record<Choice, Record<string, string> & { other: string }>>;

/**
 * Serves as the fallback too, so a new kind that should not speak of trials and successes needs
 * its own table. In the wording by mean and strength, μ = 0.2 with κ = 10 is the same prior as α =
 * 2 and β = 8.
 */
const PROBABILITY: Notes = {
  pooling: {
    shared: 'Every group has the same chance of success: all the trials are pooled into one estimate of p.',
    other:
      'Each group has its own chance of success p. With a learned prior the groups are tied together, and each is pulled towards the average, the more so the less data it has (partial pooling).',
  },
  priorParam: {
    ab: 'Describe the prior as successes (α) and failures (β) you have notionally already seen.',
    meanSpread:
      'Describe the prior as an average chance of success (μ) and how far chances spread around it (s) — recommended when the prior is learned.',
    other:
      'Describe the prior as an average chance of success (μ) and how many trials’ worth of evidence it carries (κ = α + β).',
  },
  priorTreatment: {
    fixed: 'You give the prior as numbers; everything is then learned exactly.',
    other:
      'The prior’s own values are learned from the data too, each from a prior you choose — needed for partial pooling.',
  },
};

/**
 * The pull towards the mean in numbers: with μ = 6 and τ = 2, a group whose estimate is 10 with
 * standard error 2 lands halfway, at 8; with standard error 1 it keeps 4/(4 + 1) of its distance
 * and lands at 9.2.
 */
const AVERAGE: Notes = {
  pooling: {
    shared: 'Every group has the same true mean: all the data are pooled into one estimate of θ.',
    other:
      'Each group has its own true mean θ. With a learned prior the groups are drawn from one population, and each is pulled towards its mean, the more so the less data it has (partial pooling).',
  },
  priorTreatment: {
    fixed: 'You give the population mean (μ) and the between-group spread (τ) as numbers.',
    other:
      'The population mean (μ) and between-group spread (τ) are learned from the data too, each from a prior you choose.',
  },
  withinVar: {
    known:
      'You have a summary per group: its estimate (e.g. a mean) and that estimate’s standard error, as from a published study.',
    common:
      'You have the raw measurements per group, and the groups share one spread (σ) within them, learned from all the data.',
    other: 'You have the raw measurements per group, and each group has its own spread (σ) within it.',
  },
  spreadForm: {
    precision: 'Give a typical size for each spread and how much that guess should count.',
    other: 'Write your own prior distribution for each spread (a standard deviation).',
  },
};

/**
 * `ownLaw` needs its own sentence: without one the lookup would take `other`, which says that the
 * prior is learned from the data.
 */
const EVENTS: Notes = {
  pooling: {
    shared:
      'Every group has the same event rate: all the events and all the exposure are pooled into one estimate.',
    other:
      'Each group has its own event rate. With a learned prior the groups are tied together, and each is pulled towards the average, the more so the less exposure it has (partial pooling).',
  },
  priorTreatment: {
    fixed:
      'You give the prior as numbers (a mean rate and its strength); everything is then learned exactly.',
    ownLaw: 'You give the prior of the rate as a distribution.',
    other:
      'The population’s average rate and strength are learned from the data too, each from a prior you choose — needed for partial pooling.',
  },
};

const LIVES: Notes = {
  pooling: {
    shared: 'Every group lasts the same: all the units are pooled into one estimate.',
    other:
      'Each group has its own life. With a learned prior the groups are tied together, and each is pulled towards the average, the more so the fewer units it has (partial pooling).',
  },
  priorTreatment: {
    fixed: 'You give the prior as numbers (a typical life and how sure you are of it).',
    ownLaw: 'You give the prior as a distribution.',
    other:
      'The population of group lives is learned from the data too, from priors you choose — needed for partial pooling.',
  },
};

/**
 * `fixed` differs from the other tables here: the priors follow from a centre and a spread, and
 * the user does not give them directly.
 */
const FIT: Notes = {
  pooling: {
    shared: 'Every group has the same distribution: all the values are pooled into one fit.',
    other:
      'Each group has its own location (or scale, or rate), while the family’s spread or shape is shared. With a learned prior the groups are tied together, and each is pulled towards the average, the more so the fewer values it has.',
  },
  priorTreatment: {
    fixed: 'The priors are set from the centre and spread below, wide enough for the data to decide.',
    other: 'The population of group parameters is learned from the data too — needed for partial pooling.',
  },
};

/**
 * betaBinomial, multinomial and reliabilityGrowth have no entry and get their notes from
 * PROBABILITY.
 */
const NOTES: Partial<Record<DialogKind, Notes>> = {
  normal: AVERAGE,
  eventRate: EVENTS,
  lifetime: LIVES,
  distributionFit: FIT,
};

/** What a choice means, in a sentence under it; "" where there is nothing to say. */
export function learningChoiceNote(kind: DialogKind, choice: Choice, value: string): string {
  // The fallback works for whole tables only. A choice that a kind's own table lacks is not sought
  // in PROBABILITY, so `priorParam` for `normal` gives "".
  const notes = (NOTES[kind] ?? PROBABILITY)[choice];
  // `learned` has no entry under `priorTreatment` in these tables, so it is `other` that describes
  // it.
  return notes?.[value] ?? notes?.other ?? '';
}

/** How the groups are taken to belong together. */
export function poolingAssumption(
  pooling: DialogForm['pooling'] | undefined,
  priorTreatment: DialogForm['priorTreatment'] | undefined,
  noun = 'group',
): string {
  // Shared pooling decides alone, whatever the prior treatment. The plural is made by adding an s,
  // so `noun` has to be a word that takes one.
  if (pooling === 'shared')
    return `One common effect for every ${noun} (complete pooling): the ${noun}s are assumed not to differ.`;
  if (priorTreatment === 'fixed')
    return `A fixed effect per ${noun} (no pooling): each ${noun} is learned from its own data alone; the ${noun}s share nothing.`;
  // Undefined arguments end here too, as does any treatment but `fixed`.
  return `Random effects (partial pooling): the ${noun}s are drawn from one population whose average and spread are learned, so each borrows strength from the rest.`;
}
