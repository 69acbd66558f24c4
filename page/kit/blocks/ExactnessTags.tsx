/*
 * Two small marks to stand beside a figure, one for sampled values and one for exact ones, each
 * explained by the tip its caller passes.
 */
import { makeStyles } from '@fluentui/react-components';
import { AppTooltip } from '../controls/Tooltips';

const useStyles = makeStyles({
  tag: { marginLeft: '5px', fontSize: '10px', cursor: 'help', color: 'var(--colorNeutralForeground3)' },
  exact: {
    marginLeft: '4px',
    fontSize: '9px',
    cursor: 'help',
    color: 'var(--colorStatusSuccessForeground1)',
  },
});

/** Marks a figure that was read from draws. */
export function SampledTag({ tip }: { tip: string }) {
  // The tip is attached as a description, so it adds to the visible word and does not replace it
  // for screen readers.
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={useStyles().tag}>sampled</span>
    </AppTooltip>
  );
}

/** Marks a figure without sampling error. */
export function ExactMark({ tip }: { tip: string }) {
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={useStyles().exact}>▲</span>
    </AppTooltip>
  );
}
