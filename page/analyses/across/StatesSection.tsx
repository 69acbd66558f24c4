/*
 * Shows a table with a row for each network and a column for each state, followed by a table of
 * network pairs if there are any. Both are described by column definitions, and the first set also
 * produces the copied text, so screen and clipboard have the same columns.
 */
import type { AcrossReport, StatePair } from '../../../common/routes/hypothesisRouteTypes';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { type FigureColumn, FigureTable, figureTableTsv } from '../hypothesis/FigureTable';

/**
 * The report's states are optional; this is their type once they are known to be there.
 */
type States = NonNullable<AcrossReport['states']>;

interface StatesSectionProps {
  label: string;
  states: States;
  pairs: readonly StatePair[];
}

/** How probable each state is in each network, and how likely two networks would agree. */
export function StatesSection({ label, states: { labels, ordered, rows }, pairs }: StatesSectionProps) {
  // The position links a state to its figures: the label at index i heads the column of probs[i],
  // so both lists must run in the same order.
  const columns: FigureColumn<States['rows'][number]>[] = [
    {
      head: 'network',
      isText: true,
      cell: (row) => row.label,
      copied: [['network', (row) => row.label]],
    },
    ...labels.map((state, i) => ({
      head: state,
      // The cell shows a rounded percent, while the copied value is the plain probability.
      cell: ({ probs }: States['rows'][number]) => formatProbabilityAsPercent(probs[i]),
      copied: [[state, ({ probs }: States['rows'][number]) => probs[i]]] as const,
    })),
  ];
  // Copying covers the table of states only, not the pairs.
  return (
    <AnalysisSection
      title="Each state, network by network"
      note={`The probability of each state of ${label} in each network.`}
      copy={{ what: 'the states', tsv: () => figureTableTsv(columns, rows) }}
    >
      <FigureTable columns={columns} rows={rows} />
      {pairs.length > 0 && <FigureTable columns={pairColumns(ordered)} rows={pairs} />}
    </AnalysisSection>
  );
}

/**
 * Higher and lower mean something only for ordered states, so those two columns are left out for
 * the others.
 */
function pairColumns(ordered: boolean): FigureColumn<StatePair>[] {
  // The key is limited to the fields of a pair that are shown as percents.
  const percent = (head: string, key: 'pSame' | 'pHigher' | 'pLower' | 'totalVariation') => ({
    head,
    cell: (pair: StatePair) => formatProbabilityAsPercent(pair[key]),
  });
  return [
    { head: 'A vs B', isText: true, cell: ({ labelA, labelB }) => `${labelA} vs ${labelB}` },
    percent('same state', 'pSame'),
    ...(ordered ? [percent('A higher', 'pHigher'), percent('A lower', 'pLower')] : []),
    percent('total variation', 'totalVariation'),
  ];
}
