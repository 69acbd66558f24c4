/*
 * Draws the choices of the function picker as one column of buttons, with a foldable header for
 * each named group. Data comes down from the caller: the sections are split into groups by
 * byGroup, and each open group's entries become PickerEntry buttons. The component holds no state
 * of its own; folds, selection and the Enter target live in the caller, which hears of changes
 * through the callbacks. Props that the list does not use itself are passed on to PickerEntry as
 * they are.
 */
import { makeStyles, mergeClasses, useArrowNavigationGroup } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { Fragment } from 'react';
import type { LawCurveSeries } from '../../../common/laws/lawCurve';
import { MathText } from '../../kit/text/MathText';
import type { FunctionPickerEntry, FunctionPickerSection } from '../functions/pickerEntries';
import { FunctionListHeading } from './FunctionListRow';
import { SmallCurve } from './SmallCurve';
import { useFunctionListStyles } from './useFunctionListStyles';

const useStyles = makeStyles({
  ruled: { marginTop: '6px', borderTop: '1px solid var(--colorNeutralStroke2)' },
  group: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: '4px',
    marginTop: '4px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  count: { marginLeft: 'auto', fontWeight: 400, fontVariantNumeric: 'tabular-nums' },
  entry: { position: 'relative' },
  marked: {
    background: 'var(--colorBrandBackground2)',
    border: '1px solid var(--colorBrandStroke2)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
    '::before': {
      content: '""',
      position: 'absolute',
      inset: '3px auto 3px 0',
      width: '3px',
      borderRadius: '2px',
      background: 'var(--colorBrandStroke1)',
    },
  },
  name: { display: 'flex', alignItems: 'center', gap: '6px' },
  label: { flexShrink: 0, maxWidth: '100%', overflowWrap: 'anywhere' },
  chosenLabel: { fontWeight: 600, whiteSpace: 'pre-wrap' },
  signature: { color: 'var(--colorNeutralForeground3)', overflowWrap: 'anywhere' },
});

interface FunctionPickerListProps {
  sections: readonly FunctionPickerSection[];
  /** All sections are then shown under their headings, with every group open. */
  searching: boolean;
  /**
   * Matched by object identity, so these must be the very objects found in the sections; an equal
   * copy would not be marked.
   */
  selected: readonly FunctionPickerEntry[];
  /** Enter in the search box takes it. */
  first?: FunctionPickerEntry;
  /**
   * Where this answers true, the row leaves out the entry's formula.
   */
  isPreviewable(entry: FunctionPickerEntry): boolean;
  /**
   * Asked with the entry's display key, and only for entries marked as distributions. Without this
   * function, or when it gives null or undefined, the row has no small curve.
   */
  pointsFor?(key: string): LawCurveSeries | null | undefined;
  /**
   * Holds keys made of section key and group name, such as 'Reliability::Availability'. A group
   * whose key is absent is open, so an empty set opens everything.
   */
  collapsed: ReadonlySet<string>;
  /**
   * Receives a complete new set, which the caller must pass back as collapsed for the fold to
   * show.
   */
  onCollapsed(groups: ReadonlySet<string>): void;
  /**
   * Called on keyboard focus as well as on pointer entry, so moving with the arrow keys reports
   * entries too.
   */
  onHover(entry: FunctionPickerEntry): void;
  onPick(entry: FunctionPickerEntry): void;
}

