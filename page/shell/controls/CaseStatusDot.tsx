import { makeStyles } from '@fluentui/react-components';
import { useCalcButtonState } from '../../calculation/run/calcButtonState';

const useStyles = makeStyles({
  dot: {
    position: 'absolute',
    borderRadius: '50%',
    border: '1.5px solid var(--colorNeutralBackground1)',
    // The control below takes the pointer.
    pointerEvents: 'none',
    // What is calculated at once is not worth a mark.
    animationName: { from: { opacity: 0 }, to: { opacity: 0 } },
    animationDuration: '400ms',
  },
});

interface CaseStatusDotProps {
  /** Its distance from the top right corner of the control that it marks. */
  top: number;
  right: number;
  size?: number;
}

/** Marks a control that would bring results up to date. */
export function CaseStatusDot({ top, right, size = 8 }: CaseStatusDotProps) {
  const styles = useStyles();
  const anyFailed = useCalcButtonState((state) => state.anyFailed);
  const needs = useCalcButtonState((state) => state.needs);
  if (!anyFailed && !needs) return null;
  return (
    <span
      role="img"
      aria-label={anyFailed ? 'A case failed to calculate' : 'Recalculation needed — click Calculate'}
      className={styles.dot}
      style={{
        top,
        right,
        width: size,
        height: size,
        background: anyFailed ? 'var(--colorStatusDangerBackground3)' : 'var(--colorStatusDangerForeground1)',
      }}
    />
  );
}
