/*
 * Draws the columns of a data table as rows with a tick, a role, some facts and a small
 * distribution chart. It keeps only the filter text and the sorting switch itself; roles and ticks
 * come in with the rows, and a change goes out through the callbacks and shows once the caller
 * passes new rows. Fixed rows stand on top and cannot be changed, while the others pass through a
 * remembered order and then the filter.
 */
import {
  Button,
  Checkbox,
  Dropdown,
  Input,
  makeStyles,
  mergeClasses,
  Option,
  Switch,
} from '@fluentui/react-components';
import { type ReactNode, useMemo, useState } from 'react';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { WarningText } from '../../kit/text/MutedText';
import { missingShareText } from './columnProfile';
import {
  DEFAULT_ROLE_WORDS,
  displayColumnKind,
  type InputTableRow,
  isFixedRow,
  ROLE_TIPS,
  type RoleWords,
} from './inputTableRows';

/** From this share of blank cells on, the share is a warning. */
const MANY_MISSING = 0.2;

const useStyles = makeStyles({
  table: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px', fontSize: '12px' },
  filter: { width: '160px', minWidth: 0 },
  end: { display: 'flex', alignItems: 'center', marginLeft: 'auto' },
  frame: {
    maxHeight: '340px',
    // The remarks take what is left.
    '& table': { width: '100%' },
    '& th:last-child': { width: '100%' },
    '& thead th': { position: 'sticky', top: 0, zIndex: 1 },
  },
  unused: { color: 'var(--colorNeutralForeground3)' },
  name: { display: 'flex', alignItems: 'center', gap: '2px', whiteSpace: 'nowrap' },
  dot: { width: '24px', textAlign: 'center' },
  role: {
    minWidth: '170px',
    color: 'inherit',
    '& > button': { paddingLeft: 0, color: 'inherit' },
    '& + *, &::after': { display: 'none' },
  },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  help: { minWidth: 0, padding: '0 4px', fontWeight: 400, textDecoration: 'underline dotted' },
  glyph: { display: 'inline-flex', alignItems: 'flex-end', gap: '1px', height: '14px' },
  bar: { width: '4px', background: 'var(--colorBrandStroke1)' },
  textBar: { background: 'var(--colorPaletteGreenForeground1)' },
});

interface DataInputTableProps {
  /**
   * Names have to be unique: they are the React keys, the arguments of the callbacks and the way
   * back from the remembered order to a row.
   */
  rows: InputTableRow[];
  onRole(name: string, role: string): void;
  /**
   * Tells only that the box was ticked or cleared; the caller decides which role follows from it.
   * The box shows the role of the row, so it does not change unless the caller changes that role.
   */
  onTick(name: string, checked: boolean): void;
  /**
   * Neither this nor onClearAll is told of the filter, so the caller cannot limit them to the rows
   * that are showing.
   */
  onSelectAll(): void;
  onClearAll(): void;
  /** Under the table. */
  budgetLine?: ReactNode;
  /** Above the table, as a warning. */
  limitNote?: string;
  progress?: string;
  /** In place of the usual words for the roles. */
  roleWords?: RoleWords;
}

