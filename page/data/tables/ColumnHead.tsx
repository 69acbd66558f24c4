/*
 * Draws the head of a data table column: a picker for the column's type with follow-up questions,
 * and a small bar chart of its values. The picker holds no choice of its own. It shows the type
 * and levels it is given and hands the user's answers to callbacks, so a change appears once the
 * caller passes new props. A column listed as unclear also gets a warning button, and a ranked one
 * a popover for its order. The chart first turns a summary into bars and texts, then scales the
 * bars to a fixed area.
 */
import {
  Button,
  Dropdown,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  Option,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { ArrowDownRegular, ArrowUpRegular, WarningRegular } from '@fluentui/react-icons';
import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { type DecimalMark, readWith } from '../../../common/files/writtenNumbers';
import { counted } from '../../../common/text/countTexts';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip, DelayedTooltip } from '../../kit/controls/Tooltips';
import { formatParameterNumber } from '../../kit/text/displayNumbers';
import type { ColumnSummary } from '../../model/dataTables/columnSummaries';
import { DATA_COLUMN_TYPE_OPTIONS, statedTypeOf } from '../../model/dataTables/columnTypes';

const useStyles = makeStyles({
  picker: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  row: { display: 'flex', alignItems: 'center' },
  type: { flex: 1, minWidth: 0 },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  order: { justifyContent: 'flex-start', minWidth: 0, padding: '0 4px', fontWeight: 400 },
  orderText: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  levels: { padding: '12px', fontSize: '12px', lineHeight: '16px' },
  title: { marginBottom: '6px', fontWeight: 600 },
  level: { display: 'flex', alignItems: 'center', gap: '6px' },
  name: { flex: 1, minWidth: '80px' },
  muted: { color: 'var(--colorNeutralForeground3)' },
  spark: {
    fontSize: '10px',
    lineHeight: '13px',
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralForeground3)',
  },
  line: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

interface ColumnTypePickerProps {
  table: DataTable;
  column: string;
  type: DataColumnType;
  /** Of a ranked column, lowest first. */
  levels: string[];
  /**
   * Disables the type list and the level moves, and leaves the warning about unclear numbers
   * without its menu.
   */
  readOnly: boolean;
  onType(type: DataColumnType): void;
  /**
   * Position is the zero-based place in levels; step -1 moves towards the lowest level and 1
   * towards the highest.
   */
  onMoveLevel(position: number, step: 1 | -1): void;
  /** Takes what the marks in the numbers of an unclear column are; nothing to leave them as they are. */
  onDecimalMark(mark: DecimalMark | undefined): void;
}

/** What a column holds and, for ordered levels, in which order. */
export function ColumnTypePicker({
  table,
  column,
  type,
  levels,
  readOnly,
  onType,
  onMoveLevel,
  onDecimalMark,
}: ColumnTypePickerProps) {
  const styles = useStyles();
  // The type is passed in even when nobody chose it. Without a stated type the label gets a
  // question mark and the tip says it was guessed, so the user can tell a guess from a decision.
  const stated = !!statedTypeOf(table, column);
  // The type has to be one of the listed options: with an unlisted one, find gives undefined and
  // taking it apart throws while rendering.
  const { label, tip } = DATA_COLUMN_TYPE_OPTIONS.find(({ value }) => value === type)!;
  return (
    <div className={styles.picker}>
      <div className={styles.row}>
        <AppTooltip
          content={stated ? tip : `${tip} Guessed from the values; choose a type to fix it.`}
          relationship="description"
        >
          <Dropdown
            size="small"
            className={styles.type}
            aria-label={`Type of ${column}`}
            disabled={readOnly}
            value={stated ? label : `${label}?`}
            selectedOptions={[type]}
            onOptionSelect={(_, { optionValue }) => optionValue && onType(optionValue as DataColumnType)}
          >
            {DATA_COLUMN_TYPE_OPTIONS.map((option) => (
              <Option key={option.value} value={option.value}>
                {option.label}
              </Option>
            ))}
          </Dropdown>
        </AppTooltip>
        {table.unclear?.includes(column) && (
          <UnclearNumbers {...{ table, column, readOnly, onDecimalMark }} />
        )}
      </div>
      {type === 'ranked' && <LevelOrder {...{ levels, column, readOnly, onMoveLevel }} />}
    </div>
  );
}

type UnclearNumbersProps = Pick<ColumnTypePickerProps, 'table' | 'column' | 'readOnly' | 'onDecimalMark'>;

/** Asks what a number such as 1,234 is, or $5 among others without a unit. */
function UnclearNumbers({ table, column, readOnly, onDecimalMark }: UnclearNumbersProps) {
  const styles = useStyles();
  // A column that is not in the table gives -1. Its cells are then undefined, neither pattern
  // below matches, and the sample ends up as an empty text.
  const place = table.columns.indexOf(column);
  // Answers the text of the first cell in the column that fits the pattern, so one real value can
  // stand as the example in the question.
  const cellLike = (pattern: RegExp) => table.rows.find((row) => pattern.test(row[place]))?.[place];
  // A digit followed by a point or comma is looked for through the whole column first, then a
  // digit beside any other character. With “$5” in the first row and “1,234” in the tenth, the
  // sample is “1,234”, because that is the one a decimal mark can decide.
  const number = cellLike(/\d[.,]/) ?? cellLike(/\d\D|\D\d/) ?? '';
  // The same sample is read twice, once with the point and once with the comma as decimal mark, to
  // see whether the mark matters.
  const [pointed, withComma] = (['.', ','] as const).map((mark) => readWith(mark, [number])[0]);
  // Equal readings mean that the mark is not in question, so the choice is between leaving the
  // text alone, which carries no mark and reaches onDecimalMark as undefined, and taking the
  // number as read. Different readings are offered side by side, each with the mark that gives it.
  const choices =
    pointed === withComma
      ? [{ read: number }, { mark: '.' as const, read: pointed }]
      : [
          { mark: '.' as const, read: pointed },
          { mark: ',' as const, read: withComma },
        ];
  const tip = `“${number}” can be read in two ways. ${readOnly ? 'Write it as a plain number in the file.' : 'Choose what it is.'}`;
  // Built once for two uses: alone when the table is read-only, where it just carries the tip, and
  // otherwise as the trigger of the menu.
  const button = (
    <IconButton
      className={styles.warning}
      icon={<WarningRegular />}
      name={`Numbers of ${column}`}
      tip={tip}
      disabledFocusable={readOnly}
    />
  );
  if (readOnly) return button;
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>{button}</MenuTrigger>
      <MenuPopover>
        <MenuList>
          {choices.map(({ mark, read }) => (
            <MenuItem key={read} onClick={() => onDecimalMark(mark)}>
              {read === number ? `Leave ${number} as it is` : `${number} is ${read}`}
            </MenuItem>
          ))}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/** More of them are no order that anyone gives by hand. */
const MOST_ORDERED_LEVELS = 300;

interface LevelOrderProps extends Pick<ColumnTypePickerProps, 'column' | 'readOnly' | 'onMoveLevel'> {
  levels: string[];
}

/**
 * Shows the first and last level on a button and the full order in its popover. A move reports the
 * zero-based place although the row shows it from one: “up” on the row numbered 3 sends 2 and -1.
 * The first row cannot go up and the last cannot go down, so a move stays within the list.
 */
function LevelOrder({ levels, column, readOnly, onMoveLevel }: LevelOrderProps) {
  const styles = useStyles();
  const title = `Levels of ${column}, lowest first`;
  // Exactly 300 levels are still listed. From 301 on, a note with their count replaces the rows,
  // which saves rendering a very long list with two buttons a row.
  const isTooLong = levels.length > MOST_ORDERED_LEVELS;
  return (
    <Popover trapFocus withArrow surfaceMotion={fadeMotion}>
      <PopoverTrigger disableButtonEnhancement>
        <Button size="small" appearance="subtle" className={styles.order}>
          <span className={styles.orderText}>
            {levels.length ? `${levels[0]} … ${levels.at(-1)}` : 'order'}
          </span>
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={styles.levels} aria-label={title}>
        <div className={styles.title}>{title}</div>
        {(isTooLong ? [] : levels).map((level, i) => (
          <div key={level} className={styles.level}>
            <span className={styles.muted}>{i + 1}</span>
            <span className={styles.name}>{level}</span>
            <IconButton
              icon={<ArrowUpRegular />}
              tip={`Move ${level} up`}
              disabledFocusable={readOnly || i === 0}
              onClick={() => onMoveLevel(i, -1)}
            />
            <IconButton
              icon={<ArrowDownRegular />}
              tip={`Move ${level} down`}
              disabledFocusable={readOnly || i === levels.length - 1}
              onClick={() => onMoveLevel(i, 1)}
            />
          </div>
        ))}
        {isTooLong && (
          <div className={styles.muted}>
            {counted(levels.length, 'level')}: too many to put in order by hand.
          </div>
        )}
        {!levels.length && <div className={styles.muted}>No values yet.</div>}
      </PopoverSurface>
    </Popover>
  );
}

const WIDTH = 84;
const HEIGHT = 20;
/**
 * Two pixels less than the height of the drawing, so the tallest bar does not touch its upper
 * edge.
 */
const TALLEST = 18;
/**
 * Limits the bars of categories; the bins of a numeric column are drawn as they come.
 */
const MOST_BARS = 10;
/**
 * Lower than the number of bars, so with nine or more categories the last bars drawn are not named
 * in the tip.
 */
const NAMED_LEVELS = 8;

/** A column at a glance. */
export function ColumnSummarySpark({ summary }: { summary: ColumnSummary }) {
  const styles = useStyles();
  const { bars, text, tip } = describeSummary(summary);
  // The 1 keeps the division below from dividing by zero when there are no bars or all counts are
  // 0.
  const most = Math.max(1, ...bars);
  // Ten bars get 8.4 pixels each and are drawn 7.4 wide, which leaves a gap of one. Above 42 bars
  // the width stays at its minimum of 1 and the gap shrinks.
  const step = WIDTH / Math.max(1, bars.length);
  return (
    <DelayedTooltip content={tip}>
      <div className={styles.spark}>
        <svg width={WIDTH} height={HEIGHT} role="img" aria-label={tip} style={{ display: 'block' }}>
          {bars.map((count, i) => {
            // Heights are relative to the largest bar drawn: a count of 5 beside a largest of 20
            // gives 4.5 pixels. SVG counts y downwards, so the bar starts at 20 - 4.5 = 15.5 to
            // stand on the bottom edge.
            const height = (count / most) * TALLEST;
            return (
              <rect
                key={i}
                x={i * step}
                y={HEIGHT - height}
                width={Math.max(1, step - 1)}
                height={height}
                fill="var(--colorBrandStroke1)"
              />
            );
          })}
        </svg>
        <div className={styles.line}>{text || ' '}</div>
        <div className={styles.line}>
          {counted(summary.count, 'value')}
          {summary.missing > 0 && ` · ${summary.missing} missing`}
        </div>
      </div>
    </DelayedTooltip>
  );
}

/**
 * Brings the kinds of summary to one shape, so the drawing need not know them. The empty kind has
 * to leave first, and the number kind next, because what remains is read as a list of levels.
 */
function describeSummary(summary: ColumnSummary): { bars: number[]; text: string; tip: string } {
  if (summary.kind === 'empty') return { bars: [], text: '', tip: 'No values.' };
  const missing = summary.missing ? `, ${summary.missing} missing` : '';
  const values = `${counted(summary.count, 'value')}${missing}`;
  if (summary.kind === 'number') {
    // Formatted once, so the line under the chart and the tip show the same figures.
    const [min, median, max] = [summary.min, summary.median, summary.max].map(formatParameterNumber);
    return {
      bars: summary.bins,
      text: `${min} · ${median} · ${max}`,
      tip: `${values}. Smallest ${min}, median ${median}, largest ${max}.`,
    };
  }
  // Levels are taken in the order of the summary, without sorting here. Twelve of them give the
  // text “12 categories”, bars for the first ten, and a tip that names the first eight with their
  // counts and ends in an ellipsis.
  const { levels } = summary;
  const categories = `${levels.length} ${levels.length === 1 ? 'category' : 'categories'}`;
  const named = levels.slice(0, NAMED_LEVELS).map(({ label, n }) => `${label} (${n})`);
  return {
    bars: levels.slice(0, MOST_BARS).map(({ n }) => n),
    text: categories,
    tip: `${values} in ${categories}: ${named.join(', ')}${levels.length > NAMED_LEVELS ? ', ….' : '.'}`,
  };
}
