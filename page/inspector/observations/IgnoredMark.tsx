import { makeStyles } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  mark: {
    display: 'inline-flex',
    flexShrink: 0,
    verticalAlign: 'text-bottom',
    color: 'var(--colorStatusWarningForeground1)',
  },
});

/** Warns beside an observation that the calculation ignores or that looks wrong; nothing without a note that says why. */
export function IgnoredMark({ note }: { note: string | null }) {
  const styles = useStyles();
  if (!note) return null;
  return (
    <AppTooltip content={note} relationship="label">
      <span role="img" className={styles.mark}>
        <WarningRegular fontSize={16} />
      </span>
    </AppTooltip>
  );
}
