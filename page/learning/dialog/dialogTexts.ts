/*
 * Holds the wording that tells a user what an analysis learns, how its data are read and what a
 * prediction asks for. Nearly all of it is constant tables looked up by kind; one function chooses
 * among the data notes, because that choice also depends on the family, the spread and whether raw
 * values were given. Tables typed as a full Record stop compiling when a kind is added without its
 * text, while the partial one for case sizes has no such check. The notes describe reading rules
 * that dialogSpec.ts carries out, so a change to either has to be matched in the other.
 */
import { type DialogForm, type DialogKind, hasRawValues } from './dialogForm';

/** What an analysis of the kind learns. */
export const INTRODUCTIONS: Record<DialogKind | 'failureOnDemand' | 'unitRates', string> = {
  failureOnDemand:
    'Learn the probability that a component fails when demanded (a valve to open, a pump to start) from the demands and the failures among them. Each component type can have its own probability, and a learned prior lets types with few records borrow strength. The prior is Jeffreys’ Beta(0.5, 0.5).',
  unitRates:
    'Learn the failure rate of each unit of a fleet, and of the fleet as a whole, from each unit’s failures and operating time. Every unit’s rate is drawn from a fleet population learned from the data, so units with little exposure borrow strength, and a new unit’s rate can be predicted.',
  reliabilityGrowth:
    'Learn whether a system gets more reliable as it is tested and fixed (Crow-AMSAA, the NHPP power law), from the cumulative test times of its failures and the length of the test. It reports the growth shape β, the current failure intensity and MTBF, and the failures to expect from more testing. Several systems share one growth shape.',
  distributionFit:
    'Learn the parameters of the family that describes a set of values, for one group or several. Each group has its own location (or scale, or rate), with the spread or shape shared, and a learned prior lets groups borrow strength. “Compare with → other families” shows which family the data favour.',
  lifetime:
    'Learn how long units last, from failure times and from units still working (they count as lasting at least that long), with a constant failure rate (exponential) or one that changes with age (Weibull), and one life for all groups or one per group.',
  eventRate:
    'Learn an event rate from counts of events over an exposure (hours run, demands, years, units in service): one rate, or one per group. A prediction shows the events of a new exposure or group.',
  multinomial:
    'Learn how a whole splits across categories from counts per category: each share with its uncertainty, the shares adding up to one.',
  normal:
    'Learn an average and its spread from group summaries (estimate and standard error) or raw measurements. Each group’s mean is pulled towards the population mean as far as its data allow.',
  betaBinomial:
    'Learn the probability of success from counts of trials and successes. One group or pooled groups give one answer; several groups can each have their own probability, and a learned prior lets them borrow strength.',
};

/**
 * Shared by the notes of four kinds. It has to be declared above DATA_NOTES, whose template
 * strings are filled in as soon as the module loads. The betaBinomial note words the same point
 * itself, since its sentence goes on to say what an edit does.
 */
const SAME_IN_EVERY_CASE = 'They are the network’s data, the same in every case.';

/** How the data are to be read. */
export function dataNote(form: DialogForm, familyLabel: string): string {
  // This kind is answered first because DATA_NOTES has no entry for it. The early return also
  // narrows the type of the kind, which lets the lookup below compile.
  if (form.kind === 'distributionFit')
    return `Every value is its own observed node, y_<group>_<i>, from the ${familyLabel} family; the summary above is read-only. ${SAME_IN_EVERY_CASE}`;
  // Summary data, and every kind without raw values, take their fixed note. A normal analysis
  // given as estimates and standard errors stops here; one given as measurements goes on to the
  // text below.
  if (!hasRawValues(form)) return DATA_NOTES[form.kind];
  // Any value of withinVar other than 'perGroup' reads as one common spread.
  const spread = form.withinVar === 'perGroup' ? 'a per-group σⱼ' : 'one common σ';
  // Worded for the normal model alone, so a further kind with raw values would need a branch of
  // its own before this line.
  return `Each group's raw values feed yᵢ ~ Normal(θⱼ, σ²) with ${spread} learned from them, θⱼ ~ Normal(μ, τ²). Summary above is read-only.`;
}

