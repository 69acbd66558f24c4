/*
 * Builds the explanatory paragraphs for the choices made in a learning dialog: what the model is,
 * how to read its priors, and which quantities are solved exactly or sampled. The entry point
 * reduces the prior treatment and the pooling to two flags, picks a builder by kind and hands it
 * the raw choices with those flags. The lifetime and probability builders go on to tables keyed by
 * the life law or by the way the prior is given. The result depends on nothing but the choices.
 * The claims about sampling are fixed wording chosen by branches here, so they have to be kept in
 * step with what the engine does.
 */
import type { DialogForm, DialogKind } from './dialogForm';

/**
 * Everything but the kind may be absent, so notes can be asked for from part of a form. The
 * builders fill the gaps themselves: a missing priorParam reads as 'ab', a missing withinVar as
 * 'known', and a missing family gives the exponential text.
 */
export interface MethodChoices
  extends Partial<
    Pick<DialogForm, 'pooling' | 'priorParam' | 'priorTreatment' | 'withinVar' | 'family' | 'overrides'>
  > {
  kind: DialogKind;
}

export interface MethodNotes {
  lines: string[];
  /** Which part is sampled because of a choice. */
  sampled?: string;
}

/**
 * A builder takes the two flags beside the choices so that it need not compare strings itself. It
 * may declare fewer parameters than this, and those whose text never varies take none.
 */
type Notes = (choices: MethodChoices, learned: boolean, perGroup: boolean) => MethodNotes;

/** What the model is, what its priors mean, and what the engine solves exactly. */
export function learningMethodNotes(choices: MethodChoices): MethodNotes {
  // A kind without an entry in METHODS, such as 'normal', gets the notes on group means. METHODS
  // is Partial, so the compiler does not ask for an entry when a kind is added: it would show
  // those notes until it has one.
  const notes = METHODS[choices.kind] ?? averageNotes;
  // Both comparisons are strict, so an absent treatment counts as fixed and an absent pooling as
  // shared.
  return notes(choices, choices.priorTreatment === 'learned', choices.pooling === 'perGroup');
}

/**
 * Added just where the prior is fixed and the rates or probabilities are per group. With a learned
 * prior the population links the groups, and with a shared value there is nothing to pool, so the
 * sentence would be false in both cases.
 */
const NOT_POOLED =
  'The groups are not pooled: with a fixed prior they share nothing. Learn the prior from the data to let them borrow strength from each other.';

/**
 * The text is the same for all choices, since this model has one prior to explain and no pooling
 * to tell apart.
 */
const growthNotes: Notes = () => ({
  lines: [
    'Crow-AMSAA (NHPP Power Law): the failure intensity follows a power law in test time. The growth shape β says how it changes: below 1 the system is improving (reliability growth), 1 is no change, above 1 it is getting worse.',
    'From the failures and the test time come the current failure intensity and MTBF (at the end of the test) and, if asked, the failures to expect from more testing. The number of failures is solved exactly; β is sampled.',
    'The prior of β is wide: the data decide. Use Compare with to weigh growth against no growth (β = 1).',
  ],
});

/** A rate is solved in closed form from a Gamma prior alone. */
function hasSampledRate({ overrides }: MethodChoices): boolean {
  // Missing overrides and a blank text both end as "no prior typed", which counts as solved
  // exactly.
  const { ratePrior = '' } = overrides ?? {};
  // Accepts one plain Gamma call and nothing around it. "Gamma(2, 100)" matches, so the rate is
  // exact. "Gamma(2, 100) + 1" has text after the bracket and "Gamma(sqrt(4), 100)" has brackets
  // inside, so both count as sampled, as does "gamma(2, 100)", because the match is
  // case-sensitive.
  return !!ratePrior.trim() && !/^\s*Gamma\s*\([^()]*\)\s*$/.test(ratePrior);
}

/**
 * A family found in LAW_NOTES supplies its own lines. Anything else, a missing family included,
 * falls through to the exponential. Its typed rate prior is looked at just for a fixed prior,
 * because a learned one takes its rates from the population instead.
 */
const lifetimeNotes: Notes = (choices, learned, perGroup) => ({
  lines:
    LAW_NOTES[choices.family ?? '']?.(learned, perGroup) ??
    exponentialLines(learned, perGroup, !learned && hasSampledRate(choices)),
});

/**
 * The key type is a plain string, so a lookup can come back undefined although the type does not
 * say so; the optional call in lifetimeNotes depends on that to reach the exponential text.
 */
