/*
 * Supplies the controls around a chart: a popover for its options, a menu that picks a picture
 * format, and a strip of pills that chooses which cases are drawn together. None of them keeps the
 * choice itself. The menu and the strip report through callbacks, and the strip shows whatever the
 * caller passes back as chosen. A click on a pill, on "Clear" or on "All" hands over the complete
 * new list of ids, not a change to the old one.
 */
import {
  Button,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { ArrowDownloadRegular, OptionsRegular } from '@fluentui/react-icons';
import { type ReactNode, useRef } from 'react';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import type { PictureFormat } from '../../kit/charts/chartExport';
import { GrowingList } from '../../kit/controls/GrowingList';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { ListedCase } from './nodeChartView';
import { useInk } from './useInk';

const useStyles = makeStyles({
  surface: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-start',
    gap: '12px',
    padding: '12px',
  },
  block: { display: 'flex', flexDirection: 'column', gap: '6px' },
  caption: {
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  strip: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 3px', minWidth: 0 },
  few: { display: 'contents' },
  many: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '4px 3px',
    width: '100%',
    maxHeight: '100px',
    overflowY: 'auto',
    scrollbarGutter: 'stable',
  },
  label: { marginRight: '2px', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
  pill: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '5px',
    maxWidth: '140px',
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '12px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '11px',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  dot: { flexShrink: 0, width: '7px', height: '7px', borderRadius: '50%' },
  name: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  plain: { minWidth: '24px', minHeight: '24px', padding: '0 4px' },
});

/** How the chart looks, behind one button. */
export function ChartOptions({ minWidth, children }: { minWidth: number; children: ReactNode }) {
  const styles = useStyles();
  return (
    <Popover withArrow trapFocus positioning="below-start">
      <PopoverTrigger disableButtonEnhancement>
        <Button size="small" icon={<OptionsRegular />}>
          Chart options
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface} style={{ minWidth }}>
        {children}
      </PopoverSurface>
    </Popover>
  );
}

/**
 * A captioned group for the inside of a popover such as ChartOptions; the gap between caption and
 * children comes from the block style, so the children need no margins of their own.
 */
export function OptionsBlock({ caption, children }: { caption: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <div className={styles.block}>
      <div className={styles.caption}>{caption}</div>
      {children}
    </div>
  );
}

/**
 * Reports the chosen format and leaves finding the chart and writing the picture to the caller.
 */
export function ExportImageMenu({ onExport }: { onExport(format: PictureFormat): void }) {
  return (
    <Menu>
      <MenuTrigger disableButtonEnhancement>
        <Button size="small" icon={<ArrowDownloadRegular />}>
          Export image
        </Button>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem onClick={() => onExport('svg')}>SVG (vector)</MenuItem>
          <MenuItem onClick={() => onExport('png')}>PNG (image)</MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/** More cases than this have a scrolling box of their own, so that the chart stays in sight. */
const MOST_IN_LINE = 40;

/**
 * The strip compares the two lists by id. A chosen id without a listed case gets no pill, yet it
 * still counts for "Clear" and stays in the list when another pill is toggled.
 */
interface CompareStripProps {
  listed: readonly ListedCase[];
  chosen: readonly string[];
  onChange(caseIds: string[]): void;
}

/** Chooses the cases that are drawn together. */
export function CompareStrip({ listed, chosen, onChange }: CompareStripProps) {
  const styles = useStyles();
  const ink = useInk();
  // "All" and "Clear" go once their work is done.
  const first = useRef<HTMLButtonElement>(null);
  // Ties the strip to its first pill as the place where focus can go on, since the button just
  // pressed may be gone after the change.
  const strip = useFocusOnwards(first);
  // With fewer than two cases there is nothing to compare. The return has to stay below the hooks,
  // which must run in the same order on each render.
  if (listed.length < 2) return null;
  // Keeps the order of choosing: from [a, b], toggling a gives [b], and toggling it again gives
  // [b, a]. "All" puts the ids back in listed order.
  const toggled = (id: string) =>
    chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id];
  // At 40 cases the pills still flow in one line with the label and the buttons, as their wrapper
  // has no box of its own; from 41 on they scroll in a box of limited height.
  const isLong = listed.length > MOST_IN_LINE;
  // Draws the pill at index i. The one at index 0 carries the ref that the focus handling needs.
  const pill = ({ id, color }: ListedCase, i: number) => {
    const isChosen = chosen.includes(id);
    // Has to be a six-digit hex colour for the fill of a chosen pill, which appends two hex digits
    // of alpha: 1A is 26 of 255, about a tenth.
    const drawn = ink(color);
    return (
      <AppTooltip relationship="description" content={isChosen ? `Hide ${id}` : `Show ${id}`}>
        <button
          ref={i ? undefined : first}
          type="button"
          className={styles.pill}
          aria-pressed={isChosen}
          style={isChosen ? { borderColor: drawn, background: `${drawn}1A` } : undefined}
          onClick={() => onChange(toggled(id))}
        >
          <span className={styles.dot} style={{ background: drawn }} />
          <span className={styles.name}>{id}</span>
        </button>
      </AppTooltip>
    );
  };
  // "All" shows while some listed id is not chosen. Testing the ids rather than the lengths keeps
  // that right when chosen holds ids that are not listed.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div ref={strip} role="group" aria-label="Compare" className={styles.strip}>
      <span className={styles.label}>Compare</span>
      <div className={isLong ? styles.many : styles.few}>
        <GrowingList count={listed.length} item={(i) => pill(listed[i], i)} />
      </div>
      {chosen.length > 0 && (
        <Button size="small" appearance="subtle" className={styles.plain} onClick={() => onChange([])}>
          Clear
        </Button>
      )}
      {listed.some(({ id }) => !chosen.includes(id)) && (
        <Button
          size="small"
          appearance="subtle"
          className={styles.plain}
          onClick={() => onChange(listed.map(({ id }) => id))}
        >
          All
        </Button>
      )}
    </div>
  );
}
