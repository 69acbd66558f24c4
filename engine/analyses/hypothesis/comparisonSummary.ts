/*
 * Puts computed comparisons into short sentences, with the labels in bold markup.
 * `comparisonSummary` chooses the wording by how many parameters there are and whether they form a
 * pair, and marks each sentence as a finding. `furtherLines` is separate: it adds a warning about
 * parameters that are mostly prior and the outcome of the classical test, where there is one.
 * Nothing is estimated here; the figures are only rounded, turned round or counted.
 */
import type {
  ClassicalTests,
  LargestChance,
  PairwiseComparison,
  ParameterFigures,
} from '../../../common/routes/hypothesisRouteTypes';
import type { SummaryLine } from '../../../common/routes/learningRouteTypes';
import { withMinusSign } from '../../../common/text/minusSign';

interface Compared {
  parameters: readonly ParameterFigures[];
  pairwise: readonly PairwiseComparison[];
  largest: readonly LargestChance[];
  credibleLevel: number;
}

/** How the quantities compare, in short. */
export function comparisonSummary(compared: Compared): SummaryLine[] {
  const { parameters, pairwise } = compared;
  // More than two parameters need a non-empty `largest`. Without a pair, the first parameter is
  // described alone, and an empty list gives no line.
  const texts =
    parameters.length > 2
      ? severalCompared(compared)
      : pairwise.length
        ? pairCompared(compared)
        : oneAlone(compared);
  return texts.map((text) => ({ level: 'finding', text }));
}

/** Below this chance nobody would bet on which is larger. */
const TELLS_APART = 0.9;

function pairCompared({ pairwise: [pair], credibleLevel }: Compared): string[] {
  const { labelA, labelB, pGreater, pEqual = 0, difference } = pair;
  // Rounding could push the remainder just below 0. With `pGreater` 0.2 and `pEqual` 0.1 it is
  // 0.7, so B is named as the larger, yet 0.7 is too little to tell them apart.
  const pLess = Math.max(0, 1 - pGreater - pEqual);
  const [larger, smaller, p] = pGreater >= pLess ? [labelA, labelB, pGreater] : [labelB, labelA, pLess];
  if (p < TELLS_APART)
    return [
      `**${larger}** and **${smaller}** cannot be told apart: the first is the larger one with ${percent(p)} probability.`,
    ];
  const { mean, lo, hi } = difference;
  // The difference is A − B. When B is the larger, the signs flip and the ends swap: −2 (−3 to −1)
  // becomes 2 (1 to 3).
  const turned = pGreater >= pLess ? { mean, lo, hi } : { mean: -mean, lo: -hi, hi: -lo };
  return [
    `**${larger}** is larger than **${smaller}** with ${percent(p)} probability, by ${figures(turned, credibleLevel)}.`,
  ];
}

function severalCompared({ parameters, pairwise, largest, credibleLevel }: Compared): string[] {
  // Sorted in a copy, because the list is read-only and belongs to the caller.
  const [first] = [...largest].sort((a, b) => b.p - a.p);
  const own = parameters.find(({ node }) => node === first.node)!;
  // An interval that ends exactly at 0 does not count as apart.
  const apart = pairwise.filter(({ difference: { lo, hi } }) => lo > 0 || hi < 0).length;
  return [
    `**${first.label}** is the largest with ${percent(first.p)} probability: ${figures(own, credibleLevel)}.`,
    apart
      ? `${apart} of ${pairwise.length} pairs differ: the interval of the difference lies on one side of 0.`
      : 'No pair can be told apart: every interval of a difference holds 0.',
  ];
}

function oneAlone({ parameters: [only], credibleLevel }: Compared): string[] {
  return only ? [`**${only.label}** is ${figures(only, credibleLevel)}.`] : [];
}

/** "22.7 (95%: 19.9 to 25.7)"; with more than three digits where the interval is narrow. */
function figures({ mean, lo, hi }: Pick<ParameterFigures, 'mean' | 'lo' | 'hi'>, level: number): string {
  const size = Math.max(Math.abs(lo), Math.abs(hi));
  // Digits grow with the ratio of size to width: 100.1 to 100.3 gives log10(501.5), rounded up to
  // 3, plus 2, so 5 digits. An interval without width would divide by 0 and gets 3.
  const needed = hi > lo ? Math.ceil(Math.log10(size / (hi - lo))) + 2 : 3;
  const text = (value: number) =>
    withMinusSign(String(Number(value.toPrecision(Math.min(8, Math.max(3, needed))))));
  return `${text(mean)} (${Number((100 * level).toFixed(1))}%: ${text(lo)} to ${text(hi)})`;
}

/** A chance below 1 never reads as certain. */
function percent(p: number): string {
  return p > 0.995 ? 'more than 99%' : `${(100 * p).toFixed(0)}%`;
}

/** What has to be known before anybody relies on the comparison, and what the textbook's test says. */
export function furtherLines(
  parameters: readonly ParameterFigures[],
  classical?: ClassicalTests,
): SummaryLine[] {
  const grey = parameters.filter(({ notLearned }) => notLearned).map(({ label }) => `**${label}**`);
  const names = new Intl.ListFormat('en-GB').format(grey);
  const { overall } = classical ?? {};
  // Either part may be missing, so the result can be empty. The reading loses its full stop
  // because the sentence goes on after it.
  return [
    ...(grey.length
      ? [
          {
            level: 'warning' as const,
            text: `The data tell hardly anything about ${names}: the result is mostly the prior.`,
          },
        ]
      : []),
    ...(overall
      ? [
          {
            level: 'classical' as const,
            text: `${overall.reading.replace(/\.$/, '')}, says the classical test: ${overall.test}, p ${overall.p < 0.001 ? '< 0.001' : `= ${Number(overall.p.toPrecision(2))}`}.`,
          },
        ]
      : []),
  ];
}