const LAW_NOTES: Record<string, (learned: boolean, perGroup: boolean) => string[]> = {
  // The factors in the text are e to the power σ: e^0.5 is about 1.65 and e^1 about 2.72. A
  // different log base for the life spread would make these figures wrong.
  lognormal: (learned, perGroup) => [
    `LogNormal: the logarithms of the lifetimes are Normal. ${perGroup ? 'Each group has its own typical (median) life' : 'Every unit shares one typical (median) life'}, with one spread σ, the SD of log life, for all groups: 0.5 means lives commonly within a factor of about 1.6 of the typical life, 1 a factor of 2.7.`,
    learned
      ? 'Population: the groups’ typical lives are drawn from one population (on the log scale) whose average and spread are learned.'
      : 'Typical life: your best guess for the median life, in the data’s time units. Life spread: how uncertain that guess is, as an SD of log life; 2 lets the data decide.',
    'The typical lives and σ are sampled, which takes a little longer than the exponential.',
  ],
  // This law is described by a failure rate, not by a life on the log scale as its two neighbours
  // are. Its terms are therefore those of the exponential: μ and cv when learned, typical life and
  // κ when fixed.
  gamma: (learned, perGroup) => [
    `Gamma: the failure rate rises with age (shape k above 1) or falls (below 1), then levels off; k = 1 is the exponential. One shape for all groups, and a failure rate per ${perGroup ? 'group' : 'process'}.`,
    learned
      ? 'Population: each group’s failure rate (1 / mean life) is drawn from a population whose average (μ) and spread between groups (cv) are learned.'
      : 'Typical life: centres the prior of the failure rate (1 / mean life). Strength (κ): how many failures’ worth of evidence that guess carries; 1 is weak.',
    'The rates and the shape are sampled, which takes a little longer than the exponential.',
  ],
  // The 63 % is 1 − 1/e, the share failed at age η whatever the shape k. The spreads are log
  // factors again: e^0.1 is about 1.105, hence ±10 %, and e^2 is about 7.4, hence "a factor of
  // about 7".
  weibull: (learned, perGroup) => [
    `Weibull: the failure rate changes with age. The shape k says how: above 1 it rises (wear-out), below 1 it falls (early failures), 1 is a constant rate. One shape for all groups; the characteristic life η (by when about 63 % have failed) is ${perGroup ? 'per group' : 'shared'}.`,
    learned
      ? 'Population: the groups’ characteristic lives are drawn from one population (on the log scale) whose average and spread are learned, so each group borrows strength from the rest. Spread (s): how much the groups’ lives differ, as a log factor; 0.1 is about ±10 %, 1 a factor of about 2.7.'
      : 'Typical life: your best guess for η, in the data’s time units. Life spread: how uncertain it is, as the SD of log η; 2 means known only to within a factor of about 7, which lets the data decide.',
    'The shape prior covers early failures to strong wear-out. The Weibull is sampled, so it takes a little longer than the exponential, which is solved exactly.',
  ],
};

/**
 * The sampled flag changes the wording of the first line alone. A fixed prior per group gives
 * three lines, the last being NOT_POOLED; the other combinations give two.
 */
function exponentialLines(learned: boolean, perGroup: boolean, isSampled: boolean): string[] {
  // Units that have not failed yet still count as evidence under either wording, which is why
  // "survivors included" stands outside the choice.
  return [
    `Exponential: a constant failure rate, so a unit’s chance of failing in the next hour does not depend on its age. ${isSampled ? 'With the chosen prior the rate is sampled' : 'Solved exactly'}, survivors included.`,
    learned
      ? 'Population: each group’s failure rate is drawn from a population whose average (μ, failures per unit of time) and spread between groups (cv, as a fraction of the average) are learned.'
      : 'Typical life (1 / rate): the mean time to failure you expect, in the data’s time units. Strength (κ): how many failures’ worth of evidence that guess carries; 1 is weak, so the data decide.',
    ...(perGroup && !learned ? [NOT_POOLED] : []),
  ];
}

/**
 * Explains the two number fields for a fixed rate. Those fields disappear once a rate prior is
 * typed, and this text is left out with them.
 */
const MEAN_RATE =
  'Mean rate (μ): the rate you expect, in events per unit of exposure in your units (per hour, per demand, per year). Strength (κ): how many events’ worth of evidence that guess carries; 1 is weak (the default: the rate could be several times larger or smaller), 10 or more is firm.';

