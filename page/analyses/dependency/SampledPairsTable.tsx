/*
 * Shows the node pairs of a dependency report whose figures were read from draws, not from a
 * closed form. sampledPairs sorts the report's cells first. SampledPairsTable then writes a
 * sentence about them and folds the remaining pairs into a paged table, where withError joins a
 * figure to its error. Nodes travel as indexes into the labels, so the labels have to be in the
 * order of the report's nodes.
 */
import type { DependencyCell, DependencyReport } from '../../../common/routes/pairReportTypes';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { RowPager, usePagedRows } from '../../kit/blocks/RowPager';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { MutedText } from '../../kit/text/MutedText';
import { isConstantPair } from '../../widgets/charts/chartNumbers';
import { figureText } from '../../widgets/charts/figureFormats';
import { Disclosure } from '../blocks/Disclosure';

interface SampledPairsTableProps {
  report: DependencyReport;
  /** One for each node of the report. */
  labels: readonly string[];
}

/** The pairs that were read from draws of their exact laws, with their errors. */
export function SampledPairsTable({ report, labels }: SampledPairsTableProps) {
  const { sampled, still, listed } = sampledPairs(report);
  // The sentence counts the left-out pairs too, so its number can be higher than the one on the
  // disclosure. When every sampled pair has a constant node, the sentence stands alone without a
  // table.
  if (!sampled.length) return null;
  return (
    <>
      <MutedText>
        {sampled.length.toLocaleString('en-GB')} pairs were sampled from the exact laws: read from the laws’
        recorded draws, each figure with its error, in the table below the matrix.
        {still.length > 0 &&
          ` No spread in this case (each a constant here, so its pairs are left out): ${still.map((i) => labels[i]).join(', ')}.`}
      </MutedText>
      {listed.length > 0 && (
        <Disclosure closed={`The pairs sampled from the exact laws (${listed.length})`}>
          <PairsTable pairs={listed} labels={labels} />
        </Disclosure>
      )}
    </>
  );
}

/** `still`: nodes that are constant in every sampled pair; `listed`: the pairs without them. */
export function sampledPairs({ nodes, cells }: DependencyReport) {
  const sampled = cells.filter(({ sampledFromExactLaw }) => sampledFromExactLaw);
  // The length check is needed because every() is true of an empty list: without it, a node with
  // no sampled pair at all would be named as constant.
  const still = nodes.flatMap((_, i) => {
    const own = sampled.filter(({ a, b }) => a === i || b === i);
    return own.length && own.every(isConstantPair) ? [i] : [];
  });
  // One constant end is enough to drop a pair. With pairs 0-1, 0-2 and 1-2, where the last two are
  // constant, node 2 is still and only 0-1 is listed.
  const listed = sampled.filter(({ a, b }) => !still.includes(a) && !still.includes(b));
  return { sampled, still, listed };
}

function PairsTable({ pairs, labels }: { pairs: readonly DependencyCell[]; labels: readonly string[] }) {
  const styles = useTableStyles();
  const { shown, pager } = usePagedRows(pairs);
  return (
    <>
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table className={styles.table}>
          <thead>
            <tr>
              <th>Pair</th>
              <th align="right">Pearson</th>
              <th align="right">MI (bits)</th>
            </tr>
          </thead>
          <tbody>
            {shown.map(({ a, b, pearson, pearsonSe, mi, miSe }) => (
              <tr key={`${a} ${b}`}>
                <td>
                  {labels[a]} × {labels[b]}
                </td>
                <td align="right">{withError(pearson, pearsonSe)}</td>
                <td align="right">{withError(mi, miSe)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <RowPager {...pager} />
    </>
  );
}

type Maybe = number | null | undefined;

export function withError(figure: Maybe, error: Maybe): string {
  // Tested by type and not by truth, so a figure or an error of 0 still counts as known. A figure
  // of 0 with a null error gives "0" without "±".
  const isKnown = typeof figure === 'number' && typeof error === 'number';
  return figureText(figure) + (isKnown ? ` ± ${formatTwoSignificant(error)}` : '');
}
