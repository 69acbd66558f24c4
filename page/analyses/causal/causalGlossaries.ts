/*
 * Holds the fixed explanatory texts about causal questions as plain data: two lists of terms with
 * their explanations, one hint and a small record of definitions. Nothing is computed here, and
 * the only import is a type, so the lists merely have to fit the shape that the controls declare.
 * Some ideas are explained in more than one of these constants, each time in its own words, so a
 * change of meaning has to be carried through by hand.
 */
import type { GlossaryItem } from './CausalControls';

/**
 * Differences here run from the factual to the counterfactual world, so the sign matters: a median
 * of 10 that becomes 14 is an effect of +4. If P90 goes from 30 to 50 meanwhile, the tail moves by
 * +20, which is what the quantile entry means by middle and tails moving differently.
 */
export const COUNTERFACTUAL_GLOSSARY: readonly GlossaryItem[] = [
  {
    term: 'Factual world',
    text: 'The case whose observations are what actually happened. The counterfactual asks what WOULD have happened in that same situation under a different intervention.',
  },
  {
    term: 'do( ) intervention',
    text: 'Forcing a node to a value — cuts its incoming causes — rather than observing it.',
  },
  {
    term: 'Joint interventions',
    text: 'You can force several nodes at once; any do() already declared on the case is included automatically (the chips).',
  },
  {
    term: 'Twin network',
    text: 'Two copies of the model sharing the SAME background — the factual world and the counterfactual world — so the answer is for THIS case, not the average.',
  },
  {
    term: 'Effect',
    text: 'The change in the outcome from the factual to the counterfactual world (the mean/table and the overlaid distribution).',
  },
  {
    term: 'Quantile treatment effect',
    text: 'The shift at a given quantile: the counterfactual P50 (median), P25, P90… minus the factual one. It shows whether the intervention moves the middle and the tails of the outcome differently — information the difference in means hides. It compares the two distributions, not the effect on one individual.',
  },
  {
    term: 'Median effect',
    text: 'The quantile effect at the median (P50): the typical change, robust to a heavy tail that would drag the mean.',
  },
  {
    term: 'Value-at-risk (tail)',
    text: 'A high percentile (P90/P95/P99) of each world: the bad-case outcome, and how the intervention shifts it.',
  },
  {
    term: 'PN, PS, PNS',
    text: 'Probabilities of causation for one cause at two settings and a yes/no outcome: necessity (PN), sufficiency (PS) and both (PNS), from the engine’s own twin network.',
  },
  {
    term: 'Exceedance',
    text: 'The chance the outcome crosses a threshold you choose — P(outcome > t) — in each world, and the change in percentage points.',
  },
];

export const NECESSITY_HINT =
  'Necessity and sufficiency compare two worlds that differ in one cause only: choose the cause and the two settings to compare.';

/**
 * The glossary entry on PN, PS and PNS above defines the same three quantities, so keep both in
 * step. The const assertion makes the keys and texts readonly literals for the type checker only.
 */
export const NECESSITY_EXPLANATIONS = {
  pn: 'PN: the probability that the outcome would not have happened without the cause.',
  ps: 'PS: the probability that the cause would have produced the outcome.',
  pns: 'PNS: the probability that the cause is both necessary and sufficient - the outcome happens with it and not without it.',
} as const;

/**
 * Here the baseline is a chosen reference policy, not the factual world as in the counterfactual
 * list: a mean of 12 under a policy and 9 under the reference reads as +3.
 */
export const EFFECTS_GLOSSARY: readonly GlossaryItem[] = [
  {
    term: 'do( )',
    text: 'Forcing a variable to a value — graph surgery that cuts its incoming causes. Different from observing it, which also pulls in its causes (confounding).',
  },
  { term: 'Policy variable', text: 'A node you intervene on (force with do()), not observe.' },
  {
    term: 'Policy',
    text: 'One specific setting of all the policy variables at once, e.g. do( Age = 50, Sex = male ).',
  },
  {
    term: 'Each state',
    text: 'A shortcut for a single policy variable: make one policy per state of it, so every state is compared against the reference.',
  },
  {
    term: 'All on / all off',
    text: 'A shortcut: make two policies — every policy variable at its first state ("all off") and every one at its last state ("all on").',
  },
  { term: 'Add a policy', text: 'Add a blank policy row to set the policy variables yourself.' },
  { term: 'Reference', text: 'The policy the others are measured against (the ◉ radio).' },
  {
    term: 'Effect vs reference',
    text: 'The causal effect of each policy given the case: E[outcome] in the policy’s world minus E[outcome] in the reference’s, both worlds sharing the case’s background (counterfactual). A case with no observations gives the population effect.',
  },
];