/**
 * For a fixed prior the lines depend on the typed rate prior and on the pooling. With "Gamma(2,
 * 100)" typed and rates per group, the first line says exact, MEAN_RATE is dropped and NOT_POOLED
 * is added, so two lines remain. With nothing typed there are three.
 */
const eventNotes: Notes = (choices, learned, perGroup) => ({
  lines: learned
    ? [
        perGroup
          ? 'Partial pooling: each group has its own rate, drawn from a population of rates whose average and spread are learned from all the groups together. Each rate is still solved exactly given the population.'
          : 'One rate shared by every group, with its prior learned as well.',
        'Population average (μ): the average rate across groups, in events per unit of exposure. Spread between groups (cv): how much the groups’ rates differ, as a fraction of the average; 0.1 means within about 10 % of it, 1 that they commonly differ by the size of the average itself.',
        'Suggested priors: for the average (μ) Uniform(0, an upper bound well above any rate you expect); for the spread (cv) Uniform(0.05, 3), flat from nearly alike to very different, so the data decide how far the groups differ. Both are sampled; the rates themselves are exact.',
      ]
    : [
        hasSampledRate(choices)
          ? `With the chosen prior ${perGroup ? 'each group’s rate' : 'the rate'} is sampled.`
          : perGroup
            ? 'Each group’s rate is solved exactly from its own events and exposure.'
            : 'Solved exactly from the events and the exposure.',
        ...(choices.overrides?.ratePrior ? [] : [MEAN_RATE]),
        ...(perGroup ? [NOT_POOLED] : []),
      ],
});

/**
 * A worked case of the splitting: shares of 0.5, 0.3 and 0.2 give q_A = 0.5 and q_B = 0.3 / 0.5 =
 * 0.6. The last category gets 0.5 × (1 − 0.6) = 0.2, so three categories need two q nodes.
 */
const shareNotes: Notes = () => ({
  lines: [
    'A multinomial model with a Dirichlet prior, solved exactly from the counts. The result is each category’s share (p_A, p_B …); the shares always add up to one.',
    'Prior count (α) per category: read it as counts already seen. 1 for every category is no opinion, 0.5 is weaker still, larger counts are a firmer belief.',
    'How it is built: the shares are split off one at a time. q_A is A’s share of the whole, q_B is B’s share of what is left after A, and so on; the last category takes what remains, so there is one q fewer than there are categories. The q nodes are working nodes, hidden unless you show working.',
  ],
});

/**
 * Learning the prior changes what is sampled as well as what the parameters mean, so the two cases
 * have separate builders and separate tables.
 */
const probabilityNotes: Notes = (choices, learned, perGroup) =>
  learned ? learnedProbability(choices, perGroup) : fixedProbability(choices, perGroup);

/**
 * The one builder that fills in the sampled remark, because here a choice of the user's turns an
 * exact solution into a sampled one. The default 'ab' matches the one used when a stored construct
 * is read back into the form.
 */
function learnedProbability({ priorParam = 'ab' }: MethodChoices, perGroup: boolean): MethodNotes {
  const first = perGroup
    ? 'Partial pooling: each group has its own probability, and how they vary is learned from all the groups together.'
    : 'One probability shared by every group, with its prior learned as well.';
  return {
    lines: [first, ...LEARNED_PRIORS[priorParam](perGroup)],
    sampled: perGroup
      ? 'Each group’s probability is still solved exactly once its prior is known, but learning the prior itself is sampled, which takes a little longer. With a fixed prior everything is exact.'
      : 'Learning the prior of a single shared probability is sampled and adds little over a fixed prior, which is solved exactly.',
  };
}

/**
 * Functions rather than strings, because the same parameter means different things: between
 * groups, a spread is how much they differ, while for one shared probability it is how uncertain
 * the prior is. Being a full Record, the table must get an entry for any new way of giving the
 * prior.
 */