/** The entries of the function picker, in the groups of their sections. */
export function FunctionPickerList({
  sections,
  searching,
  collapsed,
  onCollapsed,
  ...entryProps
}: FunctionPickerListProps) {
  const styles = useStyles();
  const list = useFunctionListStyles();
  const arrows = useArrowNavigationGroup({ axis: 'vertical' });
  const toggle = (group: string) => {
    // Works on a copy, because the caller's set is read-only and a changed reference lets React
    // see the update.
    const next = new Set(collapsed);
    // Set.delete returns false when the key was not there, so this one test both opens a folded
    // group and folds an open one.
    if (!next.delete(group)) next.add(group);
    onCollapsed(next);
  };
  return (
    <div {...arrows}>
      {sections.map(({ key, heading, entries }, i) => (
        <Fragment key={key}>
          {searching && (
            <FunctionListHeading className={i ? styles.ruled : undefined}>{heading}</FunctionListHeading>
          )}
          {byGroup(entries).map(([group, members]) => {
            // The section key is part of the fold key, so groups of the same name in two sections
            // fold independently.
            const groupKey = `${key}::${group}`;
            // Entries without a group have no header to open them with, so they must stay visible.
            // A search opens groups without touching collapsed, and the earlier folds return when
            // it ends.
            const open = !group || searching || !collapsed.has(groupKey);
            const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
            return (
              <Fragment key={group}>
                {group && (
                  <button
                    type="button"
                    aria-expanded={open}
                    className={mergeClasses(list.row, styles.group)}
                    onClick={() => toggle(groupKey)}
                  >
                    <Chevron />
                    {group}
                    <span className={styles.count}>{members.length}</span>
                  </button>
                )}
                {open && members.map((entry) => <PickerEntry key={entry.id} entry={entry} {...entryProps} />)}
              </Fragment>
            );
          })}
        </Fragment>
      ))}
    </div>
  );
}

/** Entries without a group first, then the groups as they first occur. */
function byGroup(entries: readonly FunctionPickerEntry[]): [group: string, FunctionPickerEntry[]][] {
  // A Map keeps insertion order, so seeding it with the empty name puts ungrouped entries first.
  // Entries with groups B, none, A, B come out as none, B, A.
  const groups = new Map<string, FunctionPickerEntry[]>([['', []]]);
  for (const entry of entries) {
    const group = entry.group ?? '';
    groups.set(group, [...(groups.get(group) ?? []), entry]);
  }
  // Drops the seeded bucket when every entry has a group; the other buckets hold at least the
  // entry that created them.
  return [...groups].filter(([, members]) => members.length);
}

type PickerEntryProps = Omit<
  FunctionPickerListProps,
  'sections' | 'searching' | 'collapsed' | 'onCollapsed'
> & { entry: FunctionPickerEntry };

/**
 * One row of the list. The tick and aria-pressed follow the selection, while the highlighted
 * background follows first as long as there is one, so a selected row may be ticked but not
 * highlighted.
 */
function PickerEntry({
  entry,
  selected,
  first,
  isPreviewable,
  pointsFor,
  onHover,
  onPick,
}: PickerEntryProps) {
  const styles = useStyles();
  const list = useFunctionListStyles();
  const { label, signature, description, formula, kind, distribution, display } = entry;
  const isSelected = selected.includes(entry);
  // Stays undefined for an entry that is no distribution or has no display key, which also spares
  // the call to pointsFor.
  const series = distribution && display ? pointsFor?.(display) : undefined;
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      className={mergeClasses(
        list.row,
        styles.entry,
        // What Enter takes stands out from the present function.
        (first ? entry === first : isSelected) && styles.marked,
      )}
      onPointerEnter={() => onHover(entry)}
      onFocus={() => onHover(entry)}
      onClick={() => onPick(entry)}
    >
      <span className={styles.name}>
        {series && <SmallCurve series={series} />}
        <span
          className={mergeClasses(
            styles.label,
            kind === 'recipe' && list.mono,
            isSelected && styles.chosenLabel,
          )}
        >
          {label}
          {isSelected && '  ✓'}
        </span>
        {signature && <span className={mergeClasses(list.mono, styles.signature)}>{signature}</span>}
      </span>
      <span className={list.help}>
        <MathText text={description} />
      </span>
      {formula && !isPreviewable(entry) && (
        <span className={list.help}>
          <MathText text={formula} />
        </span>
      )}
    </button>
  );
}
