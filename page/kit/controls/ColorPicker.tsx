/*
 * Draws a row of colour buttons and reports whichever colour the user settles on through onPick.
 * An optional default button comes first, then the swatches, the platform's colour dialog and,
 * where the browser offers it, a picker for any spot of the screen. The chosen colour is never
 * stored here: it comes in as a prop, and a press shows only once the owner passes the new value
 * back. The dialog alone keeps something between renders, namely the last colour it reported.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ColorRegular, EyedropperRegular } from '@fluentui/react-icons';
import { useEffect, useRef } from 'react';
import { BRAND_BLUE, colorKey, colorName, normaliseHexColor, SWATCH_PALETTE } from '../charts/displayColours';
import { IconButton } from './IconButton';

/** The screen's own picker, where the platform has one. */
declare global {
  interface Window {
    EyeDropper?: new () => { open(): Promise<{ sRGBHex: string }> };
  }
}

const useStyles = makeStyles({
  picker: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 2px' },
  plain: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    boxSizing: 'border-box',
    minHeight: '26px',
    padding: '0 8px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    fontSize: '12px',
    cursor: 'pointer',
  },
  chosenPlain: { border: '2px solid var(--colorNeutralForeground1)', padding: '0 7px' },
  preview: { width: '16px', height: '16px', borderRadius: '3px', flexShrink: 0 },
  label: { fontWeight: 600 },
  current: { marginLeft: 'auto', color: 'var(--colorNeutralForeground3)', fontSize: '11px' },
  swatch: {
    position: 'relative',
    width: '24px',
    height: '24px',
    padding: 0,
    boxSizing: 'border-box',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
    ':focus-within': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  chosen: {
    border: '2px solid var(--colorNeutralForeground1)',
    boxShadow: 'inset 0 0 0 1px var(--colorNeutralBackground1)',
  },
  custom: { background: 'conic-gradient(red, yellow, lime, cyan, blue, magenta, red)' },
  input: {
    position: 'absolute',
    inset: '-1px',
    width: '24px',
    height: '24px',
    padding: 0,
    opacity: 0,
    cursor: 'pointer',
  },
});

interface ColorPickerProps {
  color?: string;
  onPick(color: string): void;
  swatches?: readonly string[];
  /** Offers to have no colour of one's own. */
  onDefault?(): void;
  isDefault?: boolean;
  defaultLabel?: string;
  /**
   * Any CSS background will do for the preview, but the dialog starts from it only if
   * normaliseHexColor can read it.
   */
  defaultPreview?: string;
}

export function ColorPicker({
  color,
  onPick,
  swatches = SWATCH_PALETTE,
  onDefault,
  isDefault = false,
  defaultLabel = 'Default',
  defaultPreview,
}: ColorPickerProps) {
  const styles = useStyles();
  const listed = new Map<string, string>();
  // The current colour goes last, so one outside the swatches gets a button of its own at the end.
  // The first spelling of a key wins: if the current colour shares its key with a swatch, no
  // button is added and the swatch's own text is what a press reports.
  for (const each of color ? [...swatches, color] : swatches)
    if (!listed.has(colorKey(each))) listed.set(colorKey(each), each);
  // A colour input holds only the form #rrggbb in lower case and turns anything else into black.
  // The start must be in that form too, since CustomColor compares it with the input's value as
  // text.
  const start = normaliseHexColor(color) ?? normaliseHexColor(defaultPreview) ?? BRAND_BLUE.toLowerCase();
  return (
    <div className={styles.picker}>
      {onDefault && (
        <button
          type="button"
          className={mergeClasses(styles.plain, isDefault && styles.chosenPlain)}
          aria-label={/colour/.test(defaultLabel) ? defaultLabel : `${defaultLabel} colour`}
          aria-pressed={isDefault}
          onClick={onDefault}
        >
          <span
            className={styles.preview}
            style={{ background: defaultPreview ?? 'var(--colorNeutralBackground4)' }}
          />
          <ColorRegular aria-hidden />
          <span className={styles.label}>{defaultLabel}</span>
          {isDefault && <span className={styles.current}>current</span>}
        </button>
      )}
      {[...listed].map(([key, each]) => {
        // The default outranks a colour that is still passed in, so the two are never marked
        // together. Comparing keys lets another spelling of the same colour mark its swatch.
        const chosen = !isDefault && !!color && colorKey(color) === key;
        return (
          <button
            key={key}
            type="button"
            title={`${colorName(each)} ${each}`}
            aria-label={colorName(each)}
            aria-pressed={chosen}
            className={mergeClasses(styles.swatch, chosen && styles.chosen)}
            style={{ background: each }}
            onClick={() => onPick(each)}
          />
        );
      })}
      <CustomColor start={start} onPick={onPick} />
      {window.EyeDropper && <ScreenColor onPick={onPick} />}
    </div>
  );
}

/** The platform's colour dialog. Its colour counts when the dialog commits it, not while the user looks around. */
function CustomColor({ start, onPick }: { start: string; onPick(color: string): void }) {
  const styles = useStyles();
  const input = useRef<HTMLInputElement>(null);
  // The listeners below are attached once, on mounting. They read this ref, which each render
  // refreshes, and so reach the current onPick and start instead of those of the first render.
  const latest = useRef({ start, onPick });
  latest.current = { start, onPick };
  useEffect(() => {
    // The input is uncontrolled, so a new start has to be written into it by hand. Setting the
    // value from code fires no change event and therefore reports nothing.
    if (input.current) input.current.value = start;
  }, [start]);
  useEffect(() => {
    const element = input.current!;
    const commit = () => {
      if (element.value === latest.current.start) return;
      // Noted before reporting, so that a blur right after a change finds nothing new. From
      // #0000ff to #ff0000, the change event reports #ff0000, and the blur then compares #ff0000
      // with itself and returns.
      latest.current.start = element.value;
      latest.current.onPick(element.value);
    };
    // The page library calls its own change handler at each step of the dialog.
    element.addEventListener('change', commit);
    element.addEventListener('blur', commit);
    return () => {
      element.removeEventListener('change', commit);
      element.removeEventListener('blur', commit);
    };
  }, []);
  return (
    <span title="Custom colour…" className={mergeClasses(styles.swatch, styles.custom)}>
      <input ref={input} type="color" aria-label="Custom colour" className={styles.input} />
    </span>
  );
}

function ScreenColor({ onPick }: { onPick(color: string): void }) {
  const pick = async () => {
    try {
      // ColorPicker draws this button only where window.EyeDropper exists, which the assertion
      // relies on. Leaving the picker rejects the promise, so onPick isn't called.
      onPick((await new window.EyeDropper!().open()).sRGBHex);
    } catch {
      // The user left the picker without a colour.
    }
  };
  return <IconButton tip="Pick a colour from the screen" icon={<EyedropperRegular />} onClick={pick} />;
}