const LEARNED_PRIORS: Record<DialogForm['priorParam'], (perGroup: boolean) => string[]> = {
  meanSpread: (perGroup) => [
    perGroup
      ? 'Population mean (μ): the average chance of success across all groups. Spread between groups (s): how much the groups’ chances differ, as a fraction of the widest they could; near 0 the groups are alike, near 1 they are anywhere from 0 to 1.'
      : 'Mean (μ): the chance of success. Spread (s): how uncertain the prior is, as a fraction of the widest it could be.',
    'Recommended: priors that are flat on the population mean (μ) and on the spread (s), so the data decide how far the groups differ (a flat prior on the sample size κ, or on α and β, quietly favours groups that hardly differ).',
  ],
  // What the pull of κ trials amounts to: with μ = 0.2 and κ = 10, a group with 6 successes in 10
  // trials gets (6 + 0.2 × 10) / (10 + 10) = 0.4, halfway between its own 0.6 and the population's
  // 0.2.
  meanConc: (perGroup) => [
    perGroup
      ? 'Population mean (μ): the average chance of success across all groups. Notional sample size (κ): how alike the groups are. Each group’s probability behaves as if κ trials pulled it towards μ, so a large κ means groups close to μ, and a small κ lets them differ.'
      : 'Mean (μ): the chance of success. Notional sample size (κ): how many trials’ worth of evidence the prior carries.',
    'Suggested priors: a flat one for the population mean (μ), which must stay between 0 and 1; notional sample size (κ) Uniform(1, 100), which must be above 0, with an upper bound well beyond the group sizes so the data decide.',
  ],
  // The same prior in other terms: α = 2 and β = 8 have the average 2 / 10 = 0.2 and the notional
  // sample size 10, which is μ = 0.2 with κ = 10.
  ab: (perGroup) => [
    perGroup
      ? 'α and β describe how the groups’ probabilities spread: α / (α + β) is their average and α + β the notional sample size (how alike they are).'
      : 'α and β: successes and failures already seen, learned from the data.',
    'Suggested priors: Uniform(0.5, 50) for α and for β; widen the upper bound if you expect very consistent groups.',
  ],
};

/**
 * Plain strings suffice here: a fixed prior reads the same whether it serves one shared
 * probability or is applied to each group.
 */
const FIXED_PRIORS: Record<DialogForm['priorParam'], string> = {
  meanSpread:
    'Mean (μ): the chance of success you expect, between 0 and 1. Spread (s): how uncertain that guess is, as a fraction of the widest it could be; 1 is no opinion at all, 0.3 is fairly sure.',
  meanConc:
    'Mean (μ): the chance of success you expect, between 0 and 1. Notional sample size (κ = α + β): how many trials’ worth of evidence that guess carries; 2 is weak, 10 to 50 is firm.',
  ab: 'Read α and β as successes and failures already seen: α = β = 1 is no opinion, α = 8 with β = 2 means about 80 % on ten cases’ worth. Typical values are 0.5 to 20.',
};

/**
 * Leaves the sampled remark unset, because with a fixed prior nothing in this model is sampled.
 */
function fixedProbability({ priorParam = 'ab' }: MethodChoices, perGroup: boolean): MethodNotes {
  const first = perGroup
    ? 'Each group’s probability is solved exactly from its own data.'
    : 'Solved exactly from the data.';
  return { lines: [first, FIXED_PRIORS[priorParam], ...(perGroup ? [NOT_POOLED] : [])] };
}

/**
 * Serves as the fallback for kinds without notes of their own. It takes no account of pooling,
 * since its wording is about groups throughout.
 */
const averageNotes: Notes = ({ withinVar = 'known' }, learned) => {
  // The three cases differ in what the data are: ready estimates with standard errors, or raw
  // values from which σ has still to be learned.
  const data = {
    known: 'Each group gives an estimate and its standard error.',
    common: 'One spread within groups (σ) is learned from all the raw values.',
    perGroup: 'Each group’s own spread (σ) is learned from its raw values.',
  }[withinVar];
  // With known standard errors and a fixed prior the sentence ends at "solved exactly". In the
  // other two cases σ is an unknown too, so the means are exact only for a given σ, and the ending
  // says so.
  return {
    lines: [
      data,
      learned
        ? 'Suggested population mean (μ) prior: a Normal centred on a sensible value with a wide variance.'
        : `Population mean (μ) and between-group SD (τ) are fixed: the group means are solved exactly${withinVar === 'known' ? '' : ' given σ, which is sampled'}.`,
    ],
  };
};

/**
 * This initialiser reads the builder constants at once, so it has to stay below them.
 * learningMethodNotes may stand above, because it looks at the table only when it is called.
 */
const METHODS: Partial<Record<DialogKind, Notes>> = {
  reliabilityGrowth: growthNotes,
  lifetime: lifetimeNotes,
  eventRate: eventNotes,
  multinomial: shareNotes,
  betaBinomial: probabilityNotes,
};
