/*
 * Shows a table of how likely each compared quantity is to be the largest, or nothing when there
 * are no chances to show. The rows are sorted once, and one list of columns then serves both the
 * visible table and the text that gets copied, so the two agree in rows and order. A column of
 * Bayes factors and the note that explains them depend on what the rows hold.
 */
import type { ReactNode } from 'react';
import type { LargestChance } from '../../../common/routes/hypothesisRouteTypes';
import { hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { figureText } from '../../widgets/charts/figureFormats';
import { exactnessMark } from '../blocks/FigureMarks';
import { bayesColumn } from './BayesFigure';
import { type FigureColumn, FigureTable, figureTableTsv } from './FigureTable';
import type { ComparedThing } from './ParametersSection';

const FACTOR_NOTE =
  'The Bayes factor for each being the largest against not: posterior odds over prior odds (the prior gives each about an equal chance when the groups’ priors are alike).';

interface LargestSectionProps {
  of: ComparedThing;
  largest: readonly LargestChance[];
  note?: ReactNode;
}

/** How likely each of the compared quantities is the largest, the likeliest first. */
export function LargestSection({ of, largest, note }: LargestSectionProps) {
  if (!largest.length) return null;
  // Sorts by expected rank, not by p: a quantity with expected rank 1.2 stands above one with 2.7.
  // toSorted returns a new array, so the caller's readonly list keeps its order.
  const rows = largest.toSorted((a, b) => a.expectedRank - b.expectedRank);
  // In each column cell is what the table shows, with its exactness mark, while copied gives the
  // bare value, so pasted numbers are not rounded or marked.
  const columns: FigureColumn<LargestChance>[] = [
    { head: of, isText: true, cell: ({ label }) => label, copied: [[of, ({ label }) => label]] },
    {
      head: 'P(largest)',
      isAnswer: true,
      cell: ({ p, exact }) => (
        <>
          {formatProbabilityAsPercent(p)}
          {exactnessMark(exact)}
        </>
      ),
      copied: [['P(largest)', ({ p }) => p]],
    },
    {
      head: 'expected rank',
      cell: ({ expectedRank, exact }) => (
        <>
          {figureText(expectedRank)}
          {exactnessMark(exact)}
        </>
      ),
      copied: [['expected rank', ({ expectedRank }) => expectedRank]],
    },
    ...bayesColumn(
      rows,
      'bf',
      'Bayes factor for largest',
      ({ label }) => `${label} the largest, against not`,
    ),
  ];
  // A note from the caller replaces the standard one. FACTOR_NOTE appears only if some row has a
  // Bayes factor.
  return (
    <AnalysisSection
      title="Which is largest"
      note={note ?? (rows.some((row) => hasBayesFactor(row, 'bf')) ? FACTOR_NOTE : undefined)}
      copy={{ what: 'this table', tsv: () => figureTableTsv(columns, rows) }}
    >
      <FigureTable columns={columns} rows={rows} />
    </AnalysisSection>
  );
}
