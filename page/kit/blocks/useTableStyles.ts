import { makeStyles } from '@fluentui/react-components';

const HAIRLINE = '1px solid var(--colorNeutralStroke3)';
const STRONG_LINE = '1px solid var(--colorNeutralStroke1)';

/**
 * The look of every table. Text stands left, numbers right under heads that stand right too: both have
 * `align="right"`. Row labels are `th` cells with `scope="row"`.
 */
export const useTableStyles = makeStyles({
  /** Around a table that may be wider than its place. */
  frame: {
    maxWidth: '100%',
    overflow: 'auto',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  table: {
    borderCollapse: 'separate',
    borderSpacing: 0,
    fontSize: '12px',
    lineHeight: '16px',
    fontVariantNumeric: 'tabular-nums',
    '& th, & td': {
      height: '26px',
      boxSizing: 'border-box',
      padding: '4px 8px',
      textAlign: 'left',
      fontWeight: 400,
      borderBottom: HAIRLINE,
    },
    /** Controls are as high as the row. */
    '& :is(th, td):has(button, input, [role="button"])': { paddingTop: 0, paddingBottom: 0 },
    '& [align="right"]': { textAlign: 'right' },
    '& [data-missing]::after': { content: 'attr(data-missing)', visibility: 'hidden' },
    '& thead th': {
      background: 'var(--colorNeutralBackground2)',
      color: 'var(--colorNeutralForeground2)',
    },
    '& thead tr:last-child th': { borderBottom: STRONG_LINE },
    '& th[scope="row"]': {
      background: 'var(--colorNeutralBackground2)',
      borderRight: STRONG_LINE,
    },
    '& tbody:last-child tr:last-child > *': { borderBottom: 'none' },
    '& tfoot td, & tfoot th': { borderTop: STRONG_LINE, borderBottom: 'none' },
  },
  /** For tables that are read row by row. */
  hover: { '& tbody tr:hover td': { background: 'var(--colorSubtleBackgroundHover)' } },
  cut: { maxWidth: '1px', width: '100%', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});
