/*
 * Lays out a finished model comparison: the findings in short, the probability of each network,
 * and a table of Bayes factors that can be copied. All parts read the candidates of one report, in
 * the order the report gives them. The figures are calculated beforehand; the code here picks
 * wording, marks and error texts according to whether a candidate's evidence is exact or sampled.
 */
import { WarningRegular } from '@fluentui/react-icons';
import type { Model } from '../../../common/document/documentTypes';
import { InShortBox, type ShortFinding } from '../../calculation/results/InShortBox';
import { formatProbabilityAsPercent, formatTwoSignificant } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { figureText } from '../../widgets/charts/figureFormats';
import type { ComparedNetwork, ComparisonReport } from './comparisonReport';
import { distinguishCandidates } from './comparisonRequest';
import { bayesFactorText, plausibilityErrorText, posteriorError } from './comparisonTexts';
import { NetworkProbabilities } from './NetworkProbabilities';

interface ComparisonResultProps {
  model: Model;
  report: ComparisonReport;
}

/** Which network the data favour, and by how much. */
export function ComparisonResult({ model, report }: ComparisonResultProps) {
  const { candidates = [], bestNetwork, scoring, userPriors } = report;
  // Priors count as the user's own only if they differ between networks: 0.5 and 0.5 keep the
  // wording of equal priors, 0.7 and 0.3 bring the ticks. The small tolerance keeps rounding, as
  // in thirds, from passing for a difference.
  const hasPriors =
    !!userPriors && candidates.some(({ prior }) => Math.abs(prior - candidates[0].prior) > 1e-9);
  // Labels for the chart, keyed by network id. Candidates without a network are left out here and
  // fall back to the label they carry.
  const labels = distinguishCandidates(
    model,
    candidates.flatMap(({ network }) => network ?? []),
  );
  // A network that is gone from the model keeps the label that the report holds for it.
  const nameOf = ({ network, label }: ComparedNetwork) => networkById(model, network)?.name || label;
  const best = networkById(model, bestNetwork)?.name || 'networks';
  return (
    <>
      <InShortBox items={shortFindings(report)} />
      {scoring && (
        <div>
          <b>How the networks were scored:</b> {scoring}
        </div>
      )}
      <NetworkProbabilities
        baseName={`${best}-model-comparison`}
        note={`How probable each network is given the data, with ${hasPriors ? 'your prior probabilities (the black tick on each bar)' : 'equal prior probabilities'}. It is the networks’ evidence, weighed against each other.`}
        showPrior={hasPriors}
        rows={candidates.map((each) => ({
          ...each,
          name: (each.network && labels.get(each.network)) || each.label,
        }))}
      />
      <AnalysisSection
        title="Bayes factors"
        note={evidenceNote(candidates)}
        copy={{ what: 'the comparison table', tsv: () => comparisonTsv(candidates, nameOf) }}
      >
        <BayesFactors candidates={candidates} nameOf={nameOf} />
      </AnalysisSection>
    </>
  );
}

/**
 * Findings come first, then warnings, then cautions; the last two look the same in the box.
 */
function shortFindings({ summary = [], warnings = [], cautions = [] }: ComparisonReport): ShortFinding[] {
  const each = (texts: readonly string[], level: ShortFinding['level']) =>
    texts.map((text) => ({ level, text }));
  return [...each(summary, 'finding'), ...each(warnings, 'warning'), ...each(cautions, 'warning')];
}

/**
 * Words the note by how the evidence was obtained. One sampled candidate is enough for the
 * particle wording; the closed form is claimed only when each candidate is exact.
 */
function evidenceNote(candidates: readonly ComparedNetwork[]) {
  const factors =
    'The Bayes factor is how many times better the best network explains the data; the evidence against reads it on the Kass–Raftery scale.';
  const sampled = candidates.filter(({ exact }) => !exact);
  if (!sampled.length) return `Log evidence is log p(data | network), here in closed form. ${factors}`;
  // Each count is named once and missing ones are dropped: 10000, 10000 and 50000 read as "10,000
  // / 50,000 particles".
  const counts = [...new Set(sampled.flatMap(({ particles }) => particles ?? []))];
  const particles = counts.length
    ? ` with ${counts.map((count) => count.toLocaleString('en-GB')).join(' / ')} particles`
    : '';
  // One standard error among the sampled networks is enough to explain the ± sign. Only when none
  // has one does the note ask for a recalculation.
  const error = sampled.some(({ logEvidenceSe }) => logEvidenceSe !== undefined)
    ? ', ± one standard error. A difference from the best within twice the error of the difference is within sampling error: another calculation may order them differently, and Run to precision settles it.'
    : '. Its sampling error was not calculated: Recalculate to calculate it.';
  return `Log evidence is log p(data | network), estimated by the particle engine${particles}${error} ${factors}`;
}

interface BayesFactorsProps {
  candidates: readonly ComparedNetwork[];
  nameOf(candidate: ComparedNetwork): string;
}

