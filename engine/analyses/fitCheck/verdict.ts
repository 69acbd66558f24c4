/*
 * Turns the checks of a fit into one sentence, judging the corrected p-values first and
 * unexplained dependence only when none of them falls below 0.05. A check that fails therefore
 * hides a regressor that would fail too.
 */
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { withMinusSign } from '../../../common/text/minusSign';
import { holm } from '../hypothesis/classicalSignificance';

/** In short: whether the data could come from the network, or which figure says most that they could not. */
export function verdictOf({
  checks,
  dependence = [],
}: Pick<FitCheckReport, 'checks' | 'dependence'>): FitCheckReport['verdict'] {
  if (!checks.length)
    return { fits: true, text: 'There are too few data to say whether the network describes them.' };
  const corrected = holm(checks.map(({ p }) => p));
  // The correction keeps the order of the checks, so this index fits both lists.
  const worst = corrected.indexOf(Math.min(...corrected));
  const missed = dependence.find(({ leftOut, unexplained }) => !leftOut && unexplained.outside);
  if (corrected[worst] < 0.05) {
    const { statistic, observed, lo, hi } = checks[worst];
    // Three significant digits; the way through Number turns “1.23e+4” back into 12300.
    const number = (value: number) => withMinusSign(String(Number(value.toPrecision(3))));
    return {
      fits: false,
      text: `No: the ${statistic} of the data is ${number(observed)}, while the network would give ${number(lo)} to ${number(hi)}.`,
    };
  }
  if (missed)
    return {
      fits: false,
      text: `No: “${missed.regressor}” tells more about the outcome than the network makes of it.`,
    };
  return { fits: true, text: 'Yes: the network could well have made data like these.' };
}
