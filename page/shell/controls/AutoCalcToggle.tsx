/*
 * Switches the model between calculating on request and calculating after each change. The user's
 * choice and the judgement whether the model is quick enough are held apart, in two stores, and
 * the button counts as on only when both agree. That one result decides the colours, the pressed
 * state, the label and part of the tip, so they can't contradict each other. A click writes only
 * the stored choice back; nothing here starts a calculation.
 */
import { makeStyles, mergeClasses, ToggleButton } from '@fluentui/react-components';
import { FlashAutoRegular } from '@fluentui/react-icons';
import { useCalcButtonState } from '../../calculation/run/calcButtonState';
import { AUTO_CALC_LIMIT_MS } from '../../engine/planning/workEstimate';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { CaseStatusDot } from './CaseStatusDot';

/** Stronger than the tint of other switches that are on: every change sets the engine to work. */
const ON = {
  background: 'var(--colorPaletteRedBackground3)',
  borderColor: 'var(--colorPaletteRedBackground3)',
  color: 'white',
};

const useStyles = makeStyles({
  place: { position: 'relative', display: 'inline-flex', flexShrink: 0 },
  button: {
    minWidth: '26px',
    gap: '5px',
    fontWeight: 400,
    whiteSpace: 'nowrap',
    '& .fui-Button__icon': { margin: 0 },
  },
  small: { height: '26px', padding: '0 6px', fontSize: '12px', lineHeight: '16px' },
  // The dot stands beside the last letter, not on it.
  label: { paddingRight: '5px', '@media (width <= 1320px)': { display: 'none' } },
});

interface AutoCalcToggleProps {
  size?: 'small' | 'medium';
  /** With a border also while it is off. */
  bordered?: boolean;
}

/** Calculates after each change; only for models that are quick to calculate. */
export function AutoCalcToggle({ size = 'small', bordered }: AutoCalcToggleProps) {
  const styles = useStyles();
  const autoCalculate = useModelStore((state) => state.autoCalculate);
  const isSmall = useCalcButtonState((state) => state.isSmall);
  const lastFullCalcMs = useModelStore((state) => state.lastFullCalcMs);
  // A stored choice of true with isSmall false shows as off. The choice itself stays untouched, so
  // the button lights up again without a click once isSmall turns true.
  const isOn = autoCalculate && isSmall;
  return (
    <span className={styles.place}>
      <AppTooltip content={tipOf(isSmall, isOn, lastFullCalcMs)} relationship="description">
        <ToggleButton
          size={size}
          appearance={bordered ? 'outline' : 'subtle'}
          icon={<FlashAutoRegular color={isOn ? 'white' : undefined} />}
          checked={isOn}
          disabledFocusable={!isSmall}
          aria-label={labelOf(isOn)}
          className={mergeClasses(styles.button, size === 'small' && styles.small)}
          style={isOn ? ON : undefined}
          onClick={() => useModelStore.getState().setAutoCalculate(!autoCalculate)}
        >
          <span className={styles.label}>{labelOf(isOn)}</span>
        </ToggleButton>
      </AppTooltip>
      <CaseStatusDot top={2} right={2} />
    </span>
  );
}

function labelOf(isOn: boolean) {
  return isOn ? 'Auto-calc ON' : 'Auto-calc';
}

/**
 * Size is tested before on and off, because a button that can't be used must say why. It stays
 * focusable in that state so that this text can still be reached.
 */
function tipOf(isSmall: boolean, isOn: boolean, lastMs: number | null) {
  // One decimal is kept: 2340 ms becomes "~2.3s".
  const seconds = (ms: number) => `~${(ms / 1000).toFixed(1)}s`;
  // Compared with null and not by truthiness, so that a measured time of 0 would still be quoted
  // as a time.
  if (!isSmall)
    return lastMs === null
      ? 'Auto-calculate off — this model looks heavy to recalc on every change. Calculate once; if it comes back under ~2s, auto-calc turns on.'
      : `Auto-calculate off — the last full calc took ${seconds(lastMs)}, over the ${seconds(AUTO_CALC_LIMIT_MS)} auto-calc limit`;
  return isOn
    ? 'Auto-calculate is ON — the model recalculates on every observation change. Click to turn off.'
    : 'Auto-calculate: recalculate automatically when data changes';
}