/**
 * Draws one row for each candidate. Exact evidence gets a mark and sampled evidence its standard
 * error, if that is finite. The error texts take logarithms, so the probability column passes the
 * log of the posterior, with an error worked out from all candidates, because each posterior
 * depends on the evidence of the others.
 */
function BayesFactors({ candidates, nameOf }: BayesFactorsProps) {
  const styles = useTableStyles();
  // Dynamic networks have none.
  const hasForm = candidates.some(({ form }) => form);
  return (
    <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
      <table className={styles.table}>
        <thead>
          <tr>
            <th>Network</th>
            {hasForm && <th>Form</th>}
            <th align="right">Log evidence</th>
            <th align="right">Bayes factor for the best</th>
            <th>Evidence against</th>
            <th align="right">Prior probability</th>
            <th align="right">Probability</th>
            <th align="right">Particles</th>
          </tr>
        </thead>
        <tbody>
          {candidates.map((each, i) => {
            // The best network's row leaves out the error of its Bayes factor, since there it is
            // compared with itself.
            const { best, form, logEvidence, logEvidenceSe, exact, logBfBestOverThis, prior, posterior } =
              each;
            const weight = best ? 600 : undefined;
            return (
              <tr key={i}>
                <td style={{ fontWeight: weight }}>{nameOf(each)}</td>
                {hasForm && (
                  <td>
                    <MutedText>{form}</MutedText>
                  </td>
                )}
                <td align="right" style={{ whiteSpace: 'nowrap' }}>
                  {figureText(logEvidence)}
                  {exact ? (
                    <ExactMark tip="Exact: this network's evidence in closed form (a fixed conjugate prior), no sampling error" />
                  ) : (
                    isFiniteNumber(logEvidenceSe) && (
                      <MutedText> ± {formatTwoSignificant(logEvidenceSe)}</MutedText>
                    )
                  )}
                </td>
                <td align="right">
                  {bayesFactorText(logBfBestOverThis)}
                  {!best && (
                    <MutedText>{plausibilityErrorText(logBfBestOverThis, each.logBfSe, true)}</MutedText>
                  )}
                </td>
                <td>
                  <EvidenceAgainst of={each} />
                </td>
                <td align="right">{formatProbabilityAsPercent(prior)}</td>
                <td align="right" style={{ fontWeight: weight }}>
                  {formatProbabilityAsPercent(posterior)}
                  <MutedText>
                    {plausibilityErrorText(
                      Math.log(posterior),
                      posteriorError(candidates, each, (row) => row.logEvidenceSe),
                    )}
                  </MutedText>
                </td>
                <td align="right">{each.particles?.toLocaleString('en-GB') ?? '—'}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

/**
 * Says how strongly the data speak against a network, and marks the verdict when sampling error
 * could overturn it.
 */
function EvidenceAgainst({ of }: { of: ComparedNetwork }) {
  const { best, strengthAgainst = 'best', unresolved, logBfBestOverThis, logBfSe } = of;
  // The best network reads "best" whatever its other fields say, and a settled difference shows
  // its strength alone. What remains is unresolved and gets the warning. The flag comes with the
  // report and is not worked out here; by the tooltip's rule a difference of 1.2 with an error of
  // 0.8 falls under it, as 1.2 is less than 1.6.
  if (best || !unresolved) return best ? 'best' : strengthAgainst;
  return (
    <AppTooltip
      content={`The difference, ${figureText(logBfBestOverThis)}, is less than twice its error (${figureText(logBfSe)}): the calculation cannot yet say which of the two the data favour.`}
      relationship="description"
    >
      <span>
        {strengthAgainst}{' '}
        <span style={{ color: 'var(--colorStatusWarningForeground1)' }}>
          <WarningRegular fontSize={14} style={{ verticalAlign: 'text-bottom' }} /> within sampling error
        </span>
      </span>
    </AppTooltip>
  );
}

/**
 * Gives raw numbers for a spreadsheet, so the Bayes factor is the plain ratio and not its
 * logarithm. The form has its column even where the table on the page hides it. Headings and cells
 * are matched by position alone: a new column must go into both lists at the same place.
 */
function comparisonTsv(candidates: readonly ComparedNetwork[], nameOf: BayesFactorsProps['nameOf']) {
  // Exact evidence is written with an error of 0, which keeps it apart from sampled evidence whose
  // error was not calculated.
  return tsvFromRows(
    [
      'Network',
      'Form',
      'Log evidence',
      'Standard error',
      'Bayes factor for the best',
      'Evidence against',
      'Within sampling error',
      'Prior probability',
      'Probability',
      'Particles',
    ],
    candidates.map((each) => [
      nameOf(each),
      each.form,
      each.logEvidence,
      each.exact ? 0 : each.logEvidenceSe,
      each.bfBestOverThis,
      each.strengthAgainst ?? 'best',
      each.unresolved ? 'yes' : '',
      each.prior,
      each.posterior,
      each.particles,
    ]),
  );
}
