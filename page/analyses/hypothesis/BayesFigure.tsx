import { bayesFactorText, hasBayesFactor } from '../../engine/figures/bayesFactors';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { bayesFigureText } from './bayesFactorTexts';
import type { FigureColumn } from './FigureTable';

interface BayesFigureProps {
  /** Has the factor under `factor`. */
  answer: object;
  factor: string;
  /** The statement and its alternative: "A > B, against A < B". */
  what: string;
}

/** A Bayes factor in a table, with what it weighs on its tip. */
export function BayesFigure({ answer, factor, what }: BayesFigureProps) {
  const { text, tip, isReason } = bayesFigureText(answer, factor, what);
  return (
    <AppTooltip content={tip} relationship="description">
      <span style={isReason ? { fontStyle: 'italic', color: 'var(--colorNeutralForeground3)' } : undefined}>
        {text}
      </span>
    </AppTooltip>
  );
}

/** The column of a factor; none when no row has it. */
export function bayesColumn<Row extends object>(
  rows: readonly Row[],
  factor: string,
  head: string,
  what: (row: Row) => string,
): FigureColumn<Row>[] {
  if (!rows.some((row) => hasBayesFactor(row, factor))) return [];
  return [
    {
      head,
      cell: (row) => <BayesFigure answer={row} factor={factor} what={what(row)} />,
      copied: [[head, (row) => bayesFactorText(row, factor)]],
    },
  ];
}
