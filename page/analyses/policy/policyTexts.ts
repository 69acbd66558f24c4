/*
 * Puts a policy search into words: the figure sought, how the engine searched, the shape of the
 * response, the caveats and the fixed help texts. Functions that take a question describe what is
 * asked, and those that take a record or report describe what came back. The shape text and the
 * caveats share `bestAtEnd`, so they agree on whether the best value lies at the edge of what was
 * tried.
 */
import type { PolicyLever, PolicyReport } from '../../../common/routes/causalRouteTypes';
import type { GlossaryItem } from '../causal/CausalControls';
import { type CausalScope, fullKeyOf } from '../causal/causalScope';
import { causalFigure, percentText } from '../causal/causalTexts';
import type { PolicyVariable } from './policyKind';
import { DEFAULT_STEPS, POLICY_EVALUATION_BUDGET, type PolicyQuestion, percentIn } from './policyQuestion';
import type { PolicyCaseData } from './policyRun';

/** "E[Profit]": the figure that policies are to make best. */
export function figureName(question: PolicyQuestion): string {
  // Needs a question with a target. A utility search falls through to the last form, since it
  // averages the utility node.
  const { scope, target, statistic, percentile, threshold } = question;
  const name = scope.nameOf(target!);
  // Rounded to one decimal, with a trailing zero dropped by `Number`: 90 gives "P90" and 97.5
  // gives "P97.5".
  if (statistic === 'quantile') return `P${Number(percentIn(percentile).toFixed(1))} of ${name}`;
  if (statistic === 'exceedance') return `P(${name} > ${threshold.trim()})`;
  return `E[${name}]`;
}

/** The same as one would say it: "mean of Profit". */
export function figureWords(question: PolicyQuestion): string {
  const { scope, target, statistic, threshold } = question;
  // A percentile has no other wording, so the short form is used again.
  if (statistic === 'quantile') return figureName(question);
  const name = scope.nameOf(target!);
  return statistic === 'exceedance' ? `chance that ${name} exceeds ${threshold.trim()}` : `mean of ${name}`;
}

export function figureText({ statistic }: Pick<PolicyQuestion, 'statistic'>, value: number): string {
  // An exceedance figure is a probability and is shown as a percentage; the other statistics are
  // in the units of the node.
  return statistic === 'exceedance' ? percentText(value) : causalFigure(value);
}

/**
 * Keyed by the route that the engine reports. A route without an entry is shown under its own name
 * by `searchText`.
 */
const SEARCH_STRATEGY_TEXTS: Record<string, string> = {
  grid: 'every combination on the grid',
  'grid+endpoints': 'the grid and the ends of each range',
  exhaustive: 'every combination, compared to within their sampling error',
  'exhaustive (all exact)': 'every combination, each figure exact',
  'coordinate-ascent':
    'coordinate ascent - one variable at a time from several starts (the design was larger than the budget)',
};

/** "Search: every combination, each figure exact · 6 runs." */
export function searchText({ route, evaluations, design, gridSize }: PolicyReport): string {
  const runs = evaluations ?? design.length;
  // The size of the design is mentioned only when it differs from the number of runs: 60 runs on a
  // 61 by 41 grid read "60 runs of 2501 in the design", while 7 runs of 7 read just "7 runs".
  const all = gridSize && gridSize !== runs ? ` of ${gridSize} in the design` : '';
  return `Search: ${SEARCH_STRATEGY_TEXTS[route] ?? route ?? '—'} · ${runs} runs${all}.`;
}

/**
 * The last sentence places the best setting inside the range, which does not hold when the best
 * value is an end. `responseShapeText` checks for that before using it.
 */
const RESPONSE_SHAPE_TEXTS: Record<string, string> = {
  monotone_increasing: 'The outcome rises steadily with the variable.',
  monotone_decreasing: 'The outcome falls steadily with the variable.',
  flat: 'The outcome barely changes with the variable.',
  non_monotone: 'The outcome rises and falls across the range: the best setting is inside it.',
};

/** How the figure goes along with the only variable. */
export function responseShapeText(record: PolicyCaseData): string | undefined {
  const shape = record.results.doseResponse;
  // What falls first and then rises can be best at an end.
  if (shape === 'non_monotone' && bestAtEnd(record).length)
    return 'The outcome rises and falls across the range.';
  // Without a reported shape there is no text. A shape that has no sentence here is shown as the
  // engine names it.
  return shape && (RESPONSE_SHAPE_TEXTS[shape] ?? shape);
}

/** The variables of numbers whose recommended value is the first or the last of those tried. */
function bestAtEnd({ request: { policy = [] }, results: { recommended } }: PolicyCaseData): PolicyLever[] {
  // `domain` holds just the two ends, so for [2, 8] a recommended 8 matches and 4 does not.
  // Variables with states have no domain and drop out. The values are matched by position, so the
  // recommended policy must be in the order of the request; a missing value becomes NaN, which
  // equals neither end.
  return policy.filter(({ domain }, i) => domain?.includes(recommended.policy[i]?.value ?? Number.NaN));
}

