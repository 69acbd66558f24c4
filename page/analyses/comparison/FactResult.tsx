/*
 * Shows a finished comparison of networks by observations: short findings first, then how probable
 * each network is, the averaged answer, the Bayes factors and the more detailed sections.
 * Everything is read from one report, and its candidates are passed on in the order they come,
 * with one naming function so that the sections agree on what a network is called. What the report
 * says was asked wins over the question on the page, which only fills in where the report has
 * nothing. No comparison is calculated here; the code picks texts and combines standard errors for
 * display.
 */
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { InShortBox, type ShortFinding } from '../../calculation/results/InShortBox';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { AveragedAnswer, averageFinding } from './AveragedAnswer';
import {
  bayesFactorText,
  plausibilityErrorText,
  plausibilityText,
  posteriorError,
  userProbabilities,
} from './comparisonTexts';
import { FactChain } from './FactChain';
import type { ComparedByFacts, FactReport } from './factComparison';
import { type FactQuestion, factMap, hasDensity, nodeName } from './factQuestion';
import { GrantedConclusions } from './GrantedConclusions';
import { NetworkProbabilities } from './NetworkProbabilities';

interface FactResultProps {
  model: Model;
  report: FactReport;
  /**
   * Used only where the report keeps no observations or averaged nodes of its own.
   */
  question: FactQuestion;
}

/** Which network explains the observations best, and how each of them does. */
export function FactResult({ model, report, question }: FactResultProps) {
  const { candidates = [], userPriors, average, engines, logGuess } = report;
  // The observations kept in the report come first, so that a result goes on describing what it
  // was computed from after the question on the page has been edited. Reading the question
  // directly would put new observations beside old numbers.
  const asked = report.asked ?? factMap(model, question);
  const averaged = report.averaged ?? question.average;
  // An empty name falls through as well, which ?? would not allow: first the present name, then
  // the label kept with the observations, which still serves when the network is gone from the
  // model, and last the bare id.
  const nameOf = (id: string) =>
    networkById(model, id)?.name || asked.networks.find((network) => network.id === id)?.label || id;
  // The answer is named after the node of the first candidate that has an entry in the averaged
  // map; candidates without one are passed over. If none has an entry, the wording falls back to
  // "The answer".
  const answering = candidates.find(({ network }) => entryOf(averaged, network))?.network;
  const answer = answering ? nodeName(model, answering, averaged[answering]) : 'The answer';
  // One observation with a density is enough, because the plausibility covers all observations
  // together. Such a value can exceed 1, so it must not be worded as a probability.
  const isDensity = asked.facts.some((fact) => hasDensity(model, fact));
  return (
    <>
      <InShortBox
        items={shortFindings(
          report,
          averageFinding(answer, average),
          userProbabilities(asked.facts, asked.networks),
        )}
      />
      <NetworkProbabilities
        baseName="model-comparison-facts"
        note={`How probable each network is given the observations, with ${userPriors ? 'your' : 'equal'} prior probabilities.`}
        showPrior={!!userPriors}
        rows={candidates.map((each) => ({ ...each, name: nameOf(each.network) }))}
      />
      {average?.error && <WarningText>{average.error}</WarningText>}
      {average?.labels && <AveragedAnswer {...{ average, answer, nameOf }} />}
      <AnalysisSection
        title="Bayes factors"
        note={`Plausibility is the probability${isDensity ? ' density' : ''} each network gives the observations, the observations it ignores included at the probability set under Observations.${
          logGuess === undefined
            ? ''
            : ` For reference, giving each observation 1 / its number of states gives ${plausibilityText(logGuess)}.`
        }`}
        copy={{ what: 'the comparison table', tsv: () => comparisonTsv(candidates, nameOf) }}
      >
        <Plausibilities {...{ candidates, nameOf, isDensity }} />
      </AnalysisSection>
      <GrantedConclusions {...{ model, candidates, nameOf, isDensity }} />
      <FactChain
        {...{ model, candidates, nameOf }}
        facts={asked.facts}
        isSampled={candidates.some(
          ({ network, exact }) => !exact && entryOf(engines, network) === 'particle',
        )}
      />
    </>
  );
}

/**
 * Findings come before warnings, and the averaged finding follows the summary when there is one.
 * The sentence about the user's own probabilities is added only if there are any; with the two
 * entries A and B it ends in "you set: A; B."
 */
