/*
 * Shows the answer of several networks averaged by how probable each network is, as a table, as
 * tab-separated text and as one sentence. All three read the same average, whose weights,
 * contributions and totals arrive ready made; nothing is averaged here. Arrays run parallel to the
 * labels, so position i means the same state in each of them.
 */
import type { AveragedAnswer as Average } from '../../../common/routes/comparisonRouteTypes';
import { chanceText } from '../../../common/text/chanceText';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';

interface AveragedAnswerProps {
  average: Average;
  /** The name of the node that answers. */
  answer: string;
  nameOf(networkId: string): string;
}

/** What the networks say together, each as far as it is probable. */
export function AveragedAnswer({ average, answer, nameOf }: AveragedAnswerProps) {
  const styles = useTableStyles();
  // Missing parts become empty lists, so an incomplete average still draws the frame and the row
  // of totals. For a weight of 0.8 and an own probability of 0.5 the small figure would be a share
  // of 40%, and the shares of a column add up to its total.
  const { labels = [], probabilities = [], byNetwork = [] } = average;
  return (
    <AnalysisSection
      title={`${answer}, averaged over the networks`}
      note="Each network’s own answer given the observations, weighted by the probability of its network. The small figure is that network’s share of the average."
      copy={{ what: 'the averaged answer table', tsv: () => averageTsv(average, answer, nameOf) }}
    >
      <div className={styles.frame}>
        <table className={styles.table} style={{ width: '100%' }}>
          <thead>
            <tr>
              <th>Network</th>
              <th align="right">Probability of the network</th>
              {labels.map((label) => (
                <th key={label} align="right">
                  {answer} = {label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {byNetwork.map(({ id, weight, probabilities: own, contributions }) => (
              <tr key={id}>
                <td>{nameOf(id)}</td>
                <td align="right">{formatProbabilityAsPercent(weight)}</td>
                {labels.map((label, i) => (
                  <td key={label} align="right">
                    {formatProbabilityAsPercent(own[i])}
                    <AppTooltip
                      content={`${nameOf(id)}’s share of the averaged ${label}: ${formatProbabilityAsPercent(weight)} × ${formatProbabilityAsPercent(own[i])}`}
                      relationship="description"
                    >
                      <span style={SHARE}>{formatProbabilityAsPercent(contributions[i])}</span>
                    </AppTooltip>
                  </td>
                ))}
              </tr>
            ))}
            <tr style={{ fontWeight: 600 }}>
              <td style={BOLD}>Averaged</td>
              <td align="right" style={BOLD}>
                100%
              </td>
              {labels.map((label, i) => (
                <td key={label} align="right" style={BOLD}>
                  {formatProbabilityAsPercent(probabilities[i])}
                  <span style={SHARE} />
                </td>
              ))}
            </tr>
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

const BOLD = { fontWeight: 600 };
/**
 * The fixed minimum width lines up the main figures: the row of averages holds an empty span of
 * this style, so its numbers stand under those of the networks.
 */
const SHARE = {
  display: 'inline-block',
  minWidth: 52,
  marginLeft: 8,
  fontSize: 11,
  color: 'var(--colorNeutralForeground3)',
} as const;

/** The averaged answer in a sentence. */
export function averageFinding(answer: string, average: Average | undefined): string | undefined {
  // The defaults also cover an average that is not there yet.
  const { labels = [], probabilities = [], byNetwork = [] } = average ?? {};
  // With no states there is no most probable one to name.
  if (!labels.length) return undefined;
  // The first of equals wins: 0.4, 0.4, 0.2 names the first state.
  const top = probabilities.indexOf(Math.max(...probabilities));
  return `${answer} = ${labels[top]}: **${chanceText(probabilities[top])}**, averaged over the ${byNetwork.length} networks.`;
}

/**
 * Gives the numbers unrounded as fractions, where the table shows percentages. Each state takes
 * two columns, so two states make six columns in all.
 */
function averageTsv(
  { labels = [], probabilities = [], byNetwork = [] }: Average,
  answer: string,
  nameOf: AveragedAnswerProps['nameOf'],
) {
  // The averaged row has a blank after each probability, because a total has no share of its own;
  // without it the later totals would slip under the wrong headings.
  return tsvFromRows(
    [
      'Network',
      'Probability of the network',
      ...labels.flatMap((label) => [`${answer} = ${label}`, `Share of ${label}`]),
    ],
    [
      ...byNetwork.map(({ id, weight, probabilities: own, contributions }) => [
        nameOf(id),
        weight,
        ...labels.flatMap((_, i) => [own[i], contributions[i]]),
      ]),
      ['Averaged', 1, ...probabilities.flatMap((probability) => [probability, ''])],
    ],
  );
}