/** What to bear in mind with the recommendation, and what would help. */
export function policyCaveats({ scope }: Pick<PolicyQuestion, 'scope'>, record: PolicyCaseData): string[] {
  const { design, recommended, provenOptimum, status, evaluations, gridSize, doseResponse } = record.results;
  // The recommended policy is normally in the design itself, so a count of 1 means that it stands
  // alone. Only exactly equal figures count as ties.
  const equal = design.filter(({ figure }) => figure === recommended.figure).length;
  // A tie is reported alone: the advice about range ends or further runs below is not added to it.
  if (equal > 1)
    return [`${equal} of the policies tried do equally well: other reasons may decide between them.`];
  // Entries of the request hold a node and its network rather than a key, so the key is rebuilt to
  // look up the name. The network of the entry takes precedence over that of the scope.
  const ends = bestAtEnd(record).map((each) =>
    scope.nameOf(fullKeyOf({ network: scope.networkId, ...each }, scope)),
  );
  // The advice depends on why nothing was proven: either part of the grid was left untried, or the
  // whole grid was run and the figures are too close to tell apart.
  const help =
    evaluations < gridSize
      ? 'Fewer steps or fewer variables let the search try them all.'
      : 'More particles may tell them apart.';
  // Both caveats can appear together, the status first. A flat response suppresses the one about
  // range ends, because going further along a variable that barely matters promises nothing.
  return [
    ...(status && !provenOptimum ? [`${status.charAt(0).toUpperCase()}${status.slice(1)}. ${help}`] : []),
    ...(ends.length && doseResponse !== 'flat'
      ? [
          `The best value of ${ends.join(' and ')} lies at the end of the values tried: beyond it may be a better one.`,
        ]
      : []),
  ];
}

/** "Pressure: 2 to 6 in 5 steps" */
export function leverText(
  { node, min, max, steps = DEFAULT_STEPS }: PolicyVariable,
  scope: CausalScope,
): string {
  const { states = [] } = scope.node(node)!.configuration;
  // The ends are typed text, so "0" counts as given and only an empty or missing field leads to
  // "no values yet".
  const range = min && max ? `${min} to ${max} in ${steps} steps` : 'no values yet';
  return `${scope.nameOf(node)}: ${states.length ? `all ${states.length} states` : range}`;
}

/**
 * Takes the number from the constant that the request also sends, so the note follows when the
 * budget is changed.
 */
export const SEARCH_NOTE = `The engine chooses the search: every combination when the design fits ${POLICY_EVALUATION_BUDGET} runs, else coordinate ascent. One or two variables also give a cross-comparison table.`;

export function searchHint(kind: PolicyQuestion['kind']): string {
  // The kind is "max" or "min" and is completed to "maximises" or "minimises", so another kind
  // would need its own wording.
  return `A designed experiment over do(): the policy variables are the factors, their swept values the levels, each policy a run. The engine sweeps them and recommends the policy that ${kind}imises the objective. Each run is given the active case: its observations are the factual world and the policy a do() in a world sharing its background (counterfactual; a case with none gives the population figure) - a causal recommendation, not an association.`;
}

/**
 * These explanations restate rules kept in code, such as how a percentile is entered and when the
 * search turns to coordinate ascent, and have to be changed along with them.
 */
export const POLICY_GLOSSARY: readonly GlossaryItem[] = [
  {
    term: 'do( )',
    text: 'Forcing a variable to a value — graph surgery that cuts its incoming causes — not observing it.',
  },
  {
    term: 'Policy variable (factor)',
    text: 'A node to intervene on; the search tries different do() settings of it. In experiment terms it is a factor, and its swept values are the levels.',
  },
  {
    term: 'Objective',
    text: 'What the policy should make largest or smallest: the outcome’s mean, a percentile of it (e.g. its 90th percentile, entered as 90%), the chance it exceeds a threshold, or a decision network’s utility.',
  },
  {
    term: 'Proven / best found',
    text: 'Proven: the engine compared every combination and the winner is better than the rest beyond their sampling error (or every figure is exact). Best found: the best of the runs it evaluated.',
  },
  {
    term: 'Search',
    text: 'The engine picks it: every combination on the grid (with each range’s ends), or, when the design is larger than its budget, coordinate ascent - improving one variable at a time from several starts.',
  },
  {
    term: 'Cross-comparison table',
    text: 'For two factors, the runs laid out as a matrix (factor × factor); the shaded margins are each factor’s main effect, and ★ is the best combination.',
  },
  {
    term: 'Recommended policy',
    text: 'The do() setting that best meets the objective — a causal recommendation ("set X to x*"), not a correlation.',
  },
];