function shortFindings(
  { summary = [], warnings = [], cautions = [] }: FactReport,
  average: string | undefined,
  own: readonly string[],
): ShortFinding[] {
  const each = (texts: readonly string[], level: string) => texts.map((text) => ({ level, text }));
  const set = `${own.length > 1 ? 'These observations count at probabilities' : 'One observation counts at a probability'} you set: ${own.join('; ')}.`;
  return [
    ...each([...summary, ...(average ? [average] : [])], 'finding'),
    ...each([...warnings, ...cautions, ...(own.length ? [set] : [])], 'warning'),
  ];
}

interface PlausibilitiesProps {
  candidates: readonly ComparedByFacts[];
  nameOf(networkId: string): string;
  isDensity: boolean;
}

/**
 * Keeps the candidates in the given order; the best one is marked by weight and wording, not by
 * position.
 */
function Plausibilities({ candidates, nameOf, isDensity }: PlausibilitiesProps) {
  const styles = useTableStyles();
  // A Bayes factor compares the best network with that of the row, so its error takes both: errors
  // of 0.3 and 0.4 combine to Math.hypot(0.3, 0.4) = 0.5. A missing error, or no best network at
  // all, counts as 0.
  const top = candidates.find(({ best }) => best);
  return (
    <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
      <table className={styles.table}>
        <thead>
          <tr>
            <th>Network</th>
            <th align="right">Plausibility</th>
            <th align="right">Bayes factor for the best</th>
            <th>Evidence against</th>
            <th align="right">Prior probability</th>
            <th align="right">Probability</th>
          </tr>
        </thead>
        <tbody>
          {candidates.map((each) => {
            // An impossible network shows a plain 0 and a dash, whatever its log values hold. In
            // the evidence column "best" is tested first, so a row with both flags reads "best".
            // The posterior is a plain probability and goes through Math.log before its error
            // text, which is given logarithms in the other columns too.
            const { network, best, impossible, exact, se, prior, posterior } = each;
            const weight = best ? 600 : undefined;
            return (
              <tr key={network}>
                <td style={{ fontWeight: weight }}>{nameOf(network)}</td>
                <td align="right">
                  {impossible ? '0' : plausibilityText(each.logPlausibility, isDensity)}
                  {exact ? (
                    <ExactMark tip="Exact: the probability of these observations without any sampling error" />
                  ) : (
                    <MutedText>{plausibilityErrorText(each.logPlausibility, se, isDensity)}</MutedText>
                  )}
                </td>
                <td align="right">
                  {impossible ? '—' : bayesFactorText(each.logBfBestOverThis)}
                  {!impossible && !best && (
                    <MutedText>
                      {plausibilityErrorText(each.logBfBestOverThis, Math.hypot(se ?? 0, top?.se ?? 0), true)}
                    </MutedText>
                  )}
                </td>
                <td>
                  {best ? 'best' : impossible ? 'cannot explain the observations' : each.strengthAgainst}
                </td>
                <td align="right">{formatProbabilityAsPercent(prior)}</td>
                <td align="right" style={{ fontWeight: weight }}>
                  {formatProbabilityAsPercent(posterior)}
                  <MutedText>
                    {plausibilityErrorText(
                      Math.log(posterior),
                      posteriorError(candidates, each, (row) => row.se),
                    )}
                  </MutedText>
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The copied table carries raw numbers, not the texts on screen. Plausibility stays a logarithm,
 * which keeps very small ones apart: Math.exp(-800) is already 0 in a double. The Bayes factor is
 * the plain one, while the visible table reads its logarithm. Headings and values match by
 * position only, so a new column has to go into both lists at the same place.
 */
function comparisonTsv(candidates: readonly ComparedByFacts[], nameOf: PlausibilitiesProps['nameOf']) {
  return tsvFromRows(
    [
      'Network',
      'Log plausibility',
      'Standard error',
      'Bayes factor for the best',
      'Evidence against',
      'Prior probability',
      'Probability',
    ],
    candidates.map((each) => [
      nameOf(each.network),
      each.logPlausibility,
      each.se,
      each.bfBestOverThis,
      each.best ? 'best' : each.strengthAgainst,
      each.prior,
      each.posterior,
    ]),
  );
}
