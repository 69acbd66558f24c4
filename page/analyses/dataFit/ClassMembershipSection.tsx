/*
 * Shows, for each data row that has class shares, how they are spread over the classes and which
 * class is likeliest. The membership is first turned into a list of rows that keep their original
 * numbers; the counts and the copied table use this whole list, while the table on screen shows
 * one page of it. Shares, labels and colours are tied together by position, so all three must keep
 * the same class order.
 */
import type { ClassMembership, TailValue } from '../../../common/routes/learningRouteTypes';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { RowPager, usePagedRows } from '../../kit/blocks/RowPager';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { dataValueText } from './FarTailTable';

/** With less the likeliest class is not sure. */
const SURE = 0.8;

/**
 * Carries its own row number because rows without shares are left out, so a position in the list
 * says nothing about the row in the data.
 */
interface MemberRow {
  /** From 0. */
  row: number;
  /**
   * Undefined where no value was passed for the row.
   */
  value?: TailValue['value'];
  shares: number[];
  /** Position of the likeliest class. */
  likeliest: number;
}

/**
 * The position in the membership is the row number, so it is taken before rows with missing or
 * empty shares are skipped. Shares of 0.2, 0.5 and 0.3 give likeliest 1; in a tie such as 0.5 and
 * 0.5 the first class wins.
 */
export function memberRows({ rows }: ClassMembership, values: readonly TailValue[] = []): MemberRow[] {
  // Values are matched by row number, not by position, so they may come in any order or cover only
  // some rows. If a row comes twice, its last value counts.
  const valueAt = new Map(values.map(({ row, value }) => [row, value]));
  return rows.flatMap((shares, row) =>
    shares?.length
      ? [{ row, value: valueAt.get(row), shares, likeliest: shares.indexOf(Math.max(...shares)) }]
      : [],
  );
}

interface ClassMembershipSectionProps {
  membership: ClassMembership;
  /**
   * Without them the value column has nothing to look up, but every row with shares is still
   * listed.
   */
  values?: readonly TailValue[];
}

/** How likely each row belongs to each class. */
export function ClassMembershipSection({ membership, values }: ClassMembershipSectionProps) {
  const styles = useTableStyles();
  const ink = useInk();
  const { labels, exact } = membership;
  const particles = membership.particles.toLocaleString('en-GB');
  // The full list, before paging, so that the counts and the copied table don't change with the
  // page.
  const rows = memberRows(membership, values);
  const { shown, pager } = usePagedRows(rows);
  // Each listed row counts once, for its likeliest class, however narrow the lead. A row at 0.4,
  // 0.35 and 0.25 counts fully for the first, though the table marks it uncertain.
  const counts = labels.map((_, i) => rows.filter(({ likeliest }) => likeliest === i).length);
  // Uses the class position in the palette, so a class keeps its colour in all bars.
  const colorOf = (i: number) => ink(paletteColor(i));
  return (
    <AnalysisSection
      title="Class membership"
      note={
        exact
          ? `Each row's chance of each class given the data, P(class | data), exact given the network's ${particles} particles: the row's share of each class at every particle's shares, means and spreads, averaged.`
          : `Each row's chance of each class given the data, read off its class node: one class drawn per particle (${particles}), so these carry sampling noise. Rebuilt with its rows on one node (Settings, then Create), the network gives them exactly.`
      }
      copy={{ what: 'every row’s class membership', tsv: () => membershipTsv(labels, rows) }}
    >
      <div>
        Most likely class:{' '}
        {labels.map((label, i) => `${label} ${counts[i]} ${counts[i] === 1 ? 'row' : 'rows'}`).join(' · ')}
        {exact && (
          <ExactMark tip="Exact given the particles: each row's class probabilities are computed from every particle's shares, means and spreads, not drawn" />
        )}
      </div>
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table className={styles.table}>
          <thead>
            <tr>
              <th align="right">Row</th>
              <th align="right">Value</th>
              <th>Classes</th>
              {labels.map((label, i) => (
                <th key={label} align="right">
                  <ColorSwatch index={i} /> {label}
                </th>
              ))}
              <th>Most likely</th>
            </tr>
          </thead>
          <tbody>
            {shown.map(({ row, value, shares, likeliest }) => (
              <tr key={row}>
                <td align="right">{row + 1}</td>
                <td align="right">{dataValueText(value)}</td>
                <td>
                  <ShareBar labels={labels} shares={shares} colorOf={colorOf} />
                </td>
                {shares.map((share, i) => (
                  <td key={labels[i]} align="right" style={{ fontWeight: i === likeliest ? 600 : undefined }}>
                    {formatProbabilityAsPercent(share)}
                  </td>
                ))}
                <td>
                  {labels[likeliest]}
                  {shares[likeliest] < SURE && <MutedText> (uncertain)</MutedText>}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <RowPager {...pager} />
    </AnalysisSection>
  );
}

/**
 * Labels and shares run in parallel: the share at a position belongs to the label there.
 */
interface ShareBarProps {
  labels: readonly string[];
  shares: readonly number[];
  colorOf(i: number): string;
}

function ShareBar({ labels, shares, colorOf }: ShareBarProps) {
  // Serves as both the tooltip and the accessible name, as the bar itself has no text.
  const tip = labels.map((label, i) => `${label} ${formatProbabilityAsPercent(shares[i])}`).join(', ');
  // Sum of the shares already drawn, which is where the next piece starts. It begins at 0 on each
  // render.
  let before = 0;
  return (
    <TipOnDemand content={tip}>
      <svg width={120} height={10} role="img" aria-label={tip} style={{ display: 'block' }}>
        {shares.map((share, i) => {
          // Must be read before the share is added, or each piece would start at its own end.
          // Shares of 0.2, 0.5 and 0.3 start at 0, 24 and 84 and are 24, 60 and 36 wide, which
          // fills the 120.
          const x = 120 * before;
          before += share;
          return <rect key={labels[i]} x={x} width={120 * share} height={10} fill={colorOf(i)} />;
        })}
      </svg>
    </TipOnDemand>
  );
}

/**
 * Rows are numbered from 1 as on screen, but shares go out as plain numbers rather than
 * percentages, so they can be calculated with. The uncertain mark is not copied.
 */
function membershipTsv(labels: readonly string[], rows: readonly MemberRow[]) {
  return tsvFromRows(
    ['row', 'value', ...labels.map((label) => `P(${label})`), 'most likely'],
    rows.map(({ row, value, shares, likeliest }) => [row + 1, value, ...shares, labels[likeliest]]),
  );
}