/**
 * Some sentences here promise what the spec builder does. A system without an end-of-test row gets
 * its largest failure time as its test time, and observed counts are left out of the spec when
 * every one is blank. For the prior counts in the multinomial note, 8 and 2 give 8 / (8 + 2) =
 * 80%, with the weight of 8 + 2 = 10 cases. Being read only when dataNote is called, the table may
 * stand below that function.
 */
const DATA_NOTES: Record<Exclude<DialogKind, 'distributionFit'>, string> = {
  multinomial:
    'A prior count is how many cases you have notionally seen in each category before the data. 1 in every category is no opinion: every split is equally plausible. Larger counts are a firmer belief: 8 and 2 mean about 80/20, as sure as ten cases. The observed count is how many cases fell in each category; leaving every observed count blank shows the prior alone. Observed counts must be given for every category or for none.',
  reliabilityGrowth: `Each row is an event: the system (several systems share one growth shape), its cumulative test time, and 1 for a failure or 0 for the end of the test. A system with no end-of-test row is taken to end at its last failure. ${SAME_IN_EVERY_CASE}`,
  lifetime: `Each row is a unit: its group, its time (in any unit, the same for every row), and 1 if it failed at that time or 0 if it was still working, so that it lasted at least that long. ${SAME_IN_EVERY_CASE}`,
  eventRate: `Each row is a record: a group, the events counted, and the exposure they were counted over, in any unit that is the same for every row; the rate is per unit of it. A group may have several records. ${SAME_IN_EVERY_CASE}`,
  normal:
    'Each group is a point estimate ȳ and its known standard error se: ȳ ~ Normal(θ, se²), θ ~ Normal(μ, τ²). The 8-schools / meta-analysis summary form.',
  betaBinomial:
    'Each group’s trials and successes become two nodes, n and x, holding these values, shown with “Show working” and editable in the data table too. They are the network’s data, the same in every case, so an edit in any case applies to all. Either count can be uncertain: enter a range like “15..30” or “≥15” instead of a number, and it is recorded as a range on its node. Successes can’t exceed trials.',
};

/**
 * All three wordings are required for each kind, so a lookup needs no fallback.
 */
type PredictionTexts = Record<'group' | 'newGroup' | 'shared', string>;

/**
 * For kinds whose question is the same whichever group is meant. The two that use it are also the
 * ones that canChooseGroup in dialogSpec.ts turns down by kind. It is called while
 * PREDICTION_LABELS is being built, so it must stay above that table.
 */
const always = (text: string): PredictionTexts => ({ group: text, newGroup: text, shared: text });

/** What the box asks for: for a group to be chosen, for a new group, and where all groups are one. */
export const PREDICTION_LABELS: Record<DialogKind, PredictionTexts> = {
  multinomial: always('Predict the category of the next observation'),
  reliabilityGrowth: always('Predict the failures in a further stretch of testing'),
  distributionFit: {
    group: 'Predict a new value',
    newGroup: 'Predict a new group: its parameter, and a value in it',
    shared: 'Predict a new value',
  },
  lifetime: {
    group: 'Predict the lifetime of a unit',
    newGroup: 'Predict a new group: its life, and the lifetime of a unit in it',
    shared: 'Predict the lifetime of a new unit',
  },
  eventRate: {
    group: 'Predict the events over an exposure',
    newGroup: 'Predict a new group: its rate, and its events over an exposure',
    shared: 'Predict the events over a new exposure',
  },
  normal: {
    group: 'Predict a new measurement',
    newGroup: 'Predict a new group: its mean, and a measurement of it',
    shared: 'Predict a new measurement',
  },
  betaBinomial: {
    group: 'Predict the successes in n trials',
    newGroup: 'Predict a new group: its probability, and its successes in n trials',
    shared: 'Predict the successes in n new trials',
  },
};

/** What the new case's size is called. */
export const SIZE_WORDS: Partial<Record<DialogKind, string>> = {
  normal: 'its standard error',
  eventRate: 'exposure',
  reliabilityGrowth: 'more test time',
  betaBinomial: 'trials n',
};
