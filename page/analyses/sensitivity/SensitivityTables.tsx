/*
 * Shows each sensitivity table as a card that opens on a click, with a button that copies it as
 * tab-separated text. The list hands each card its table, its place and the naming helpers; the
 * card turns the raw header and rows into display texts once per render, and both the grid and the
 * copy use those same texts. Titles and the first column heading share one rule for naming the
 * input.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { SensitivityTable } from '../../../common/routes/sensitivityReportTypes';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { summaryStatLabel } from '../blocks/statisticLabels';
import { capitalProbability, isMissingFigure, sensitivityCellText } from './sensitivityTexts';
import type { SensitivitySettings } from './sensitivityTypes';

/**
 * The card clips what overflows it, so the focus outline is drawn inward and wide tables scroll
 * inside their own frame. The zero minimum width lets a long title shrink and wrap in the flex row
 * instead of pushing the copy button out.
 */
const useStyles = makeStyles({
  list: { display: 'flex', flexDirection: 'column', gap: '8px' },
  card: { border: '1px solid var(--colorNeutralStroke2)', borderRadius: '6px', overflow: 'hidden' },
  head: { display: 'flex', alignItems: 'center', gap: '6px', paddingRight: '6px' },
  toggle: {
    display: 'flex',
    flex: 1,
    alignItems: 'center',
    gap: '6px',
    minWidth: 0,
    minHeight: '30px',
    padding: '0 8px',
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    fontWeight: 600,
    textAlign: 'left',
    overflowWrap: 'anywhere',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  frame: { overflowX: 'auto', borderTop: '1px solid var(--colorNeutralStroke2)' },
  table: { width: '100%' },
});

interface SensitivityTablesProps {
  tables: readonly SensitivityTable[];
  rs?: SensitivitySettings['reportSettings'];
  /**
   * May give an empty string for an unknown node; the id is then shown instead.
   */
  nameOf(nodeId: string): string;
}

/** The figures of the target for every state of each input. */
export function SensitivityTables({ tables, ...names }: SensitivityTablesProps) {
  const styles = useStyles();
  if (!tables.length) return <MutedText>No tables.</MutedText>;
  // Cards are keyed by position, so an open card stays open at its place when the tables are
  // replaced by new ones.
  return (
    <div className={styles.list}>
      {tables.map((table, i) => (
        <TableCard key={i} table={table} place={i} {...names} />
      ))}
    </div>
  );
}

function TableCard({
  table,
  place,
  rs,
  nameOf,
}: Omit<SensitivityTablesProps, 'tables'> & { table: SensitivityTable; place: number }) {
  const styles = useStyles();
  const tableStyles = useTableStyles();
  const [open, setOpen] = useState(false);
  // The first heading is dropped, because the name of the input takes its place above the column
  // of states.
  const [, ...figures] = table.headerRow;
  // A heading for which summaryStatLabel gives an empty text keeps its raw wording, and one that
  // is not a string is turned into text.
  const header = [
    inputName(table, nameOf),
    ...figures.map((head) => (typeof head === 'string' ? summaryStatLabel(head, rs) || head : String(head))),
  ];
  // A row stays if at least one of its figures is present; the state in the first cell does not
  // count. With two figures, one missing and one 0.3, the row stays; with both missing it goes.
  // The test has to run on the raw cells, before they become texts.
  const rows = table.rows
    .filter(([, ...cells]) => cells.some((cell) => !isMissingFigure(cell)))
    .map((row) => row.map(sensitivityCellText));
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  // Header and rows are ready even while the card is closed, so copying does not require opening
  // it. When tsvFromRows gives nothing, the header line alone is copied. Body rows are keyed by
  // their state text, which therefore has to be unique within a table.
  return (
    <div className={styles.card}>
      <div className={styles.head}>
        <button type="button" className={styles.toggle} aria-expanded={open} onClick={() => setOpen(!open)}>
          <Chevron />
          {tableTitle(table, place, nameOf)}
        </button>
        {table.exact && (
          <ExactMark tip="Exact — every figure in this table is closed form (no sampling error)" />
        )}
        <CopyTsvButton what="table" tsv={() => tsvFromRows(header, rows) ?? header.join('\t')} />
      </div>
      {open && (
        <div className={styles.frame}>
          <table ref={alignFigures} className={mergeClasses(tableStyles.table, styles.table)}>
            <thead>
              <tr>
                {header.map((head, i) => (
                  <th key={i} align={i ? 'right' : undefined}>
                    {head}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.map(([state, ...cells]) => (
                <tr key={state}>
                  <th scope="row">{state}</th>
                  {cells.map((cell, i) => (
                    <td key={i} align="right">
                      {cell}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </div>
  );
}

function inputName(
  { sensitivityName, sensitivityNode = '' }: SensitivityTable,
  nameOf: (id: string) => string,
) {
  // Uses || rather than ??, so that an empty name also falls through to the next choice.
  return sensitivityName || nameOf(sensitivityNode) || sensitivityNode;
}

function tableTitle(table: SensitivityTable, place: number, nameOf: (id: string) => string): string {
  const { title, targetName, sensitivityNode, sensitivityName } = table;
  if (targetName && sensitivityNode) {
    // The original title only decides the kind of figures. With target Loss and input Rate, a
    // title that starts with "P(" in either case, even after spaces, gives "p(Loss | Rate)";
    // another title or none gives "stats(Loss | Rate)".
    const figures = /^\s*p\(/i.test(title ?? '') ? 'p' : 'stats';
    return `${figures}(${targetName} | ${inputName(table, nameOf)})`;
  }
  // Without a target name or an input node the title itself is used, then the input name, then the
  // place counted from one: place 0 reads "Table 1".
  return (title && capitalProbability(title)) || sensitivityName || `Table ${place + 1}`;
}
