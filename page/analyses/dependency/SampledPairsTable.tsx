import { Button } from '@fluentui/react-components';
import { useState } from 'react';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { MutedText } from '../../kit/text/MutedText';
import { figureText } from '../../widgets/charts/figureFormats';
import { isConstantPair, PAIRS_PAGE_SIZE } from '../blocks/chartNumbers';
import { Disclosure } from '../blocks/Disclosure';
import type { DependencyCell, DependencyReport } from './dependencyReport';

interface SampledPairsTableProps {
  report: DependencyReport;
  /** One for each node of the report. */
  labels: readonly string[];
}

/** The pairs that were read from draws of their exact laws, with their errors. */
export function SampledPairsTable({ report, labels }: SampledPairsTableProps) {
  const { sampled, still, listed } = sampledPairs(report);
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
  const still = nodes.flatMap((_, i) => {
    const own = sampled.filter(({ a, b }) => a === i || b === i);
    return own.length && own.every(isConstantPair) ? [i] : [];
  });
  const listed = sampled.filter(({ a, b }) => !still.includes(a) && !still.includes(b));
  return { sampled, still, listed };
}

function PairsTable({ pairs, labels }: { pairs: readonly DependencyCell[]; labels: readonly string[] }) {
  const styles = useTableStyles();
  const [page, setPage] = useState(0);
  const last = Math.ceil(pairs.length / PAIRS_PAGE_SIZE) - 1;
  const shown = Math.min(page, last);
  const first = shown * PAIRS_PAGE_SIZE;
  const rows = pairs.slice(first, first + PAIRS_PAGE_SIZE);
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
            {rows.map(({ a, b, pearson, pearsonSe, mi, miSe }) => (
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
      {last > 0 && (
        <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
          Rows {first + 1}–{first + rows.length} of {pairs.length}
          <Button size="small" disabled={!shown} onClick={() => setPage(shown - 1)}>
            Previous {PAIRS_PAGE_SIZE}
          </Button>
          <Button size="small" disabled={shown === last} onClick={() => setPage(shown + 1)}>
            Next {PAIRS_PAGE_SIZE}
          </Button>
        </div>
      )}
    </>
  );
}

type Maybe = number | null | undefined;

export function withError(figure: Maybe, error: Maybe): string {
  const isKnown = typeof figure === 'number' && typeof error === 'number';
  return figureText(figure) + (isKnown ? ` ± ${figureText(error)}` : '');
}
