/*
 * Shows, for networks that come with a conclusion of their own, how the observations move that
 * conclusion and what the plausibility is if it is taken as given. Candidates without such figures
 * are dropped first, and the remaining rows feed both the table on screen and the copied one.
 * Without any rows the whole section stays away.
 */
import type { Model } from '../../../common/document/documentTypes';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { plausibilityText } from './comparisonTexts';
import type { ComparedByFacts } from './factComparison';
import { nodeName } from './factQuestion';

interface GrantedConclusionsProps {
  model: Model;
  candidates: readonly ComparedByFacts[];
  nameOf(networkId: string): string;
  isDensity: boolean;
}

/** How well each network explains the observations once its own conclusion is taken for true. */
export function GrantedConclusions({ model, candidates, nameOf, isDensity }: GrantedConclusionsProps) {
  // Has to stay above the early return, since React needs the same hooks to run in each render.
  const styles = useTableStyles();
  // Filters and narrows in one step: in the resulting rows granted is no longer optional for the
  // type checker, so the code below reads it without a test.
  const rows = candidates.flatMap((each) => (each.granted ? [{ ...each, granted: each.granted }] : []));
  if (!rows.length) return null;
  const conclusionOf = ({ network, granted: { node, state } }: (typeof rows)[number]) =>
    `${nodeName(model, network, node)} = ${state}`;
  // Copies plain numbers, with the natural logarithms undone by Math.exp. The columns can be
  // checked against each other: a conclusion that goes from 0.2 to 0.5 has the factor 2.5, so a
  // plausibility of 0.04 becomes 0.1 once the conclusion is granted.
  const tsv = () =>
    tsvFromRows(
      [
        'Network',
        'Its conclusion',
        'Probability before the observations',
        'Probability after the observations',
        'Plausibility',
        'Plausibility if its conclusion is granted',
      ],
      rows.map((row) => [
        nameOf(row.network),
        conclusionOf(row),
        row.granted.priorConclusion,
        row.granted.posteriorConclusion,
        Math.exp(row.logPlausibility),
        Math.exp(row.granted.logPlausibility),
      ]),
    );
  return (
    <AnalysisSection
      title="Each network given its own conclusion"
      note="A diagnostic, not part of the comparison. The probability each network gives its own conclusion before and after the observations, and its plausibility if that conclusion is granted. The two plausibilities differ by the factor after / before: how far the observations move the network towards its own conclusion."
      copy={{ what: 'the conclusion diagnostic table', tsv }}
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table className={styles.table}>
          <thead>
            <tr>
              <th>Network</th>
              <th>Its conclusion</th>
              <th align="right">Before the observations</th>
              <th align="right">After the observations</th>
              <th align="right">Plausibility</th>
              <th align="right">Plausibility if its conclusion is granted</th>
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => {
              // The row and its granted figures carry separate impossible flags, as a network may
              // explain the observations in general and yet not under its own conclusion. A
              // standard error that is 0 or missing leaves out the ± part.
              const { network, granted, impossible, logPlausibility } = row;
              return (
                <tr key={network}>
                  <td>{nameOf(network)}</td>
                  <td>{conclusionOf(row)}</td>
                  <td align="right">{formatProbabilityAsPercent(granted.priorConclusion)}</td>
                  <td align="right">{formatProbabilityAsPercent(granted.posteriorConclusion)}</td>
                  <td align="right">{impossible ? '0' : plausibilityText(logPlausibility, isDensity)}</td>
                  <td align="right">
                    {granted.impossible ? '0' : plausibilityText(granted.logPlausibility, isDensity)}
                    {!!granted.se && <MutedText> ± {formatProbabilityAsPercent(granted.se)}</MutedText>}
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}