/** The columns of a data table with what they hold, each with a tick and a role. */
export function DataInputTable({ rows, roleWords = {}, ...props }: DataInputTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  const [filter, setFilter] = useState('');
  const [usedFirst, setUsedFirst] = useState(false);
  // Fixed rows are left out of the filter, the sorting and the count of used columns.
  const fixed = rows.filter(isFixedRow);
  const others = rows.filter((row) => !isFixedRow(row));
  const order = useStableOrder(others, usedFirst);
  // Trimmed and in lower case, as the names are when compared. A filter of blanks alone becomes
  // empty and matches every name.
  const sought = filter.trim().toLowerCase();
  // The order holds names and not rows, because it is remembered while the roles change; looking
  // each name up in the present rows gives the present role and facts.
  const shown = order.flatMap((name) => {
    const row = others.find((each) => each.name === name);
    return row && name.toLowerCase().includes(sought) ? [row] : [];
  });
  // Counted over the other rows before filtering, so typing in the filter does not change it. A
  // role that the user has still to choose counts as used too, since it is not 'unused'.
  const used = others.filter(({ role }) => role !== 'unused').length;
  // The colSpan of the no-match message has to equal the number of headings, seven. That message
  // looks only at the filtered rows, so it can stand below fixed ones.
  return (
    <div className={styles.table}>
      <div className={styles.head}>
        <Input
          size="small"
          className={styles.filter}
          placeholder="Filter columns"
          aria-label="Filter the columns"
          value={filter}
          onChange={(_, { value }) => setFilter(value)}
        />
        <span>
          Using {used} of {others.length}
        </span>
        <span className={styles.end}>
          <Button size="small" appearance="subtle" onClick={props.onSelectAll}>
            Select all
          </Button>
          <Button size="small" appearance="subtle" onClick={props.onClearAll}>
            Clear all
          </Button>
          <Switch
            label="Used first"
            checked={usedFirst}
            onChange={(_, { checked }) => setUsedFirst(checked)}
          />
        </span>
      </div>
      {props.limitNote && <WarningText>{props.limitNote}</WarningText>}
      {props.progress && <div>{props.progress}</div>}
      <div className={mergeClasses(table.frame, styles.frame)}>
        <table className={table.table}>
          <thead>
            <tr>
              <th>column</th>
              <th>kind</th>
              <th>role</th>
              <th align="right">levels</th>
              <th align="right">missing</th>
              <th>distribution</th>
              <th aria-label="Remarks" />
            </tr>
          </thead>
          <tbody>
            {[...fixed, ...shown].map((row) => (
              <ColumnRow key={row.name} row={row} roleWords={roleWords} {...props} />
            ))}
            {sought && !shown.length && (
              <tr>
                <td colSpan={7}>No column matches “{filter.trim()}”.</td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      {props.budgetLine}
    </div>
  );
}

/** The rows stay where they are while the user ticks them. */
function useStableOrder(rows: InputTableRow[], usedFirst: boolean): string[] {
  // As a string the names are compared by content. The rows array is made anew at each render, so
  // as a dependency it would sort again each time.
  const names = JSON.stringify(rows.map(({ name }) => name));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of roles alone moves nothing
  return useMemo(() => {
    // Gives 0 for used and 1 for unused. The sort is stable, so within each group the columns keep
    // the order of the table.
    const isUnused = ({ role }: InputTableRow) => Number(role === 'unused');
    // With a unused and b used the order is b, a. Ticking a then moves nothing; only when the
    // switch is turned off and on again, or the names change, are the roles looked at anew, which
    // gives a, b.
    const ordered = usedFirst ? rows.toSorted((a, b) => isUnused(a) - isUnused(b)) : rows;
    return ordered.map(({ name }) => name);
  }, [names, usedFirst]);
}

interface ColumnRowProps extends Pick<DataInputTableProps, 'onRole' | 'onTick'> {
  row: InputTableRow;
  roleWords: RoleWords;
}

/**
 * A fixed row gets a dot and bold text in place of the checkbox and the dropdown, so neither
 * callback can come from it. While the facts are not there yet, levels and missing show an
 * ellipsis and the distribution stays empty.
 */
function ColumnRow({ row, roleWords, onRole, onTick }: ColumnRowProps) {
  const styles = useStyles();
  const { name, role, facts, warning, warningActions = [] } = row;
  const isFixed = isFixedRow(row);
  // The caller's word comes first, then the usual one, then the bare key. The tips belong to the
  // usual words, so a role that the caller has renamed shows none.
  const wordOf = (key: string) => roleWords[key] ?? DEFAULT_ROLE_WORDS[key] ?? key;
  // The missing value is a share from 0 to 1: 0.2 is marked already, 0.19 is not. Without facts
  // nothing is marked.
  const isSparse = !!facts && facts.missing >= MANY_MISSING;
  return (
    <tr className={role === 'unused' ? styles.unused : undefined}>
      <td>
        <span className={styles.name}>
          {isFixed ? (
            <span className={styles.dot}>●</span>
          ) : (
            <Checkbox
              aria-label={name}
              checked={role !== 'unused'}
              onChange={(_, { checked }) => onTick(name, checked === true)}
            />
          )}
          {isFixed ? <strong>{name}</strong> : name}
        </span>
      </td>
      <td>{displayColumnKind(row, roleWords) ?? '…'}</td>
      <td>
        {isFixed ? (
          <strong>{wordOf(role)}</strong>
        ) : (
          <Dropdown
            size="small"
            appearance="filled-lighter"
            className={styles.role}
            aria-label={`Role of ${name}`}
            value={wordOf(role)}
            selectedOptions={[role]}
            onOptionSelect={(_, { optionValue }) => optionValue && onRole(name, optionValue)}
          >
            {row.roles.map((key) => (
              <AppTooltip
                key={key}
                content={roleWords[key] ? undefined : ROLE_TIPS[key]}
                relationship="description"
                positioning="after"
              >
                <Option value={key}>{wordOf(key)}</Option>
              </AppTooltip>
            ))}
          </Dropdown>
        )}
      </td>
      <td align="right">{facts ? facts.levels.toLocaleString('en-GB') : '…'}</td>
      <td align="right" className={isSparse ? styles.warning : undefined}>
        {facts ? `${missingShareText(facts.missing)}${isSparse ? ' ⚠' : ''}` : '…'}
      </td>
      <td>{facts && <DistributionGlyph dist={facts.dist} text={facts.label} />}</td>
      <td className={styles.warning}>
        {warning}
        {warningActions.map(({ label, onClick }) => (
          <Button key={label} size="small" appearance="transparent" className={styles.help} onClick={onClick}>
            {label}
          </Button>
        ))}
      </td>
    </tr>
  );
}

/** A column's distribution in a few bars. */
function DistributionGlyph({ dist, text }: { dist: number[]; text: boolean }) {
  // A share of 1 fills the 14 pixels of the glyph, and 0.5 gives a bar of 7. A share of 0.01
  // rounds to 0 and is raised to 1 pixel, so an empty or rare class keeps its place in the row.
  const styles = useStyles();
  if (!dist.length) return null;
  return (
    <span aria-hidden className={styles.glyph}>
      {dist.map((share, i) => (
        <span
          key={i}
          className={mergeClasses(styles.bar, text && styles.textBar)}
          style={{ height: Math.max(1, Math.round(share * 14)) }}
        />
      ))}
    </span>
  );
}
