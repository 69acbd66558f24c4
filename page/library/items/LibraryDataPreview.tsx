/*
 * Shows a data set's preview as up to three parts: a line chart of a series, a histogram, and a
 * table of sample rows. Each part appears only if the preview has data for it, so an entry without
 * a preview renders nothing. Where the entry's total exceeds what is shown, a line of text below
 * the chart or table says how much is missing.
 */
import { makeStyles } from '@fluentui/react-components';
import { AllSeriesChart } from '../../dynamic/charts/AllSeriesChart';
import { MutedText } from '../../kit/text/MutedText';
import { ColumnHistogram } from './ColumnHistogram';
import { groupedNumber } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';

const useStyles = makeStyles({
  frame: { overflowX: 'auto' },
  table: {
    borderCollapse: 'collapse',
    fontSize: '12px',
    lineHeight: '16px',
    fontVariantNumeric: 'tabular-nums',
    '& th, & td': {
      height: '26px',
      boxSizing: 'border-box',
      padding: '0 12px 0 8px',
      textAlign: 'left',
      whiteSpace: 'nowrap',
      borderBottom: '1px solid var(--colorNeutralStroke3)',
    },
    '& th': {
      fontWeight: 400,
      color: 'var(--colorNeutralForeground2)',
      background: 'var(--colorNeutralBackground2)',
      borderBottomColor: 'var(--colorNeutralStroke1)',
    },
  },
});

const NUMBER = { textAlign: 'right' } as const;

/** The values of a data set at a glance. */
export function LibraryDataPreview({
  entry: { preview = {}, rows: total = 0 },
}: {
  entry: LibraryIndexEntry;
}) {
  const styles = useStyles();
  // `rows` here are the sample rows of the preview; the entry's own `rows` is the count of the
  // full data set, renamed `total` above.
  const { series, histogram, head = [], rows = [] } = preview;
  // Blank cells don't count against a column: "12", "" and "3.5" make it numeric, while one "n/a"
  // makes it text. Only the sample rows are tested, and the result affects nothing but alignment.
  const isNumeric = head.map((_, i) =>
    rows.every((row) => !row[i]?.trim() || Number.isFinite(Number(row[i]))),
  );
  // A single value makes no line, so the chart needs at least two. With 10,000 values of which 500
  // are shown, the step in the text is 10,000 / 500 = 20, rounded up when uneven.
  const shown = series?.y.length ?? 0;
  const side = (column: number) => (isNumeric[column] ? NUMBER : undefined);
  return (
    <>
      {series && shown > 1 && (
        <div>
          <AllSeriesChart
            times={series.x}
            series={[{ name: series.column, observed: series.y, forecast: [] }]}
          />
          {total > shown && <MutedText>{everyText(Math.ceil(total / shown), total)}</MutedText>}
        </div>
      )}
      {histogram && <ColumnHistogram histogram={histogram} />}
      {rows.length > 0 && (
        <div className={styles.frame}>
          <table className={styles.table}>
            <thead>
              <tr>
                {head.map((name, i) => (
                  <th key={name} style={side(i)}>
                    {name}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.map((row, i) => (
                <tr key={i}>
                  {row.map((cell, column) => (
                    <td key={column} style={side(column)}>
                      {cell}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
          {total > rows.length && (
            <MutedText>{`The first ${rows.length} of ${groupedNumber(total)} rows.`}</MutedText>
          )}
        </div>
      )}
    </>
  );
}

/** "Every 20th of 10,000 values shown." */
function everyText(step: number, total: number) {
  // English ordinals fall into one, two, few and other, and the last is left to "th". So 21 gives
  // "21st", but 11 gives "11th".
  const ending = { one: 'st', two: 'nd', few: 'rd' }[ORDINALS.select(step) as string] ?? 'th';
  return `Every ${step}${ending} of ${groupedNumber(total)} values shown.`;
}

/**
 * Built once for all calls. It may stand below `everyText` because that runs only at rendering,
 * after the module has loaded.
 */
const ORDINALS = new Intl.PluralRules('en', { type: 'ordinal' });
